// Where a view shows what lies at a point of the model: unfolded sections turn it, and breaks bring it
// nearer.
#pragma once

#include "platform/math/transformations.h"
#include "platform/runtime/components.h"

// Views of the model answer it.
class VekIDrwUnfoldedModel : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwUnfoldedModel)
  // What lays the model there in line with the rest of the view. It is none where nothing is unfolded.
  virtual VekMathTransformation GetUnfoldingAt(const VekMathPoint& point) = 0;
};
VEK_HANDLES(VekIDrwUnfoldedModel);

// The same for any view.
VekMathTransformation VekGetUnfoldingAt(VekBaseUnknown* view, const VekMathPoint& point);

// In the view's coordinates. S_FALSE when a break left it out: it then comes to lie where the view closed.
HRESULT VekGetShownPoint(VekBaseUnknown* view, const VekMathPoint& point, VekMathPoint2D& shown);
