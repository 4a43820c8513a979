#include "platform/hidden_line/raster.h"

#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Wire.hxx>
#include <cmath>
#include <gp_Circ.hxx>
#include <map>
#include <numbers>

#include "platform/geometry/kernel.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/renders.h"
#include "tests/hidden_line/measured_lines.h"

namespace {

// Computes bodies on a grid, and sums up what it hears.
struct RasterDrawing {
  struct Sum {
    double visible = 0, hidden = 0, underLines = 0;
    int calls = 0;
  };
  VekGeoFactory_var factory = VekCreateGeoFactory();
  VekHRVComputer engine;
  VekSupport_var support = new VekSupport(1500, 1500);
  Sum ofKind[4];
  std::vector<int> bodies;       // in the order of the calls
  std::vector<unsigned> groups;  // of each call
  std::map<int, double> lengthsOfAreas;
  VekMathVector u, v;

  RasterDrawing(const TestView& view, const VekMathPoint& middle, double size) {
    gp_Ax2 axes = view.Axes();
    u = vek::kernel::FromKernel(axes.XDirection());
    v = vek::kernel::FromKernel(axes.YDirection());
    engine.SetSupport(support);
    engine.SetViewParameters(middle + (u ^ v) * (size / 2 / std::tan(std::numbers::pi / 12)), middle, 0);
    engine.SetUpVector(v);
    engine.SetOutputContext(
        [](void* context, int body, unsigned group, int, int, Vek3DRep*, VekGraphicPrimitive*,
           VekGraphicAttributeSet*, int hidden, int kind, int area, float* xyz, int points, int closed, int,
           int, VekGraphicAttributeSet*) {
          auto* drawing = static_cast<RasterDrawing*>(context);
          drawing->groups.push_back(group);
          drawing->lengthsOfAreas[area] += drawing->Hear(body, hidden, kind, xyz, points, closed);
        },
        0, 0, this);
  }
  VekRep* Add(const TopoDS_Shape& shape, bool wantsHidden = true) {
    VekI3DGeoVisu_var visualisation = vek::kernel::CreateBody(factory, shape);
    engine.AddBody(visualisation->GetRep(), wantsHidden);
    return visualisation->GetRep();
  }
  double Hear(int body, int hidden, int kind, const float* xyz, int points, int closed) {
    auto at = [&](int i) {
      const float* p = xyz + 3 * (i % points);
      VekMathVector q(p[0], p[1], p[2]);
      return VekMathPoint2D(q * u, q * v);
    };
    double length = 0;
    for (int i = 1; i < points + closed; ++i) length += at(i).DistanceTo(at(i - 1));
    Sum& sum = ofKind[kind];
    (hidden == VekHRVHiddenUnderLine ? sum.underLines : hidden ? sum.hidden : sum.visible) += length;
    ++ofKind[kind].calls;
    bodies.push_back(body);
    return length;
  }
  double Visible() const { return ofKind[0].visible + ofKind[2].visible; }
  double Hidden() const { return ofKind[0].hidden + ofKind[2].hidden; }
};

TEST(RasterLines, AreThoseOfTheExactEngine) {
  struct {
    const char* name;
    bodies::Shapes shapes;
  } cases[] = {
      {"box", {bodies::Cuboid(10, 20, 30)}},
      {"plate", {bodies::Plate(2)}},
      {"roof", {bodies::LowRoof()}},
      {"round corners", {bodies::Filleted(bodies::Cuboid(20, 20, 10), 3)}},
      {"bolt in a plate", {bodies::Plate(1), bodies::Moved(bodies::Bolt(), 10, 10, 10)}},
      // Its outlines end where it folds behind itself.
      {"ring", {bodies::Moved(BRepPrimAPI_MakeTorus(15, 6).Shape(), 10, 10, 5)}},
  };
  for (const auto& c : cases) {
    for (const TestView& view : {kIsometric, kOblique, kFromBelow}) {
      SCOPED_TRACE(std::string(c.name) + ", " + view.name);
      RasterDrawing drawing(view, {10, 10, 5}, 90);
      for (const TopoDS_Shape& shape : c.shapes) drawing.Add(shape);
      drawing.engine.Compute();
      LineLengths exact = MeasureEngine(c.shapes, view);
      double total = exact.visible + exact.hidden;
      EXPECT_NEAR(drawing.Visible(), exact.visible, 0.02 * total);
      const double underLines = drawing.ofKind[0].underLines + drawing.ofKind[2].underLines;
      EXPECT_NEAR(drawing.Hidden() + underLines, exact.hidden, 0.02 * total);
      EXPECT_TRUE(std::is_sorted(drawing.bodies.begin(), drawing.bodies.end()));
    }
  }
}

// To within much less than a cell.
TEST(RasterLines, EndExactlyWhereOthersCoverThem) {
  const bodies::Shapes shapes = {bodies::Cuboid(10, 20, 30),
                                 bodies::Moved(bodies::Cuboid(40, 9, 7), -21, 25, 8.3),
                                 bodies::Moved(bodies::Cuboid(9, 40, 11), 13.7, 3, -9)};
  for (const TestView& view : {kIsometric, kOblique, kFromBelow}) {
    SCOPED_TRACE(view.name);
    RasterDrawing drawing(view, {5, 15, 10}, 90);
    for (const TopoDS_Shape& shape : shapes) drawing.Add(shape);
    drawing.engine.Compute();
    const LineLengths exact = MeasureEngine(shapes, view);
    EXPECT_NEAR(drawing.Visible(), exact.visible, 1e-3);
    EXPECT_NEAR(drawing.Hidden(), exact.hidden, 1e-3);
  }
}

// Dashes on dashes would look like no dashes.
TEST(RasterLines, HiddenOnesDoNotLieOnOthers) {
  RasterDrawing box(kFront, {5, 5, 5}, 30);
  box.Add(bodies::Cuboid(10, 10, 10));
  box.engine.Compute();
  EXPECT_NEAR(box.Visible(), 40, 0.5);
  EXPECT_EQ(box.Hidden(), 0);

  // The hole shows two outlines; its rims lie on the borders of the plate.
  RasterDrawing plate(kFront, {10, 10, 5}, 60);
  plate.Add(bodies::Plate(1));
  plate.engine.Compute();
  EXPECT_NEAR(plate.Hidden(), 20, 0.5);

  // Smooth edges above a line may stay undrawn.
  RasterDrawing rounded(kTop, {10, 10, 0}, 60);
  rounded.Add(bodies::Filleted(bodies::Cuboid(20, 20, 10), 3));
  rounded.Add(bodies::Moved(bodies::Cuboid(14, 14, 5), 3, 3, -10));
  rounded.engine.Compute();
  EXPECT_NEAR(rounded.Hidden(), 56, 0.5);
}

// Circles of equal size have their corners in different places.
TEST(RasterLines, HiddenCirclesDoNotLieOnOthers) {
  RasterDrawing drawing(kTop, {10, 10, 0}, 60);
  drawing.Add(bodies::Plate(1));
  const gp_Ax2 axes({10, 10, -8}, {0, 0, 1}, {0.3, 0.8, 0});
  drawing.Add(BRepPrimAPI_MakeCylinder(axes, 6, 8).Shape());
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible(), 80 + 12 * std::numbers::pi, 0.5);
  EXPECT_EQ(drawing.Hidden(), 0);
}

// The notch begins a hair behind the outline: the body ends there all the same.
TEST(RasterLines, ShowEdgesRightBehindTheOutline) {
  RasterDrawing drawing({"left", {-1, 0, 0}, {0, -1, 0}}, {0, 0, 10}, 120);
  const gp_Ax2 axes({0, 0, 0}, {0, 0, 1}, {std::cos(0.6), std::sin(0.6), 0});
  const TopoDS_Shape bar = BRepPrimAPI_MakeCylinder(axes, 40, 20).Shape();
  drawing.Add(bodies::Cut(bar, bodies::Moved(bodies::Cuboid(60, 60, 10), 0.7, -61, 5)));
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible(), 2 * (80 + 20), 2);
}

// Between the many points on the edge of a plane, some triangles have hardly an area.
TEST(RasterLines, AreNoneWithinPlanes) {
  const TopoDS_Shape cone = BRepPrimAPI_MakeCone(gp_Ax2({-30, 3, 0}, {1, 0, 0}), 12, 0, 33).Shape();
  const TopoDS_Shape block = bodies::Cut(bodies::Moved(bodies::Cuboid(40, 40, 20), -20, -20, 0), cone);
  RasterDrawing drawing(kTop, {0, 0, 0}, 60);
  drawing.Add(block);
  drawing.engine.Compute();
  const double underBorders = 4 * 40;
  EXPECT_NEAR(drawing.Hidden(), MeasureEngine({block}, kTop).hidden - underBorders, 1);
}

// Facets of some are seen edge on, and rounding leans their triangles to either side.
TEST(RasterLines, OutlineSmallShafts) {
  for (double radius = 2; radius < 12; radius += 0.25) {
    const TopoDS_Shape shaft = bodies::Moved(bodies::Cylinder({}, radius, 60), 30, 10, 0);
    RasterDrawing drawing(kIsometric, {}, 1000);
    drawing.Add(shaft);
    drawing.engine.Compute();
    EXPECT_NEAR(drawing.ofKind[VekHRVSilhouette].visible, 2 * 60 * std::sqrt(2 / 3.0), 5) << radius;
  }
}

// The outline runs between the rounding and a face that is seen edge on.
TEST(RasterLines, OutlineRoundedBlocks) {
  for (const double radius : {0.01, 0.02, 0.05, 0.1, 1.0}) {
    SCOPED_TRACE(radius);
    RasterDrawing drawing(kFront, {20, 15, 10}, 60);
    drawing.Add(bodies::Filleted(bodies::Cuboid(40, 30, 20), radius));
    drawing.engine.Compute();
    EXPECT_NEAR(drawing.Visible(), 2 * (40 + 20) - (8 - 2 * std::numbers::pi) * radius, 0.1);
  }
  // Free-form corners have points within them, which tell better than triangles which way they look.
  const TopoDS_Shape block = bodies::Cuboid(6, 2.5, 7);
  BRepFilletAPI_MakeFillet sides(block);
  for (TopExp_Explorer edge(block, TopAbs_EDGE); edge.More(); edge.Next())
    if (std::abs(BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).Line().Direction().Z()) > 0.5)
      sides.Add(1.2, TopoDS::Edge(edge.Current()));
  const TopoDS_Shape pill = BRepBuilderAPI_NurbsConvert(bodies::Filleted(sides.Shape(), 1)).Shape();
  for (const TestView& view : {kFront, kTop, TestView{"left", {-1, 0, 0}, {0, -1, 0}}}) {
    SCOPED_TRACE(view.name);
    RasterDrawing drawing(view, {3, 1.25, 3.5}, 10);
    drawing.Add(pill);
    drawing.engine.Compute();
    const double exact = MeasureEngine({pill}, view).visible;
    EXPECT_NEAR(drawing.Visible(), exact, 5e-3 * exact);
  }
}

// The round goes over into the wall there, in narrow and steep triangles.
TEST(RasterLines, OutlineHolesWithARoundedRim) {
  for (const double radius : {1.0, 2.0, 3.0}) {
    SCOPED_TRACE(radius);
    const gp_Ax2 axes({10, 10, -1}, {0, 0, 1});
    const TopoDS_Shape plate =
        bodies::Cut(bodies::Cuboid(20, 20, 10), BRepPrimAPI_MakeCylinder(axes, radius, 12).Shape());
    BRepFilletAPI_MakeFillet rim(plate);
    for (TopExp_Explorer edge(plate, TopAbs_EDGE); edge.More(); edge.Next()) {
      const BRepAdaptor_Curve curve(TopoDS::Edge(edge.Current()));
      if (curve.GetType() == GeomAbs_Circle && curve.Value(0).Z() > 5) rim.Add(0.3, curve.Edge());
    }
    RasterDrawing drawing(kTop, {10, 10, 0}, 60);
    drawing.Add(rim.Shape());
    drawing.engine.Compute();
    EXPECT_NEAR(drawing.Visible(), 80 + 2 * std::numbers::pi * radius, 0.1);
  }
}

// The turns before them belong to the same face.
TEST(RasterLines, BehindTheTurnsOfACoilStayHidden) {
  const TopoDS_Wire coil = BRepBuilderAPI_MakeWire(bodies::Helix(5));
  const gp_Circ circle(gp_Ax2({10, 0, 0}, {0, 1, 0}), 2);
  BRepOffsetAPI_MakePipeShell wire(coil);
  wire.SetMode(true);
  wire.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(circle)));
  wire.Build();
  wire.MakeSolid();
  RasterDrawing drawing(kFront, {0, 0, 15}, 40);
  drawing.Add(wire.Shape(), false);
  drawing.engine.Compute();
  EXPECT_LT(drawing.ofKind[VekHRVSilhouette].calls, 18);  // no specks between them, whatever the mesh
}

// The points of a face tell best which way it looks.
TEST(RasterLines, OutlineFacesWhereTheyTurnAway) {
  struct {
    const char* name;
    std::vector<float> vertices, normals;
    std::vector<int> triangles;
    double length;
    bool hasExactNormals = false;
  } cases[] = {
      // Meshes of cones have such triangles where other faces cut them off.
      {"with a folded triangle",
       {0, 0, 0, 30, 0, 0, 30, 30, 0, 0, 30, 0, 15, -3, 0},
       {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1},
       {0, 3, 12, 3, 6, 12, 6, 9, 12, 9, 0, 12},
       0},
      {"with a folded triangle that bends the normal of its tip",
       {0, 0, 0, 30, 0, 0, 30, 30, 0, 0, 30, 0, 15, -3, 0},
       {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0.995f, 0.1f},
       {0, 3, 12, 3, 6, 12, 6, 9, 12, 9, 0, 12},
       0},
      {"upright in its lower part",
       {0, 0, 0, 30, 0, 0, 30, 20, -5, 0, 20, -5, 30, 20, -20, 0, 20, -20},
       {0, 0.2f, 1, 0, 0.2f, 1, 0, 0.7f, 0.7f, 0, 0.7f, 0.7f, 0, 1, 0, 0, 1, 0},
       {0, 3, 6, 0, 6, 9, 9, 6, 12, 9, 12, 15},
       30},
      // As free-form walls of holes do.
      {"steep, and wobbling by less than a cell",
       {0,  0,  0,     15, 0, 0,    30,  0,  0,    0,   0.25f, -5,   15, 0.25f,
        -5, 30, 0.25f, -5, 0, 0.5f, -10, 15, 0.5f, -10, 30,    0.5f, -10},
       {0,      1, 0.05f, 0,     1, 0.05f, 0,     1, 0.05f, 0,     1, 0.05f, 0,    1,
        -0.01f, 0, 1,     0.05f, 0, 1,     0.05f, 0, 1,     0.05f, 0, 1,     0.05f},
       {0, 3, 9, 3, 12, 9, 3, 6, 12, 6, 15, 12, 9, 12, 18, 12, 21, 18, 12, 15, 21, 15, 24, 21},
       0},
      // The rounding of a slanting edge ends in a point. Its surface leans where a triangle doesn't.
      {"narrow, with a triangle that is seen edge on",
       {0, 0, 0, 0, 0, -3, 30, 0, -3, 30, 0.1f, -2, 30, 0.4f, -1, 30, 0.9f, 0},
       {0, -1, 0, 0, -1, 0, 0, -1, 0, 0, -0.98f, 0.2f, 0, -0.92f, 0.4f, 0, -0.8f, 0.6f},
       {0, 12, 15, 3, 12, 0, 3, 6, 9, 3, 9, 12},
       0,
       true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekSurfacicRep* rep = VekSurfacicRep::CreateRep();
    rep->AddGP(new Vek3DLineGP(c.vertices.data(), 2), {});
    rep->AddGP(new Vek3DFaceGP({c.vertices, c.normals, c.triangles, {}, {}, {}, {}, c.hasExactNormals}), {});
    RasterDrawing drawing(kTop, {15, 15, 0}, 60);
    drawing.engine.AddBody(rep, true);
    drawing.engine.Compute();
    EXPECT_NEAR(drawing.ofKind[VekHRVSilhouette].visible, c.length, 0.1);
    rep->Destroy();
  }
}

// There one side of them is free for a moment.
TEST(RasterLines, StayHiddenRightBehindAnOutline) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner :
       {gp_Pnt(10, 30, 5), gp_Pnt(20, 30, 5), gp_Pnt(18.5, 30, 11), gp_Pnt(10, 30, 11)})
    outline.Add(corner);
  outline.Close();
  RasterDrawing drawing(kFront, {10, 0, 10}, 60);
  drawing.Add(bodies::Cuboid(20, 20, 20), false);
  drawing.Add(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 5, 0)).Shape(), false);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible(), 80, 0.05);

  RasterDrawing touching(kFront, {11, 0, 11}, 60);
  touching.Add(bodies::Cuboid(20, 20, 20), false);
  touching.Add(BRepPrimAPI_MakeCylinder(gp_Ax2({12, 30, 10}, {0, 1, 0}), 8, 5).Shape(), false);
  touching.engine.Compute();
  EXPECT_NEAR(touching.Visible(), 80, 0.05);
}

// A wall that is seen from the side is an outline on its far side, too.
TEST(RasterLines, ShowRoundStepsBehindTheBody) {
  RasterDrawing drawing({"from below", {0, 0, -1}, {1, 0, 0}}, {10, 10, 5}, 60);
  drawing.Add(bodies::RoundStep());
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible(), 80, 0.5);
  EXPECT_NEAR(drawing.Hidden(), 20, 0.5);
}

// Pipes in a stack, small in the picture: each bends before the outline of its neighbour. Some of the lines
// that two of them share may lie double.
TEST(RasterLines, ShowWhereRoundBodiesTouch) {
  constexpr int kCount = 20;
  constexpr double kLength = 30, kRadius = 5;
  RasterDrawing drawing(kFront, {kCount * kRadius, 0, kLength / 2}, 700);
  for (int i = 0; i < kCount; ++i)
    drawing.Add(bodies::Cylinder(gp_Ax2({(2 * i + 1) * kRadius, 0, 0}, {0, 0, 1}), kRadius, kLength), false);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible(), kCount * 4 * kRadius + (kCount + 1) * kLength, 1.5 * kLength);
}

// The middle of the part is that of the image, where tiles meet: the far half of the ring lies behind the
// near one all the same.
TEST(RasterLines, OfARingThatIsSeenFromTheSideAreDrawnOnce) {
  constexpr double kRadius = 0.5;
  const TopoDS_Shape bend = BRepPrimAPI_MakeTorus(gp_Ax2({}, {0, 1, 0}), 2.5, kRadius, std::numbers::pi / 2);
  RasterDrawing drawing(kSide, {}, 8);
  drawing.Add(bend);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.ofKind[VekHRVSharpEdge].visible, (2 + std::numbers::pi) * kRadius, 0.05);
}

// It hides the outline of the rounding behind it, though by less than a cell.
TEST(RasterLines, OfARoundingStayHiddenBehindWhatStandsInIt) {
  const TopoDS_Shape base = bodies::Filleted(bodies::Cuboid(20, 20, 10), 3),
                     button = bodies::Moved(bodies::Cuboid(10, 10, 2), 5, 2.92, 9);
  RasterDrawing drawing(kFront, {10, 0, 5}, 60);
  drawing.Add(base);
  drawing.Add(button);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible(), MeasureEngine({base, button}, kFront).visible, 1);
}

// Else whoever deletes the line finds another one below it, for each body of a row.
TEST(RasterLines, OfEqualBodiesBehindEachOtherAreDrawnOnce) {
  RasterDrawing drawing(kFront, {0, 0, 5}, 60);
  for (int i = 0; i < 4; ++i)
    drawing.Add(bodies::Cylinder(gp_Ax2({0, 20.0 * i, 0}, {0, 0, 1}), 6, 10), false);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible(), 2 * (10 + 12), 0.5);
}

// The first one hides the others as they are. So its hidden lines lie over theirs, but it may not want them.
TEST(RasterLines, OfEqualBodiesBehindEachOtherAreHiddenOnesOnRequest) {
  const VekGeoFactory_var factory = VekCreateGeoFactory();
  const VekI3DGeoVisu_var shown = vek::kernel::CreateBody(factory, bodies::Plate(1));
  for (const bool wantsHidden : {false, true}) {
    RasterDrawing drawing(kFront, {10, 10, 5}, 60);
    Vek3DBagRep* bags[] = {Vek3DBagRep::CreateRep(), Vek3DBagRep::CreateRep()};
    for (int i : {0, 1}) {
      bags[i]->AddChild(*shown->GetRep());
      bags[i]->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(0, 50 * i, 0)});
      drawing.engine.AddBody(bags[i], wantsHidden && i == 1);
    }
    drawing.engine.Compute();
    EXPECT_EQ(drawing.bodies.front(), 1);
    EXPECT_EQ(drawing.bodies.back(), wantsHidden ? 2 : 1);
    EXPECT_EQ(drawing.Hidden() > 0, wantsHidden);
    for (Vek3DBagRep* bag : bags) bag->Destroy();
  }
}

// Equal bodies are read once. Only where they stand tells them apart.
TEST(RasterLines, OfEqualBodiesAreAlike) {
  const VekGeoFactory_var factory = VekCreateGeoFactory();
  const VekI3DGeoVisu_var shown = vek::kernel::CreateBody(factory, bodies::Bolt());
  std::vector<double> lengths;
  for (const bool isEqual : {true, false}) {
    RasterDrawing drawing(kIsometric, {30, 0, 0}, 150);
    std::vector<Vek3DBagRep*> bags;
    for (int i = 0; i < 4; ++i) {
      Vek3DBagRep* bag = bags.emplace_back(Vek3DBagRep::CreateRep());
      if (isEqual) {
        bag->AddChild(*shown->GetRep());
        bag->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(20 * i, 0, 0)});
        drawing.engine.AddBody(bag, true);
      } else {
        drawing.Add(bodies::Moved(bodies::Bolt(), 20 * i, 0, 0));
      }
    }
    drawing.engine.Compute();
    EXPECT_EQ(drawing.bodies.back(), 4);
    lengths.push_back(drawing.Visible());
    for (Vek3DBagRep* bag : bags) bag->Destroy();
  }
  EXPECT_GT(lengths[0], 100);
  EXPECT_NEAR(lengths[0], lengths[1], 0.01 * lengths[1]);
}

// Watches and ships. The triangles of the latter must not fill the memory.
TEST(RasterLines, OfTinyAndHugeBodiesAreRound) {
  for (double radius : {0.02, 20.0, 20000.0}) {
    SCOPED_TRACE(radius);
    RasterDrawing drawing(kIsometric, {}, 3 * radius);
    drawing.Add(BRepPrimAPI_MakeSphere(radius).Shape());
    drawing.engine.Compute();
    EXPECT_NEAR(drawing.Visible() / radius, 2 * std::numbers::pi, 0.05);
  }
}

// Tile by tile, without anything to be seen of their borders.
TEST(RasterLines, GrowFinerByLevel) {
  RasterDrawing drawing(kIsometric, {10, 10, 5}, 90);
  drawing.Add(bodies::Plate(2));
  std::vector<int> calls;
  for (int level : {1, 2, 3}) {
    for (auto& sum : drawing.ofKind) sum = {};
    drawing.engine.SetTiledHRVMode(1);
    drawing.engine.SetMaxTileDichotomyLevel(level);
    drawing.engine.Compute();
    calls.push_back(drawing.ofKind[0].calls);
    EXPECT_NEAR(drawing.Visible(), MeasureEngine({bodies::Plate(2)}, kIsometric).visible, 1.5 / level);
  }
  for (int level : {1, 2}) EXPECT_NEAR(calls[level], calls[0], 4);
}

TEST(RasterLines, HiddenOnesComeOnRequest) {
  for (int occlusion : {0, 1}) {
    RasterDrawing drawing(kIsometric, {10, 10, 5}, 90);
    drawing.Add(bodies::Cuboid(10, 10, 10), false);
    drawing.Add(bodies::Moved(bodies::Cuboid(10, 10, 10), 20, 20, 0), true);
    drawing.engine.SetOcclusion(occlusion);
    drawing.engine.Compute();
    EXPECT_EQ(drawing.Hidden() > 0, occlusion == 0);
    EXPECT_EQ(drawing.ofKind[0].calls, occlusion ? 18 : 21);
  }
}

// Who hears of a line finds its source by the body's tag, and closes the cuts of solids only.
TEST(RasterLines, KnowTheirBodies) {
  RasterDrawing drawing(kIsometric, {10, 10, 5}, 90);
  VekRep* solid = drawing.Add(bodies::Cuboid(10, 10, 10));
  VekRep* skin = drawing.Add(BRepPrimAPI_MakeBox(10, 10, 10).Shell());
  drawing.engine.Compute();
  ASSERT_EQ(drawing.groups.size(), drawing.bodies.size());
  for (std::size_t i = 0; i < drawing.groups.size(); ++i) {
    VekGeometry_var body = (drawing.bodies[i] == 1 ? solid : skin)->GetModelObject();
    EXPECT_EQ(drawing.groups[i], body->GetPersistentTag());
  }
  EXPECT_EQ(solid->GetGraphicAttributeSet().GetKind(), VekGraphicAttributeSet::kSolid);
  EXPECT_EQ(skin->GetGraphicAttributeSet().GetKind(), VekGraphicAttributeSet::kSkin);
}

// Of the two halves of a cut the other area takes one, whichever stands first.
TEST(RasterLines, OfACutEndWhereAnotherAreaTakesTheMaterial) {
  for (bool cutsFirst : {true, false}) {
    SCOPED_TRACE(cutsFirst);
    RasterDrawing drawing(kFront, {10, 10, 5}, 60);
    drawing.Add(bodies::Plate(1));
    VekMathAxis cut, side;
    cut.Set({10, 10, 5}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
    side.Set({10, 10, 5}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
    if (!cutsFirst) drawing.engine.AddPlanarClippingArea(side, 50, 50, 0);
    int area = drawing.engine.AddPlanarClippingArea(cut, 50, 50, 0);
    if (cutsFirst) drawing.engine.AddPlanarClippingArea(side, 50, 50, 0);
    drawing.engine.Compute();
    EXPECT_NEAR(drawing.lengthsOfAreas[area], 28, 0.5);
  }
}

// A cut through the hole shows its outline; the material keeps what is behind it from being seen.
TEST(RasterLines, StopAtAClippingArea) {
  RasterDrawing drawing(kFront, {10, 10, 5}, 60);
  drawing.Add(bodies::Plate(1));
  VekMathAxis axis;
  axis.Set({10, 10, 5}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  int area = drawing.engine.AddPlanarClippingArea(axis, 50, 50, 0);
  EXPECT_GT(area, 0);
  drawing.engine.Compute();
  // Two rectangles of 4 x 10, and between them the rims of the hole.
  EXPECT_NEAR(drawing.ofKind[3].visible, 2 * 28, 0.5);
  EXPECT_NEAR(drawing.Visible(), 2 * 12, 0.5);

  // Nothing of the front half is left, but the spared body stands whole before the cut.
  EXPECT_EQ(drawing.engine.Look({3, -50, 5}).cut, area);
  EXPECT_EQ(drawing.engine.Look({3, -50, 5}).point.GetY(), 10);
  EXPECT_EQ(drawing.engine.Look({10, 0, 5}).cut, 0);
  EXPECT_EQ(drawing.engine.Look({30, 0, 5}).body, 0);
  drawing.Add(bodies::Moved(bodies::Cuboid(2, 2, 2), 2, 5, 4));
  drawing.engine.SpareBody(area, 2);
  drawing.engine.Compute();
  EXPECT_EQ(drawing.engine.Look({3, 0, 5}).body, 2);
  EXPECT_EQ(drawing.engine.Look({3, 0, 5}).cut, 0);

  drawing.engine.RemovePlanarClippingArea();
  for (auto& sum : drawing.ofKind) sum = {};
  drawing.engine.Compute();
  EXPECT_EQ(drawing.ofKind[3].calls, 0);
  EXPECT_NEAR(drawing.Visible(), 60, 0.5);
}

// The pin stays whole, and its outline lies in the plane of the cut.
TEST(RasterLines, OfAPinThatFillsItsHoleAreSeen) {
  RasterDrawing drawing(kFront, {10, 10, 5}, 60);
  drawing.Add(bodies::Plate(1));
  drawing.Add(bodies::Cylinder(gp_Ax2({10, 10, 0}, {0, 0, 1}), 6, 10));
  VekMathAxis axis;
  axis.Set({10, 10, 5}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  drawing.engine.SpareBody(drawing.engine.AddPlanarClippingArea(axis, 50, 50, 0), 2);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.ofKind[2].visible, 20, 0.5);
}

// Behind the cut, the pocket leaves a sheet that is much thinner than a cell.
TEST(RasterLines, ThatACutHidesAreNotSeen) {
  RasterDrawing drawing(kFront, {10, 10, 5}, 60);
  drawing.Add(bodies::Cut(bodies::Cuboid(20, 20, 10), bodies::Moved(bodies::Cuboid(8, 20, 4), 6, 10.01, 3)));
  VekMathAxis axis;
  axis.Set({10, 10, 5}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  drawing.engine.AddPlanarClippingArea(axis, 50, 50, 0);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.Visible() + drawing.ofKind[3].visible, 60, 0.5);
  EXPECT_NEAR(drawing.Hidden(), 24, 0.5);
}

// The wall at which the pocket begins bounds what the cut takes.
TEST(RasterLines, ShowThePocketThatACutOpensAlongItsWall) {
  RasterDrawing drawing(kFront, {10, 10, 5}, 60);
  drawing.Add(bodies::Cut(bodies::Cuboid(20, 20, 10), bodies::Moved(bodies::Cuboid(8, 5, 20), 6, 10, -5)));
  VekMathAxis axis;
  axis.Set({10, 10, 5}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  drawing.engine.AddPlanarClippingArea(axis, 50, 50, 0);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.engine.Look({10, 0, 5}).point.GetY(), 15, 0.01);
}

// A block with a roof on its right half that rises from the front to the back. At the front end, which the
// cut leaves, the edge of the roof alone would count as smooth.
TEST(RasterLines, OfWhatACutLeavesAreAsSharpAsBefore) {
  BRepOffsetAPI_ThruSections loft(true, true);
  for (const double y : {0.0, 20.0}) {
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, z] : {std::pair(0.0, 0.0), {20, 0}, {20, 10 + 0.1 * y}, {10, 10}, {0, 10}})
      outline.Add(gp_Pnt(x, y, z));
    outline.Close();
    loft.AddWire(outline);
  }
  RasterDrawing drawing(kTop, {10, 10, 5}, 40);
  drawing.Add(loft.Shape());
  VekMathAxis axis;
  axis.Set({10, 1, 5}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0});
  drawing.engine.AddPlanarClippingArea(axis, 50, 50, 0);
  drawing.engine.Compute();
  EXPECT_NEAR(drawing.ofKind[VekHRVSharpEdge].visible, 20 + 3 * 1, 0.2);
}

// A cut along a face of the body takes all of it, or nothing.
TEST(RasterLines, OfACutAreNoneWhereTheBodyEnds) {
  struct {
    double height;
    int edges;
    bool isSeen, isCut;
  } cases[] = {{0, 0, false, false}, {4, 4, true, true}, {10, 0, true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.height);
    RasterDrawing drawing(kIsometric, {5, 5, 5}, 40);
    drawing.Add(bodies::Cuboid(10, 10, 10));
    VekMathAxis axis;
    axis.Set({0, 0, c.height}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    drawing.engine.AddPlanarClippingArea(axis, 50, 50, 0);
    drawing.engine.Compute();
    EXPECT_EQ(drawing.ofKind[3].calls, c.edges);
    EXPECT_EQ(drawing.Visible() > 0, c.isSeen);
    const VekHRVComputer::Sight sight = drawing.engine.Look({5, 5, c.height});
    EXPECT_EQ(sight.body != 0, c.isSeen);
    EXPECT_EQ(sight.cut != 0, c.isCut);
  }
}

}  // namespace
