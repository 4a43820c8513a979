// Small bodies of the kernel, for services that work on these.
#pragma once

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRep_Builder.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <numbers>
#include <vector>

// A bar that was twisted: each of its long faces turns around several times. As in many files of threads, its
// edges may lie off them by what they say.
inline TopoDS_Shape TwistedBar(int turns) {
  constexpr double kPitch = 8, kTurn = 2 * std::numbers::pi;
  const double length = turns * kPitch;
  const Handle(Geom_CylindricalSurface) around = new Geom_CylindricalSurface(gp::XOY(), 5);
  const gp_Dir2d upwards(kTurn, kPitch);
  const TopoDS_Edge helix = BRepBuilderAPI_MakeEdge(new Geom2d_Line(gp::Origin2d(), upwards), around, 0,
                                                    turns * std::hypot(kTurn, kPitch));
  BRepLib::BuildCurves3d(helix);
  BRepOffsetAPI_MakePipeShell sweep(
      BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp::Origin(), gp_Pnt(0, 0, length))));
  sweep.SetMode(BRepBuilderAPI_MakeWire(helix), true);
  BRepBuilderAPI_MakePolygon profile(gp_Pnt(5, 0, 0), gp_Pnt(0, 4, 0), gp_Pnt(-4, 0, 0), gp_Pnt(0, -4, 0),
                                     true);
  sweep.Add(profile.Wire());
  sweep.Build();
  sweep.MakeSolid();
  for (TopExp_Explorer edge(sweep.Shape(), TopAbs_EDGE); edge.More(); edge.Next())
    BRep_Builder().UpdateEdge(TopoDS::Edge(edge.Current()), 1e-2);
  return sweep.Shape();
}

inline TopoDS_Shape Prism(const std::vector<gp_Pnt>& corners, const gp_Vec& height) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner : corners) outline.Add(corner);
  outline.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), height).Shape();
}
