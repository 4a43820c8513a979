// Solids that are cut along the walls of a tool, without the kernel's help.
#include "platform/geometry/wall_splitter.h"

#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepGProp.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <GProp_GProps.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <gp_Cylinder.hxx>
#include <gp_Pln.hxx>

#include "platform/geometry/face_pieces.h"
#include "platform/geometry/nearby_boolean.h"
#include "platform/geometry/section_edge.h"
#include "platform/geometry/side_check.h"
#include "tests/geometry/kernel_shapes.h"

using namespace vek::geometry;

static double MeasureVolume(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::VolumeProperties(shape, properties);
  return properties.Mass();
}

// How many of the faces of an operand live on, whole or in pieces.
static int CountLeft(const TopoDS_Shape& operand, const Outcome& outcome) {
  TopTools_IndexedMapOfShape left;
  TopExp::MapShapes(outcome.shape, TopAbs_FACE, left);
  int count = 0;
  for (TopExp_Explorer face(operand, TopAbs_FACE); face.More(); face.Next()) {
    const TopTools_ListOfShape& pieces = outcome.history->Modified(face.Current());
    for (const TopoDS_Shape& piece : pieces) count += left.Contains(piece);
    count += pieces.IsEmpty() && left.Contains(face.Current());
  }
  return count;
}

TEST(WallSplitter, LeavesSoundSolidsOnBothSides) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(-6, -5, 0), gp_Pnt(7, 5, 12)).Shape(),
                     bore = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(1, 0, -1), gp::DZ()), 3, 20).Shape();
  const struct {
    const char* name;
    TopoDS_Shape shape;
  } solids[] = {
      {"a twisted bar", TwistedBar(2)},
      {"a rod", BRepPrimAPI_MakeCylinder(5, 12).Shape()},
      {"a cone", BRepPrimAPI_MakeCone(5, 0, 12).Shape()},
      {"a ring", BRepPrimAPI_MakeTorus(gp_Ax2(gp_Pnt(0, 0, 6), gp::DZ()), 5, 2).Shape()},
      {"a block with a bore", BRepAlgoAPI_Cut(block, bore).Shape()},
  };
  const struct {
    const char* name;
    TopoDS_Shape shape;
  } tools[] = {
      {"in the axis, where seams and corners lie",
       BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -50), gp_Pnt(50, 0, 50)).Shape()},
      {"off the axis", BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -50), gp_Pnt(50, 1.7, 50)).Shape()},
      {"across", BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -50), gp_Pnt(50, 50, 5.3)).Shape()},
      {"slanting", Prism({{-50, -40, -50}, {50, 31, -50}, {50, -90, -50}}, {3, 0, 100})},
      {"in steps",
       Prism({{-50, -50, -50}, {50, -50, -50}, {50, -1, -50}, {1, -1, -50}, {1, 2, -50}, {-50, 2, -50}},
             {0, 0, 100})},
      {"down to the middle", BRepPrimAPI_MakeBox(gp_Pnt(-2.1, -50, 3), gp_Pnt(2.3, 0, 8.2)).Shape()},
  };
  for (const auto& [solidName, solid] : solids)
    for (const auto& [toolName, tool] : tools) {
      SCOPED_TRACE(std::string(solidName) + ", " + toolName);
      const auto common = CombineAtWalls(Operation::Common, tool, solid),
                 rest = CombineAtWalls(Operation::Cut, solid, tool);
      ASSERT_TRUE(common && rest);
      const double whole = MeasureVolume(solid);
      EXPECT_NEAR(MeasureVolume(common->shape) + MeasureVolume(rest->shape), whole, 2e-3 * whole);
      EXPECT_TRUE(StaysOnSide(common->shape, Operation::Common, tool, 0));
      EXPECT_TRUE(StaysOnSide(rest->shape, Operation::Cut, tool, 0));
      for (const Outcome& outcome : {*common, *rest}) {
        EXPECT_GT(CountLeft(tool, outcome), 0);
        TopTools_IndexedMapOfShape faces;
        TopExp::MapShapes(outcome.shape, TopAbs_FACE, faces);
        EXPECT_EQ(CountLeft(tool, outcome) + CountLeft(solid, outcome), faces.Extent());
      }
    }
}

// Seen from its end, a thread may run along the corner of a breakout.
TEST(WallSplitter, StepsAsideWhereAnEdgeOfTheToolRunsAlongAFace) {
  const TopoDS_Shape rod = BRepPrimAPI_MakeCylinder(5, 12).Shape(),
                     tool = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -50), gp_Pnt(3, 4, 50)).Shape();
  const auto rest = CombineAtWalls(Operation::Cut, rod, tool);
  ASSERT_TRUE(rest);
  const double volume = MeasureVolume(BRepAlgoAPI_Cut(rod, tool).Shape());
  EXPECT_NEAR(MeasureVolume(rest->shape), volume, 0.03 * volume);
}

// For threads on which the kernel's meshes lead astray.
TEST(WallSplitter, FindsTheSameWaysOnMeshesOfOurOwn) {
  const auto listFaces = [](const TopoDS_Shape& solid) {
    std::vector<TopoDS_Face> faces;
    for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
      faces.push_back(TopoDS::Face(face.Current()));
    return faces;
  };
  const std::vector<TopoDS_Face> bar = listFaces(TwistedBar(2)),
                                 walls = listFaces(
                                     BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -50), gp_Pnt(50, 1.7, 50)).Shape());
  const auto measureWays = [&](bool isOurs) {
    const Handle(BRepTools_History) history = SplitAtWalls(bar, walls, {0.2, isOurs});
    double length = 0;
    for (const TopoDS_Face& face : bar)
      for (const TopoDS_Shape& way : history->Generated(face))
        length += GCPnts_AbscissaPoint::Length(BRepAdaptor_Curve(TopoDS::Edge(way)));
    return length;
  };
  const double length = measureWays(false);
  EXPECT_GT(length, 30);
  EXPECT_NEAR(measureWays(true), length, 1e-3);
}

static TopoDS_Edge MakeEdge(const gp_Pnt2d& from, const gp_Pnt2d& to) {
  return BRepBuilderAPI_MakeEdge(gp_Pnt(from.X(), from.Y(), 0), gp_Pnt(to.X(), to.Y(), 0));
}

// A letter that ends at the rim of its face has a corner there.
TEST(FacePieces, KeepHolesThatTouchTheirBorder) {
  const Outline square = {{0, 0}, {4, 0}, {4, 4}, {0, 4}};
  const struct {
    const char* name;
    Outline hole;  // its first corner lies on the border
  } cases[] = {{"left", {{0, 2}, {1, 3}, {1, 1}}},
               {"right", {{4, 2}, {3, 1}, {3, 3}}},
               {"below", {{2, 0}, {1, 1}, {3, 1}}},
               {"above", {{2, 4}, {3, 3}, {1, 3}}},
               {"with most corners", {{1, 1}, {2, 4}, {4, 2}}}};
  for (const auto& [name, hole] : cases) {
    SCOPED_TRACE(name);
    std::vector<Arc> arcs;
    const auto addRing = [&](int kind, const Outline& corners) {
      const int count = static_cast<int>(corners.size());
      for (int i = 0; i < count; ++i) {
        const gp_Pnt2d &from = corners[i], &to = corners[(i + 1) % count];
        arcs.push_back({MakeEdge(from, to), {kind, i}, {kind, (i + 1) % count}, {from}});
      }
    };
    addRing(0, square);
    addRing(1, hole);
    const std::vector<TopoDS_Face> pieces = SplitAlong(arcs, BRepBuilderAPI_MakeFace(gp_Pln()));
    ASSERT_EQ(pieces.size(), 1);
    EXPECT_EQ(pieces[0].NbChildren(), 2);
  }
}

// A wall that all but touches the border may run beside the face: what it cuts off there is inside out.
TEST(FacePieces, KeepWhatAWayRunsAround) {
  const struct {
    const char* name;
    Outline border;
    int from, to;  // corners between which the wall runs
    gp_Pnt2d beside;
  } cases[] = {{"a film along an edge", {{0, 0}, {4, 0}, {2, 3}}, 0, 1, {2, -1e-4}},
               {"a corner", {{0, 0}, {4, 0}, {4, 3.9}, {4, 4}, {3.9, 4}, {0, 4}}, 2, 4, {4.1, 4.1}}};
  for (const auto& [name, border, from, to, beside] : cases) {
    SCOPED_TRACE(name);
    const int count = static_cast<int>(border.size());
    std::vector<Arc> arcs;
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      arcs.push_back({MakeEdge(border[i], border[next]), {0, i}, {0, next}, {border[i]}});
    }
    const TopoDS_Edge way = MakeEdge(border[from], border[to]);
    arcs.push_back({way, {0, from}, {0, to}, {border[from], beside}, true});
    arcs.push_back({TopoDS::Edge(way.Reversed()), {0, to}, {0, from}, {border[to], beside}, true});
    const std::vector<TopoDS_Face> pieces = SplitAlong(arcs, BRepBuilderAPI_MakeFace(gp_Pln()));
    ASSERT_EQ(pieces.size(), 2);
    for (const TopoDS_Face& piece : pieces) EXPECT_EQ(piece.NbChildren(), 1);
  }
}

// As on narrow flanks of threads.
TEST(SectionEdges, GoStraightOnWhereAMeshLeadsBackAndForth) {
  const TopoDS_Face pipe = BRepBuilderAPI_MakeFace(gp_Cylinder(gp::XOY(), 5), 0, 1, 0, 1);
  const BRepAdaptor_Surface surface(pipe);
  const struct {
    const char* name;
    gp_Pln plane;
    gp_Pnt2d start, end;
    double length;
  } cases[] = {{"along", gp_Pln(gp::Origin(), gp_Dir(1, -1, 0)), {0.785, 0}, {0.785, 1}, 1},
               {"across", gp_Pln({0, 0, 0.5}, gp::DZ()), {0, 0.5}, {1, 0.5}, 5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<FacePoint> points;
    for (const double share : {0.0, -0.3, 0.3, 0.6, 0.45, 0.2, 0.7, 0.9, 1.2, 1.5, 1.0})
      points.push_back(FindInPlane(surface, c.plane, c.start.XY() * (1 - share) + c.end.XY() * share));
    const TopoDS_Edge edge =
        MakeSectionEdge(surface, c.plane, points, BRepBuilderAPI_MakeVertex(points.front().point),
                        BRepBuilderAPI_MakeVertex(points.back().point));
    const BRepAdaptor_Curve curve(edge);
    EXPECT_NEAR(GCPnts_AbscissaPoint::Length(curve), c.length, 1e-3);
    EXPECT_LT(BRep_Tool::Tolerance(edge), 1e-3);
  }
}

// As details are cut.
TEST(WallSplitter, MakesWayForRoundTools) {
  const TopoDS_Shape bar = TwistedBar(2),
                     round = BRepPrimAPI_MakeCylinder(gp_Ax2({3, -20, 8}, gp::DY()), 3, 40).Shape();
  const Outcome cut = CombineShapes(Operation::Common, round, bar);
  const auto allButRound = CombineAtRoundWall(bar, round);
  ASSERT_TRUE(allButRound);
  const double volume = MeasureVolume(allButRound->shape);
  EXPECT_NEAR(MeasureVolume(cut.shape), volume, 5e-3 * volume);
  for (const Outcome& outcome : {cut, *allButRound}) {
    TopTools_IndexedMapOfShape faces;
    TopExp::MapShapes(outcome.shape, TopAbs_FACE, faces);
    EXPECT_GT(CountLeft(round, outcome), 0);
    EXPECT_EQ(CountLeft(round, outcome) + CountLeft(bar, outcome), faces.Extent());
  }
  EXPECT_FALSE(CombineAtRoundWall(bar, BRepPrimAPI_MakeBox(9, 9, 9).Shape()));
}

// Of a lead screw, edges hold the way around a hundred turns. Views cut its mesh then.
TEST(WallSplitter, IsNotFollowedByTheKernelWhereThatTakesMinutes) {
  constexpr int kKnots = 10000;
  const TopoDS_Shape bar = TwistedBar(2), ball = BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 8), 2).Shape();
  EXPECT_GT(MeasureVolume(bar), MeasureVolume(CombineShapes(Operation::Cut, bar, ball).shape));
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(bar, TopAbs_EDGE, edges);
  for (int edge = 1; edge <= edges.Extent(); ++edge) {
    double first = 0, last = 0;
    const auto curve =
        Handle(Geom_BSplineCurve)::DownCast(BRep_Tool::Curve(TopoDS::Edge(edges(edge)), first, last));
    if (curve.IsNull()) continue;
    TColStd_Array1OfReal knots(1, kKnots);
    for (int i = 1; i <= kKnots; ++i) knots(i) = first + (last - first) * i / (kKnots + 1);
    TColStd_Array1OfInteger once(1, kKnots);
    once.Init(1);
    curve->InsertKnots(knots, once);
  }
  EXPECT_THROW(CombineShapes(Operation::Cut, bar, ball), Standard_Failure);
}
