#include "platform/geometry/kernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Iterator.hxx>

#include "platform/geometry/body.h"
#include "platform/geometry/curves.h"
#include "platform/geometry/factory.h"
#include "platform/geometry/surfaces.h"
#include "platform/geometry/tessellation.h"

namespace vek::kernel {

gp_Trsf ToKernel(const VekMathTransformation& transformation) {
  VekMathVector x = transformation.GetColumn(1), y = transformation.GetColumn(2),
                z = transformation.GetColumn(3);
  double size = x.Norm();
  auto differs = [&](double value) { return std::abs(value) > 1.0e-5 * size * size; };
  if (size == 0 || differs(x * y) || differs(y * z) || differs(z * x) || differs(y * y - size * size) ||
      differs(z * z - size * size))
    VekThrow(
        new VekGeoObInError("Exact geometry can be moved, turned, mirrored and scaled, but not squeezed."));
  const VekMathVector& t = transformation.GetVector();
  gp_Trsf map;
  map.SetValues(x.GetX(), y.GetX(), z.GetX(), t.GetX(), x.GetY(), y.GetY(), z.GetY(), t.GetY(), x.GetZ(),
                y.GetZ(), z.GetZ(), t.GetZ());
  return map;
}

VekMathTransformation FromKernel(const gp_Trsf& map) {
  auto column = [&](int i) { return VekMathVector(map.Value(1, i), map.Value(2, i), map.Value(3, i)); };
  return {{column(1), column(2), column(3)}, column(4)};
}

// ---- Bodies ----

namespace {

VekGeoCont& ContainerOf(VekGeoFactory* factory) {
  if (!factory) VekZulnull();
  return static_cast<VekGeoCont&>(*factory);
}

// A compound of one thing is that thing.
TopoDS_Shape Unwrapped(const TopoDS_Shape& shape) {
  if (shape.IsNull() || shape.ShapeType() != TopAbs_COMPOUND) return shape;
  TopoDS_Iterator part(shape);
  if (!part.More()) return {};
  TopoDS_Shape first = part.Value();
  part.Next();
  return part.More() ? shape : Unwrapped(first);
}

}  // namespace

TopoDS_Shape ShapeOf(VekBody* body) {
  const TopoDS_Shape* shape = body ? body->InKernel() : nullptr;
  return shape ? *shape : TopoDS_Shape();
}
TopoDS_Shape ShapeOf(VekCell* cell) {
  CellPlace* place = cell ? cell->InKernel() : nullptr;
  return place ? place->shape : TopoDS_Shape();
}

VekBody* CreateBody(VekGeoFactory* factory, const TopoDS_Shape& shape, bool isMarked) {
  TopoDS_Shape inside = Unwrapped(shape);
  // Half a degree: imported faces never meet quite smoothly.
  if (!isMarked && !inside.IsNull()) Run([&] { BRepLib::EncodeRegularity(inside, 0.01); });
  return ContainerOf(factory).Adopt(new geometry::VekCXBody(inside));
}

VekCell* FindCell(VekBody* body, const TopoDS_Shape& part) {
  if (!body || !body->InKernel()) return nullptr;
  return static_cast<geometry::VekCXBody*>(body)->Find(part);
}
VekFace* FindFace(VekBody* body, const TopoDS_Shape& face) {
  VekCell* cell = FindCell(body, face);
  return cell && cell->GetDimension() == 2 ? static_cast<VekFace*>(cell) : nullptr;
}
VekEdge* FindEdge(VekBody* body, const TopoDS_Shape& edge) {
  VekCell* cell = FindCell(body, edge);
  return cell && cell->GetDimension() == 1 ? static_cast<VekEdge*>(cell) : nullptr;
}

void MarkFillet(VekFace* face) {
  CellPlace* place = face ? face->InKernel() : nullptr;
  if (place && place->body) place->body->MarkFillet(place->index);
}

TopoDS_Shape Moved(const TopoDS_Shape& shape, const gp_Trsf& map) {
  if (std::abs(map.ScaleFactor() - 1) < 1.0e-9 && !map.IsNegative()) {
    gp_Trsf rigid = map;
    rigid.SetScaleFactor(1);
    return shape.Moved(rigid);
  }
  return Run([&] { return BRepBuilderAPI_Transform(shape, map, true).Shape(); });
}

TopLoc_Location FindWayTo(const TopoDS_Shape& shape) {
  const TopExp_Explorer vertex(shape, TopAbs_VERTEX);
  if (!vertex.More()) return {};
  const VekMathPoint point = FromKernel(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())));
  const VekMathPoint origin = VekChooseOrigin({point, point});
  if (origin == VekMathPoint()) return {};
  gp_Trsf way;
  way.SetTranslation(ToKernel(origin - VekMathPoint()));
  return way;
}

// ---- Curves and surfaces ----

VekCurve* CreateCurve(VekGeoFactory* factory, const Handle(Geom_Curve) & curve, double first, double last) {
  VekCurve* made = Run([&] { return geometry::NewCurve(curve, first, last); });
  return factory ? ContainerOf(factory).Adopt(made) : made;
}
VekPCurve* CreatePCurve(VekGeoFactory* factory, const Handle(Geom2d_Curve) & curve, double first, double last,
                        VekSurface* support) {
  return ContainerOf(factory).Adopt(Run([&] { return geometry::NewPCurve(curve, first, last, support); }));
}
VekSurface* CreateSurface(VekGeoFactory* factory, const Handle(Geom_Surface) & surface) {
  return ContainerOf(factory).Adopt(Run([&] { return geometry::NewSurface(surface); }));
}

// ---- Errors ----

void ThrowFailure(const char* sentence, const Standard_Failure& failure) {
  std::string text = sentence;
  if (const char* reason = failure.GetMessageString(); reason && *reason)
    text += std::string(" (") + reason + ")";
  VekError::Throw(new VekTopOpInError(text.c_str()), __FILE__, __LINE__);
  std::abort();
}

}  // namespace vek::kernel
