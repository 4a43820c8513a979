// Small services for the operators of views.
#pragma once

#include "platform/drafting/generation_spec.h"

class VekDftGenOperatorServices {
 public:
  // A line with zig-zags, which keep their size at any scale: x and y of each point in a new array, which the
  // caller deletes. `single` puts one in the middle, else they follow each other. S_FALSE, with the start
  // twice, when both ends are one.
  static HRESULT ComputePointsForZigzag(double x1, double y1, double x2, double y2, const double& scale,
                                        float** points, int* count, unsigned char single);
  // The volume that a product, or a body of a part, offers to clip views with. It answers
  // VekIDftGen3DSpaceClipping3DGeometry or VekIDftGen3DClipping3DGeometry.
  static HRESULT Get3DClipGeometryFrom3DSpaceObject(VekBaseUnknown* object, VekBaseUnknown** geometry);
  // As the style of the view says.
  static unsigned char IsSingleZigZagEnabled(const VekIDrwResult_var& view);
};
