#include "platform/math/fitted_circle.h"

#include <cmath>

// The sums are taken around the middle: far from the origin they would lose their digits.
VekFittedCircle::VekFittedCircle(const std::vector<VekMathPoint2D>& points) {
  const double count = static_cast<double>(points.size());
  VekMathVector2D sum;
  for (const VekMathPoint2D& point : points) sum = sum + (point - points[0]);
  const VekMathPoint2D middle = points[0] + sum / count;
  double uu = 0, uv = 0, vv = 0, u3 = 0, v3 = 0;
  for (const VekMathPoint2D& point : points) {
    const VekMathVector2D arm = point - middle;
    const double u = arm.GetX(), v = arm.GetY(), square = arm.SquareNorm();
    uu += u * u;
    uv += u * v;
    vv += v * v;
    u3 += u * square / 2;
    v3 += v * square / 2;
  }
  const double determinant = uu * vv - uv * uv;
  const VekMathVector2D shift((u3 * vv - v3 * uv) / determinant, (v3 * uu - u3 * uv) / determinant);
  center = middle + shift;
  radius = std::sqrt(shift.SquareNorm() + (uu + vv) / count);
}
