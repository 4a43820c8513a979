#include "platform/part/measured_elements.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <ElCLib.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cmath>

#include "platform/geometry/kernel.h"
#include "platform/geometry/topology.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"
#include "platform/sketch/planes.h"

using Element = VekMeasuredElement;

// ---- Where an element lies ----

static std::optional<Element> LookAtEdge(VekEdge& edge) {
  VekCrvLimits limits;
  edge.GetLimits(limits);
  VekCurve* curve = edge.GetCurve();
  VekCurve* basic = curve->GetBasicCurve();
  if (auto* circle = dynamic_cast<VekCircle*>(basic)) {
    VekMathCircle math;
    circle->GetMathCircle(math);
    return Element{Element::kRound, math.GetCenter(), math.GetFirstDirection() ^ math.GetSecondDirection(),
                   math.GetRadius()};
  }
  const VekMathPoint start = curve->EvalPoint(limits.GetStart()), end = curve->EvalPoint(limits.GetEnd());
  if (!dynamic_cast<VekLine*>(basic) || start.DistanceTo(end) == 0) return {};
  return Element{Element::kLine, start + (end - start) * 0.5, (end - start).Normalized(), 0, {start, end}};
}

static std::optional<Element> LookAtFace(VekFace& face) {
  VekMathBox box;
  face.GetBoundingBox(box);
  const VekMathPoint middle = box.GetCenter();
  const BRepAdaptor_Surface surface(vek::kernel::FaceOf(&face), false);
  auto onAxis = [&](const gp_Ax1& axis) {
    const VekMathPoint origin = vek::kernel::FromKernel(axis.Location());
    const VekMathVector direction = vek::kernel::FromKernel(axis.Direction());
    return std::pair(origin + direction * ((middle - origin) * direction), direction);
  };
  switch (surface.GetType()) {
    case GeomAbs_Plane: {
      const VekMathVector normal = vek::kernel::FromKernel(surface.Plane().Axis().Direction());
      const VekMathPoint origin = vek::kernel::FromKernel(surface.Plane().Location());
      return Element{Element::kPlane, middle - normal * ((middle - origin) * normal), normal, 0, {}, box};
    }
    case GeomAbs_Cylinder: {
      const auto [point, axis] = onAxis(surface.Cylinder().Axis());
      return Element{Element::kRound, point, axis, surface.Cylinder().Radius(), {}, box};
    }
    case GeomAbs_Torus: {
      const gp_Torus torus = surface.Torus();
      return Element{Element::kRing,
                     vek::kernel::FromKernel(torus.Location()),
                     vek::kernel::FromKernel(torus.Axis().Direction()),
                     torus.MinorRadius(),
                     {},
                     box,
                     torus.MajorRadius()};
    }
    default:
      return {};
  }
}

static std::optional<Element> LookAtCell(VekCell* cell) {
  if (auto* face = dynamic_cast<VekFace*>(cell)) return LookAtFace(*face);
  if (auto* edge = dynamic_cast<VekEdge*>(cell)) return LookAtEdge(*edge);
  VekMathPoint point;
  auto* vertex = dynamic_cast<VekVertex*>(cell);
  if (!vertex) return {};
  vertex->GetPoint()->GetMathPoint(point);
  return Element{Element::kPoint, point, {}};
}

static std::optional<Element> LookAtSketchGeometry(const VekI2DWFGeometry_var& element) {
  VekISketch_var sketch;
  const VekISketchElement_var inSketch = element;
  double start[2], end[2], radius = 0;
  if (!inSketch || FAILED(inSketch->GetSketch(VekISketch::ClassId(), sketch.ReceiveAny()))) return {};
  const VekMathPlane plane = VekGetSketchPlane(sketch).value_or(VekMathPlane());
  if (const VekI2DCircle_var circle = element;
      circle && SUCCEEDED(circle->GetCenterAndRadius(start, &radius)))
    return Element{Element::kRound, plane.Eval(start[0], start[1]), plane.GetNormal(), radius};
  if (const VekI2DLine_var line = element; line && SUCCEEDED(line->GetEndPoints(start, end))) {
    const VekMathPoint from = plane.Eval(start[0], start[1]), to = plane.Eval(end[0], end[1]);
    return Element{Element::kLine, from + (to - from) * 0.5, (to - from).Normalized(), 0, {from, to}};
  }
  if (const VekI2DPoint_var point = element; point && SUCCEEDED(point->GetCoordinates(start[0], start[1])))
    return Element{Element::kPoint, plane.Eval(start[0], start[1]), {}};
  return {};
}

// A profile, in place of the face that began in it.
static std::optional<Element> LookAtSketch(const VekISketch_var& sketch) {
  VekMathBox box;
  const VekMathPlane plane = VekGetSketchPlane(sketch).value_or(VekMathPlane());
  VekListValVekI2DWFGeometry_var curves;
  sketch->GetComponents(VekI2DCurve::ClassName(), curves);
  for (const IDMCurve2D_var curve : curves) {
    double low[2], high[2];
    if (!curve || FAILED(curve->GetBoundingBox(low, high))) continue;
    for (const double x : {low[0], high[0]})
      for (const double y : {low[1], high[1]}) box.AddPoint(plane.Eval(x, y));
  }
  if (box.IsEmpty()) return {};
  return Element{Element::kPlane, plane.Project(box.GetCenter()), plane.GetNormal(), 0, {}, box};
}

std::optional<Element> VekLookAtElement(const VekBaseUnknown_var& element) {
  if (const VekI2DWFGeometry_var geometry = element) return LookAtSketchGeometry(geometry);
  if (const VekISketch_var sketch = element) return LookAtSketch(sketch);
  VekListPtrVekCell cells;
  if (const VekIBRepAccess_var name = element)
    name->GetCells(cells);
  else if (const VekCell_var cell = element)
    cells.Append(cell);
  std::optional<Element> found = cells.Size() ? LookAtCell(cells[1]) : std::nullopt;
  if (!found || !dynamic_cast<VekFace*>(cells[1])) return found;
  found->faces = cells;
  found->box = GetBoundingBox(cells);  // others may have cut the face in two
  return found;
}

// Of a line as much as is left of the walls.
static void KeepTo(const std::vector<Element>& walls, Element& line) {
  double low = INFINITY, high = -INFINITY;
  for (const Element& wall : walls) {
    const double middle = (wall.point - line.point) * line.direction;
    low = std::min(low, middle - wall.GetReach(-line.direction));
    high = std::max(high, middle + wall.GetReach(line.direction));
  }
  if (low >= high) return;
  line.ends[0] = line.point + line.direction * low;
  line.ends[1] = line.point + line.direction * high;
  line.point = line.ends[0] + (line.ends[1] - line.ends[0]) * 0.5;
}

std::optional<Element> VekLookAtRest(const VekBaseUnknown_var& element) {
  std::optional<Element> found = VekLookAtElement(element);
  if (!found) return found;
  std::vector<Element> walls;
  for (const VekBaseUnknown_var& name : VekListWalls(element))
    if (const std::optional<Element> wall = VekLookAtElement(name)) walls.push_back(*wall);
  if (found->kind == Element::kLine)
    KeepTo(walls, *found);
  else if (found->kind == Element::kRound && walls.size())
    found = walls[0];
  return found;
}

VekListValVekBaseUnknown_var VekListNeighbours(const VekBaseUnknown_var& curve, int end) {
  constexpr double kSamePlace = 0.01;
  VekListValVekBaseUnknown_var found;
  const VekISketchElement_var inSketch = curve;
  const IDMCurve2D_var own = curve;
  VekISketch_var sketch;
  VekListValVekI2DWFGeometry_var curves;
  double ends[2][2], others[2][2];
  if (!inSketch || !own || FAILED(own->GetEndPoints(ends[0], ends[1])) ||
      FAILED(inSketch->GetSketch(VekISketch::ClassId(), sketch.ReceiveAny())))
    return found;
  sketch->GetComponents(VekI2DCurve::ClassName(), curves);
  for (const IDMCurve2D_var other : curves) {
    if (!other || other == own || FAILED(other->GetEndPoints(others[0], others[1]))) continue;
    for (const double* place : others)
      if (std::hypot(ends[end][0] - place[0], ends[end][1] - place[1]) < kSamePlace) found.Append(other);
  }
  return found;
}

// Where an edge may reach farthest in a direction.
static std::vector<VekMathPoint> ListFarPoints(const TopoDS_Edge& edge, const VekMathVector& direction) {
  const BRepAdaptor_Curve curve(edge);
  const double from = curve.FirstParameter(), to = curve.LastParameter();
  std::vector<double> parameters = {from, to};
  if (curve.GetType() == GeomAbs_Circle) {
    const gp_Ax2 frame = curve.Circle().Position();
    const gp_Vec way = vek::kernel::ToKernel(direction);
    const double farthest = std::atan2(way * gp_Vec(frame.YDirection()), way * gp_Vec(frame.XDirection()));
    const double onArc = ElCLib::InPeriod(farthest, from, from + 2 * VekPI);
    if (onArc < to) parameters.push_back(onArc);
  } else if (curve.GetType() != GeomAbs_Line) {
    constexpr int kSteps = 8;
    for (int i = 1; i < kSteps; ++i) parameters.push_back(from + (to - from) * i / kSteps);
  }
  std::vector<VekMathPoint> points;
  for (const double parameter : parameters) points.push_back(vek::kernel::FromKernel(curve.Value(parameter)));
  return points;
}

double Element::GetReach(const VekMathVector& direction) const {
  double reach = 0;
  auto consider = [&](const VekMathPoint& place) { reach = std::max(reach, (place - point) * direction); };
  if (kind == kLine) {
    consider(ends[0]);
    consider(ends[1]);
  }
  const double most =
      std::max({std::abs(direction.GetX()), std::abs(direction.GetY()), std::abs(direction.GetZ())});
  // Along an axis the box tells; its corners lie outside of faces that stand askew.
  if (most > 1 - VekGetDefaultTolerance().GetAngle() || !faces.Size()) {
    for (int i = 0; i < 8 && !box.IsEmpty(); ++i) consider(box.GetCorner(i));
    return reach;
  }
  for (VekCell* face : faces)
    for (TopExp_Explorer edge(vek::kernel::ShapeOf(face), TopAbs_EDGE); edge.More(); edge.Next())
      for (const VekMathPoint& place : ListFarPoints(TopoDS::Edge(edge.Current()), direction))
        consider(place);
  return reach;
}

// ---- How far apart ----

VekMathVector VekGetMeasuringDirection(const Element& first, const Element& second) {
  VekMathVector way = second.point - first.point;
  for (const Element* element : {&first, &second})
    if (element->kind == Element::kPlane) return element->direction * (way * element->direction < 0 ? -1 : 1);
  const bool areSkew = first.kind != Element::kPoint && second.kind != Element::kPoint &&
                       !first.direction.IsParallel(second.direction);
  if (areSkew) {
    const VekMathVector across = (first.direction ^ second.direction).Normalized();
    way = across * (way * across);
  }
  for (const Element* element : {&first, &second})
    if (element->kind != Element::kPoint) way = way - element->direction * (way * element->direction);
  return way.Norm() > VekGetDefaultTolerance().GetLength() ? way.Normalized() : VekMathVector();
}

bool VekLieInOnePlane(const Element& first, const Element& second) {
  return first.kind == Element::kPlane && second.kind == Element::kPlane &&
         first.direction.IsParallel(second.direction) &&
         std::abs((second.point - first.point) * first.direction) < VekGetDefaultTolerance().GetLength();
}

bool VekLiesInPlane(VekFace& face, const Element& plane) {
  const BRepAdaptor_Surface surface(vek::kernel::FaceOf(&face), false);
  if (surface.GetType() != GeomAbs_Plane) return false;
  const gp_Ax1 axis = surface.Plane().Axis();
  return VekLieInOnePlane(
      {Element::kPlane, vek::kernel::FromKernel(axis.Location()), vek::kernel::FromKernel(axis.Direction())},
      plane);
}

bool VekStandsOn(const Element& cylinder, const Element& plane) {
  return cylinder.kind == Element::kRound && plane.kind == Element::kPlane &&
         cylinder.direction.IsParallel(plane.direction);
}

// What runs towards a plane comes nearer to it: where it stands tells no distance.
static bool HaveDistance(const Element& first, const Element& second) {
  if (first.kind != Element::kPlane) return second.kind != Element::kPlane || HaveDistance(second, first);
  if (second.kind == Element::kPlane) return first.direction.IsParallel(second.direction);
  const bool isStraight = second.kind == Element::kLine || second.kind == Element::kRound;
  return !isStraight || VekStandsOn(second, first) || first.direction.IsOrthogonal(second.direction);
}

static std::optional<double> MeasureLength(const Element& first, const Element& second) {
  if (!HaveDistance(first, second)) return {};
  const VekMathVector way = VekGetMeasuringDirection(first, second);
  double length = (second.point - first.point) * way;
  if (VekStandsOn(first, second)) length += first.GetReach(-way);
  if (VekStandsOn(second, first)) length += second.GetReach(way);
  return length;
}

std::optional<VekMeasuredAngle> VekFindAngle(const Element& first, const Element& second) {
  auto isFlat = [](const Element& element) { return element.kind == Element::kPlane; };
  // The axis of a bore or shaft counts as a line.
  auto isCylinder = [](const Element& element) {
    return element.kind == Element::kRound && element.faces.Size();
  };
  for (const Element* element : {&first, &second})
    if (!isFlat(*element) && element->kind != Element::kLine && !isCylinder(*element)) return {};
  // What both have in common runs across the plane of the angle.
  VekMathVector across = first.direction ^ second.direction;
  if (across.Norm() < VekGetDefaultTolerance().GetAngle()) return {};
  across = across.Normalized();
  VekMeasuredAngle angle;
  auto along = [&](const Element& element) {
    return isFlat(element) ? (element.direction ^ across).Normalized() : element.direction;
  };
  angle.sides[0] = along(first);
  angle.sides[1] = along(second);
  const VekMathVector towardsFirst = across ^ angle.sides[1];  // at right angles to the second side
  const double reach = towardsFirst * angle.sides[0];
  if (std::abs(reach) < VekGetDefaultTolerance().GetAngle()) return {};
  angle.corner = first.point + angle.sides[0] * ((second.point - first.point) * towardsFirst / reach);
  if ((first.point - angle.corner) * angle.sides[0] < 0) angle.sides[0] = -angle.sides[0];
  if ((second.point - angle.corner) * angle.sides[1] < 0) angle.sides[1] = -angle.sides[1];
  return angle;
}

std::optional<double> VekMeasureElements(VekDimCstType type, bool isDiameter, const VekBaseUnknown_var& first,
                                         const VekBaseUnknown_var& second) {
  const std::optional<Element> a = VekLookAtElement(first),
                               b = second ? VekLookAtElement(second) : std::nullopt;
  if (!a || (second && !b)) return {};
  switch (type) {
    case VekCstRadius:
    case VekCstCylinder:
      if (a->kind != Element::kRound && a->kind != Element::kRing) return {};
      return a->radius * (isDiameter && type == VekCstCylinder ? 2 : 1);
    case VekCstLength:
      if (b) return MeasureLength(*a, *b);
      if (a->kind != Element::kLine) return {};
      return a->ends[0].DistanceTo(a->ends[1]);
    case VekCstAngle:
      if (const std::optional<VekMeasuredAngle> angle = b ? VekFindAngle(*a, *b) : std::nullopt)
        return angle->sides[0].GetAngleTo(angle->sides[1]) * 180 / VekPI;
      return {};
    default:
      return {};
  }
}
