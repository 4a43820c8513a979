/*
 * Keeps a sketch in the attributes of its feature: axis, edition flag, elements and constraints.
 * The Create methods for elements end in Add, which makes a feature, appends it to the element
 * list and writes its coordinates; free curves then get their shape as a separate object. Evaluate
 * goes through the references to imported geometry, projects each source again and moves the lines
 * that constraints tie to it, along with the lines that touch them. That works only if the
 * reference still holds its old coordinates when the new ones are found.
 */
#include "platform/sketch/sketch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <vector>

#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "platform/sketch/elements.h"
#include "platform/sketch/planes.h"

namespace {
constexpr char kInEdition[] = "InEdition";
constexpr char kConstraints[] = "SketchConstraints";
// The same attribute name serves twice: in a sketch it lists the elements, in a constraint the one
// to three elements which that constraint ties.
constexpr char kConstraint[] = "SketchConstraint";
}  // namespace

VEK_FEATURE_TYPES(sketches,
                  {.name = "Sketch",
                   .attributes = {{.name = kSketchAxis, .kind = VekRealAttribute, .list = true},
                                  {.name = kInEdition, .kind = VekBooleanAttribute, .value = false},
                                  {.name = kViewElements, .kind = VekComponentAttribute, .list = true},
                                  {.name = kConstraints, .kind = VekComponentAttribute, .list = true}}},
                  {.name = "View", .base = "Sketch"},
                  {.name = kConstraint,
                   .attributes = {{.name = "Type", .kind = VekIntegerAttribute},
                                  {.name = kViewElements, .kind = VekFeatureAttribute, .list = true}}})

VEK_EXTENSION(VekESketch, VekCodeExtension, "Sketch")
VEK_ANSWERS(VekESketch, VekISketch)
VEK_ANSWERS(VekESketch, VekI2DWFFactory)
VEK_ANSWERS(VekESketch, VekISketchEditor)
VEK_ANSWERS(VekESketch, VekISketchExternalReferences)
VEK_ANSWERS(VekESketch, VekISktUseSketch)
VEK_ANSWERS(VekESketch, VekI2DConstraintAnalysis)

// Nothing solves them but Evaluate, for lines that are tied to imported geometry.
class VekESketchConstraint : public VekI2DConstraint {
  VEK_COMPONENT(VekESketchConstraint)
 public:
  int GetType() override { return VekFields(GetImpl(0)).GetInteger("Type"); }
};
VEK_EXTENSION(VekESketchConstraint, VekCodeExtension, kConstraint)
VEK_ANSWERS(VekESketchConstraint, VekI2DConstraint)

VekISpecObject_var VekAddViewElement(VekBaseUnknown* object, const char* type) {
  VekISpecObject_var view = object, element;
  // A null object, or one that is no feature, ends here, as does a type that cannot be made. The
  // list is not touched until the element exists.
  if (!view || FAILED(VekOsmSUHandler(type).Instanciate(element, view->GetFeatContainer()))) return nullptr;
  VekFields(view).AddFeature(kViewElements, element);
  return element;
}

// ---- Axis and edition ----

HRESULT VekESketch::GetAbsoluteAxis(double origin[3], double u[3], double v[3]) {
  if (!origin || !u || !v) return E_INVALIDARG;
  VekRawColldouble axis = VekFields(GetImpl(0)).GetDoubles(kSketchAxis);
  // Fewer than nine numbers, as when no axis was ever stored, give the XY plane: origin at zero, U
  // along x, V along y.
  if (axis.Size() < 9) axis = {0, 0, 0, 1, 0, 0, 0, 1, 0};
  for (int i = 0; i < 3; ++i) {
    // These lists count from 1: the origin is at 1 to 3, U at 4 to 6, V at 7 to 9. The last round,
    // with i = 2, reads 3, 6 and 9.
    origin[i] = axis[i + 1];
    u[i] = axis[i + 4];
    v[i] = axis[i + 7];
  }
  return S_OK;
}
HRESULT VekESketch::SetAbsoluteAxis(const double origin[3], const double u[3], const double v[3]) {
  if (!origin || !u || !v) return E_INVALIDARG;
  return VekFields(GetImpl(0))
      .SetDoubles(kSketchAxis, {origin[0], origin[1], origin[2], u[0], u[1], u[2], v[0], v[1], v[2]});
}
int VekESketch::IsInEdition() {
  return VekFields(GetImpl(0)).GetBoolean(kInEdition);
}
HRESULT VekESketch::OpenEdition(int) {
  return VekFields(GetImpl(0)).SetBoolean(kInEdition, true);
}
HRESULT VekESketch::CloseEdition(int, int) {
  return VekFields(GetImpl(0)).SetBoolean(kInEdition, false);
}

HRESULT VekESketch::GetComponents(const char* className, VekListValVekI2DWFGeometry_var& elements) {
  if (!className) return E_INVALIDARG;
  // Results are appended, so what the caller's list held stays in front. Without the attribute
  // nothing is added and the answer is still S_OK. An element that answers the class but is no
  // VekI2DWFGeometry is passed over.
  if (VekISpecAttribute_var list = VekISpecObject_var(GetImpl(0))->GetAttribute(kViewElements))
    for (const VekBaseUnknown_var& element : list->ListComponents(className))
      if (VekI2DWFGeometry_var geometry = element) elements.Append(geometry);
  return S_OK;
}

HRESULT VekESketch::Translate(const VekListValVekI2DWFGeometry_var& curves, double dx, double dy) {
  // Holds implementations, not interface pointers, because one object can be reached through
  // several interfaces. Two lines that share an end point would otherwise shift it twice, by 2·dx
  // and 2·dy.
  std::set<VekBaseUnknown*> moved;
  auto move = [&](VekBaseUnknown* object) {
    VekIMove2D_var element = object;
    // What cannot be moved is skipped before it is noted.
    if (element && moved.insert(object->GetImpl(0)).second)
      element->Move(VekMathTransformation2D(VekMathVector2D(dx, dy)));
  };
  for (const VekI2DWFGeometry_var& curve : curves) {
    move(curve);
    for (const char* end : {"StartPoint", "EndPoint"})
      if (VekISpecObject_var point = VekFields(curve).GetFeature(end)) move(point);
  }
  return S_OK;
}

// ---- Elements ----

VekISpecObject_var VekESketch::Add(const char* type, const VekRawColldouble& coordinates) {
  VekISpecObject_var element = VekAddViewElement(GetImpl(0), type);
  if (element) VekFields(element).SetDoubles(kCoordinates, coordinates);
  return element;
}

VekI2DLine_var VekESketch::CreateLine(const double start[2], const double end[2]) {
  return Add(kSketchLine, {start[0], start[1], end[0], end[1]});
}
VekI2DLine_var VekESketch::CreateLine(const double point[2], const double direction[2], double from,
                                      double to) {
  // The direction is not normalised: point (1, 0), direction (2, 0) and parameters 0 to 3 give the
  // line from (1, 0) to (7, 0).
  return Add(kSketchLine, {point[0] + from * direction[0], point[1] + from * direction[1],
                           point[0] + to * direction[0], point[1] + to * direction[1]});
}
VekI2DPoint_var VekESketch::CreatePoint(double x, double y) {
  return Add(kSketchPoint, {x, y});
}
VekI2DCircle_var VekESketch::CreateCircle(const double center[2], double radius) {
  return CreateCircle(center, radius, 0, 2 * VekPI);
}
VekI2DCircle_var VekESketch::CreateCircle(const double center[2], double radius, double start, double end) {
  while (end <= start) end += 2 * VekPI;
  // Stored as centre, radius, start and end, with the end above the start by now. A start of 3π/2
  // with an end of π/2 becomes 3π/2 to 5π/2, and equal angles become a full circle.
  return Add(kSketchCircle, {center[0], center[1], radius, start, end});
}

VekI2DCurve_var VekESketch::CreateCurve(int points, const double* xy, int closed) {
  if (points < 2 || !xy) return nullptr;
  VekRawColldouble coordinates(std::vector<double>(xy, xy + 2 * points));
  // Closing is not stored as a flag: the first point is repeated at the end. A closed triangle
  // thus has four points, or eight numbers.
  if (closed) {
    coordinates.Append(xy[0]);
    coordinates.Append(xy[1]);
  }
  return Add(kSketchPolyline, coordinates);
}

VekI2DCurve_var VekESketch::CreateEllipse(const double center[2], const double majorDirection[2],
                                          double majorRadius, double minorRadius, double start, double end) {
  VekGeoFactory_var factory = VekGetGeometryOf(GetImpl(0));
  // Refused before anything is added, so that a failure leaves no empty element in the view.
  if (!factory || majorRadius <= 0 || minorRadius <= 0) return nullptr;
  while (end <= start) end += 2 * VekPI;
  VekPlane* support = factory->CreatePlane(VekMathPlane());
  // Surface parameters stand for x and y of the sketch. Only the angle of the major direction
  // counts, not its length: (0, 1) and (0, 5) both give π/2.
  VekPCurve_var ellipse =
      factory->CreatePEllipse(VekSurParam(center[0], center[1]), majorRadius, minorRadius,
                              std::atan2(majorDirection[1], majorDirection[0]), start, end, support);
  // The element has no coordinates, since its shape is the curve it is given next.
  VekISpecObject_var element = Add(kSketchCurve, {});
  if (auto* curve = VekHandle<VekESketchFreeCurve>(element).Get()) curve->SetCurve(ellipse);
  return element;
}

VekI2DCurve_var VekESketch::CreateCurve(VekPCurve* curve) {
  // Lines and circles become plain coordinates and need no geometry factory. The casts also let a
  // null curve through, down to the check below.
  if (auto* line = dynamic_cast<VekPLine*>(curve)) {
    VekSurParam start = line->GetStart(), end = line->GetEnd();
    return Add(kSketchLine, {start.GetU(), start.GetV(), end.GetU(), end.GetV()});
  }
  if (auto* circle = dynamic_cast<VekPCircle*>(curve)) {
    VekSurParam center = circle->GetCenter();
    return Add(kSketchCircle, {center.GetU(), center.GetV(), circle->GetRadius(), circle->GetStartAngle(),
                               circle->GetEndAngle()});
  }
  VekGeoFactory_var factory = VekGetGeometryOf(GetImpl(0));
  if (!curve || !factory) return nullptr;
  // The element gets its own copy, made in the geometry of the sketch, and so does not depend on
  // the caller's curve. It is created once the copy is there; a failed copy adds nothing.
  VekCloneManager copier(factory, 100);
  copier.Add(curve);
  copier.Run();
  auto* copy = dynamic_cast<VekPCurve*>(copier.ReadImage(curve));
  if (!copy) return nullptr;
  VekISpecObject_var element = Add(kSketchCurve, {});
  if (auto* free = VekHandle<VekESketchFreeCurve>(element).Get()) free->SetCurve(copy);
  return element;
}

// Where an axis or a plane of the 3D is seen as a line in the sketch: two points of it.
static bool FindTrace(const VekMathPlane& sketch, VekBaseUnknown* geometry, VekMathPoint ends[2]) {
  VekMathLine line;
  if (VekPlane_var plane = geometry) {
    VekMathPlane cutting;
    plane->GetMathPlane(cutting);
    // A plane seen edge-on shows as its intersection with the sketch plane. A parallel one has
    // none.
    if (!sketch.Intersect(cutting, line)) return false;
  } else if (VekLine_var axis = geometry) {
    // The axis is taken as it lies in space; the caller projects it.
    axis->GetMathLine(line);
  } else {
    return false;
  }
  ends[0] = line.GetOrigin();
  ends[1] = line.GetOrigin() + line.GetDirection();
  return true;
}

VekRawColldouble VekESketch::FindTrace(const VekISpecObject_var& imported) {
  const std::unique_ptr<VekListValVekBaseUnknown_var> geometry(imported ? imported->GetImplementationValue()
                                                                        : nullptr);
  VekMathPoint ends[2];
  // There is a plane to dereference: GetAbsoluteAxis falls back to a default axis and refuses only
  // null arrays.
  const VekMathPlane plane = *VekGetSketchPlane(GetImpl(0));
  if (!geometry || !geometry->Size()) return {};
  // The ends are copied out as points here, before the geometry is removed. The result is tested
  // after the removal, so that it happens in both cases.
  const bool isSeen = ::FindTrace(plane, (*geometry)[1], ends);
  // It was made for this look only: the drawing would keep one more after each update.
  LifeCycleObject_var((*geometry)[1])->remove();
  if (!isSeen) return {};
  double from[2], to[2];
  plane.Project(ends[0], from[0], from[1]);
  plane.Project(ends[1], to[0], to[1]);
  // An axis that runs towards the eye is a point, to which no line can be tied.
  if (std::hypot(to[0] - from[0], to[1] - from[1]) <= VekGetDefaultTolerance().GetLength()) return {};
  return {from[0], from[1], to[0], to[1]};
}

VekI2DWFGeometry_var VekESketch::CreateFromImportedGeometry(VekBaseUnknown* importedGeometry) {
  const VekRawColldouble trace = FindTrace(importedGeometry);
  if (!trace.Size()) return nullptr;
  VekISpecObject_var reference = Add(kSketchReference, trace);
  // FollowReference finds the source again through this link.
  VekFields(reference).SetLink(kSource, importedGeometry);
  return reference;
}

// ---- Following imported geometry ----

using Ends = std::array<VekMathPoint2D, 2>;

static Ends ReadEnds(const VekI2DLine_var& line) {
  double start[2] = {}, end[2] = {};
  line->GetEndPoints(start, end);
  return {VekMathPoint2D(start[0], start[1]), VekMathPoint2D(end[0], end[1])};
}
static void WriteEnds(const VekI2DLine_var& line, const Ends& ends) {
  const double start[] = {ends[0].GetX(), ends[0].GetY()}, end[] = {ends[1].GetX(), ends[1].GetY()};
  line->SetEndPoints(start, end);
}

// The least that makes one line parallel to the other.
static double FindTurn(const Ends& from, const Ends& to) {
  const double angle = (from[1] - from[0]).GetAngleTo(to[1] - to[0]);
  if (std::abs(angle) <= VekPIBY2) return angle;
  // A line has no sense of direction, so a turn beyond a right angle is replaced by the smaller
  // one the other way: 170° becomes -10°, and -170° becomes 10°.
  return angle > 0 ? angle - VekPI : angle + VekPI;
}
// The shortest way from one line to another, whatever their length.
static VekMathTransformation2D FindMotion(const Ends& from, const Ends& to) {
  const VekMathVector2D after = to[1] - to[0], way = to[0] - from[0];
  // Takes away the part of the way that runs along the target and leaves the part square to it.
  // From (0, 0)-(1, 0) to (5, 2)-(6, 2) the way is (5, 2) and the shift (0, 2). The target must
  // have a length, which FindTrace ensures by refusing shorter traces than the tolerance.
  const VekMathVector2D across = way - after * ((way * after) / (after * after));
  // The right factor acts first: the turn about from[0] leaves that point in place, and the shift
  // then brings it onto the target line.
  return VekMathTransformation2D(across) * VekMathTransformation2D(FindTurn(from, to), from[0]);
}

// Lines that met one of its ends still do.
void VekESketch::MoveWithNeighbours(const VekI2DLine_var& line, const VekMathTransformation2D& motion) {
  // The old ends are kept because neighbours are found by where the line was, not by where it is
  // now.
  const Ends before = ReadEnds(line), after = {motion * before[0], motion * before[1]};
  WriteEnds(line, after);
  VekListValVekI2DWFGeometry_var lines;
  GetComponents(VekI2DLine::ClassName(), lines);
  for (const VekI2DLine_var neighbour : lines) {
    Ends ends = ReadEnds(neighbour);
    bool meets = false;
    for (VekMathPoint2D& end : ends)
      for (int i : {0, 1})
        if (neighbour != line && end.DistanceTo(before[i]) <= VekGetDefaultTolerance().GetLength()) {
          end = after[i];
          meets = true;
          // A moved end must not be compared again. When (0, 0)-(1, 0) moves by (1, 0), its new
          // start lies on its old end, and a neighbour at (0, 0) would go on to (2, 0).
          break;
        }
    // The neighbour's other end stays unless it met the line as well, so the neighbour may turn
    // and change its length.
    if (meets) WriteEnds(neighbour, ends);
  }
}

void VekESketch::FollowReference(const VekISpecObject_var& reference) {
  const VekFields fields(reference);
  const VekRawColldouble trace = FindTrace(fields.GetFeature(kSource));
  // When the source is not seen as a line now, the reference and its lines stay where they were.
  if (!trace.Size()) return;
  auto toEnds = [](const VekRawColldouble& values) {
    return Ends{VekMathPoint2D(values[1], values[2]), VekMathPoint2D(values[3], values[4])};
  };
  // Both positions are needed for the motion, so the old one is read before the new trace
  // overwrites it.
  const Ends before = toEnds(fields.GetDoubles(kCoordinates)), after = toEnds(trace);
  fields.SetDoubles(kCoordinates, trace);
  struct TiedLine {
    VekI2DLine_var line;
    bool isParallel;  // and no more than that
  };
  std::vector<TiedLine> lines;
  for (const VekISpecObject_var& constraint : VekFields(GetImpl(0)).GetFeatures(kConstraints)) {
    const VekListValVekISpecObject_var tied = VekFields(constraint).GetFeatures(kViewElements);
    const bool isParallel = VekFields(constraint).GetInteger("Type") == VekSketchParallelism;
    if (!tied.Locate(reference)) continue;
    for (const VekI2DLine_var line : tied) {
      if (!line) continue;
      // One entry for each line, however many constraints tie it, so it is moved once for this
      // reference. The flag survives only if all of them are parallelisms: one with a coincidence
      // besides makes the line follow fully.
      const auto known = std::ranges::find(lines, line, &TiedLine::line);
      if (known == lines.end())
        lines.push_back({line, isParallel});
      else
        known->isParallel &= isParallel;
    }
  }
  for (const auto& [line, isParallel] : lines) {
    // Read at this point and not while collecting, because an earlier round may have moved this
    // line as a neighbour.
    const Ends ends = ReadEnds(line);
    const VekMathPoint2D middle = ends[0] + (ends[1] - ends[0]) / 2;
    // A line that is merely parallel turns about its middle and keeps its place. The others make
    // the same motion as the reference, which preserves their distance and angle to it.
    MoveWithNeighbours(line, isParallel ? VekMathTransformation2D(FindTurn(before, after), middle)
                                        : FindMotion(before, after));
  }
}

HRESULT VekESketch::Evaluate() {
  // References are followed in the order of the list, each starting from what the earlier ones
  // left.
  for (const VekISpecObject_var& element : VekFields(GetImpl(0)).GetFeatures(kViewElements))
    if (element->IsSubTypeOf(kSketchReference)) FollowReference(element);
  return S_OK;
}

// ---- Constraints ----

VekI2DConstraint_var VekESketch::CreateConstraint(VekBaseUnknown* first, VekBaseUnknown* second,
                                                  VekBaseUnknown* third, int type, int, int) {
  VekISpecObject_var sketch = GetImpl(0), constraint;
  if (!first || FAILED(VekOsmSUHandler(kConstraint).Instanciate(constraint, sketch->GetFeatContainer())))
    return nullptr;
  VekFields fields(constraint);
  fields.SetInteger("Type", type);
  // Absent elements leave no gap: with a null second element, the third is stored in second place.
  for (VekBaseUnknown* element : {first, second, third})
    if (element) fields.AddFeature(kViewElements, element);
  // The constraint joins the sketch last, complete with its type and elements.
  VekFields(sketch).AddFeature(kConstraints, constraint);
  return constraint;
}

HRESULT VekESketch::Analyse(const VekListValVekI2DWFGeometry_var& curves,
                            VekListValVekBaseUnknown_var& within, VekListValVekBaseUnknown_var& across) {
  std::set<VekBaseUnknown*> asked;
  // Compared by implementation, as curves and constraint elements come through different
  // interfaces.
  for (const VekI2DWFGeometry_var& curve : curves) asked.insert(curve->GetImpl(0));
  for (const VekISpecObject_var& constraint : VekFields(GetImpl(0)).GetFeatures(kConstraints)) {
    int inside = 0, outside = 0;
    for (const VekISpecObject_var& element : VekFields(constraint).GetFeatures(kViewElements))
      ++(asked.count(element->GetImpl(0)) ? inside : outside);
    // Asked for A and B, a constraint on A and B counts 2 inside and 0 outside and goes to within;
    // one on A and C counts 1 and 1 and goes to across; one on C and D is left out. Both lists are
    // appended to, not cleared.
    if (inside > 0) (outside == 0 ? within : across).Append(constraint);
  }
  return S_OK;
}
