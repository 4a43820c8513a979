// Which points of a symbolic representation the operators of a view leave, and where.
#include <algorithm>

#include "dressup/symbolic_rep.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/operators.h"
#include "platform/sketch/curves.h"

namespace {

// Far enough to lie behind all that a view shows.
constexpr double kFarther = 10000, kFarAway = 1000000;

std::vector<VekI2DCurve_var> ListCurves(const VekISketch_var& sketch, const char* className) {
  VekListValVekI2DWFGeometry_var elements;
  if (sketch) sketch->GetComponents(className, elements);
  return {elements.begin(), elements.end()};
}

bool GetEnds(const VekI2DCurve_var& curve, VekMathPoint2D& start, VekMathPoint2D& end) {
  double a[2], b[2];
  if (!curve || FAILED(curve->GetEndPoints(a, b))) return false;
  start = {a[0], a[1]};
  end = {b[0], b[1]};
  return true;
}

// Of a test that fails, what it found out so far counts.
template <class Test>
bool Ask(bool& kept, Test test) {
  try {
    kept = test();
  } catch (const VekErrorPtr<VekError>&) {
  }
  return kept;
}

struct SectionProfile {
  explicit SectionProfile(VekISection& section) {
    int count = 0;
    VekMathPoint* array = nullptr;
    section.GetProfile3D(count, array, &unfoldMode, &sight);
    points.assign(array, array + count);
    delete[] array;
  }
  std::vector<VekMathPoint> points;
  int unfoldMode = 0;
  VekMathVector sight{1, 0, 0};
};

double GetExtent(const VekIView_var& view) {
  VekIHlrView_var generated;
  VekMathBox2D box;
  VekIDftView_var drawn = view;
  if (drawn) drawn->GetGenView(VekIHlrView::ClassId(), generated.ReceiveAny());
  if (!generated || FAILED(generated->GetBox2D(&box)) || box.IsEmpty()) return kFarAway;
  return kFarther * std::max(box.GetXMax() - box.GetXMin(), box.GetYMax() - box.GetYMin());
}

// Close to the profile, between the ends of one of its segments.
bool LiesOnProfile(const VekMathPoint2D& point, const VekListValVekMathPoint2D& profile, double tolerance) {
  for (int i = 2; i <= profile.Size(); ++i) {
    const VekMathLine2D segment(profile[i - 1], profile[i]);
    if (segment.DistanceTo(point) <= tolerance && (profile[i - 1] - point) * (profile[i] - point) <= 0)
      return true;
  }
  return false;
}

}  // namespace

bool VekDrwSRImpl::IsPointKept(const VekIView_var& view, VekMathPoint2D& point,
                               const VekMathPoint* inSpace) const {
  if (!view || !relimits_) return true;
  auto has = [&](VekDftGenOperatorType type) { return !operators_ || operators_->Locate(type) > 0; };
  const PointRelimiter relimiter(view);
  bool kept = true;
  if (has(VekDftGenDetail) && !Ask(kept, [&] { return relimiter.IsInsideViewClipping(point); })) return false;
  if (has(VekDftGenBrokenView) && !Ask(kept, [&] { return relimiter.IsKeptByBreaks(point); })) return false;
  if (has(VekDftGen3DBox) && !Ask(kept, [&] { return relimiter.IsInside3DBoxes(point, inSpace); }))
    return false;
  return !has(VekDftGenSection) || Ask(kept, [&] { return relimiter.IsKeptBySection(point, inSpace); });
}

PointRelimiter::PointRelimiter(const VekIView_var& view) : view_(view), parameters_(view->GetGenerSpec()) {}

// The first circle decides, else the lines.
bool PointRelimiter::IsInsideViewClipping(const VekMathPoint2D& point) const {
  VekIDftView_var view = view_;
  VekISketch_var clipping = view ? view->GetClipping() : VekISketch_var();
  if (!clipping) return true;
  if (const auto circles = ListCurves(clipping, "VekI2DCircle"); !circles.empty()) {
    double center[2], radius = 0;
    return FAILED(VekI2DCircle_var(circles.front())->GetCenterAndRadius(center, &radius)) ||
           point.DistanceTo({center[0], center[1]}) <= radius;
  }
  VekListValVekMathPoint2D profile;
  for (const VekI2DCurve_var& line : ListCurves(clipping, "VekI2DLine")) {
    VekMathPoint2D start, end;
    if (!GetEnds(line, start, end)) continue;
    if (!profile.Size()) profile.Append(start);
    profile.Append(end);
  }
  return !profile.Size() || VekIsInPolygon(point, profile);
}

bool PointRelimiter::IsKeptByBreaks(VekMathPoint2D& point) const {
  VekMathPoint2D moved;
  VekMathVector2D direction;
  VekIGenerSpec::Features first, second;
  VekRawColldouble x, y;
  if (FAILED(GetPointInBrokenView(view_, point, moved))) return true;
  if (parameters_) parameters_->GetBreakDefinitions(&direction, first, second, x, y);
  for (int i = 1; i <= std::min(first.Size(), second.Size()); ++i) {
    // The lines are drawn as long as what was seen then: twice that covers all of the band.
    VekMathBox2D band;
    for (const VekISpecObject_var& line : {first[i], second[i]}) {
      VekMathPoint2D start, end;
      if (!GetEnds(line, start, end)) continue;
      const VekMathVector2D half = (end - start) / 2;
      band.AddPoint(start - half);
      band.AddPoint(end + half);
    }
    if (band.Contains(point)) return false;
  }
  point = moved;
  return true;
}

VekMathPoint PointRelimiter::Lift(const VekMathPoint2D& point, const VekMathPoint* inSpace) const {
  VekMathPoint lifted;
  if (!inSpace) VekDftGenCoordConvertor(view_).ViewToSpace(point, lifted);
  return inSpace ? *inSpace : lifted;
}

bool PointRelimiter::IsInside3DBoxes(const VekMathPoint2D& point, const VekMathPoint* inSpace) const {
  if (!parameters_) return true;
  const VekMathPoint tested = Lift(point, inSpace);
  for (const VekISpecObject_var& feature : parameters_->Get3DOperators()) {
    VekIDftGenBox3D_var box = feature;
    VekMathPoint corner, ends[3];
    if (!box || FAILED(box->GetCuboidPoints(&corner, &ends[0], &ends[1], &ends[2], 0))) continue;
    for (const VekMathPoint& end : ends) {
      const VekMathVector edge = end - corner;
      const double along = (tested - corner) * edge;
      if (along < 0 || along > edge.SquareNorm()) return false;
    }
  }
  return true;
}

bool PointRelimiter::IsKeptBySection(VekMathPoint2D& point, const VekMathPoint* inSpace) const {
  constexpr int kSectionCut = 1;
  VekISection_var section = parameters_ ? parameters_->GetSection() : VekISpecObject_var();
  VekIView_var parent = section ? section->GetCalloutView() : VekIView_var();
  if (!parent) return true;
  const SectionProfile profile(*section);
  if (profile.points.empty()) return true;
  const VekDftGenCoordConvertor inParent(parent);
  const VekMathPoint tested = Lift(point, inSpace);
  VekMathPoint2D seen;
  VekMathVector2D sight;
  inParent.SpaceToView(tested, seen);
  inParent.SpaceToView(profile.sight, sight);
  const double extent = GetExtent(parent);
  VekListValVekMathPoint2D region;
  for (const VekMathPoint& corner : profile.points) {
    VekMathPoint2D projected;
    inParent.SpaceToView(corner, projected);
    region.Append(projected);
  }
  if (parameters_->GetSectionType() == kSectionCut) return LiesOnProfile(seen, region, 10 / extent);
  if (!profile.unfoldMode) {
    const VekMathPoint2D first = region[1], last = region[region.Size()];
    region.Append(last + sight * extent);
    region.Append(first + sight * extent);
    return VekIsInPolygon(seen, region);
  }
  // Each segment shows what lies straight behind it.
  for (const VekI2DCurve_var& line : ListCurves(section->GetSketch(), "VekI2DLine")) {
    VekMathPoint2D start, end;
    if (!GetEnds(line, start, end)) continue;
    const VekMathDirection2D along = end - start;
    VekMathVector2D behind(-along.GetY(), along.GetX());
    if (behind * sight < 0) behind = -behind;
    if (!VekIsInPolygon(seen, {start, end, end + behind * extent, start + behind * extent})) continue;
    VekMathTransformation* unfolding = nullptr;
    section->GetUnfoldTransformation(line, &unfolding);
    if (const std::unique_ptr<VekMathTransformation> owned(unfolding); owned)
      VekDftGenCoordConvertor(view_).SpaceToView(*owned * tested, point);
    return true;
  }
  return false;
}
