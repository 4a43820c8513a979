#include "preprocessing/placed_box.h"

#include <algorithm>
#include <cmath>

PlacedBox::PlacedBox(const VekMathBox& box, const VekMathTransformation& toView)
    : center(toView * box.GetCenter()), ownCenter_(box.GetCenter()), toBody_(toView.Inverse()) {
  const VekMathVector size = (box.GetHigh() - box.GetLow()) * 0.5;
  halves[0] = toView * VekMathVector(size.GetX(), 0, 0);
  halves[1] = toView * VekMathVector(0, size.GetY(), 0);
  halves[2] = toView * VekMathVector(0, 0, size.GetZ());
}

double PlacedBox::Reach(const VekMathDirection& direction) const {
  return std::abs(halves[0] * direction) + std::abs(halves[1] * direction) + std::abs(halves[2] * direction);
}

bool PlacedBox::IsApart(const VekMathDirection& along, const VekMathPoint& a, const VekMathPoint& b) const {
  const auto [low, high] = std::minmax({(a - center) * along, (b - center) * along});
  const double reach = Reach(along) + kNear;
  return low > reach || high < -reach;
}

bool PlacedBox::IsTouchedByStrip(const VekMathPoint& start, const VekMathPoint& end,
                                 const VekMathDirection& direction) const {
  const VekMathDirection normal = direction ^ (end - start);
  return !IsApart(normal, start) && !IsApart(normal ^ direction, start, end);
}

void PlacedBox::Describe(int number, const VekMathPoint& point, const VekMathDirection& direction,
                         double radius, std::vector<double>& surfaces) const {
  const VekMathDirection seen = toBody_ * direction;
  const VekMathVector from = toBody_ * point - ownCenter_;
  const VekMathVector foot = radius ? from - seen * (from * seen) : seen * (from * seen);
  surfaces.push_back(number);
  for (const VekMathVector& v : {VekMathVector(seen), foot})
    for (double value : {v.GetX(), v.GetY(), v.GetZ()}) surfaces.push_back(std::round(value * 1e8));
  surfaces.push_back(std::round(radius * 1e8));
}

std::array<double, 2> GetDepth(const VekMathBox& box, const VekMathPoint& origin,
                               const VekMathVector& direction) {
  constexpr double kAround = 10, kMargin = 1;
  double low = kAround, high = -kAround;
  for (int i = 0; i < 8; ++i) {
    const double depth = (box.GetCorner(i) - origin) * direction;
    low = std::min(low, depth);
    high = std::max(high, depth);
  }
  return {low - kMargin, high + kMargin};
}
