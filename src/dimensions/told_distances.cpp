/*
 * Tells whether a diameter or length has been given already by a constraint added before. Each
 * constraint is examined once into a Measured and kept under the pointer of its object. Add then
 * files diameters by face and lengths by value in a sorted multimap, and FindOther searches both.
 * As FindOther sees only what Add has filed, the order of adding decides which of two equal
 * constraints is found for the other. Lengths must agree in direction and place first, and then in
 * the faces they touch.
 */
#include "dimensions/told_distances.h"

#include <algorithm>

#include "dimensions/part_scan.h"
#include "platform/geometry/topology.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/part/measured_elements.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"
#include "platform/sketch/sketches.h"

using Faces = std::vector<VekCell*>;

static constexpr double kSamePlace = 0.01;  // millimetres: nothing smaller shows

// Those that bear the name, or were raised on an element of a sketch.
static Faces ListFaces(const VekBaseUnknown_var& element) {
  // The element itself joins the walls raised on it, so both ways of reaching a face are covered
  // by one loop. A face found twice stays twice in the result, which a search for common faces
  // does not mind.
  VekListValVekBaseUnknown_var names = VekListWalls(element);
  names.Append(element);
  Faces faces;
  for (const VekIBRepAccess_var name : names) {
    VekListPtrVekCell cells;
    if (name) name->GetCells(cells);
    for (VekCell* cell : cells)
      if (dynamic_cast<VekFace*>(cell)) faces.push_back(cell);
  }
  return faces;
}

// An empty list has nothing in common with any other, so this gives false for it.
static bool HaveCommon(const Faces& one, const Faces& other) {
  return std::find_first_of(one.begin(), one.end(), other.begin(), other.end()) != one.end();
}
// A side without faces cannot contradict, as its faces may be gone; two sides with faces must
// share one.
static bool MayBeSame(const Faces& one, const Faces& other) {
  return one.empty() || other.empty() || HaveCommon(one, other);
}

static Faces ListFacesAtEnd(const VekBaseUnknown_var& line, int end) {
  Faces faces;
  for (const VekBaseUnknown_var& next : VekListNeighbours(line, end))
    for (VekCell* face : ListFaces(next)) faces.push_back(face);
  return faces;
}

// Of a hole, or a boss on a single circle; 0 for anything else.
static double FindRadius(const VekISpecObject_var& feature, const VekBaseUnknown_var& wall) {
  const VekIShapeFeatureProperties_var shape = feature;
  VekListValVekISpecObject_var profiles;
  if (!shape) return 0;
  shape->GetBaseFeatures(profiles);
  VekListValVekI2DWFGeometry_var curves;
  for (const VekISketch_var profile : profiles)
    if (profile) profile->GetComponents(VekI2DCurve::ClassName(), curves);
  // Lists count from 1. A single curve in all the profiles together gives the radius; with none or
  // several the wall is measured instead, and one that is not round ends in 0.
  const auto round = VekLookAtElement(curves.Size() == 1 ? VekBaseUnknown_var(curves[1]) : wall);
  return round && round->kind == VekMeasuredElement::kRound ? round->radius : 0;
}

// The bolts that a thread covers to their end, and that are as thick.
static Faces ListCovered(const VekISpecObject_var& thread) {
  // With a thread of 8 mm, a face of 8.005 mm is covered and one of 6.8 mm is not. A face that
  // goes on beyond the thread is left out even when it is as thick.
  Faces covered;
  double diameter = 0;
  VekIPrtTechResThread_var(thread)->GetDiameter(diameter);
  if (const VekIThreadedFaces_var faces = thread)
    for (const VekThreadedFace& one : faces->ListThreadedFaces())
      if (!one.endsBeforeFace && std::abs(one.diameterOfFace - diameter) < kSamePlace)
        covered.push_back(one.face);
  return covered;
}

// ---- One constraint ----

ToldDistances::Measured::Measured(const VekIDimCst_var& measuring) : constraint(measuring->GetImpl(0)) {
  const VekISpecObject_var owner = VekISpecObject_var(measuring)->GetFather();
  thread = VekIPrtTechResThread_var(owner) ? owner->GetImpl(0) : nullptr;
  const int type = GetConstraintType(measuring);
  const ConstrainedElements elements(measuring);
  const VekIParmTolerance_var tolerance = measuring->GetValueParameter();
  hasTolerance = tolerance && tolerance->HasTolerance();
  isRound = type == VekCstCylinder || type == VekCstRadius;
  isLength = type == VekCstLength;
  // Such a length leaves early with radius 0, so it is compared by its faces alone.
  if (isLength && !elements.second && !thread) {
    // The length of a line that was drawn in a sketch is the distance of those beside it.
    first = ListFacesAtEnd(elements.first, 0);
    second = ListFacesAtEnd(elements.first, 1);
    return;
  }
  // A thread's diameter is filed under the bolts it covers, so that a plain diameter on the same
  // face finds it.
  first = isRound && thread ? ListCovered(owner) : ListFaces(elements.first);
  if (!isLength) return;
  second = ListFaces(elements.second);
  radius = FindRadius(owner, elements.first);
  // What stands on the other face counts to its far end.
  const auto one = VekLookAtElement(elements.first), other = VekLookAtElement(elements.second);
  // A cleared side is one that MayBeSame accepts against anything, so the other side has to settle
  // the matter.
  if (one && other && VekStandsOn(*one, *other)) first.clear();
  if (one && other && VekStandsOn(*other, *one)) second.clear();
}

// Two pockets of one depth are two depths: lengths between the same planes must have a face in common, and
// none where each has another one. But holes of one kind are alike, and what is open on both sides has none.
bool ToldDistances::Measured::IsSameLength(const Measured& other) const {
  // The test for a radius above 0 keeps two unknown radii from counting as equal. Both must belong
  // to a thread, or neither.
  if (radius > 0 && std::abs(radius - other.radius) < kSamePlace && !thread == !other.thread) return true;
  // With a thread on one side only the pointers differ, so the lengths do too.
  if (thread || other.thread) return thread == other.thread;
  for (const Measured* one : {this, &other})
    if (one->first.empty() && one->second.empty()) return true;
  // Faces {A},{B} and {B},{A} match when turned. {A},{} and {A},{C} match because the empty side
  // allows it and A is common. {A},{B} and {A},{C} do not, since B and C exclude each other.
  const bool isAlike = MayBeSame(first, other.first) && MayBeSame(second, other.second),
             isTurned = MayBeSame(first, other.second) && MayBeSame(second, other.first);
  return (isAlike && (HaveCommon(first, other.first) || HaveCommon(second, other.second))) ||
         (isTurned && (HaveCommon(first, other.second) || HaveCommon(second, other.first)));
}

ToldDistances::Span::Span(const VekDimMath& math) {
  VekMathPoint from, to;
  math.GetMeasuredPoints(from, to);
  math.GetDirection(direction);
  // Both ends are projected on the direction, which makes two planes of the two points, however
  // far they lie apart sideways.
  const double start = (from - VekMathPoint()) * direction, end = (to - VekMathPoint()) * direction;
  low = std::min(start, end);
  high = std::max(start, end);
}

bool ToldDistances::Span::IsSameAs(const Span& other) const {
  if (!direction.IsParallel(other.direction)) return false;
  // Against the opposite direction the bounds change sign and places: -25 to -10 becomes 10 to 25,
  // and can be compared with a span from 10 to 25.
  const bool isTurned = direction * other.direction < 0;
  const double otherLow = isTurned ? -other.high : other.low, otherHigh = isTurned ? -other.low : other.high;
  return std::abs(low - otherLow) + std::abs(high - otherHigh) < kSamePlace;
}

// ---- All of them ----

const ToldDistances::Measured& ToldDistances::LookAt(const VekIDimCst_var& constraint) {
  // Entries of a map stay where they are when others are added, so the references given out here,
  // and the pointers in lengths_, remain valid as long as known_ keeps them.
  const auto known = known_.find(constraint->GetImpl(0));
  return known != known_.end() ? known->second
                               : known_.emplace(constraint->GetImpl(0), constraint).first->second;
}

bool ToldDistances::SaysMore(const VekIDimCst_var& constraint) {
  const Measured& measured = LookAt(constraint);
  return measured.hasTolerance || (measured.isRound && measured.thread);
}

VekIDimCst_var ToldDistances::FindOther(const VekIDimCst_var& constraint, const VekDimMath& math) {
  // What says more gets no other, even if an equal one was added.
  if (SaysMore(constraint)) return nullptr;
  const Measured& measured = LookAt(constraint);
  if (measured.isRound)
    for (VekCell* face : measured.first)
      if (const auto found = tellers_.find(face);
          found != tellers_.end() && found->second != measured.constraint)
        return found->second;
  if (!measured.isLength) return nullptr;
  const Span span(math);
  // Only lengths within the tolerance are looked through: for 25 mm those from 24.99 to 25.01.
  const auto end = lengths_.upper_bound(span.GetLength() + kSamePlace);
  const auto found =
      std::find_if(lengths_.lower_bound(span.GetLength() - kSamePlace), end, [&](const auto& one) {
        // One constraint has one Measured, so comparing addresses is enough to pass over the
        // constraint itself.
        const auto& [told, teller] = one.second;
        return teller != &measured && told.IsSameAs(span) && teller->IsSameLength(measured);
      });
  return found == end ? nullptr : found->second.second->constraint;
}

void ToldDistances::Add(const VekIDimCst_var& constraint, const VekDimMath& math) {
  const Measured& measured = LookAt(constraint);
  // The first constraint filed for a face stays its teller, as emplace does not replace an entry.
  if (measured.isRound)
    for (VekCell* face : measured.first) tellers_.emplace(face, measured.constraint);
  if (!measured.isLength) return;
  const Span span(math);
  lengths_.emplace(span.GetLength(), std::pair(span, &measured));
}
