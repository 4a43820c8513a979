#include "platform/geometry/extent.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BndLib_Add3dCurve.hxx>
#include <ElSLib.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <algorithm>
#include <cmath>
#include <vector>

namespace vek::geometry {

namespace {

bool IsWithin(const Bnd_Box& inner, const Bnd_Box& outer) {
  return !outer.IsVoid() && !inner.IsVoid() && !inner.IsOpen() && !outer.IsOut(inner.CornerMin()) &&
         !outer.IsOut(inner.CornerMax());
}

void AddClosely(const TopoDS_Shape& part, Bnd_Box& box) {
  BRepBndLib::AddOptimal(part, box, false, false);
}
// Most parts are found to lie within the others at a glance.
void AddUnlessWithin(const TopoDS_Shape& part, Bnd_Box& box) {
  Bnd_Box around;
  BRepBndLib::Add(part, around, false);
  if (!IsWithin(around, box)) AddClosely(part, box);
}

// Where it turns along an axis of space. The kernel misses some of these places.
double FindTurn(const gp_Parab& parabola, const gp_Dir& axis) {
  return -2 * parabola.Focal() * axis.Dot(parabola.YAxis().Direction()) /
         axis.Dot(parabola.XAxis().Direction());
}
double FindTurn(const gp_Hypr& hyperbola, const gp_Dir& axis) {
  return std::atanh(-hyperbola.MinorRadius() * axis.Dot(hyperbola.YAxis().Direction()) /
                    (hyperbola.MajorRadius() * axis.Dot(hyperbola.XAxis().Direction())));
}

template <class Conic>
void AddConic(const Conic& conic, const Adaptor3d_Curve& curve, Bnd_Box& box) {
  const double first = curve.FirstParameter(), last = curve.LastParameter();
  for (double end : {first, last}) box.Add(curve.Value(end));
  for (const gp_Dir& axis : {gp::DX(), gp::DY(), gp::DZ()})
    if (const double turn = FindTurn(conic, axis); first < turn && turn < last) box.Add(curve.Value(turn));
}

// False for other curves.
bool AddOpenConic(const Adaptor3d_Curve& curve, Bnd_Box& box) {
  if (Precision::IsInfinite(curve.FirstParameter()) || Precision::IsInfinite(curve.LastParameter()))
    return false;
  if (curve.GetType() == GeomAbs_Parabola)
    AddConic(curve.Parabola(), curve, box);
  else if (curve.GetType() == GeomAbs_Hyperbola)
    AddConic(curve.Hyperbola(), curve, box);
  else
    return false;
  return true;
}

// Where the whole sphere or torus looks along an axis of space: its face reaches farthest there, or at one of
// its edges.
std::vector<gp_Pnt> ListTurningPoints(const BRepAdaptor_Surface& surface) {
  std::vector<gp_Pnt> points;
  for (const gp_Dir& axis : {gp::DX(), gp::DY(), gp::DZ()}) {
    std::vector<gp_Pnt> centers;  // of the circles or the ball that turn there
    double radius;
    if (surface.GetType() == GeomAbs_Sphere) {
      const gp_Sphere sphere = surface.Sphere();
      centers = {sphere.Location()};
      radius = sphere.Radius();
    } else {
      const gp_Torus torus = surface.Torus();
      const gp_Vec pole = torus.Axis().Direction();
      gp_Vec outwards = gp_Vec(axis) - pole * pole.Dot(axis);
      // Seen along its own axis the torus turns all round: one point stands for all.
      if (outwards.Magnitude() < 1e-12) outwards = torus.XAxis().Direction();
      const gp_Vec way = outwards.Normalized() * torus.MajorRadius();
      centers = {torus.Location().Translated(way), torus.Location().Translated(-way)};
      radius = torus.MinorRadius();
    }
    for (const gp_Pnt& center : centers)
      for (double side : {radius, -radius}) points.push_back(center.Translated(gp_Vec(axis) * side));
  }
  return points;
}

gp_Pnt2d FindPlace(const BRepAdaptor_Surface& surface, const gp_Pnt& point) {
  double u, v;
  if (surface.GetType() == GeomAbs_Sphere)
    ElSLib::Parameters(surface.Sphere(), point, u, v);
  else
    ElSLib::Parameters(surface.Torus(), point, u, v);
  return {u, v};
}

// The kernel would search such a face point by point.
void AddRound(const TopoDS_Face& face, const BRepAdaptor_Surface& surface, Bnd_Box& box) {
  for (const gp_Pnt& point : ListTurningPoints(surface)) {
    if (!box.IsVoid() && !box.IsOut(point)) continue;
    BRepTopAdaptor_FClass2d outline(face, 1e-9);
    if (outline.Perform(FindPlace(surface, point)) != TopAbs_OUT) box.Add(point);
  }
}

// Points of a free surface in rows, so close that each of its hills has one.
class Grid {
 public:
  explicit Grid(const TopoDS_Face& face) : surface_(face), outline_(face, 1e-9) {
    TColStd_Array1OfReal alongU(1, surface_.NbUIntervals(GeomAbs_CN) + 1),
        alongV(1, surface_.NbVIntervals(GeomAbs_CN) + 1);
    surface_.UIntervals(alongU, GeomAbs_CN);
    surface_.VIntervals(alongV, GeomAbs_CN);
    u_ = Divide(alongU);
    v_ = Divide(alongV);
    points_.reserve(u_.size() * v_.size());
    for (double u : u_)
      for (double v : v_) points_.push_back(surface_.Value(u, v));
  }

  // Those tops that lie in the face, and out of the box in this direction. Along the border its edges tell.
  void AddTops(const gp_Dir& up, Bnd_Box& box) const {
    for (std::size_t i = 0; i < u_.size(); ++i)
      for (std::size_t j = 0; j < v_.size(); ++j) {
        if (!MayRiseOutOf(box, i, j, up)) continue;
        const gp_Pnt2d top = Climb(i, j, up);
        const gp_Pnt point = surface_.Value(top.X(), top.Y());
        if (GetHeight(point, up) > GetHeight(box, up) && outline_.Perform(top) != TopAbs_OUT) box.Add(point);
      }
  }

 private:
  static std::vector<double> Divide(const TColStd_Array1OfReal& knots) {
    constexpr int kOfPiece = 4, kAtLeast = 16;
    const int pieces = knots.Size() - 1, steps = std::max(kOfPiece, (kAtLeast + pieces - 1) / pieces);
    std::vector<double> places;
    for (int i = 1; i <= pieces; ++i)
      for (int step = 0; step < steps; ++step)
        places.push_back(std::lerp(knots(i), knots(i + 1), double(step) / steps));
    places.push_back(knots.Last());
    return places;
  }

  static double GetHeight(const gp_Pnt& point, const gp_Dir& up) { return point.XYZ().Dot(up.XYZ()); }
  static double GetHeight(const Bnd_Box& box, const gp_Dir& up) {
    return std::max(GetHeight(box.CornerMin(), up), GetHeight(box.CornerMax(), up));
  }
  double GetHeight(std::size_t i, std::size_t j, const gp_Dir& up) const {
    return GetHeight(points_[i * v_.size() + j], up);
  }

  // A top next to the highest point of a hill rises less over it than that does over the lowest of its
  // neighbours.
  bool MayRiseOutOf(const Bnd_Box& box, std::size_t i, std::size_t j, const gp_Dir& up) const {
    const double height = GetHeight(i, j, up);
    double lowest = height;
    for (std::size_t k = i - (i > 0); k <= i + 1 && k < u_.size(); ++k)
      for (std::size_t l = j - (j > 0); l <= j + 1 && l < v_.size(); ++l) {
        const double other = GetHeight(k, l, up);
        if (other > height) return false;
        lowest = std::min(lowest, other);
      }
    return height + (height - lowest) > GetHeight(box, up);
  }

  static double GetGap(const std::vector<double>& places, std::size_t at) {
    return at > 0 ? places[at] - places[at - 1] : places[1] - places[0];
  }

  // By ever smaller steps.
  gp_Pnt2d Climb(std::size_t i, std::size_t j, const gp_Dir& up) const {
    constexpr int kSizes = 16, kMostSteps = 100;
    gp_Pnt2d top(u_[i], v_[j]);
    double height = GetHeight(i, j, up), stepU = GetGap(u_, i) / 2, stepV = GetGap(v_, j) / 2;
    for (int size = 0, step = 0; size < kSizes && step < kMostSteps; ++step) {
      const gp_Pnt2d from = top;
      for (int k = -1; k <= 1; ++k)
        for (int l = -1; l <= 1; ++l) {
          const gp_Pnt2d next(std::clamp(from.X() + k * stepU, u_.front(), u_.back()),
                              std::clamp(from.Y() + l * stepV, v_.front(), v_.back()));
          const double reached = GetHeight(surface_.Value(next.X(), next.Y()), up);
          if (reached <= height) continue;
          height = reached;
          top = next;
        }
      if (!top.IsEqual(from, 0)) continue;
      stepU /= 2;
      stepV /= 2;
      ++size;
    }
    return top;
  }

  const BRepAdaptor_Surface surface_;
  mutable BRepTopAdaptor_FClass2d outline_;
  std::vector<double> u_, v_;
  std::vector<gp_Pnt> points_;
};

// The kernel goes by the surface, and finds what lies beyond an oblique border, too.
void AddFree(const TopoDS_Face& face, Bnd_Box& box) {
  Bnd_Box around;
  BRepBndLib::Add(face, around, false);
  if (IsWithin(around, box)) return;
  const Grid grid(face);
  for (const gp_Dir& axis : {gp::DX(), gp::DY(), gp::DZ()}) {
    grid.AddTops(axis, box);
    grid.AddTops(axis.Reversed(), box);
  }
}

}  // namespace

Bnd_Box MeasureClosely(const Adaptor3d_Curve& curve) {
  Bnd_Box box;
  if (!AddOpenConic(curve, box)) BndLib_Add3dCurve::AddOptimal(curve, 0, box);
  return box;
}

// Flat faces, cylinders and cones reach no farther than their edges. To measure a free face takes longer than
// all others together: they come last.
Bnd_Box MeasureClosely(const TopoDS_Shape& shape) {
  Bnd_Box box;
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(shape, TopAbs_EDGE, edges);
  for (int i = 1; i <= edges.Extent(); ++i)
    if (!AddOpenConic(BRepAdaptor_Curve(TopoDS::Edge(edges(i))), box)) AddUnlessWithin(edges(i), box);
  for (TopExp_Explorer point(shape, TopAbs_VERTEX, TopAbs_EDGE); point.More(); point.Next())
    AddClosely(point.Current(), box);
  std::vector<TopoDS_Face> free;
  for (TopExp_Explorer explorer(shape, TopAbs_FACE); explorer.More(); explorer.Next()) {
    const TopoDS_Face& face = TopoDS::Face(explorer.Current());
    const BRepAdaptor_Surface surface(face, false);
    if (!TopExp_Explorer(face, TopAbs_EDGE).More())
      AddClosely(face, box);
    else if (surface.GetType() > GeomAbs_Torus)
      free.push_back(face);
    else if (surface.GetType() > GeomAbs_Cone)
      AddRound(face, surface, box);
  }
  for (const TopoDS_Face& face : free) AddFree(face, box);
  return box;
}

}  // namespace vek::geometry
