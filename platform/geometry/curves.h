// The curves behind the interfaces. Those on a surface hold plain numbers where they can: drawings have a
// hundred thousand of them.
#pragma once

#include "platform/geometry/kernel.h"

namespace vek::geometry {

// Both parameters in ascending order; on a closed curve the end lies within a turn behind the start.
void PutInOrder(double& start, double& end, double turn);

// The length of a closed curve in the modeler's parameter, else 0.
template <class Curve>
double TurnOf(const kernel::Stretch<Curve>& stretch) {
  // The kernel's period is in its own parameter: a circle of radius 2 has the period 2π there and
  // the turn 4π here.
  return stretch.curve->IsPeriodic() ? stretch.curve->Period() * stretch.scale : 0;
}

// ---- In space ----

template <class Interface>
class CurveInSpace : public Interface {
 public:
  explicit CurveInSpace(kernel::SpaceCurve curve) : curve_(std::move(curve)) {}

  // Lines and general curves answer to VekKindCurve alone.
  bool IsATypeOf(int kind) override { return kind == VekKindCurve || (kind == VekKindCircle && IsCircle()); }
  void GetLimits(VekCrvLimits& limits) override {
    double turn = TurnOf(curve_);
    // Both parameters carry the turn, which lets their receiver recognise a closed curve; 0 stands
    // for an open one.
    limits = {{curve_.first * curve_.scale, turn}, {curve_.last * curve_.scale, turn}};
  }
  void SetLimits(const VekCrvLimits& limits) override;
  void Eval(const VekCrvParam& parameter, VekMathPoint* point, VekMathVector* d1, VekMathVector* d2,
            VekMathVector* d3) override;
  void GetBoundingBox(VekMathBox& box) override;
  // The returned struct is a copy, but its handle refers to the same kernel curve, so whoever
  // receives it must not modify that curve in place.
  kernel::SpaceCurve InKernel() override { return curve_; }
  void Transform(const VekMathTransformation& transformation) override;

 protected:
  // Known at compile time from the interface. Transform uses it to decide whether the scale has to
  // follow the radius.
  static constexpr bool IsCircle() { return std::is_same_v<Interface, VekCircle>; }
  // Its first and last are in the kernel's parameter; multiplied by the scale they give the
  // modeler's. NewCurve sets the scale to the radius for a circle and to 1 otherwise.
  kernel::SpaceCurve curve_;
};

class VekLineZul : public CurveInSpace<VekLine> {
  VEK_COMPONENT(VekLineZul, VekLine)
 public:
  using CurveInSpace::CurveInSpace;
  void GetMathLine(VekMathLine& line) override;
  VekGeometry* Copy() const override { return new VekLineZul(*this); }
  // The cast is unchecked, so `other` has to be of this very class. The same holds for TakeOver in
  // the other classes.
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekLineZul&>(other); }
};

class VekCircleZul : public CurveInSpace<VekCircle> {
  VEK_COMPONENT(VekCircleZul, VekCircle)
 public:
  using CurveInSpace::CurveInSpace;
  void GetMathCircle(VekMathCircle& circle) override;
  VekGeometry* Copy() const override { return new VekCircleZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekCircleZul&>(other); }
};

class VekCurveZul : public CurveInSpace<VekCurve> {
  VEK_COMPONENT(VekCurveZul, VekCurve)
 public:
  using CurveInSpace::CurveInSpace;
  VekGeometry* Copy() const override { return new VekCurveZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekCurveZul&>(other); }
};

// A new object, in no factory yet: a line or a circle where the curve is one.
VekCurve* NewCurve(const Handle(Geom_Curve) & curve, double first, double last);

// ---- On a surface ----

// A similarity of the plane: what a placement does to the parameters of a plane that stays.
class PlaneMap {
 public:
  // Throws when the surface is curved or when the image within the plane is no similarity. A null
  // surface stands for the plane of the model's axes.
  PlaneMap(const VekMathTransformation& transformation, VekSurface* plane);
  // The columns are (a, b) and mirror (-b, a), followed by the shift. With a = 0, b = 1 and no
  // mirror or shift, a quarter turn, (2, 0) goes to (0, 2).
  VekMathPoint2D operator*(const VekMathPoint2D& p) const {
    return {a_ * p.GetX() - mirror_ * b_ * p.GetY() + x_, b_ * p.GetX() + mirror_ * a_ * p.GetY() + y_};
  }
  double GetScale() const { return std::hypot(a_, b_); }
  // The direction in which the first axis ends up. With a mirror it is the turn that follows the
  // mirroring at the first axis, so a direction at angle φ ends at GetAngle() - φ.
  double GetAngle() const { return std::atan2(b_, a_); }
  bool IsMirror() const { return mirror_ < 0; }
  gp_Trsf2d ToKernel() const;

 private:
  double a_, b_, x_, y_;  // image of the first direction, and of the origin
  double mirror_;         // -1 when it turns left into right
};

// What all curves on a surface have in common. `Leaf` gives the curve itself: its evaluation, its box, its
// form in the kernel, and how it follows a PlaneMap.
template <class Interface>
class CurveOnSurface : public Interface {
 public:
  // The limits are stored as given, in the modeler's parameter; only SetLimits puts them in order.
  CurveOnSurface(VekSurface* surface, double start, double end)
      : surface_(surface), start_(start), end_(end) {}
  CurveOnSurface(const CurveOnSurface&) = default;
  // Written out so that the surface changes through SetSurface, which also tells ChangeSupport; a
  // plain member assignment would bypass that. The assignments of the derived classes call this
  // one and then copy their own fields. The Interface base is not assigned.
  CurveOnSurface& operator=(const CurveOnSurface& other) {
    SetSurface(other.surface_);
    start_ = other.start_;
    end_ = other.end_;
    return *this;
  }

  // Ellipses and free curves answer to VekKindCurve alone.
  bool IsATypeOf(int kind) override {
    return kind == VekKindCurve || (kind == VekKindPCircle && std::is_same_v<Interface, VekPCircle>) ||
           (kind == VekKindPLine && std::is_same_v<Interface, VekPLine>);
  }
  void GetLimits(VekCrvLimits& limits) override {
    double turn = GetTurn();
    limits = {{start_, turn}, {end_, turn}};
  }
  void SetLimits(const VekCrvLimits& limits) override;
  void Eval(const VekCrvParam& parameter, VekMathPoint* point, VekMathVector* d1, VekMathVector* d2,
            VekMathVector* d3) override;
  void GetBoundingBox(VekMathBox& box) override;
  VekSurface* GetSurface() override { return surface_; }
  void SetSurface(VekSurface* surface) override;
  kernel::SpaceCurve InKernel() override;
  void Transform(const VekMathTransformation& transformation) override;

 protected:
  VekGeometry* GetSupport() override { return surface_; }
  // In the modeler's parameter; 0 means open. PutInOrder relies on it to choose between adding
  // turns and swapping the ends.
  virtual double GetTurn() const { return 0; }
  // Transform calls this after the map has been accepted and the change announced. An
  // implementation updates its own fields and, where the parameter depends on size, start_ and
  // end_ as well.
  virtual void Follow(const PlaneMap& map) = 0;

  VekSurface_var surface_;
  // In the modeler's parameter, unlike the limits inside CurveInSpace::curve_. OnSurfaceInKernel
  // divides them by the scale it reports.
  double start_, end_;
};

class VekPLineZul : public CurveOnSurface<VekPLine> {
  VEK_COMPONENT(VekPLineZul, VekPLine)
 public:
  // The direction is stored without being normalised, so the caller has to pass one of length 1;
  // otherwise the parameter would no longer be a length.
  VekPLineZul(VekSurface* surface, const VekMathPoint2D& origin, const VekMathVector2D& direction,
              double start, double end)
      : CurveOnSurface(surface, start, end), origin_(origin), direction_(direction) {}
  VekSurParam GetStart() override { return origin_ + direction_ * start_; }
  VekSurParam GetEnd() override { return origin_ + direction_ * end_; }
  void EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1,
                     VekMathVector2D* d2, VekMathVector2D* d3) override;
  void GetSurLimits(VekSurLimits& limits) override;
  kernel::SurfaceCurve OnSurfaceInKernel() override;
  VekGeometry* Copy() const override { return new VekPLineZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekPLineZul&>(other); }

 private:
  void Follow(const PlaneMap& map) override;
  VekMathPoint2D origin_;
  VekMathVector2D direction_;  // of length 1
};

class VekPCircleZul : public CurveOnSurface<VekPCircle> {
  VEK_COMPONENT(VekPCircleZul, VekPCircle)
 public:
  // Angles come in and lengths along the arc are stored: 0 to π at radius 2 becomes 0 to 2π.
  VekPCircleZul(VekSurface* surface, const VekMathPoint2D& center, double radius, double startAngle,
                double endAngle)
      : CurveOnSurface(surface, startAngle * radius, endAngle * radius), center_(center), radius_(radius) {}
  VekSurParam GetCenter() override { return center_; }
  double GetRadius() override { return radius_; }
  // Derived from the stored length, so the angle shifts whenever radius_ changes without start_.
  // The radius must not be 0.
  double GetStartAngle() override { return start_ / radius_; }
  double GetEndAngle() override { return end_ / radius_; }
  void EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1,
                     VekMathVector2D* d2, VekMathVector2D* d3) override;
  void GetSurLimits(VekSurLimits& limits) override;
  kernel::SurfaceCurve OnSurfaceInKernel() override;
  VekGeometry* Copy() const override { return new VekPCircleZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekPCircleZul&>(other); }

 private:
  // The circumference, since the parameter is the length along the arc.
  double GetTurn() const override { return 2 * VekPI * radius_; }
  void Follow(const PlaneMap& map) override;
  VekMathPoint2D center_;
  double radius_;
};

// Its parameter is the angle of its own parametrisation times the major radius.
class VekPEllipseZul : public CurveOnSurface<VekPEllipse> {
  VEK_COMPONENT(VekPEllipseZul, VekPEllipse)
 public:
  // `start` and `end` are angles of the ellipse's parametrisation, counted from the major axis
  // rather than from the first direction of the surface. With major radius 4, π/2 is stored as 2π.
  VekPEllipseZul(VekSurface* surface, const VekMathPoint2D& center, double major, double minor,
                 double axisAngle, double start, double end)
      : CurveOnSurface(surface, start * major, end * major),
        center_(center),
        major_(major),
        minor_(minor),
        axisAngle_(axisAngle) {}
  VekSurParam GetCenter() override { return center_; }
  double GetMajorRadius() override { return major_; }
  double GetMinorRadius() override { return minor_; }
  double GetMajorAxisAngle() override { return axisAngle_; }
  void EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1,
                     VekMathVector2D* d2, VekMathVector2D* d3) override;
  void GetSurLimits(VekSurLimits& limits) override;
  kernel::SurfaceCurve OnSurfaceInKernel() override;
  VekGeometry* Copy() const override { return new VekPEllipseZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekPEllipseZul&>(other); }

 private:
  // One period of the angle times the major radius. This is not the circumference unless both
  // radii are equal.
  double GetTurn() const override { return 2 * VekPI * major_; }
  void Follow(const PlaneMap& map) override;
  VekMathPoint2D center_;
  double major_, minor_, axisAngle_;
};

// Any other curve: the kernel holds it. Its parameter is the kernel's.
template <class Interface>
class FreeCurve : public CurveOnSurface<Interface> {
 public:
  // The handle is shared with the caller, not cloned.
  FreeCurve(VekSurface* surface, const Handle(Geom2d_Curve) & curve, double start, double end)
      : CurveOnSurface<Interface>(surface, start, end), curve_(curve) {}
  void EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1,
                     VekMathVector2D* d2, VekMathVector2D* d3) override;
  void GetSurLimits(VekSurLimits& limits) override;
  kernel::SurfaceCurve OnSurfaceInKernel() override { return {{curve_, this->start_, this->end_, 1}}; }

 private:
  // Needs no scale, because the modeler's parameter is the kernel's here.
  double GetTurn() const override { return curve_->IsPeriodic() ? curve_->Period() : 0; }
  void Follow(const PlaneMap& map) override {
    // Transformed returns a new curve. Copies of this object share the old handle and would move
    // along if it were changed in place.
    curve_ = Handle(Geom2d_Curve)::DownCast(curve_->Transformed(map.ToKernel()));
  }
  Handle(Geom2d_Curve) curve_;
};

// Copy and TakeOver have to name the concrete class, so they cannot sit in FreeCurve; the macro
// writes them once for the four classes that differ only in their interface.
#define VEK_FREE_CURVE(Class, Interface)               \
  class Class : public FreeCurve<Interface> {          \
    VEK_COMPONENT(Class, Interface)                    \
   public:                                             \
    using FreeCurve::FreeCurve;                        \
    VekGeometry* Copy() const override {               \
      return new Class(*this);                         \
    }                                                  \
    void TakeOver(const VekGeometry& other) override { \
      *this = static_cast<const Class&>(other);        \
    }                                                  \
  }
VEK_FREE_CURVE(VekPSplineZul, VekPSpline);
VEK_FREE_CURVE(VekPNurbsZul, VekPNurbs);
VEK_FREE_CURVE(VekPHyperbolaZul, VekPHyperbola);
VEK_FREE_CURVE(VekPParabolaZul, VekPParabola);
#undef VEK_FREE_CURVE

// A new object, in no factory yet, of the most special kind.
VekPCurve* NewPCurve(const Handle(Geom2d_Curve) & curve, double first, double last, VekSurface* surface);

}  // namespace vek::geometry
