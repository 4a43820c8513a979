// Where curves on one surface cross.
#include <ElCLib.hxx>
#include <Geom2dAPI_InterCurveCurve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <optional>

#include "platform/geometry/kernel.h"

namespace vek::kernel {

// The same parameter within the stretch, or nearly at one of its ends. None beside it.
static std::optional<double> FindIn(const SurfaceCurve& arc, double parameter, double slack) {
  const double within = IntoStretch(arc, parameter);
  if (within <= arc.last + slack) return std::min(within, arc.last);
  return within - arc.curve->Period() >= arc.first - slack ? std::optional(arc.first) : std::nullopt;
}

static Handle(Geom2d_Circle) AsCircle(Handle(Geom2d_Curve) curve) {
  if (const auto trimmed = Handle(Geom2d_TrimmedCurve)::DownCast(curve)) curve = trimmed->BasisCurve();
  return Handle(Geom2d_Circle)::DownCast(curve);
}

// The kernel overlooks the crossings of many circles of which one holds the other's center. None for curves
// that are no circles, and for circles that touch: it knows these well.
static std::optional<std::vector<Crossing>> CrossCircles(const SurfaceCurve& first,
                                                         const SurfaceCurve& second, double tolerance) {
  const Handle(Geom2d_Circle) a = AsCircle(first.curve), b = AsCircle(second.curve);
  if (a.IsNull() || b.IsNull()) return std::nullopt;
  const double r = a->Radius(), s = b->Radius(), distance = a->Location().Distance(b->Location());
  const double room = std::min(r + s - distance, distance - std::abs(r - s));
  if (std::abs(room) <= tolerance) return std::nullopt;
  std::vector<Crossing> crossings;
  if (room < 0) return crossings;
  const gp_Vec2d towards = gp_Vec2d(a->Location(), b->Location()) / distance,
                 across(-towards.Y(), towards.X());
  const double along = (distance * distance + r * r - s * s) / (2 * distance),
               aside = std::sqrt(std::max(0.0, r * r - along * along));
  for (const double side : {-aside, aside}) {
    const gp_Pnt2d point = a->Location().Translated(towards * along + across * side);
    const auto u = FindIn(first, ElCLib::Parameter(a->Circ2d(), point), tolerance / r),
               v = FindIn(second, ElCLib::Parameter(b->Circ2d(), point), tolerance / s);
    if (u && v) crossings.push_back({*u, *v});
  }
  return crossings;
}

std::vector<Crossing> FindCrossings(const SurfaceCurve& first, const SurfaceCurve& second, double tolerance) {
  if (auto crossings = CrossCircles(first, second, tolerance)) return *crossings;
  const auto limited = [](const SurfaceCurve& curve) {
    return new Geom2d_TrimmedCurve(curve.curve, curve.first, curve.last);
  };
  Geom2dAPI_InterCurveCurve kernel(limited(first), limited(second), tolerance);
  const Geom2dInt_GInter& found = kernel.Intersector();
  std::vector<Crossing> crossings;
  const auto add = [&](const IntRes2d_IntersectionPoint& point, bool isCommon) {
    crossings.push_back(
        {IntoStretch(first, point.ParamOnFirst()), IntoStretch(second, point.ParamOnSecond()), isCommon});
  };
  for (int i = 1; i <= found.NbPoints(); ++i) add(found.Point(i), false);
  for (int i = 1; i <= found.NbSegments(); ++i) {
    if (found.Segment(i).HasFirstPoint()) add(found.Segment(i).FirstPoint(), true);
    if (found.Segment(i).HasLastPoint()) add(found.Segment(i).LastPoint(), true);
  }
  return crossings;
}

}  // namespace vek::kernel
