#include "platform/annotation/constraints.h"

#include <algorithm>

#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/measured_elements.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"

// ---- Mathematics ----

VekDimMathDftDim::VekDimMathDftDim(VekICkeParm* value, const VekUnicodeString& label)
    : value_(value), label_(label) {}

void VekDimMath::SetElements(VekIDimCst* constraint, const VekBaseUnknown_var& e1,
                             const VekBaseUnknown_var& e2, const VekBaseUnknown_var& e3) {
  constraint_ = constraint;
  elements_[0] = e1;
  elements_[1] = e2;
  elements_[2] = e3;
}
void VekDimMath::GetElements(VekIDimCst_var& constraint, VekBaseUnknown_var& e1, VekBaseUnknown_var& e2,
                             VekBaseUnknown_var& e3) const {
  constraint = constraint_;
  e1 = elements_[0];
  e2 = elements_[1];
  e3 = elements_[2];
}
void VekDimMath::SetDimLinePoints(const VekMathPoint& l1, const VekMathPoint& l2) {
  line_[0] = l1;
  line_[1] = l2;
  middle_ = l1 + (l2 - l1) * 0.5;
}
void VekDimMath::SetMathExtension(const VekDimMathDftDim* extension) {
  extension_ = extension ? std::optional(*extension) : std::nullopt;
}

VekDimContext& VekDimContext::operator=(const VekDimContext& other) {
  if (this == &other) return *this;
  supports_ = other.supports_;
  extension_.reset(other.GetCtxExtension());
  return *this;
}

class VekDimRepresentation : public VekIDimRepresentation {
  VEK_COMPONENT(VekDimRepresentation)
 public:
  VekDimRepresentation() = default;
  explicit VekDimRepresentation(const VekDimMath& math) : math_(math) {}
  // It stands for one mathematics of a solution, by whatever index that had there.
  VekDimMath* GetDimMath(int index) override { return index < 0 ? nullptr : &math_; }

 private:
  VekDimMath math_;
};
VEK_EXTENSION(VekDimRepresentation, VekStandalone)
VEK_ANSWERS(VekDimRepresentation, VekIDimRepresentation)

void VekDimSolution::AddDimMath(const VekDimMath& math) {
  representations_.emplace_back(new VekDimRepresentation(math));
}
VekIDimRepresentation_var VekDimSolution::GetDimRepresentation(int index) const {
  return index >= 0 && index < GetDimMathCount() ? representations_[index] : VekIDimRepresentation_var();
}
VekDimMath* VekDimSolution::GetDimMath(int index) const {
  VekIDimRepresentation_var representation = GetDimRepresentation(index);
  return representation ? representation->GetDimMath(0) : nullptr;
}

// ---- From elements to dimensions ----

VekShownRoundness VekGetShownRoundness(const VekIDimCst_var& constraint) {
  const int type = constraint->GetTypeCode();
  bool isRadiusOfCylinder = type == VekCstCylinder;
  if (type == VekCstCylinder) {
    int radiusOrDiameter = 0;
    constraint->GetIntegerAttribute(VekCstRadiusOrDiameter, radiusOrDiameter);
    if (radiusOrDiameter >= VekCstDiameter) return {true, 1};
  } else if (const VekICstInternal_var kept = constraint; type == VekCstRadius || type == VekCstLength) {
    const VekISpecObject_var value = kept ? kept->GetValueFeature() : VekISpecObject_var();
    isRadiusOfCylinder = value && value->GetType() == VekCstVal_Type_CylinderRadius;
  }
  // From the side it shows both of its edges.
  if (isRadiusOfCylinder && !constraint->GetBooleanMode()) return {true, 2};
  return {false, 1};
}

namespace {

using Element = VekMeasuredElement;

constexpr double kStraight = 1e-6;    // the cosine of what counts as a right angle
constexpr double kLineDistance = 10;  // from the body to its first dimension line

// A constraint and what it ties, read once for all planes.
class ConstraintMath {
 public:
  explicit ConstraintMath(const VekIDimCst_var& constraint);
  // One of them shows it.
  std::vector<VekMathPlane> ListPlanes() const;
  // False when it cannot be seen in this plane.
  bool PutInto(const VekMathPlane& plane, VekDimMath& math) const;

 private:
  bool PutLength(const VekMathVector& normal, VekDimMath& math) const;
  bool PutDepth(const VekMathVector& normal, VekDimMath& math) const;
  bool PutRound(const VekMathPlane& plane, VekDimMath& math) const;
  bool PutRing(const VekMathPlane& plane, VekDimMath& math) const;
  bool PutAngle(const VekMathVector& normal, VekDimMath& math) const;
  void KeepToBody(Element& profile) const;
  bool GetThreadAxis(VekMathAxis& axis) const;
  std::optional<double> FindDrawnRadius() const;
  VekMathVector FindWayOut(const VekMathPoint& from, const VekMathVector& aside) const;
  double GetExcess(const VekMathPoint& point, const VekMathVector& way) const;

  VekIDimCst_var constraint_;
  VekBaseUnknown_var elements_[3];
  std::optional<Element> a_, b_;
  double value_ = 0;  // in millimetres or degrees
  VekMathBox body_;
};

ConstraintMath::ConstraintMath(const VekIDimCst_var& constraint) : constraint_(constraint) {
  const VekIParmAsStored_var value = constraint->GetValueParameter();
  if (!value || FAILED(constraint->GetElements(nullptr, elements_[0], elements_[1], elements_[2]))) return;
  value_ = value->GetStoredValue();
  if (elements_[1] && !(b_ = VekLookAtRest(elements_[1]))) return;
  const bool isAlone = !elements_[1] && constraint->GetTypeCode() == VekCstLength;  // as long as it was drawn
  a_ = isAlone ? VekLookAtElement(elements_[0]) : VekLookAtRest(elements_[0]);
  if (a_ && b_ && VekStandsOn(*b_, *a_)) std::swap(a_, b_);
  for (const VekBaseUnknown_var& element : elements_) {
    VekListValVekBaseUnknown_var names = VekListWalls(element);
    names.Append(element);
    for (const VekIBRepAccess_var name : names)
      if (const VekBody_var body = name && body_.IsEmpty() ? name->GetBody() : VekBody_var())
        body->GetBoundingBox(body_);
  }
  for (std::optional<Element>* element : {&a_, &b_})
    if (*element) KeepToBody(**element);
}

// The profile of a flat, say, is mostly drawn wider than the shaft. Where it runs out over one end, the shaft
// is as thick as before only from the other end of the flat on.
void ConstraintMath::KeepToBody(Element& profile) const {
  if (profile.kind != Element::kPlane || profile.faces.Size() || !profile.box.Intersects(body_)) return;
  const bool isCut = VekISpecObject_var(constraint_)->GetFather()->IsSubTypeOf("Pocket");
  const auto keep = [&](double low, double high, double bodyLow, double bodyHigh) {
    const bool runsOutBelow = low <= bodyLow, runsOutAbove = high >= bodyHigh;
    if (!isCut || runsOutBelow == runsOutAbove)
      return std::pair(std::max(low, bodyLow), std::min(high, bodyHigh));
    return runsOutBelow ? std::pair(high, high) : std::pair(low, low);
  };
  const VekMathBox& box = profile.box;
  const auto [xMin, xMax] = keep(box.GetXMin(), box.GetXMax(), body_.GetXMin(), body_.GetXMax());
  const auto [yMin, yMax] = keep(box.GetYMin(), box.GetYMax(), body_.GetYMin(), body_.GetYMax());
  const auto [zMin, zMax] = keep(box.GetZMin(), box.GetZMax(), body_.GetZMin(), body_.GetZMax());
  profile.box = {{xMin, yMin, zMin}, {xMax, yMax, zMax}};
  const VekMathVector toMiddle = profile.box.GetCenter() - profile.point;
  profile.point += toMiddle - profile.direction * (toMiddle * profile.direction);
}

// To the nearer side of the body, and beyond it.
VekMathVector ConstraintMath::FindWayOut(const VekMathPoint& from, const VekMathVector& aside) const {
  double low = 0, high = 0;
  for (int i = 0; i < 8 && !body_.IsEmpty(); ++i) {
    const double distance = (body_.GetCorner(i) - from) * aside;
    low = std::min(low, distance);
    high = std::max(high, distance);
  }
  return aside * (high <= -low ? high + kLineDistance : low - kLineDistance);
}

// The dimension line runs beside what was measured.
void SetLine(VekDimMath& math, const VekMathPoint& from, const VekMathPoint& to, const VekMathVector& along,
             const VekMathVector& wayOut) {
  math.SetMeasuredPoints(from, to);
  math.SetDirection(along);
  math.SetDimLinePoints(from + wayOut, from + wayOut + along * ((to - from) * along));
}

bool ConstraintMath::PutLength(const VekMathVector& normal, VekDimMath& math) const {
  if (b_ ? VekStandsOn(*a_, *b_) : a_->kind == Element::kRound) return PutDepth(normal, math);
  if (!b_ && a_->kind != Element::kLine) return false;
  const VekMathVector along = b_ ? VekGetMeasuringDirection(*a_, *b_) : a_->direction;
  if (along.Norm() == 0 || std::abs(along * normal) > kStraight) return false;
  const VekMathPoint from = b_ ? a_->point : a_->ends[0], to = b_ ? b_->point : a_->ends[1];
  const VekMathVector wayOut = FindWayOut(to, normal ^ along);
  SetLine(math, to - along * ((to - from) * along), to, along, wayOut);
  if (!b_) return true;
  // Extension lines begin where the elements end.
  const VekMathVector aside = wayOut.Normalized();
  math.SetMeasuredPoints(from + aside * a_->GetReach(aside), to + aside * b_->GetReach(aside));
  return true;
}

// From where the thread begins that the constraint belongs to; false for others.
bool ConstraintMath::GetThreadAxis(VekMathAxis& axis) const {
  const VekISpecObject_var feature = VekISpecObject_var(constraint_)->GetFather();
  const VekITerTechResBase_var thread = VekIPrtTechResThread_var(feature);
  return thread && SUCCEEDED(thread->GetAxis(axis, ""));
}

// Of a thread: its hole or bolt may have changed since, and the view shows nothing beside them.
std::optional<double> ConstraintMath::FindDrawnRadius() const {
  const VekIPrtThreadStandard_var thread = VekISpecObject_var(constraint_)->GetFather();
  if (!thread || !(thread->GetParameter() == constraint_->GetValueParameter())) return {};
  const std::vector<VekThreadedFace> faces = VekIThreadedFaces_var(thread)->ListThreadedFaces();
  if (faces.empty() || faces.front().diameterOfFace == 0) return {};
  return (faces.front().inHole ? faces.front().drawnDiameter : faces.front().diameterOfFace) / 2;
}

// Of a hole or a thread, from where it begins.
bool ConstraintMath::PutDepth(const VekMathVector& normal, VekDimMath& math) const {
  VekMathPoint from;
  VekMathVector along;
  if (b_) {
    along = VekGetMeasuringDirection(*a_, *b_);
    from = a_->point + along * ((b_->point - a_->point) * along - value_);
  } else {
    VekMathAxis axis;
    if (!GetThreadAxis(axis)) return false;
    from = axis.GetOrigin();
    along = axis.GetThirdDirection();
  }
  if (std::abs(along * normal) > kStraight) return false;
  const VekMathVector wayOut = FindWayOut(from, normal ^ along), rim = wayOut.Normalized() * a_->radius;
  SetLine(math, from + rim, from + rim + along * value_, along, wayOut - rim);
  return true;
}

// Across an axis that lies in the plane, to the right or upwards.
VekMathVector FindDirectionAcross(const VekMathVector& axis, const VekMathPlane& plane) {
  const VekMathVector across = (axis ^ plane.GetNormal()).Normalized();
  const double right = across * plane.GetFirstDirection();
  const double ahead = std::abs(right) > kStraight ? right : across * plane.GetSecondDirection();
  return ahead < 0 ? -across : across;
}

// How far a point lies beyond the box of the body, back along this way.
double ConstraintMath::GetExcess(const VekMathPoint& point, const VekMathVector& way) const {
  double excess = 0;
  if (body_.IsEmpty()) return excess;
  const VekMathVector toLow = body_.GetLow() - point, toHigh = body_.GetHigh() - point;
  const struct {
    double step, low, high;
  } ways[] = {{way.GetX(), toLow.GetX(), toHigh.GetX()},
              {way.GetY(), toLow.GetY(), toHigh.GetY()},
              {way.GetZ(), toLow.GetZ(), toHigh.GetZ()}};
  for (const auto& [step, low, high] : ways)
    if (std::abs(step) > kStraight) excess = std::max(excess, step > 0 ? -high / step : -low / step);
  return excess;
}

// Along its axis a circle is seen as one; from the side, as the distance of its two sides.
bool ConstraintMath::PutRound(const VekMathPlane& plane, VekDimMath& math) const {
  if (a_->kind == Element::kRing) return PutRing(plane, math);
  const auto [isDiameter, factor] = VekGetShownRoundness(constraint_);
  const double radius = FindDrawnRadius().value_or(isDiameter ? value_ * factor / 2 : value_);
  const double slope = std::abs(a_->direction * plane.GetNormal());
  if (a_->kind != Element::kRound) return false;
  if (slope > 1 - kStraight) {
    // To the middle of an arc.
    VekMathVector across = a_->box.IsEmpty() ? VekMathVector() : a_->box.GetCenter() - a_->point;
    across = across - a_->direction * (across * a_->direction);
    if (isDiameter || across.Norm() < radius * kStraight)
      across = VekMathVector(plane.GetFirstDirection()) + VekMathVector(plane.GetSecondDirection());
    across = across.Normalized();
    SetLine(math, isDiameter ? a_->point - across * radius : a_->point, a_->point + across * radius, across,
            {});
    return true;
  }
  if (slope > kStraight || constraint_->GetTypeCode() != VekCstCylinder) return false;
  const VekMathVector across = FindDirectionAcross(a_->direction, plane);
  VekMathAxis ofThread;  // which may leave most of its cylinder bare
  const VekMathPoint start = GetThreadAxis(ofThread) ? ofThread.GetOrigin() : a_->point;
  const VekMathVector wayOut = FindWayOut(start, a_->direction), aside = wayOut.Normalized();
  VekMathPoint end = a_->point + aside * a_->GetReach(aside);
  // Where a hole enters aslant, one side ends earlier.
  end = end -
        aside * std::max(GetExcess(end - across * radius, aside), GetExcess(end + across * radius, aside));
  SetLine(math, isDiameter ? end - across * radius : end, end + across * radius, across,
          wayOut - (end - start));
  return true;
}

// The round section of a fillet that runs along a circle.
bool ConstraintMath::PutRing(const VekMathPlane& plane, VekDimMath& math) const {
  if (std::abs(a_->direction * plane.GetNormal()) > kStraight) return false;
  const VekMathVector outwards = FindDirectionAcross(a_->direction, plane);
  const VekMathPoint middle = a_->point + outwards * a_->distanceFromAxis;
  const bool isOutside = a_->GetReach(outwards) > a_->distanceFromAxis + a_->radius * kStraight;
  const bool isAhead = (a_->box.GetCenter() - a_->point) * a_->direction > 0;
  const VekMathVector towards =
      (outwards * (isOutside ? 1 : -1) + a_->direction * (isAhead ? 1 : -1)).Normalized();
  SetLine(math, middle, middle + towards * value_, towards, {});
  return true;
}

bool ConstraintMath::PutAngle(const VekMathVector& normal, VekDimMath& math) const {
  const std::optional<VekMeasuredAngle> angle = b_ ? VekFindAngle(*a_, *b_) : std::nullopt;
  if (!angle) return false;
  for (const VekMathVector& side : angle->sides)
    if (std::abs(side * normal) > kStraight) return false;
  VekMathPoint ends[2];
  for (int i : {0, 1}) {
    const Element& element = i ? *b_ : *a_;
    ends[i] = element.point + angle->sides[i] * element.GetReach(angle->sides[i]);
    ends[i] = ends[i] - angle->sides[i] * GetExcess(ends[i], angle->sides[i]);  // a bore may end aslant
  }
  double reach = 0;
  for (int i : {0, 1}) reach = std::max(reach, (ends[i] - angle->corner) * angle->sides[i]);
  reach += kLineDistance;
  math.SetMeasuredPoints(ends[0], ends[1]);
  math.SetDirection(angle->sides[0]);
  math.SetDimLinePoints(angle->corner + angle->sides[0] * reach, angle->corner + angle->sides[1] * reach);
  return true;
}

std::vector<VekMathPlane> ConstraintMath::ListPlanes() const {
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  std::vector<VekMathPlane> planes = {{{}, x, y}, {{}, x, z}, {{}, y, z}};
  if (!a_) return planes;
  // Askew: across an axis or a face, along it, and across two of them.
  const VekMathVector across = a_->direction, second = b_ ? b_->direction : VekMathVector();
  const VekMathVector aside = std::abs(across * z) < 0.9 ? across ^ z : across ^ x;
  for (const VekMathVector& normal : {across, aside, across ^ second}) {
    if (normal.Norm() < kStraight) continue;
    const VekMathVector first = std::abs(normal.Normalized() * z) < 0.9 ? z ^ normal : x ^ normal;
    planes.emplace_back(VekMathPoint(), first.Normalized(), (normal ^ first).Normalized());
  }
  return planes;
}

bool ConstraintMath::PutInto(const VekMathPlane& plane, VekDimMath& math) const {
  if (!a_) return false;
  math.SetElements(constraint_, elements_[0], elements_[1], elements_[2]);
  math.SetNormal(plane.GetNormal());
  switch (constraint_->GetTypeCode()) {
    case VekCstLength:
      return PutLength(plane.GetNormal(), math);
    case VekCstRadius:
    case VekCstCylinder:
      return PutRound(plane, math);
    case VekCstAngle:
      return PutAngle(plane.GetNormal(), math);
    default:
      return false;
  }
}

}  // namespace

bool VekSolveConstraint(const VekIDimCst_var& constraint, const VekMathPlane& plane, VekDimMath& math) {
  return ConstraintMath(constraint).PutInto(plane, math);
}

bool VekSolveConstraint(const VekIDimCst_var& constraint, VekDimMath& math) {
  const ConstraintMath seen(constraint);
  const std::vector<VekMathPlane> planes = seen.ListPlanes();
  return std::any_of(planes.begin(), planes.end(),
                     [&](const VekMathPlane& plane) { return seen.PutInto(plane, math); });
}

HRESULT VekSolveConstraints(const VekISpecObject_var& feature, VekDimSolution& solution) {
  int count = 0;
  const VekMathPlane* supports = nullptr;
  solution.GetContext().GetSupports(count, supports);
  VekRawCollint found;
  solution.GetListIndex(found);
  for (const VekIDimCst_var constraint : VekListConstraints(feature)) {
    const ConstraintMath seen(constraint);
    for (int i = 0; i < count; ++i) {
      VekDimMath math;
      if (!seen.PutInto(supports[i], math)) continue;
      solution.AddDimMath(math);
      found.Append(i + 1);
    }
  }
  solution.SetListIndex(found);
  return S_OK;
}

VEK_EXTENSION(VekDimVisualizationAdapter, VekCodeExtension)

class VekEFeatureDimensions : public VekDimVisualizationAdapter {
  VEK_COMPONENT(VekEFeatureDimensions, VekDimVisualizationAdapter)
 public:
  HRESULT BuildThreadDimensions(VekDimSolution& solution) override {
    return VekSolveConstraints(VekISpecObject_var(GetImpl(0)), solution);
  }
};
static int HasConstraints(VekBaseUnknown* feature) {
  return VekListConstraints(VekISpecObject_var(feature)).Size() > 0;
}
VEK_EXTENSION(VekEFeatureDimensions, VekCodeExtension, "VekFeature")
VEK_ANSWERS(VekEFeatureDimensions, VekIDimVisualization)
VEK_PRECONDITION(VekEFeatureDimensions, HasConstraints)
