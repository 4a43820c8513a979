#include "computation/region_islands.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

PlanarLine Square(double x, double y, double side) {
  return {{{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}}, 0, true};
}

std::string Describe(std::vector<PlanarRegion> regions) {
  std::vector<std::string> lines;
  auto write = [](const std::vector<VekMathPoint2D>& loop) {
    std::ostringstream text;
    for (const VekMathPoint2D& point : loop) text << ' ' << point.GetX() << ',' << point.GetY();
    return text.str();
  };
  for (PlanarRegion& region : regions) {
    std::vector<std::string> holes;
    for (const auto& hole : region.holes) holes.push_back(" less" + write(hole));
    std::sort(holes.begin(), holes.end());
    lines.push_back(std::to_string(region.kind) + ":" + write(region.outline));
    for (const std::string& hole : holes) lines.back() += hole;
  }
  std::sort(lines.begin(), lines.end());
  std::string all;
  for (const std::string& line : lines) all += line + "\n";
  return all;
}

}  // namespace

// Squares on a plate, each with a kind of its own, or with that of what is around it.
TEST(RegionIslands, AreTheRegionsOfOneMap) {
  struct Part {
    double x, y, side;
    int kind;
  };
  const struct {
    const char* name;
    std::vector<Part> parts;  // the later ones on top
  } cases[] = {
      {"side by side", {{0, 0, 10, 1}, {20, 0, 10, 2}}},
      {"a bolt in a hole", {{0, 0, 100, 1}, {20, 20, 10, 0}, {21, 21, 8, 2}}},
      {"a line that parts nothing", {{0, 0, 100, 1}, {20, 20, 40, 1}, {30, 30, 10, 2}}},
      {"halves", {{0, 0, 50, 1}, {50, 0, 50, 1}, {20, 20, 10, 2}, {70, 20, 10, 0}}},
      {"the surroundings go on into an island",
       {{0, 0, 100, 1}, {20, 20, 20, 2}, {40, 20, 20, 1}, {45, 25, 10, 3}, {47, 27, 6, 1}}},
      {"where a hole is in the middle", {{0, 0, 100, 1}, {30, 30, 40, 2}, {40, 40, 20, 0}, {45, 45, 10, 3}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<PlanarLine> lines;
    for (const Part& part : c.parts) lines.push_back(Square(part.x, part.y, part.side));
    lines.push_back({{{200, 0}, {210, 5}}});  // bounds nothing
    auto findKind = [&](const VekMathPoint2D& point) {
      int kind = 0;
      for (const Part& part : c.parts)
        if (std::max(std::abs(point.GetX() - part.x - part.side / 2),
                     std::abs(point.GetY() - part.y - part.side / 2)) < part.side / 2)
          kind = part.kind;
      return kind;
    };
    std::vector<PlanarRegion> wanted = FindRegions(lines, 0.001, findKind);
    std::erase_if(wanted, [](const PlanarRegion& region) { return !region.kind; });
    EXPECT_EQ(Describe(FindRegionsOfIslands(lines, 0.001, findKind)), Describe(wanted));
  }
}

TEST(RegionIslands, HangTogetherAcrossGaps) {
  const struct {
    const char* name;
    std::vector<PlanarLine> lines;
    std::size_t regions;
  } cases[] = {
      {"an end beside a line", {{{{0, 0}, {10, 0}, {10, 10}}}, {{{10.01, 9.99}, {0, 9.99}, {0, -5}}}}, 1},
      {"both ends of a line", {{{{0, 0}, {10, 0}, {10, 10}, {0, 0.01}}}}, 1},
      {"ends far apart", {{{{0, 0}, {10, 0}, {10, 10}, {0, 0.1}}}}, 0},
      {"a stretch shorter than its gap",
       {{{{0, 0}, {10, 0}, {10, 10}}}, {{{10, 10}, {9.995, 10}}}, {{{9.99, 10}, {0, 10}, {0, 0}}}},
       1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<PlanarLine> lines = c.lines;
    CloseGaps(lines, 0.001, 0.02);
    EXPECT_EQ(FindRegions(lines, 0.001).size(), c.regions);
  }
}
