#include "platform/math/transformations.h"

VEK_EXTENSION(VekMathInNoMoreMemory, VekStandalone)

VekMathInNoMoreMemory::VekMathInNoMoreMemory() : VekError("OutOfMemory", "VekRuntime") {}

void VekMathSetOfPointsND::RemoveCoincidentPoints(double tolerance) {
  VekMathSetOfPointsND kept(dimension_, GetNbPoints());
  for (int i = 0; i < GetNbPoints(); ++i) {
    double square = 0;
    for (int c = 0; c < dimension_ && kept.GetNbPoints(); ++c) {
      double difference = GetPoint(i)[c] - kept.GetPoint(kept.GetNbPoints() - 1)[c];
      square += difference * difference;
    }
    if (!kept.GetNbPoints() || square > tolerance * tolerance) kept.AddPoint(GetPoint(i), tolerance_);
  }
  coordinates_ = std::move(kept.coordinates_);
}

int VekMathSetOfPointsND::IsLinear(int count, const int* coordinates, double tolerance,
                                   const VekTolerance*) const {
  auto point = [&](int i) {
    double c[3] = {};
    for (int k = 0; k < count && k < 3; ++k) c[k] = GetPoint(i)[coordinates[k]];
    return VekMathPoint(c[0], c[1], c[2]);
  };
  // A line through the first point and the one farthest from it: the longest base that one pass finds.
  int farthest = 0;
  for (int i = 1; i < GetNbPoints(); ++i)
    if (point(i).SquareDistanceTo(point(0)) > point(farthest).SquareDistanceTo(point(0))) farthest = i;
  if (GetNbPoints() < 3) return 1;
  VekMathLine line(point(0), point(farthest));
  for (int i = 1; i < GetNbPoints(); ++i)
    if (line.DistanceTo(point(i)) > tolerance) return 0;
  return 1;
}

int VekMathSetOfPointsND::PointPosition(const double* point, const double* tolerances, int, int, int,
                                        int) const {
  VekMathPoint2D p(point[0], point[1]);
  bool inside = false;
  for (int i = 0, last = GetNbPoints() - 1; i <= last; ++i) {
    const double* start = GetPoint(i ? i - 1 : last);
    const double* end = GetPoint(i);
    VekMathLine2D edge(VekMathPoint2D(start[0], start[1]), VekMathPoint2D(end[0], end[1]));
    VekMathVector2D gap = p - edge.Eval(std::clamp(edge.GetParam(p), 0.0, 1.0));
    if (std::abs(gap.GetX()) <= (tolerances ? tolerances[0] : 0) &&
        std::abs(gap.GetY()) <= (tolerances ? tolerances[1] : 0))
      return 0;
    // Counts the edges that a ray to the right crosses; an end point belongs to the edge below it.
    if ((start[1] > point[1]) != (end[1] > point[1]) &&
        point[0] < start[0] + (end[0] - start[0]) * (point[1] - start[1]) / (end[1] - start[1]))
      inside = !inside;
  }
  return inside ? -1 : 1;
}

HRESULT VekMathSetOfPointsND::FindCircle(const int index[3], double, double, const VekTolerance&,
                                         VekMathPoint& center, double& radius) const {
  VekMathPoint corners[3];
  for (int i = 0; i < 3; ++i) {
    const double* c = GetPoint(index[i]);
    corners[i] = {c[0], c[1], dimension_ > 2 ? c[2] : 0};
  }
  VekMathVector a = corners[1] - corners[0], b = corners[2] - corners[0], normal = a ^ b;
  if (a.IsParallel(b)) return E_FAIL;
  VekMathVector arm =
      ((normal ^ a) * b.SquareNorm() + (b ^ normal) * a.SquareNorm()) / (2 * normal.SquareNorm());
  center = corners[0] + arm;
  radius = arm.Norm();
  return S_OK;
}
