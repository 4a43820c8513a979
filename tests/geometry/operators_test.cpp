// Prisms, Booleans, skins, wires and copies, and the journals that follow faces through them.
#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_BezierCurve.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetCurve.hxx>
#include <Geom_Plane.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array1OfPnt2d.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <functional>
#include <utility>
#include <vector>

#include "platform/geometry/kernel.h"
#include "platform/geometry/side_by_side.h"
#include "platform/runtime/documents.h"
#include "tests/geometry/shapes.h"

namespace {

// Runs the operators on small bodies whose volume, area, box or number of faces can be worked out
// by hand, and compares the results with these numbers. An operator created with the fixture's
// data writes into its one journal what became of which face; the tests then walk that journal
// forwards with Lasts and backwards with Firsts. An operator must have run before its result or
// the journal says anything about it. Each test gets a fresh fixture and so an empty journal, but
// the cases that loop inside one test share it.
class Operators : public testing::Test, protected Shapes {
 protected:
  // The faces that the object has become.
  VekListPtrVekGeometry Lasts(VekGeometry* object) {
    // The list counts from 1. It is empty for an object that was deleted, and holds the object
    // itself if the journal never met it, so a caller that reads the first entry needs to know
    // which case it is in.
    VekListPtrVekGeometry images;
    journal.FindLasts(object, images);
    return images;
  }
  // The request goes to the journal as it is. With the default 0, a face left by a tool is traced
  // past the tool's own face, back to the line of the contour that the tool was made from.
  VekListPtrVekGeometry Firsts(VekGeometry* object, int request = 0) {
    VekListPtrVekGeometry ancestors;
    journal.FindFirsts(object, ancestors, request);
    return ancestors;
  }
  // Each face of the result has one ancestor, in one of two bodies.
  void CheckSources(VekBody* result, VekBody* first, VekBody* second) {
    VekListPtrVekFace faces;
    result->GetCells(2, faces);
    for (VekFace* face : faces) {
      // A fatal failure here leaves only this helper, not the test that called it, so callers wrap
      // the call in ASSERT_NO_FATAL_FAILURE. The size is checked first because the next statement
      // reads the first entry.
      ASSERT_EQ(Firsts(face).Size(), 1);
      const VekCell_var source = Firsts(face)[1];
      EXPECT_TRUE(source->BelongsTo(first) || source->BelongsTo(second));
    }
  }
  VekZulJournalList journal;
  // Keeps the address of the journal above. A test that wants to start afresh must assign a new
  // value to that member, as the test of many features does; operators then go on writing to the
  // same place.
  VekTopData data{nullptr, &journal};
};

}  // namespace

TEST_F(Operators, APrismKnowsWhereItsFacesComeFrom) {
  // The contour lies at z = 5, between the limits at -10 and 20 but on neither. The box expected
  // below therefore shows that the caps come from the planes and not from where the contour was
  // drawn.
  VekListPtrVekGeometry contour = Polygon({{0, 0, 5}, {40, 0, 5}, {40, 30, 5}, {0, 30, 5}});
  VekPlane *low = Level(-10), *high = Level(20);
  VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(factory, &data, {0, 0, 1}, contour, low));
  prism->SetOption(1);
  prism->SetLimit(0, low, 0);
  prism->SetLimit(1, high, 0);
  prism->Run();
  VekBody_var box = prism->GetResult();
  ASSERT_TRUE(box);
  EXPECT_EQ(box->GetDimension(), 3);
  ExpectNear(BoxOf(box).GetLow(), {0, 0, -10});
  ExpectNear(BoxOf(box).GetHigh(), {40, 30, 20});

  // Each line leads to its side face, each plane to its cap, and the journal lists nothing else as made.
  struct {
    VekGeometry* source;
    VekMathVector outwards;
  } cases[] = {{contour[1], {0, -1, 0}}, {contour[2], {1, 0, 0}}, {contour[3], {0, 1, 0}},
               {contour[4], {-1, 0, 0}}, {low, {0, 0, -1}},       {high, {0, 0, 1}}};
  for (const auto& c : cases) {
    VekListPtrVekGeometry images = Lasts(c.source);
    ASSERT_EQ(images.Size(), 1);
    VekFace_var face = images[1];
    ASSERT_TRUE(face && face->BelongsTo(box));
    VekMathVector normal;
    // The normal is expected to point out of the solid: the side over the first line lies at y = 0
    // and must answer with 0, -1, 0.
    EXPECT_EQ(face->GetNormalInside(normal), S_OK);
    ExpectNear(normal, c.outwards);
    EXPECT_EQ(Firsts(face)[1], c.source);
  }
  int made = 0;
  // The loop above would not notice surplus entries, so the items are counted too: four sides and
  // two caps make 6. Edges and vertices must not appear among them.
  for (VekZulJournalItem* item = journal.GetFirst(); item; item = item->GetNext())
    made += item->GetType() == 21;
  EXPECT_EQ(made, 6);
}

// Contours come in any order and direction, and limits may lie anywhere, also askew.
TEST_F(Operators, PrismsBetweenPlanes) {
  std::vector<VekMathPoint> square{{0, 0, 3}, {10, 0, 3}, {10, 10, 3}, {0, 10, 3}};
  // Its directions 1, 0, 1 and 0, 1, 0 through the point 5, 5, 20 give z = x + 15. Over the square
  // it climbs from 15 at x = 0 to 25 at x = 10, hence the upper bound of 25, and with the mean
  // height of 20 a volume of 100 * 20 = 2000.
  VekMathPlane tilted({5, 5, 20}, VekMathVector(1, 0, 1), VekMathVector(0, 1, 0));
  struct {
    const char* name;
    VekMathPlane from, to;
    double low, high, volume;
  } cases[] = {{"upwards",
                {{0, 0, 0}, VekMathVector(1, 0, 0), {0, 1, 0}},
                {{0, 0, 8}, VekMathVector(1, 0, 0), {0, 1, 0}},
                0,
                8,
                800},
               {"downwards",
                {{0, 0, 8}, VekMathVector(1, 0, 0), {0, 1, 0}},
                {{0, 0, 0}, VekMathVector(1, 0, 0), {0, 1, 0}},
                0,
                8,
                800},
               {"planes that look down",
                {{0, 0, 0}, VekMathVector(0, 1, 0), {1, 0, 0}},
                {{0, 0, 8}, VekMathVector(0, 1, 0), {1, 0, 0}},
                0,
                8,
                800},
               {"up to a tilted plane", {{0, 0, 0}, VekMathVector(1, 0, 0), {0, 1, 0}}, tilted, 0, 25, 2000}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Lines and planes are made anew for each case. The journal is shared by the whole loop, and a
    // source used for two prisms would have two images, where one is demanded below.
    VekListPtrVekGeometry contour;
    contour.Append(factory->CreateLine(square[0], square[1]));
    contour.Append(factory->CreateLine(square[2], square[1]));  // runs backwards
    contour.Append(factory->CreateLine(square[3], square[0]));  // comes too early
    contour.Append(factory->CreateLine(square[2], square[3]));
    VekPlane *from = factory->CreatePlane(c.from), *to = factory->CreatePlane(c.to);
    VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(factory, &data, {0, 0, 1}, contour, from));
    prism->SetLimit(0, from);
    prism->SetLimit(1, to);
    prism->Run();
    VekBody* body = prism->GetResult();
    EXPECT_EQ(Count(body, 2), 6);
    EXPECT_NEAR(BoxOf(body).GetZMin(), c.low, 1e-6);
    EXPECT_NEAR(BoxOf(body).GetZMax(), c.high, 1e-6);
    EXPECT_NEAR(VolumeOf(body), c.volume, 1e-6);
    // The lines that run backwards or come out of order have to lead to their side faces as well:
    // sorting the contour must not lose the link to the objects that the caller handed in.
    for (VekGeometry* source :
         {contour[1], contour[2], contour[3], contour[4], (VekGeometry*)from, (VekGeometry*)to}) {
      ASSERT_EQ(Lasts(source).Size(), 1);
      EXPECT_TRUE(body->BelongsTo(VekCell_var(Lasts(source)[1])));
    }
  }
  VekListPtrVekGeometry open = Polygon(square);
  // Without its fourth line the contour no longer closes. Creating the operator and setting a
  // limit still work; the error comes from Run, and it is an exception rather than a missing
  // result.
  open.RemovePosition(4);
  VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(factory, &data, {0, 0, 1}, open, Level(0)));
  prism->SetLimit(1, 10);
  EXPECT_THROW(prism->Run(), VekErrorPtr<VekTopOpInError>);
}

// A plate with a hole, and what each operation leaves of it.
TEST_F(Operators, BooleansLeaveWhatTheirNumbersSay) {
  // The drill reaches from z = -5 to 15 and so sticks out of the plate on both sides, which leaves
  // no caps that coincide. The common part is a cylinder of height 10 with 3 faces; the difference
  // has the 6 faces of the plate and the wall of the hole.
  VekBody *plate = Box({0, 0, 0}, {100, 60, 10}), *drill = Cylinder({50, 30, -5}, 10, 20);
  double bore = VekPI * 100 * 10;
  // Operation 2 keeps what is common and 3 subtracts the second body from the first. A
  // relimitation names the tool first: with 1 it keeps the part of the plate inside the drill,
  // with -1 the part outside. Both roads must arrive at the same volumes.
  struct {
    const char* name;
    std::function<VekBody*()> run;
    double volume;
    int faces;
  } cases[] = {
      {"dynamic, common",
       [&] { return RunOperator(VekPGMCreateDynBoolean(factory, &data, 2, plate, drill)); }, bore, 3},
      {"dynamic, difference",
       [&] { return RunOperator(VekZulCreateDynBoolean(factory, &data, 3, plate, drill)); }, 60000 - bore, 7},
      {"relimitation, common",
       [&] { return RunOperator(VekPGMCreateTopRelimitBody(factory, &data, drill, plate, 1)); }, bore, 3},
      {"relimitation, second without first",
       [&] { return RunOperator(VekPGMCreateTopRelimitBody(factory, &data, drill, plate, -1)); },
       60000 - bore, 7},
      {"top operator",
       [&] {
         // This operator gets its operands only at Run and hands the body back from there, so
         // RunOperator has no part in it.
         VekOwned<VekPGMTopBoolean> top(VekPGMCreateTopBooleanOperator(factory, &data));
         top->SetOption(1);
         return top->Run(drill, plate);
       },
       bore, 3},
      {"without an operand",
       [&] { return RunOperator(VekPGMCreateDynBoolean(factory, &data, 2, plate, nullptr)); }, 0, 0},
      {"with an empty one",
       [&] { return RunOperator(VekPGMCreateDynBoolean(factory, &data, 3, factory->CreateBody(), plate)); },
       0, 0},
      {"nothing in common",
       [&] {
         // The box starts at z = 50, far above the plate that ends at 10.
         return RunOperator(VekPGMCreateDynBoolean(factory, &data, 2, plate, Box({0, 0, 50}, {9, 9, 60})));
       },
       0, 0},
      {"nothing to take away",
       [&] {
         return RunOperator(VekPGMCreateDynBoolean(factory, &data, 3, plate, Box({0, 0, 50}, {9, 9, 60})));
       },
       60000, 6},
      {"all taken away",
       [&] {
         // The tool is larger than the plate by 1 on all sides, so no faces coincide and nothing
         // may remain.
         return RunOperator(
             VekPGMCreateDynBoolean(factory, &data, 3, plate, Box({-1, -1, -1}, {101, 61, 11})));
       },
       0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekBody* result = c.run();
    // An outcome without volume is a null pointer, not a body without cells. VolumeOf and Count
    // are called with that null as well and have to answer 0.
    EXPECT_EQ(result != nullptr, c.volume > 0);
    EXPECT_NEAR(VolumeOf(result), c.volume, 1e-3);
    EXPECT_EQ(Count(result, 2), c.faces);
    // Also where nothing was taken away the result is a body of its own, so that a caller may
    // remove it without losing the operand.
    EXPECT_NE(result, plate);
  }
  // An operation that is not offered is refused at creation with null, before there is anything to
  // run. The converter to polyhedral bodies answers in the same way.
  EXPECT_EQ(VekPGMCreateDynBoolean(factory, &data, 7, plate, drill), nullptr);
  EXPECT_EQ(VekPGMCreateConverterToPolyhedralBody(factory, &data, plate), nullptr);
}

// A cut beside the wall of a pocket opens it, as one along the wall does. Between them is no film that could
// be seen.
TEST_F(Operators, CutsRunAlongWallsThatAreRightBesideThem) {
  // The pocket spans x from 5 to 15 and y from 4 to 10, with its floor at z = 6. Its wall at y =
  // 10 is the one that the cuts below run along.
  VekBody* block = RunOperator(
      VekPGMCreateDynBoolean(factory, &data, 3, Box({0, 0, 0}, {20, 20, 10}), Box({5, 4, 6}, {15, 10, 12})));
  struct {
    double wall;  // before the cut
    // Kept is what lies beyond y = 10 + wall. If the cut counts as lying in the wall, the plane
    // there shows two faces, the old wall of the pocket and the new cut around it, which with the
    // five other sides makes 7. At 1e-3 the cut runs through solid material behind the wall and
    // leaves a single face, so 6.
    int faces;
  } cases[] = {{0, 7}, {1e-6, 7}, {5e-5, 7}, {1e-3, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.wall);
    VekBody* half = RunOperator(
        VekPGMCreateDynBoolean(factory, &data, 2, block, Box({-5, 10 + c.wall, -5}, {25, 25, 15})));
    EXPECT_EQ(Count(half, 2), c.faces);
  }
}

// The kernel then tears them open, or leaves nothing, and calls that a success.
TEST_F(Operators, RoundBodiesAreCutNextToTheirPolesAndTangents) {
  // The ball has radius 10. The volume of the ring is 2 * pi * pi * 20 * 5 * 5, so the 10 given to
  // Ring is the width of its section, not the radius. Its outermost point is at x = 25, and the
  // tool that starts at 25 - 1e-7 all but misses it.
  const double ball = VekPI * 4000 / 3, ring = 2 * VekPI * VekPI * 20 * 25;
  struct {
    const char* name;
    VekBody* body;
    double from, left;  // what lies beyond this x goes
    double whole;
  } cases[] = {
      {"a ball, all but in its middle", Ball(factory, 10), 1e-5, ball / 2, ball},
      {"on the other side", Ball(factory, 10), -1e-4, ball / 2, ball},
      {"a ring, all but beside it", Ring(factory, 20, 10), 25 - 1e-7, ring, ring},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekBody* tool = Box({c.from, -50, -50}, {50, 50, 50});
    // Difference and common part are both checked, since one of them may come out right while the
    // other is torn. The tolerance of 0.1 covers the offset from the middle: a slice of 1e-4
    // through the ball holds about 0.03.
    EXPECT_NEAR(VolumeOf(RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynDifference, c.body, tool))),
                c.left, 0.1);
    EXPECT_NEAR(VolumeOf(RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynCommon, c.body, tool))),
                c.whole - c.left, 0.1);
  }
}

// The cut touches one channel, and steps back in the axis of another one that crosses it. Whichever body is
// named first, no slit is left along the first channel.
TEST_F(Operators, StepsOfACutMayStandInTheAxisOfABore) {
  TopTools_ListOfShape blocks, channels;
  blocks.Append(BRepPrimAPI_MakeBox(120, 120, 60).Shape());
  // Two channels of radius 4 run along y at height 20, right through the block. Two more run along
  // x at height 24 and end inside it at x = 95. As the heights differ by 4, they cut into each
  // other where they cross.
  for (double at : {40, 60}) {
    channels.Append(BRepPrimAPI_MakeCylinder(gp_Ax2({at, -1, 20}, {0, 1, 0}), 4, 122).Shape());
    channels.Append(BRepPrimAPI_MakeCylinder(gp_Ax2({-1, at, 24}, {1, 0, 0}), 4, 96).Shape());
  }
  BRepAlgoAPI_Cut cut;
  cut.SetArguments(blocks);
  cut.SetTools(channels);
  cut.Build();
  VekBody* block = vek::kernel::CreateBody(factory, cut.Shape());
  // Seen from above, the tool covers y > 36 up to x = 60 and y > 72 beyond. The side at y = 36
  // touches the channel around y = 40 along a line, and the step at x = 60 contains the axis of
  // the channel there.
  const auto makeTool = [&](double low, double high) {
    return Sweep(
        Polygon({{-22, 130, 0}, {-22, 36, 0}, {60, 36, 0}, {60, 72, 0}, {130, 72, 0}, {130, 130, 0}}), low,
        high);
  };
  VekBody* behind = makeTool(-1, 61);
  // Lengths of channel inside the tool: the one at x = 40 counts from y = 36 to 120, so 84. The
  // one at x = 60 is halved between 36 and 72 and whole from there on, 18 + 48 = 66. Those along x
  // count up to the step, 60 each. The crossings are counted twice, which is why 5 percent is
  // allowed.
  const double channelsThere = VekPI * 16 * (84 + 66 + 60 + 60);
  for (const auto& [first, second] : {std::pair(behind, block), {block, behind}}) {
    VekBody* shown = RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynCommon, first, second));
    EXPECT_NEAR(VolumeOf(shown), (120 * 48 + 60 * 36) * 60 - channelsThere, 0.05 * channelsThere);
    VekListPtrVekFace faces;
    shown->GetCells(2, faces);
    EXPECT_EQ(faces.Size(), 13);
    ASSERT_NO_FATAL_FAILURE(CheckSources(shown, block, behind));
  }
  // Nor is a film left of a side that the cut is in line with.
  VekBody* inLine = makeTool(0, 60);
  // One tool ends flush with the block at z = 0 and 60, the other sticks out by 1 on both sides.
  // They take away the same material, so an extra face in the first result would be such a film.
  EXPECT_EQ(Count(RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynDifference, block, inLine)), 2),
            Count(RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynDifference, block, behind)), 2));
}

// As in files whose edges lie off their faces. The kernel finds a piece of it, or nothing, and calls that a
// success.
TEST_F(Operators, BodiesWhoseFacesDoNotFitAreCut) {
  constexpr double kGap = 1e-3;
  TopoDS_Shape sharp = BRepPrimAPI_MakeBox(20, 10, 8).Shape();
  for (const TopoDS_Shape& hole :
       {BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(10, 5, -1), gp::DZ()), 2, 10).Shape(),
        BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(-1, 5, 4), gp::DX()), 1.5, 30).Shape()})
    sharp = BRepAlgoAPI_Cut(sharp, hole).Shape();
  BRepFilletAPI_MakeFillet rounded(sharp);
  // Only the curved edges, where the bores come out or meet, are rounded. The fillets give the
  // block faces whose surfaces are neither planes nor plain bores.
  for (TopExp_Explorer edge(sharp, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).GetType() != GeomAbs_Line)
      rounded.Add(0.5, TopoDS::Edge(edge.Current()));
  const TopoDS_Shape block = rounded.Shape();
  VekBody *body = vek::kernel::CreateBody(factory, block), *tool = Box({8, -50, -50}, {50, 50, 50});
  // Reads the body and the tool by reference and is called twice: once while the block still fits
  // together, to learn the expected volume, and once after its surfaces have been moved. The first
  // call therefore has to come before the loop below.
  auto cutIt = [&] {
    return RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynDifference, body, tool));
  };
  const double expected = VolumeOf(cutIt());
  int count = 0;
  for (TopExp_Explorer face(block, TopAbs_FACE); face.More(); face.Next()) {
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face.Current()));
    if (surface->IsKind(STANDARD_TYPE(Geom_Plane))) continue;
    ++count;
    // Moves the surface in place while the curves of the edges stay where they are. The shift
    // differs from face to face: the first gets 0.001, 0.0005, 0.00033. The longest is about 1.45
    // gaps, which stays below the tolerance of 2 gaps that the edges are given next.
    surface->Translate(gp_Vec(count % 2 ? kGap : -kGap, count % 3 ? kGap / 2 : -kGap, kGap / 3));
  }
  for (TopExp_Explorer edge(block, TopAbs_EDGE); edge.More(); edge.Next())
    BRep_Builder().UpdateEdge(TopoDS::Edge(edge.Current()), 2 * kGap);
  // The kernel expects the tolerance of a vertex to be no smaller than that of the edges that end
  // there, so the corners are raised along with them.
  for (TopExp_Explorer corner(block, TopAbs_VERTEX); corner.More(); corner.Next())
    BRep_Builder().UpdateVertex(TopoDS::Vertex(corner.Current()), 2 * kGap);
  VekBody* left = cutIt();
  EXPECT_NEAR(VolumeOf(left), expected, 0.01 * expected);
  ASSERT_NO_FATAL_FAILURE(CheckSources(left, body, tool));
}

// A post stands at the very edge of its plate. As in files of some programs, both share a stretch there that
// is shorter than the kernel can tell.
TEST_F(Operators, BodiesWithEdgesTooShortToSeeAreCut) {
  // The shared stretch runs from 2e-8 above to 2e-8 below the x axis, 4e-8 in all and less than
  // the 1e-7 of the edges' tolerance. The angle kTurn describes the same half length on the
  // circle: 2e-8 / 3.
  constexpr double kRadius = 3, kEnd = 5, kTip = 9, kHalf = 2e-8, kTurn = kHalf / kRadius;
  const BRep_Builder builder;
  const auto at = [](double x, double y) { return BRepBuilderAPI_MakeVertex({x, y, 0}).Vertex(); };
  // The builder takes vertices and range as they are told, without measuring whether the edge has
  // a length worth speaking of. The forward vertex belongs to the first parameter and the reversed
  // one to the last, so the two ranges and vertices must be given in the same order.
  const auto join = [&](const Handle(Geom_Curve) & curve, const TopoDS_Vertex& from, double first,
                        const TopoDS_Vertex& to, double last) {
    TopoDS_Edge edge;
    builder.MakeEdge(edge, curve, 1e-7);
    builder.Add(edge, from.Oriented(TopAbs_FORWARD));
    builder.Add(edge, to.Oriented(TopAbs_REVERSED));
    builder.Range(edge, first, last);
    return edge;
  };
  const auto close = [&](const std::vector<TopoDS_Edge>& edges) {
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (const TopoDS_Edge& edge : edges) builder.Add(wire, edge);
    // The builder does not find out by itself that the edges form a loop; the flag has to be set
    // by hand, as for the shell below.
    wire.Closed(true);
    return wire;
  };
  // The line starts at y = 0 and runs down, so its parameter is -y: the vertex above at y = 2e-8
  // has -2e-8, and the top corner at y = 5 has -5.
  const Handle(Geom_Curve) side = new Geom_Line(gp_Pnt(-kRadius, 0, 0), -gp::DY()),
                           circle = new Geom_Circle(gp_Ax2(), kRadius);
  const TopoDS_Vertex above = at(-kRadius, kHalf), below = at(-kRadius, -kHalf), top = at(-kRadius, kEnd),
                      low = at(-kRadius, -kEnd), right = at(kTip, 0);
  const TopoDS_Wire border =
      close({join(side, top, -kEnd, above, -kHalf), join(side, above, -kHalf, below, kHalf),
             join(side, below, kHalf, low, kEnd), BRepBuilderAPI_MakeEdge(low, right),
             BRepBuilderAPI_MakeEdge(right, top)});
  // The long arc goes from just below the point at -3, 0 once around to just above it, and the
  // tiny arc closes the gap. It uses the same two vertices as the tiny straight edge of the
  // border, but remains an edge of its own.
  const TopoDS_Wire foot = close({join(circle, below, VekPI + kTurn, above, 3 * VekPI - kTurn),
                                  join(circle, above, VekPI - kTurn, below, VekPI + kTurn)});
  const gp_Pln ground;
  const TopoDS_Shape whole = BRepBuilderAPI_MakeFace(ground, border),
                     disc = BRepBuilderAPI_MakeFace(ground, foot);
  BRepBuilderAPI_MakeFace around(ground, border);
  // The boundary of a hole runs against that of the face, hence the reversal. What comes out is
  // the top of the plate with the foot of the post left out.
  around.Add(TopoDS::Wire(foot.Reversed()));
  TopoDS_Shell shell;
  TopoDS_Solid solid;
  builder.MakeShell(shell);
  builder.Add(shell, around);
  // The plate hangs down by 2 and the post stands up by 10. From each prism the face that it
  // started from is skipped: under the post it would lie inside the solid, and on the plate the
  // face with the hole takes its place.
  for (const auto& [base, height] : {std::pair(whole, -2), {disc, 10}})
    for (TopExp_Explorer face(BRepPrimAPI_MakePrism(base, gp_Vec(0, 0, height)).Shape(), TopAbs_FACE);
         face.More(); face.Next())
      if (!face.Current().IsSame(base)) builder.Add(shell, face.Current());
  shell.Closed(true);
  builder.MakeSolid(solid);
  builder.Add(solid, shell);
  VekBody *body = vek::kernel::CreateBody(factory, solid), *tool = Box({0, -50, -50}, {50, 50, 50});
  const double halfPost = VekPI * kRadius * kRadius * 10 / 2;
  // The plate is a triangle with area 60 and thickness 2, so it holds 120. Beyond x = 0 it is 7.5
  // wide at the cut and 9 long, which makes 33.75 * 2 = 67.5, and 52.5 remain on the other side.
  // The post stands in the middle of the cut and is halved.
  for (const auto& [operation, plate] : {std::pair(VekDynDifference, 52.5), {VekDynCommon, 67.5}}) {
    VekBody* left = RunOperator(VekPGMCreateDynBoolean(factory, &data, operation, body, tool));
    EXPECT_NEAR(VolumeOf(left), plate + halfPost, 1e-3);
    ASSERT_NO_FATAL_FAILURE(CheckSources(left, body, tool));
  }
}

// Half a ring of wire. Files of some programs have such seams.
TEST_F(Operators, WiresWithAnUnevenSeamAreCut) {
  // The wave lifts the second pole of the seam and lowers the fourth. The curve itself strays by
  // at most 1.9e-6 in the angle, about 5e-7 in length on a wire of radius 0.254, which is within
  // the tolerance of 1e-6 set below.
  constexpr double kRadius = 1.62, kThickness = 0.254, wave[] = {0, 5e-6, 0, -5e-6, 0};
  constexpr int kCorners = 33;
  const TopoDS_Shape wire = BRepPrimAPI_MakeTorus(kRadius, kThickness, VekPI).Shape();
  const BRep_Builder builder;
  for (TopExp_Explorer each(wire, TopAbs_FACE); each.More(); each.Next()) {
    const TopoDS_Face face = TopoDS::Face(each.Current());
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
      // A seam has two curves on its surface, and the orientation of the edge selects between
      // them. Starting from the forward one makes the order of both definite when they are
      // replaced.
      const TopoDS_Edge seam = TopoDS::Edge(edge.Current().Oriented(TopAbs_FORWARD));
      // Edges that the face does not meet twice are passed over, and so are the flat ends of the
      // wire, which have no seam.
      if (!BRep_Tool::IsClosed(seam, face)) continue;
      const auto makeWave = [&](const TopoDS_Shape& side) -> Handle(Geom2d_Curve) {
        double from = 0, to = 0;
        // The height of the old curve at its start tells on which side of the surface this one
        // runs; the wave is laid around that value. So the old curves must still be in place when
        // this is called, which holds for both calls as they come before the update.
        const double v = BRep_Tool::CurveOnSurface(TopoDS::Edge(side), face, from, to)->Value(from).Y();
        TColgp_Array1OfPnt2d poles(0, 4);
        for (int i = 0; i <= 4; ++i) poles(i) = {VekPI * i / 4, v + wave[i]};
        return new Geom2d_BezierCurve(poles);
      };
      const Handle(Geom2d_Curve) onSurface = makeWave(seam);
      // The curve in space is taken from points on the surface along the waved seam, so that both
      // descriptions of the edge agree to within the tolerance.
      TColgp_Array1OfPnt corners(1, kCorners);
      for (int i = 0; i < kCorners; ++i) {
        const gp_Pnt2d place = onSurface->Value(i / (kCorners - 1.0));
        corners(i + 1) = surface->Value(place.X(), place.Y());
      }
      // Equal steps in the parameter were sampled, and the isoparametric fit keeps them: the point
      // at one half belongs to the value one half on the surface as well. Another spacing would
      // leave the curves out of step.
      const Handle(Geom_BSplineCurve) curve =
          GeomAPI_PointsToBSpline(corners, Approx_IsoParametric, 3, 8, GeomAbs_C2, 1e-8);
      builder.UpdateEdge(seam, onSurface, makeWave(seam.Reversed()), face, 1e-6);
      builder.UpdateEdge(seam, Handle(Geom_Curve)(curve), TopLoc_Location(), 1e-6);
      // The new curves run from 0 to 1, while the edge still has the range of those that they
      // replace.
      builder.Range(seam, 0, 1);
      // The explorer would meet the same seam once more in the other orientation and wave it a
      // second time.
      break;
    }
  }
  // What remains beyond x = 0.3 is the section, pi * 0.254 * 0.254 = 0.2027, along an arc of 1.62
  // * acos(0.3 / 1.62) = 2.243, hence 0.4546.
  VekBody *body = vek::kernel::CreateBody(factory, wire), *tool = Box({0.3, -50, -50}, {50, 50, 50});
  EXPECT_NEAR(VolumeOf(RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynCommon, body, tool))), 0.4546,
              1e-4);
}

// The road of a section view: a tool with its own journal cuts a body, and its faces are found again in the
// result.
TEST_F(Operators, JournalsFollowFacesThroughCuts) {
  VekBody* plate = Box({0, 0, 0}, {100, 60, 10});
  VekListPtrVekFace before;
  plate->GetCells(2, before);
  VekZulJournalList toolJournal;
  VekBody* tool = Box({50, -10, -10}, {150, 70, 30}, &toolJournal);
  VekListPtrVekFace toolFaces;
  tool->GetCells(2, toolFaces);
  // Appends what the tool's journal knows to the one used for the cut, and returns its target.
  // Without it the cut face could be followed back to the tool, but not on to the line of its
  // contour.
  EXPECT_EQ(toolJournal.Duplicate(&journal), &journal);
  VekBody* half = RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynDifference, plate, tool));
  ASSERT_EQ(Count(half, 2), 6);

  // The tool takes away everything beyond x = 50. Of the six faces of the plate the one at x = 100
  // vanishes and five live on, four of them shortened; of the tool's faces just the one at x = 50
  // leaves an image.
  int kept = 0, deleted = 0, cut = 0;
  for (VekFace* face : before) {
    VekListPtrVekGeometry images = Lasts(face);
    deleted += images.Size() == 0;
    for (VekGeometry* image : images) {
      ++kept;
      EXPECT_NE(image, face);  // a cell of its own, also where nothing was cut
      EXPECT_TRUE(half->BelongsTo(VekCell_var(image)));
      EXPECT_EQ(Firsts(image, 1)[1], face);
    }
  }
  for (VekFace* face : toolFaces)
    for (VekGeometry* image : Lasts(face)) {
      ++cut;
      ExpectNear(BoxOf(VekCell_var(image)).GetLow(), {50, 0, 0});
      EXPECT_TRUE(VekLine_var(Firsts(image)[1]));  // from the contour of the tool
    }
  EXPECT_EQ(kept, 5);
  EXPECT_EQ(deleted, 1);
  EXPECT_EQ(cut, 1);

  // An edge at the cut descends from the face of the plate, and a vertex there from its edge.
  VekListPtrVekEdge edges;
  VekListPtrVekCell vertices;
  half->GetCells(1, edges);
  half->GetCells(0, vertices);
  int cutEdges = 0, cutVertices = 0;
  for (VekEdge* edge : edges) {
    // Edges along the plate begin at x = 0. The four that lie in the cut have both ends at 50, and
    // the margin of 1 absorbs the tolerance of the box.
    if (BoxOf(edge).GetXMin() < 49) continue;
    ++cutEdges;
    VekFace_var source = Firsts(edge)[1];
    EXPECT_TRUE(source && source->BelongsTo(plate));
  }
  for (VekCell* vertex : vertices) {
    if (BoxOf(vertex).GetXMin() < 49) continue;
    ++cutVertices;
    VekEdge_var source = Firsts(vertex)[1];
    EXPECT_TRUE(source && source->BelongsTo(plate));
  }
  EXPECT_EQ(cutEdges, 4);
  EXPECT_EQ(cutVertices, 4);

  // A second cut goes on where the first one stopped; a copy of the journal does not hear of it.
  std::unique_ptr<VekZulJournalList> copy(journal.Duplicate());
  factory->Remove(plate, 0, &journal);
  // Takes away what lies below x = 20. The faces of the plate are now two steps from their images,
  // and Lasts has to go the whole way, to the quarter and not to the half.
  VekBody* quarter = RunOperator(
      VekPGMCreateDynBoolean(factory, &data, VekDynDifference, half, Box({-5, -5, -5}, {20, 65, 15})));
  for (VekFace* face : before)
    for (VekGeometry* image : Lasts(face)) EXPECT_TRUE(quarter->BelongsTo(VekCell_var(image)));
  VekListPtrVekGeometry old;
  // The copy was made before the second cut and so must still end at the half. The first face may
  // be the one that the first cut deleted, so an empty answer is accepted too.
  copy->FindLasts(before[1], old);
  EXPECT_TRUE(old.Size() == 0 || half->BelongsTo(VekCell_var(old[1])));
  // What the journal never met stands for itself.
  EXPECT_EQ(Lasts(edges[1]->GetCurve())[1], edges[1]->GetCurve());
}

// What the tool does not come near is not shown to the kernel: posts, holes through some of them, and
// pockets.
TEST_F(Operators, BodiesOfManyFeaturesAreCutAsOthersAre) {
  constexpr int kRows = 8;
  constexpr double kPi = VekPI;
  // Gathers cylinders in one body, a solid for each field of an 8 by 8 grid that the predicate
  // picks. Fields are 10 wide with the cylinder in the middle: column 2, row 0 stands at 25, 5.
  auto forAll = [&](double radius, double from, double to, auto wants) {
    VekBody* all = factory->CreateBody();
    for (int i = 0; i < kRows * kRows; ++i)
      if (wants(i % kRows, i / kRows))
        all->AddDomain(Cylinder({10.0 * (i % kRows) + 5, 10.0 * (i / kRows) + 5, from}, radius, to - from)
                           ->GetDomain(1));
    return all;
  };
  auto subtract = [&](VekBody* from, VekBody* tool) {
    return RunOperator(VekPGMCreateDynBoolean(factory, &data, VekDynDifference, from, tool));
  };
  auto isEven = [](int column, int row) { return (column + row) % 2 == 0; };
  auto isOdd = [&](int column, int row) { return !isEven(column, row); };
  // A slab with round holes, used as a tool: subtracting it from the block takes the upper half
  // off except where the holes are, and so leaves posts of radius 4 that stand 10 high on the
  // plate.
  VekBody* around = subtract(Box({-1, -1, 10}, {81, 81, 30}), forAll(4, 5, 35, isEven));
  VekBody* plate =
      subtract(subtract(subtract(Box({0, 0, 0}, {80, 80, 20}), around), forAll(2, -1, 25, isEven)),
               forAll(3, 6, 15, isOdd));
  // Volumes for one field: the bare plate, what a post adds after its hole of length 20 is
  // drilled, and what a pocket removes between z = 6 and the top at 10. Of the 64 fields one half
  // has posts and the other pockets.
  const double plain = 100 * 10, post = kPi * 16 * 10 - kPi * 4 * 20, pocket = -kPi * 9 * 4;
  ASSERT_NEAR(VolumeOf(plate), 64 * plain + 32 * (post + pocket), 1e-3);
  VekListPtrVekFace before;
  plate->GetCells(2, before);
  // The block has 6 faces. A post adds its wall, its top and the wall of its hole; a pocket adds
  // its wall and its floor.
  ASSERT_EQ(before.Size(), 6 + 32 * 3 + 32 * 2);

  struct {
    const char* name;
    double to;  // takes away what lies below this y
    double left;
    // Faces that come from the tool. At y = 35 the cut meets four drilled posts; their holes go
    // right through and part the cut into five pieces, while the pockets just notch it from above.
    // At y = 30 it passes between the rows and stays in one piece.
    int cutFaces;
  } cases[] = {
      {"between two rows", 30, 40 * plain + 20 * (post + pocket), 1},
      {"through the middle of a row", 35, 36 * plain + 18 * (post + pocket), 5},
      {"beside it", -0.5, 64 * plain + 32 * (post + pocket), 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The same plate is cut in each case, so its faces would otherwise have images from earlier
    // cases too, which do not belong to the present result.
    journal = VekZulJournalList();
    VekBody* cut = subtract(plate, Box({-5, -5, -5}, {85, c.to, 40}));
    EXPECT_NEAR(VolumeOf(cut), c.left, 1e-3);
    int kept = 0;
    for (VekFace* face : before)
      for (VekGeometry* image : Lasts(face)) {
        ++kept;
        EXPECT_TRUE(cut->BelongsTo(VekCell_var(image)));
        EXPECT_TRUE(Firsts(image).Locate(face));
      }
    // Faces far from the cut have to be in the journal as well, though they are not touched: what
    // is not accounted for must be the tool's own.
    EXPECT_EQ(kept, Count(cut, 2) - c.cutFaces);
    // The same by what it has in common with the rest, whichever comes first.
    VekBody* rest = Box({-5, c.to, -5}, {85, 85, 40});
    for (bool isFirst : {false, true})
      EXPECT_NEAR(VolumeOf(RunOperator(VekPGMCreateDynBoolean(
                      factory, &data, VekDynCommon, isFirst ? plate : rest, isFirst ? rest : plate))),
                  c.left, 1e-3);
  }
}

// Of a large body only the faces that come near to the tool are shown to the kernel.
TEST_F(Operators, SmallToolsCutWhatTheyMeet) {
  constexpr double kHeight = 20;
  auto combine = [&](int operation, VekBody* body, VekBody* tool) {
    return RunOperator(VekPGMCreateDynBoolean(factory, &data, operation, body, tool));
  };
  VekBody* block = combine(VekDynDifference, RoundedBox(factory, kHeight, 10), Cylinder({50, 30, -5}, 5, 30));
  // The inner box does not reach the outside, so the solid has a second, closed shell around its
  // cavity.
  VekBody* hollow = combine(VekDynDifference, Box({0, 0, 0}, {30, 30, 30}), Box({10, 10, 10}, {20, 20, 20}));
  VekBody* pair = factory->CreateBody();
  for (double x : {0, 50}) pair->AddDomain(Box({x, 0, 0}, {x + 40, 30, 10})->GetDomain(1));
  // Area of a circle of radius 5 between x = -2 and 2, about 38.9. The tool that parts the block
  // is 4 by 20, so 80 - 38.9 of its section meets material.
  const double strip = 2 * (2 * std::sqrt(21) + 25 * std::asin(0.4));  // of the hole, 4 wide
  struct {
    const char* name;
    VekBody *body, *tool;
    double volume;  // of what they have in common
    // Solids and faces are those of the common part, and left is the number of solids after the
    // subtraction. The box over two solids takes 5 * 10 * 10 from each: the common part has 2
    // solids, and both bodies survive. A buried tool leaves one solid with one more cavity.
    int solids, faces, left;
  } cases[] = {
      {"within one face", block, Cylinder({30, 30, -5}, 3, 30), 9 * VekPI * kHeight, 1, 3, 1},
      {"around the hole", block, Cylinder({50, 30, -5}, 8, 30), (64 - 25) * VekPI * kHeight, 1, 4, 1},
      {"over half of the hole", block, Box({50, 20, -5}, {60, 40, 30}), (200 - 12.5 * VekPI) * kHeight, 1, 9,
       1},
      {"parted by the hole", block, Box({48, 20, -5}, {52, 40, 30}), (80 - strip) * kHeight, 2, 12, 1},
      {"at a rounded edge", block, Box({-5, -5, -5}, {20, 20, 30}), (300 + 25 * VekPI) * kHeight, 1, 7, 1},
      {"ends in the body", block, Cylinder({30, 30, 12}, 3, 30), 9 * VekPI * 8, 1, 3, 1},
      {"in the air", block, Cylinder({50, 30, -5}, 3, 30), 0, 0, 0, 1},
      {"along the hole", block, Cylinder({50, 30, -5}, 5, 30), 0, 0, 0, 1},
      {"through a hollow", hollow, Cylinder({15, 15, -5}, 3, 40), 9 * VekPI * 20, 2, 6, 1},
      {"beside a hollow", hollow, Cylinder({5, 5, -5}, 3, 40), 9 * VekPI * 30, 1, 3, 1},
      {"over a hollow", hollow, Box({15, -5, -5}, {35, 35, 35}), 15 * 900 - 500, 1, 11, 1},
      {"buried", hollow, Box({2, 2, 2}, {8, 8, 8}), 216, 1, 6, 1},
      {"over two solids", pair, Box({35, 10, -5}, {55, 20, 15}), 1000, 2, 12, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekBody* common = combine(VekDynCommon, c.body, c.tool);
    EXPECT_NEAR(VolumeOf(common), c.volume, 1e-3);
    EXPECT_EQ(Count(common, 3), c.solids);
    EXPECT_EQ(Count(common, 2), c.faces);
    VekBody* rest = combine(VekDynDifference, c.body, c.tool);
    // Checked against the body itself: a part that was held back from the kernel and then
    // forgotten would be missing here.
    EXPECT_NEAR(VolumeOf(rest), VolumeOf(c.body) - c.volume, 1e-3);
    EXPECT_EQ(Count(rest, 3), c.left);
  }
}

// One tool, several bodies, one journal: the tool's face has an image in each.
TEST_F(Operators, AToolLeavesItsFaceInEachBodyThatItCuts) {
  VekPlane* plane = factory->CreatePlane({5, -50, -50}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  // A face and not a solid: it stands at x = 5 and spans -50 to 50 in y and z, which is wide
  // enough for the three boxes.
  VekBody* skin = Skin(plane, {{0, 0}, {100, 0}, {100, 100}, {0, 100}});
  VekListPtrVekFace face;
  skin->GetCells(2, face);
  for (int i = 0; i < 3; ++i) {
    // What a box and a face have in common is a face again, here 5 wide and 10 high, hence the
    // area of 50.
    VekBody* part = RunOperator(
        VekPGMCreateTopRelimitBody(factory, &data, Box({0, 10.0 * i, 0}, {10, 10.0 * i + 5, 10}), skin, 1));
    EXPECT_EQ(part->GetDimension(), 2);  // the cut face
    EXPECT_NEAR(AreaOf(part), 50, 1e-6);
  }
  // Entries of later runs are added to those of earlier ones; none replaces the image that the
  // face got before.
  EXPECT_EQ(Lasts(face[1]).Size(), 3);
}

// Every third body is the same shape in another place, and one is damaged.
TEST_F(Operators, BodiesAreCutSideBySideAsOneByOne) {
  constexpr int kCount = 30, kDamaged = 10;
  const TopoDS_Shape shared = vek::kernel::ShapeOf(Cylinder({0, 0, 0}, 4, 10));
  TopoDS_Edge broken;  // it runs beside a point
  BRep_Builder().MakeEdge(
      broken, new Geom_OffsetCurve(new Geom_BezierCurve(TColgp_Array1OfPnt(1, 3)), 5, gp::DZ()), 1e-7);
  std::vector<VekBody*> bodies, tools;
  for (int i = 0; i < kCount; ++i) {
    gp_Trsf place;
    place.SetTranslation({20.0 * i, 0, 0});
    TopoDS_Shape shape = i % 3 ? vek::kernel::ShapeOf(Box({20.0 * i, -5, 0}, {20.0 * i + 9, 5, 10.0 + i}))
                               : shared.Moved(place);
    if (i == kDamaged) {
      TopoDS_Compound both;
      BRep_Builder().MakeCompound(both);
      BRep_Builder().Add(both, shape);
      BRep_Builder().Add(both, broken);
      shape = both;
    }
    bodies.push_back(vek::kernel::CreateBody(factory, shape));
    // The tool covers the half with y > 0 up to a height between 3 and 9, while the bodies are at
    // least 10 high. Something therefore remains on both sides, inside the tool and outside.
    tools.push_back(Box({20.0 * i - 10, 0, -1}, {20.0 * i + 10, 50, 3.0 + i % 7}));
  }
  for (int side : {1, -1}) {
    SCOPED_TRACE(side);
    // This vector owns the operators and the other one borrows them. It may move its elements
    // while it grows; the operators themselves stay where they are, so the borrowed pointers hold.
    std::vector<VekOwned<VekPGMOperator>> together;
    std::vector<VekPGMOperator*> all;
    for (int i = 0; i < kCount; ++i)
      all.push_back(
          together.emplace_back(VekPGMCreateTopRelimitBody(factory, &data, tools[i], bodies[i], side)).get());
    // The joint call only prepares. Bodies may enter the document when an operator is run, so
    // their number must be the same before and after.
    const int before = factory->GetContainer()->ListMembersHere("VekBody").Size();
    VekRelimitSideBySide(all);
    EXPECT_EQ(factory->GetContainer()->ListMembersHere("VekBody").Size(), before) << "until they are run";
    for (int i = 0; i < kCount; ++i) {
      SCOPED_TRACE(i);
      VekOwned<VekPGMOperator> alone(VekPGMCreateTopRelimitBody(factory, &data, tools[i], bodies[i], side));
      // The damaged body must not disturb the joint call or its neighbours. Its error is kept
      // until its own operator is run, and is then the same as when it is cut alone.
      if (i == kDamaged) {
        EXPECT_THROW(all[i]->Run(), VekErrorPtr<VekTopOpInError>);
        EXPECT_THROW(alone->Run(), VekErrorPtr<VekTopOpInError>);
        continue;
      }
      all[i]->Run();
      alone->Run();
      VekBody *result = all[i]->GetResult(), *expected = alone->GetResult();
      ASSERT_TRUE(result && expected);
      EXPECT_GT(VolumeOf(result), 1);
      // Compared without a tolerance: working side by side has to give exactly the same number,
      // not one that is close to it.
      EXPECT_EQ(VolumeOf(result), VolumeOf(expected));
      for (int dimension : {0, 1, 2}) EXPECT_EQ(Count(result, dimension), Count(expected, dimension));
      VekListPtrVekFace faces;
      result->GetCells(2, faces);
      for (VekFace* face : faces) EXPECT_NE(Firsts(face)[1], face) << "the journal knows where it comes from";
    }
  }
}

TEST_F(Operators, SkinsHaveHoles) {
  VekPlane* plane = Level(7);
  // The second and the fourth line run against the direction of the loop; the skin has to turn
  // them itself.
  VekPCurve* outer[] = {
      factory->CreatePLine({0, 0}, {40, 0}, plane), factory->CreatePLine({40, 30}, {40, 0}, plane),
      factory->CreatePLine({40, 30}, {0, 30}, plane), factory->CreatePLine({0, 0}, {0, 30}, plane)};
  VekPCurve* hole[] = {factory->CreatePCircle({20, 15}, 5, 0, 2 * VekPI, plane)};
  VekOwned<VekPGMSkin> skin(VekPGMCreateTopOldSkin(factory, &data, plane, 4, outer));
  skin->SetMode(0);
  skin->AddLoop(1, hole);
  skin->Run();
  VekBody* body = skin->GetResult();
  EXPECT_EQ(Count(body, 2), 1);
  // Four edges outside and one full circle for the hole.
  EXPECT_EQ(Count(body, 1), 5);
  EXPECT_NEAR(AreaOf(body), 1200 - 25 * VekPI, 1e-6);
  EXPECT_EQ(Lasts(outer[1]).Size(), 1);
  EXPECT_EQ(VekFace_var(body->GetDomain(1)->GetCell(1))->GetPlane() != nullptr, true);

  // The count of 3 leaves out the last line, so the loop stays open. As with the prism, the error
  // comes with Run.
  VekOwned<VekPGMSkin> open(VekPGMCreateTopOldSkin(factory, &data, plane, 3, outer));
  EXPECT_THROW(open->Run(), VekErrorPtr<VekTopOpInError>);
}

// Quick details cut each curve of a view by the profile: 1 outside, -1 inside, 0 along the boundary.
TEST_F(Operators, CurvesAreCutByAProfile) {
  VekPlane* plane = Level(0);
  VekBody* profile = Skin(plane, {{0, 0}, {40, 0}, {40, 30}, {0, 30}});
  VekFace_var face = profile->GetDomain(1)->GetCell(1);
  VekOwned<VekIPGMTopologicalOperator> operation(VekPGMCreateTopologicalOperator(factory, &data));
  operation->SetSkin(profile);
  struct {
    const char* name;
    VekPCurve* curve;
    // One code for each piece, in the order along the curve. Touching a corner splits the curve
    // although both sides lie outside, so the codes are 1, 1. A circle that starts outside has a
    // piece at its start and another at its end, and these are not joined.
    std::vector<short> codes;
    // There is one more end than there are codes. Lines count their length: from x = -10 the
    // boundary at 0 comes at 10. Circles count radius times angle, so a quarter at radius 10 ends
    // at 5 * pi; the ellipse does so with its long radius, and -pi / 2 becomes -10 * pi.
    std::vector<double> ends;  // parameters on the curve, from the start to the end
  } cases[] = {
      {"goes through", factory->CreatePLine({-10, 15}, {50, 15}, plane), {1, -1, 1}, {0, 10, 50, 60}},
      {"ends inside", factory->CreatePLine({-10, 15}, {20, 15}, plane), {1, -1}, {0, 10, 30}},
      {"stays inside", factory->CreatePLine({10, 15}, {20, 15}, plane), {-1}, {0, 10}},
      {"stays outside", factory->CreatePLine({50, 15}, {60, 15}, plane), {1}, {0, 10}},
      {"touches a corner",
       factory->CreatePLine({30, 40}, {50, 20}, plane),
       {1, 1},
       {0, std::sqrt(200), std::sqrt(800)}},
      {"runs along the boundary", factory->CreatePLine({-10, 0}, {50, 0}, plane), {1, 0, 1}, {0, 10, 50, 60}},
      {"circle about a corner",
       factory->CreatePCircle({0, 0}, 10, 0, 2 * VekPI, plane),
       {-1, 1},
       {0, 5 * VekPI, 20 * VekPI}},
      {"circle across its own start",
       factory->CreatePCircle({40, 15}, 10, 0, 2 * VekPI, plane),
       {1, -1, 1},
       {0, 5 * VekPI, 15 * VekPI, 20 * VekPI}},
      {"ellipse",
       factory->CreatePEllipse({0, 15}, 20, 5, 0, -VekPIBY2, VekPIBY2 + VekPI, plane),
       {-1, 1},
       {-10 * VekPI, 10 * VekPI, 30 * VekPI}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekCurve* curve = c.curve;
    VekBody* wire = RunOperator(VekPGMCreateTopOldWire(factory, &data, 1, &curve));
    int count = 0;
    short* codes = nullptr;
    // The wire itself is split: its edges are read again below and must be as many as the codes.
    // The array of codes is allocated for the caller, who has to free it.
    operation->RelimitWireByFace(wire, face, count, codes);
    std::unique_ptr<short[]> owner(codes);
    EXPECT_EQ(std::vector<short>(codes, codes + count), c.codes);
    VekListPtrVekEdge edges;
    wire->GetCells(1, edges);
    ASSERT_EQ(edges.Size(), count);
    for (int i = 1; i <= count; ++i) {
      VekCrvLimits limits;
      edges[i]->GetLimits(limits);
      EXPECT_EQ(edges[i]->GetCurve(), curve);
      EXPECT_NEAR(limits.GetStart(), c.ends[i - 1], 1e-4);
      EXPECT_NEAR(limits.GetEnd(), c.ends[i], 1e-4);
    }
    // The same edge by edge: each piece is a body of its own, and goes with it.
    VekBody* whole = RunOperator(VekPGMCreateTopOldWire(factory, &data, 1, &curve));
    VekListPtrVekEdge edge;
    whole->GetCells(1, edge);
    VekEdge** pieces = nullptr;
    // Puts a new array into codes while the owner still holds the first one, which is freed by the
    // reset below. The array of pieces is the caller's too, but the edges in it belong to the
    // factory and are removed there.
    operation->SplitEdgeByFace(edge[1], face, count, pieces, codes);
    std::unique_ptr<VekEdge*[]> piecesOwner(pieces);
    owner.reset(codes);
    EXPECT_EQ(std::vector<short>(codes, codes + count), c.codes);
    for (int i = 0; i < count; ++i) factory->Remove(pieces[i], 1);
    operation->Detach(wire);
    operation->Remove(wire);
    // Removing the wire and the pieces must leave the curve alone, as it was made by the caller
    // and not by the operator.
    EXPECT_FALSE(c.curve->IsNull());
  }
}

TEST_F(Operators, FacesInOnePlaneCutEachOther) {
  VekPlane* plane = Level(0);
  // The profile sticks out of the face on the right. They overlap from x = 10 to 40 and y = 10 to
  // 20, so 300 are common and 1200 - 300 = 900 remain.
  VekBody *face = Skin(plane, {{0, 0}, {40, 0}, {40, 30}, {0, 30}}),
          *profile = Skin(plane, {{10, 10}, {60, 10}, {60, 20}, {10, 20}});
  VekOwned<VekIPGMTopologicalOperator> operation(VekPGMCreateTopologicalOperator(factory, &data));
  EXPECT_NEAR(AreaOf(operation->Intersect(profile, face)), 300, 1e-6);
  EXPECT_NEAR(AreaOf(operation->Subtract(face, profile)), 900, 1e-6);
  // The triangle begins at x = 50, beyond the face that ends at 40; nothing in common is null here
  // too.
  EXPECT_EQ(operation->Intersect(Skin(plane, {{50, 0}, {60, 0}, {60, 10}}), face), nullptr);
}

TEST_F(Operators, WiresProjectOntoShells) {
  VekBody* cylinder = Cylinder({0, 0, 0}, 10, 40);
  VekListPtrVekFace faces, side;
  cylinder->GetCells(2, faces);
  // The wall is recognized by having no plane. Without the two caps the faces form an open shell
  // instead of a solid.
  for (VekFace* face : faces)
    if (!face->GetPlane()) side.Append(face);
  VekBody* shell = RunOperator(VekPGMDynCreateShellBody(factory, &data, side));
  EXPECT_EQ(shell->GetDimension(), 2);
  VekCurve* line = factory->CreateLine({-5, -50, 20}, {5, -50, 20});
  VekBody* wire = RunOperator(VekPGMCreateTopWire(factory, &data, 1, &line));
  VekBody* projected = RunOperator(VekZulCreateTopProject(factory, &data, wire, shell, {0, 1, 0}));
  ASSERT_TRUE(projected);
  EXPECT_EQ(projected->GetDimension(), 1);
  VekListPtrVekEdge edges;
  projected->GetCells(1, edges);
  // The line is thrown along y from outside onto the wall. How many edges arrive is left open; the
  // middle of each has to lie at radius 10 and keep the height of 20.
  for (VekEdge* edge : edges) {
    VekMathPoint middle;
    edge->GetMathPoint(middle);
    EXPECT_NEAR(std::hypot(middle.GetX(), middle.GetY()), 10, 1e-4);
    EXPECT_NEAR(middle.GetZ(), 20, 1e-4);
  }
  // Both ends of the shell that belong together are sewn.
  EXPECT_EQ(RunOperator(VekPGMDynCreateShellBody(factory, &data, faces))->GetNbDomains(), 1);
}

TEST_F(Operators, SurfacesMeetInCurves) {
  VekListPtrVekFace faces;
  Cylinder({0, 0, 0}, 10, 40)->GetCells(2, faces);
  for (VekFace* face : faces) {
    if (face->GetPlane()) continue;
    // Runs without data and so without a journal: curves are asked for, not bodies.
    VekOwned<VekSurfaceIntersection> crossing(
        VekPGMCreateIntersection(factory, nullptr, face->GetSurface(), Level(15)));
    crossing->Run();
    ASSERT_EQ(crossing->GetNbCurves(), 1);
    VekCrvLimits limits;
    crossing->GetCurve(1)->GetLimits(limits);
    // The parameter halfway between the limits, as the curve need not start at 0.
    VekMathPoint point = crossing->GetCurve(1)->EvalPoint(limits.GetParam(0.5));
    EXPECT_NEAR(std::hypot(point.GetX(), point.GetY()), 10, 1e-6);
    EXPECT_NEAR(point.GetZ(), 15, 1e-6);
  }
}

// Copies into another document bring the surface of a curve along, once for all.
TEST_F(Operators, CopiesAreFree) {
  VekGeoFactory_var elsewhere = VekCreateGeoFactory();
  VekPlane* plane = Level(5);
  VekPCurve* curves[] = {factory->CreatePLine({0, 0}, {40, 0}, plane),
                         factory->CreatePCircle({0, 0}, 5, 0, 1, plane)};
  VekBody* box = Box({0, 0, 0}, {10, 20, 30});
  VekListPtrVekCell faces;
  box->GetCells(2, faces);
  VekCloneManager clones(elsewhere, 100);
  // The face is added along with the body that it belongs to, and the two curves share a plane
  // that is not added itself.
  for (VekGeometry* object :
       {(VekGeometry*)curves[0], (VekGeometry*)curves[1], (VekGeometry*)box, (VekGeometry*)faces[1]})
    clones.Add(object);
  clones.Run();
  VekPCurve_var first = clones.ReadImage(curves[0]), second = clones.ReadImage(curves[1]);
  ASSERT_TRUE(first && second);
  // Both copies must refer to one copied plane. A plane for each curve would lose the fact that
  // they lie on the same surface.
  EXPECT_EQ(first->GetSurface(), second->GetSurface());
  EXPECT_EQ(first->GetSurface()->GetContainer(), elsewhere.Get());
  EXPECT_EQ(clones.ReadImage(plane)->GetContainer(), elsewhere.Get());
  EXPECT_TRUE(VekFace_var(clones.ReadImage(faces[1])));
  // A plane that neither was added nor is needed by anything added has no image, and asking for it
  // is not an error.
  EXPECT_EQ(clones.ReadImage(Level(1)), nullptr);
  VekBody_var copy = clones.ReadImage(box);
  // Lets go of the source document before the copy is measured: the copy must not lean on anything
  // that lived there.
  factory = nullptr;
  EXPECT_NEAR(VolumeOf(copy), 6000, 1e-6);
}

TEST_F(Operators, BodiesMove) {
  VekBody* box = Box({0, 0, 0}, {10, 20, 30});
  // A quarter turn about z takes x, y to -y, x, so the box that was 20 deep reaches down to x =
  // -20. The mirror turns the sense of space around; the volume must nevertheless stay positive
  // and not come out as that of an inverted solid.
  VekMathTransformation turn(VekPIBY2, {0, 0, 0}, {0, 0, 1}), mirror({{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {});
  VekListPtrVekCell faces;
  box->GetCells(2, faces);
  VekBody* moved = RunOperator(VekPGMCreateDynTransformation(factory, &data, turn, box));
  ExpectNear(BoxOf(moved).GetLow(), {-20, 0, 0});
  ASSERT_EQ(Lasts(faces[1]).Size(), 1);
  EXPECT_TRUE(moved->BelongsTo(VekCell_var(Lasts(faces[1])[1])));
  EXPECT_NEAR(VolumeOf(RunOperator(VekPGMCreateDynTransformation(factory, &data, mirror, box))), 6000, 1e-6);

  // Unlike the operator above, which makes a new body, this one changes the object itself, so the
  // object is its own image.
  VekTransfoManager inPlace(VekMathTransformation(VekMathVector(100, 0, 0)), factory, 3);
  inPlace.Add(box);
  inPlace.Run();
  EXPECT_EQ(inPlace.ReadImage(box), box);
  ExpectNear(BoxOf(box).GetLow(), {100, 0, 0});
  EXPECT_TRUE(box->BelongsTo(faces[1]));  // its cells moved with it
  // Which face comes first is left open: the centre of any of them lies between x = 100 and 110,
  // and the small surplus is for the tolerance of the box.
  EXPECT_NEAR(BoxOf(faces[1]).GetCenter().GetX(), 105, 5.001);
}
