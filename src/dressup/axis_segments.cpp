/*
 * Decides whether two axis segments lie on one straight line and merges them into one.
 * LieOnOneAxis has to be asked first: UniteSegments compares positions along the segments and
 * doesn't notice a sideways distance. The merged segment replaces the first one.
 */
#include "dressup/axis_segments.h"

#include <cmath>

namespace {

constexpr int kClosesSmallGaps = 5018002;

struct Ends {
  explicit Ends(const VekMathLine2D& segment) : start(segment.GetOrigin()), end(segment.Eval(1)) {}
  // Between the ends, or on one of them.
  bool Hold(const VekMathPoint2D& point) const {
    // From 0 to 10, point 4 gives 40 and 60 and is held; point 12 gives 120 and -20 and is not.
    return (point - start) * (end - start) >= 0 && (point - end) * (start - end) >= 0;
  }
  bool AreNear(const VekMathPoint2D& point, double gap) const {
    return point.DistanceTo(start) < gap || point.DistanceTo(end) < gap;
  }
  // Moves the end beyond which the point lies, if any.
  Ends StretchedTo(const VekMathPoint2D& point) const {
    Ends stretched = *this;
    const double square = start.SquareDistanceTo(end);
    // Beyond an end, the product exceeds the squared length: from 0 to 10, point 12 gives 120 >
    // 100 and becomes the end.
    if ((point - start) * (end - start) > square)
      stretched.end = point;
    else if ((point - end) * (start - end) > square)
      stretched.start = point;
    return stretched;
  }
  VekMathPoint2D start, end;
};

// What is nearly level or upright becomes exactly so.
double Straighten(double component, double tolerance) {
  return std::abs(component) < tolerance ? 0 : component;
}

}  // namespace

bool LieOnOneAxis(const VekMathLine2D& a, const VekMathLine2D& b, double tolerance) {
  if (b.DistanceTo(a.GetOrigin()) > tolerance) return false;  // told first: a view may hold thousands of them
  const double angle = std::abs(a.GetDirection().GetAngleTo(b.GetDirection()));
  // Opposite directions differ by nearly pi, which this folds back to nearly 0.
  return std::min(angle, VekPI - angle) <= tolerance;
}

bool UniteSegments(VekMathLine2D& first, const VekMathLine2D& second, double tolerance, double gap,
                   int generationVersion) {
  const Ends a(first), b(second);
  auto meets = [&](const VekMathPoint2D& end) {
    return a.Hold(end) || (generationVersion >= kClosesSmallGaps && a.AreNear(end, gap));
  };
  // If no end of b meets a, b may still span it: 0 to 20 over 5 to 10 gives b's ends.
  Ends united = a;
  if (meets(b.start) || meets(b.end))
    united = a.StretchedTo(b.start).StretchedTo(b.end);
  else if (b.Hold(a.start))
    united = b.StretchedTo(a.end);
  else if (b.Hold(a.end))
    united = b.StretchedTo(a.start);
  else
    return false;

  const VekMathVector2D along = united.end - united.start;
  first.Set(united.start,
            VekMathVector2D(Straighten(along.GetX(), tolerance), Straighten(along.GetY(), tolerance)));
  // Straightening may shorten the vector slightly, so the length comes from the one before it.
  first.SetLength(along.Norm());
  return true;
}
