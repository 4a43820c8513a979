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

static constexpr double kSamePlace = 1e-3;  // millimetres

// Those that bear the name, or were raised on an element of a sketch.
static Faces ListFaces(const VekBaseUnknown_var& element) {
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

static bool HaveCommon(const Faces& one, const Faces& other) {
  return std::find_first_of(one.begin(), one.end(), other.begin(), other.end()) != one.end();
}
static bool MayBeSame(const Faces& one, const Faces& other) {
  return one.empty() || other.empty() || HaveCommon(one, other);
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
  const auto round = VekLookAtElement(curves.Size() == 1 ? VekBaseUnknown_var(curves[1]) : wall);
  return round && round->kind == VekMeasuredElement::kRound ? round->radius : 0;
}

// ---- One constraint ----

ToldDistances::Measured::Measured(const VekIDimCst_var& measuring) : constraint(measuring->GetImpl(0)) {
  const VekISpecObject_var owner = VekISpecObject_var(measuring)->GetFather();
  thread = VekIPrtTechResThread_var(owner) ? owner->GetImpl(0) : nullptr;
  const int type = GetConstraintType(measuring);
  const ConstrainedElements elements(measuring);
  // A thread has the diameter of its bolt, and tells more.
  isRound = (type == VekCstCylinder || type == VekCstRadius) && !thread;
  isLength = type == VekCstLength && (elements.second || thread);
  if (isRound || isLength) first = ListFaces(elements.first);
  if (!isLength) return;
  second = ListFaces(elements.second);
  radius = FindRadius(owner, elements.first);
  // What stands on the other face counts to its far end.
  const auto one = VekLookAtElement(elements.first), other = VekLookAtElement(elements.second);
  if (one && other && VekStandsOn(*one, *other)) first.clear();
  if (one && other && VekStandsOn(*other, *one)) second.clear();
}

// Two pockets of one depth are two depths: lengths between the same planes must have a face in common, and
// none where each has another one. But holes of one kind are alike.
bool ToldDistances::Measured::IsSameLength(const Measured& other) const {
  if (radius > 0 && std::abs(radius - other.radius) < kSamePlace && !thread == !other.thread) return true;
  if (thread || other.thread) return thread == other.thread;
  const bool isAlike = MayBeSame(first, other.first) && MayBeSame(second, other.second),
             isTurned = MayBeSame(first, other.second) && MayBeSame(second, other.first);
  return (isAlike && (HaveCommon(first, other.first) || HaveCommon(second, other.second))) ||
         (isTurned && (HaveCommon(first, other.second) || HaveCommon(second, other.first)));
}

ToldDistances::Span::Span(const VekDimMath& math) {
  VekMathPoint from, to;
  math.GetMeasuredPoints(from, to);
  math.GetDirection(direction);
  const double start = (from - VekMathPoint()) * direction, end = (to - VekMathPoint()) * direction;
  low = std::min(start, end);
  high = std::max(start, end);
}

bool ToldDistances::Span::IsSameAs(const Span& other) const {
  if (!direction.IsParallel(other.direction)) return false;
  const bool isTurned = direction * other.direction < 0;
  const double otherLow = isTurned ? -other.high : other.low, otherHigh = isTurned ? -other.low : other.high;
  return std::abs(low - otherLow) + std::abs(high - otherHigh) < kSamePlace;
}

// ---- All of them ----

const ToldDistances::Measured& ToldDistances::LookAt(const VekIDimCst_var& constraint) {
  const auto known = known_.find(constraint->GetImpl(0));
  return known != known_.end() ? known->second
                               : known_.emplace(constraint->GetImpl(0), constraint).first->second;
}

bool ToldDistances::HaveOther(const VekIDimCst_var& constraint, const VekDimMath& math) {
  const VekIParmTolerance_var value = constraint->GetValueParameter();
  if (value && value->HasTolerance()) return false;
  const Measured& measured = LookAt(constraint);
  if (measured.isRound)
    return std::any_of(measured.first.begin(), measured.first.end(), [&](VekCell* face) {
      const auto teller = tellers_.find(face);
      return teller != tellers_.end() && teller->second != measured.constraint;
    });
  if (!measured.isLength) return false;
  const Span span(math);
  return std::any_of(lengths_.lower_bound(span.GetLength() - kSamePlace),
                     lengths_.upper_bound(span.GetLength() + kSamePlace), [&](const auto& one) {
                       const auto& [told, teller] = one.second;
                       return teller != &measured && told.IsSameAs(span) && teller->IsSameLength(measured);
                     });
}

void ToldDistances::Add(const VekIDimCst_var& constraint, const VekDimMath& math) {
  const Measured& measured = LookAt(constraint);
  if (measured.isRound)
    for (VekCell* face : measured.first) tellers_.emplace(face, measured.constraint);
  if (!measured.isLength) return;
  const Span span(math);
  lengths_.emplace(span.GetLength(), std::pair(span, &measured));
}
