#include "platform/part/constraints.h"

#include <algorithm>
#include <cmath>

#include "platform/knowledge/knowledge.h"
#include "platform/part/measured_elements.h"
#include "platform/part/part_model.h"
#include "platform/part/threads.h"

namespace {

constexpr char kConstraint[] = "DimConstraint";
constexpr char kConstraints[] = "Constraints";  // of whatever owns them
constexpr char kType[] = "ConstraintType";
constexpr char kDrives[] = "Drives";  // an attribute of the feature that owns the constraint
constexpr char kFirst[] = "FirstElement";
constexpr char kSecond[] = "SecondElement";
constexpr char kDiameter[] = "IsDiameter";
constexpr char kAlongAxis[] = "AlongAxis";
constexpr char kTolerance[] = "Tolerance";
constexpr char kValueFeature[] = "ValueFeature";
constexpr char kDeactivated[] = "Deactivated";

}  // namespace

VEK_FEATURE_TYPES(constraints,
                  {.name = kConstraint,
                   .attributes = {{.name = kType, .kind = VekIntegerAttribute},
                                  {.name = kDrives, .kind = VekStringAttribute},
                                  {.name = kFirst, .kind = VekExternalAttribute},
                                  {.name = kSecond, .kind = VekExternalAttribute},
                                  {.name = kDiameter, .kind = VekBooleanAttribute},
                                  {.name = kAlongAxis, .kind = VekBooleanAttribute},
                                  {.name = kTolerance, .kind = VekRealAttribute, .list = true},
                                  {.name = kDeactivated, .kind = VekBooleanAttribute},
                                  {.name = kValueFeature, .kind = VekComponentAttribute}},
                   .label = "Constraint"},
                  {.name = "ConstraintValue"}, {.name = VekCstVal_Type_CylinderRadius})

// ---- Values ----

namespace {

// A value of a feature as the knowledge language sees it: in metres, always as it is now.
class FeatureValue : public VekCkeParm {
  VEK_COMPONENT(FeatureValue, VekCkeParm)
 public:
  FeatureValue() = default;
  FeatureValue(const VekISpecObject_var& feature, const VekUnicodeString& attribute)
      : VekCkeParm(attribute, 0.0, Length), feature_(feature), attribute_(attribute.ToStdString()) {}
  int IsEqual(const VekBaseUnknown* other) const override {
    auto* value = dynamic_cast<const FeatureValue*>(other);
    return value && value->feature_ == feature_ && value->attribute_ == attribute_;
  }
  double AsReal() override { return VekFields(feature_).GetDouble(attribute_.c_str()) / 1000; }
  HRESULT SetValue(double metres) override {
    return VekFields(feature_).SetDouble(attribute_.c_str(), metres * 1000);
  }

 private:
  VekISpecObject_var feature_;
  std::string attribute_;
};
VEK_EXTENSION(FeatureValue, VekStandalone)

// What a constraint measures. Nothing solves constraints, so it cannot be set.
class MeasuredValue : public VekCkeParm {
  VEK_COMPONENT(MeasuredValue, VekCkeParm)
 public:
  MeasuredValue() = default;
  MeasuredValue(const VekISpecObject_var& constraint, double value, Kind kind)
      : VekCkeParm(constraint->GetDisplayName(), kind == Angle ? value * VekPI / 180 : value / 1000, kind),
        constraint_(constraint) {}
  int IsEqual(const VekBaseUnknown* other) const override {
    auto* value = dynamic_cast<const MeasuredValue*>(other);
    return value && value->constraint_ == constraint_;
  }
  HRESULT SetValue(double) override { return E_FAIL; }

 private:
  VekISpecObject_var constraint_;
};
VEK_EXTENSION(MeasuredValue, VekStandalone)

}  // namespace

VekICkeParm_var vek::GetValueOf(const VekISpecObject_var& feature, const VekUnicodeString& attribute) {
  return new FeatureValue(feature, attribute);
}

// ---- What the values of features measure ----

namespace {

struct DrivenValue {
  const char *owner, *attribute;
  VekDimCstType type;
  bool isDiameter = false, alongAxis = false;
};
// A tapped hole is told by its thread, and not by what was drilled for it. Threads of holes are seen along
// their axis, those of bolts from the side.
constexpr DrivenValue kDrivenValues[] = {
    {"Pad", "Length", VekCstLength},
    {"Pocket", "Depth", VekCstLength},
    {"Hole", "Diameter", VekCstCylinder, true, true},
    {"Hole", "Depth", VekCstLength},
    {"Hole", "ThreadDiameter", VekCstCylinder, true, true},
    {"VekTRThread", "ThreadDiameter", VekCstCylinder, true, false},
    {"ThreadedFeature", "ThreadDepth", VekCstLength},
    {"EdgeFillet", "Radius", VekCstRadius},
};

// A face of the feature's body, by its role in a feature.
VekBaseUnknown_var FaceOf(const VekISpecObject_var& feature, const std::string& role) {
  return new VekPrtCellName(feature->GetFather(), feature->GetName().ToStdString() + "/" + role);
}

bool IsThere(const VekBaseUnknown_var& name) {
  VekListPtrVekCell cells;
  VekIBRepAccess_var(name)->GetCells(cells);
  return cells.Size() > 0;
}

// Of those that lie in this plane the face next to its middle; null without any.
VekBaseUnknown_var FindFaceIn(const VekMeasuredElement& plane, VekBody& body) {
  VekListPtrVekFace faces;
  body.GetCells(2, faces);
  VekFace* nearest = nullptr;
  double least = INFINITY;
  for (VekFace* face : faces) {
    const auto found = VekLiesInPlane(*face, plane) ? VekLookAtElement(face) : std::nullopt;
    if (!found) continue;
    const double distance = found->point.DistanceTo(plane.point);
    if (distance >= least) continue;
    least = distance;
    nearest = face;
  }
  return nearest ? VekBRepDecodeCellInBody(nearest, &body) : VekIBRepAccess_var();
}

// From the profile of a pad or pocket to its end.
VekMathVector GetWay(const VekISpecObject_var& prism, const VekMeasuredElement& profile) {
  const VekFields fields(prism);
  return profile.direction *
         (prism->IsSubTypeOf("Pad") ? fields.GetDouble("Length") : -fields.GetDouble("Depth"));
}

// The plane in which a pad or pocket made a face, and which looks away from it there. The role is "Start",
// "End", or the name of a line of its profile.
std::optional<VekMeasuredElement> FindSide(const VekISpecObject_var& prism, const std::string& role) {
  const VekISketch_var profile = VekFields(prism).GetFeature("Profile");
  std::optional<VekMeasuredElement> side = VekLookAtElement(profile);
  if (!side) return side;
  const VekMathVector way = GetWay(prism, *side);
  if (role == "Start" || role == "End") {
    if (role == "End") side->point += way;
    side->direction = (role == "End" ? way : -way).Normalized();
    return side;
  }
  VekListValVekI2DWFGeometry_var lines;
  profile->GetComponents(VekI2DLine::ClassName(), lines);
  for (const VekISpecObject_var line : lines) {
    const auto found = line->GetName() == role.c_str() ? VekLookAtElement(line) : std::nullopt;
    if (!found) continue;
    const VekMathVector across = (side->direction ^ found->direction).Normalized();
    const bool looksOutwards = (found->point - side->point) * across > 0;
    return VekMeasuredElement{VekMeasuredElement::kPlane, found->point, looksOutwards ? across : -across};
  }
  return {};
}

double GetReachBeyond(const VekMeasuredElement& side, const VekMeasuredElement& face) {
  return (face.point - side.point) * side.direction + face.GetReach(side.direction);
}

// How far the walls of a pad or pocket, as they are left, reach beyond one of its sides.
double GetReachOfWalls(const VekISpecObject_var& prism, const VekMeasuredElement& side) {
  VekListValVekBaseUnknown_var walls;
  VekListValVekI2DWFGeometry_var curves;
  const VekITerTechRes_var faces = prism;
  if (const VekISketch_var profile = VekFields(prism).GetFeature("Profile"))
    profile->GetComponents(VekI2DCurve::ClassName(), curves);
  for (const VekI2DWFGeometry_var& curve : curves) faces->GetBRepAccesses(curve, walls);
  double reach = -INFINITY;
  for (const VekBaseUnknown_var& name : walls)
    if (const std::optional<VekMeasuredElement> wall = VekLookAtElement(name))
      reach = std::max(reach, GetReachBeyond(side, *wall));
  return reach;
}

// What stands for a face of a pad or pocket that is gone: another one that lies there, or, where others cut
// off all of that, the one at which its walls end now.
VekBaseUnknown_var FindRest(const VekISpecObject_var& prism, const std::string& role) {
  std::optional<VekMeasuredElement> side = FindSide(prism, role);
  const VekBody_var body = VekIBRepAccess_var(FaceOf(prism, role))->GetBody();
  if (!side || !body) return nullptr;
  if (VekBaseUnknown_var face = FindFaceIn(*side, *body)) return face;
  double reach = GetReachOfWalls(prism, *side);
  // Of a flat nothing but its bottom may reach the end of the shaft.
  if (role != "Start" && role != "End")
    if (const auto bottom = VekLookAtElement(FaceOf(prism, "End")))
      reach = std::max(reach, GetReachBeyond(*side, *bottom));
  if (std::isinf(reach) || reach > 0) return nullptr;
  side->point += side->direction * reach;
  return FindFaceIn(*side, *body);
}

// Where a flat runs along all of a shaft, nothing is left as high as that was: its axis tells how deep it is.
VekBaseUnknown_var FindShaft(const VekISpecObject_var& pocket) {
  constexpr double kNear = 0.01;
  const VekBaseUnknown_var end = FaceOf(pocket, "End");
  const VekBody_var body = VekIBRepAccess_var(end)->GetBody();
  const auto flat = VekLookAtElement(end), start = FindSide(pocket, "Start");
  if (!flat || !start) return nullptr;
  VekListPtrVekFace faces;
  body->GetCells(2, faces);
  VekFace* thickest = nullptr;
  double radius = 0, reach = 0;
  for (VekFace* face : faces) {
    const std::optional<VekMeasuredElement> found = VekLookAtElement(face);
    if (!found || found->kind != VekMeasuredElement::kRound || found->radius <= radius ||
        !found->direction.IsOrthogonal(flat->direction) ||
        !found->box.Intersects({flat->point, flat->point}, kNear))
      continue;
    thickest = face;
    radius = found->radius;
    reach = GetReachBeyond(*start, *found);
  }
  return reach < -kNear ? VekBRepDecodeCellInBody(thickest, body) : VekIBRepAccess_var();
}

// Where a pad or pocket begins: the face that it made there, the one that it was drawn on or cut into, what
// others left of that, or its profile.
VekBaseUnknown_var FindStart(const VekISpecObject_var& prism) {
  const VekBaseUnknown_var sketch = VekFields(prism).GetFeature("Profile");
  const VekBaseUnknown_var own = FaceOf(prism, "Start");
  if (IsThere(own)) return own;
  const VekUnicodeString support = VekFields(sketch).GetString("Support");
  if (VekBaseUnknown_var face = new VekPrtCellName(prism->GetFather(), support.ToStdString());
      !support.IsEmpty() && IsThere(face))
    return face;
  const bool isPocket = prism->IsSubTypeOf("Pocket");
  const VekBaseUnknown_var rest = FindRest(prism, "Start");
  const auto face = VekLookAtElement(rest), profile = VekLookAtElement(sketch);
  // What a pad stands on may be wider than the pad.
  if (face && profile && (isPocket || !VekLieInOnePlane(*face, *profile))) return rest;
  const VekBaseUnknown_var shaft = isPocket && !rest ? FindShaft(prism) : VekBaseUnknown_var();
  return shaft ? shaft : sketch;
}

// What begins in the plane where a feature of the same kind ends.
VekBaseUnknown_var FindNext(const VekISpecObject_var& prism, const VekMeasuredElement& end) {
  for (const VekISpecObject_var& other : VekFields(prism->GetFather()).GetFeatures("Features")) {
    if (other == prism || other->GetType() != prism->GetType()) continue;
    const std::optional<VekMeasuredElement> profile =
        VekLookAtElement(VekFields(other).GetFeature("Profile"));
    if (profile && VekLieInOnePlane(*profile, end)) return FindStart(other);
  }
  return nullptr;
}

bool HasAnythingBehind(const VekMathPoint& place, const VekMathVector& way, VekBody& body) {
  VekMathBox box;
  body.GetBoundingBox(box);
  double farthest = 0;
  for (int i = 0; i < 8; ++i) farthest = std::max(farthest, (box.GetCorner(i) - place) * way.Normalized());
  return farthest > VekGetDefaultTolerance().GetLength();
}

// Where a pad or pocket ends: the face that it made there, or else what covers it, or what others left of it.
VekBaseUnknown_var FindEnd(const VekISpecObject_var& prism) {
  const VekBaseUnknown_var own = FaceOf(prism, "End");
  const VekBody_var body = IsThere(own) ? VekBody_var() : VekIBRepAccess_var(own)->GetBody();
  const std::optional<VekMeasuredElement> end = FindSide(prism, "End");
  if (!body || !end) return own;
  VekBaseUnknown_var found;
  if (prism->IsSubTypeOf("Pad")) found = FindRest(prism, "End");
  if (!found && HasAnythingBehind(end->point, end->direction, *body))  // or it went through everything
    found = FindNext(prism, *end);
  return found ? found : own;
}

// Whether the walls of a pad or pocket still lead from its profile to its end.
bool HasWholeWalls(const VekISpecObject_var& prism) {
  for (const char* role : {"Start", "End"})
    if (const auto side = FindSide(prism, role);
        side && std::abs(GetReachOfWalls(prism, *side)) > VekGetDefaultTolerance().GetLength())
      return false;
  return true;
}

// Whether a hole may be measured from where it was drilled, though it begins deeper by now: a wider one may
// have taken its mouth.
bool IsMouthLeft(const VekBaseUnknown_var& wall, const VekBaseUnknown_var& bottom, double depth) {
  const VekBody_var body = VekIBRepAccess_var(bottom)->GetBody();
  const auto round = VekLookAtElement(wall);
  auto mouth = VekLookAtElement(bottom);
  if (!body || !round || !mouth) return true;
  mouth->point += VekGetMeasuringDirection(*mouth, *round) * depth;
  return static_cast<bool>(FindFaceIn(*mouth, *body));
}

VekBaseUnknown_var FindThreadedFace(const VekISpecObject_var& thread) {
  const VekUnicodeString face = VekFields(thread).GetString("Face");
  if (face.IsEmpty()) return FaceOf(thread, "Wall");
  return new VekPrtCellName(thread->GetFather(), face.ToStdString());
}

// One for each row of edges that were asked for and are left.
std::vector<VekBaseUnknown_var> ListFilletFaces(const VekISpecObject_var& fillet) {
  const std::string edges = VekFields(fillet).GetString("Edges").ToStdString();  // a line each
  std::vector<VekBaseUnknown_var> faces;
  for (int i = 1; i <= std::count(edges.begin(), edges.end(), '\n'); ++i)
    if (VekBaseUnknown_var face = FaceOf(fillet, "Edge." + std::to_string(i)); IsThere(face))
      faces.push_back(face);
  if (faces.empty()) faces.push_back(FaceOf(fillet, "Edge.1"));
  return faces;
}

std::pair<VekBaseUnknown_var, VekBaseUnknown_var> FindElements(const VekISpecObject_var& feature,
                                                               const VekUnicodeString& attribute) {
  if (feature->IsSubTypeOf("Prism")) return {FindStart(feature), FindEnd(feature)};
  if (feature->IsSubTypeOf("EdgeFillet")) return {ListFilletFaces(feature)[0], nullptr};
  if (attribute == "Depth") return {FaceOf(feature, "Wall"), FaceOf(feature, "Bottom")};
  return {FindThreadedFace(feature), nullptr};
}

}  // namespace

// ---- Constraints ----

static bool IsDeactivated(const VekBaseUnknown_var& feature) {
  const VekIMechanicalProperties_var properties = feature;
  return properties && properties->IsDeactivated() == 1;
}

static VekListValVekBaseUnknown_var ListShapesOn(const VekISpecObject_var& sketch) {
  VekListValVekBaseUnknown_var shapes;
  if (VekISketch_var(sketch))
    VekISpecAttrAccess_var(sketch)->ListPointingObjects(VekIShapeFeatureProperties::ClassName(), shapes);
  return shapes;
}

// The element that a constraint was given: a face of a pad or pocket, or a line of its profile. Or what
// stands for it since others cut it off.
static VekBaseUnknown_var FindRestOf(const VekBaseUnknown_var& element) {
  const VekPrtCellName* name = VekPrtCellName::Of(element);
  const VekISpecObject_var line = VekI2DLine_var(element);
  VekListValVekBaseUnknown_var shapes;
  std::string role;
  if (name && !IsThere(element)) {
    shapes.Append(VekIBRepAccess_var(element)->GetFeature());
    role = name->GetText().substr(name->GetText().find('/') + 1);
  } else if (line && !VekListWalls(line).Size()) {
    shapes = ListShapesOn(line->GetFather());
    role = line->GetName().ToStdString();
  }
  for (const VekISpecObject_var shape : shapes)
    if (shape && shape->IsSubTypeOf("Prism") && !IsDeactivated(shape))
      if (VekBaseUnknown_var rest = FindRest(shape, role)) return rest;
  return element;
}

// A rib raises no wall on the lines with which it stands on other faces, but is as long as they are.
static bool LiesOn(const VekBaseUnknown_var& face, const VekBaseUnknown_var& line) {
  const std::optional<double> apart = VekMeasureElements(VekCstLength, false, line, face);
  return apart && std::abs(*apart) < VekGetDefaultTolerance().GetLength();
}

static VekIBRepAccess_var FindWall(const VekISpecObject_var& side) {
  const VekListValVekBaseUnknown_var walls = VekListWalls(side);
  return walls.Size() ? walls[1] : VekBaseUnknown_var();
}

// Whether a pocket ends the wall that a pad raised on this side before it comes to this end. Others may round
// that, or cover it, as bosses do with ribs that are drawn to their axis.
static bool IsCutOff(const VekISpecObject_var& side, const VekMathPoint& end) {
  const VekIBRepAccess_var name = FindWall(side);
  const VekISpecObject_var pad = name ? name->GetFeature() : VekISpecObject_var();
  const auto line = VekLookAtElement(side), wall = VekLookAtElement(name);
  if (!pad || !pad->IsSubTypeOf("Pad") || !wall || line->kind != VekMeasuredElement::kLine) return false;
  const VekMathVector way = (end - line->point).Normalized();
  const double missing = (end - wall->point) * way - wall->GetReach(way);
  if (missing < VekGetDefaultTolerance().GetLength()) return false;
  // Half way up: at the top and bottom of the wall other edges are as near.
  const VekMathPoint last = end - way * missing + GetWay(pad, *VekLookAtElement(side->GetFather())) * 0.5;
  const VekISpecObject_var maker = VekPartServices::PickEdge(pad->GetFather(), last)->GetFeature();
  return maker && maker->IsSubTypeOf("Pocket");
}

static bool IsOfPad(const VekISpecObject_var& side) {
  const VekListValVekBaseUnknown_var shapes = ListShapesOn(side->GetFather());
  return std::any_of(shapes.begin(), shapes.end(),
                     [](const VekISpecObject_var& shape) { return shape->IsSubTypeOf("Pad"); });
}

// Whether a side of a pad still ends at this corner, where the next one begins. Between two walls that may be
// cut off, for sizes are told as if it were there.
static bool EndsAt(const VekMathPoint& corner, const VekISpecObject_var& side,
                   const VekISpecObject_var& next) {
  const bool hasWall = static_cast<bool>(FindWall(side));
  if (FindWall(next)) return hasWall || !IsCutOff(next, corner);
  const VekBaseUnknown_var rest = FindRestOf(next);
  if (rest == next) return true;  // it lies within a boss, say
  return hasWall ? !IsCutOff(side, corner) : LiesOn(rest, next);
}

// Whether a side, which may stand on a face, is as long as it was drawn.
static bool IsWhole(const VekISpecObject_var& side, const VekBaseUnknown_var& face) {
  const bool isGone = !FindWall(side) && face == side;
  if (isGone || !IsOfPad(side)) return true;
  const std::optional<VekMeasuredElement> line = VekLookAtElement(side);
  for (const int i : {0, 1})
    for (const VekISpecObject_var next : VekListNeighbours(side, i))
      if (!EndsAt(line->ends[i], side, next)) return false;
  return true;
}

static bool HasWalls(const VekISketch_var& profile) {
  VekListValVekI2DWFGeometry_var curves;
  if (profile) profile->GetComponents(VekI2DCurve::ClassName(), curves);
  return std::any_of(curves.begin(), curves.end(),
                     [](const VekI2DWFGeometry_var& curve) { return VekListWalls(curve).Size() > 0; });
}

// A profile stays in the tree when all that was raised on it is deactivated, or lies within other features
// now, but its sizes go with that.
static bool IsProfileOfNothing(const VekISpecObject_var& sketch) {
  const VekListValVekBaseUnknown_var shapes = ListShapesOn(sketch);
  return shapes.Size() > 0 && (std::all_of(shapes.begin(), shapes.end(), IsDeactivated) || !HasWalls(sketch));
}

// A pad within others, or a pocket beside the body.
static bool IsWithoutFaces(const VekISpecObject_var& feature) {
  return feature->IsSubTypeOf("Prism") && !IsThere(FaceOf(feature, "Start")) &&
         !IsThere(FaceOf(feature, "End")) && !HasWalls(VekFields(feature).GetFeature("Profile"));
}

bool VekIsConstructionCircle(const VekBaseUnknown_var& element) {
  const VekISpecObject_var circle = VekI2DCircle_var(element);
  return circle && VekISketch_var(circle->GetFather()) && !ListShapesOn(circle->GetFather()).Size();
}

// A thread may have become longer than its bolt, or deeper than its hole: then those tell where it ends.
static bool EndsWithinFace(const VekISpecObject_var& thread) {
  const VekIThreadedFaces_var threaded = thread;
  if (!threaded) return false;
  const double depth = VekFields(thread).GetDouble("ThreadDepth"),
               most = depth - VekGetDefaultTolerance().GetLength();
  const std::vector<VekThreadedFace> faces = threaded->ListThreadedFaces();
  return std::any_of(faces.begin(), faces.end(),
                     [&](const VekThreadedFace& face) { return face.fromMouth + face.length > most; });
}

// How long a pad is, or how deep a pocket or hole, where others cut off all that it began or ended with;
// nothing where it still is as it was made.
static std::optional<double> MeasureRest(const VekISpecObject_var& feature,
                                         const VekUnicodeString& attribute) {
  if (attribute != "Length" && attribute != "Depth") return {};
  if (feature->IsSubTypeOf("Prism") && HasWholeWalls(feature)) return {};
  const auto [first, second] = FindElements(feature, attribute);
  const std::optional<double> now = VekMeasureElements(VekCstLength, false, first, second);
  const double made = std::abs(VekFields(feature).GetDouble(attribute.ConvertToChar()));
  if (!now || std::abs(*now - made) < VekGetDefaultTolerance().GetLength()) return {};
  return feature->IsSubTypeOf("Hole") && (*now > made || IsMouthLeft(first, second, made)) ? std::nullopt
                                                                                           : now;
}

class VekEDimCst : public VekIDimCst, public VekIMechanicalProperties {
  VEK_COMPONENT(VekEDimCst)
 public:
  int GetTypeCode() override { return Fields().GetInteger(kType); }

  VekBaseUnknown_var GetValueParameter() override {
    const VekISpecObject_var self = GetImpl(0);
    VekHandle<VekCkeParm> value;
    if (const VekUnicodeString attribute = GetDriven(); !attribute.IsEmpty()) {
      const VekISpecObject_var owner = self->GetFather();
      if (attribute == "ThreadDepth" && !EndsWithinFace(owner)) return nullptr;
      if (const std::optional<double> rest = MeasureRest(owner, attribute))
        value = new MeasuredValue(self, *rest, VekCkeParm::Length);
      else
        value = vek::GetValueOf(owner, attribute);
    } else {
      const auto type = static_cast<VekDimCstType>(GetTypeCode());
      const std::optional<double> measured =
          VekMeasureElements(type, Fields().GetBoolean(kDiameter), Read(kFirst), Read(kSecond));
      if (!measured) return nullptr;
      value =
          new MeasuredValue(self, *measured, type == VekCstAngle ? VekCkeParm::Angle : VekCkeParm::Length);
    }
    const VekRawColldouble tolerance = Fields().GetDoubles(kTolerance);
    if (tolerance.Size() == 2) value->SetTolerance(tolerance[1], tolerance[2]);
    return value;
  }

  HRESULT GetMode(VekUnicodeString& mode) override {
    const bool drives =
        Fields().IsSet(kDrives) || VekISketch_var(VekISpecObject_var(GetImpl(0))->GetFather());
    mode = drives ? VekCstVal_Mode_Driving : VekCstVal_Mode_Measured;
    return S_OK;
  }
  bool GetBooleanMode() override { return Fields().GetBoolean(kAlongAxis); }
  HRESULT GetIntegerAttribute(int mask, int& value) override {
    if (mask != VekCstRadiusOrDiameter) return E_INVALIDARG;
    value = Fields().GetBoolean(kDiameter) ? VekCstDiameter : VekCstDiameter - 1;
    return S_OK;
  }

  HRESULT GetElements(VekIContainer*, VekBaseUnknown_var& e1, VekBaseUnknown_var& e2,
                      VekBaseUnknown_var& e3) override {
    e3 = nullptr;
    if (const VekUnicodeString attribute = GetDriven(); !attribute.IsEmpty())
      std::tie(e1, e2) = FindElements(VekISpecObject_var(GetImpl(0))->GetFather(), attribute);
    else {
      e1 = Read(kFirst);
      e2 = Read(kSecond);
    }
    return e1 ? S_OK : E_FAIL;
  }
  HRESULT GetDimMath(VekDimMath&) override { return E_FAIL; }

  int IsDeactivated() override {
    const VekISpecObject_var owner = VekISpecObject_var(GetImpl(0))->GetFather();
    return Fields().GetBoolean(kDeactivated) || ::IsDeactivated(owner) || IsProfileOfNothing(owner) ||
           IsWithoutFaces(owner);
  }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  // Of the feature that owns it. A hole has one constraint on its diameter, and its thread may come and go.
  VekUnicodeString GetDriven() {
    const VekUnicodeString attribute = Fields().GetString(kDrives);
    const VekISpecObject_var owner = VekISpecObject_var(GetImpl(0))->GetFather();
    if (!owner->IsSubTypeOf("Hole") || !attribute.ToStdString().ends_with("Diameter")) return attribute;
    return vek::HasThread(owner) ? "ThreadDiameter" : "Diameter";
  }
  VekBaseUnknown_var Read(const char* name) {
    VekBaseUnknown_var element;
    VekISpecObject_var(GetImpl(0))->GetAttribute(name)->GetExternalObject(0, 0, element);
    const VekBaseUnknown_var rest = FindRestOf(element);
    const VekI2DLine_var line = element;
    if (!line || Fields().IsSet(kSecond) || !LiesOn(rest, line)) return rest;
    return IsWhole(line, rest) ? element : VekBaseUnknown_var();
  }
};
VEK_EXTENSION(VekEDimCst, VekCodeExtension, kConstraint)
VEK_ANSWERS(VekEDimCst, VekIDimCst)
VEK_ANSWERS(VekEDimCst, VekIMechanicalProperties)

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

// ---- Making constraints ----

static VekISpecObject_var AddConstraint(VekISpecObject* owner, VekDimCstType type, bool isDiameter,
                                        bool alongAxis) {
  VekISpecObject_var made, value;
  const VekIContainer_var container = owner->GetFeatContainer();
  if (!container || FAILED(VekOsmSUHandler(kConstraint).Instanciate(made, container))) return nullptr;
  owner->AddListAttribute(kConstraints, VekComponentAttribute)->SetSpecObject(made);
  const VekFields fields(made);
  fields.SetInteger(kType, type);
  fields.SetBoolean(kDiameter, isDiameter);
  fields.SetBoolean(kAlongAxis, alongAxis);
  if (type != VekCstLength && type != VekCstRadius) return made;
  const bool isShownAsDiameter = type == VekCstRadius && isDiameter;
  VekOsmSUHandler(isShownAsDiameter ? VekCstVal_Type_CylinderRadius : "ConstraintValue")
      .Instanciate(value, container);
  made->GetAttribute(kValueFeature)->SetSpecObject(value);
  return made;
}

VekIDimCst_var VekCreateConstraint(VekISpecObject* owner, const VekConstraintDefinition& definition) {
  if (!owner || !definition.first) return nullptr;
  const VekISpecObject_var made =
      AddConstraint(owner, definition.type, definition.isDiameter, definition.alongAxis);
  if (!made) return nullptr;
  made->GetAttribute(kFirst)->SetExternalObject(definition.first);
  if (definition.second) made->GetAttribute(kSecond)->SetExternalObject(definition.second);
  if (definition.tolerance)
    VekSetTolerance(VekIDimCst_var(made), definition.tolerance->first, definition.tolerance->second);
  return made;
}

VekListValVekISpecObject_var VekListConstraints(VekISpecObject* owner) {
  VekListValVekISpecObject_var constraints = VekFields(owner).GetFeatures(kConstraints);
  if (owner->IsSubTypeOf("Prism"))
    if (const VekISpecObject_var profile = VekFields(owner).GetFeature("Profile"))
      constraints.Append(VekFields(profile).GetFeatures(kConstraints));
  return constraints;
}

// What was raised on a circle of a profile stands for it.
static int CountCopies(const VekBaseUnknown_var& element) {
  VekListValVekBaseUnknown_var names = VekListWalls(element);
  names.Append(element);
  int most = 0;
  for (const VekBaseUnknown_var& name : names)
    if (auto* face = VekPrtCellName::Of(name))
      if (VekPrtBody* body = VekPrtBody::Of(face->GetBodyFeature()))
        most = std::max(most, body->GetShape().CountCopies(face->GetText()));
  return most;
}

int VekCountPlaces(const VekIDimCst_var& constraint) {
  const VekISpecObject_var owner = VekISpecObject_var(constraint)->GetFather();
  const int type = constraint->GetTypeCode();
  if (!owner || (type != VekCstRadius && type != VekCstCylinder)) return 1;
  if (owner->IsSubTypeOf("EdgeFillet")) return static_cast<int>(ListFilletFaces(owner).size());
  if (owner->IsSubTypeOf("VekTRThread")) return 1;  // its face alone bears it
  VekBaseUnknown_var first, second, third;
  constraint->GetElements(nullptr, first, second, third);
  return std::max(1, CountCopies(first));
}

HRESULT VekSetTolerance(VekIDimCst* constraint, double lower, double upper) {
  return constraint ? VekFields(constraint).SetDoubles(kTolerance, {lower, upper}) : E_INVALIDARG;
}

void vek::ConstrainValues(const VekISpecObject_var& feature) {
  const bool isThreaded = HasThread(feature);
  for (const DrivenValue& value : kDrivenValues) {
    const std::string attribute = value.attribute;
    if (!feature->IsSubTypeOf(value.owner)) continue;
    // One diameter stands for both. The depth of a thread waits until there is one.
    if (attribute == (isThreaded ? "Diameter" : "ThreadDiameter")) continue;
    const VekISpecObject_var made = AddConstraint(feature, value.type, value.isDiameter, value.alongAxis);
    VekFields(made).SetString(kDrives, attribute);
  }
}
