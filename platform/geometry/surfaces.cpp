#include "platform/geometry/surfaces.h"

#include <GeomLib.hxx>
#include <Geom_BoundedSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <algorithm>
#include <cmath>

#include "platform/geometry/curves.h"
#include "platform/math/fitted_circle.h"

namespace vek::geometry {

using kernel::FromKernel;
using kernel::ToKernel;

VEK_EXTENSION(VekPlaneZul, VekStandalone)
VEK_EXTENSION(VekCylinderZul, VekStandalone)
VEK_EXTENSION(VekSphereZul, VekStandalone)
VEK_EXTENSION(VekSurfaceZul, VekStandalone)
VEK_EXTENSION(VekPointZul, VekStandalone)
VEK_EXTENSION(VekPointOnSurfaceZul, VekStandalone)

// ---- Planes ----

VekPlaneZul::VekPlaneZul(const VekMathPlane& plane)
    : plane_(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetNormal() ^ plane.GetFirstDirection()),
      limits_({-VekGeoInfinite, -VekGeoInfinite}, {VekGeoInfinite, VekGeoInfinite}) {}

bool VekPlaneZul::GetParam(const VekMathPoint& point, VekSurParam& parameter) {
  if (plane_.DistanceTo(point) > VekGetDefaultTolerance().GetLength()) return false;
  double u = 0, v = 0;
  plane_.Project(point, u, v);
  parameter = {u, v};
  return true;
}

kernel::Surface VekPlaneZul::InKernel() {
  return {new Geom_Plane(ToKernel(plane_))};
}

void VekPlaneZul::Transform(const VekMathTransformation& transformation) {
  AboutToChange();
  plane_.Transform(transformation);
}

// ---- Other surfaces ----

template <class Interface>
SurfaceOfKernel<Interface>::SurfaceOfKernel(const Handle(Geom_Surface) & surface) : surface_(surface) {
  double umin, umax, vmin, vmax;
  surface->Bounds(umin, umax, vmin, vmax);
  auto bounded = [](double value) { return std::clamp(value, -VekGeoInfinite, VekGeoInfinite); };
  limits_ = {{bounded(umin), bounded(vmin)}, {bounded(umax), bounded(vmax)}};
}

template <class Interface>
bool SurfaceOfKernel<Interface>::IsATypeOf(int kind) {
  struct {
    int kind;
    Handle(Standard_Type) type;
  } static const kinds[] = {{VekKindCylinder, STANDARD_TYPE(Geom_CylindricalSurface)},
                            {VekKindCone, STANDARD_TYPE(Geom_ConicalSurface)},
                            {VekKindTorus, STANDARD_TYPE(Geom_ToroidalSurface)},
                            {VekKindRevolution, STANDARD_TYPE(Geom_SurfaceOfRevolution)},
                            {VekKindOffset, STANDARD_TYPE(Geom_OffsetSurface)},
                            {VekKindTrimmed, STANDARD_TYPE(Geom_RectangularTrimmedSurface)}};
  if (kind == VekKindSurface) return true;
  if (kind == VekKindFillet) return std::is_same_v<Interface, VekGenericFillet>;
  for (const auto& known : kinds)
    if (known.kind == kind) return surface_->IsKind(known.type);
  return false;
}

template <class Interface>
VekMathPoint SurfaceOfKernel<Interface>::EvalPoint(const VekSurParam& parameter) {
  return kernel::Run([&] { return FromKernel(surface_->Value(parameter.GetU(), parameter.GetV())); });
}

template <class Interface>
VekMathVector SurfaceOfKernel<Interface>::EvalNormal(const VekSurParam& parameter) {
  return kernel::Run([&]() -> VekMathVector {
    gp_Pnt point;
    gp_Vec u, v;
    surface_->D1(parameter.GetU(), parameter.GetV(), point, u, v);
    gp_Vec normal = u ^ v;
    if (normal.SquareMagnitude() > 1.0e-14 * u.SquareMagnitude() * v.SquareMagnitude())
      return FromKernel(normal.Normalized());
    gp_Dir estimated;  // at the tip of a cone or the pole of a sphere
    GeomLib::NormEstim(surface_, ToKernel(parameter), 1.0e-6, estimated);
    return FromKernel(estimated);
  });
}

template <class Interface>
bool SurfaceOfKernel<Interface>::GetParam(const VekMathPoint& point, VekSurParam& parameter) {
  return kernel::Run([&] {
    Handle(ShapeAnalysis_Surface) analysis = new ShapeAnalysis_Surface(surface_);
    gp_Pnt2d found = analysis->ValueOfUV(ToKernel(point), Precision::Confusion());
    if (analysis->Value(found).Distance(ToKernel(point)) > VekGetDefaultTolerance().GetLength()) return false;
    parameter = FromKernel(found);
    return true;
  });
}

template <class Interface>
VekSurface* SurfaceOfKernel<Interface>::GetReferenceSurface() {
  if (reference_) return reference_;
  if (auto offset = Handle(Geom_OffsetSurface)::DownCast(surface_))
    reference_ = NewSurface(offset->BasisSurface());
  else if (auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface_))
    reference_ = NewSurface(trimmed->BasisSurface());
  return reference_;
}

template <class Interface>
void SurfaceOfKernel<Interface>::Transform(const VekMathTransformation& transformation) {
  this->AboutToChange();
  surface_ = Handle(Geom_Surface)::DownCast(surface_->Transformed(ToKernel(transformation)));
  reference_ = nullptr;
}

template class SurfaceOfKernel<VekCylinder>;
template class SurfaceOfKernel<VekSphere>;
template class SurfaceOfKernel<VekGenericFillet>;
template class SurfaceOfKernel<VekSurface>;

double VekCylinderZul::GetRadius() {
  return Handle(Geom_CylindricalSurface)::DownCast(surface_)->Radius();
}

VekMathAxis VekCylinderZul::GetAxis() {
  gp_Ax3 position = Handle(Geom_CylindricalSurface)::DownCast(surface_)->Position();
  VekMathAxis axis;
  axis.Set(FromKernel(position.Location()), FromKernel(position.XDirection()),
           FromKernel(position.YDirection()), FromKernel(position.Direction()));
  return axis;
}

// ---- Free-form surfaces ----

// Null when it is no cylinder. All normals of one stand on its axis, and meet there.
static Handle(Geom_CylindricalSurface) RecogniseCylinder(const Handle(Geom_Surface) & surface) {
  constexpr int kSteps = 8;
  constexpr double kFlat = 1e-3, kOffAxis = 1e-4;  // sines of angles
  if (!surface->IsKind(STANDARD_TYPE(Geom_BoundedSurface))) return nullptr;
  // One that is limited around its axis only has no ends to look at.
  if (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface))
    if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(trimmed->BasisSurface()))
      return cylinder;
  double u0 = 0, u1 = 0, v0 = 0, v1 = 0;
  surface->Bounds(u0, u1, v0, v1);
  std::vector<gp_Pnt> points;
  std::vector<gp_Vec> normals;
  gp_Vec axis;
  for (int i = 0; i <= kSteps; ++i)
    for (int k = 0; k <= kSteps; ++k) {
      gp_Vec alongU, alongV;
      surface->D1(u0 + (u1 - u0) * i / kSteps, v0 + (v1 - v0) * k / kSteps, points.emplace_back(), alongU,
                  alongV);
      const gp_Vec normal = alongU ^ alongV;
      if (normal.Magnitude() <= gp::Resolution()) return nullptr;
      normals.push_back(normal.Normalized());
      const gp_Vec across = normals.front() ^ normals.back();
      if (across.Magnitude() > axis.Magnitude()) axis = across;
    }
  if (axis.Magnitude() < kFlat) return nullptr;
  const gp_Dir along(axis);
  for (const gp_Vec& normal : normals)
    if (std::abs(normal * gp_Vec(along)) > kOffAxis) return nullptr;

  const gp_Ax3 across(points.front(), along);
  const gp_Vec right(across.XDirection()), up(across.YDirection());
  std::vector<VekMathPoint2D> seenAlong;
  double width = 0;
  for (const gp_Pnt& point : points) {
    const gp_Vec way(points.front(), point);
    seenAlong.emplace_back(way * right, way * up);
    width = std::max(width, seenAlong.back().DistanceTo({}));
  }
  const VekFittedCircle circle(seenAlong);
  constexpr double kRough = 5e-4;  // of how far it bulges: some systems write cylinders no rounder
  const double bulge = width * width / (4 * circle.radius);  // the radius, of half a cylinder
  const double near = std::max(VekGetDefaultTolerance().GetLength(), kRough * bulge);
  for (const VekMathPoint2D& point : seenAlong)
    if (!(std::abs(point.DistanceTo(circle.center) - circle.radius) <= near)) return nullptr;
  const gp_Vec toCenter = right * circle.center.GetX() + up * circle.center.GetY();
  return new Geom_CylindricalSurface(gp_Ax3(points.front().Translated(toCenter), along), circle.radius);
}

VekSurface* VekSurfaceZul::GetBasicSurface() {
  if (!cylinder_) {
    const Handle(Geom_CylindricalSurface) found = kernel::Run([&] { return RecogniseCylinder(surface_); });
    cylinder_ = found.IsNull() ? VekSurface_var() : VekSurface_var(NewSurface(found));
  }
  return *cylinder_ ? cylinder_->Get() : this;
}

void VekSurfaceZul::Transform(const VekMathTransformation& transformation) {
  SurfaceOfKernel::Transform(transformation);
  cylinder_.reset();
}

VekSurface* NewSurface(const Handle(Geom_Surface) & surface, const VekSurLimits& limits) {
  auto limited = [&](auto* made) -> VekSurface* {
    if (!limits.IsUnset()) made->SetLimits(limits);
    return made;
  };
  if (auto plane = Handle(Geom_Plane)::DownCast(surface)) {
    gp_Ax3 position = plane->Position();
    return limited(new VekPlaneZul(FromKernel(position)));
  }
  if (surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface))) return limited(new VekCylinderZul(surface));
  if (surface->IsKind(STANDARD_TYPE(Geom_SphericalSurface))) return limited(new VekSphereZul(surface));
  return limited(new VekSurfaceZul(surface));
}

// ---- Points ----

void VekPointZul::Transform(const VekMathTransformation& transformation) {
  AboutToChange();
  point_ = transformation * point_;
}

void VekPointOnSurfaceZul::Transform(const VekMathTransformation& transformation) {
  AboutToChange();
  parameter_ = PlaneMap(transformation, surface_) * parameter_;
}

}  // namespace vek::geometry

// ---- Axis ----

HRESULT GetAxisForProjection(VekGeometry* geometry, VekMathPoint*& point, VekMathVector*& direction) {
  point = nullptr;
  direction = nullptr;
  VekSurface_var surface = geometry;
  if (!surface) return E_INVALIDARG;
  Handle(Geom_Surface) behind = vek::kernel::SurfaceOf(surface);
  if (auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(behind))
    behind = trimmed->BasisSurface();
  gp_Ax1 axis;
  if (auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(behind))
    axis = turned->Axis();
  else if (auto elementary = Handle(Geom_ElementarySurface)::DownCast(behind);
           !elementary.IsNull() && !elementary->IsKind(STANDARD_TYPE(Geom_Plane)) &&
           !elementary->IsKind(STANDARD_TYPE(Geom_SphericalSurface)))
    axis = elementary->Axis();
  else
    return E_FAIL;
  point = new VekMathPoint(vek::kernel::FromKernel(axis.Location()));
  direction = new VekMathVector(vek::kernel::FromKernel(axis.Direction()));
  return S_OK;
}
