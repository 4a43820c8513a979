/*
 * Cuts the edges of a view at a profile and sorts the pieces into a left and a right list. Process
 * turns the points into a SplitProfile, whose curves give the crossings and whose closed region
 * tells the sides; Split cuts an edge at its crossings, and IsLeft then sorts the pieces. The
 * profile and the options have to be set before Process, which fills the two lists. The helper
 * curves live in the drawing's geometry only while Process runs.
 */
#include "view_result/items_splitter.h"

#include <algorithm>
#include <unordered_set>

#include "computation/line_cutter.h"
#include "early_items/item_pieces.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/events.h"
#include "preprocessing/cutting_tool.h"
#include "preprocessing/software_configuration.h"

namespace {

using Items = VekDftGenItemsSplitProcessor::Items;

VekSurParam PointOf(const VekMathSetOfPointsND& points, int position) {
  const double* xy = points.GetPoint(position);
  return {xy[0], xy[1]};
}

// The profile as curves in the view's plane, which leave the drawing with it, and the region below it.
class SplitProfile {
 public:
  SplitProfile(const VekIView_var& view, const VekGeoFactory_var& factory)
      : factory_(factory),
        configuration_(GetGenSoftwareConfiguration()),
        tolerance_(VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 0.001, view)) {}
  ~SplitProfile() {
    // The curves lie on the plane, so they go first.
    for (const Side& side : sides_) factory_->Remove(side.curve, 1);
    if (plane_) factory_->Remove(plane_, 1);
  }
  // A copy would remove the same curves and plane a second time.
  SplitProfile(const SplitProfile&) = delete;

  void Build(const VekMathPlane& plane, const VekMathSetOfPointsND& points, bool isSpline) {
    plane_ = factory_->CreatePlane(plane);
    // A spline makes one side; straight lines make one less than there are points, so 4 points
    // give 3 sides. CloseRegion takes the spline from here, so Build comes first.
    if (isSpline) AddSide(factory_->CreatePSpline(points, plane_));
    for (int i = 1; i < points.GetNbPoints() && !isSpline; ++i)
      AddSide(factory_->CreatePLine(PointOf(points, i - 1), PointOf(points, i), plane_));
  }

  // Along the lower border of what the view shows.
  void CloseRegion(const VekMathBox2D& shown, const VekMathSetOfPointsND& points, bool isSpline) {
    double left[] = {shown.GetXMin(), shown.GetYMin()}, right[] = {shown.GetXMax(), shown.GetYMin()};
    const int count = points.GetNbPoints();
    // The corner to start from depends on the direction of the profile, or the outline would cross
    // itself. With a view from (0, 0) to (10, 10), a profile from (2, 5) to (8, 6) gives (0, 0),
    // (2, 5), (8, 6), (10, 0); drawn the other way, it starts at (10, 0) and ends at (0, 0).
    const bool runsRight = PointOf(points, count - 1).GetX() > PointOf(points, 0).GetX();
    region_ = std::make_unique<VekMathSetOfPointsND>(2);
    region_->AddPoint(runsRight ? left : right);
    if (isSpline) AddPointsAlong(*sides_.front().curve, count);
    for (int i = 0; i < count && !isSpline; ++i) region_->AddPoint(points.GetPoint(i));
    region_->AddPoint(runsRight ? right : left);
  }

  // In ascending order, without the ends of the curve: nothing is cut off there.
  std::vector<double> FindCrossings(VekPCurve& curve) const {
    const VekMathBox2D extent = ExtentOf(curve);
    std::vector<double> found;
    for (const Side& side : sides_) {
      // Comparing the boxes first spares computing an intersection for sides that are nowhere near
      // the edge.
      VekMathBox2D common = side.extent;
      common.SetToIntersection(extent);
      if (common.IsEmpty()) continue;
      VekOwned<VekPCurveIntersection> crossing(
          VekPGMCreateIntersectionPCrvPCrv(factory_, configuration_.get(), side.curve, &curve));
      if (!crossing) continue;
      crossing->Run();
      VekCrvParam parameter;
      // Curve 2 is the edge, as passed above, so the parameters are the edge's and not the side's.
      for (int i = 1; i <= crossing->GetNbPoints(); ++i)
        if (crossing->GetPointOnCurve2(i, parameter)) found.push_back(parameter);
    }
    // The list has both ends of the curve around the crossings: for a curve from 0 to 10 crossed
    // at 7 and 3 it is 0, 3, 7, 10, and 3 and 7 are returned. Without crossings nothing is left.
    const std::vector<double> pieces = ListPiecesOf(curve, found, tolerance_);
    return {pieces.begin() + 1, pieces.end() - 1};
  }

  // By the middle of the edge.
  bool IsLeft(const VekIDrawItem_var& item) const {
    IDMCurve2D_var curve = item;
    double start = 0, end = 1, point[2];
    // Without a region or a usable curve the edge counts as left, so it still lands in one of the
    // lists.
    if (!region_ || !curve || FAILED(curve->GetParamRange(&start, &end))) return true;
    // The ends of a cut piece lie on the profile and would tell nothing; the middle does. A range
    // from 2 to 6 is tested at 4.
    const double middle = start + 0.5 * (end - start), tolerances[] = {tolerance_, tolerance_};
    constexpr int kOutside = 1;
    // The region is below the profile, so outside means left; any other answer means right.
    return FAILED(curve->EvalPoints(1, &middle, point)) ||
           region_->PointPosition(point, tolerances) == kOutside;
  }

 private:
  struct Side {
    VekPCurve_var curve;
    VekMathBox2D extent;
  };
  VekMathBox2D ExtentOf(VekPCurve& curve) const {
    VekSurLimits limits;
    curve.GetSurLimits(limits);
    VekMathBox2D extent(limits.GetLow(), limits.GetHigh());
    extent.Inflate(tolerance_);
    return extent;
  }
  void AddSide(VekPCurve* curve) { sides_.push_back({curve, ExtentOf(*curve)}); }

  // A spline bends far away from straight lines between its points.
  void AddPointsAlong(VekPCurve& spline, int pointCount) {
    constexpr int kStepsBetweenPoints = 32;
    // For 3 points that makes 64 steps and 65 points, as both ends are included.
    const int steps = kStepsBetweenPoints * (pointCount - 1);
    const double start = spline.GetStartParam(), end = spline.GetEndParam();
    for (int i = 0; i <= steps; ++i) {
      VekSurParam point;
      spline.EvalOnSurface(start + (end - start) * i / steps, &point);
      const double xy[] = {point.GetU(), point.GetV()};
      region_->AddPoint(xy);
    }
  }

  VekGeoFactory_var factory_;
  VekOwned<VekSoftwareConfiguration> configuration_;
  double tolerance_;
  VekPlane_var plane_;
  std::vector<Side> sides_;
  std::unique_ptr<VekMathSetOfPointsND> region_;  // null for an empty view: all lies on the left
};

VekIDrawItem_var MakePiece(VekIDrawItem& of, const VekCrvLimits& stretch, const VekIHlrView_var& view) {
  const VekIDrwHLREltFactory_var factory = view;
  VekPCurve_var curve = VekCopyCurve(*of.GetGeom(), &stretch);
  const VekIDrawItem_var piece = curve && factory
                                     ? factory->CreateGenItem(curve, nullptr, of.GetShowMode(), nullptr)
                                     : VekIDrawItem_var();
  if (piece) VekTakeOverItem(of, *piece, view, 0);
  return piece;
}

// The edge keeps its first piece; the others are new, and come before it. They are cut off from its end: when
// one cannot be made, the edge keeps all that is left, so nothing is lost or doubled.
std::vector<VekIDrawItem_var> Split(const VekIDrawItem_var& item, const SplitProfile& profile,
                                    const VekIHlrView_var& view) {
  std::vector<VekIDrawItem_var> pieces{item};
  try {
    VekPCurve* curve = item->GetGeom();
    const std::vector<double> crossings = profile.FindCrossings(*curve);
    const double start = curve->GetStartParam();
    // From 0 to 10 with crossings at 3 and 7: the piece 7 to 10 is made and the edge shortened to
    // 7, then 3 to 7 is made and the edge ends at 3. The end is read anew each time because
    // SetLimits has moved it.
    for (auto crossing = crossings.rbegin(); crossing != crossings.rend(); ++crossing) {
      const VekIDrawItem_var piece = MakePiece(*item, {*crossing, curve->GetEndParam()}, view);
      if (!piece) break;
      curve->SetLimits(start, *crossing);
      pieces.push_back(piece);
    }
  } catch (const VekErrorPtr<VekError>&) {  // of the geometry: the edge stays as it is
  }
  std::reverse(pieces.begin(), pieces.end());
  if (pieces.size() > 1) VekDibVisuEventsToolbox::DispatchModify(item);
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

// Without those that repeat the one before: no line leads there.
static VekMathSetOfPointsND ReadPoints(const double* coordinates, int count) {
  constexpr double kSame = 1e-6;
  VekMathSetOfPointsND points(2);
  // Each point is compared with the last one kept, not the last one read. Null coordinates give an
  // empty set, which Process refuses.
  for (const double* xy = coordinates; xy && xy < coordinates + 2 * count; xy += 2)
    if (!points.GetNbPoints() ||
        PointOf(points, points.GetNbPoints() - 1).DistanceTo(VekSurParam(xy[0], xy[1])) > kSame)
      points.AddPoint(xy);
  return points;
}

HRESULT VekDftGenItemsSplitProcessor::Process() {
  const VekGeoFactory_var factory = view_ ? GetDrawingFactory(view_) : VekGeoFactory_var();
  const VekMathSetOfPointsND points = ReadPoints(coordinates_, pointCount_);
  if (points.GetNbPoints() < 2 || !factory) return E_INVALIDARG;
  left_.RemoveAll();
  right_.RemoveAll();
  const VekIHlrView_var view = FindViewFeature(view_);
  const VekIGenerSpec_var parameters = view_;
  // Both lists are empty by now: without a view feature or parameters there is nothing to split,
  // and that is no error.
  if (!view || !parameters) return S_OK;

  SplitProfile profile(view_, factory);
  profile.Build(parameters->GetProjectionPlane(), points, isSpline_);
  const std::unique_ptr<VekDraftingBox2D> shown(view->GetBox2D());
  if (shown && !shown->IsEmpty()) profile.CloseRegion(*shown, points, isSpline_);

  // Compared by the object behind the handle, since handles to one object may differ by interface.
  std::unordered_set<VekBaseUnknown*> excluded;
  for (const VekIDrawItem_var& item : excluded_) excluded.insert(item->GetImpl(0));
  for (const VekIDrawItem_var& item : view->GetDrawItemList()) {
    if (!item || !item->GetGeom() || excluded.count(item->GetImpl(0))) continue;
    for (const VekIDrawItem_var& piece : Split(item, profile, view))
      (profile.IsLeft(piece) ? left_ : right_).Append(piece);
  }
  return S_OK;
}
