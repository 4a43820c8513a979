#include "platform/drafting/round_face.h"

#include <algorithm>
#include <cmath>

#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/measures.h"

std::optional<RoundFace> RoundFace::Look(VekFace* face, const VekMathTransformation& placement) {
  RoundFace found(face, placement);
  return face && found.FindAxis() ? std::optional(found) : std::nullopt;
}

// The circle through three points of a cone's cross section; its axis stands on it.
static bool FindCircle(const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c,
                       VekMathPoint& center, VekMathVector& normal) {
  VekMathVector ab = b - a, ac = c - a;
  normal = ab ^ ac;
  double square = normal * normal;
  if (square < 1e-18) return false;
  center = a + ((normal ^ ab) * (ac * ac) + (ac ^ normal) * (ab * ab)) * (0.5 / square);
  return true;
}

bool RoundFace::FindAxis() {
  VekSurface* surface = face_->GetSurface();
  if (surface) surface = surface->GetBasicSurface();
  if (!surface || surface->IsPlane() || dynamic_cast<VekSphere*>(surface)) return false;
  if (auto* cylinder = dynamic_cast<VekCylinder*>(surface)) {
    origin_ = cylinder->GetAxis().GetOrigin();
    direction_ = cylinder->GetAxisDirection();
    radius_ = cylinder->GetRadius();
  } else {
    // A cone has circles across its axis, and its normal does not change along it.
    VekSurLimits limits;
    face_->GetSurLimits(limits);
    double u0 = limits.GetLow().GetU(), u1 = limits.GetHigh().GetU();
    double v0 = limits.GetLow().GetV(), v1 = limits.GetHigh().GetV();
    constexpr double kTolerance = 1e-5;
    for (double v : {v0, v1}) {
      auto at = [&](double ratio) { return surface->EvalPoint(VekSurParam(u0 + ratio * (u1 - u0), v)); };
      VekMathPoint center;
      VekMathVector normal;
      if (!FindCircle(at(0.1), at(0.4), at(0.7), center, normal)) continue;  // the tip
      double radius = center.DistanceTo(at(0.1));
      VekMathVector sideways =
          surface->EvalNormal(VekSurParam(u0, v0)) ^ surface->EvalNormal(VekSurParam(u0, v1));
      if (std::abs(center.DistanceTo(at(0.9)) - radius) > kTolerance || sideways.Norm() > kTolerance)
        return false;
      if (radius > radius_) {
        origin_ = center;
        direction_ = normal;
        radius_ = radius;
      }
    }
    if (radius_ == 0) return false;
  }
  origin_ = placement_ * origin_;
  direction_ = placement_ * direction_;
  return true;
}

bool RoundFace::IsAbout(const RoundFace& other) const {
  constexpr double kNear = 1e-3;
  return direction_.IsParallel(other.direction_) && ((other.origin_ - origin_) ^ direction_).Norm() < kNear;
}

VekMathVector RoundFace::FindWayOut(const VekMathPoint& point) const {
  const VekMathVector way = point - origin_;
  return way - direction_ * (way * direction_);
}

double RoundFace::GetTurn() const {
  constexpr int kSteps = 4;
  constexpr double kNoTurn = 1e-6;
  VekSurLimits limits;
  face_->GetSurLimits(limits);
  const double u0 = limits.GetLow().GetU(), u1 = limits.GetHigh().GetU(), v0 = limits.GetLow().GetV(),
               v1 = limits.GetHigh().GetV();
  // Through the middle: the tip of a cone turns nowhere.
  const auto follow = [&](bool alongU) {
    double turn = 0;
    VekMathVector last;
    for (int i = 0; i <= kSteps; ++i) {
      const double at = double(i) / kSteps;
      const VekSurParam parameter(u0 + (u1 - u0) * (alongU ? at : 0.5), v0 + (v1 - v0) * (alongU ? 0.5 : at));
      const VekMathVector out = FindWayOut(placement_ * face_->GetSurface()->EvalPoint(parameter));
      if (i) turn += last.GetAngleTo(out);
      last = out;
    }
    return turn;
  };
  const double turn = follow(true);
  return turn > kNoTurn ? turn : follow(false);  // free-form cylinders may turn either way
}

// Around the axis, from one side of the face to the other.
std::vector<VekMathVector> RoundFace::ListWaysOut(VekFace* part, int steps) const {
  VekSurLimits limits;
  part->GetSurLimits(limits);
  const double u0 = limits.GetLow().GetU(), u1 = limits.GetHigh().GetU(), v0 = limits.GetLow().GetV(),
               v1 = limits.GetHigh().GetV();
  std::vector<VekMathVector> ways;
  for (bool alongU : {true, false})  // free-form cylinders may turn either way
    for (int i = 0; i <= steps; ++i) {
      const double at = double(i) / steps, u = alongU ? at : 0.5, v = alongU ? 0.5 : at;
      ways.push_back(FindWayOut(
          placement_ * part->GetSurface()->EvalPoint(VekSurParam(u0 + (u1 - u0) * u, v0 + (v1 - v0) * v))));
    }
  return ways;
}

// Whether a wall continues it at one of its sides.
bool RoundFace::RunsOnAside() const {
  VekListPtrVekEdge edges;
  face_->GetEdges(edges);
  return std::any_of(edges.begin(), edges.end(), [&](VekEdge* edge) {
    VekFace* next = FindContinuation(face_, edge);
    return next && next->GetPlane();
  });
}

double RoundFace::GetReach(const VekMathDirection& way) const {
  constexpr int kSteps = 32;
  constexpr double kRounding = 1e-3, kWhole = 0.99;  // between two steps
  if (GetTurn() > 2 * VekPI - kRounding || !IsHollow()) return radius_;
  VekListPtrVekFace parts = ListOtherParts();
  parts.Append(face_);
  // The turns of a thread hang together by its flanks alone.
  for (VekFace* flank : ListFacesBeside(face_))
    if (!flank->GetPlane()) parts.Append(ListPartsAmong(ListFacesBeside(flank)));
  double reach = 0;
  for (VekFace* part : parts) {
    if (Of(part).RunsOnAside()) return radius_;
    for (const VekMathVector& out : ListWaysOut(part, kSteps)) reach = std::max(reach, out * way);
  }
  return reach > kWhole * radius_ ? radius_ : reach;
}

std::pair<double, double> RoundFace::GetExtent(const VekMathVector& way) const {
  constexpr int kSteps = 32;
  VekListPtrVekFace parts = ListOtherParts();
  parts.Append(face_);
  std::pair extent(VekMathInfinite, -VekMathInfinite);
  for (VekFace* part : parts)
    for (const VekMathVector& out : ListWaysOut(part, kSteps)) {
      extent.first = std::min(extent.first, out * way);
      extent.second = std::max(extent.second, out * way);
    }
  return extent;
}

double RoundFace::GetWholeTurn() const {
  double beside = GetTurn(), behind = 0;
  for (VekFace* part : ListOtherParts()) {
    const RoundFace round = Of(part);
    if (round.SharesLengthWith(*this))
      beside += round.GetTurn();
    else
      behind = std::max(behind, round.GetTurn());
  }
  return std::max(beside, behind);
}

// Not so a chamfer at the end of a rounded edge: that turns behind the edge, and no further than it does.
bool RoundFace::SharesLengthWith(const RoundFace& other) const {
  constexpr double kLeast = 1e-6;
  const auto [first, last] = GetEnds();
  const auto [otherFirst, otherLast] = other.GetEnds();
  return std::min(std::max(first.at, last.at), std::max(otherFirst.at, otherLast.at)) -
             std::max(std::min(first.at, last.at), std::min(otherFirst.at, otherLast.at)) >
         kLeast;
}

VekMathVector RoundFace::GetNormal() const {
  VekMathVector normal;
  return SUCCEEDED(face_->GetNormalInside(normal)) ? placement_ * normal : VekMathVector();
}

bool RoundFace::IsHollow() const {
  VekSurParam inside;
  face_->GetInteriorParam(inside);
  return GetNormal() * FindWayOut(placement_ * face_->GetSurface()->EvalPoint(inside)) < 0;
}

std::array<RoundFace::End, 2> RoundFace::GetEnds() const {
  VekSurLimits limits;
  face_->GetSurLimits(limits);
  const auto look = [&](const VekSurParam& corner) {
    const VekMathPoint point = placement_ * face_->GetSurface()->EvalPoint(corner);
    return End{(point - origin_) * direction_, FindWayOut(point).Norm()};
  };
  return {look(limits.GetLow()), look(limits.GetHigh())};
}

std::vector<RoundFace::SmoothRim> RoundFace::ListSmoothRims() const {
  constexpr int kSteps = 16;
  constexpr double kStraight = 0.01;
  const VekListPtrVekFace beside = ListFacesBeside(face_);
  if (std::all_of(beside.begin(), beside.end(), [](VekFace* face) { return face->GetPlane(); })) return {};
  VekListPtrVekEdge edges;
  face_->GetEdges(edges);
  std::vector<SmoothRim> rims;
  for (VekEdge* edge : edges) {
    SmoothRim rim{FindContinuation(face_, edge), {}};
    if (!rim.continuation) continue;
    VekCrvLimits limits;
    edge->GetLimits(limits);
    for (int i = 0; i <= kSteps; ++i)
      rim.points.push_back(placement_ * edge->GetCurve()->EvalPoint(limits.GetParam(double(i) / kSteps)));
    const VekMathVector first = FindWayOut(rim.points.front());
    const auto isBeside = [&](const VekMathPoint& point) {
      return (first ^ FindWayOut(point)).Norm() > kStraight * first.SquareNorm();
    };
    if (std::any_of(rim.points.begin(), rim.points.end(), isBeside)) rims.push_back(std::move(rim));
  }
  return rims;
}

bool RoundFace::IsClosedBy(VekFace* continuation) const {
  constexpr int kSteps = 8;
  constexpr double kSame = 1e-3;
  if (Look(continuation, placement_)) return false;  // it has an axis of its own
  double nearest = radius_, farthest = 0;
  VekListPtrVekEdge edges;
  continuation->GetEdges(edges);
  for (VekEdge* edge : edges) {
    VekCrvLimits limits;
    edge->GetLimits(limits);
    for (int i = 0; i <= kSteps && edge->GetCurve(); ++i) {
      const VekMathPoint point = edge->GetCurve()->EvalPoint(limits.GetParam(double(i) / kSteps));
      const double distance = FindWayOut(placement_ * point).Norm();
      nearest = std::min(nearest, distance);
      farthest = std::max(farthest, distance);
    }
  }
  return nearest < radius_ - kSame && farthest < radius_ + kSame;
}

bool RoundFace::IsHalfRound() const {
  constexpr double kMost = 1.2 * VekPI;
  return GetWholeTurn() < kMost && !RunsOnAside();
}

bool RoundFace::IsPrinted(double thickness) const {
  const auto isThicker = [&](const RoundFace& round) {
    const auto [first, last] = round.GetEnds();
    return std::abs(last.at - first.at) > thickness;
  };
  if (isThicker(*this)) return false;  // most faces are
  std::optional<bool> looksAhead;      // along the axis, as the flat faces do
  for (VekFace* face : ListTurned()) {
    VekMathVector normal;
    if (const std::optional<RoundFace> round = Look(face, placement_)) {
      if (isThicker(*round)) return false;
    } else if (face->GetPlane() && SUCCEEDED(face->GetNormalInside(normal))) {
      const bool isAhead = placement_ * normal * direction_ > 0;
      if (looksAhead.value_or(isAhead) != isAhead) return false;
      looksAhead = isAhead;
    } else {
      return false;
    }
  }
  return looksAhead.has_value();  // a bend of a wire ends at nothing flat
}

VekListPtrVekFace RoundFace::ListWalls() const {
  VekListPtrVekFace walls;
  for (VekFace* neighbour : ListFacesBeside(face_))
    if (FindDistanceAlong(neighbour)) walls.Append(neighbour);
  return walls;
}

std::optional<double> RoundFace::FindDistanceAlong(VekFace* face) const {
  constexpr double kLevel = 1e-6;
  if (!face->GetPlane()) return {};
  VekMathPlane plane;
  face->GetPlane()->GetMathPlane(plane);
  const VekMathDirection normal = placement_ * plane.GetNormal();
  if (std::abs(normal * direction_) >= kLevel) return {};
  return std::abs((placement_ * plane.GetOrigin() - origin_) * normal);
}

VekListPtrVekFace RoundFace::ListSidesOfHeads() const {
  constexpr int kFewest = 6, kMost = 16;  // a base plate may have thousands of edges
  constexpr double kSame = 1e-3;
  VekListPtrVekFace sides;
  if (IsHollow()) return sides;
  for (VekFace* end : ListFacesBeside(face_)) {
    VekListPtrVekEdge edges;
    if (end->GetPlane()) end->GetEdges(edges);
    if (edges.Size() < kFewest || edges.Size() > kMost || FindDistanceAlong(end)) continue;
    VekListPtrVekFace around;
    double nearest = VekMathInfinite, farthest = 0;
    for (VekFace* side : ListFacesBeside(end))
      if (const std::optional<double> distance = FindDistanceAlong(side)) {
        around.Append(side);
        nearest = std::min(nearest, *distance);
        farthest = std::max(farthest, *distance);
      }
    if (around.Size() >= kFewest && farthest - nearest < kSame) sides.Append(around);
  }
  return sides;
}

bool RoundFace::IsPart(VekFace* other) const {
  constexpr double kSame = 1e-3;  // halves that came as free-form surfaces differ a little
  const std::optional<RoundFace> round = other == face_ ? std::nullopt : Look(other, placement_);
  return round && round->IsAbout(*this) && std::abs(round->radius_ - radius_) < kSame;
}

VekListPtrVekFace RoundFace::ListPartsAmong(const VekListPtrVekFace& faces) const {
  VekListPtrVekFace parts;
  for (VekFace* face : faces)
    if (IsPart(face)) parts.Append(face);
  return parts;
}

bool RoundFace::IsParted() const {
  constexpr double kTolerance = 0.01;
  const double turn = GetTurn();  // rounded corners have less
  if (turn < VekPI / 2 + kTolerance || turn > VekPI - kTolerance) return false;
  const bool isChamfer = std::abs(GetEnds()[0].radius - GetEnds()[1].radius) > kTolerance;
  return !isChamfer && !ListPartsAmong(ListFacesBeside(face_)).Size();
}

VekListPtrVekFace RoundFace::ListOtherParts() const {
  VekListPtrVekFace parts;
  const auto addPartsOf = [&](const RoundFace& round) {
    for (VekFace* part : ListPartsAmong(round.IsParted() ? round.ListTurned() : ListFacesBeside(round.face_)))
      if (!parts.Locate(part)) parts.Append(part);
  };
  addPartsOf(*this);
  for (int i = 1; i <= parts.Size(); ++i) addPartsOf(Of(parts[i]));
  return parts;
}

bool RoundFace::IsTurned(VekEdge* edge) const {
  constexpr int kSteps = 8;
  constexpr double kRough = 0.01;  // of the radius: edges of free-form faces are no rounder
  constexpr double kLeast = 0.3;   // a short straight edge far out hardly differs from an arc
  if (!edge->GetCurve()) return false;
  VekCrvLimits limits;
  edge->GetLimits(limits);
  const auto at = [&](int step) {
    return placement_ * edge->GetCurve()->EvalPoint(limits.GetParam(double(step) / kSteps));
  };
  const VekMathPoint start = at(0);
  const VekMathVector toStart = FindWayOut(start);
  const double radius = toStart.Norm();
  for (int i = 1; i <= kSteps; ++i)
    if (std::abs(FindWayOut(at(i)).Norm() - radius) > kRough * radius ||
        std::abs((at(i) - start) * direction_) > kRough * radius)
      return false;
  return radius > 0 && toStart.GetAngleTo(FindWayOut(at(kSteps / 2))) > kLeast;
}

VekListPtrVekFace RoundFace::ListTurned(const std::function<bool(VekFace*)>& counts) const {
  constexpr int kMostEdges = 16;  // a base plate may have thousands
  constexpr int kMost = 100;      // a thread may be a thousand rings
  VekListPtrVekFace turned;
  turned.Append(face_);
  for (int i = 1; i <= turned.Size() && turned.Size() < kMost; ++i) {
    VekListPtrVekEdge edges;
    turned[i]->GetEdges(edges);
    if (edges.Size() > kMostEdges) continue;
    for (VekEdge* edge : edges) {
      VekFace* next = FindFaceBehind(turned[i], edge);
      if (next && !turned.Locate(next) && IsTurned(edge) && (!counts || counts(next))) turned.Append(next);
    }
  }
  return turned;
}
