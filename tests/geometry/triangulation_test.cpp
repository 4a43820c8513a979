#include "platform/geometry/triangulation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

using namespace vek::geometry;

namespace {

struct Area {
  std::vector<PlanePoint> points = {};
  std::vector<Border> borders = {};

  Area& AddLoop(const std::vector<PlanePoint>& corners) {
    const int first = static_cast<int>(points.size()), count = static_cast<int>(corners.size());
    points.insert(points.end(), corners.begin(), corners.end());
    for (int i = 0; i < count; ++i) borders.push_back({first + i, first + (i + 1) % count});
    return *this;
  }
  Area& AddLine(const PlanePoint& from, const PlanePoint& to, bool isOutline) {
    points.insert(points.end(), {from, to});
    const int end = static_cast<int>(points.size()) - 1;
    borders.push_back({end - 1, end, isOutline});
    return *this;
  }
};

std::vector<PlanePoint> Ring(double x, double y, double radius, int corners, double tooth = 1) {
  std::vector<PlanePoint> ring;
  for (int i = 0; i < corners; ++i) {
    const double angle = 2 * std::numbers::pi * i / corners, r = i % 2 ? radius : radius * tooth;
    ring.push_back({x + r * std::cos(angle), y + r * std::sin(angle)});
  }
  return ring;
}

Area MakeSieve(int across, double radius) {
  Area area;
  area.AddLoop({{0, 0}, {10.0 * across, 0}, {10.0 * across, 10.0 * across}, {0, 10.0 * across}});
  for (int i = 0; i < across * across; ++i)
    area.AddLoop(Ring(10 * (i % across) + 5, 10 * (i / across) + 5, radius, 18));
  return area;
}

double FindArea(const std::vector<PlanePoint>& points, const std::array<int, 3>& corners) {
  const auto& [a, b, c] = corners;
  return ((points[b].x - points[a].x) * (points[c].y - points[a].y) -
          (points[b].y - points[a].y) * (points[c].x - points[a].x)) /
         2;
}

}  // namespace

TEST(Triangulation, FillsWhatTheBordersEnclose) {
  const double ring18 = 9 * std::sin(std::numbers::pi / 9);  // of radius 1
  struct {
    const char* name;
    Area area;
    double size;
  } cases[] = {
      {"holes in rows", MakeSieve(20, 3), 40000 - 400 * 9 * ring18},
      {"holes that nearly touch", MakeSieve(20, 4.9999), 40000 - 400 * 4.9999 * 4.9999 * ring18},
      {"a saw blade, whose teeth are longer than the blade is wide",
       Area().AddLoop(Ring(5000, 0, 100, 600, 0.02)), 300 * 100 * 2 * std::sin(std::numbers::pi / 300)},
      {"an island in a hole",
       Area().AddLoop(Ring(0, 0, 3, 18)).AddLoop(Ring(0, 0, 2, 18)).AddLoop(Ring(0, 0, 1, 18)),
       (9 - 4 + 1) * ring18},
      {"a slit", Area().AddLoop({{0, 0}, {9, 0}, {9, 9}, {0, 9}}).AddLine({1, 1}, {7, 8}, false), 81},
      {"lines that cross", Area().AddLoop({{0, 0}, {9, 9}, {9, 0}, {0, 9}}), 0},
      {"a line through a corner", Area().AddLoop({{0, 0}, {9, 0}, {9, 9}}).AddLoop({{3, 3}, {4, 2}, {5, 3}}),
       0},
      {"two corners in one place", Area().AddLoop({{0, 0}, {9, 0}, {9, 9}}).AddLoop({{9, 9}, {8, 2}, {7, 3}}),
       0},
      {"an outline that ends", Area().AddLoop({{0, 0}, {9, 0}, {9, 9}}).AddLine({3, 1}, {5, 2}, true), 0},
      {"nothing", Area(), 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    double sum = 0;
    std::map<std::pair<int, int>, int> sides;
    for (const std::array<int, 3>& corners : Triangulate(c.area.points, c.area.borders)) {
      EXPECT_GT(FindArea(c.area.points, corners), 0);
      sum += FindArea(c.area.points, corners);
      for (int i = 0; i < 3; ++i) ++sides[std::minmax({corners[i], corners[(i + 1) % 3]})];
    }
    EXPECT_NEAR(sum, c.size, 1e-6 * c.size);
    if (c.size == 0) continue;
    for (const Border& border : c.area.borders)
      EXPECT_EQ(sides[std::minmax({border.from, border.to})], border.isOutline ? 1 : 2);
  }
}
