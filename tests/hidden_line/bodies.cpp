#include "tests/hidden_line/bodies.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRep_Builder.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <gp.hxx>
#include <gp_Elips.hxx>
#include <numbers>

namespace bodies {

TopoDS_Shape Cuboid(double x, double y, double z) {
  return BRepPrimAPI_MakeBox(x, y, z).Shape();
}

TopoDS_Shape Cylinder(const gp_Ax2& axes, double radius, double height) {
  return BRepPrimAPI_MakeCylinder(axes.Rotated(axes.Axis(), 0.6), radius, height).Shape();
}

TopoDS_Shape Moved(const TopoDS_Shape& shape, double x, double y, double z) {
  gp_Trsf move;
  move.SetTranslation(gp_Vec(x, y, z));
  return shape.Moved(move);
}

TopoDS_Shape Tilted(const TopoDS_Shape& shape) {
  gp_Trsf turn;
  turn.SetRotation({{0, 0, 0}, {0.3, 0.5, 0.2}}, 0.7);
  return shape.Moved(turn);
}

TopoDS_Shape Cut(const TopoDS_Shape& shape, const TopoDS_Shape& tool) {
  return BRepAlgoAPI_Cut(shape, tool).Shape();
}
TopoDS_Shape Fuse(const TopoDS_Shape& shape, const TopoDS_Shape& other) {
  return BRepAlgoAPI_Fuse(shape, other).Shape();
}

TopoDS_Shape Filleted(const TopoDS_Shape& shape, double radius) {
  BRepFilletAPI_MakeFillet fillet(shape);
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    fillet.Add(radius, TopoDS::Edge(edge.Current()));
  return fillet.Shape();
}

static TopoDS_Wire Polygon(const std::vector<gp_Pnt>& points) {
  BRepBuilderAPI_MakeWire wire;
  for (std::size_t i = 0; i < points.size(); ++i)
    wire.Add(BRepBuilderAPI_MakeEdge(points[i], points[(i + 1) % points.size()]));
  return wire;
}

TopoDS_Shape Plate(int holesInARow) {
  constexpr double kStep = 20, kRadius = 6, kHeight = 10;
  double size = kStep * holesInARow;
  BRepBuilderAPI_MakeFace face(Polygon({{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}}));
  for (int i = 0; i < holesInARow; ++i) {
    for (int j = 0; j < holesInARow; ++j) {
      gp_Ax2 axes({kStep * (i + 0.5), kStep * (j + 0.5), 0}, {0, 0, -1}, {0.7, 0.4, 0});
      face.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(axes, kRadius))));
    }
  }
  return BRepPrimAPI_MakePrism(face, gp_Vec(0, 0, kHeight)).Shape();
}

TopoDS_Shape LowRoof(double rise) {
  BRepBuilderAPI_MakeFace face(Polygon({{0, 0, 0}, {20, 0, 0}, {20, 0, 10}, {10, 0, 10 + rise}, {0, 0, 10}}));
  return BRepPrimAPI_MakePrism(face, gp_Vec(0, 20, 0)).Shape();
}

TopoDS_Shape RoundStep() {
  BRepBuilderAPI_MakeFace face(
      Polygon({{0, 0, 0}, {20, 0, 0}, {20, 0, 10}, {10, 0, 10}, {10, 0, 18}, {0, 0, 18}}));
  const TopoDS_Shape block = BRepPrimAPI_MakePrism(face, gp_Vec(0, 20, 0)).Shape();
  BRepFilletAPI_MakeFillet fillet(block);
  for (TopExp_Explorer edge(block, TopAbs_EDGE); edge.More(); edge.Next()) {
    const gp_Pnt middle = BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).Value(10);
    if (middle.X() == 10 && middle.Y() == 10) fillet.Add(2, TopoDS::Edge(edge.Current()));
  }
  return fillet.Shape();
}

TopoDS_Shape Bolt() {
  std::vector<gp_Pnt> corners;
  for (int i = 0; i < 6; ++i)
    corners.push_back({9 * std::cos(i * std::numbers::pi / 3), 9 * std::sin(i * std::numbers::pi / 3), 0});
  TopoDS_Shape head =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(Polygon(corners)), gp_Vec(0, 0, 6)).Shape();
  gp_Ax2 axes({0, 0, 0}, {0, 0, 1}, {0.7, 0.4, 0});
  head = BRepAlgoAPI_Common(head, BRepPrimAPI_MakeCone(axes, 19, 8, 6).Shape()).Shape();
  return Fuse(head, BRepPrimAPI_MakeCylinder(axes.Translated(gp_Vec(0, 0, -30)), 5, 30).Shape());
}

TopoDS_Shape Waves() {
  constexpr int kPoints = 8;
  TColgp_Array2OfPnt points(1, kPoints, 1, kPoints);
  for (int i = 1; i <= kPoints; ++i)
    for (int j = 1; j <= kPoints; ++j)
      points(i, j) = gp_Pnt(5 * i, 5 * j, 20 + 3 * std::sin(1.1 * i + 0.2 * j) * std::cos(0.9 * j - 0.3 * i));
  GeomAPI_PointsToBSplineSurface through;
  through.Interpolate(points);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(through.Surface(), 1e-6), gp_Vec(0, 0, -15)).Shape();
}

TopoDS_Shape Vase() {
  TColgp_Array1OfPnt points(1, 6);
  int i = 0;
  for (auto [x, z] : {std::pair(0.0, 0.0), {5, 0.2}, {7, 5}, {3, 9}, {4, 13}, {0, 16}})
    points(++i) = {x, 0, z};
  TopoDS_Edge side = BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(points).Curve());
  return BRepPrimAPI_MakeRevol(side, gp::OZ()).Shape();
}

static constexpr double kRadius = 10;

TopoDS_Edge Helix(double turns) {
  constexpr double kPitch = 6, kTurn = 2 * std::numbers::pi;
  Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp_Ax3(), kRadius);
  gp_Dir2d slope(kTurn, kPitch);
  double length = turns * std::hypot(kTurn, kPitch);
  TopoDS_Edge helix = BRepBuilderAPI_MakeEdge(new Geom2d_Line({0, 0}, slope), cylinder, 0, length);
  BRepLib::BuildCurves3d(helix);
  return helix;
}

TopoDS_Shape Spring(double turns) {
  BRepOffsetAPI_MakePipeShell pipe(BRepBuilderAPI_MakeWire(Helix(turns)).Wire());
  pipe.SetMode(gp_Dir(0, 0, 1));
  pipe.Add(Polygon(
      {{kRadius - 1.5, 0, -1}, {kRadius + 1.5, 0, -1}, {kRadius + 1, 0, 1.5}, {kRadius - 1, 0, 1.5}}));
  pipe.Build();
  pipe.MakeSolid();
  return pipe.Shape();
}

Handle(Geom_BSplineSurface) Flank(int turns) {
  constexpr double kPerTurn = 11.7, kPitch = 3;
  constexpr int kDegree = 3;
  const int count = static_cast<int>(kPerTurn * turns);
  TColgp_Array2OfPnt poles(1, 2, 1, count);
  for (int j = 1; j <= count; ++j) {
    const double angle = 2 * std::numbers::pi * j / kPerTurn;
    for (int i : {1, 2}) {
      const double radius = kRadius - 2 + i;
      poles(i, j) =
          gp_Pnt(radius * std::cos(angle), radius * std::sin(angle), kPitch * j / kPerTurn - 0.5 * i);
    }
  }
  TColStd_Array1OfReal across(0, 1), along(0, count - kDegree);
  TColStd_Array1OfInteger atSides(0, 1), atKnots(0, count - kDegree);
  for (int i : {0, 1}) across(i) = i;
  for (int i = 0; i <= along.Upper(); ++i) along(i) = i;
  atSides.Init(2);
  atKnots.Init(1);
  atKnots(0) = atKnots(along.Upper()) = kDegree + 1;
  return new Geom_BSplineSurface(poles, across, along, atSides, atKnots, 1, kDegree);
}

TopoDS_Shape Thread(int turns) {
  constexpr double kTolerance = 5e-3;
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(Flank(turns), 1e-7);
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    BRep_Builder().UpdateEdge(TopoDS::Edge(edge.Current()), kTolerance);
  return face;
}

static TopoDS_Shape Swept(const TopoDS_Wire& profile, const std::vector<gp_Pnt>& points) {
  const TColgp_Array1OfPnt way(points.front(), 1, static_cast<int>(points.size()));
  const TopoDS_Edge path = BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(way).Curve());
  return BRepOffsetAPI_MakePipe(BRepBuilderAPI_MakeWire(path), BRepBuilderAPI_MakeFace(profile)).Shape();
}

TopoDS_Shape Sweep() {
  constexpr double kRadius = 7.203;
  const gp_Pnt start(25, -7.337, 1.238);
  std::vector<gp_Pnt> pentagon;
  for (int i = 0; i < 5; ++i) {
    const double angle = std::numbers::pi * (2 * i + 1) / 5;
    pentagon.push_back(start.Translated({0, kRadius * std::cos(angle), kRadius * std::sin(angle)}));
  }
  return Swept(Polygon(pentagon), {start, {50, -3.641, 2.91}, {75, 3.52, -12.165}, {100, -13.631, 9.449}});
}

TopoDS_Shape TightSweep() {
  const gp_Pnt start(25, 0, -10);
  const gp_Elips ellipse(gp_Ax2(start, {1, 0, 0}, {0, 1, 0.4}), 7.85, 3);
  return Swept(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(ellipse)),
               {start, {50, 10, 5}, {75, 2, -10}, {100, 0, 10}});
}

TopoDS_Shape TwistedHalfRod(double radius, double angle) {
  BRepOffsetAPI_ThruSections loft(true);
  constexpr int kSections = 5;
  for (int i = 0; i < kSections; ++i) {
    const double start = angle * i / (kSections - 1);
    const gp_Circ circle(gp_Ax2({0, 0, 5.0 * i}, {0, 0, 1}, {std::cos(start), std::sin(start), 0}), radius);
    const TopoDS_Edge arc = BRepBuilderAPI_MakeEdge(circle, 0, std::numbers::pi);
    const TopoDS_Edge chord = BRepBuilderAPI_MakeEdge(TopExp::LastVertex(arc), TopExp::FirstVertex(arc));
    loft.AddWire(BRepBuilderAPI_MakeWire(arc, chord));
  }
  loft.Build();
  return loft.Shape();
}

}  // namespace bodies
