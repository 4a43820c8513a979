// Small services for the operators of views.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"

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
  // The corner of a 3D box, and the ends of the three edges that start there. One that is open is fitted
  // around the content; S_FALSE when there is none.
  static HRESULT GetCuboid(const VekIDftGenBox3D_var& box, VekMathBox content, VekMathPoint& corner,
                           VekMathPoint (&ends)[3]);
  // As the style of the view says.
  static unsigned char IsSingleZigZagEnabled(const VekIDrwResult_var& view);
};
