#include "host/sheet_layout.h"

#include <cmath>

const VekMathPlane& SheetLayout::GetPlane(DrawnView view) {
  static const VekMathPoint origin;
  static const VekMathPlane planes[kDrawnViews] = {
      VekMathPlane(origin, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)),
      VekMathPlane(origin, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)),
      VekMathPlane(origin, VekMathVector(0, -1, 0), VekMathVector(0, 0, 1)),
      VekMathPlane(origin, VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2)),
  };
  return planes[view];
}

static VekMathBox2D Project(const VekMathBox& model, const VekMathPlane& plane) {
  VekMathBox2D seen;
  for (int corner = 0; corner < 8; ++corner) {
    double u = 0, v = 0;
    plane.Project(model.GetCorner(corner), u, v);
    seen.AddPoint(VekMathPoint2D(u, v));
  }
  return seen;
}

// 1:1, 2:1, 5:1, 10:1 … and 1:2, 1:5, 1:10 …
static double RoundToStandardScale(double largest) {
  const double decade = std::pow(10, std::floor(std::log10(largest) + 1e-9));
  for (double step : {5.0, 2.0})
    if (step * decade <= largest * (1 + 1e-9)) return step * decade;
  return decade;
}

SheetLayout::SheetLayout(const VekMathBox& model, double sheetWidth, double sheetHeight) {
  constexpr double kLeft = 20, kMargin = 10, kTitleBlock = 25, kGap = 16;
  std::array<VekMathBox2D, kDrawnViews> seen;
  for (int view = 0; view < kDrawnViews; ++view) seen[view] = Project(model, GetPlane(DrawnView(view)));
  auto width = [&](DrawnView view) { return seen[view].GetXMax() - seen[view].GetXMin(); };
  auto height = [&](DrawnView view) { return seen[view].GetYMax() - seen[view].GetYMin(); };

  // Two columns and two rows.
  const double columns[] = {width(kFrontView), std::max(width(kLeftView), width(kIsometricView))};
  const double rows[] = {height(kFrontView), std::max(height(kTopView), height(kIsometricView))};
  const double roomX = sheetWidth - kLeft - kMargin, roomY = sheetHeight - 2 * kMargin - kTitleBlock;
  const double largest =
      std::min((roomX - 3 * kGap) / (columns[0] + columns[1]), (roomY - 3 * kGap) / (rows[0] + rows[1]));
  scale_ = std::isfinite(largest) && largest > 0 ? RoundToStandardScale(largest) : 1;

  // What room is left is shared out between and around the views.
  const double gapX = (roomX - scale_ * (columns[0] + columns[1])) / 3,
               gapY = (roomY - scale_ * (rows[0] + rows[1])) / 3;
  const double centerX[] = {kLeft + gapX + scale_ * columns[0] / 2,
                            kLeft + 2 * gapX + scale_ * (columns[0] + columns[1] / 2)};
  const double top = sheetHeight - kMargin;
  const double centerY[] = {top - gapY - scale_ * rows[0] / 2,
                            top - 2 * gapY - scale_ * (rows[0] + rows[1] / 2)};
  positions_ = {VekMathPoint2D(centerX[0], centerY[0]), VekMathPoint2D(centerX[0], centerY[1]),
                VekMathPoint2D(centerX[1], centerY[0]), VekMathPoint2D(centerX[1], centerY[1])};
}
