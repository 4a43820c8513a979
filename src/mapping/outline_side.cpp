#include "mapping/outline_side.h"

#include <cmath>

#include "platform/drafting/links.h"
#include "platform/geometry/curves_surfaces.h"

// Of a straight outline: the direction of the face's normal in the view, in degrees. A bent one has many; it
// is known by whether they point to its inside.
static constexpr int kUnknown = 0, kFullTurn = 360, kOutwards = 361, kInwards = 362;

static VekMathPoint2D PointAt(VekPCurve& curve, double share) {
  VekSurParam point;
  curve.EvalOnSurface(curve.GetStartParam() + share * (curve.GetEndParam() - curve.GetStartParam()), &point);
  return {point.GetU(), point.GetV()};
}

// Where the face comes nearest to a point of the view: looked for in ever smaller pieces of it.
static VekSurParam FindBelow(const VekMathPoint2D& point, VekFace& face,
                             const VekMathTransformation& placement, const VekMathPlane& projection) {
  constexpr int kSteps = 7, kRounds = 5;
  VekSurLimits limits;
  face.GetSurLimits(limits);
  double a = 0.5, b = 0.5, width = 1;
  for (int round = 0; round < kRounds; ++round, width *= 2.0 / kSteps) {
    double nearest = HUGE_VAL;
    const double lowA = a - width / 2, lowB = b - width / 2;
    for (int i = 0; i < kSteps * kSteps; ++i) {
      const double tryA = std::clamp(lowA + (i % kSteps + 0.5) / kSteps * width, 0.0, 1.0),
                   tryB = std::clamp(lowB + (i / kSteps + 0.5) / kSteps * width, 0.0, 1.0);
      double u = 0, v = 0;
      projection.Project(placement * face.GetSurface()->EvalPoint(limits.GetParam(tryA, tryB)), u, v);
      if (const double distance = point.DistanceTo({u, v}); distance < nearest) {
        nearest = distance;
        a = tryA;
        b = tryB;
      }
    }
  }
  return limits.GetParam(a, b);
}

int VekFindOutlineSide(VekIDrawItem& outline, VekFace& face, const VekMathPlane& projection) {
  constexpr double kStraight = 0.02;  // of its length
  VekPCurve* curve = outline.GetGeom();
  VekIDftLinkableObject_var place;
  VekMathTransformation placement;
  if (!curve || FAILED(outline.GetRepInstance(place.Receive())) ||
      FAILED(place->GetTransformation(placement)))
    return kUnknown;
  const VekMathPoint2D start = PointAt(*curve, 0), middle = PointAt(*curve, 0.5), end = PointAt(*curve, 1);
  const VekMathVector inSpace =
      placement * face.GetSurface()->EvalNormal(FindBelow(middle, face, placement, projection));
  const VekMathVector2D normal(inSpace * projection.GetFirstDirection(),
                               inSpace * projection.GetSecondDirection());

  const VekMathVector2D bulge = middle - (start + (end - start) * 0.5);
  if (bulge.Norm() > kStraight * start.DistanceTo(end)) return normal * bulge > 0 ? kOutwards : kInwards;
  const double angle = std::atan2(normal.GetY(), normal.GetX()) * 180 / VekPI;
  return std::lround(angle > 0.5 ? angle : angle + kFullTurn);
}

int VekCompareOutlineSides(int a, int b) {
  constexpr int kMost = 180;
  if (a == b || a == kUnknown || b == kUnknown) return 0;
  const bool isBent = a > kFullTurn, isOtherBent = b > kFullTurn;
  if (isBent && isOtherBent) return kMost;
  if (isBent || isOtherBent) return 0;  // it was bent, or straightened
  const int between = std::abs(a - b);
  return std::min(between, kFullTurn - between);
}
