/*
 * Takes a model point through unfolding in space, projection into the view and then its breaks, in
 * that order.
 */
#include "platform/drafting/shown_points.h"

#include "platform/drafting/coordinate_services.h"

VekMathTransformation VekGetUnfoldingAt(VekBaseUnknown* view, const VekMathPoint& point) {
  const VekIDrwUnfoldedModel_var model = view;
  return model ? model->GetUnfoldingAt(point) : VekMathTransformation();
}

HRESULT VekGetShownPoint(VekBaseUnknown* view, const VekMathPoint& point, VekMathPoint2D& shown) {
  const HRESULT rc = VekDftGenCoordConvertor(view).SpaceToView(VekGetUnfoldingAt(view, point) * point, shown);
  // The copy keeps the input apart from the output, as both are `shown`.
  return SUCCEEDED(rc) ? GetPointInBrokenView(view, VekMathPoint2D(shown), shown) : rc;
}
