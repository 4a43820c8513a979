#include "view_result/items_splitter.h"

#include <algorithm>

#include "items/item_pieces.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"
#include "preprocessing/cutting_tool.h"
#include "preprocessing/software_configuration.h"

namespace {

using Items = VekDftGenItemsSplitProcessor::Items;

// The profile as curves in the view's plane, which leave the drawing with it, and the region below it.
class SplitProfile {
 public:
  SplitProfile(const VekIView_var& view, const VekIHlrView_var& feature, const VekGeoFactory_var& factory,
               const VekMathSetOfPointsND& points, bool isSpline)
      : factory_(factory),
        tolerance_(VekDftGenEScaleServices::GetNewDftGenTolerance(0, 10, 0.001, view)),
        plane_(factory->CreatePlane(VekIGenerSpec_var(view)->GetProjectionPlane())) {
    if (isSpline) curves_.emplace_back(factory->CreatePSpline(points, plane_));
    for (int i = 1; i < points.GetNbPoints() && !isSpline; ++i)
      curves_.emplace_back(factory->CreatePLine(PointOf(points, i - 1), PointOf(points, i), plane_));
    CloseRegion(*feature, points);
  }
  ~SplitProfile() {
    for (const VekPCurve_var& curve : curves_) factory_->Remove(curve, 1);
    factory_->Remove(plane_, 1);
  }
  SplitProfile(const SplitProfile&) = delete;

  // In ascending order, without the ends of the curve: nothing is cut off there.
  std::vector<double> FindCrossings(VekPCurve& curve) const {
    const double start = curve.GetStartParam(), end = curve.GetEndParam();
    VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
    std::vector<double> found;
    for (const VekPCurve_var& side : curves_) {
      VekOwned<VekPCurveIntersection> crossing(
          VekPGMCreateIntersectionPCrvPCrv(factory_, configuration.get(), side, &curve));
      if (!crossing) continue;
      crossing->Run();
      VekCrvParam parameter;
      for (int i = 1; i <= crossing->GetNbPoints(); ++i)
        if (crossing->GetPointOnCurve2(i, parameter)) found.push_back(parameter);
    }
    std::sort(found.begin(), found.end());
    double last = start;
    std::erase_if(found, [&](double parameter) {
      if (parameter - last <= tolerance_ || end - parameter <= tolerance_) return true;
      last = parameter;
      return false;
    });
    return found;
  }

  // By the middle of the edge.
  bool IsLeft(const VekIDrawItem_var& item) const {
    IDMCurve2D_var curve = item;
    double start = 0, end = 1, point[2];
    if (!region_ || !curve || FAILED(curve->GetParamRange(&start, &end))) return true;
    const double middle = start + 0.5 * (end - start), tolerances[] = {tolerance_, tolerance_};
    constexpr int kOutside = 1;
    return FAILED(curve->EvalPoints(1, &middle, point)) ||
           region_->PointPosition(point, tolerances) == kOutside;
  }

 private:
  static VekSurParam PointOf(const VekMathSetOfPointsND& points, int position) {
    const double* xy = points.GetPoint(position);
    return {xy[0], xy[1]};
  }

  // Along the lower border of what the view shows.
  void CloseRegion(VekIHlrView& feature, const VekMathSetOfPointsND& points) {
    std::unique_ptr<VekDraftingBox2D> box(feature.GetBox2D());
    if (!box || box->IsEmpty()) return;
    double left[] = {box->GetXMin(), box->GetYMin()}, right[] = {box->GetXMax(), box->GetYMin()};
    const int count = points.GetNbPoints();
    const bool runsRight = PointOf(points, count - 1).GetX() > PointOf(points, 0).GetX();
    region_ = std::make_unique<VekMathSetOfPointsND>(2);
    region_->AddPoint(runsRight ? left : right);
    for (int i = 0; i < count; ++i) region_->AddPoint(points.GetPoint(i));
    region_->AddPoint(runsRight ? right : left);
  }

  VekGeoFactory_var factory_;
  double tolerance_;
  VekPlane_var plane_;
  std::vector<VekPCurve_var> curves_;
  std::unique_ptr<VekMathSetOfPointsND> region_;  // null for an empty view: all lies on the left
};

// The edge keeps its first piece; the others are new.
std::vector<VekIDrawItem_var> CutAt(const std::vector<double>& crossings, const VekIDrawItem_var& item,
                                    const VekIView_var& view) {
  std::vector<VekIDrawItem_var> pieces;
  if (crossings.empty()) return {item};
  VekPCurve* curve = item->GetGeom();
  const double start = curve->GetStartParam(), end = curve->GetEndParam();
  for (std::size_t i = 0; i < crossings.size(); ++i) {
    VekCloneManager copier(curve->GetContainer(), 100);
    copier.Add(curve);
    copier.Run();
    VekPCurve_var copy = copier.ReadImage(curve);
    if (!copy) continue;
    copy->SetLimits(crossings[i], i + 1 < crossings.size() ? crossings[i + 1] : end);
    if (VekIDrawItem_var piece = VekCreatePieceOf(item, copy, view)) pieces.push_back(piece);
  }
  curve->SetLimits(start, crossings.front());
  pieces.push_back(item);
  return pieces;
}

}  // namespace

HRESULT VekDftGenItemsSplitProcessor::SetSplitProfile(const double* coordinates, int pointCount) {
  if (!coordinates || pointCount < 2) return E_INVALIDARG;
  coordinates_ = coordinates;
  pointCount_ = pointCount;
  return S_OK;
}
HRESULT VekDftGenItemsSplitProcessor::SetListDrawItemToExclude(const Items& items) {
  if (!items.Size()) return E_FAIL;
  excluded_ = items;
  return S_OK;
}
HRESULT VekDftGenItemsSplitProcessor::SetSplineMode() {
  isSpline_ = true;
  return S_OK;
}
HRESULT VekDftGenItemsSplitProcessor::GetListLeft(Items& items) const {
  items = left_;
  return S_OK;
}
HRESULT VekDftGenItemsSplitProcessor::GetListRight(Items& items) const {
  items = right_;
  return S_OK;
}

HRESULT VekDftGenItemsSplitProcessor::Process() {
  const VekGeoFactory_var factory = view_ ? GetDrawingFactory(view_) : VekGeoFactory_var();
  if (!coordinates_ || !factory) return E_INVALIDARG;
  left_.RemoveAll();
  right_.RemoveAll();
  VekIDrwResult_var result = view_;
  VekIHlrView_var feature = result ? result->GetViewFeature() : VekISpecObject_var();
  if (!feature || !VekIGenerSpec_var(view_)) return S_OK;

  VekMathSetOfPointsND points(2);
  for (int i = 0; i < pointCount_; ++i) points.AddPoint(&coordinates_[2 * i]);
  const SplitProfile profile(view_, feature, factory, points, isSpline_);
  for (const VekIDrawItem_var& item : feature->GetDrawItemList()) {
    if (!item || !item->GetGeom() || excluded_.Locate(item)) continue;
    for (const VekIDrawItem_var& piece : CutAt(profile.FindCrossings(*item->GetGeom()), item, view_))
      (profile.IsLeft(piece) ? left_ : right_).Append(piece);
  }
  return S_OK;
}
