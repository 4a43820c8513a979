/*
 * Triangulates loops that touch, overlap slightly or cross themselves, and checks the triangles by
 * area and by sides. For the sides it keeps a signed count of how often each pair of points is
 * walked, with loops and triangles on opposite signs.
 */
#include "platform/polyhedral/polygons.h"

#include <gtest/gtest.h>

#include <map>

using namespace vek::mesh;

// Triangles run along all sides of the loops, and against each other everywhere else: only then do cut bodies
// stay closed.
TEST(Polygons, AreClosedHoweverTheirLoopsLie) {
  constexpr double kRounding = 1e-5;
  struct {
    const char* name;
    std::vector<VekMathPoint2D> places;
    std::vector<Loop> loops;
    double area;
  } cases[] = {
      {"a hole and an island in it",
       {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {1, 1}, {1, 8}, {8, 8}, {8, 1}, {4, 4}, {5, 4}, {5, 5}},
       {{0, 1, 2, 3}, {4, 5, 6, 7}, {8, 9, 10}},
       81 - 49 + 0.5},
      {"a hole with a corner of the outline",
       {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {2, 4}, {4, 2}},
       {{0, 1, 2, 3}, {0, 4, 5}},
       81 - 6},
      {"a hole whose corner lies on the outline",
       {{0, 0}, {8, 0}, {8, 8}, {0, 8}, {4, 0}, {2, 4}, {6, 4}},
       {{0, 1, 2, 3}, {4, 5, 6}},
       64 - 8},
      {"a hole that reaches through the outline",
       {{0, 0}, {8, 0}, {8, 8}, {0, 8}, {4, -kRounding}, {2, 4}, {6, 4}},
       {{0, 1, 2, 3}, {4, 5, 6}},
       64 - 8},
      {"a slot whose sides cross",
       {{0, 0}, {9, 0}, {9, 4}, {2, 4 - kRounding}, {1, 5}, {2, 4}, {9, 4 - kRounding}, {9, 9}, {0, 9}},
       {{0, 1, 2, 3, 4, 5, 6, 7, 8}},
       81},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::map<std::pair<int, int>, int> balance;
    auto count = [&](int from, int to, int step) {
      // Both directions share one key, so a side walked from 2 to 5 and back from 5 to 2 comes to
      // zero.
      balance[std::minmax(from, to)] += from < to ? step : -step;
    };
    for (const Loop& loop : c.loops)
      for (std::size_t i = 0; i < loop.size(); ++i) count(loop[i], loop[(i + 1) % loop.size()], -1);
    double area = 0;
    for (const VekPolyTriangle& t : Triangulate(c.loops, c.places)) {
      for (int i = 0; i < 3; ++i) count(t[i], t[(i + 1) % 3], 1);
      // Sizes are added without their sign: overlapping triangles then exceed the expected area
      // instead of cancelling out.
      area += std::abs((c.places[t[1]] - c.places[t[0]]) ^ (c.places[t[2]] - c.places[t[0]])) / 2;
    }
    EXPECT_NEAR(area, c.area, 1e-3);
    // What is left over is a side of a loop without its triangle, or a side between triangles that
    // has no partner.
    for (const auto& [side, open] : balance) EXPECT_EQ(open, 0) << side.first << " to " << side.second;
  }
}
