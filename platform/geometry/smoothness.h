// When the faces at an edge run on into each other. All who draw edges have to agree.
#pragma once

#include <algorithm>

namespace vek::geometry {

// `findAngle` answers the angle between the normals of the two faces, at a share of the edge from 0 to 1.
// `isFitted`: one of them is a free surface. Such a one touches its neighbour only roughly: the angle swings
// about 0, while a shallow edge stays as sharp as it is.
template <class FindAngle>
bool RunOn(bool isFitted, const FindAngle& findAngle) {
  constexpr double kSmooth = 0.01, kRoughFit = 0.035, kTouching = 0.003;
  constexpr double kFirst = 0.03, kLast = 0.96;  // at its very ends even a good fit is off
  const int steps = isFitted ? 16 : 2;
  double least = 1, most = 0;
  for (int i = 0; i <= steps && most < kRoughFit; ++i) {
    const double angle = findAngle(kFirst + (kLast - kFirst) * i / steps);
    least = std::min(least, angle);
    most = std::max(most, angle);
  }
  if (!isFitted || most < kSmooth) return most < kSmooth;
  return most < kRoughFit && std::min({least, findAngle(0), findAngle(1)}) < kTouching;
}

}  // namespace vek::geometry
