// Regions of a view between its curves.
#include "computation/curve_filter.h"

#include <gtest/gtest.h>

// Draws a 100 by 50 rectangle with a divider that stops 0.5 short of both long sides, and expects
// one region at 1000 cells but two at 100.
TEST(CurveFilter, ClosesGapsSmallerThanACell) {
  VekMathBox2D box;
  box.AddPoint({0, 0});
  box.AddPoint({100, 50});
  for (const auto& [cells, regions] : {std::pair(1000, 1u), std::pair(100, 2u)}) {
    VekGenCurveFilter filter;
    filter.SetBox(box);
    filter.SetMaxCells(cells);
    filter.DrawPolyline({{0, 0}, {100, 0}, {100, 50}, {0, 50}}, 1, true);
    filter.DrawPolyline({{40, 0.5}, {40, 49.5}}, 2);
    EXPECT_EQ(filter.ExtractRegionContours().size(), regions) << cells;
  }
}
