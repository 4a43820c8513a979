#include "platform/hidden_line/numbers.h"

namespace vek::hlr {

static double Value(const double* c, int degree, double x) {
  double value = c[degree];
  for (int i = degree - 1; i >= 0; --i) value = value * x + c[i];
  return value;
}

// Newton's steps, and halves where they leave the bracket.
static double RootBetween(const double* c, const double* slope, int degree, double low, double high,
                          double atLow) {
  double x = (low + high) / 2;
  for (int i = 0; i < 100 && high - low > 1e-15 * (std::abs(low) + std::abs(high)); ++i) {
    double value = Value(c, degree, x);
    if (value == 0) return x;
    ((value < 0) == (atLow < 0) ? low : high) = x;
    double next = x - value / Value(slope, degree - 1, x);
    if (!(next > low && next < high)) next = (low + high) / 2;
    if (std::abs(next - x) <= 1e-16 * std::abs(x)) return next;
    x = next;
  }
  return x;
}

int FindRoots(const double* c, int degree, double low, double high, double* roots) {
  while (degree > 0 && c[degree] == 0) --degree;
  if (degree == 0) return 0;
  if (degree == 1) {
    roots[0] = -c[0] / c[1];
    return roots[0] >= low && roots[0] <= high;
  }
  // Between two neighbouring extremes there is one root at most.
  double slope[8] = {}, extremes[9];
  for (int i = 1; i <= degree; ++i) slope[i - 1] = i * c[i];
  int count = FindRoots(slope, degree - 1, low, high, extremes + 1) + 1;
  extremes[0] = low;
  extremes[count] = high;
  int found = 0;
  double before = Value(c, degree, low);
  if (before == 0) roots[found++] = low;
  for (int i = 1; i <= count && found < degree; ++i) {
    double after = Value(c, degree, extremes[i]);
    if (after == 0) {
      if (found == 0 || roots[found - 1] != extremes[i]) roots[found++] = extremes[i];
    } else if (before != 0 && (before < 0) != (after < 0)) {
      roots[found++] = RootBetween(c, slope, degree, extremes[i - 1], extremes[i], before);
    }
    before = after;
  }
  return found;
}

}  // namespace vek::hlr
