#include "platform/annotation/constraints.h"

#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/naming.h"
#include "platform/sketch/planes.h"

namespace {
constexpr char kConstraint[] = "DimConstraint";
constexpr char kConstraints[] = "Constraints";  // of the feature that has them
constexpr char kConstraintType[] = "ConstraintType";
constexpr char kFirst[] = "FirstElement";
constexpr char kSecond[] = "SecondElement";
constexpr char kConstraintValue[] = "Value";
constexpr char kMeasured[] = "Measured";
constexpr char kDiameter[] = "IsDiameter";
constexpr char kAlongAxis[] = "AlongAxis";
constexpr char kConstraintTolerance[] = "Tolerance";
constexpr char kValueFeature[] = "ValueFeature";
}  // namespace

VEK_FEATURE_TYPES(constraints,
                  {.name = kConstraint,
                   .attributes = {{.name = kConstraintType, .kind = VekIntegerAttribute},
                                  {.name = kFirst, .kind = VekExternalAttribute},
                                  {.name = kSecond, .kind = VekExternalAttribute},
                                  {.name = kConstraintValue, .kind = VekRealAttribute},
                                  {.name = kMeasured, .kind = VekBooleanAttribute},
                                  {.name = kDiameter, .kind = VekBooleanAttribute},
                                  {.name = kAlongAxis, .kind = VekBooleanAttribute},
                                  {.name = kConstraintTolerance, .kind = VekRealAttribute, .list = true},
                                  {.name = kValueFeature, .kind = VekComponentAttribute}}},
                  {.name = "ConstraintValue"}, {.name = VekCstVal_Type_CylinderRadius})

// ---- Constraints ----

class VekEDimCst : public VekIDimCst {
  VEK_COMPONENT(VekEDimCst)
 public:
  int GetTypeCode() override { return Fields().GetInteger(kConstraintType); }
  VekBaseUnknown_var GetValueParameter() override {
    if (!Fields().IsSet(kConstraintValue)) return nullptr;
    bool isAngle = GetTypeCode() == VekCstAngle;
    double value = Fields().GetDouble(kConstraintValue);  // a parameter keeps metres and radians
    VekHandle<VekCkeParm> parameter = new VekCkeParm(VekISpecObject_var(GetImpl(0))->GetDisplayName(),
                                                     CORBAAny(isAngle ? value * VekPI / 180 : value / 1000),
                                                     isAngle ? VekCkeParm::Angle : VekCkeParm::Length);
    VekRawColldouble tolerance = Fields().GetDoubles(kConstraintTolerance);
    if (tolerance.Size() == 2) parameter->SetTolerance(tolerance[1], tolerance[2]);
    return parameter;
  }
  HRESULT GetMode(VekUnicodeString& mode) override {
    mode = Fields().GetBoolean(kMeasured) ? VekCstVal_Mode_Measured : "Driving";
    return S_OK;
  }
  bool GetBooleanMode() override { return Fields().GetBoolean(kAlongAxis); }
  HRESULT GetIntegerAttribute(int mask, int& value) override {
    constexpr int kRadiusOrDiameter = 0x4000;
    if (mask != kRadiusOrDiameter) return E_INVALIDARG;
    value = Fields().GetBoolean(kDiameter) ? 2 : 1;
    return S_OK;
  }
  HRESULT GetElements(VekIContainer*, VekBaseUnknown_var& e1, VekBaseUnknown_var& e2,
                      VekBaseUnknown_var& e3) override {
    e1 = Read(kFirst), e2 = Read(kSecond), e3 = nullptr;
    return e1 ? S_OK : E_FAIL;
  }
  HRESULT GetDimMath(VekDimMath&) override { return E_FAIL; }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  VekBaseUnknown_var Read(const char* name) {
    VekBaseUnknown_var element;
    VekISpecObject_var(GetImpl(0))->GetAttribute(name)->GetExternalObject(0, 0, element);
    return element;
  }
};
VEK_EXTENSION(VekEDimCst, VekCodeExtension, kConstraint)
VEK_ANSWERS(VekEDimCst, VekIDimCst)

class VekECstInternal : public VekICstInternal {
  VEK_COMPONENT(VekECstInternal)
 public:
  VekISpecObject_var GetValueFeature() override { return VekFields(GetImpl(0)).GetFeature(kValueFeature); }
};
static int HasValueFeature(VekBaseUnknown* constraint) {
  return VekFields(constraint).IsSet(kValueFeature);
}
VEK_EXTENSION(VekECstInternal, VekCodeExtension, kConstraint)
VEK_ANSWERS(VekECstInternal, VekICstInternal)
VEK_PRECONDITION(VekECstInternal, HasValueFeature)

VekIDimCst_var VekCreateConstraint(VekISpecObject* feature, const VekConstraintDefinition& definition) {
  VekISpecObject_var made, value;
  VekIContainer_var container = feature ? feature->GetFeatContainer() : VekIContainer_var();
  if (!container || !definition.first || FAILED(VekOsmSUHandler(kConstraint).Instanciate(made, container)))
    return nullptr;
  feature->AddListAttribute(kConstraints, VekComponentAttribute)->SetSpecObject(made);
  VekFields fields(made);
  fields.SetInteger(kConstraintType, definition.type);
  fields.SetDouble(kConstraintValue, definition.value);
  fields.SetBoolean(kMeasured, definition.measured);
  fields.SetBoolean(kDiameter, definition.isDiameter);
  fields.SetBoolean(kAlongAxis, definition.alongAxis);
  if (definition.tolerance)
    fields.SetDoubles(kConstraintTolerance, {definition.tolerance->first, definition.tolerance->second});
  made->GetAttribute(kFirst)->SetExternalObject(definition.first);
  if (definition.second) made->GetAttribute(kSecond)->SetExternalObject(definition.second);
  if (definition.type == VekCstLength || definition.type == VekCstRadius) {
    bool ofCylinder = definition.type == VekCstRadius && definition.isDiameter;
    VekOsmSUHandler(ofCylinder ? VekCstVal_Type_CylinderRadius : "ConstraintValue")
        .Instanciate(value, container);
    made->GetAttribute(kValueFeature)->SetSpecObject(value);
  }
  return made;
}

// ---- Mathematics ----

VekDimMathDftDim::VekDimMathDftDim(VekICkeParm* value, const VekUnicodeString& label)
    : value_(value), label_(label) {}

void VekDimMath::SetElements(VekIDimCst* constraint, const VekBaseUnknown_var& e1,
                             const VekBaseUnknown_var& e2, const VekBaseUnknown_var& e3) {
  constraint_ = constraint;
  elements_[0] = e1, elements_[1] = e2, elements_[2] = e3;
}
void VekDimMath::GetElements(VekIDimCst_var& constraint, VekBaseUnknown_var& e1, VekBaseUnknown_var& e2,
                             VekBaseUnknown_var& e3) const {
  constraint = constraint_;
  e1 = elements_[0], e2 = elements_[1], e3 = elements_[2];
}
void VekDimMath::SetDimLinePoints(const VekMathPoint& l1, const VekMathPoint& l2) {
  line_[0] = l1, line_[1] = l2;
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

namespace {

constexpr double kStraight = 1e-6;    // the cosine of what counts as a right angle
constexpr double kLineDistance = 10;  // from the body to its first dimension line

// What of an element counts for a dimension.
struct Place {
  enum Kind { Point, Line, Plane, Round } kind;
  VekMathPoint point;       // in the middle of it
  VekMathVector direction;  // along a line or an axis, or across a plane
  double radius = 0;
  VekMathPoint ends[2] = {};
  VekMathBox box = {};  // of a face
};

std::optional<Place> PlaceOfCurve(VekCurve* curve, const VekCrvLimits& limits) {
  VekCurve* basic = curve->GetBasicCurve();
  if (auto* circle = dynamic_cast<VekCircle*>(basic)) {
    VekMathCircle math;
    circle->GetMathCircle(math);
    return Place{Place::Round, math.GetCenter(), math.GetFirstDirection() ^ math.GetSecondDirection(),
                 math.GetRadius()};
  }
  VekMathPoint start = curve->EvalPoint(limits.GetStart()), end = curve->EvalPoint(limits.GetEnd());
  if (!dynamic_cast<VekLine*>(basic) || start.DistanceTo(end) == 0) return {};
  return Place{Place::Line, start + (end - start) * 0.5, (end - start).Normalized(), 0, {start, end}};
}

std::optional<Place> PlaceOfCell(VekCell* cell) {
  if (auto* edge = dynamic_cast<VekEdge*>(cell)) {
    VekCrvLimits limits;
    edge->GetLimits(limits);
    return PlaceOfCurve(edge->GetCurve(), limits);
  }
  if (auto* vertex = dynamic_cast<VekVertex*>(cell)) {
    VekMathPoint point;
    vertex->GetPoint()->GetMathPoint(point);
    return Place{Place::Point, point, {}};
  }
  auto* face = dynamic_cast<VekFace*>(cell);
  VekSurface* surface = face ? face->GetSurface()->GetBasicSurface() : nullptr;
  VekMathBox box;
  if (face) face->GetBoundingBox(box);
  VekMathPoint middle = box.GetCenter();
  if (auto* plane = dynamic_cast<VekPlane*>(surface)) {
    VekMathPlane math;
    plane->GetMathPlane(math);
    return Place{Place::Plane, math.Project(middle), math.GetNormal(), 0, {}, box};
  }
  if (auto* cylinder = dynamic_cast<VekCylinder*>(surface)) {
    VekMathPoint origin = cylinder->GetAxis().GetOrigin();
    VekMathVector axis = cylinder->GetAxisDirection();
    return Place{Place::Round, origin + axis * ((middle - origin) * axis), axis, cylinder->GetRadius()};
  }
  return {};
}

std::optional<Place> PlaceOfSketchGeometry(const VekI2DWFGeometry_var& element) {
  VekISketch_var sketch;
  VekISketchElement_var inSketch = element;
  double start[2], end[2], radius = 0;
  if (!inSketch || FAILED(inSketch->GetSketch(VekISketch::ClassId(), sketch.ReceiveAny()))) return {};
  const VekMathPlane plane = VekGetSketchPlane(sketch).value_or(VekMathPlane());
  if (VekI2DCircle_var circle = element; circle && SUCCEEDED(circle->GetCenterAndRadius(start, &radius)))
    return Place{Place::Round, plane.Eval(start[0], start[1]), plane.GetNormal(), radius};
  if (VekI2DLine_var line = element; line && SUCCEEDED(line->GetEndPoints(start, end))) {
    VekMathPoint from = plane.Eval(start[0], start[1]), to = plane.Eval(end[0], end[1]);
    return Place{Place::Line, from + (to - from) * 0.5, (to - from).Normalized(), 0, {from, to}};
  }
  if (VekI2DPoint_var point = element; point && SUCCEEDED(point->GetCoordinates(start[0], start[1])))
    return Place{Place::Point, plane.Eval(start[0], start[1]), {}};
  return {};
}

std::optional<Place> PlaceOf(const VekBaseUnknown_var& element) {
  if (VekI2DWFGeometry_var geometry = element) return PlaceOfSketchGeometry(geometry);
  VekListPtrVekCell cells;
  if (VekIBRepAccess_var name = element) name->GetCells(cells);
  return cells.Size() ? PlaceOfCell(cells[1]) : std::nullopt;
}

// The way from one element to the other that a length measures.
VekMathVector MeasuringDirection(const Place& a, const Place& b) {
  VekMathVector way = b.point - a.point;
  for (const Place* place : {&a, &b})
    if (place->kind == Place::Plane) return place->direction * (way * place->direction < 0 ? -1 : 1);
  for (const Place* place : {&a, &b})
    if (place->kind != Place::Point) way = way - place->direction * (way * place->direction);
  return way.Norm() > 0 ? way.Normalized() : way;
}

// The point of an element that lies farthest in a direction, as far as the element goes that way.
VekMathPoint FarthestPoint(const Place& place, const VekMathVector& direction) {
  if (place.kind == Place::Line)
    return (place.ends[0] - place.ends[1]) * direction > 0 ? place.ends[0] : place.ends[1];
  double farthest = 0;
  for (int i = 0; i < 8 && !place.box.IsEmpty(); ++i)
    farthest = std::max(farthest, (place.box.GetCorner(i) - place.point) * direction);
  return place.point + direction * farthest;
}

// A dimension line beside the body, in the plane and along the direction, above what was measured.
void PutLine(VekDimMath& math, const VekMathPoint& from, const VekMathPoint& to,
             const VekMathVector& direction, const VekMathVector& normal, const VekMathBox& body) {
  VekMathVector aside = normal ^ direction;
  double low = 0, high = 0;
  for (int i = 0; i < 8 && !body.IsEmpty(); ++i) {
    double distance = (body.GetCorner(i) - from) * aside;
    low = std::min(low, distance), high = std::max(high, distance);
  }
  VekMathVector shift = aside * (high <= -low ? high + kLineDistance : low - kLineDistance);
  math.SetMeasuredPoints(from, to);
  math.SetDirection(direction);
  math.SetDimLinePoints(from + shift, from + shift + direction * ((to - from) * direction));
}

bool PutLength(VekDimMath& math, const Place& a, const std::optional<Place>& b, const VekMathVector& normal,
               const VekMathBox& body) {
  if (!b && a.kind != Place::Line) return false;
  VekMathVector direction = b ? MeasuringDirection(a, *b) : a.direction;
  if (direction.Norm() == 0 || std::abs(direction * normal) > kStraight) return false;
  PutLine(math, b ? a.point : a.ends[0], b ? b->point : a.ends[1], direction, normal, body);
  if (!b) return true;
  // Extension lines begin where the elements end.
  VekMathPoint start, end;
  math.GetDimLinePoints(start, end);
  VekMathVector aside = (start - a.point).Normalized();
  math.SetMeasuredPoints(FarthestPoint(a, aside), FarthestPoint(*b, aside));
  return true;
}

// Across its axis a circle is seen as one; along it, as the distance of its two sides.
bool PutRound(VekDimMath& math, const Place& round, bool isDiameter, bool alongAxis,
              const VekMathPlane& plane, const VekMathBox& body) {
  VekMathVector normal = plane.GetNormal();
  if (round.kind != Place::Round) return false;
  double slope = std::abs(round.direction * normal);
  if (alongAxis ? slope > kStraight : slope < 1 - kStraight) return false;
  VekMathVector across =
      alongAxis ? (round.direction ^ normal).Normalized()
                : (VekMathVector(plane.GetFirstDirection()) + VekMathVector(plane.GetSecondDirection()))
                      .Normalized();
  VekMathPoint from = isDiameter ? round.point - across * round.radius : round.point,
               to = round.point + across * round.radius;
  if (alongAxis) {
    PutLine(math, from, to, across, normal, body);
  } else {
    math.SetMeasuredPoints(from, to);
    math.SetDirection(across);
    math.SetDimLinePoints(from, to);
  }
  return true;
}

bool PutAngle(VekDimMath& math, const Place& a, const std::optional<Place>& b, const VekMathVector& normal) {
  if (!b) return false;
  // A plane is seen as the line in which it cuts the support.
  auto along = [&](const Place& place) {
    return place.kind == Place::Plane ? place.direction ^ normal : place.direction;
  };
  VekMathVector first = along(a), second = along(*b);
  for (const Place* place : {&a, &*b})
    if (place->kind == Place::Point || std::abs(place->direction * normal) > kStraight) return false;
  math.SetMeasuredPoints(a.point, b->point);
  math.SetDirection(first);
  math.SetDimLinePoints(a.point + first * kLineDistance, b->point + second * kLineDistance);
  return true;
}

bool PutIntoPlane(VekDimMath& math, const VekIDimCst_var& constraint, const VekMathPlane& plane) {
  VekBaseUnknown_var e1, e2, e3;
  if (FAILED(constraint->GetElements(nullptr, e1, e2, e3))) return false;
  math.SetElements(constraint, e1, e2, e3);
  math.SetNormal(plane.GetNormal());
  std::optional<Place> a = PlaceOf(e1), b = e2 ? PlaceOf(e2) : std::nullopt;
  if (!a || (e2 && !b)) return false;
  VekMathBox box;
  VekIBRepAccess_var name = e1;
  if (VekBody_var body = name ? name->GetBody() : VekBody_var()) body->GetBoundingBox(box);
  int radiusOrDiameter = 0;
  constraint->GetIntegerAttribute(0x4000, radiusOrDiameter);
  switch (constraint->GetTypeCode()) {
    case VekCstLength:
      return PutLength(math, *a, b, plane.GetNormal(), box);
    case VekCstRadius:
    case VekCstCylinder:
      return PutRound(math, *a, radiusOrDiameter >= 2, constraint->GetBooleanMode(), plane, box);
    case VekCstAngle:
      return PutAngle(math, *a, b, plane.GetNormal());
    default:
      return false;
  }
}

}  // namespace

VEK_EXTENSION(VekDimVisualizationAdapter, VekCodeExtension)

class VekEFeatureDimensions : public VekDimVisualizationAdapter {
  VEK_COMPONENT(VekEFeatureDimensions, VekDimVisualizationAdapter)
 public:
  HRESULT BuildThreadDimensions(VekDimSolution& solution) override {
    int count = 0;
    const VekMathPlane* supports = nullptr;
    solution.GetContext().GetSupports(count, supports);
    VekRawCollint found;
    solution.GetListIndex(found);
    for (const VekIDimCst_var constraint : VekFields(GetImpl(0)).GetFeatures(kConstraints))
      for (int i = 0; i < count; ++i) {
        VekDimMath math;
        if (!PutIntoPlane(math, constraint, supports[i])) continue;
        solution.AddDimMath(math);
        found.Append(i + 1);
      }
    solution.SetListIndex(found);
    return S_OK;
  }
};
static int HasConstraints(VekBaseUnknown* feature) {
  return VekFields(feature).Has(kConstraints);
}
VEK_EXTENSION(VekEFeatureDimensions, VekCodeExtension, "VekFeature")
VEK_ANSWERS(VekEFeatureDimensions, VekIDimVisualization)
VEK_PRECONDITION(VekEFeatureDimensions, HasConstraints)
