/*
 * Gives lines, circles, ellipses and free curves one modeler interface over the Open CASCADE
 * kernel, both in space and in the parameters of a surface. NewCurve and NewPCurve pick the class
 * for a kernel curve. From then on, limits and evaluation use the modeler's parameter, which is
 * the kernel's times a scale: the radius for a circle, the major radius for an ellipse, 1 for the
 * rest. Curves on a surface evaluate in two dimensions and are lifted through the plane, or
 * through a kernel adaptor when the surface is curved. Their Transform builds a PlaneMap first and
 * hands it to the Follow of the class.
 */
#include "platform/geometry/curves.h"

#include <Adaptor3d_CurveOnSurface.hxx>
#include <BndLib_Add2dCurve.hxx>
#include <Bnd_Box.hxx>
#include <Bnd_Box2d.hxx>
#include <Geom2dAdaptor_Curve.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Ellipse.hxx>
#include <Geom2d_Hyperbola.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_Parabola.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomAPI.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <GeomLib.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <gp_Trsf2d.hxx>

#include "platform/geometry/extent.h"
#include "platform/geometry/factory.h"

namespace vek::geometry {

using kernel::FromKernel;
using kernel::ToKernel;

// Each concrete class that curves.h declares with VEK_COMPONENT has its counterpart in this list,
// so a new curve class needs a line in both places.
VEK_EXTENSION(VekLineZul, VekStandalone)
VEK_EXTENSION(VekCircleZul, VekStandalone)
VEK_EXTENSION(VekCurveZul, VekStandalone)
VEK_EXTENSION(VekPLineZul, VekStandalone)
VEK_EXTENSION(VekPCircleZul, VekStandalone)
VEK_EXTENSION(VekPEllipseZul, VekStandalone)
VEK_EXTENSION(VekPSplineZul, VekStandalone)
VEK_EXTENSION(VekPNurbsZul, VekStandalone)
VEK_EXTENSION(VekPHyperbolaZul, VekStandalone)
VEK_EXTENSION(VekPParabolaZul, VekStandalone)

namespace {

constexpr double kFullTurn = 2 * VekPI;

// An angle in its first turn.
double FirstTurn(double angle) {
  // fmod keeps the sign of its first argument, so a negative angle still needs one turn added:
  // -π/2 becomes 3π/2.
  angle = std::fmod(angle, kFullTurn);
  return angle < 0 ? angle + kFullTurn : angle;
}

// Of center + x cos(a) + y sin(a) between two angles.
VekSurLimits BoxOfArc(const VekMathPoint2D& center, const VekMathVector2D& x, const VekMathVector2D& y,
                      double from, double to) {
  VekMathBox2D box;
  // The vectors x and y need not have the same length, so one function serves circles and
  // ellipses.
  auto add = [&](double angle) { box.AddPoint(center + x * std::cos(angle) + y * std::sin(angle)); };
  add(from);
  add(to);
  // A coordinate is extreme where its slope y cos(a) - x sin(a) vanishes, which is at atan2(y, x)
  // and again every half turn. The ceil moves to the first such angle at or after `from`. For a
  // circle from π/4 to 3π/2 the horizontal extreme 0 gives ceil(0.25) = 1, so π is added and 2π
  // lies beyond the end. The vertical one gives π/2.
  for (double extreme : {std::atan2(y.GetX(), x.GetX()), std::atan2(y.GetY(), x.GetY())})
    for (double angle = extreme + std::ceil((from - extreme) / VekPI) * VekPI; angle < to; angle += VekPI)
      add(angle);
  return {box.GetLow(), box.GetHigh()};
}

template <class Curve>
VekMathBox BoxOf(const kernel::Stretch<Curve>& stretch) {
  const Bnd_Box box = kernel::Run(
      [&] { return MeasureClosely(GeomAdaptor_Curve(stretch.curve, stretch.first, stretch.last)); });
  // A void box has no corners and an open one reaches to infinity, so both come back as a default
  // box.
  if (box.IsVoid() || box.IsOpen()) return {};
  return {FromKernel(box.CornerMin()), FromKernel(box.CornerMax())};
}

// Up to the highest one that is wanted.
int CountDerivatives(const void* first, const void* second, const void* third) {
  // The highest one decides, even when lower ones are null: with only the third wanted the result
  // is 3, because the kernel delivers derivatives from the first upwards.
  if (third) return 3;
  if (second) return 2;
  return first ? 1 : 0;
}

// In space or on a surface. Derivatives above the highest one that is wanted stay as they are.
template <class Curve, class Point, class Vector>
void Evaluate(const Curve& curve, double parameter, int highest, Point& p, Vector& v1, Vector& v2,
              Vector& v3) {
  kernel::Run([&] {
    switch (highest) {
      case 0:
        return curve.D0(parameter, p);
      case 1:
        return curve.D1(parameter, p, v1);
      case 2:
        return curve.D2(parameter, p, v1, v2);
      default:
        return curve.D3(parameter, p, v1, v2, v3);
    }
  });
}

// The plane of a curve on a surface; null when the surface is none. Without surface it is that of the model's
// axes.
bool PlaneOf(VekSurface* surface, VekMathPlane& plane) {
  // The plane is left as the caller constructed it, so callers have to pass a default
  // VekMathPlane.
  if (!surface) return true;
  if (!surface->IsPlane()) return false;
  static_cast<VekPlane*>(surface)->GetMathPlane(plane);
  return true;
}

}  // namespace

void PutInOrder(double& start, double& end, double turn) {
  // On a closed curve the end gains the fewest whole turns that bring it up to the start: start 5,
  // end 1 and turn 3 give ceil(4 / 3) = 2 turns and the end 7. On an open curve (turn 0) the two
  // are swapped instead. Limits already in order stay, even if they span more than a turn.
  if (end >= start) return;
  if (turn > 0)
    end += std::ceil((start - end) / turn) * turn;
  else
    std::swap(start, end);
}

// ---- In space ----

template <class Interface>
void CurveInSpace<Interface>::SetLimits(const VekCrvLimits& limits) {
  double start = limits.GetStart(), end = limits.GetEnd();
  // Ordering happens in the modeler's parameter, since TurnOf already contains the scale. Only
  // afterwards are both ends divided down to the kernel's parameter.
  PutInOrder(start, end, TurnOf(curve_));
  this->AboutToChange();
  curve_.first = start / curve_.scale;
  curve_.last = end / curve_.scale;
}

// The kernel differentiates by its own parameter, so by the chain rule each order of derivative is
// divided by the scale once more. On a circle of radius 2 the kernel's first derivative has length
// 2 and its second 2; the caller gets 2 / 2 = 1 and 2 / 4 = 1/2, as for a parameter that measures
// length.
template <class Interface>
void CurveInSpace<Interface>::Eval(const VekCrvParam& parameter, VekMathPoint* point, VekMathVector* d1,
                                   VekMathVector* d2, VekMathVector* d3) {
  gp_Pnt p;
  gp_Vec v1, v2, v3;
  Evaluate(*curve_.curve, parameter / curve_.scale, CountDerivatives(d1, d2, d3), p, v1, v2, v3);
  if (point) *point = FromKernel(p);
  if (d1) *d1 = FromKernel(v1) / curve_.scale;
  if (d2) *d2 = FromKernel(v2) / (curve_.scale * curve_.scale);
  if (d3) *d3 = FromKernel(v3) / (curve_.scale * curve_.scale * curve_.scale);
}

template <class Interface>
void CurveInSpace<Interface>::GetBoundingBox(VekMathBox& box) {
  box = BoxOf(curve_);
}

// Transformed makes a new kernel curve instead of changing the old one, which matters because
// copies of this object hold the same handle.
template <class Interface>
void CurveInSpace<Interface>::Transform(const VekMathTransformation& transformation) {
  this->AboutToChange();
  gp_Trsf map = ToKernel(transformation);
  // The factor tells how the kernel's parameter stretches with the curve. A line scaled by 3 has
  // its limits multiplied by 3, while the angles of a circle keep their values.
  double factor = curve_.curve->ParametricTransformation(map);
  curve_.curve = Handle(Geom_Curve)::DownCast(curve_.curve->Transformed(map));
  curve_.first *= factor;
  curve_.last *= factor;
  // A circle's angles stay under scaling, so the change of length has to enter through the scale:
  // radius 2 enlarged by 3 gives scale 6, and the modeler's limits grow threefold with it.
  if (IsCircle()) curve_.scale = Handle(Geom_Circle)::DownCast(curve_.curve)->Radius();
}

// The line begins at the start of the limits, not at the origin of the kernel's line. The kernel
// parameter can be passed to Eval directly because NewCurve gives lines the scale 1.
void VekLineZul::GetMathLine(VekMathLine& line) {
  VekMathPoint start;
  VekMathVector along;
  Eval(curve_.first, &start, &along, nullptr, nullptr);
  line = VekMathLine(start, along);
}

// Describes the whole circle; the limits play no part. Passing both axis directions preserves the
// sense in which the angle runs.
void VekCircleZul::GetMathCircle(VekMathCircle& circle) {
  gp_Circ c = Handle(Geom_Circle)::DownCast(curve_.curve)->Circ();
  circle = VekMathCircle(FromKernel(c.Location()), FromKernel(c.Position().XDirection()),
                         FromKernel(c.Position().YDirection()), c.Radius());
}

// Here `first` and `last` are kernel parameters, angles for a circle. A trimmed curve is unwrapped
// down to its basis, and its own limits give way to the ones passed in. The kind has to be tested
// on the basis, since a trimmed circle is not itself a Geom_Circle.
VekCurve* NewCurve(const Handle(Geom_Curve) & curve, double first, double last) {
  if (auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(curve))
    return NewCurve(trimmed->BasisCurve(), first, last);
  if (curve->IsKind(STANDARD_TYPE(Geom_Line)))
    return new VekLineZul(kernel::SpaceCurve{{curve, first, last, 1}});
  if (auto circle = Handle(Geom_Circle)::DownCast(curve))
    return new VekCircleZul(kernel::SpaceCurve{{curve, first, last, circle->Radius()}});
  return new VekCurveZul(kernel::SpaceCurve{{curve, first, last, 1}});
}

// ---- Planes that stay while their curves move ----

PlaneMap::PlaneMap(const VekMathTransformation& transformation, VekSurface* surface) {
  VekMathPlane plane;
  if (!PlaneOf(surface, plane))
    VekThrow(new VekGeoObInError("A curve on a curved surface moves with its surface only."));
  // The images of both plane directions are measured along the old directions, so (a_, b_) and (c,
  // d) are the columns of the map within the plane. A quarter turn gives (0, 1) and (-1, 0).
  VekMathVector u = transformation * VekMathVector(plane.GetFirstDirection());
  VekMathVector v = transformation * VekMathVector(plane.GetSecondDirection());
  a_ = u * plane.GetFirstDirection();
  b_ = u * plane.GetSecondDirection();
  double c = v * plane.GetFirstDirection(), d = v * plane.GetSecondDirection();
  // A negative determinant means that left and right are exchanged.
  mirror_ = a_ * d - b_ * c < 0 ? -1 : 1;
  double size = std::hypot(a_, b_);
  // In a similarity the second column is the first turned by a quarter, with its sign flipped for
  // a mirror: c = -mirror b and d = mirror a. For the quarter turn, c + b = -1 + 1 = 0 and d - a =
  // 0. The deviation is measured relative to the size, so the scale itself does not affect the
  // test. A first direction whose image has almost no part in the plane is refused as well.
  if (size < 1.0e-9 || std::hypot(c + mirror_ * b_, d - mirror_ * a_) > 1.0e-6 * size)
    VekThrow(new VekGeoObInError(
        "A curve on a plane can be moved, turned, mirrored and scaled, but not squeezed."));
  plane.Project(transformation * plane.GetOrigin(), x_, y_);
}

// Must describe the same map as operator*, because free curves are moved by this form and the
// others by that one. The rightmost factor acts first: mirror at the first axis, then turn, scale
// and move. Without a mirror that factor remains the identity.
gp_Trsf2d PlaneMap::ToKernel() const {
  gp_Trsf2d turn, mirror, scale, move;
  turn.SetRotation(gp::Origin2d(), GetAngle());
  if (IsMirror()) mirror.SetMirror(gp::OX2d());
  scale.SetScale(gp::Origin2d(), GetScale());
  move.SetTranslation(gp_Vec2d(x_, y_));
  return move * scale * turn * mirror;
}

// ---- On a surface ----

template <class Interface>
void CurveOnSurface<Interface>::SetLimits(const VekCrvLimits& limits) {
  double start = limits.GetStart(), end = limits.GetEnd();
  // No scale is applied here: start_ and end_ are held in the modeler's parameter, and GetTurn
  // uses the same unit.
  PutInOrder(start, end, GetTurn());
  this->AboutToChange();
  start_ = start;
  end_ = end;
}

// Setting the same surface again returns early, without announcing a change. Otherwise
// ChangeSupport has to run while surface_ still holds the old surface, as it is given both the old
// and the new one.
template <class Interface>
void CurveOnSurface<Interface>::SetSurface(VekSurface* surface) {
  if (surface == surface_.Get()) return;
  this->AboutToChange();
  VekGeoCont::ChangeSupport(*this, surface_, surface);
  surface_ = surface;
}

template <class Interface>
void CurveOnSurface<Interface>::Eval(const VekCrvParam& parameter, VekMathPoint* point, VekMathVector* d1,
                                     VekMathVector* d2, VekMathVector* d3) {
  // A plane, or no surface at all, needs no kernel: the class evaluates itself in two dimensions,
  // and the result is lifted linearly.
  if (VekMathPlane plane; PlaneOf(surface_, plane)) {
    VekSurParam p;
    VekMathVector2D v1, v2, v3;
    this->EvalOnSurface(parameter, &p, d1 ? &v1 : nullptr, d2 ? &v2 : nullptr, d3 ? &v3 : nullptr);
    // Derivatives are directions, so the origin of the plane must not enter them; only the point
    // goes through plane.Eval.
    auto inSpace = [&](const VekMathVector2D& v) {
      return plane.GetFirstDirection() * v.GetX() + plane.GetSecondDirection() * v.GetY();
    };
    if (point) *point = plane.Eval(p.GetU(), p.GetV());
    if (d1) *d1 = inSpace(v1);
    if (d2) *d2 = inSpace(v2);
    if (d3) *d3 = inSpace(v3);
    return;
  }
  // On a curved surface the derivatives also depend on how the surface bends, so the kernel
  // combines curve and surface. As in space, the parameter is divided by the scale beforehand and
  // the derivatives afterwards.
  kernel::SurfaceCurve curve = this->OnSurfaceInKernel();
  Adaptor3d_CurveOnSurface adaptor(new Geom2dAdaptor_Curve(curve.curve),
                                   new GeomAdaptor_Surface(kernel::SurfaceOf(surface_)));
  gp_Pnt p;
  gp_Vec v1, v2, v3;
  Evaluate(adaptor, parameter / curve.scale, 3, p, v1, v2, v3);
  if (point) *point = FromKernel(p);
  if (d1) *d1 = FromKernel(v1) / curve.scale;
  if (d2) *d2 = FromKernel(v2) / (curve.scale * curve.scale);
  if (d3) *d3 = FromKernel(v3) / (curve.scale * curve.scale * curve.scale);
}

// Measures the curve in space, so on a curved surface this includes building a 3D curve and can
// throw as InKernel does.
template <class Interface>
void CurveOnSurface<Interface>::GetBoundingBox(VekMathBox& box) {
  box = BoxOf(InKernel());
}

// The curve in space keeps the parametrisation of the curve on the surface, which is why first,
// last and scale are carried over unchanged.
template <class Interface>
kernel::SpaceCurve CurveOnSurface<Interface>::InKernel() {
  kernel::SurfaceCurve curve = this->OnSurfaceInKernel();
  kernel::SpaceCurve result{{nullptr, curve.first, curve.last, curve.scale}};
  if (VekMathPlane plane; PlaneOf(surface_, plane)) {
    result.curve = GeomAPI::To3d(curve.curve, gp_Pln(ToKernel(plane)));
  } else {
    // A curve on a curved surface has in general no exact elementary form in space, so the kernel
    // builds one with a tolerance of 1.0e-5.
    Handle(Adaptor3d_CurveOnSurface) adaptor = new Adaptor3d_CurveOnSurface(
        new Geom2dAdaptor_Curve(curve.curve), new GeomAdaptor_Surface(kernel::SurfaceOf(surface_)));
    double largest = 0, average = 0;
    kernel::Run([&] {
      GeomLib::BuildCurve3d(1.0e-5, *adaptor, curve.first, curve.last, result.curve, largest, average);
    });
  }
  if (result.curve.IsNull())
    VekThrow(new VekGeoObInError("The curve cannot be brought from its surface into space."));
  return result;
}

template <class Interface>
void CurveOnSurface<Interface>::Transform(const VekMathTransformation& transformation) {
  // The map comes before AboutToChange because its constructor throws for curved surfaces and for
  // squeezing; a refused transformation then leaves the curve unannounced and unchanged. The
  // surface itself does not move.
  PlaneMap map(transformation, surface_);
  this->AboutToChange();
  Follow(map);
}

void VekPLineZul::EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1,
                                VekMathVector2D* d2, VekMathVector2D* d3) {
  // The direction has length 1, so the parameter is the distance from origin_, the first
  // derivative is constant and the higher ones vanish.
  if (point) *point = origin_ + direction_ * parameter;
  if (d1) *d1 = direction_;
  if (d2) *d2 = {};
  if (d3) *d3 = {};
}

void VekPLineZul::GetSurLimits(VekSurLimits& limits) {
  VekMathBox2D box(GetStart(), GetEnd());
  limits = {box.GetLow(), box.GetHigh()};
}

// gp_Dir2d normalises what it is given. The limits hold for the kernel's line only because
// direction_ already has length 1.
kernel::SurfaceCurve VekPLineZul::OnSurfaceInKernel() {
  Handle(Geom2d_Line) line =
      new Geom2d_Line(ToKernel(origin_), gp_Dir2d(direction_.GetX(), direction_.GetY()));
  return {{line, start_, end_, 1}};
}

void VekPLineZul::Follow(const PlaneMap& map) {
  // The start has to be mapped before start_ is scaled, since GetStart reads it.
  VekMathPoint2D start = map * GetStart(), end = map * GetEnd();
  start_ *= map.GetScale();
  end_ *= map.GetScale();
  // The difference of two mapped points drops the translation and leaves the turned, mirrored and
  // scaled direction.
  VekMathVector2D along = map * (origin_ + direction_) - map * origin_;
  direction_ = along.Normalized();
  // The origin is set back from the mapped start by the new start_, so that GetStart yields
  // exactly that point. With start_ 2 and scale 2, the origin lies 4 before it.
  origin_ = start - direction_ * start_;
  static_cast<void>(end);
}

void VekPCircleZul::EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1,
                                  VekMathVector2D* d2, VekMathVector2D* d3) {
  // The parameter is a length along the arc, so the angle is parameter / radius_. The first
  // derivative therefore has length 1, the second points to the center with length 1 / radius_.
  VekMathVector2D outwards(std::cos(parameter / radius_), std::sin(parameter / radius_));
  VekMathVector2D along(-outwards.GetY(), outwards.GetX());
  if (point) *point = center_ + outwards * radius_;
  if (d1) *d1 = along;
  if (d2) *d2 = outwards * (-1 / radius_);
  if (d3) *d3 = along * (-1 / (radius_ * radius_));
}

void VekPCircleZul::GetSurLimits(VekSurLimits& limits) {
  limits = BoxOfArc(center_, {radius_, 0}, {0, radius_}, GetStartAngle(), GetEndAngle());
}

// The kernel circle starts its angle at the first axis of the surface and runs counterclockwise,
// matching EvalOnSurface.
kernel::SurfaceCurve VekPCircleZul::OnSurfaceInKernel() {
  Handle(Geom2d_Circle) circle = new Geom2d_Circle(gp_Ax2d(ToKernel(center_), gp::DX2d()), radius_);
  return {{circle, GetStartAngle(), GetEndAngle(), radius_}};
}

// A mirror maps angle φ to GetAngle() - φ, which reverses the order, so the image of the old end
// becomes the new start and the arc still runs counterclockwise. An arc from 0 to π/2 mirrored at
// the first axis gets the start FirstTurn(-π/2) = 3π/2 and the end 2π.
void VekPCircleZul::Follow(const PlaneMap& map) {
  // Both angles are start_ and end_ divided by radius_, so they have to be read before the radius
  // changes.
  double from = GetStartAngle(), to = GetEndAngle();
  double start = FirstTurn(map.IsMirror() ? map.GetAngle() - to : map.GetAngle() + from);
  center_ = map * center_;
  radius_ *= map.GetScale();
  start_ = start * radius_;
  end_ = (start + to - from) * radius_;
}

void VekPEllipseZul::EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point, VekMathVector2D* d1,
                                   VekMathVector2D* d2, VekMathVector2D* d3) {
  VekMathVector2D x(std::cos(axisAngle_), std::sin(axisAngle_));
  // The ratio of the radii is folded into y, so that one factor major_ scales the point and
  // cancels in the first derivative. That derivative is not of length 1: with radii 4 and 2 it is
  // 0.5 long at angle 0.
  VekMathVector2D y = VekMathVector2D(-x.GetY(), x.GetX()) * (minor_ / major_);
  double cosine = std::cos(parameter / major_), sine = std::sin(parameter / major_);
  if (point) *point = center_ + (x * cosine + y * sine) * major_;
  if (d1) *d1 = y * cosine - x * sine;
  if (d2) *d2 = (x * cosine + y * sine) * (-1 / major_);
  if (d3) *d3 = (x * sine - y * cosine) * (1 / (major_ * major_));
}

void VekPEllipseZul::GetSurLimits(VekSurLimits& limits) {
  VekMathVector2D x(std::cos(axisAngle_), std::sin(axisAngle_)), y(-x.GetY(), x.GetX());
  limits = BoxOfArc(center_, x * major_, y * minor_, start_ / major_, end_ / major_);
}

kernel::SurfaceCurve VekPEllipseZul::OnSurfaceInKernel() {
  gp_Ax2d axis(ToKernel(center_), gp_Dir2d(std::cos(axisAngle_), std::sin(axisAngle_)));
  // The kernel refuses an ellipse whose minor radius exceeds its major one.
  Handle(Geom2d_Ellipse) ellipse = new Geom2d_Ellipse(axis, major_, minor_);
  return {{ellipse, start_ / major_, end_ / major_, major_}};
}

// The angles count from the ellipse's own major axis, so turning alters axisAngle_ only. A mirror
// negates them, and the interval from..to becomes -to..-from. They are taken before major_ is
// scaled, because the stored limits contain it as a factor.
void VekPEllipseZul::Follow(const PlaneMap& map) {
  double from = start_ / major_, to = end_ / major_;
  double start = map.IsMirror() ? FirstTurn(-to) : from;
  axisAngle_ = map.GetAngle() + (map.IsMirror() ? -axisAngle_ : axisAngle_);
  center_ = map * center_;
  major_ *= map.GetScale();
  minor_ *= map.GetScale();
  start_ = start * major_;
  end_ = (start + to - from) * major_;
}

template <class Interface>
void FreeCurve<Interface>::EvalOnSurface(const VekCrvParam& parameter, VekSurParam* point,
                                         VekMathVector2D* d1, VekMathVector2D* d2, VekMathVector2D* d3) {
  gp_Pnt2d p;
  gp_Vec2d v1, v2, v3;
  // The parameter passes unscaled, since free curves use the kernel's own.
  Evaluate(*curve_, parameter, CountDerivatives(d1, d2, d3), p, v1, v2, v3);
  if (point) *point = FromKernel(p);
  if (d1) *d1 = {v1.X(), v1.Y()};
  if (d2) *d2 = {v2.X(), v2.Y()};
  if (d3) *d3 = {v3.X(), v3.Y()};
}

// Between two knots the slopes of a cubic are parabolas, so their zeros can be told. The kernel searches long
// for the extremes. False where the curve is another one.
static bool AddCubic(const Handle(Geom2d_Curve) & curve, double start, double end, Bnd_Box2d& box) {
  auto spline = Handle(Geom2d_BSplineCurve)::DownCast(curve);
  // These refusals come before anything is added to the box, so the caller can go on to the
  // general method with a void one. A rational spline is excluded because its slope is no
  // polynomial.
  if (spline.IsNull() || spline->Degree() > 3 || spline->IsRational() || spline->IsPeriodic()) return false;
  box.Add(spline->Value(start));
  for (int i = 1; i < spline->NbKnots(); ++i) {
    const double from = std::max(start, spline->Knot(i)), to = std::min(end, spline->Knot(i + 1));
    // Spans outside the limits are skipped, and those partly inside were clipped above.
    if (to <= from) continue;
    auto slopeAt = [&](double ratio) { return spline->DN(from + ratio * (to - from), 1).XY(); };
    // Three samples determine a parabola. They lie inside the span, away from the knots, where the
    // slope may jump.
    const gp_XY low = slopeAt(0.25), middle = slopeAt(0.5), high = slopeAt(0.75);
    for (int axis : {1, 2}) {
      // c + b s + a s² with s from -1/2 to 1/2; where that has no zero, s is no number.
      const double c = middle.Coord(axis), b = 2 * (high.Coord(axis) - low.Coord(axis)),
                   a = 8 * (high.Coord(axis) + low.Coord(axis) - 2 * c), root = std::sqrt(b * b - 4 * a * c);
      // Adding root with the sign of b avoids the cancellation of two nearly equal numbers; the
      // zeros are then q / a and c / q. Slopes 0, -1, 0 give a = 16, b = 0, c = -1, root = 8 and q
      // = -4, hence s = -0.25 and 0.25. For a straight slope a is 0: q / a is then not finite and
      // fails the comparison below, while c / q still gives the one zero.
      const double q = -0.5 * (b + std::copysign(root, b));
      for (double s : {q / a, c / q})
        if (std::abs(s) < 0.5) box.Add(spline->Value(from + (s + 0.5) * (to - from)));
    }
    box.Add(spline->Value(to));
  }
  return true;
}

template <class Interface>
void FreeCurve<Interface>::GetSurLimits(VekSurLimits& limits) {
  Bnd_Box2d box;
  // The tolerance 0 keeps AddOptimal from widening the box.
  kernel::Run([&] {
    if (!AddCubic(curve_, this->start_, this->end_, box))
      BndLib_Add2dCurve::AddOptimal(curve_, this->start_, this->end_, 0, box);
  });
  if (box.IsVoid()) {
    limits = {};
    return;
  }
  double xmin, ymin, xmax, ymax;
  box.Get(xmin, ymin, xmax, ymax);
  limits = {{xmin, ymin}, {xmax, ymax}};
}

// The member templates are defined in this file, so other sources can link only against the
// instances made here. A further interface needs its own line.
template class CurveInSpace<VekLine>;
template class CurveInSpace<VekCircle>;
template class CurveInSpace<VekCurve>;
template class CurveOnSurface<VekPLine>;
template class CurveOnSurface<VekPCircle>;
template class CurveOnSurface<VekPEllipse>;
template class FreeCurve<VekPSpline>;
template class FreeCurve<VekPNurbs>;
template class FreeCurve<VekPHyperbola>;
template class FreeCurve<VekPParabola>;

// ---- From the kernel ----

namespace {

// The ends of a spline whose poles all lie on one line.
bool IsStraight(const Handle(Geom2d_BSplineCurve) & spline, gp_Pnt2d& start, gp_Pnt2d& end) {
  start = spline->StartPoint();
  end = spline->EndPoint();
  double length = start.Distance(end);
  // Ends that coincide, as in a closed spline, give no direction; gp_Dir2d would throw on the null
  // vector. Both output points are set even when the result is false.
  if (length < Precision::Confusion()) return false;
  gp_Lin2d line(start, gp_Dir2d(end.XY() - start.XY()));
  for (int i = 1; i <= spline->NbPoles(); ++i)
    if (line.Distance(spline->Pole(i)) > Precision::Confusion()) return false;
  return true;
}

// The line gets a new parameter that runs from 0 at the start to its length.
VekPCurve* NewPLine(const gp_Pnt2d& start, const gp_Pnt2d& end, VekSurface* surface) {
  VekMathPoint2D from = FromKernel(start);
  VekMathVector2D along = FromKernel(end) - from;
  return new VekPLineZul(surface, from, along.Normalized(), 0, along.Norm());
}

}  // namespace

// `first` and `last` are parameters of the given kernel curve. Circles and ellipses are rebuilt
// counterclockwise from plain numbers, and a curve that runs clockwise in the kernel swaps its
// ends.
VekPCurve* NewPCurve(const Handle(Geom2d_Curve) & curve, double first, double last, VekSurface* surface) {
  if (auto trimmed = Handle(Geom2d_TrimmedCurve)::DownCast(curve))
    return NewPCurve(trimmed->BasisCurve(), first, last, surface);
  if (auto line = Handle(Geom2d_Line)::DownCast(curve)) {
    gp_Dir2d along = line->Direction();
    return new VekPLineZul(surface, FromKernel(line->Location()), {along.X(), along.Y()}, first, last);
  }
  if (auto circle = Handle(Geom2d_Circle)::DownCast(curve)) {
    gp_Circ2d c = circle->Circ2d();
    double axis = gp::DX2d().Angle(c.XAxis().Direction());
    // The kernel counts the angle from the circle's own axis, the modeler from the first direction
    // of the surface. In a clockwise circle parameter t lies at axis - t, so the last one comes
    // first: axis 0 with 0 to π/2 gives 3π/2 to 2π.
    double start = FirstTurn(c.IsDirect() ? axis + first : axis - last);
    return new VekPCircleZul(surface, FromKernel(c.Location()), c.Radius(), start, start + last - first);
  }
  if (auto ellipse = Handle(Geom2d_Ellipse)::DownCast(curve)) {
    gp_Elips2d e = ellipse->Elips2d();
    // The axis angle is passed separately and so is not added here, unlike for the circle.
    double start = FirstTurn(e.IsDirect() ? first : -last);
    return new VekPEllipseZul(surface, FromKernel(e.Location()), e.MajorRadius(), e.MinorRadius(),
                              gp::DX2d().Angle(e.XAxis().Direction()), start, start + last - first);
  }
  if (curve->IsKind(STANDARD_TYPE(Geom2d_Hyperbola)))
    return new VekPHyperbolaZul(surface, curve, first, last);
  if (curve->IsKind(STANDARD_TYPE(Geom2d_Parabola))) return new VekPParabolaZul(surface, curve, first, last);
  // Only the wanted stretch is converted, so the limits are afterwards read from the spline
  // itself. Splines that prove straight become lines; the others become VekPNurbsZul, also when
  // the input was already a B-spline.
  Handle(Geom2d_BSplineCurve) spline =
      Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(curve, first, last));
  gp_Pnt2d start, end;
  if (IsStraight(spline, start, end)) return NewPLine(start, end, surface);
  return new VekPNurbsZul(surface, spline, spline->FirstParameter(), spline->LastParameter());
}

}  // namespace vek::geometry

// ---- Parameters ----

void VekCrvLimits::Unite(const VekCrvLimits& other) {
  double turn = std::max(start_.GetClosedLength(), other.start_.GetClosedLength());
  // These are references, one of them to this object, so the result is gathered in local numbers
  // before start_ and end_ are overwritten.
  const VekCrvLimits& early = start_ <= other.start_ ? *this : other;
  const VekCrvLimits& late = start_ <= other.start_ ? other : *this;
  // A gap between the two is covered too: 0 to 1 and 5 to 6 give 0 to 6. The explicit double
  // compares the ends as plain numbers.
  double start = early.start_, end = std::max<double>(early.end_, late.end_);
  // They meet across the start of the closed curve, and nowhere else.
  if (turn > 0 && late.end_ == early.start_ && !(early.end_ == late.start_)) {
    // The later stretch leads and the earlier one is appended by its length. With a turn of 10,
    // where 10 and 0 count as the same parameter, 0 to 3 and 8 to 10 become 8 to 13. If they also
    // met at the other end, the plain union would already be the full turn.
    start = late.start_;
    end = late.end_ + (early.end_ - early.start_);
  }
  start_ = {start, turn};
  end_ = {end, turn};
}
