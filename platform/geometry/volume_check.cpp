#include "platform/geometry/volume_check.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepGProp_Domain.hxx>
#include <BRepGProp_Face.hxx>
#include <BRepGProp_Vinert.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <array>
#include <numbers>

#include "platform/geometry/extent.h"

namespace vek::geometry {

namespace {

using Polygon = std::vector<gp_XYZ>;

// ---- Solids as triangles ----

struct Facet {
  Polygon corners;  // counter-clockwise, seen from outside
  bool isFlat;      // as its face is
};
using Facets = std::vector<Facet>;

double GetSag(const TopoDS_Shape& solid) {
  constexpr double kFine = 2e-4;  // of its size
  Bnd_Box box;
  BRepBndLib::Add(solid, box);
  return kFine * std::sqrt(box.SquareExtent());
}

// Nothing when a face has no mesh. Those that the shape has already are for pictures, and stay as they are.
std::optional<Facets> ListFacets(const TopoDS_Shape& shape, double sag, const gp_Trsf& place) {
  Facets triangles;
  const TopoDS_Shape solid = BRepBuilderAPI_Copy(shape, false, false).Shape();
  kernel::Mesh(solid, sag);
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    TopLoc_Location inFace;
    const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(TopoDS::Face(face.Current()), inFace);
    if (mesh.IsNull()) return std::nullopt;
    const bool isFlat = BRepAdaptor_Surface(TopoDS::Face(face.Current()), false).GetType() == GeomAbs_Plane;
    const gp_Trsf way = place * inFace.Transformation();
    for (int i = 1; i <= mesh->NbTriangles(); ++i) {
      Polygon corners;
      for (int corner : {1, 2, 3})
        corners.push_back(mesh->Node(mesh->Triangle(i)(corner)).Transformed(way).XYZ());
      if (face.Current().Orientation() == TopAbs_REVERSED) std::swap(corners[1], corners[2]);
      triangles.push_back({std::move(corners), isFlat});
    }
  }
  return triangles;
}

double GetCurvedArea(const Facets& triangles) {
  double area = 0;
  for (const auto& [corners, isFlat] : triangles)
    if (!isFlat) area += (corners[1] - corners[0]).Crossed(corners[2] - corners[0]).Modulus() / 2;
  return area;
}

// ---- The prism ----

// Stands on the plane of X and Y.
struct StandingPrism {
  gp_Trsf toBase;
  double height = 0;
  std::vector<Polygon> base;  // triangles, counter-clockwise
};

bool RunsAlong(const BRepAdaptor_Surface& surface, const gp_Dir& way) {
  constexpr double kParallel = 1e-9;
  switch (surface.GetType()) {
    case GeomAbs_Plane:
      return surface.Plane().Axis().Direction().IsNormal(way, kParallel);
    case GeomAbs_Cylinder:
      return surface.Cylinder().Axis().Direction().IsParallel(way, kParallel);
    case GeomAbs_SurfaceOfExtrusion:
      return surface.Direction().IsParallel(way, kParallel);
    default:
      return false;
  }
}

// The height of the prism that stands on this face; nothing when the solid is none.
std::optional<double> FindHeight(const TopoDS_Shape& solid, const TopoDS_Face& base) {
  const gp_Pln plane = BRepAdaptor_Surface(base, false).Plane();
  std::optional<double> height;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    if (face.Current().IsSame(base)) continue;
    const BRepAdaptor_Surface surface(TopoDS::Face(face.Current()), false);
    if (RunsAlong(surface, plane.Axis().Direction())) continue;
    const bool isTop =
        surface.GetType() == GeomAbs_Plane && surface.Plane().Axis().IsParallel(plane.Axis(), 1e-9);
    if (!isTop || height) return std::nullopt;
    height = plane.Distance(surface.Plane().Location());
  }
  return height;
}

std::optional<StandingPrism> ReadPrism(const TopoDS_Shape& solid) {
  for (TopExp_Explorer end(solid, TopAbs_FACE); end.More(); end.Next()) {
    const TopoDS_Face base = TopoDS::Face(end.Current());
    const BRepAdaptor_Surface surface(base, false);
    if (surface.GetType() != GeomAbs_Plane) continue;
    const std::optional<double> height = FindHeight(solid, base);
    if (!height) continue;
    StandingPrism prism;
    gp_Dir inwards = surface.Plane().Axis().Direction();
    if (surface.Plane().Direct() == (base.Orientation() != TopAbs_REVERSED)) inwards.Reverse();
    prism.toBase.SetTransformation(
        gp_Ax3(surface.Plane().Location(), inwards, surface.Plane().XAxis().Direction()));
    prism.height = *height;
    const std::optional<Facets> triangles = ListFacets(base, GetSag(base), prism.toBase);
    if (!triangles) return std::nullopt;
    for (const Facet& triangle : *triangles)  // they look outwards, away from the prism
      prism.base.push_back({triangle.corners[0], triangle.corners[2], triangle.corners[1]});
    return prism;
  }
  return std::nullopt;
}

// ---- Volumes ----

// What of the polygon lies where `measure` is not below 0.
template <class Measure>
Polygon Clip(const Polygon& polygon, Measure measure) {
  Polygon kept;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const gp_XYZ &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
    const double start = measure(from), end = measure(to);
    if (start >= 0) kept.push_back(from);
    if ((start >= 0) != (end >= 0)) kept.push_back(from + (to - from) * (start / (start - end)));
  }
  return kept;
}

double Turn(const gp_XYZ& a, const gp_XYZ& b, const gp_XYZ& c) {
  return (b.X() - a.X()) * (c.Y() - a.Y()) - (b.Y() - a.Y()) * (c.X() - a.X());
}

// Between the polygon and the plane of X and Y; below 0 under a polygon that looks down. Those of all sides
// of a solid add up to its volume.
double MeasureBelow(const Polygon& polygon) {
  double volume = 0;
  for (std::size_t i = 2; i < polygon.size(); ++i)
    volume += Turn(polygon[0], polygon[i - 1], polygon[i]) / 6 *
              (polygon[0].Z() + polygon[i - 1].Z() + polygon[i].Z());
  return volume;
}

double MeasureBelow(const Facets& solid) {
  double volume = 0;
  for (const Facet& triangle : solid) volume += MeasureBelow(triangle.corners);
  return volume;
}

// The same within the prism alone.
double MeasureWithin(const StandingPrism& prism, const Facets& solid) {
  double volume = 0;
  auto add = [&](const Polygon& polygon) {
    for (const Polygon& base : prism.base) {
      Polygon above = polygon;
      for (int side = 0; side < 3 && !above.empty(); ++side)
        above = Clip(above, [&](const gp_XYZ& p) { return Turn(base[side], base[(side + 1) % 3], p); });
      volume += MeasureBelow(above);
    }
  };
  for (const Facet& triangle : solid) {
    const Polygon inFront = Clip(triangle.corners, [](const gp_XYZ& p) { return p.Z(); });
    add(Clip(inFront, [&](const gp_XYZ& p) { return prism.height - p.Z(); }));
    Polygon beyond = Clip(inFront, [&](const gp_XYZ& p) { return p.Z() - prism.height; });
    for (gp_XYZ& corner : beyond) corner.SetZ(prism.height);
    add(beyond);
  }
  return volume;
}

// Whether edges may lie farther off their faces than the kernel copes with.
bool IsRough(const TopoDS_Shape& solid) {
  constexpr double kRough = 1e-5;
  for (TopExp_Explorer edge(solid, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRep_Tool::Tolerance(TopoDS::Edge(edge.Current())) > kRough) return true;
  return false;
}

Bnd_Box GetBox(const TopoDS_Shape& shape) {
  Bnd_Box box;
  if (!shape.IsNull()) BRepBndLib::Add(shape, box);
  return box;
}

// On the axis of the face that turns the most; else in the middle.
gp_Pnt FindCenter(const TopoDS_Shape& solid) {
  const Bnd_Box box = GetBox(solid);
  gp_Pnt center = (box.CornerMin().XYZ() + box.CornerMax().XYZ()) / 2;
  double most = 2.01 * std::numbers::pi;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    const BRepAdaptor_Surface surface(TopoDS::Face(face.Current()));
    const double turn = surface.LastUParameter() - surface.FirstUParameter();
    if (surface.GetType() != GeomAbs_Cylinder || turn < most) continue;
    center = surface.Cylinder().Location();
    most = turn;
  }
  return center;
}

// Well beyond, as far as boxes can tell.
bool ReachesBeyond(const Bnd_Box& left, const TopoDS_Shape& operand) {
  constexpr double kFar = 0.01;  // of its size
  const Bnd_Box box = GetBox(operand);
  if (left.IsVoid() || box.IsVoid()) return false;
  const gp_XYZ low = box.CornerMin().XYZ() - left.CornerMin().XYZ(),
               high = left.CornerMax().XYZ() - box.CornerMax().XYZ();
  return std::max({low.X(), low.Y(), low.Z(), high.X(), high.Y(), high.Z()}) >
         kFar * std::sqrt(box.SquareExtent());
}

}  // namespace

// Of a round face, the kernel looks at a few places, however often it turns: enough around its own axis only.
double GetVolume(const TopoDS_Shape& solid) {
  const gp_Pnt center = FindCenter(solid);
  double volume = 0;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    BRepGProp_Face surface(TopoDS::Face(face.Current()));
    BRepGProp_Domain border(TopoDS::Face(face.Current()));
    volume += BRepGProp_Vinert(surface, border, center).Mass();
  }
  return volume;
}

// ---- The check ----

VolumeCheck::VolumeCheck(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool,
                         bool isSuspect)
    : operation_(operation) {
  const auto isSolid = [](const TopoDS_Shape& shape) { return TopExp_Explorer(shape, TopAbs_SOLID).More(); };
  if (!isSolid(object) || !isSolid(tool)) return;
  isSuspect_ = isSuspect || IsRough(object);
  solid_ = object;
  prism_ = tool;
  if (isSuspect_ || operation != Operation::Common || !IsRough(tool)) return;
  isSuspect_ = true;
  std::swap(solid_, prism_);
}

std::optional<VolumeCheck::Expected> VolumeCheck::Measure(const Look& look) const {
  const std::optional<StandingPrism> prism = ReadPrism(prism_);
  if (!prism) return std::nullopt;
  const double sag = GetSag(solid_);
  const std::optional<Facets> solid = ListFacets(solid_, look.sag * sag, prism->toBase);
  if (!solid) return std::nullopt;
  const double within = MeasureWithin(*prism, *solid), whole = MeasureBelow(*solid);
  double volume = operation_ == Operation::Common ? within : whole - within;
  if (look.isCoarse) volume *= GetVolume(solid_) / whole;
  return Expected{prism->toBase, volume, look.margin * sag * GetCurvedArea(*solid)};
}

std::optional<bool> VolumeCheck::IsRightAt(Look& look, const TopoDS_Shape& left) const {
  if (!look.isMeasured) look.expected = Measure(look);
  look.isMeasured = true;
  if (!look.expected) return std::nullopt;
  const auto& [toBase, volume, tolerance] = *look.expected;
  if (left.IsNull()) return std::abs(volume) <= tolerance;
  if (look.isCoarse) return std::abs(GetVolume(left) - volume) <= tolerance;
  const std::optional<Facets> triangles = ListFacets(left, look.sag * GetSag(solid_), toBase);
  return triangles && std::abs(MeasureBelow(*triangles) - volume) <= tolerance;
}

// Of a body that just touches the tool, or has no volume, the kernel may leave the whole tool. At a glance,
// free faces look larger than they are.
bool VolumeCheck::IsTooLarge(const TopoDS_Shape& left) const {
  const auto isBeyond = [&](const Bnd_Box& box) {
    return ReachesBeyond(box, solid_) || ReachesBeyond(box, prism_);
  };
  return operation_ == Operation::Common && isBeyond(GetBox(left)) && isBeyond(MeasureClosely(left));
}

bool VolumeCheck::IsRight(const TopoDS_Shape& left) {
  if (solid_.IsNull()) return true;
  if (!isSuspect_) {  // of a sound solid, too, the kernel may leave all where it should leave a part
    if (operation_ != Operation::Common) return true;
    const Bnd_Box box = GetBox(left);
    if (ReachesBeyond(box, solid_)) std::swap(solid_, prism_);
    if (!ReachesBeyond(box, prism_)) return true;
  }
  // Most are, and clearly so.
  if (IsRightAt(coarse_, left).value_or(false)) return true;
  const std::optional<bool> isRight = IsRightAt(fine_, left);
  return isRight ? *isRight : !IsTooLarge(left);
}

}  // namespace vek::geometry
