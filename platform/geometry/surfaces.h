// The surfaces and points behind the interfaces; those of fillets stand with the cells.
#pragma once

#include <optional>

#include "platform/geometry/kernel.h"

namespace vek::geometry {

// Keeps the plane by value, so points and normals are worked out here without asking the kernel.
// The limits are only stored beside it: EvalPoint takes parameters outside them as well.
class VekPlaneZul : public VekPlane {
  VEK_COMPONENT(VekPlaneZul, VekPlane)
 public:
  explicit VekPlaneZul(const VekMathPlane& plane);
  bool IsATypeOf(int kind) override { return kind == VekKindSurface || kind == VekKindPlane; }
  void GetLimits(VekSurLimits& limits) override { limits = limits_; }
  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }
  VekMathPoint EvalPoint(const VekSurParam& p) override { return plane_.Eval(p.GetU(), p.GetV()); }
  // A plane looks the same way everywhere, so the parameter is not read.
  VekMathVector EvalNormal(const VekSurParam&) override { return plane_.GetNormal(); }
  bool GetParam(const VekMathPoint& point, VekSurParam& parameter) override;
  bool IsPlane() override { return true; }
  kernel::Surface InKernel() override;
  void GetMathPlane(VekMathPlane& plane) override { plane = plane_; }
  VekGeometry* Copy() const override { return new VekPlaneZul(*this); }
  // The cast is unchecked: other must be a VekPlaneZul, or this reads memory of the wrong type.
  // Copy gives an object that fits.
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekPlaneZul&>(other); }
  void Transform(const VekMathTransformation& transformation) override;

 private:
  VekMathPlane plane_;
  VekSurLimits limits_;
};

// Any surface that the kernel holds.
template <class Interface>
class SurfaceOfKernel : public Interface {
 public:
  explicit SurfaceOfKernel(const Handle(Geom_Surface) & surface);
  bool IsATypeOf(int kind) override;
  void GetLimits(VekSurLimits& limits) override { limits = limits_; }
  // Only the stored limits change; the kernel surface is not cut to them.
  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }
  VekMathPoint EvalPoint(const VekSurParam& parameter) override;
  VekMathVector EvalNormal(const VekSurParam& parameter) override;
  bool GetParam(const VekMathPoint& point, VekSurParam& parameter) override;
  VekSurface* GetReferenceSurface() override;
  kernel::Surface InKernel() override { return {surface_}; }
  void Transform(const VekMathTransformation& transformation) override;

 protected:
  // The handle counts references and does not own a surface of its own. Objects made by Copy
  // therefore share one Geom_Surface, and a change made to it in place would show in all of them.
  Handle(Geom_Surface) surface_;
  VekSurLimits limits_;
  VekSurface_var reference_;  // behind an offset or trimmed surface, once asked for
};

class VekCylinderZul : public SurfaceOfKernel<VekCylinder> {
  VEK_COMPONENT(VekCylinderZul, VekCylinder)
 public:
  using SurfaceOfKernel::SurfaceOfKernel;
  double GetRadius() override;
  // Taken from GetAxis, so that the direction and the axis system can't disagree: the third
  // direction is the one that the cylinder runs along.
  VekMathDirection GetAxisDirection() override { return GetAxis().GetThirdDirection(); }
  VekMathAxis GetAxis() override;
  VekGeometry* Copy() const override { return new VekCylinderZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekCylinderZul&>(other); }
};

// Makes a class for a surface that needs nothing beyond SurfaceOfKernel. Copy and TakeOver have to
// be written out for each class, because the template does not know the final type that it must
// create or cast to.
#define VEK_SURFACE(Class, Interface)                  \
  class Class : public SurfaceOfKernel<Interface> {    \
    VEK_COMPONENT(Class, Interface)                    \
   public:                                             \
    using SurfaceOfKernel::SurfaceOfKernel;            \
    VekGeometry* Copy() const override {               \
      return new Class(*this);                         \
    }                                                  \
    void TakeOver(const VekGeometry& other) override { \
      *this = static_cast<const Class&>(other);        \
    }                                                  \
  }
VEK_SURFACE(VekSphereZul, VekSphere);
#undef VEK_SURFACE

// The general case, for surfaces without a class of their own. It keeps a cylinder found from the
// surface, so whatever changes the surface has to deal with cylinder_ too; the base class knows
// nothing of it.
class VekSurfaceZul : public SurfaceOfKernel<VekSurface> {
  VEK_COMPONENT(VekSurfaceZul, VekSurface)
 public:
  using SurfaceOfKernel::SurfaceOfKernel;
  // Some files keep their cylinders as free-form surfaces.
  VekSurface* GetBasicSurface() override;
  VekGeometry* Copy() const override { return new VekSurfaceZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekSurfaceZul&>(other); }
  void Transform(const VekMathTransformation& transformation) override;

 private:
  // An empty optional and a held null differ: the first means that nobody has looked yet, the
  // second that the search found nothing and need not run again.
  std::optional<VekSurface_var> cylinder_;  // once asked for; null when it is none
};

// A new object, in no factory yet, of the most special kind, over these limits.
VekSurface* NewSurface(const Handle(Geom_Surface) & surface, const VekSurLimits& limits = {});

class VekPointZul : public VekPoint {
  VEK_COMPONENT(VekPointZul, VekPoint)
 public:
  explicit VekPointZul(const VekMathPoint& point) : point_(point) {}
  bool IsATypeOf(int kind) override { return kind == VekKindPoint; }
  void GetMathPoint(VekMathPoint& point) override { point = point_; }
  VekGeometry* Copy() const override { return new VekPointZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekPointZul&>(other); }
  void Transform(const VekMathTransformation& transformation) override;

 private:
  VekMathPoint point_;
};

// Stores a surface and a parameter instead of a position. The place is evaluated at each call of
// GetMathPoint, so the point follows when its surface changes.
class VekPointOnSurfaceZul : public VekPointOnSurface {
  VEK_COMPONENT(VekPointOnSurfaceZul, VekPointOnSurface)
 public:
  // The surface must not be null by the time GetMathPoint is called, which uses it without a test.
  VekPointOnSurfaceZul(VekSurface* surface, const VekSurParam& parameter)
      : surface_(surface), parameter_(parameter) {}
  bool IsATypeOf(int kind) override { return kind == VekKindPoint; }
  void GetMathPoint(VekMathPoint& point) override { point = surface_->EvalPoint(parameter_); }
  VekSurface* GetSurface() override { return surface_; }
  // The parameter stays as it is, so the point lands at the same u and v on the new surface, which
  // may be elsewhere in space.
  void SetSurface(VekSurface* surface) { surface_ = surface; }
  void GetSurParam(double& u, double& v) override { parameter_.GetCoord(u, v); }
  VekGeometry* Copy() const override { return new VekPointOnSurfaceZul(*this); }
  void TakeOver(const VekGeometry& other) override {
    *this = static_cast<const VekPointOnSurfaceZul&>(other);
  }
  void Transform(const VekMathTransformation& transformation) override;

 private:
  VekGeometry* GetSupport() override { return surface_; }
  VekSurface_var surface_;
  VekSurParam parameter_;
};

}  // namespace vek::geometry
