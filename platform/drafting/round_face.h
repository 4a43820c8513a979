// What the model tells of a cylinder or cone, also of a free surface that is one, in the space of a view.
// Inside this service only.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

class RoundFace {
 public:
  // Nothing for other faces. The face must outlive the answer.
  static std::optional<RoundFace> Look(VekFace* face, const VekMathTransformation& placement);

  const VekMathPoint& GetOrigin() const { return origin_; }
  const VekMathDirection& GetDirection() const { return direction_; }
  double GetRadius() const { return radius_; }  // the largest of a cone
  bool IsAbout(const RoundFace& other) const;   // the same axis

  // How far it goes around its axis, in radians.
  double GetTurn() const;
  double GetWholeTurn() const;  // with its other parts
  // As a hole; else as a shaft.
  bool IsHollow() const;
  // How far it reaches from its axis this way: less than its radius where a hole is open to the side, as a
  // half-round channel. Where walls run on from it, as in slots, it counts as round.
  double GetReach(const VekMathDirection& way) const;
  // From its axis, with its other parts: the least and the most that it reaches this way.
  std::pair<double, double> GetExtent(const VekMathVector& way) const;
  // In its middle, away from the material.
  VekMathVector GetNormal() const;

  // Where it ends: along the axis from the origin, and how wide it is there.
  struct End {
    double at, radius;
  };
  std::array<End, 2> GetEnds() const;

  // An edge around the axis where another face continues this one.
  struct SmoothRim {
    VekFace* continuation;
    std::vector<VekMathPoint> points;
  };
  std::vector<SmoothRim> ListSmoothRims() const;
  // Whether that face draws in towards the axis, as a ball or a rounding does at the end of a pin.
  bool IsClosedBy(VekFace* continuation) const;
  // As a groove or a rib; not so the end of a slot.
  bool IsHalfRound() const;
  // On a flat face, as letters are. Not so a thin disc, or a collar around a hole.
  bool IsPrinted(double thickness) const;
  // Flat faces beside it that run along the axis, as the walls of a slot beside its ends.
  VekListPtrVekFace ListWalls() const;
  // The sides of hexagons and the like at the ends of a shaft, when they stand around its axis.
  VekListPtrVekFace ListSidesOfHeads() const;
  // Faces that go around the same axis in the same distance: many systems cut each cylinder in two or four,
  // and plates or flats part others.
  VekListPtrVekFace ListOtherParts() const;
  bool IsParted() const;  // by a plate or flats: no other part is beside it
  // What was turned or drilled with it: faces that meet in edges around its axis, and so on, as far as they
  // count.
  VekListPtrVekFace ListTurned(const std::function<bool(VekFace*)>& counts = nullptr) const;

 private:
  RoundFace(VekFace* face, const VekMathTransformation& placement) : face_(face), placement_(placement) {}
  bool FindAxis();
  RoundFace Of(VekFace* part) const {
    RoundFace other(*this);
    other.face_ = part;
    return other;
  }
  VekMathVector FindWayOut(const VekMathPoint& point) const;  // from the axis
  std::vector<VekMathVector> ListWaysOut(VekFace* part, int steps) const;
  bool IsPart(VekFace* other) const;
  VekListPtrVekFace ListPartsAmong(const VekListPtrVekFace& faces) const;
  bool RunsOnAside() const;
  bool IsTurned(VekEdge* edge) const;  // around the axis
  // Of a flat face that runs along the axis, from there; nothing for others.
  std::optional<double> FindDistanceAlong(VekFace* face) const;
  bool SharesLengthWith(const RoundFace& other) const;  // of one axis and origin

  VekFace* face_;
  VekMathTransformation placement_;
  VekMathPoint origin_;
  VekMathDirection direction_;
  double radius_ = 0;
};
