#include "computation/border_kinks.h"

#include <gtest/gtest.h>

// Exact and raster views draw it in different directions.
TEST(BorderKinks, StandInTheSamePlaceWhicheverWayTheBorderRuns) {
  for (const VekMathPoint2D& end : {VekMathPoint2D(40, 0), VekMathPoint2D(0, 40)}) {
    const VekMathPoint2D start;
    const VekMathVector2D way = end - start, aside(way.GetY(), -way.GetX());
    const VekMathPoint2D middle = start + way * 0.5;
    const std::vector<LineEnd> ends{{middle, middle + aside}};
    for (const BorderPiece& piece : {PlaceKinks(start, end, ends, {}, 0.01, 1).front(),
                                     PlaceKinks(end, start, ends, {}, 0.01, 1).front()}) {
      EXPECT_TRUE(piece.isZigZag);
      EXPECT_EQ(std::min(piece.from.DistanceTo(start), piece.to.DistanceTo(start)), 0);
      EXPECT_EQ(std::min(piece.from.DistanceTo(middle), piece.to.DistanceTo(middle)), 0);
    }
  }
}

// The head of a screw stands above the middle of the border, or a little above all of it runs the outline of
// a thin part.
TEST(BorderKinks, KeepOffTheLinesBesideTheBorder) {
  const SeenLine head{{17, 5}, {17, 1}, {23, 1}, {23, 5}};
  const auto place = [](const std::vector<SeenLine>& lines) {
    const BorderPiece piece = PlaceKinks({0, 0}, {40, 0}, {}, lines, 0.01, 1).front();
    EXPECT_TRUE(piece.isZigZag);
    return std::pair(piece.from.GetX(), piece.to.GetX());
  };
  EXPECT_EQ(place({}), std::pair(0.0, 40.0));
  const auto [from, to] = place({head});
  EXPECT_GT(std::abs((from + to) / 2 - 20), 2) << from << " to " << to;
  for (const double thickness : {2, 1}) {
    const auto [smallFrom, smallTo] = place({{{-5, thickness}, {45, thickness}}});
    EXPECT_LT(smallTo - smallFrom, 4 * thickness);
  }
}

// Each turn of a thread ends on the border of a breakout, with its crest and its root.
TEST(BorderKinks, HaveTheMostRoomAmongManyEnds) {
  constexpr double kCrest = 0.4, kRoot = 0.6;
  const VekMathPoint2D start, end(40 + kCrest, 0);
  std::vector<LineEnd> ends;
  for (int turn = 0; turn < 40; ++turn)
    for (const double place : {turn + kCrest, turn + kCrest + kRoot})
      ends.push_back({{place, 0}, {place, 1}});
  for (const auto& [from, to] : {std::pair(start, end), std::pair(end, start)}) {
    const BorderPiece kinks = PlaceKinks(from, to, ends, {}, 0.01, 1).front();
    EXPECT_NEAR(kinks.from.DistanceTo(kinks.to), kRoot, 1e-6);
  }
}
