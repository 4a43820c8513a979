#include "platform/geometry/section_edge.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gce_MakeCirc.hxx>
#include <optional>

namespace vek::geometry {

namespace {

constexpr double kExact = 1e-5, kWorst = 0.1;

using FacePoints = std::vector<FacePoint>;

double MeasureDistance(const FacePoint& a, const FacePoint& b) {
  return a.point.Distance(b.point);
}

double MeasureGap(const BRepAdaptor_Surface& surface, const FacePoint& point) {
  return surface.Value(point.onFace.X(), point.onFace.Y()).Distance(point.point);
}

// The way of the plane through the surface, which goes on to the same side from point to point.
gp_Vec GetWay(const BRepAdaptor_Surface& surface, const gp_Pln& plane, const FacePoint& at) {
  gp_Pnt point;
  gp_Vec alongU, alongV;
  surface.D1(at.onFace.X(), at.onFace.Y(), point, alongU, alongV);
  return alongU.Crossed(alongV).Crossed(plane.Axis().Direction());
}

// On narrow faces, as the flanks of threads, a coarse mesh leads back and forth, and beyond the ends.
void DropStrays(const BRepAdaptor_Surface& surface, const gp_Pln& plane, FacePoints& points) {
  const auto measure = [&](const FacePoint& from, const FacePoint& to) {
    const gp_Vec step(from.point, to.point);
    return std::minmax({step * GetWay(surface, plane, from), step * GetWay(surface, plane, to)});
  };
  double progress = 0;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const auto [least, most] = measure(points[i - 1], points[i]);
    progress += least + most;
  }
  // Around a sharp bend, one of the two leads on.
  const auto leadsOn = [&](const FacePoint& from, const FacePoint& to) {
    const auto [least, most] = measure(from, to);
    return progress > 0 ? most > 0 : least < 0;
  };
  FacePoints kept = {points.front()};
  for (std::size_t i = 1; i + 1 < points.size(); ++i)
    if (leadsOn(kept.back(), points[i])) kept.push_back(points[i]);
  while (kept.size() > 1 && !leadsOn(kept.back(), points.back())) kept.pop_back();
  kept.push_back(points.back());
  points = std::move(kept);
}

// Corners lie where the edges of the face say: what follows too closely would bend the curve there.
void DropCrowded(FacePoints& points, double gap) {
  FacePoints kept = {points.front()};
  const double least = std::max(10 * gap, 1e-4);
  for (std::size_t i = 1; i + 1 < points.size(); ++i)
    if (MeasureDistance(points[i], kept.back()) > least && MeasureDistance(points[i], points.back()) > least)
      kept.push_back(points[i]);
  kept.push_back(points.back());
  points = std::move(kept);
}

bool IsStraight(const FacePoints& points, double tolerance) {
  const gp_XYZ start = points.front().point.XYZ(), way = points.back().point.XYZ() - start;
  const double length = way.Modulus();
  return length > tolerance && std::ranges::all_of(points, [&](const FacePoint& point) {
           const gp_XYZ to = point.point.XYZ() - start;
           return to.Crossed(way).Modulus() <= tolerance * length && to * way > -tolerance * length;
         });
}

// Nothing when they don't lie on one, or are too few to tell.
std::optional<gp_Circ> FindCircle(const FacePoints& points, double tolerance) {
  constexpr double kLargest = 100;  // of its own arc: others are all but straight
  const std::size_t third = points.size() / 3;
  if (third < 2) return std::nullopt;
  const gce_MakeCirc made(points[0].point, points[third].point, points[2 * third].point);
  if (!made.IsDone() || made.Value().Radius() > kLargest * points[0].point.Distance(points[2 * third].point))
    return std::nullopt;
  gp_Circ circle = made.Value();
  circle.SetPosition(
      gp_Ax2(circle.Location(), circle.Axis().Direction(), gp_Vec(circle.Location(), points[0].point)));
  const auto isOn = [&](const FacePoint& point) { return circle.Distance(point.point) <= tolerance; };
  return std::ranges::all_of(points, isOn) ? std::optional(circle) : std::nullopt;
}

// The same parameter leads to the same place in space and on the face.
class SectionCurve {
 public:
  SectionCurve(FacePoints points, double tolerance) : points_(std::move(points)), tolerance_(tolerance) {
    if (IsStraight(points_, tolerance))
      curve_ = new Geom_Line(points_.front().point, gp_Vec(points_.front().point, points_.back().point));
    else if (const std::optional<gp_Circ> circle = FindCircle(points_, tolerance))
      curve_ = new Geom_Circle(*circle);
    isFree_ = curve_.IsNull();
    Interpolate();
  }

  // Adds points wherever it strays from the surface or the plane between two of them.
  void Refine(const BRepAdaptor_Surface& surface, const gp_Pln& plane) {
    constexpr int kMostRounds = 6;
    for (int round = 0; round < kMostRounds; ++round) {
      FacePoints finer = {points_.front()};
      for (std::size_t i = 1; i < points_.size(); ++i) {
        const double middle = (parameters_[i - 1] + parameters_[i]) / 2,
                     step = MeasureDistance(points_[i - 1], points_[i]);
        const FacePoint exact = FindInPlane(surface, plane, pcurve_->Value(middle));
        const double error = exact.point.Distance(curve_->Value(middle));
        if (step > 4 * tolerance_ && error > tolerance_ && error < step / 2) finer.push_back(exact);
        finer.push_back(points_[i]);
      }
      if (finer.size() == points_.size()) return;
      points_ = std::move(finer);
      Interpolate();
    }
  }

  const Handle(Geom_Curve) & GetCurve() const { return curve_; }
  const Handle(Geom2d_Curve) & GetPCurve() const { return pcurve_; }
  double GetEnd() const { return parameters_.back(); }

 private:
  void Interpolate() {
    const int count = static_cast<int>(points_.size());
    const Handle(Geom_Circle) circle = Handle(Geom_Circle)::DownCast(curve_);
    const Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, count);
    const Handle(TColgp_HArray1OfPnt) inSpace = new TColgp_HArray1OfPnt(1, count);
    const Handle(TColgp_HArray1OfPnt2d) onFace = new TColgp_HArray1OfPnt2d(1, count);
    parameters_.clear();
    for (int i = 0; i < count; ++i) {
      const double way = i ? MeasureDistance(points_[i], points_[i - 1]) : 0;
      const double step = circle.IsNull() ? way : 2 * std::asin(std::min(1.0, way / 2 / circle->Radius()));
      parameters_.push_back(i ? parameters_.back() + step : 0);
      parameters->SetValue(i + 1, parameters_.back());
      inSpace->SetValue(i + 1, points_[i].point);
      onFace->SetValue(i + 1, points_[i].onFace);
    }
    Geom2dAPI_Interpolate flat(onFace, parameters, false, gp::Resolution());
    flat.Perform();
    pcurve_ = flat.Curve();
    if (!isFree_) return;
    GeomAPI_Interpolate free(inSpace, parameters, false, gp::Resolution());
    free.Perform();
    curve_ = free.Curve();
  }

  FacePoints points_;
  double tolerance_;
  bool isFree_ = false;  // neither straight nor round
  std::vector<double> parameters_;
  Handle(Geom_Curve) curve_;
  Handle(Geom2d_Curve) pcurve_;
};

double MeasureError(const BRepAdaptor_Surface& surface, const SectionCurve& fitted) {
  constexpr int kSteps = 32;
  double error = 0;
  for (int i = 0; i <= kSteps; ++i) {
    const double t = fitted.GetEnd() * i / kSteps;
    error = std::max(error, MeasureGap(surface, {fitted.GetPCurve()->Value(t), fitted.GetCurve()->Value(t)}));
  }
  return error;
}

}  // namespace

double GetHeight(const gp_Pln& plane, const gp_Pnt& point) {
  return gp_Vec(plane.Location(), point) * gp_Vec(plane.Axis().Direction());
}

FacePoint FindInPlane(const BRepAdaptor_Surface& surface, const gp_Pln& plane, const gp_Pnt2d& near) {
  constexpr int kMostSteps = 8;
  const gp_Vec normal = plane.Axis().Direction();
  FacePoint found{near, {}};
  for (int step = 0; step <= kMostSteps; ++step) {
    gp_Vec alongU, alongV;
    surface.D1(found.onFace.X(), found.onFace.Y(), found.point, alongU, alongV);
    const double height = GetHeight(plane, found.point);
    if (std::abs(height) < 1e-9 || step == kMostSteps) break;
    // The shortest way in space, not in the parameters.
    const double uu = alongU.SquareMagnitude(), uv = alongU * alongV, vv = alongV.SquareMagnitude(),
                 u = alongU * normal, v = alongV * normal, area = uu * vv - uv * uv;
    const double byU = vv * u - uv * v, byV = uu * v - uv * u, slope = u * byU + v * byV;
    if (slope <= 1e-6 * area) break;  // it lies along the plane here
    found.onFace.SetXY(found.onFace.XY() - gp_XY(byU, byV) * (height / slope));
  }
  return found;
}

TopoDS_Edge MakeSectionEdge(const BRepAdaptor_Surface& surface, const gp_Pln& plane, FacePoints points,
                            const TopoDS_Vertex& from, const TopoDS_Vertex& to) {
  const double gap = std::max(MeasureGap(surface, points.front()), MeasureGap(surface, points.back()));
  DropStrays(surface, plane, points);
  DropCrowded(points, gap);
  SectionCurve fitted(std::move(points), std::max(kExact, gap));
  fitted.Refine(surface, plane);
  const double tolerance = 1.1 * MeasureError(surface, fitted) + Precision::Confusion();
  if (tolerance > kWorst) throw GrazedFace("A plane cuts a face in no curve that can be followed.");
  const BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, fitted.GetCurve(), tolerance);
  builder.UpdateEdge(edge, fitted.GetPCurve(), surface.Face(), tolerance);
  builder.Add(edge, from.Oriented(TopAbs_FORWARD));
  builder.Add(edge, to.Oriented(TopAbs_REVERSED));
  builder.Range(edge, 0, fitted.GetEnd());
  for (const TopoDS_Vertex& corner : {from, to}) builder.UpdateVertex(corner, tolerance);
  return edge;
}

}  // namespace vek::geometry
