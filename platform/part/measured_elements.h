// What dimensions measure: where faces, edges and sketch elements of a part lie, and how far apart.
#pragma once

#include <optional>

#include "platform/geometry/topology.h"
#include "platform/math/basics.h"
#include "platform/part/constraints.h"

struct VekMeasuredElement {
  // A circle, or a cylinder; a ring is the round surface of a fillet along a circle.
  enum Kind { kPoint, kLine, kPlane, kRound, kRing } kind;
  VekMathPoint point;           // in the middle of it, of a cylinder on its axis
  VekMathVector direction;      // along a line or an axis, or across a plane
  double radius = 0;            // of a ring that of its section
  VekMathPoint ends[2] = {};    // of a line
  VekMathBox box = {};          // of a face, or of the profile that stands for one
  double distanceFromAxis = 0;  // of the middle of a ring's section
  VekListPtrVekCell faces = {};

  // How far it reaches from its point in a direction of length 1.
  double GetReach(const VekMathVector& direction) const;
};
// Nothing for an element that is gone, or is of another kind.
std::optional<VekMeasuredElement> VekLookAtElement(const VekBaseUnknown_var& element);
// The same, but what stands in a sketch is looked for where the faces are that were raised on it.
std::optional<VekMeasuredElement> VekLookAtRest(const VekBaseUnknown_var& element);
// The others of its sketch that begin or end where a curve begins (0) or ends (1).
VekListValVekBaseUnknown_var VekListNeighbours(const VekBaseUnknown_var& curve, int end);

// From the first element to the second, as a length measures it; null when they meet.
VekMathVector VekGetMeasuringDirection(const VekMeasuredElement& first, const VekMeasuredElement& second);
bool VekLieInOnePlane(const VekMeasuredElement& first, const VekMeasuredElement& second);
// The same of a face, without a look at its edges.
bool VekLiesInPlane(VekFace& face, const VekMeasuredElement& plane);
// A cylinder that stands upright on a plane, or in it: as a length it counts to its far end.
bool VekStandsOn(const VekMeasuredElement& cylinder, const VekMeasuredElement& plane);
// The two sides of an angle, in the plane that shows it, each leading from where they meet to the element.
// Nothing when they don't meet.
struct VekMeasuredAngle {
  VekMathPoint corner;
  VekMathVector sides[2];
};
std::optional<VekMeasuredAngle> VekFindAngle(const VekMeasuredElement& first,
                                             const VekMeasuredElement& second);

// In millimetres or degrees; nothing when there is no such measure.
std::optional<double> VekMeasureElements(VekDimCstType type, bool isDiameter, const VekBaseUnknown_var& first,
                                         const VekBaseUnknown_var& second);
