// Points and the lines between them.
#pragma once

#include <algorithm>
#include <iterator>

#include "platform/math/basics.h"

// Where on the way between two points another one is nearest: 0 at the first, 1 at the second.
inline double VekFindNearestShare(const VekMathPoint2D& point, const VekMathPoint2D& from,
                                  const VekMathPoint2D& to) {
  const VekMathVector2D along = to - from;
  const double square = along.SquareNorm();
  return square > 0 ? std::clamp((point - from) * along / square, 0.0, 1.0) : 0;
}
inline VekMathPoint2D VekFindNearestOnSegment(const VekMathPoint2D& point, const VekMathPoint2D& from,
                                              const VekMathPoint2D& to) {
  return from + (to - from) * VekFindNearestShare(point, from, to);
}

// Inside a polygon, whichever way it turns; its last corner leads back to the first. On the boundary either
// answer is possible.
template <class Corners>
bool VekIsInPolygon(const VekMathPoint2D& point, const Corners& corners) {
  bool isInside = false;
  if (corners.begin() == corners.end()) return false;
  VekMathPoint2D a = *std::ranges::prev(corners.end());
  for (const VekMathPoint2D& b : corners) {
    if ((a.GetY() > point.GetY()) != (b.GetY() > point.GetY()) &&
        point.GetX() < a.GetX() + (point.GetY() - a.GetY()) / (b.GetY() - a.GetY()) * (b.GetX() - a.GetX()))
      isInside = !isInside;
    a = b;
  }
  return isInside;
}
