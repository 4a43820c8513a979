#include "computation/border_kinks.h"

#include <gtest/gtest.h>

// Exact and raster views draw it in different directions.
TEST(BorderKinks, StandInTheSamePlaceWhicheverWayTheBorderRuns) {
  for (const VekMathPoint2D& end : {VekMathPoint2D(40, 0), VekMathPoint2D(0, 40)}) {
    const VekMathPoint2D start;
    const VekMathVector2D way = end - start, aside(way.GetY(), -way.GetX());
    const VekMathPoint2D middle = start + way * 0.5;
    const std::vector<LineEnd> ends{{middle, middle + aside}};
    for (const BorderPiece& piece :
         {PlaceKinks(start, end, ends, 0.01, 1).front(), PlaceKinks(end, start, ends, 0.01, 1).front()}) {
      EXPECT_TRUE(piece.isZigZag);
      EXPECT_EQ(std::min(piece.from.DistanceTo(start), piece.to.DistanceTo(start)), 0);
      EXPECT_EQ(std::min(piece.from.DistanceTo(middle), piece.to.DistanceTo(middle)), 0);
    }
  }
}
