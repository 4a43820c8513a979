// Faces that a source marks are filled where they can be seen.
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRep_Builder.hxx>
#include <BRep_TEdge.hxx>
#include <Geom_Plane.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Wire.hxx>
#include <sstream>

#include "platform/drafting/patterns.h"
#include "platform/drafting/view_programming.h"
#include "platform/geometry/kernel.h"
#include "startup/view_errors.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"
#include "tests/support/marking_source.h"
#include "tests/support/materials.h"
#include "tests/support/mesh_document.h"

namespace {

// Keeps the whole line, with part and pattern, in the order of the dump. The tests compare lists,
// so that order counts as well.
std::vector<std::string> ListAreas(const VekIView_var& view) {
  std::istringstream dump(Dump(view));
  std::vector<std::string> areas;
  for (std::string text; std::getline(dump, text);)
    if (text.starts_with("area")) areas.push_back(text);
  return areas;
}

// Its border is not closed, so that nobody can say what lies inside.
VekBody_var MakeOpenFace(const VekGeoFactory_var& factory, double z) {
  TopoDS_Face face;
  const BRep_Builder builder;
  // The plane has no bounds of its own, and the builder takes the wire as it is, without a check
  // that it closes. Here it is a single edge from (50, 0) to (60, 10).
  builder.MakeFace(face, new Geom_Plane(gp_Pnt(0, 0, z), gp::DZ()), 1e-7);
  builder.Add(face,
              BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Pnt(50, 0, z), gp_Pnt(60, 10, z))).Wire());
  return vek::kernel::CreateBody(factory, face);
}

// Their keys.
std::vector<std::string> ListWarnings(const VekIHlrView_var& feature) {
  VekListPtr<VekDrwViewError> errors;
  int lost = 0;
  EXPECT_EQ(feature->GetPossibleGenerationErrors(errors, lost), S_OK);
  std::vector<std::string> keys;
  for (VekDrwViewError* error : errors) {
    keys.push_back(error->GetMsgId().ToStdString());
    // Each warning has to name the part that it is about, whatever its key.
    EXPECT_NE(error->GetMoreInfo().ToStdString().find("Part.1"), std::string::npos);
    // The list holds plain pointers, so each error is released here, after its texts have been
    // copied into strings.
    error->Release();
  }
  return keys;
}

// A plate of 100 × 60 × 10, alone in its product. Its upper side is marked.
struct MarkedPlate {
  // The body runs after all fields are made, and sets a static level that holds until someone
  // changes it. At 5, the side at height 10 is marked and the one at 0 is not.
  MarkedPlate() { MarkingSource::level = 5; }
  static ExamplePart MakePart() {
    ExamplePart part("Marked");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 100, 60), 10);
    part.Update();
    return part;
  }
  // Order matters from here on: the part has to be complete before it is added to the product and
  // handed to the source. The source stays a field so that it lives as long as the plate.
  ExamplePart part = MakePart();
  MarkedProduct product;
  VekIPrdObject_var shown = product.Add(part, true);
  MarkingSource::Shown source{part};
};

}  // namespace

// A plate with a block on it, and a bar above both.
TEST(FilledFaces, AreSeenBetweenOtherBodies) {
  ExamplePart part("Marked"), bar("Bar");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 100, 60), 10);
  part.factory->CreatePad(ExampleSketch(part, 10).AddRectangle(0, 0, 20, 60), 10);
  part.Update();
  bar.factory->CreatePad(ExampleSketch(bar, 50).AddRectangle(-10, 20, 70, 30), 5);
  bar.Update();
  const MarkedProduct product;
  const auto& [document, root] = product;
  product.Add(part, true);
  product.Add(bar, false);
  const MarkingSource::Shown source(part);
  // The bar covers y from 20 to 30 and ends at x = 70. It parts the top of the block, 20 wide,
  // into 20 × 20 = 400 and 20 × 30 = 600. Of the plate, 80 × 60 = 4800 lie beside the block; the
  // bar hides 50 × 10 = 500 of them but does not reach the far border, so 4300 remain in one
  // piece.
  const struct {
    const char* name;
    double level;
    std::vector<std::string> areas;
  } cases[] = {
      {"none", 30, {}},
      {"top of the block",
       15,
       {"area 400 in 0,0 20,20 of Part.1; Normal at 45", "area 600 in 0,30 20,60 of Part.1; Normal at 45"}},
      {"both",
       5,
       {"area 400 in 0,0 20,20 of Part.1; Normal at 45", "area 4300 in 20,0 100,60 of Part.1; Normal at 45",
        "area 600 in 0,30 20,60 of Part.1; Normal at 45"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    MarkingSource::level = c.level;
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    const ChangedView shown(view, root);
    EXPECT_EQ(ListAreas(view), c.areas) << Dump(view);
    // The same count holds at level 30, where nothing is filled, so the areas neither add lines
    // nor replace them.
    EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 11) << "all lines are there, too";
    int tag = 0;
    for (const VekIDrawShape_var shape : shown.Feature()->GetShapeList()) {
      // Areas filled for a mark give back their tag. AreToldFromCutOnes uses the same call to tell
      // them from cut ones, for which it fails.
      EXPECT_EQ(shape->GetHFRTag(tag), S_OK);
      EXPECT_EQ(tag, 7);
    }
    // Nothing has changed in the model, so the view is declared out of date by hand. The second
    // update must find the same areas, and not add them a second time.
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    EXPECT_EQ(shown.Update(), 0);
    EXPECT_EQ(ListAreas(view), c.areas) << "after another update";
  }
  {
    SCOPED_TRACE("behind a mesh");
    const MeshDocument mesh(bar.GetBody());
    const VekIPrdObject_var scan = VekProductServices::CreateProduct(document, "Scan");
    VekProductServices::AddRepresentation(scan, mesh.mesh);
    // The mesh is the bar moved by 20, so it covers y from 40 to 50, while the bar itself still
    // covers 20 to 30. Of the top of the block, strips of 20, 10 and 10 remain: 400, 200 and 200.
    VekProductServices::AddInstance(root, scan, VekMathTransformation(VekMathVector(0, 20, 0)));
    MarkingSource::level = cases[1].level;
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    VekIGenerSpec_var(view)->SetPolyhedralDataIntegrationInExact(true);
    const ChangedView shown(view, root);
    EXPECT_EQ(ListAreas(view), (std::vector<std::string>{"area 200 in 0,30 20,40 of Part.1; Normal at 45",
                                                         "area 200 in 0,50 20,60 of Part.1; Normal at 45",
                                                         "area 400 in 0,0 20,20 of Part.1; Normal at 45"}))
        << Dump(view);
  }
  const DrawingFixture drawing;
  // The axes x and -y span a plane whose normal is -z, so the view looks at the lower side, which
  // is not marked and hides those that are.
  const VekMathPlane below(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, -1, 0));
  const VekIView_var view = drawing.AddView(100, 100, "View", below);
  const ChangedView shown(view, root);
  EXPECT_EQ(ListAreas(view), std::vector<std::string>()) << "the body itself is in front";
}

// Plants stand kilometres away from the point that their models count from.
TEST(FilledFaces, EndAtTheirLinesHoweverFarAway) {
  constexpr double kFar = 1e7 + 0.37;
  for (const bool isDrawnThere : {false, true}) {
    SCOPED_TRACE(isDrawnThere ? "in the part" : "as it is placed");
    // The two always add up to the same distance, so the plate ends up in one place: either its
    // sketch is drawn far away, or it is drawn at the origin and its instance is moved.
    const double at = isDrawnThere ? kFar : 0, placed = kFar - at;
    ExamplePart part("Marked");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(at, at, at + 100, at + 60), 10);
    part.Update();
    const MarkedProduct product;
    product.Add(part, true, {placed, placed, 0});
    const MarkingSource::Shown source(part);
    MarkingSource::level = 5;
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    const ChangedView shown(view, product.root);
    // The box of the drawn lines serves as the measure, so the test asks whether area and lines
    // agree, not where exactly they lie.
    VekMathBox2D lines;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      for (const VekMathPoint2D& point : {item->Get2DBox().GetLow(), item->Get2DBox().GetHigh()})
        lines.AddPoint(point);
    // An ASSERT, because the next line takes the first shape, and lists are counted from 1 here.
    ASSERT_EQ(shown.Feature()->GetShapeList().Size(), 1);
    const VekMathBox2D area = VekIDrawShape_var(shown.Feature()->GetShapeList()[1])->GetBox2D();
    // Around 1e7, neighbouring doubles are about 2e-9 apart, so 1e-5 leaves ample room for
    // rounding. Coordinates that went through floats, which are 1 apart there, could be off by far
    // more.
    EXPECT_LT(area.GetLow().DistanceTo(lines.GetLow()), 1e-5);
    EXPECT_LT(area.GetHigh().DistanceTo(lines.GetHigh()), 1e-5);
  }
}

TEST(FilledFaces, OfTinyPartsKeepTheirHoles) {
  ExamplePart part("Marked");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 1, 0.6).AddRectangle(0.1, 0.1, 0.2, 0.11),
                          0.1);
  part.Update();
  const MarkedProduct product;
  product.Add(part, true);
  const MarkingSource::Shown source(part);
  // The plate is only 0.1 thick, so the level of 5 used elsewhere would lie above its upper side.
  MarkingSource::level = 0.05;
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, product.root);
  // The hole takes 0.1 × 0.01 = 0.001 away, which is lost when 0.599 is written as 0.6. Only the
  // words about the hole show that it was kept.
  EXPECT_EQ(ListAreas(view),
            std::vector<std::string>{"area 0.6 in 0,0 1,0.6 with 1 hole of Part.1; Normal at 45"});
}

TEST(FilledFaces, OfOlderViewsAreShownWhole) {
  const MarkedPlate plate;
  ExamplePart bar("Bar");
  bar.factory->CreatePad(ExampleSketch(bar, 50).AddRectangle(-10, 20, 70, 30), 5);
  bar.Update();
  plate.product.Add(bar, false);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, plate.product.root);
  const VekFields fields(shown.Feature());
  // The bar covers 70 × 10 = 700 of the plate's 6000. The box is the same in both cases, since the
  // bar hides no corner; the size alone tells them apart.
  const std::vector<std::string> seen = {"area 5300 in 0,0 100,60 of Part.1; Normal at 45"},
                                 whole = {"area 6000 in 0,0 100,60 of Part.1; Normal at 45"};
  EXPECT_EQ(ListAreas(view), seen);
  fields.SetInteger("GenVersion", 6418999);
  // The order is needed: the field is removed in the second round and does not come back. With it,
  // a view of the older version still shows what can be seen; without it, the whole face.
  for (const bool wasFilledBySight : {true, false}) {
    if (!wasFilledBySight) fields.Unset("DrwGenFilledFacesHFRAlgo");
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    EXPECT_EQ(shown.Update(), 0);
    EXPECT_EQ(ListAreas(view), wasFilledBySight ? seen : whole);
  }
}

TEST(FilledFaces, KeepTheirPatternAndNeedNoLinesAroundThem) {
  const MarkedPlate plate;
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, plate.product.root);
  const VekIDrawShape_var area = shown.Feature()->GetShapeList()[1];
  ASSERT_EQ(area->SetStandardPattern("Wide", 1), S_OK);
  const std::vector<std::string> wide = {"area 6000 in 0,0 100,60 of Part.1; Wide at 0"};
  EXPECT_EQ(ListAreas(view), wide);
  // From now on the source asks for no lines of the part. The next update must drop them all and
  // still fill the face, in the pattern that was set on it before.
  MarkingSource::areDrawn = false;
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  EXPECT_EQ(shown.Update(), 0);
  EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 0);
  EXPECT_EQ(ListAreas(view), wide);
}

TEST(FilledFaces, OfCopiedViewsKeepTheirPattern) {
  const MarkedPlate plate;
  const DrawingFixture drawing, elsewhere;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, plate.product.root);
  ASSERT_EQ(VekIDrawShape_var(shown.Feature()->GetShapeList()[1])->SetStandardPattern("Wide", 1), S_OK);
  const std::vector<std::string> areas = ListAreas(view);
  // One copy goes into the same document and one into another, where nothing of the original is at
  // hand.
  for (const DrawingFixture* target : {&drawing, &elsewhere}) {
    const VekIView_var copy = Copy(drawing, {view}, target)[0];
    // The copy has to be computed anew, or the test would only see areas that were copied along
    // with it.
    VekISpecObject_var(GenerationOf(copy))->SetUpToDate(false);
    ChangedView(copy).Update();
    EXPECT_EQ(ListAreas(copy), areas);
    const VekIContainer_var container = target->document->GetSpecContainer();
    // In the original's document there is one table for the original and one for the copy;
    // elsewhere there is just that of the copy.
    EXPECT_EQ(container->ListMembersHere(VekIPatternMappingTable::ClassName()).Size(),
              target == &drawing ? 2 : 1);
  }
}

TEST(FilledFaces, FollowTheirMaterial) {
  const MarkedPlate plate;
  const DrawingFixture drawing;
  HatchByMaterial(drawing.document);
  const HatchedMaterial steel("Steel", 60);
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, plate.product.root);
  // Expects that the view notices the change by itself. That is why nothing here declares it out
  // of date, as other tests do; the status is checked before the update and once more after it.
  auto expectUpdate = [&](const char* look) {
    EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
    EXPECT_EQ(shown.Update(), 0);
    EXPECT_EQ(ListAreas(view),
              std::vector<std::string>{std::string("area 6000 in 0,0 100,60 of Part.1; ") + look});
    EXPECT_EQ(shown.Status(), VekDftUpToDate);
  };
  steel.ApplyTo(plate.shown);
  expectUpdate("Steel at 60");
  // Changes the pattern and not the part, so the view also has to depend on what its material
  // refers to.
  steel.pattern->SetAngle(20);
  expectUpdate("Steel at 20");
}

TEST(FilledFaces, OfOneSourceLookAlike) {
  const MarkedPlate plate;
  ExamplePart other("Other");
  other.factory->CreatePad(ExampleSketch(other, 0).AddRectangle(200, 0, 250, 60), 10);
  other.Update();
  // This body is not added to the product; it is known through the source alone. So its area, 50 ×
  // 60 = 3000, is listed under Part.1, too, and has to get the same angle as the first.
  MarkingSource::bodies.push_back(other.GetBody());
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, plate.product.root);
  for (const char* when : {"first", "after an update"}) {
    EXPECT_EQ(ListAreas(view), (std::vector<std::string>{"area 3000 in 200,0 250,60 of Part.1; Normal at 45",
                                                         "area 6000 in 0,0 100,60 of Part.1; Normal at 45"}))
        << when;
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    EXPECT_EQ(shown.Update(), 0);
  }
}

TEST(FilledFaces, KeepTheirPatternInBreaksAndQuickDetails) {
  const MarkedPlate plate;
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, plate.product.root);
  ASSERT_EQ(VekIDrawShape_var(shown.Feature()->GetShapeList()[1])->SetStandardPattern("Wide", 1), S_OK);
  constexpr int kQuick = 1;
  VekIDftView_var detail;
  // A circle of radius 5 around (20, 6) lies wholly within the plate: its area is 25π, about 78.5,
  // and its box runs from 15,1 to 25,11. The detail has to take over the pattern set in the view.
  ASSERT_EQ(VekIDftGenViewFactory_var(drawing.sheet)
                ->CreateDetailViewFromCircle(300, 0, kQuick, {20, 6}, 5, VekIDftView_var(view),
                                             detail.Receive(), "", 1, nullptr, 4),
            S_OK);
  EXPECT_EQ(ListAreas(detail), std::vector<std::string>{"area 78.5 in 15,1 25,11 of Part.1; Wide at 0"});
  // The break removes x from 30 to 60. What is left is 30 × 60 = 1800 and 40 × 60 = 2400; the
  // right piece moves up to x = 35, which leaves a gap of 5 between the two.
  ASSERT_EQ(VekIDftGenViewModification_var(shown.Feature())->AddBreak({30, 0}, {60, 0}, 0, false, true),
            S_OK);
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  EXPECT_EQ(shown.Update(), 0);
  EXPECT_EQ(ListAreas(view), (std::vector<std::string>{"area 1800 in 0,0 30,60 of Part.1; Wide at 0",
                                                       "area 2400 in 35,0 75,60 of Part.1; Wide at 0"}));
}

// A face that took the place of another one between two updates is not the one that the user hid.
TEST(FilledFaces, StayHiddenWhileTheyAreTheSame) {
  // Pocket and slot are 5 deep and end at height 15. The slot runs from x = -5 to 30, past both
  // borders of the block, and so makes two areas of one; both must stay hidden. The last case
  // builds the very same shape again as a new feature, which must be visible.
  const struct {
    const char* name;
    void (*change)(const ExamplePart& part, const VekISpecObject_var& block);
    std::string hidden;  // of each area, whether it is
  } cases[] = {
      {"nothing", [](const auto&, const auto&) {}, "1"},
      {"a hole in it",
       [](const auto& part, const auto&) {
         part.factory->CreatePocket(ExampleSketch(part, 20).AddRectangle(5, 5, 10, 10), 5);
       },
       "1"},
      {"a slot that parts it",
       [](const auto& part, const auto&) {
         part.factory->CreatePocket(ExampleSketch(part, 20).AddRectangle(-5, 20, 30, 25), 5);
       },
       "11"},
      {"another one in its place",
       [](const auto& part, const auto& block) {
         VekDibProtectedServices::DeleteSpecAndConnection(block);
         part.factory->CreatePad(ExampleSketch(part, 10).AddRectangle(0, 0, 20, 60), 10);
       },
       "0"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    MarkedPlate plate;
    // Replaces the 5 that the plate has set. Only the top of the block, at 20, lies above it; the
    // plate at 10 and the floors of pocket and slot at 15 do not, so they add no areas.
    MarkingSource::level = 17;
    const VekISpecObject_var block =
        plate.part.factory->CreatePad(ExampleSketch(plate.part, 10).AddRectangle(0, 0, 20, 60), 10);
    auto update = [&] {
      plate.part.Update();
      // The source keeps bodies, not parts, so it has to be given the current one each time the
      // part has been updated.
      MarkingSource::bodies = {plate.part.GetBody()};
    };
    update();
    const DrawingFixture drawing;
    const ChangedView shown(drawing.AddView(100, 100, "View"), plate.product.root);
    ASSERT_EQ(shown.Feature()->GetShapeList().Size(), 1);
    VekDftVisPropertiesToolbox::SetShowMode(shown.Feature()->GetShapeList()[1], 1);
    c.change(plate.part, block);
    update();
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    EXPECT_EQ(shown.Update(), 0);
    std::string hidden;
    for (const VekBaseUnknown_var& area : shown.Feature()->GetShapeList()) {
      // Should the call leave it untouched, the -1 ends up in the text and the comparison fails.
      int isHidden = -1;
      VekDftVisPropertiesToolbox::GetShowMode(area, isHidden);
      hidden += std::to_string(isHidden);
    }
    EXPECT_EQ(hidden, c.hidden);
  }
}

// Marks and cuts of one part have patterns of their own, whichever the user changes.
TEST(FilledFaces, AreToldFromCutOnes) {
  const MarkedPlate plate;
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  AddBreakout(view, NewRectangle(drawing.document, -10, -10, 50, 70), 5, 100);
  const ChangedView shown(view, plate.product.root);
  // The areas are half of 6000 each, but their boxes overlap: the border of the breakout is not a
  // straight line at x = 50 but swings between 47 and 53.
  const std::string cut = "area 3000 in 0,0 53,60 of Part.1; ",
                    marked = "area 3000 in 47,0 100,60 of Part.1; ";
  EXPECT_EQ(ListAreas(view), (std::vector{cut + "Normal at 45", marked + "Normal at 135"}));
  int tag = 0;
  for (const VekIDrawShape_var area : shown.Feature()->GetShapeList())
    EXPECT_TRUE(FAILED(area->GetHFRTag(tag)) || SUCCEEDED(area->SetStandardPattern("Wide", 1)));
  // The first round looks at the view as it was changed, the other two after one and two updates.
  for (int update = 0; update < 3; ++update) {
    EXPECT_EQ(ListAreas(view), (std::vector{cut + "Normal at 45", marked + "Wide at 0"})) << update;
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    EXPECT_EQ(shown.Update(), 0);
  }
}

// What is cut shares its other edges with the model, where the kernel keeps a line for each mesh beside them.
TEST(FilledFaces, OfCutPartsLeaveNothingInTheModel) {
  const MarkedPlate plate;
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  AddBreakout(view, NewRectangle(drawing.document, -10, -10, 50, 70), 5, 100);
  const ChangedView shown(view, plate.product.root);
  auto countLines = [&] {
    int count = 0;
    // The explorer comes to an edge once for each face that uses it, so shared edges are counted
    // several times. That does no harm, as only the difference between two counts matters.
    for (TopExp_Explorer edge(vek::kernel::ShapeOf(plate.part.GetBody()), TopAbs_EDGE); edge.More();
         edge.Next())
      count += static_cast<const BRep_TEdge&>(*edge.Current().TShape()).Curves().Size();
    return count;
  };
  const int before = countLines();
  for (int update = 0; update < 3; ++update) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    EXPECT_EQ(shown.Update(), 0);
    EXPECT_EQ(countLines(), before);
  }
}

TEST(FilledFaces, ThatCannotBeFilledCostNoOthersAndAreNamed) {
  const MarkedPlate plate;
  // Put before the good body, so that the failure comes first and would show if it ended the work.
  // At height 20 it lies above the level and is marked.
  MarkingSource::bodies.insert(MarkingSource::bodies.begin(),
                               MakeOpenFace(plate.part.document->GetResultContainer(), 20));
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ChangedView shown(view, plate.product.root);
  EXPECT_EQ(ListAreas(view).size(), 1u) << Dump(view);
  EXPECT_EQ(ListWarnings(shown.Feature()), std::vector<std::string>{"UnfilledFacesWarning"});
}

// Left aside or filled, but never named as faces that cannot be filled.
TEST(FilledFaces, MayBeThinOrSmallOrSeenFromTheSide) {
  // The second plane is spanned by x and z, so the upper side of a plate is seen along its edge
  // and has no area.
  const VekMathPlane fromAbove, fromTheSide(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const struct {
    const char* name;
    double width, height;
    VekMathPlane view;
    std::vector<std::string> areas;
  } cases[] = {
      {"thinner than any line", 20, 0.001, fromAbove, {}},
      {"narrow, beside a building", 0.1, 20, fromAbove, {"area 2 in 0,0 0.1,20 of Part.1; Normal at 45"}},
      {"from the side", 20, 20, fromTheSide, {}},
  };
  ExamplePart building("Building");
  // Makes the view about 100000 wide, so that the face of 0.1 × 20 = 2 beside it is tiny in
  // proportion. It still has to be filled.
  building.factory->CreatePad(ExampleSketch(building, 0).AddRectangle(1000, 0, 1e5, 1e4), 10);
  building.Update();
  MarkingSource::level = 5;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ExamplePart part("Marked");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, c.width, c.height), 10);
    part.Update();
    const MarkedProduct product;
    product.Add(part, true);
    product.Add(building, false);
    const MarkingSource::Shown source(part);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", c.view);
    const ChangedView shown(view, product.root);
    EXPECT_EQ(ListAreas(view), c.areas) << Dump(view);
    EXPECT_EQ(ListWarnings(shown.Feature()), std::vector<std::string>());
  }
}

// Of a stud, that is its end or its wall.
TEST(FilledFaces, OfRoundPartsAreThoseThatFaceTheView) {
  ExamplePart part("Marked");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 60, 60), 10);
  part.factory->CreatePad(ExampleSketch(part, 10).AddCircle(30, 30, 10), 20);
  part.Update();
  const MarkedProduct product;
  product.Add(part, true);
  const MarkingSource::Shown source(part);
  MarkingSource::level = 5;
  const DrawingFixture drawing;
  const VekIView_var fromAbove = drawing.AddView(100, 100, "Above"),
                     fromTheSide = drawing.AddView(
                         100, 200, "Side", {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)});
  for (const VekIView_var& view : {fromAbove, fromTheSide}) ChangedView(view, product.root);
  // The circle is drawn with chords, so its box begins at 20.009 and its area is 313.8 in place of
  // 100π, about 314.2. The plate has the same chords for its hole: 3600 - 313.8 = 3286.2. The wall
  // of the stud is seen along its edge here and adds nothing.
  EXPECT_EQ(ListAreas(fromAbove),
            (std::vector<std::string>{"area 313.8 in 20.009,20.002 40,39.998 of Part.1; Normal at 45",
                                      "area 3286.2 in 0,0 60,60 with 1 hole of Part.1; Normal at 45"}));
  // Here the flat sides are seen along their edges, and the wall fills 19.991 × 20 = 399.8, from
  // the plate at height 10 up to 30.
  EXPECT_EQ(ListAreas(fromTheSide),
            std::vector<std::string>{"area 399.8 in 20.009,10 40,30 of Part.1; Normal at 135"});
}
