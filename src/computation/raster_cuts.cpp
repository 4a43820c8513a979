/*
 * Samples points beside lines and asks the computed image which body is seen there and whether it
 * is cut. For walls and gaps, a line is walked in steps of at most one cell and both sides of each
 * step are compared, so that only places where the slice ends count. For faces, the lines together
 * with the borders of the slice are split into regions, and a point of each is looked up to name
 * its body. Points travel from the view plane into the model for looking, and what is seen there
 * comes back through the slice for measuring heights. Body 0 means none throughout.
 */
#include "computation/raster_cuts.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "computation/region_islands.h"
#include "platform/math/polygons.h"

// `slice` has to be an element of `slices` itself, not a copy: FindWallBetween compares addresses
// to tell which of two slices comes first.
RasterCuts::RasterCuts(const VekHRVComputer& engine, const ViewRequest& request,
                       const std::vector<VekDrwHRVSlice>& slices, const VekDrwHRVSlice& slice, double cell,
                       FindCut findCut)
    : engine_(engine),
      request_(request),
      slices_(slices),
      slice_(slice),
      toModel_(slice.toView.Inverse()),
      cell_(cell),
      findCut_(std::move(findCut)) {}

// A slice without regions shows every point, as nothing restricts it.
bool RasterCuts::IsShownBy(const VekDrwHRVSlice& slice, const VekMathPoint2D& point) {
  return std::all_of(slice.regions.begin(), slice.regions.end(),
                     [&](const ViewRegion& region) { return region.Keeps(point); });
}

VekHRVComputer::Sight RasterCuts::Look(const VekMathPoint2D& point) const {
  return engine_.Look(toModel_ * request_.plane.Eval(point.GetX(), point.GetY()));
}

// ---- Walls ----

static constexpr double kSlack = 2;  // cells

// A body in front at `beside` may hide the one that goes on from `shown`. For a breakout, the
// sights behind it are searched too, but only through bodies that the breakout cuts: one that
// stays whole still covers the rest.
VekHRVComputer::Sight RasterCuts::LookBeside(const VekHRVComputer::Sight& shown, const VekMathPoint2D& beside,
                                             const VekDrwHRVSlice& next) const {
  const VekHRVComputer::Sight front = Look(beside);
  const bool mayBeCovered = shown.body && front.body && front.body != shown.body;
  if (!mayBeCovered || next.kind != VekDrwHRVSlice::kBreakout) return front;
  for (const VekHRVComputer::Sight& sight : LookThrough(beside)) {
    const double step = (slice_.toView * (sight.point - shown.point)) * request_.plane.GetNormal();
    if (sight.body == shown.body && std::abs(step) < kSlack * cell_) return sight;
    // The same body at another height is no continuation of the surface, so the search ends there
    // as well.
    if (sight.body == shown.body || !findCut_(next, sight.body)) break;
  }
  return front;
}

// `shown` lies in this slice and `beside` does not; FindWall sees to that order. A wall needs the
// same body on both sides, since with two bodies the border is no end of one that goes on.
int RasterCuts::FindWallBetween(const VekMathPoint2D& shown, const VekMathPoint2D& beside) const {
  const auto next = std::find_if(slices_.begin(), slices_.end(),
                                 [&](const VekDrwHRVSlice& slice) { return IsShownBy(slice, beside); });
  // The pieces of an unfolded profile only seem to touch.
  const bool isEnd = next == slices_.end() || (request_.section && request_.section->IsUnfolded());
  const VekHRVComputer::Sight here = Look(shown),
                              there = isEnd ? Look(beside) : LookBeside(here, beside, *next);
  if (!here.body || here.body != there.body) return 0;
  if (slice_.kind == VekDrwHRVSlice::kSectionCut) return here.cut && there.cut ? here.body : 0;
  if (isEnd) return here.body;  // whole or not
  // From here on there is a next slice, as `isEnd` has returned. If it leaves the body whole, the
  // body has no wall towards it.
  const VekMathPlane *own = findCut_(slice_, here.body), *cut = findCut_(*next, here.body);
  if (!cut) return 0;
  const VekMathPlane& view = request_.plane;
  // The two cells of slack keep a surface at the level of the deeper cut from passing as a wall.
  // With a height of 10 and cells of 0.5, both sights must lie above 11.
  const double height = GetHeight(*cut, view, beside), ground = height + kSlack * cell_;
  // Where the profile only bends, the first of the two slices draws the edge.
  const bool isBend = own && &slice_ < &*next && !own->GetNormal().IsParallel(cut->GetNormal()) &&
                      std::abs(GetHeight(*own, view, beside) - height) < kSlack * cell_;
  if (isBend) return here.cut && there.cut ? here.body : 0;
  auto stands = [&](const VekHRVComputer::Sight& sight) {
    return (slice_.toView * sight.point - view.GetOrigin()) * view.GetNormal() > ground;
  };
  return stands(here) && stands(there) ? here.body : 0;
}

int RasterCuts::FindWall(const VekMathPoint2D& point, const VekMathVector2D& aside) const {
  const VekMathPoint2D left = point + aside, right = point - aside;
  const bool showsLeft = IsShown(left);
  if (showsLeft == IsShown(right)) return 0;
  return showsLeft ? FindWallBetween(left, right) : FindWallBetween(right, left);
}

// Each step is judged at its middle, one cell to either side. A wall ends where the body changes
// or no wall is found, and a later run of the same body starts a new one.
std::vector<RasterCuts::Wall> RasterCuts::FindWalls(const Points& border) const {
  std::vector<Wall> walls;
  int last = 0;
  for (std::size_t i = 1; i < border.size(); ++i) {
    const VekMathVector2D way = border[i] - border[i - 1];
    const int steps = std::max(1, static_cast<int>(std::ceil(way.Norm() / cell_)));
    const VekMathVector2D aside = VekMathVector2D(-way.GetY(), way.GetX()) * (cell_ / way.Norm());
    for (int k = 0; k < steps; ++k) {
      const int body = FindWall(border[i - 1] + way * ((k + 0.5) / steps), aside);
      if (body && body != last) walls.push_back({body, {border[i - 1] + way * (double(k) / steps)}});
      const VekMathPoint2D end = border[i - 1] + way * ((k + 1.0) / steps);
      // Within a straight piece the last point just moves on; a new piece adds a point, so corners
      // stay. With cells of 1, a wall along (0,0), (3,0), (3,2) passes five steps but keeps just
      // these three points.
      if (body && body == last && k)
        walls.back().line.back() = end;
      else if (body)
        walls.back().line.push_back(end);
      last = body;
    }
  }
  return walls;
}

std::vector<RasterCuts::Span> RasterCuts::FindGaps(const VekMathPoint2D& from,
                                                   const VekMathPoint2D& to) const {
  constexpr double kShortest = 3;  // cells
  const double length = from.DistanceTo(to);
  const int steps = std::max(1, static_cast<int>(std::ceil(length / cell_)));
  const VekMathVector2D way = to - from,
                        aside = VekMathVector2D(-way.GetY(), way.GetX()) * (1.5 * cell_ / length);
  std::vector<Span> gaps;
  for (int k = 0; k < steps; ++k) {
    const VekMathPoint2D point = from + way * ((k + 0.5) / steps), left = point + aside,
                         right = point - aside;
    const bool showsLeft = IsShown(left);
    // Counts only steps with the slice on exactly one side and no body seen on that side.
    if (showsLeft == IsShown(right) || Look(showsLeft ? left : right).body) continue;
    const double start = length * k / steps, end = length * (k + 1) / steps;
    // Neighbouring steps meet up to rounding. Half a cell absorbs that, yet is less than a step
    // when there are several, so a skipped step still separates two gaps.
    if (!gaps.empty() && start - gaps.back().to < cell_ / 2)
      gaps.back().to = end;
    else
      gaps.push_back({start, end});
  }
  // Short runs may come from the coarseness of the image. With cells of 0.5, gaps below 1.5 are
  // dropped.
  std::erase_if(gaps, [&](const Span& gap) { return gap.to - gap.from < kShortest * cell_; });
  return gaps;
}

// ---- Faces ----

bool RasterCuts::LiesInCut(const VekHRVComputer::Sight& sight) const {
  const VekMathVector depth = slice_.toView * sight.point - slice_.cut.GetOrigin();
  return sight.body && std::abs(depth * slice_.cut.GetNormal()) < cell_;
}

// Faces may be smaller than a cell.
std::vector<VekHRVComputer::Sight> RasterCuts::LookThrough(const VekMathPoint2D& point) const {
  return engine_.LookThrough(toModel_ * request_.plane.Eval(point.GetX(), point.GetY()));
}

// Gives all bodies whose cut faces coincide with the foremost sight. That point is copied before
// erasing, because the erasing moves the elements that it is compared with.
std::vector<int> RasterCuts::FindCutBodies(const VekMathPoint2D& point) const {
  constexpr double kSame = 0.05;  // of a cell
  if (!IsShown(point)) return {};
  std::vector<VekHRVComputer::Sight> sights = LookThrough(point);
  if (sights.empty()) return {};
  // A face that a part has by itself may lie in the cut, too.
  std::erase_if(sights, [&, front = sights.front().point](const VekHRVComputer::Sight& sight) {
    return !sight.cut || sight.point.DistanceTo(front) >= kSame * cell_;
  });
  // Nothing else is shown of some sections: no side of a box.
  if (sights.empty() || (slice_.kind == VekDrwHRVSlice::kSectionCut && !LiesInCut(sights.front()))) return {};
  std::vector<int> bodies;
  for (const VekHRVComputer::Sight& sight : sights) bodies.push_back(sight.body);
  return bodies;
}

// A bore that the cut only touches shows there, too, or what fills it.
std::vector<int> RasterCuts::FindCutBodiesAround(const VekMathPoint2D& point) const {
  if (std::vector<int> bodies = FindCutBodies(point); !bodies.empty()) return bodies;
  const std::vector<VekHRVComputer::Sight> sights = LookThrough(point);
  if (sights.empty() || !LiesInCut(sights.front())) return {};
  // Both neighbours must show the same bodies, first sideways, then up and down. At the rim of a
  // real opening one side differs, and the point stays without a body.
  for (const VekMathVector2D& aside : {VekMathVector2D(1.5 * cell_, 0), VekMathVector2D(0, 1.5 * cell_)}) {
    std::vector<int> bodies = FindCutBodies(point + aside);
    if (!bodies.empty() && bodies == FindCutBodies(point - aside)) return bodies;
  }
  return {};
}

namespace {

// The faces of single bodies, for those that run into each other.
class FaceSizes {
 public:
  using FindFaces = std::function<std::vector<PlanarRegion>(int body)>;
  explicit FaceSizes(FindFaces findFaces) : findFaces_(std::move(findFaces)) {}

  // As in exact views: the smallest one is seen. So a pin stands in its hole as a whole.
  int FindSmallest(const std::vector<int>& bodies, const VekMathPoint2D& point) {
    // A lone body needs no measuring, which saves finding its faces. Of equal areas the lower body
    // number wins, so the choice doesn't depend on the order of the sights.
    if (bodies.size() < 2) return bodies.empty() ? 0 : bodies.front();
    return *std::min_element(bodies.begin(), bodies.end(), [&](int body, int other) {
      return std::pair(Measure(body, point), body) < std::pair(Measure(other, point), other);
    });
  }

 private:
  struct Face {
    std::vector<std::vector<VekMathPoint2D>> loops;
    double area = 0;
  };
  // Faces of a body are found once, on first need; a body without any is remembered, too. Where no
  // face contains the point the answer is infinite, so any measured body goes before it.
  double Measure(int body, const VekMathPoint2D& point) {
    const auto [known, isNew] = faces_.try_emplace(body);
    if (isNew)
      for (PlanarRegion& region : findFaces_(body)) {
        Face& face = known->second.emplace_back();
        face.loops = std::move(region.holes);  // they run the other way round
        face.loops.insert(face.loops.begin(), std::move(region.outline));
        // Areas are signed, so holes subtract: an outline of 100 with a hole of 4 counts as 96.
        for (const auto& loop : face.loops) face.area += VekGetArea(loop);
      }
    for (const Face& face : known->second)
      if (AreaTestInternalToFace(point, face.loops)) return face.area;
    return VekMathInfinite;
  }

  const FindFaces findFaces_;
  std::map<int, std::vector<Face>> faces_;
};

}  // namespace

// Takes its own copy of the lines, as it adds the borders of the slice, where a face may end amid
// material, and closes gaps before the regions are sought.
std::vector<PlanarRegion> RasterCuts::FindFaces(std::vector<PlanarLine> lines,
                                                const FindKind& findBody) const {
  constexpr double kSame = 0.001, kWidestGap = 0.02;  // faces of a model may meet only roughly
  for (const ViewRegion& region : slice_.regions) lines.push_back({TraceRegion(region), 0, true});
  CloseGaps(lines, kSame, kWidestGap);
  return FindRegionsOfIslands(std::move(lines), kSame, findBody);
}

std::vector<PlanarRegion> RasterCuts::FindFaces(const std::vector<PlanarLine>& lines) const {
  // Each body is measured with its own lines only. Lines of others running across its face would
  // split it, and the pieces would seem smaller than the face is.
  FaceSizes sizes([&](int body) {
    std::vector<PlanarLine> own;
    std::copy_if(lines.begin(), lines.end(), std::back_inserter(own),
                 [&](const PlanarLine& line) { return line.label == body; });
    return FindFaces(std::move(own), [&](const VekMathPoint2D& point) {
      const std::vector<int> bodies = FindCutBodiesAround(point);
      return std::find(bodies.begin(), bodies.end(), body) == bodies.end() ? 0 : 1;
    });
  });
  return FindFaces(lines, [&](const VekMathPoint2D& point) {
    return sizes.FindSmallest(FindCutBodiesAround(point), point);
  });
}
