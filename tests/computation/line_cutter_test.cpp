/*
 * Checks what LineCutter leaves of lines that cross or touch the border of a round or a square
 * view region. A line, open or closed, is cut, and the summed length of its pieces is compared
 * with a known one, so neither their number nor their order matters. Lines that barely touch the
 * border get most cases.
 */
#include "computation/line_cutter.h"

#include <gtest/gtest.h>

#include "platform/drafting/operators.h"
#include "platform/sketch/curves.h"

namespace {

using Points = LineCutter::Points;

ViewRegion Circle(double radius) {
  ViewRegion region;
  region.radius = radius;
  return region;
}
ViewRegion SquareRegion() {
  ViewRegion region;
  region.corners = {{-10, -10}, {10, -10}, {10, 10}, {-10, 10}};
  return region;
}

// As triangles show a round outline: its corners lie on it, and one chord stands upright.
Points ChordsOfCircle(double x, double radius) {
  // Sides of 5 degrees, turned by half a side: corners lie at 2.5, 7.5 degrees and so on. At
  // radius 12 the chords sag by 12 * (1 - cos 2.5°) = 0.011.
  constexpr int kSides = 72;
  Points ring;
  for (int i = 0; i < kSides; ++i) {
    const double angle = 2 * VekPI * (i + 0.5) / kSides;
    ring.emplace_back(x + radius * std::cos(angle), radius * std::sin(angle));
  }
  return ring;
}

// Adds no chord from the last point to the first. A ring that stays whole must therefore come back
// with its first point repeated, or 0.87 would be missing at radius 10.
double GetLength(const std::vector<Points>& pieces) {
  double length = 0;
  for (const Points& piece : pieces)
    for (std::size_t i = 1; i < piece.size(); ++i) length += piece[i - 1].DistanceTo(piece[i]);
  return length;
}

}  // namespace

// The corners of a round face lie beside the side on which the face begins.
TEST(LineCutter, CutsWhatRunsAlongASideAtItsEnd) {
  const LineCutter cutter({SquareRegion()}, {});
  Points line{{9.995, -5}, {9.99, 30}};
  // Has to straighten the line along x = 10: left slanted, it would come out about 1.5e-7 too
  // long.
  cutter.PutOnSides(line, 0.02);
  EXPECT_NEAR(GetLength(cutter.Cut(line)), 15, 1e-9);
}

TEST(LineCutter, TellsWhatTouchesABorderFromWhatRunsInside) {
  constexpr double kSag = 0.02;
  const struct {
    const char* name;
    ViewRegion region;
    Points line;
    bool isClosed;
    double length;  // that stays
  } cases[] = {
      {"an edge on the tangent of the circle", Circle(10), {{10, -20}, {10, 20}}, false, 0},
      {"one a little off its place", Circle(10), {{9.99, -20}, {9.99, 20}}, false, 0},
      {"one that runs inside", Circle(10), {{9.9, -20}, {9.9, 20}}, false, 2 * std::sqrt(100 - 9.9 * 9.9)},
      {"one whose corner lies on the circle", Circle(10), {{0, 20}, {0, 10}, {20, 10}}, false, 0},
      {"one from such a corner to the inside", Circle(10), {{20, 0}, {10, 0}, {0, 0}}, false, 10},
      {"one through the center", Circle(10), {{-20, 0}, {0, 0}, {0, 20}}, false, 20},
      {"a ring as round as the circle", Circle(10), ChordsOfCircle(0, 10), true, 2 * VekPI * 10},
      {"a round outline beside the circle", Circle(10), ChordsOfCircle(22, 12), true, 0},
      {"one of which a short arc reaches inside", Circle(10), ChordsOfCircle(21.9, 12), true, 1.97},
      {"an edge on a side", SquareRegion(), {{10, -20}, {10, 20}}, false, 20},
      {"one that ends on it", SquareRegion(), {{10, 0}, {10, 20}}, false, 10},
      {"one a little inside", SquareRegion(), {{9.99, -20}, {9.99, 20}}, false, 20},
      {"one through a corner alone", SquareRegion(), {{0, 20}, {20, 0}}, false, 0},
      {"a round outline beside the side", SquareRegion(), ChordsOfCircle(21.99, 12), true, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    LineCutter cutter({c.region}, VekMathPlane());
    // At x = 9.99 a line is inside the circle for 0.89 but only 0.01 deep, less than the sag, and
    // so counts as touching.
    cutter.SetSag(kSag);
    EXPECT_NEAR(GetLength(cutter.Cut(c.line, c.isClosed)), c.length, 0.03);
  }
}
