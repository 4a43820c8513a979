// Regions of a view between its curves.
#include "computation/curve_filter.h"

#include <gtest/gtest.h>

namespace {

// The sides of a square are one curve.
void DrawSquare(VekGenCurveFilter& filter, double x, double y, double size, int curve) {
  filter.DrawPolyline({{x, y}, {x + size, y}, {x + size, y + size}, {x, y + size}, {x, y}}, curve);
}

TEST(CurveFilter, OutlinesTheRegionsAtReferenceCurvesAlone) {
  VekGenCurveFilter filter;
  filter.SetBox(0, 100, 0, 100);
  filter.BuildGrid();
  DrawSquare(filter, 10, 70, 20, 4);  // enclosed before the others come
  ASSERT_EQ(filter.MarkEnclosedRegions(), S_OK);
  for (int curve : {1, 2, 3}) DrawSquare(filter, 30 * curve - 20, 10 * curve, 20, curve);
  ASSERT_EQ(filter.MarkInteriorRegions(), S_OK);

  std::vector<VekGenCurveFilter::Contour> contours;
  ASSERT_EQ(filter.ExtractRegionContours({0, -1, 2, -3, -4}, contours), S_OK);
  ASSERT_EQ(contours.size(), 2u);
  for (int i : {0, 1}) {
    VekMathBox2D box;
    for (const VekMathPoint2D& point : contours[i]) box.AddPoint(point);
    const double x = i ? 70 : 10, y = i ? 30 : 10;
    EXPECT_EQ(box.GetXMin(), x);
    EXPECT_EQ(box.GetXMax(), x + 20);
    EXPECT_EQ(box.GetYMin(), y);
    EXPECT_EQ(box.GetYMax(), y + 20);
  }
}

}  // namespace
