// Which regions lines cut out of a plane.
#include "area_fill/planar_map.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <random>

namespace {

using Points = std::vector<VekMathPoint2D>;

// The shoelace sum, positive for a loop that runs counterclockwise.
double AreaOf(const Points& loop) {
  double doubled = 0;
  for (std::size_t i = 0; i < loop.size(); ++i)
    doubled += (loop[i] - VekMathPoint2D()) ^ (loop[(i + 1) % loop.size()] - VekMathPoint2D());
  return doubled / 2;
}
double AreaOf(const PlanarRegion& region) {
  double area = AreaOf(region.outline);
  // Holes run against the outline and have negative areas, so adding them takes them away: 100 +
  // -16 = 84.
  for (const Points& hole : region.holes) area += AreaOf(hole);
  return area;
}

// Counts the edges to the right of p, and an odd number means inside. The direction of the loop
// does not matter, so outlines and holes can both be asked.
bool Winds(const Points& loop, const VekMathPoint2D& p) {
  bool inside = false;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const VekMathPoint2D &a = loop[i], &b = loop[(i + 1) % loop.size()];
    if ((a.GetY() > p.GetY()) != (b.GetY() > p.GetY()) &&
        p.GetX() < a.GetX() + (p.GetY() - a.GetY()) * (b.GetX() - a.GetX()) / (b.GetY() - a.GetY()))
      inside = !inside;
  }
  return inside;
}
bool Holds(const PlanarRegion& region, const VekMathPoint2D& point) {
  bool inside = Winds(region.outline, point);
  for (const Points& hole : region.holes) inside &= !Winds(hole, point);
  return inside;
}

// Runs counterclockwise while x1 < x2 and y1 < y2; swapping one of the pairs turns it round.
PlanarLine Rectangle(double x1, double y1, double x2, double y2, int label) {
  return {{{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}}, label, true};
}

// The corners lie on a circle of radius 10, so the area is a little smaller than that of the
// circle: 312.9 instead of 314.2 for 40 corners.
PlanarLine Circle(int corners, int label) {
  PlanarLine circle{{}, label, true};
  for (int i = 0; i < corners; ++i) {
    const double angle = 2 * VekPI * i / corners;
    circle.points.emplace_back(10 * std::cos(angle), 10 * std::sin(angle));
  }
  return circle;
}

// "84 holes 1 labels 1 2": the area in whole units, sorted, one region a line.
std::string Dump(const std::vector<PlanarRegion>& regions) {
  constexpr double kAside = 1e-6;
  std::vector<std::string> lines;
  for (const PlanarRegion& region : regions) {
    char text[100];
    std::snprintf(text, sizeof text, "%g holes %zu labels", std::round(AreaOf(region)), region.holes.size());
    lines.push_back(text);
    for (int label : region.labels) lines.back() += " " + std::to_string(label);
    // Not on the border either.
    const VekMathPoint2D point = AreaPositionPointFace(region);
    // The two steps go in opposite directions, so from a level or upright border one of them would
    // leave the region.
    for (const VekMathVector2D& aside : {VekMathVector2D(kAside, kAside), VekMathVector2D(-kAside, -kAside)})
      EXPECT_TRUE(Holds(region, point + aside)) << lines.back();
  }
  // Sorted as text, not by size: "140" comes before "4", and "4" before "96".
  std::sort(lines.begin(), lines.end());
  std::string all;
  for (const std::string& line : lines) all += line + "\n";
  return all;
}

}  // namespace

// Where nothing else is there the loops themselves are the region, as the map would find it.
TEST(PlanarMap, TakesLoopsForOneRegionAloneWhereTheyAreOne) {
  // The y values of the hole are swapped, so it runs clockwise, while the second hole in the cases
  // below runs counterclockwise. Loops have to be accepted either way.
  const PlanarLine square = Rectangle(0, 0, 10, 10, 0), hole = Rectangle(1, 4, 3, 2, 0),
                   beside = Rectangle(20, 0, 25, 5, 0), strip = Rectangle(0, 0, 10, 0.01, 0);
  // The area is what remains without the holes: 100 - 4 - 16 = 80, or 100 - 4 + 25 = 121 with the
  // square beside. The strip is 0.01 high, far below the tolerance of 0.1.
  const struct {
    const char* name;
    std::vector<PlanarLine> loops;
    double area;
    bool isRegion;
  } cases[] = {{"a square", {square}, 100, true},
               {"with two holes", {hole, square, Rectangle(5, 5, 9, 9, 0)}, 80, true},
               {"two squares", {square, beside}, 125, false},
               {"with a hole, and another one beside", {square, hole, beside}, 121, false},
               {"too thin", {strip}, 0.1, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<Points> loops;
    for (const PlanarLine& loop : c.loops) loops.push_back(loop.points);
    const std::optional<PlanarRegion> region = MakeRegion(loops, c.area, 0.1);
    ASSERT_EQ(region.has_value(), c.isRegion);
    if (!region) continue;
    EXPECT_GT(AreaOf(region->outline), 0);
    EXPECT_NEAR(AreaOf(*region), c.area, 1e-9);
    const std::vector<PlanarRegion> found = FindRegions(c.loops, 0.1);
    // The outlines are compared point by point, so they must also start at the same corner. One
    // match is enough, as the map reports the inside of a hole as a region of its own.
    EXPECT_TRUE(std::any_of(found.begin(), found.end(), [&](const PlanarRegion& other) {
      return other.outline == region->outline && other.holes.size() == region->holes.size();
    }));
  }
}

// Where two lines run side by side, the place would tell nothing of the region.
TEST(PlanarMap, PlacesPointsInTheWidePartOfARegion) {
  constexpr double kSliver = 1e-4;
  PlanarRegion region;
  // The upright part is 99 high but has an area of only about 0.01, against 40 for the bar on top.
  // A point at half the height would end up in the sliver.
  region.outline = {{0, 0}, {kSliver, 0}, {kSliver, 99}, {40, 99}, {40, 100}, {0, 100}};
  EXPECT_GT(AreaPositionPointFace(region).GetY(), 99);
  // A quarter turn keeps the winding and brings the bar to x from -100 to -99, so that the other
  // axis is tried as well.
  for (VekMathPoint2D& point : region.outline) point = {-point.GetY(), point.GetX()};
  EXPECT_LT(AreaPositionPointFace(region).GetX(), -99);
}

TEST(PlanarMap, FindsWhatLinesEnclose) {
  const PlanarLine square = Rectangle(0, 0, 10, 10, 1);
  // The labels name the lines along the border of a region, those of its holes included, so the
  // square around another one has 1 and 2. At a tolerance of 0.1 gaps of 0.05 close and one of 0.5
  // stays open. Without its corner that is no number, the last outline is a triangle of 50.
  const struct {
    const char* name;
    std::vector<PlanarLine> lines;
    const char* regions;
  } cases[] = {
      {"nothing", {}, ""},
      {"one outline", {square}, "100 holes 0 labels 1\n"},
      {"a hole, and what lies in it",
       {square, Rectangle(3, 3, 7, 7, 2)},
       "16 holes 0 labels 2\n84 holes 1 labels 1 2\n"},
      {"two that overlap",
       {square, Rectangle(8, 8, 20, 20, 2)},
       "140 holes 0 labels 1 2\n4 holes 0 labels 1 2\n96 holes 0 labels 1 2\n"},
      {"an island beside the hole of another region",
       {square, Rectangle(2, 2, 4, 8, 2), Rectangle(6, 2, 8, 8, 3)},
       "12 holes 0 labels 2\n12 holes 0 labels 3\n76 holes 2 labels 1 2 3\n"},
      {"a border in common",
       {square, Rectangle(10, 0, 15, 10, 2)},
       "100 holes 0 labels 1 2\n50 holes 0 labels 1 2\n"},
      {"a notch whose corner is the middle",
       {Rectangle(-10, -90, 10, 90, 1), Rectangle(0, 0, 10, 10, 2)},
       "100 holes 0 labels 1 2\n3500 holes 0 labels 1 2\n"},
      {"a line that cuts through",
       {square, {{{-5, 4}, {15, 4}}, 2}},
       "40 holes 0 labels 1 2\n60 holes 0 labels 1 2\n"},
      {"lines that end inside, or lie there",
       {square, {{{-5, 4}, {6, 4}}, 2}, {{{7, 7}, {8, 8}}, 3}},
       "100 holes 0 labels 1\n"},
      {"a hole tied to the outline by a line",
       {square, Rectangle(3, 3, 7, 7, 2), {{{0, 5}, {3, 5}}, 3}},
       "16 holes 0 labels 2\n84 holes 1 labels 1 2\n"},
      {"a hole that touches the outline in one point",
       {square, {{{0, 5}, {3, 3}, {3, 7}}, 2, true}},
       "6 holes 0 labels 2\n94 holes 1 labels 1 2\n"},
      {"an eight",
       {{{{0, 0}, {10, 10}, {10, 0}, {0, 10}}, 1, true}},
       "25 holes 0 labels 1\n25 holes 0 labels 1\n"},
      {"four sides that nearly meet",
       {{{{0.05, 0}, {10, 0}}, 1},
        {{{10, 0.05}, {10, 10}}, 2},
        {{{10, 10}, {0, 10}}, 3},
        {{{0, 9.95}, {0, 0}}, 4}},
       "100 holes 0 labels 1 2 3 4\n"},
      {"four sides with a gap",
       {{{{0.5, 0}, {10, 0}}, 1}, {{{10, 0}, {10, 10}}, 2}, {{{10, 10}, {0, 10}}, 3}, {{{0, 10}, {0, 0}}, 4}},
       ""},
      {"one outline drawn twice, a little apart",
       {square, Rectangle(0.02, 0.02, 10.02, 10.02, 2)},
       "100 holes 0 labels 1 2\n"},
      {"one circle in two approximations, and a line through",
       {Circle(40, 1), Circle(57, 2), {{{-20, 0}, {20, 0}}, 3}},
       "156 holes 0 labels 1 2 3\n156 holes 0 labels 1 2 3\n"},
      {"a line that ends just before the border",
       {square, {{{0.04, 5}, {9.97, 5}}, 2}},
       "50 holes 0 labels 1 2\n50 holes 0 labels 1 2\n"},
      {"what is thinner than the tolerance", {Rectangle(0, 0, 10, 0.05, 1)}, ""},
      {"no numbers", {{{{0, 0}, {NAN, 3}, {10, 0}, {0, 10}}, 1, true}}, "50 holes 0 labels 1\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(Dump(FindRegions(c.lines, 0.1)), c.regions);
  }
}

TEST(PlanarMap, KeepsGivenPointsAndDropsThoseOfLinesThatAreGone) {
  // Both lines with label 2 cross the border and end inside, so they enclose nothing. Their
  // crossings at (3, 1/3) and (7.1, 2) must not remain as corners of the outline.
  const double third = 1.0 / 3;
  const std::vector<PlanarRegion> regions =
      FindRegions({Rectangle(third, third, 7.1, 5.3, 1), {{{3, -1}, {3, 2}}, 2}, {{{5, 2}, {9, 2}}, 2}}, 0.1);
  ASSERT_EQ(regions.size(), 1u);
  // The comparison is exact, so the given coordinates have to come back unrounded, even 1/3, which
  // no decimal grid would hit.
  EXPECT_EQ(regions[0].outline, (Points{{third, third}, {7.1, third}, {7.1, 5.3}, {third, 5.3}}));
}

TEST(PlanarMap, TakesManyThinStripsTogether) {
  std::vector<PlanarLine> strips;
  // A strip is 0.02 high, a fifth of the tolerance, and would vanish if taken alone. Together they
  // cover 50 by 20.
  for (int i = 0; i < 1000; ++i) strips.push_back(Rectangle(0, 0.02 * i, 50, 0.02 * (i + 1), 0));
  double area = 0;
  for (const PlanarRegion& region : FindRegions(strips, 0.1)) area += AreaOf(region);
  // Borders may move within the tolerance, so 2 percent of the area is allowed for.
  EXPECT_NEAR(area, 1000, 20);
}

// Of any point away from the lines the regions know in which of the outlines it lies.
TEST(PlanarMap, IsSoundInRandomScenes) {
  // A fixed seed, so that a failing scene can be run again.
  std::mt19937 random(7);
  auto between = [&](double low, double high) { return std::uniform_real_distribution<>(low, high)(random); };
  constexpr double kTolerance = 0.05;
  for (int scene = 0; scene < 150; ++scene) {
    SCOPED_TRACE(scene);
    std::vector<PlanarLine> lines;
    for (int i = 0, count = 2 + scene % 12; i < count; ++i) {
      PlanarLine& star = lines.emplace_back(PlanarLine{{}, i, true});
      const VekMathPoint2D center(between(0, 60), between(0, 60));
      // 3 to 22 corners. Their angles rise steadily around the center, so before any rounding the
      // outline does not cross itself.
      const int corners = 3 + static_cast<int>(between(0, 20));
      for (int k = 0; k < corners; ++k) {
        // Half of them on whole numbers, where much comes to lie on each other.
        const double angle = 2 * VekPI * k / corners, radius = between(3, 25);
        VekMathPoint2D corner = center + VekMathVector2D(std::cos(angle), std::sin(angle)) * radius;
        if (scene % 2) corner = {std::round(corner.GetX()), std::round(corner.GetY())};
        star.points.push_back(corner);
      }
    }
    const std::vector<PlanarRegion> regions = FindRegions(lines, kTolerance);
    // The labels travel with their lines, so the order in which lines are given must not show in
    // the result.
    std::shuffle(lines.begin(), lines.end(), random);
    EXPECT_EQ(Dump(FindRegions(lines, kTolerance)), Dump(regions));

    // Lists the outlines around a point, sorted because the lines have been shuffled. The list can
    // change only where a line is crossed, so points of one region agree unless they are close to
    // a line.
    auto signature = [&](const VekMathPoint2D& point) {
      std::vector<int> around;
      for (const PlanarLine& line : lines)
        if (Winds(line.points, point)) around.push_back(line.label);
      std::sort(around.begin(), around.end());
      return around;
    };
    auto isNearALine = [&](const VekMathPoint2D& point) {
      for (const PlanarLine& line : lines)
        for (std::size_t i = 0; i < line.points.size(); ++i) {
          const VekMathPoint2D a = line.points[i];
          const VekMathVector2D along = line.points[(i + 1) % line.points.size()] - a;
          // Finds the nearest place on the edge, held between its two ends. Rounded corners can
          // coincide, and the lower bound then avoids dividing by 0.
          const double at = std::clamp((point - a) * along / std::max(along.SquareNorm(), 1e-12), 0.0, 1.0);
          // Twice the tolerance leaves room for the borders that FindRegions moves when it joins
          // lines lying close together.
          if (point.DistanceTo(a + along * at) < 2 * kTolerance) return true;
        }
      return false;
    };
    for (int i = 0; i < 100; ++i) {
      // The range reaches 10 beyond that of the centers, so that points outside of all outlines
      // are tried too.
      const VekMathPoint2D point(between(-10, 70), between(-10, 70));
      if (isNearALine(point)) continue;
      const PlanarRegion* holder = nullptr;
      for (const PlanarRegion& region : regions)
        if (Holds(region, point)) {
          // Regions must not overlap, so a second one that holds the same point is an error.
          EXPECT_FALSE(holder) << "two regions hold it";
          holder = &region;
        }
      const VekMathPoint2D inside = holder ? AreaPositionPointFace(*holder) : VekMathPoint2D();
      // The point chosen for the region may itself be close to a line, and then its list of
      // outlines would prove nothing.
      if (holder && isNearALine(inside)) continue;
      // Without a region the expected list is empty: a point that no region holds must lie outside
      // all outlines, and one inside an outline must have a region.
      EXPECT_EQ(holder ? signature(inside) : std::vector<int>(), signature(point));
    }
  }
}
