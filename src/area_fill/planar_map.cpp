/*
 * Turns closed borders into regions with an outline, holes and labels. FindRegions cuts the lines
 * into a network, groups it into numbered regions, and lets a RegionCollector walk the borders and
 * tidy each walk into loops. The overload with findKind asks for a kind at one point in each
 * region, joins neighbours of one kind and collects again where borders fell away. Until its last
 * step, a region's kind holds its number in NetworkRegions, which ties the found regions to their
 * kinds. MakeRegion needs no network: it builds one region from ready loops, and tidies them with
 * the same MakeOutline.
 */
#include "area_fill/planar_map.h"

#include "area_fill/network_regions.h"
#include "platform/math/polygons.h"

namespace {

using Loop = std::vector<int>;  // vertices

// ---- Outlines ----

// A walk that comes to a vertex again goes around a hole, or a hole around another one, that touches there.
std::vector<Loop> SplitWhereItTouches(const Loop& walk, std::vector<int>& placeOf) {
  // Needs placeOf at -1 for all vertices of the walk, and leaves it so. The walk 1 2 3 4 2 5 gives
  // the loops 2 3 4 and 1 2 5.
  std::vector<Loop> loops;
  Loop open;
  for (int vertex : walk) {
    if (const int place = placeOf[vertex]; place >= 0) {
      loops.emplace_back(open.begin() + place, open.end());
      // These vertices leave the open part, so their places no longer hold. The one that was met
      // again is put back below, at the same place.
      for (int closed : loops.back()) placeOf[closed] = -1;
      open.resize(place);
    }
    placeOf[vertex] = static_cast<int>(open.size());
    open.push_back(vertex);
  }
  // Resets what this walk has set and no more, so one scratch vector serves many walks without
  // being refilled.
  for (int vertex : open) placeOf[vertex] = -1;
  loops.push_back(std::move(open));
  return loops;
}

// The first point is a corner for sure. Those that bend the outline by less than a cell stand where other
// lines were, and go.
std::vector<VekMathPoint2D> MakeOutline(std::vector<VekMathPoint2D> points, double cell) {
  // FindBends keeps both ends, so the first point is repeated to have the last point judged too,
  // between its neighbours. The repeat goes again afterwards. There must be at least one point.
  points.push_back(points.front());
  std::vector<VekMathPoint2D> outline = FindBends(points, cell / 2);
  outline.pop_back();
  return outline;
}

// Begins with the lowest of the points in the first column of cells.
void TurnToLeftmost(std::vector<VekMathPoint2D>& points, double cell) {
  // Rounding puts points that differ by a fraction of a cell into one column, where y decides.
  // With cells of 0.1, x = 1.98 and x = 2.04 both fall into column 20.
  auto comesFirst = [&](const VekMathPoint2D& a, const VekMathPoint2D& b) {
    return std::pair(std::round(a.GetX() / cell), a.GetY()) <
           std::pair(std::round(b.GetX() / cell), b.GetY());
  };
  std::rotate(points.begin(), std::min_element(points.begin(), points.end(), comesFirst), points.end());
}

// From the lowest of its leftmost vertices on.
std::vector<VekMathPoint2D> MakeOutline(const LineNetwork& network, Loop loop) {
  // Vertices are numbered from left to right and upwards, so the smallest number is the one
  // sought.
  std::rotate(loop.begin(), std::min_element(loop.begin(), loop.end()), loop.end());
  std::vector<VekMathPoint2D> points;
  for (int vertex : loop) points.push_back(network.vertices[vertex].place);
  return MakeOutline(std::move(points), network.cell);
}

// What a walk goes around, without vertices that bend nothing, and without loops that enclose nothing.
std::vector<std::vector<VekMathPoint2D>> AreaClean2DLoop(const LineNetwork& network, const Loop& walk,
                                                         std::vector<int>& scratch) {
  std::vector<std::vector<VekMathPoint2D>> outlines;
  // A line walked there and back leaves two points at most, and is dropped here.
  for (const Loop& simple : SplitWhereItTouches(walk, scratch))
    if (std::vector<VekMathPoint2D> outline = MakeOutline(network, simple); outline.size() > 2)
      outlines.push_back(std::move(outline));
  return outlines;
}

// ---- A point inside ----

struct Span {
  double low = 0, high = 0;
  double GetLength() const { return high - low; }
  double GetMiddle() const { return (low + high) / 2; }
};

// Where the region covers a level line (at this y), or an upright one (at this x).
std::vector<Span> FindSpans(const PlanarRegion& region, bool isLevel, double at) {
  std::vector<double> crossings;
  auto cross = [&](const std::vector<VekMathPoint2D>& loop) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const VekMathPoint2D &a = loop[i], &b = loop[(i + 1) % loop.size()];
      const double fromA = (isLevel ? a.GetY() : a.GetX()) - at, fromB = (isLevel ? b.GetY() : b.GetX()) - at;
      // A point right on the line counts as above it. A border that passes through such a corner
      // is thus counted once, and one that merely touches there twice or not at all, so each loop
      // adds an even number of crossings. It also keeps the divisor below from being 0.
      if ((fromA < 0) == (fromB < 0)) continue;
      const VekMathPoint2D crossing = a + (b - a) * (fromA / (fromA - fromB));
      crossings.push_back(isLevel ? crossing.GetX() : crossing.GetY());
    }
  };
  cross(region.outline);
  for (const auto& hole : region.holes) cross(hole);
  // Crossings of the outline and the holes are sorted together, so that they enter and leave the
  // region in turn. An outline at 0 and 10 with a hole at 4 and 6 gives the spans 0 to 4 and 6 to
  // 10.
  std::sort(crossings.begin(), crossings.end());
  std::vector<Span> spans;
  for (std::size_t i = 1; i < crossings.size(); i += 2) spans.push_back({crossings[i - 1], crossings[i]});
  return spans;
}

// The square of the distance to the nearest border, holes included. Compare it with squares.
double FindRoom(const PlanarRegion& region, const VekMathPoint2D& point) {
  double nearest = VekMathInfinite;
  auto measure = [&](const std::vector<VekMathPoint2D>& loop) {
    for (std::size_t i = 0; i < loop.size(); ++i)
      nearest = std::min(nearest, point.SquareDistanceTo(
                                      VekFindNearestOnSegment(point, loop[i], loop[(i + 1) % loop.size()])));
  };
  measure(region.outline);
  for (const auto& hole : region.holes) measure(hole);
  return nearest;
}

}  // namespace

// A few lines each find the widest place that they cross. Of these the one with most room is taken.
VekMathPoint2D AreaPositionPointFace(const PlanarRegion& region) {
  VekMathBox2D box;
  for (const VekMathPoint2D& point : region.outline) box.AddPoint(point);
  VekMathPoint2D best = region.outline.front();
  // Below any room, so that even a point with none replaces the corner taken at first.
  double most = -1;
  const auto tryLines = [&](bool areLevel) {
    const double low = areLevel ? box.GetYMin() : box.GetXMin(),
                 high = areLevel ? box.GetYMax() : box.GetXMax();
    for (double part : {0.5, 0.3, 0.7, 0.12, 0.88}) {
      const double line = low + part * (high - low);
      Span widest;
      for (const Span& span : FindSpans(region, areLevel, line))
        if (span.GetLength() > widest.GetLength()) widest = span;
      const double along = widest.GetMiddle();
      // A second cut, square to the first, through the middle of the widest span. It moves the
      // point away from borders that run close along the first line.
      for (const Span& across : FindSpans(region, !areLevel, along)) {
        // Other parts of the region on this cut do not contain the place where the two lines
        // cross.
        if (across.low > line || across.high < line) continue;
        // The middle may lie right on a corner of a notch.
        for (const double place : {across.GetMiddle(), line}) {
          const VekMathPoint2D point = areLevel ? VekMathPoint2D(along, place) : VekMathPoint2D(place, along);
          if (const double room = FindRoom(region, point); room > most) {
            most = room;
            best = point;
          }
        }
      }
    }
  };
  tryLines(true);
  // All of them may have met a sliver alone, which hangs on the side of a region that lies level.
  constexpr double kNarrow = 1e-3;  // of the region's size
  // Both sides are squares: with a diagonal of 100, upright lines are tried when the room is below
  // 0.1. They replace the best point only if they find more.
  if (most < kNarrow * kNarrow * box.GetLow().SquareDistanceTo(box.GetHigh())) tryLines(false);
  return best;
}

namespace {

// ---- The regions ----

class RegionCollector {
 public:
  RegionCollector(const LineNetwork& network, const NetworkRegions& regions)
      : network_(network), regions_(regions) {}

  // For one call per collector, as the result is moved out. Outlines come before labels, which
  // look regions up in placeOf_. Regions without a proper outline go last, because erasing shifts
  // the places.
  std::vector<PlanarRegion> Collect() {
    std::vector<char> isBorder(network_.edges.size());
    // Edges between joined regions have the same region on both sides, and those that bound
    // nothing have -1 on both. Neither is walked.
    for (int edge = 0; edge < static_cast<int>(isBorder.size()); ++edge)
      isBorder[edge] = regions_.GetRegion(2 * edge) != regions_.GetRegion(2 * edge + 1);
    TakeOutlines(Walks::AreaBuildDisconnectedLoops(network_, isBorder));
    TakeLabels(isBorder);
    std::erase_if(found_, [](const PlanarRegion& region) { return region.outline.size() < 3; });
    return std::move(found_);
  }

 private:
  void TakeOutlines(const Walks& walks);
  void TakeLabels(const std::vector<char>& isBorder);

  const LineNetwork& network_;
  const NetworkRegions& regions_;
  std::vector<int> placeOf_;  // of each region among those found, or -1
  std::vector<PlanarRegion> found_;
};

void RegionCollector::TakeOutlines(const Walks& walks) {
  placeOf_.assign(regions_.Count(), -1);
  std::vector<int> scratch(network_.vertices.size(), -1);
  for (int walk = 0; walk < walks.Count(); ++walk) {
    // One region lies to the left of the whole walk, so its first way tells which. Several walks
    // may belong to one region: its outline and its holes.
    const int region = regions_.GetRegion(walks.GetFirstWay(walk));
    if (region == NetworkRegions::kOutside) continue;
    if (placeOf_[region] < 0) {
      placeOf_[region] = static_cast<int>(found_.size());
      found_.emplace_back().kind = region;
    }
    PlanarRegion& found = found_[placeOf_[region]];
    Loop loop;
    walks.ForEachWay(walk, [&](int way) { loop.push_back(walks.GetStart(way)); });
    // The region is on the left, so outlines have a positive area and holes a negative one. The
    // sign is taken for each loop, since one walk may split into an outline and holes that touch
    // it.
    for (std::vector<VekMathPoint2D>& outline : AreaClean2DLoop(network_, loop, scratch))
      if (VekGetArea(outline) > 0)
        found.outline = std::move(outline);
      else
        found.holes.push_back(std::move(outline));
  }
}

void RegionCollector::TakeLabels(const std::vector<char>& isBorder) {
  std::vector<NetworkRegions::LabelledWay> labels = regions_.FindLabelsAcross();
  // A line on a border counts for the regions on both its sides.
  for (int edge = 0; edge < static_cast<int>(isBorder.size()); ++edge)
    for (int label : network_.GetLabels(edge))
      if (isBorder[edge]) labels.insert(labels.end(), {{2 * edge, label}, {2 * edge + 1, label}});
  for (const auto& [way, label] : labels)
    if (const int region = regions_.GetRegion(way); region != NetworkRegions::kOutside)
      found_[placeOf_[region]].labels.push_back(label);
  // A label may come from many edges of one region. It stays once, in ascending order.
  for (PlanarRegion& region : found_) {
    std::sort(region.labels.begin(), region.labels.end());
    region.labels.erase(std::unique(region.labels.begin(), region.labels.end()), region.labels.end());
  }
}

}  // namespace

static const AreaTraces kSilent;

// Leaves in kind the region's number in the network, as there is no findKind to ask.
std::vector<PlanarRegion> FindRegions(const std::vector<PlanarLine>& lines, double tolerance) {
  const LineNetwork network = AreaDisconnectAllFaces(lines, tolerance, kSilent);
  const NetworkRegions regions(network, tolerance, kSilent);
  return RegionCollector(network, regions).Collect();
}

// Gives nothing unless the loops are one outline with holes directly in it, whose area agrees with
// the given one. No loop may be empty; an empty list gives nothing.
std::optional<PlanarRegion> MakeRegion(std::vector<std::vector<VekMathPoint2D>> loops, double area,
                                       double tolerance) {
  constexpr double kSame = 1e-6;  // of the area
  using Points = std::vector<VekMathPoint2D>;
  // The largest loop comes first and is taken as the outline.
  std::sort(loops.begin(), loops.end(), [](const Points& a, const Points& b) {
    return std::abs(VekGetArea(a)) > std::abs(VekGetArea(b));
  });
  const double cell = tolerance / kCellsInTolerance;
  PlanarRegion region;
  double enclosed = 0, border = 0;
  for (Points& loop : loops) {
    const bool isOutline = &loop == &loops.front();
    if ((VekGetArea(loop) > 0) != isOutline) std::reverse(loop.begin(), loop.end());
    // Holes now count as negative. An outline of 100 with a hole of 20 makes 80. An island of 10
    // inside a hole of 40 would be subtracted too, giving 50 instead of 70, and the loops are
    // refused.
    enclosed += VekGetArea(loop);
    for (std::size_t i = 0; i < loop.size(); ++i) border += loop[i].DistanceTo(loop[(i + 1) % loop.size()]);
    // MakeOutline keeps its first point whatever it bends, so a corner has to come first. Area and
    // border are measured before, as the loop is moved away next.
    TurnToLeftmost(loop, cell);
    Points outline = MakeOutline(std::move(loop), cell);
    if (isOutline)
      region.outline = std::move(outline);
    else if (outline.size() > 2)
      region.holes.push_back(std::move(outline));
  }
  // The last test is the one for thin strips in NetworkRegions: a strip 100 long and 1 wide has
  // 200 < 202 at a tolerance of 1, and is refused.
  if (region.outline.size() < 3 || std::abs(enclosed - area) > kSame * area || 2 * area < tolerance * border)
    return {};
  return region;
}

std::vector<PlanarRegion> FindRegions(const std::vector<PlanarLine>& lines, double tolerance,
                                      const FindKind& findKind, const AreaTraces* wanted) {
  const AreaTraces& traces = wanted ? *wanted : kSilent;
  const LineNetwork network = AreaDisconnectAllFaces(lines, tolerance, traces);
  NetworkRegions regions(network, tolerance, traces);
  traces.Enter("AreaPositionFaces");
  // By region number. Regions that were not found keep 0.
  std::vector<int> kinds(regions.Count());
  std::vector<PlanarRegion> found = RegionCollector(network, regions).Collect();
  for (const PlanarRegion& region : found) kinds[region.kind] = findKind(AreaPositionPointFace(region));
  traces.Leave("AreaPositionFaces");
  traces.Enter("AreaSimplifyFaces");
  // A joined region keeps the smaller number of two with equal kinds, so kinds still holds for the
  // new regions.
  if (regions.AreaSimplifyFaces(kinds)) found = RegionCollector(network, regions).Collect();
  for (PlanarRegion& region : found) region.kind = kinds[region.kind];
  traces.Leave("AreaSimplifyFaces");
  return found;
}

// Inside an odd number of loops is inside: a point in the outline and in a hole is out. The order
// and direction of the loops do not matter here.
bool AreaTestInternalToFace(const VekMathPoint2D& point, std::span<const std::vector<VekMathPoint2D>> loops) {
  bool isInside = false;
  for (const std::vector<VekMathPoint2D>& loop : loops) isInside ^= VekIsInPolygon(point, loop);
  return isInside;
}
