// Which points of a symbolic representation the operators of a view leave, and where.
#include <algorithm>
#include <array>

#include "dressup/symbolic_rep.h"
#include "interfaces/view_request.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/shown_points.h"
#include "platform/math/polygons.h"
#include "platform/sketch/sketches.h"

namespace {

// Far enough to lie behind all that a view shows.
constexpr double kFarther = 10000, kFarAway = 1000000;

// Of a test that fails, what it found out so far counts.
template <class Test>
bool Ask(bool& kept, Test test) {
  try {
    kept = test();
  } catch (const VekErrorPtr<VekError>&) {
  }
  return kept;
}

double GetExtent(const VekIView_var& view) {
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  VekMathBox2D box;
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
  if (!view) return true;
  if (!relimits_) {
    if (inSpace) VekGetShownPoint(view, *inSpace, point);
    return true;
  }
  PointRelimiter relimiter(view);
  return IsPointKept(relimiter, point, inSpace);
}

bool VekDrwSRImpl::ArePointsKept(const VekIView_var& view, std::vector<VekMathPoint2D>& points) const {
  if (!view || !relimits_) return true;
  PointRelimiter relimiter(view);
  return std::all_of(points.begin(), points.end(),
                     [&](VekMathPoint2D& point) { return IsPointKept(relimiter, point, nullptr); });
}

bool VekDrwSRImpl::IsPointKept(PointRelimiter& relimiter, VekMathPoint2D& point,
                               const VekMathPoint* inSpace) const {
  auto has = [&](VekDftGenOperatorType type) { return !operators_ || operators_->Locate(type) > 0; };
  bool kept = true;
  // In the order in which they change the view: each moves the point for the next.
  if (has(VekDftGen3DBox) && !Ask(kept, [&] { return relimiter.IsInside3DBoxes(point, inSpace); }))
    return false;
  if (has(VekDftGenSection) && !Ask(kept, [&] { return relimiter.IsKeptBySection(point, inSpace); }))
    return false;
  if (has(VekDftGenDetail) && !Ask(kept, [&] { return relimiter.IsInsideViewClipping(point); })) return false;
  return !has(VekDftGenBrokenView) || Ask(kept, [&] { return relimiter.IsKeptByBreaks(point); });
}

// ---- Operator by operator ----

PointRelimiter::PointRelimiter(const VekIView_var& view) : view_(view), parameters_(view->GetGenerSpec()) {}

bool PointRelimiter::IsInsideViewClipping(const VekMathPoint2D& point) {
  VekIDftView_var view = view_;
  if (!view) return true;
  if (!clipping_) clipping_ = ReadRegion(view->GetClipping(), ViewRegion::kInside);
  double x = 0, y = 0;  // a detail is bounded in the view that it shows a spot of
  clipping_->plane.Project(Lift(point), x, y);
  return clipping_->Keeps({x, y});
}

std::vector<VekMathBox2D> PointRelimiter::ReadBreakBands() const {
  std::vector<VekMathBox2D> bands;
  const VekIDrwBreakView_var breakView = parameters_ ? parameters_->GetBreakView() : VekISpecObject_var();
  for (const ViewBreak& lines : ReadBreaks(breakView).breaks) {
    // The lines are drawn as long as what was seen then: twice that covers all of the band.
    VekMathBox2D& band = bands.emplace_back();
    for (const auto* line : {&lines.first, &lines.second}) {
      const VekMathVector2D half = (line->back() - line->front()) / 2;
      band.AddPoint(line->front() - half);
      band.AddPoint(line->back() + half);
    }
  }
  return bands;
}

bool PointRelimiter::IsKeptByBreaks(VekMathPoint2D& point) {
  VekMathPoint2D moved;
  if (FAILED(GetPointInBrokenView(view_, point, moved))) return true;
  if (!breakBands_) breakBands_ = ReadBreakBands();
  for (const VekMathBox2D& band : *breakBands_)
    if (band.Contains(point)) return false;
  point = moved;
  return true;
}

VekMathPoint PointRelimiter::Lift(const VekMathPoint2D& point) const {
  VekMathPoint lifted;
  VekDftGenCoordConvertor(view_).ViewToSpace(point, lifted);
  return lifted;
}

std::vector<Cuboid> PointRelimiter::ReadBoxes() const {
  std::vector<Cuboid> boxes;
  for (const VekISpecObject_var& feature : ListUsed3DOperators(*parameters_)) {
    VekIDftGenBox3D_var box = feature;
    VekMathPoint corner, ends[3];
    if (!box || FAILED(box->GetCuboidPoints(&corner, &ends[0], &ends[1], &ends[2], 0))) continue;
    boxes.push_back({corner, {ends[0] - corner, ends[1] - corner, ends[2] - corner}});
  }
  return boxes;
}

static bool Holds(const Cuboid& box, const VekMathPoint& point) {
  return std::all_of(std::begin(box.edges), std::end(box.edges), [&](const VekMathVector& edge) {
    const double along = (point - box.corner) * edge;
    return along >= 0 && along <= edge.SquareNorm();
  });
}

bool PointRelimiter::IsInside3DBoxes(const VekMathPoint2D& point, const VekMathPoint* inSpace) {
  if (!parameters_) return true;
  if (!boxes_) boxes_ = ReadBoxes();
  const VekMathPoint lifted = inSpace ? *inSpace : Lift(point);
  const VekMathVector sight = parameters_->GetProjectionPlane().GetNormal();
  return std::all_of(boxes_->begin(), boxes_->end(), [&](const Cuboid& box) {
    return inSpace ? Holds(box, lifted) : MeetsCuboid(box, lifted, sight);
  });
}

PointRelimiter::Section PointRelimiter::ReadSection() const {
  Section read;
  VekISection_var section = parameters_ ? parameters_->GetSection() : VekISpecObject_var();
  const VekIView_var parent = section ? section->GetCalloutView() : VekIView_var();
  if (!parent) return read;
  read.profile = ReadSectionProfile(section);
  if (read.profile.segments.empty()) return read;
  read.parent = parent;
  read.extent = GetExtent(parent);
  if (!read.profile.spansModel)
    read.cuts = ListShownCuts(read.profile, nullptr, VekDftGenCoordConvertor(view_));
  return read;
}

bool PointRelimiter::IsKeptBySection(VekMathPoint2D& point, const VekMathPoint* inSpace) {
  if (!section_) section_ = ReadSection();
  if (!section_->parent) return true;
  if (!inSpace) return IsInLineWithCut(section_->cuts, point);
  const SectionProfile& profile = section_->profile;
  const double extent = section_->extent;
  const VekMathPoint tested = *inSpace;
  const VekDftGenCoordConvertor inParent(section_->parent);
  auto see = [&](const VekMathPoint& place) {
    VekMathPoint2D seen;
    inParent.SpaceToView(place, seen);
    return seen;
  };
  auto behind = [&](const VekMathVector& sight) {
    VekMathVector2D seen;
    inParent.SpaceToView(sight, seen);
    return seen * extent;
  };
  VekListValVekMathPoint2D region;
  for (const VekMathPoint& corner : profile.GetPoints()) region.Append(see(corner));
  if (profile.type == VekSectionFacesOnly) return LiesOnProfile(see(tested), region, 10 / extent);
  if (!profile.IsUnfolded()) {
    const VekMathPoint2D first = region[1], last = region[region.Size()];
    region.Append(last + behind(profile.sight));
    region.Append(first + behind(profile.sight));
    return VekIsInPolygon(see(tested), region);
  }
  // Each segment shows what lies straight behind it.
  for (const SectionSegment& segment : profile.segments) {
    const VekMathPoint2D start = see(segment.start), end = see(segment.end);
    const VekMathVector2D depth = behind(segment.sight);
    if (!VekIsInPolygon(see(tested), std::array{start, end, end + depth, start + depth})) continue;
    VekDftGenCoordConvertor(view_).SpaceToView(segment.unfolding * tested, point);
    return true;
  }
  return false;
}
