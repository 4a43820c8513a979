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

// Whether a ray from the point crosses the line: an odd number of times from within a polygon.
inline bool VekIsRayCrossed(const VekMathPoint2D& point, const VekMathPoint2D& from,
                            const VekMathPoint2D& to) {
  return (from.GetY() > point.GetY()) != (to.GetY() > point.GetY()) &&
         point.GetX() < from.GetX() + (point.GetY() - from.GetY()) / (to.GetY() - from.GetY()) *
                                          (to.GetX() - from.GetX());
}

// Inside a polygon, whichever way it turns; its last corner leads back to the first. On the boundary either
// answer is possible.
template <class Corners>
bool VekIsInPolygon(const VekMathPoint2D& point, const Corners& corners) {
  bool isInside = false;
  if (corners.begin() == corners.end()) return false;
  VekMathPoint2D a = *std::ranges::prev(corners.end());
  for (const VekMathPoint2D& b : corners) {
    isInside ^= VekIsRayCrossed(point, a, b);
    a = b;
  }
  return isInside;
}

// Of a polygon; below 0 when it turns clockwise.
template <class Corners>
double VekGetArea(const Corners& corners) {
  double doubled = 0;
  if (corners.begin() == corners.end()) return doubled;
  const VekMathPoint2D start = *corners.begin();
  VekMathVector2D before;
  for (const VekMathPoint2D& corner : corners) {
    const VekMathVector2D way = corner - start;
    doubled += before ^ way;
    before = way;
  }
  return doubled / 2;
}
