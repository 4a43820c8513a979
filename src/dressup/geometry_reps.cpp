/*
 * Applies what a representation holds to the first view of a list. One class draws a single point,
 * circle or curve, the other changes the looks of edges that the view has already generated. Both
 * are filled first and then asked to CreateInView; the first is empty afterwards, while the second
 * keeps its curves until ClearCurves.
 */
#include "dressup/geometry_reps.h"

#include "platform/drafting/generated_items.h"
#include "platform/sketch/sketches.h"

VEK_EXTENSION(VekDrwSR2DGeomImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwSR2DGeomImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwSR2DGeomImpl, VekIDftGenSR2DGeometry)
VEK_EXTENSION(VekDrwSRDressImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwSRDressImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwSRDressImpl, VekIDftGenSRDress)

// ---- Points, circles, curves ----

HRESULT VekDrwSR2DGeomImpl::GetKindFlag(const void*, int* flag) {
  if (!flag) return E_INVALIDARG;
  *flag = 0;
  return S_OK;
}

// All setters end here and replace the shape set before. Unusable input, such as no points or a
// radius of 0, arrives as kNone: the call fails and the former shape is gone too.
HRESULT VekDrwSR2DGeomImpl::Set(Shape shape, std::vector<VekMathPoint2D> points, double radius) {
  shape_ = shape;
  points_ = std::move(points);
  radius_ = radius;
  return shape == Shape::kNone ? E_FAIL : S_OK;
}
HRESULT VekDrwSR2DGeomImpl::SetPoints(const VekListVal<VekMathPoint2D>& points) {
  return Set(points.Size() ? Shape::kCurve : Shape::kNone, {points.begin(), points.end()});
}
HRESULT VekDrwSR2DGeomImpl::SetPoint(const VekMathPoint2D& point) {
  return Set(Shape::kPoint, {point});
}
HRESULT VekDrwSR2DGeomImpl::SetCircle(const VekMathPoint2D& center, double radius) {
  return radius > 0 ? Set(Shape::kCircle, {center}, radius) : Set(Shape::kNone, {});
}

VekBaseUnknown_var VekDrwSR2DGeomImpl::Draw(const VekIView_var& view,
                                            const std::vector<VekMathPoint2D>& points) const {
  VekI2DWFFactory_var factory = view;
  if (!factory) return nullptr;
  std::vector<double> xy;
  // Coordinates go in one flat row: (1,2) and (3,4) become 1, 2, 3, 4. The curve is still given
  // the number of points, here 2.
  for (const VekMathPoint2D& point : points) xy.insert(xy.end(), {point.GetX(), point.GetY()});
  switch (shape_) {
    case Shape::kCurve:
      return factory->CreateCurve(static_cast<int>(points.size()), xy.data(), 0);
    case Shape::kPoint:
      return factory->CreatePoint(xy[0], xy[1]);
    case Shape::kCircle:
      return factory->CreateCircle(xy.data(), radius_);
    case Shape::kNone:
      break;
  }
  return nullptr;
}

HRESULT VekDrwSR2DGeomImpl::CreateInView(VekIUnknownList* views, Objects* elements) {
  if (!views || !elements) return E_INVALIDARG;
  const std::vector<VekIView_var> shown = GetViews(views);
  std::vector<VekMathPoint2D> points = points_;
  VekBaseUnknown_var drawn;
  if (!shown.empty() && shown.front() && ArePointsKept(shown.front(), points))
    drawn = Draw(shown.front(), points);
  // Emptied whether or not something was drawn, so each further call needs a new shape.
  Set(Shape::kNone, {});
  return Finish(drawn, elements);
}

// ---- Looks of generated edges ----

HRESULT VekDrwSRDressImpl::AddCurve(VekDftGen3DCurveWithProvenance* curve) {
  // A curve is matched to edges only through its sources, so one without any could never take
  // effect.
  if (!curve || !curve->GetProvenance().Size()) return E_INVALIDARG;
  curves_.emplace_back(curve);
  return S_OK;
}
HRESULT VekDrwSRDressImpl::ClearCurves() {
  curves_.clear();
  return S_OK;
}

static void Restyle(VekIDrawItem& item, const VekDftGen3DCurveWithProvenance& wanted) {
  // Red still at -1 means that no color was given. Width and line type of 0 or less likewise leave
  // the item as it is, but the show mode is set in any case.
  int red = -1, green = -1, blue = -1;
  wanted.GetColor(red, green, blue);
  if (wanted.GetThickness() > 0) item.SetWidth(VekLookOfItem, wanted.GetThickness());
  if (wanted.GetLineType() > 0) item.SetLineType(VekLookOfItem, wanted.GetLineType());
  if (red >= 0) item.SetColor(VekLookOfItem, red, green, blue);
  item.SetShowMode(VekDrwUnmarked);
}

HRESULT VekDrwSRDressImpl::CreateInView(VekIUnknownList* views, Objects*) {
  unsigned count = 0;
  if (!views || FAILED(views->Count(&count)) || !count) return E_INVALIDARG;
  if (curves_.empty()) return S_FALSE;
  VekIDftGenGeomAccess_var geometry;
  // Only the first view is served, also when the list has more.
  if (FAILED(views->Item(0, VekIDftGenGeomAccess::ClassId(), geometry.ReceiveAny()))) return E_INVALIDARG;
  for (const auto& curve : curves_)
    for (VekGeometry* source : curve->GetProvenance()) {
      // Of this instance: other ones of the part may want to look otherwise.
      VekIUnknownList_var items;
      // A source without items in this view is passed over and does not make the call fail.
      if (geometry->GetGeneratedItemsFromGeometry(VekIDrawItem::ClassId(), source, instanceContext_,
                                                  items.Receive()) != S_OK)
        continue;
      VekIDrawItem_var item;
      // The loop ends at the first index that yields no item. If two curves share a source, the
      // later one overrides what it sets itself.
      for (unsigned i = 0; SUCCEEDED(items->Item(i, VekIDrawItem::ClassId(), item.ReceiveAny())); ++i)
        Restyle(*item, *curve);
    }
  return S_OK;
}
