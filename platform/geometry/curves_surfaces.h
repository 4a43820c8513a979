// Curves, surfaces and points, and the parameters on them.
//
// The parameter of a line and of a circle is its arc length. The surface parameters of a curve on a view's
// plane are the view's 2D coordinates.
#pragma once

#include <algorithm>
#include <compare>
#include <type_traits>

#include "platform/geometry/objects.h"

// What the services that know the kernel find in kernel.h.
namespace vek::kernel {
struct SpaceCurve;
struct SurfaceCurve;
struct Surface;
}  // namespace vek::kernel

// ---- Parameters ----

// On a curve. Parameters are equal within the length tolerance, those that a closed curve gave also when they
// lie a whole turn apart.
class VekCrvParam {
  template <class T>
  using Number = std::enable_if_t<std::is_arithmetic_v<T>, int>;

 public:
  VekCrvParam(double value = 0, double closedLength = 0) : value_(value), closedLength_(closedLength) {}
  operator double() const { return value_; }
  // Of the closed curve that it was read from, else 0.
  double GetClosedLength() const { return closedLength_; }

  friend bool operator==(const VekCrvParam& a, const VekCrvParam& b) {
    double turn = std::max(a.closedLength_, b.closedLength_);
    double distance = std::abs(a.value_ - b.value_);
    if (turn > 0) distance = std::abs(std::remainder(distance, turn));
    return distance <= VekGetDefaultTolerance().GetLength();
  }
  friend std::partial_ordering operator<=>(const VekCrvParam& a, const VekCrvParam& b) {
    return a.value_ <=> b.value_;
  }
  template <class T, Number<T> = 0>
  friend bool operator==(const VekCrvParam& a, T b) {
    return a == VekCrvParam(double(b));
  }
  template <class T, Number<T> = 0>
  friend std::partial_ordering operator<=>(const VekCrvParam& a, T b) {
    return a.value_ <=> double(b);
  }

 private:
  double value_, closedLength_;
};

class VekCrvLimits {
 public:
  VekCrvLimits() = default;
  VekCrvLimits(const VekCrvParam& start, const VekCrvParam& end, int = 1) : start_(start), end_(end) {}
  const VekCrvParam& GetStart() const { return start_; }
  const VekCrvParam& GetEnd() const { return end_; }
  // 0 the start, 1 the end.
  VekCrvParam GetParam(double ratio) const {
    return {start_ + (end_ - start_) * ratio, start_.GetClosedLength()};
  }
  // The stretch that holds both. On a closed curve they may meet across its start: [0, a] and [b, L] give [b,
  // L + a].
  void Unite(const VekCrvLimits& other);

 private:
  VekCrvParam start_, end_;
};

// On a surface; also a 2D point of a view.
class VekSurParam : public VekMathPoint2D {
 public:
  VekSurParam(double u = 0, double v = 0) : VekMathPoint2D(u, v) {}
  VekSurParam(const VekMathPoint2D& point) : VekMathPoint2D(point) {}
  double GetU() const { return GetX(); }
  double GetV() const { return GetY(); }
};

class VekSurLimits {
 public:
  VekSurLimits() = default;
  VekSurLimits(const VekSurParam& low, const VekSurParam& high) : low_(low), high_(high), unset_(false) {}
  const VekSurParam& GetLow() const { return low_; }
  const VekSurParam& GetHigh() const { return high_; }
  bool IsUnset() const { return unset_; }
  // The point at these fractions of both directions.
  VekSurParam GetParam(double a, double b) const {
    return {low_.GetU() + (high_.GetU() - low_.GetU()) * a, low_.GetV() + (high_.GetV() - low_.GetV()) * b};
  }

 private:
  VekSurParam low_, high_;
  bool unset_ = true;
};

// ---- Curves ----

class VekCurve : public VekGeometry {
  VEK_DECLARE_INTERFACE(VekCurve, VekGeometry)
  virtual void GetLimits(VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  void SetLimits(const VekCrvParam& start, const VekCrvParam& end, int = 1) {
    SetLimits(VekCrvLimits(start, end));
  }
  VekCrvParam GetStartParam() { return Limits().GetStart(); }
  VekCrvParam GetEndParam() { return Limits().GetEnd(); }

  // Each output may be null.
  virtual void Eval(const VekCrvParam& parameter, VekMathPoint* point, VekMathVector* d1 = nullptr,
                    VekMathVector* d2 = nullptr, VekMathVector* d3 = nullptr) = 0;
  VekMathPoint EvalPoint(const VekCrvParam& parameter) {
    VekMathPoint point;
    Eval(parameter, &point);
    return point;
  }
  virtual void GetBoundingBox(VekMathBox& box) = 0;
  // The curve behind a trimmed one, else this one.
  virtual VekCurve* GetBasicCurve() { return this; }
  virtual vek::kernel::SpaceCurve InKernel() = 0;

 private:
  VekCrvLimits Limits() {
    VekCrvLimits limits;
    GetLimits(limits);
    return limits;
  }
};

class VekLine : public VekCurve {
  VEK_DECLARE_INTERFACE(VekLine, VekCurve)
  virtual void GetMathLine(VekMathLine& line) = 0;
};

class VekCircle : public VekCurve {
  VEK_DECLARE_INTERFACE(VekCircle, VekCurve)
  virtual void GetMathCircle(VekMathCircle& circle) = 0;
};

// ---- Surfaces and points ----

class VekSurface : public VekGeometry {
  VEK_DECLARE_INTERFACE(VekSurface, VekGeometry)
  virtual void GetLimits(VekSurLimits& limits) = 0;
  virtual VekMathPoint EvalPoint(const VekSurParam& parameter) = 0;
  virtual VekMathVector EvalNormal(const VekSurParam& parameter) = 0;  // of length 1
  // False, with the parameter unchanged, when the point does not lie on the surface.
  virtual bool GetParam(const VekMathPoint& point, VekSurParam& parameter) = 0;
  virtual bool IsPlane() { return false; }
  // The surface behind an offset or trimmed one, or null.
  virtual VekSurface* GetReferenceSurface() { return nullptr; }
  // The plane, cylinder … behind it, else itself.
  virtual VekSurface* GetBasicSurface() { return this; }
  virtual vek::kernel::Surface InKernel() = 0;
};

class VekPlane : public VekSurface {
  VEK_DECLARE_INTERFACE(VekPlane, VekSurface)
  // With directions at right angles.
  virtual void GetMathPlane(VekMathPlane& plane) = 0;
};

class VekCylinder : public VekSurface {
  VEK_DECLARE_INTERFACE(VekCylinder, VekSurface)
  virtual double GetRadius() = 0;
  virtual VekMathDirection GetAxisDirection() = 0;
  virtual VekMathAxis GetAxis() = 0;  // the third direction runs along the cylinder
};

class VekSphere : public VekSurface {
  VEK_DECLARE_INTERFACE(VekSphere, VekSurface)
};

// Answered by the surface of a face that rounds an edge, also by a cylinder. Its supports are the surfaces
// that it joins.
class VekFilletSurface : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekFilletSurface)
  virtual int GetNbSupports() = 0;
  virtual VekGeometry* GetSupport(int position) = 0;  // from 0; null past the end
  // Of a support that is a curve; false when there is none.
  virtual bool GetDefinition(int& kind, VekPCurve*& curve) = 0;
};
VEK_HANDLES(VekFilletSurface);

// Of a fillet that is no cylinder and no sphere.
class VekGenericFillet : public VekSurface {
  VEK_DECLARE_INTERFACE(VekGenericFillet, VekSurface)
};
VEK_HANDLES(VekGenericFillet);
VEK_HANDLES(VekCylinder);
VEK_HANDLES(VekSphere);

class VekPoint : public VekGeometry {
  VEK_DECLARE_INTERFACE(VekPoint, VekGeometry)
  virtual void GetMathPoint(VekMathPoint& point) = 0;
};
VEK_HANDLES(VekPoint);

class VekPointOnSurface : public VekPoint {
  VEK_DECLARE_INTERFACE(VekPointOnSurface, VekPoint)
  virtual VekSurface* GetSurface() = 0;
  virtual void GetSurParam(double& u, double& v) = 0;
};

// ---- Curves on a surface ----

class VekPCurve : public VekCurve {
  VEK_DECLARE_INTERFACE(VekPCurve, VekCurve)
  virtual VekSurface* GetSurface() = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
  // Each output may be null.
  virtual void EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1 = nullptr,
                             VekMathVector2D* d2 = nullptr, VekMathVector2D* d3 = nullptr) = 0;
  // The box of the limited curve in surface parameters.
  virtual void GetSurLimits(VekSurLimits& limits) = 0;
  virtual vek::kernel::SurfaceCurve OnSurfaceInKernel() = 0;
  void Lock() {}
  void Unlock() {}
};

class VekPLine : public VekPCurve {
  VEK_DECLARE_INTERFACE(VekPLine, VekPCurve)
  virtual VekSurParam GetStart() = 0;
  virtual VekSurParam GetEnd() = 0;
};

class VekPCircle : public VekPCurve {
  VEK_DECLARE_INTERFACE(VekPCircle, VekPCurve)
  virtual VekSurParam GetCenter() = 0;
  virtual double GetRadius() = 0;
  // Counter-clockwise from the start to the end, which is the greater one.
  virtual double GetStartAngle() = 0;
  virtual double GetEndAngle() = 0;
};

class VekPEllipse : public VekPCurve {
  VEK_DECLARE_INTERFACE(VekPEllipse, VekPCurve)
  virtual VekSurParam GetCenter() = 0;
  virtual double GetMajorRadius() = 0;
  virtual double GetMinorRadius() = 0;
  virtual double GetMajorAxisAngle() = 0;
};

// Passes through points.
class VekPSpline : public VekPCurve {
  VEK_DECLARE_INTERFACE(VekPSpline, VekPCurve)
};
// Any other free-form curve.
class VekPNurbs : public VekPCurve {
  VEK_DECLARE_INTERFACE(VekPNurbs, VekPCurve)
};
class VekPHyperbola : public VekPCurve {
  VEK_DECLARE_INTERFACE(VekPHyperbola, VekPCurve)
};
class VekPParabola : public VekPCurve {
  VEK_DECLARE_INTERFACE(VekPParabola, VekPCurve)
};
VEK_HANDLES(VekPNurbs);
VEK_HANDLES(VekPHyperbola);
VEK_HANDLES(VekPParabola);

// Axis of a surface of revolution (cylinder, cone, torus …), as new objects that the caller deletes. Fails,
// with both null, when there is none.
HRESULT GetAxisForProjection(VekGeometry* surface, VekMathPoint*& point, VekMathVector*& direction);
