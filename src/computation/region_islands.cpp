/*
 * Finds the regions that a set of planar lines bounds, by taking apart the lines that do not
 * touch. Lines that hang together form an island, and each island gets a frame and is searched for
 * regions by itself. Islands are then placed in the regions of others, regions are given their
 * kinds, and neighbours of one kind are joined. At last the tree of islands is turned into a flat,
 * sorted list, with inner islands as holes of what surrounds them. A separate step can close small
 * gaps beforehand by adding short lines.
 */
#include "computation/region_islands.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <utility>

#include "platform/hidden_line/box_tree.h"
#include "platform/math/polygons.h"

using vek::hlr::Box;
using vek::hlr::BoxTree;

namespace {

using Loop = std::vector<VekMathPoint2D>;

VekMathBox2D FindBox(const Loop& points) {
  VekMathBox2D box;
  for (const VekMathPoint2D& point : points) box.AddPoint(point);
  return box;
}
// The tree works in space, so the boxes lie flat at height 0.
Box ToBox(const VekMathBox2D& box) {
  return {{box.GetXMin(), box.GetYMin(), 0}, {box.GetXMax(), box.GetYMax(), 0}};
}

// ---- Which lines hang together ----

struct Segment {
  VekMathPoint2D from, to;
  VekMathBox2D box;
};

// Lists the pieces of a line whose boxes meet the given one. A ring starts at 0, where the index
// before wraps round to the last point: four points give four pieces if closed, three if open.
std::vector<Segment> ListSegments(const PlanarLine& line, const VekMathBox2D& within) {
  std::vector<Segment> segments;
  const std::size_t count = line.points.size();
  for (std::size_t i = line.isClosed ? 0 : 1; i < count; ++i) {
    const VekMathPoint2D &from = line.points[(i + count - 1) % count], &to = line.points[i];
    const VekMathBox2D box(from, to);
    if (box.Intersects(within)) segments.push_back({from, to, box});
  }
  return segments;
}

// Also some that only come near each other.
bool MayTouch(const PlanarLine& line, const PlanarLine& other, const VekMathBox2D& common, double tolerance) {
  const std::vector<Segment> near = ListSegments(other, common);
  if (near.empty()) return false;
  for (const Segment& segment : ListSegments(line, common)) {
    VekMathBox2D around = segment.box;
    around.Inflate(tolerance);
    for (const Segment& each : near) {
      if (!around.Intersects(each.box)) continue;
      VekMathBox2D aroundEach = each.box;
      aroundEach.Inflate(tolerance);
      // Both ways are tested, as a long slanting piece has a large box that may hold much which is
      // far from the piece itself.
      if (around.IntersectsSegment(each.from, each.to) &&
          aroundEach.IntersectsSegment(segment.from, segment.to))
        return true;
    }
  }
  return false;
}

// For each line the number of its island.
std::vector<int> NumberIslands(const std::vector<PlanarLine>& lines, double tolerance) {
  const int count = static_cast<int>(lines.size());
  std::vector<VekMathBox2D> around(count);
  std::vector<Box> boxes(count);
  for (int i = 0; i < count; ++i) {
    around[i] = FindBox(lines[i].points);
    // The boxes are widened before the search, so that lines which only come within the tolerance
    // are found as well.
    around[i].Inflate(tolerance);
    boxes[i] = ToBox(around[i]);
  }
  const BoxTree tree(boxes);
  std::vector<int> islands(count);
  std::iota(islands.begin(), islands.end(), 0);
  // Follows the parents up to the line that stands for the island, and halves the way for later
  // calls as it goes.
  auto find = [&](int line) {
    while (islands[line] != line) line = islands[line] = islands[islands[line]];
    return line;
  };
  for (int i = 0; i < count; ++i)
    tree.Search([&](const Box& box) { return box.Meets(boxes[i]); },
                [&](int other) {
                  // Each pair is looked at once, and the costly comparison is spared for lines
                  // that are already joined.
                  if (other <= i || find(i) == find(other)) return false;
                  VekMathBox2D common = around[i];
                  common.SetToIntersection(around[other]);
                  if (!MayTouch(lines[i], lines[other], common, tolerance)) return false;
                  // The lower number always stands for the island; the renumbering below depends
                  // on it. The braces make minmax return values, where two plain arguments would
                  // give references to temporaries.
                  const auto [first, second] = std::minmax({find(i), find(other)});
                  islands[second] = first;
                  return false;
                });
  int last = 0;
  // A parent has a lower number than its line, so it already holds its final number when the line
  // is reached. Parents 0, 0, 2, 1 become islands 0, 0, 1, 0.
  for (int i = 0; i < count; ++i) islands[i] = islands[i] == i ? last++ : islands[islands[i]];
  return islands;
}

// ---- Gaps ----

class GapFinder {
 public:
  // Keeps a reference to the lines, which must not change while the finder is in use. The boxes
  // are declared before the tree because it is built from them.
  GapFinder(const std::vector<PlanarLine>& lines, double widest)
      : lines_(lines), widest_(widest), boxes_(ListBoxes(lines)), tree_(boxes_) {}

  // The point nearest to an end of a line where that may go on; the end itself when none is near enough.
  VekMathPoint2D FindNearest(int line, const VekMathPoint2D& end, const VekMathPoint2D& otherEnd) const {
    VekMathPoint2D nearest = end;
    double least = widest_;
    auto consider = [&](const VekMathPoint2D& point) {
      const double distance = point.DistanceTo(end);
      // A point exactly as far away as the widest gap does not count, and of equally near ones the
      // first stays.
      if (distance >= least) return;
      least = distance;
      nearest = point;
    };
    if (boxes_[line].Size() > 2 * widest_) consider(otherEnd);  // shorter ones bridge gaps themselves
    VekMathBox2D around(end, end);
    around.Inflate(widest_);
    tree_.Search([near = ToBox(around)](const Box& box) { return box.Meets(near); },
                 [&](int other) {
                   // Of its own line only the other end is considered; else the end would find the
                   // piece it belongs to, at distance 0.
                   if (other == line) return false;
                   for (const Segment& segment : ListSegments(lines_[other], around))
                     consider(VekFindNearestOnSegment(end, segment.from, segment.to));
                   // Nothing can be nearer than this, so the search may stop.
                   return least == 0;
                 });
    return nearest;
  }

 private:
  static std::vector<Box> ListBoxes(const std::vector<PlanarLine>& lines) {
    std::vector<Box> boxes;
    for (const PlanarLine& line : lines) boxes.push_back(ToBox(FindBox(line.points)));
    return boxes;
  }

  const std::vector<PlanarLine>& lines_;
  const double widest_;
  const std::vector<Box> boxes_;
  const BoxTree tree_;
};

// ---- Islands in regions of other ones ----

struct Region {
  std::vector<Loop> loops = {};  // the outline, then the holes
  int kind = 0;
  std::vector<int> islands = {};  // that lie in it
};

// Lines that hang together, with the regions between them. Both orders noted here must be kept:
// the frame is found as the last line, and what surrounds the island as the first region.
struct Island {
  std::vector<PlanarLine> lines;  // the last one is a frame around the others
  std::vector<Region> regions;    // the first one lies between the frame and the others

  // One point can stand for the whole island, because its lines do not touch those of other
  // islands. It needs a first line with points, so empty lines have to be removed before.
  const VekMathPoint2D& GetPoint() const { return lines.front().points.front(); }
};

std::vector<Island> ListIslands(std::vector<PlanarLine> lines, double tolerance) {
  // The numbers are found before the lines are moved away.
  const std::vector<int> numbers = NumberIslands(lines, tolerance);
  std::vector<Island> islands;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    islands.resize(std::max<std::size_t>(islands.size(), numbers[i] + 1));
    islands[numbers[i]].lines.push_back(std::move(lines[i]));
  }
  for (Island& island : islands) {
    VekMathBox2D box;
    for (const PlanarLine& line : island.lines) box.AddBox(FindBox(line.points));
    // The frame keeps well clear of the lines, so it bounds a region of its own instead of
    // touching them. With a tolerance of 0.001 the distance is 0.1.
    box.Inflate(100 * tolerance);
    const VekMathPoint2D &low = box.GetLow(), &high = box.GetHigh();
    island.lines.push_back({{low, {high.GetX(), low.GetY()}, high, {low.GetX(), high.GetY()}}, 0, true});
  }
  return islands;
}

std::vector<Region> ListRegions(const Island& island, std::vector<PlanarRegion> found) {
  const VekMathPoint2D& corner = island.lines.back().points.front();
  // The region next to the frame is known by its outline, which starts at the first corner of the
  // frame. The comparison is exact, so that corner must come back unchanged.
  std::stable_partition(found.begin(), found.end(),
                        [&](const PlanarRegion& region) { return region.outline.front() == corner; });
  std::vector<Region> regions;
  for (PlanarRegion& region : found) {
    Region& listed = regions.emplace_back();
    listed.kind = region.kind;
    listed.loops.push_back(std::move(region.outline));
    std::move(region.holes.begin(), region.holes.end(), std::back_inserter(listed.loops));
  }
  return regions;
}

// What the loops of the region bound, less the islands in it.
PlanarRegion ToPlanarRegion(const Region& region, const std::vector<Island>& islands) {
  PlanarRegion shape;
  shape.kind = region.kind;
  shape.outline = region.loops.front();
  shape.holes.assign(region.loops.begin() + 1, region.loops.end());
  for (int island : region.islands) {
    // The first loop there is the frame, which is no real line. The loops after it are the outer
    // borders of the island, and these become holes.
    const std::vector<Loop>& around = islands[island].regions.front().loops;
    shape.holes.insert(shape.holes.end(), around.begin() + 1, around.end());
  }
  return shape;
}

// Puts each island into the smallest region around it.
void PlaceIslands(std::vector<Island>& islands) {
  std::vector<Box> boxes;
  std::vector<std::pair<int, int>> owners;  // an island and its region
  for (std::size_t i = 0; i < islands.size(); ++i)
    for (std::size_t region = 1; region < islands[i].regions.size(); ++region) {
      boxes.push_back(ToBox(FindBox(islands[i].regions[region].loops.front())));
      owners.emplace_back(i, region);
    }
  const BoxTree tree(boxes);
  for (int i = 0; i < static_cast<int>(islands.size()); ++i) {
    int smallest = -1;
    const VekMathPoint2D& point = islands[i].GetPoint();
    const Box at = ToBox({point, point});
    tree.Search([&](const Box& box) { return box.Meets(at); },
                [&](int place) {
                  const auto [island, region] = owners[place];
                  // The exact test comes last because it costs most. For an island in a region
                  // that lies within another region, both contain the point, and the smaller box
                  // wins.
                  if (island != i && (smallest < 0 || boxes[place].Size() < boxes[smallest].Size()) &&
                      AreaTestInternalToFace(point, islands[island].regions[region].loops))
                    smallest = place;
                  return false;
                });
    // Nothing surrounds this island.
    if (smallest < 0) continue;
    const auto [island, region] = owners[smallest];
    islands[island].regions[region].islands.push_back(i);
  }
}

void FindKinds(std::vector<Island>& islands, const FindKind& findKind) {
  for (Island& island : islands) {
    island.regions.front().kind = 0;
    // The point to ask at is sought in the region without its inner islands; else it might fall
    // into one of them and give the kind found there.
    for (std::size_t region = 1; region < island.regions.size(); ++region)
      island.regions[region].kind =
          findKind(AreaPositionPointFace(ToPlanarRegion(island.regions[region], islands)));
  }
  // What surrounds an island is of the kind of the region in which it lies.
  for (const Island& island : islands)
    for (std::size_t region = 1; region < island.regions.size(); ++region)
      for (int inside : island.regions[region].islands)
        islands[inside].regions.front().kind = island.regions[region].kind;
}

// Within an island, and with what surrounds it.
void JoinNeighbours(Island& island, const std::vector<Island>& islands, double tolerance) {
  // The first region counts too, so a region of the same kind as the surroundings of the island
  // melts into them. Kinds 3, 0, 3 go on; with 3, 0, 4 there is nothing to join.
  std::vector<int> kinds;
  for (const Region& region : island.regions)
    if (region.kind) kinds.push_back(region.kind);
  std::sort(kinds.begin(), kinds.end());
  if (std::adjacent_find(kinds.begin(), kinds.end()) == kinds.end()) return;

  const std::vector<Region> old = std::exchange(island.regions, {});
  // The same regions are found again, and asked for their kinds at the same places.
  std::map<std::pair<double, double>, int> kindAt;
  for (const Region& region : old) {
    // The inner islands are left out on purpose: the search knows only the lines of this island,
    // and so asks at points found without them.
    const VekMathPoint2D inside = AreaPositionPointFace(ToPlanarRegion({region.loops}, islands));
    kindAt[{inside.GetX(), inside.GetY()}] = region.kind;
  }
  // The coordinates must match exactly, which holds only if the lines and the tolerance are those
  // of the first search. A point that is not found gets kind 0.
  auto findKind = [&](const VekMathPoint2D& inside) { return kindAt[{inside.GetX(), inside.GetY()}]; };
  island.regions = ListRegions(island, FindRegions(island.lines, tolerance, findKind));

  std::vector<VekMathBox2D> boxes;
  for (const Region& region : island.regions) boxes.push_back(FindBox(region.loops.front()));
  for (const Region& region : old)
    for (int inside : region.islands) {
      const VekMathPoint2D& point = islands[inside].GetPoint();
      // The first region is searched as well: if a region was joined with the surroundings, the
      // islands in it now lie there.
      for (std::size_t i = 0; i < boxes.size(); ++i)
        if (boxes[i].Contains(point) && AreaTestInternalToFace(point, island.regions[i].loops)) {
          island.regions[i].islands.push_back(inside);
          break;
        }
    }
}

// `around`: the region in which the island lies, or null.
void Collect(const std::vector<Island>& islands, int number, PlanarRegion* around,
             std::vector<PlanarRegion>& collected) {
  // Walks down the tree of islands. The first region of an island yields no region of its own but
  // adds its holes to the region around, if there is one.
  for (const Region& region : islands[number].regions) {
    // Told by the address, so the loop must go over references.
    const bool isFrame = &region == &islands[number].regions.front();
    PlanarRegion own;
    own.kind = region.kind;
    PlanarRegion* shape = isFrame ? around : &own;
    if (!isFrame) own.outline = region.loops.front();
    if (shape) shape->holes.insert(shape->holes.end(), region.loops.begin() + 1, region.loops.end());
    for (int inside : region.islands) Collect(islands, inside, shape, collected);
    // A region is complete only after its inner islands have added their holes, so it is moved out
    // last. One of kind 0 is left out itself, but the islands in it were still collected.
    if (!isFrame && own.kind) collected.push_back(std::move(own));
  }
}

}  // namespace

// Joins loose ends of open lines to the nearest place on another line, or to their own other end,
// if it is closer than the widest gap.
void CloseGaps(std::vector<PlanarLine>& lines, double tolerance, double widest) {
  std::erase_if(lines, [](const PlanarLine& line) { return line.points.empty(); });
  const GapFinder gaps(lines, widest);
  // Bridges are gathered apart, as the finder refers to the lines and would not know of new ones.
  std::vector<PlanarLine> bridges;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const Loop& points = lines[i].points;
    if (lines[i].isClosed) continue;
    for (const auto& [end, otherEnd] :
         {std::pair(points.front(), points.back()), {points.back(), points.front()}}) {
      const VekMathPoint2D nearest = gaps.FindNearest(static_cast<int>(i), end, otherEnd);
      // Ends within the tolerance already count as touching. An end that found nothing comes back
      // unchanged, at distance 0, and gets no bridge either.
      if (nearest.DistanceTo(end) > tolerance) bridges.push_back({{end, nearest}});
    }
  }
  std::move(bridges.begin(), bridges.end(), std::back_inserter(lines));
}

std::vector<PlanarRegion> FindRegionsOfIslands(std::vector<PlanarLine> lines, double tolerance,
                                               const FindKind& findKind) {
  // Later steps take the first point of a line without asking.
  std::erase_if(lines, [](const PlanarLine& line) { return line.points.empty(); });
  std::vector<Island> islands = ListIslands(std::move(lines), tolerance);
  // This first search is given no kinds, so all regions stay apart until they are known.
  for (Island& island : islands) island.regions = ListRegions(island, FindRegions(island.lines, tolerance));
  PlaceIslands(islands);
  FindKinds(islands, findKind);
  // Needs the places and kinds of all islands. It reads only the points of others, so islands
  // joined earlier do not disturb later ones.
  for (Island& island : islands) JoinNeighbours(island, islands, tolerance);
  std::vector<char> isInside(islands.size());
  // Only now is it settled which islands lie in others, as joining may have moved some or left
  // them outside.
  for (const Island& island : islands)
    for (const Region& region : island.regions)
      for (int inside : region.islands) isInside[inside] = true;
  std::vector<PlanarRegion> regions;
  for (std::size_t i = 0; i < islands.size(); ++i)
    if (!isInside[i]) Collect(islands, static_cast<int>(i), nullptr, regions);
  // Inner regions are collected before outer ones. Sorting by the first point of the outline, x
  // before y, makes the order depend on places instead.
  std::stable_sort(regions.begin(), regions.end(), [](const PlanarRegion& a, const PlanarRegion& b) {
    const VekMathPoint2D &first = a.outline.front(), &second = b.outline.front();
    return std::pair(first.GetX(), first.GetY()) < std::pair(second.GetX(), second.GetY());
  });
  return regions;
}
