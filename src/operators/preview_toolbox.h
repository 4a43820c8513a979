// While a user draws the profile of a section or clipping, 3D shows what it will leave. Nothing is cut:
// filters hide what goes.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/math/transformations.h"
#include "platform/visualisation/representations.h"

class VekDrw3DPreviewToolbox : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrw3DPreviewToolbox)
 public:
  // A new group for each segment that cuts, in their order: it shows what lies behind the segment, and in an
  // unfolded profile stands where the view will show it. `normal`: of the first cut. `shown`, which may be
  // null, comes into all of them.
  static VekListPtrVek3DFilterBagRep CreateSection(int count, const VekMathPoint* points,
                                                   VekSectionUnfolding unfolding,
                                                   const VekMathDirection& normal, VekRep* shown);
  // The group shows what lies over the polygon from now on, which takes three points at least: else E_FAIL,
  // and nothing changed. The group may be null.
  static HRESULT ModifyPolygonalClipping(Vek3DFilterBagRep* group, int count, const VekMathPoint2D* polygon,
                                         const VekMathPoint& origin, const VekMathDirection& first,
                                         const VekMathDirection& second);
};
