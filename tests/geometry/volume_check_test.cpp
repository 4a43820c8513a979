// What a cut of a solid must leave, whatever shape the tool has.
#include "platform/geometry/volume_check.h"

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <GCE2d_MakeSegment.hxx>
#include <gp_Pln.hxx>

#include "platform/geometry/side_check.h"
#include "tests/geometry/kernel_shapes.h"

using namespace vek::geometry;

static TopoDS_Shape BlockWithHole() {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(20, 10, 8)).Shape(),
                     hole = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(10, 5, -1), gp::DZ()), 3, 10).Shape();
  return BRepAlgoAPI_Cut(block, hole).Shape();
}

TEST(VolumeCheck, KnowsWhatACutOfARoughSolidLeaves) {
  const struct {
    const char* name;
    TopoDS_Shape tool;
  } cases[] = {
      {"a plane", BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -50), gp_Pnt(50, 4, 50)).Shape()},
      {"steps",
       Prism({{-50, -50, -50}, {50, -50, -50}, {50, 3, -50}, {10, 3, -50}, {10, 7, -50}, {-50, 7, -50}},
             {0, 0, 100})},
      {"an open corner", BRepPrimAPI_MakeBox(gp_Pnt(8, -50, 5), gp_Pnt(50, 6, 50)).Shape()},
      {"a column", BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(6, 3, 2), gp::DZ()), 4, 50).Shape()},
      {"a slanting plane", Prism({{-50, -40, -50}, {50, 30, -50}, {50, -90, -50}}, {0, 0, 100})},
  };
  const TopoDS_Shape exact = BlockWithHole(), rough = BlockWithHole();
  for (TopExp_Explorer edge(rough, TopAbs_EDGE); edge.More(); edge.Next())
    BRep_Builder().UpdateEdge(TopoDS::Edge(edge.Current()), 1e-3);
  for (const auto& [name, tool] : cases) {
    SCOPED_TRACE(name);
    const TopoDS_Shape rest = BRepAlgoAPI_Cut(exact, tool).Shape(),
                       common = BRepAlgoAPI_Common(exact, tool).Shape();
    VolumeCheck cut(Operation::Cut, rough, tool), within(Operation::Common, rough, tool),
        turned(Operation::Common, tool, rough);
    EXPECT_TRUE(cut.IsRight(rest));
    EXPECT_TRUE(within.IsRight(common));
    EXPECT_TRUE(turned.IsRight(common));
    for (const TopoDS_Shape& wrong : {exact, TopoDS_Shape()}) {
      EXPECT_FALSE(cut.IsRight(wrong));
      EXPECT_FALSE(within.IsRight(wrong));
    }
    EXPECT_TRUE(VolumeCheck(Operation::Cut, exact, tool).IsRight({})) << "exact solids are not looked at";
  }
  const TopoDS_Shape &column = cases[3].tool, common = BRepAlgoAPI_Common(exact, column).Shape();
  for (VolumeCheck sound :
       {VolumeCheck(Operation::Common, exact, column), VolumeCheck(Operation::Common, column, exact)}) {
    EXPECT_TRUE(sound.IsRight(common));
    EXPECT_FALSE(sound.IsRight(exact)) << "it reaches out of the column";
  }
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 0), 5).Shape();
  EXPECT_TRUE(VolumeCheck(Operation::Cut, rough, ball).IsRight({})) << "of a ball it can't tell";
  VolumeCheck ofBall(Operation::Common, rough, ball);
  EXPECT_TRUE(ofBall.IsRight(BRepAlgoAPI_Common(exact, ball).Shape()));
  EXPECT_FALSE(ofBall.IsRight(ball)) << "but the whole ball reaches out of the block";
}

// The crest of a thread, and a wing beside it. Between the axis and the crest lies a third of its area times
// its radius; the wing lies in a plane with the axis, and adds nothing.
TEST(VolumeCheck, MeasuresFacesThatTurnRoundAndRound) {
  constexpr double kRadius = 5, kWidth = 2, kEnd = 100 * std::numbers::pi;
  const Handle(Geom_CylindricalSurface) around = new Geom_CylindricalSurface(gp::XOY(), kRadius);
  const gp_Pnt2d corners[] = {{0, 0}, {kEnd, 150}, {kEnd, 150 + kWidth}, {0, kWidth}};
  const BRep_Builder builder;
  TopoDS_Wire border;
  builder.MakeWire(border);
  for (int i = 0; i < 4; ++i)
    builder.Add(border,
                BRepBuilderAPI_MakeEdge(GCE2d_MakeSegment(corners[i], corners[(i + 1) % 4]).Value(), around));
  TopoDS_Face crest;
  builder.MakeFace(crest, around, 1e-7);
  builder.Add(crest, border);
  TopoDS_Compound both;
  builder.MakeCompound(both);
  builder.Add(both, crest);
  builder.Add(both, BRepBuilderAPI_MakeFace(gp_Pln(gp::Origin(), gp::DY()), 5, 90, 0, 150).Face());
  EXPECT_NEAR(GetVolume(both), kRadius * kRadius * kEnd * kWidth / 3, 1e-3);
}

// The corners of a rod lie on one side of the cut, all of them.
TEST(SideCheck, SeesWhatWasNotCut) {
  const TopoDS_Shape rod = BRepPrimAPI_MakeCylinder(3, 20).Shape(),
                     tool = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -50), gp_Pnt(50, -1, 50)).Shape();
  EXPECT_TRUE(StaysOnSide(BRepAlgoAPI_Cut(rod, tool).Shape(), Operation::Cut, tool, 0));
  EXPECT_TRUE(StaysOnSide(BRepAlgoAPI_Common(rod, tool).Shape(), Operation::Common, tool, 0));
  EXPECT_FALSE(StaysOnSide(rod, Operation::Cut, tool, 0));
  EXPECT_FALSE(StaysOnSide(rod, Operation::Common, tool, 0));
  const TopoDS_Shape beside = BRepPrimAPI_MakeBox(gp_Pnt(0, -1.005, 0), gp_Pnt(9, 9, 9)).Shape();
  EXPECT_FALSE(StaysOnSide(beside, Operation::Cut, tool, 0));
  EXPECT_TRUE(StaysOnSide(beside, Operation::Cut, tool, 0.01)) << "both count as one plane";
}
