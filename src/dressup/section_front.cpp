#include "dressup/section_front.h"

#include <algorithm>

#include "dressup/face_analysis.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/products/structure.h"
#include "platform/visualisation/representations.h"

VEK_EXTENSION(SectionFront, VekStandalone, VekNull)

VekHandle<SectionFront> SectionFront::Of(const VekIView_var& view) {
  return VekKeepForUpdate<SectionFront>(view, "SectionFront");
}

SectionFront::SectionFront(const VekIView_var& view) : view_(view) {
  constexpr double kFarAway = 1e7;
  ViewRequest request = ReadViewRequest(view);
  breakouts_ = std::move(request.breakouts);
  toEye_ = request.plane.GetNormal();
  if (!request.section || request.section->segments.empty()) return;
  const SectionProfile& section = *request.section;
  plane_ = section.plane;
  sight_ = VekMathDirection(section.segments.front().sight) * VekGetDefaultTolerance().GetLength();
  for (const VekMathPoint& point : section.GetPoints())
    if (const VekMathPoint2D corner = Flatten(point);
        profile_.empty() || profile_.back().DistanceTo(corner) > VekGetDefaultTolerance().GetLength())
      profile_.push_back(corner);
  if (profile_.size() < 2) {
    profile_.clear();
    return;
  }
  const SectionSegment& first = section.segments.front();
  before_ = Flatten(first.start + (first.end - first.start) * 0.5 - sight_);
  const std::size_t last = profile_.size() - 1;
  const VekMathDirection2D start = profile_[0] - profile_[1], end = profile_[last] - profile_[last - 1];
  profile_[0] = profile_[0] + start * kFarAway;
  profile_[last] = profile_[last] + end * kFarAway;
}

SectionFront::Path SectionFront::ReadPath(VekIDftLinkableObject& link) {
  VekListValVekIPrdObject_var instances;
  Path path;
  link.GetPathOfInstances(instances);
  for (const VekIPrdObject_var& instance : instances) path.push_back(instance->GetImpl(0));
  return path;
}

VekMathPoint2D SectionFront::Flatten(const VekMathPoint& point) const {
  double x = 0, y = 0;
  plane_.Project(point, x, y);
  return {x, y};
}

int SectionFront::CountCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  const auto isLeft = [](const VekMathPoint2D& point, const VekMathPoint2D& start,
                         const VekMathPoint2D& end) { return ((end - start) ^ (point - start)) > 0; };
  int count = 0;
  for (std::size_t i = 1; i < profile_.size(); ++i) {
    const VekMathPoint2D &start = profile_[i - 1], &end = profile_[i];
    count += isLeft(start, from, to) != isLeft(end, from, to) &&
             isLeft(from, start, end) != isLeft(to, start, end);
  }
  return count;
}

bool SectionFront::Takes(VekIDftLinkableObject& instance, const VekMathPoint& start,
                         const VekMathPoint& end) {
  if (SectionTakes(instance, start, end)) return true;
  return std::any_of(breakouts_.begin(), breakouts_.end(),
                     [&](const BreakoutRequest& breakout) { return BreakoutTakes(breakout, start, end); }) &&
         !sparedInBreakouts_.count(ReadPath(instance));
}

bool SectionFront::BreakoutTakes(const BreakoutRequest& breakout, const VekMathPoint& start,
                                 const VekMathPoint& end) const {
  constexpr int kSteps = 8;
  VekMathPlane bottom, top;
  if (breakout.region.IsEmpty() ||
      FAILED(VekIDftGenBreakOut_var(breakout.breakout)->GetPlanesForView(view_, &bottom, &top)))
    return false;
  for (int i = 0; i <= kSteps; ++i) {
    const VekMathPoint point = start + (end - start) * (double(i) / kSteps);
    double x = 0, y = 0;
    breakout.region.plane.Project(point, x, y);
    const bool isBefore =
        (point - bottom.GetOrigin()) * toEye_ > VekGetDefaultTolerance().GetLength();  // of the cut
    if (!isBefore || breakout.region.Keeps({x, y})) return false;
  }
  return true;
}

bool SectionFront::SectionTakes(VekIDftLinkableObject& instance, const VekMathPoint& start,
                                const VekMathPoint& end) const {
  if (profile_.empty()) return false;
  // What lies in the cut itself stays.
  const VekMathPoint2D from = Flatten(start + sight_), to = Flatten(end + sight_);
  return CountCrossings(from, before_) % 2 == 0 && CountCrossings(from, to) == 0 &&
         !spared_.count(ReadPath(instance));
}

// Where the middle of an arc lies that is drawn as a line through some of its points. The ends of what is
// partly hidden lie beside it.
static std::optional<VekMathPoint2D> FindMiddle(const VekGraphicPrimitive* primitive, double tolerance) {
  auto* line = dynamic_cast<const Vek2DLineGP*>(primitive);
  const float* xy = nullptr;
  int count = 0;
  if (line) line->GetPoints(xy, count);
  const int first = line && line->GetLineKind() == Vek2DLineGP::kClosed ? 0 : 1, last = count - 1 - first;
  if (last < first + 3) return std::nullopt;
  auto at = [&](int i) { return VekMathPoint2D(xy[2 * i], xy[2 * i + 1]); };
  const VekMathPoint2D start = at(first);
  const VekMathVector2D a = at(first + (last - first) / 3) - start, b = at(last - (last - first) / 3) - start;
  const double twice = 2 * (a ^ b);
  if (std::abs(twice) < tolerance * tolerance) return std::nullopt;
  const VekMathPoint2D middle =
      start + VekMathVector2D(b.GetY() * a.SquareNorm() - a.GetY() * b.SquareNorm(),
                              a.GetX() * b.SquareNorm() - b.GetX() * a.SquareNorm()) *
                  (1 / twice);
  const double radius = middle.DistanceTo(start);
  for (int i = first; i <= last; ++i)
    if (std::abs(middle.DistanceTo(at(i)) - radius) > tolerance) return std::nullopt;
  return middle;
}

// Of all circles that the view draws.
static std::vector<VekMathPoint2D> ListCenters(VekIHlrView& generated) {
  std::vector<VekMathPoint2D> centers;
  for (const VekIDrawItem_var& item : generated.GetDrawItemList())
    if (const VekPCircle_var circle = item->GetGeom()) centers.push_back(circle->GetCenter());
  return centers;
}
static std::vector<VekMathPoint2D> ListRasterCenters(VekIHlrView& generated, double tolerance) {
  std::vector<VekMathPoint2D> centers;
  VekIUnknownList_var rasterResults;
  unsigned count = 0;
  if (SUCCEEDED(generated.GetHRVStabilizerList(rasterResults.Receive())) && rasterResults)
    rasterResults->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIDftHRVStabilizer_var result;
    int lines = 0;
    rasterResults->Item(i, VekIDftHRVStabilizer::ClassId(), result.ReceiveAny());
    if (result) result->GetNbPrimitives(&lines);
    for (int k = 0; k < lines; ++k)
      if (const auto middle = FindMiddle(result->GetPrimitive(k), tolerance)) centers.push_back(*middle);
  }
  return centers;
}

bool SectionFront::TakesHole(VekIDftLinkableObject& instance, const VekMathPoint& center,
                             const VekMathPoint2D& drawn) {
  const VekIHlrView_var generated = FindViewFeature(view_);
  if (!generated || !Takes(instance, center, center)) return false;
  const bool isRaster = SUCCEEDED(generated->IsAResultHRV());
  constexpr double kOfRaster = 0.02;  // whose points are rounded
  const double tolerance =
      isRaster ? kOfRaster : VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view_);
  if (!centers_) {
    centers_ = isRaster ? ListRasterCenters(*generated, tolerance) : ListCenters(*generated);
    for (std::size_t i = 0; i < centers_->size(); ++i) placesOfCenters_.Add((*centers_)[i], i);
  }
  const std::vector<std::size_t> near = placesOfCenters_.Find(drawn, tolerance);
  return std::none_of(near.begin(), near.end(),
                      [&](std::size_t i) { return (*centers_)[i].DistanceTo(drawn) <= tolerance; });
}
