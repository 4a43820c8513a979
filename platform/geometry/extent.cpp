#include "platform/geometry/extent.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <ElSLib.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <algorithm>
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
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    AddUnlessWithin(edge.Current(), box);
  for (const gp_Pnt& point : ListTurningPoints(surface)) {
    if (!box.IsVoid() && !box.IsOut(point)) continue;
    BRepTopAdaptor_FClass2d outline(face, 1e-9);
    if (outline.Perform(FindPlace(surface, point)) != TopAbs_OUT) box.Add(point);
  }
}

}  // namespace

// To measure a free face takes longer than all others together: they come last.
Bnd_Box MeasureClosely(const TopoDS_Shape& shape) {
  Bnd_Box box;
  std::vector<TopoDS_Face> round, free;
  for (TopExp_Explorer explorer(shape, TopAbs_FACE); explorer.More(); explorer.Next()) {
    const TopoDS_Face& face = TopoDS::Face(explorer.Current());
    const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
    if (type <= GeomAbs_Cone)
      AddClosely(face, box);
    else
      (type <= GeomAbs_Torus ? round : free).push_back(face);
  }
  for (TopExp_Explorer edge(shape, TopAbs_EDGE, TopAbs_FACE); edge.More(); edge.Next())
    AddClosely(edge.Current(), box);
  for (TopExp_Explorer point(shape, TopAbs_VERTEX, TopAbs_EDGE); point.More(); point.Next())
    AddClosely(point.Current(), box);
  for (const TopoDS_Face& face : round) AddRound(face, BRepAdaptor_Surface(face, false), box);
  for (const TopoDS_Face& face : free) AddUnlessWithin(face, box);
  return box;
}

}  // namespace vek::geometry
