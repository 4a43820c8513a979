// Views of sections follow their profile, wherever it comes from.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "interfaces/view_operators.h"
#include "interfaces/view_request.h"
#include "platform/drafting/operators.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/operators.h"
#include "platform/styles/style_services.h"
#include "preprocessing/hand_drawn.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"
#include "view_spec/style_services.h"

namespace {

using Points = std::vector<VekMathPoint2D>;

void Draw(const VekISketch_var& sketch, const Points& points) {
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double start[] = {points[i - 1].GetX(), points[i - 1].GetY()},
                 end[] = {points[i].GetX(), points[i].GetY()};
    VekI2DWFFactory_var(sketch)->CreateLine(start, end);
  }
}

VekListValVekI2DWFGeometry_var LinesOf(const VekISketch_var& sketch) {
  VekListValVekI2DWFGeometry_var lines;
  sketch->GetComponents("VekI2DLine", lines);
  return lines;
}

// A bracket, and sections of it that are drawn in the top view.
struct SectionViewsTest : testing::Test {
  Bracket bracket;
  const PartInProduct product{bracket};
  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(0, 0, "Top");

  VekISketch_var NewSketch(const Points& profile) const {
    const double origin[3] = {}, right[] = {1, 0, 0}, up[] = {0, 1, 0};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, right, up);
    Draw(sketch, profile);
    return sketch;
  }
  VekIView_var Cut(const Points& profile, VekBaseUnknown* profile3D = nullptr) const {
    return Cut(NewSketch(profile), profile3D);
  }
  VekIView_var Cut(const VekISketch_var& profile, VekBaseUnknown* profile3D = nullptr) const {
    return Cut(profile, profile3D, product.root);
  }
  VekIView_var Cut(const VekISketch_var& profile, VekBaseUnknown* profile3D,
                   const VekIPrdObject_var& shown) const {
    VekIView_var view = drawing.AddView(100, 100, "Section");
    VekIGenerSpec_var(view)->SetPolyhedralDataIntegrationInExact(true);
    EXPECT_EQ(VekIGenerSpec_var(view)->CreateSection(profile, 0, 0, {0, 1, 0}, parent, 0, profile3D,
                                                     profile3D ? shown : nullptr),
              S_OK);
    ChangedView(view).Show(shown);
    return view;
  }
  int CountGeometry() const {
    return drawing.document->GetResultContainer()->ListMembersHere(VekGeometry::ClassName()).Size();
  }
  static VekISection_var SectionOf(const VekIView_var& view) { return VekIGenerSpec_var(view)->GetSection(); }
};

// The edges in which the section cuts the pocket's floor and the plate's underside.
VekListValVekIDrawItem_var FindCutEdges(const ChangedView& view) {
  VekListValVekIDrawItem_var found;
  for (const VekIDrawItem_var& item : view.Feature()->GetDrawItemList()) {
    const VekMathBox2D box = item->Get2DBox();
    const double height = box.GetYMin();
    if (box.GetYMax() - height < 0.01 && (std::abs(height) < 0.01 || std::abs(height - 6) < 0.01))
      found.Append(item);
  }
  return found;
}

const Points kThroughBoss = {{-5, 30}, {105, 30}}, kThroughHoles = {{-5, 10}, {105, 10}};

}  // namespace

TEST_F(SectionViewsTest, FollowAProfileThatIsMoved) {
  VekIView_var view = Cut(kThroughBoss);
  const ChangedView shown(view);
  ASSERT_EQ(shown.Status(), VekDftUpToDate);
  const double start[] = {-5, 10}, end[] = {105, 10};
  VekI2DLine_var(LinesOf(SectionOf(view)->GetSketch())[1])->SetEndPoints(start, end);
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
  shown.Update();
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  EXPECT_EQ(Dump(view), Dump(Cut(kThroughHoles)));
}

TEST_F(SectionViewsTest, LeaveNothingInTheDrawingWhereTheyShowNothing) {
  const ChangedView behindTheModel(Cut({{-5, 70}, {105, 70}}));
  const int before = CountGeometry();
  for (int i = 0; i < 10; ++i) {
    VekISpecObject_var(behindTheModel.Feature())->SetUpToDate(false);
    behindTheModel.Update();
  }
  EXPECT_EQ(CountGeometry(), before);
}

// Only a section that ends at a depth does, and none whose mark the user shaped.
TEST_F(SectionViewsTest, FollowACurveOfThePart) {
  VekGeoFactory_var geometry = bracket.document->GetResultContainer();
  VekCrvLimits limits;
  VekCurve* curve = geometry->CreateLine(VekMathPoint(-5, 30, 0), VekMathPoint(105, 30, 0), &limits);
  VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(geometry, nullptr, curve, limits));
  wire->Run();
  const VekISpecObject_var line = bracket.factory->CreateImport(bracket.factory->CreateGeometricalSet("Cuts"),
                                                                VekBody_var(wire->GetResult()));
  bracket.Update();
  struct {
    double depth;
    bool hasOwnMark, follows;
  } cases[] = {{0, false, false}, {5, true, false}, {5, false, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "depth " << c.depth
                                    << (c.hasOwnMark ? ", with a mark of its own" : ""));
    VekIView_var view = Cut(kThroughHoles, line);
    const VekFields section(SectionOf(view));
    if (c.depth) section.SetDouble("SectionDepth", c.depth);
    section.SetBoolean("CalloutEdition", c.hasOwnMark);
    VekISpecObject_var(SectionOf(view))->SetUpToDate(false);
    ChangedView(view).Update();
    EXPECT_EQ(ReadSectionProfile(SectionOf(view)).segments[0].start,
              VekMathPoint(-5, c.follows ? 30 : 10, 0));
    const auto countFeatures = [&] {
      return drawing.document->GetSpecContainer()->ListMembersHere(VekISpecObject::ClassName()).Size();
    };
    const auto countGeometryOfPart = [&] {
      return geometry->GetContainer()->ListMembersHere(VekGeometry::ClassName()).Size();
    };
    const int before = countFeatures(), inPart = countGeometryOfPart();
    VekISpecObject_var(SectionOf(view))->SetUpToDate(false);
    ChangedView(view).Update();
    EXPECT_EQ(countFeatures(), before) << "nothing of the profile before is left";
    EXPECT_EQ(countGeometryOfPart(), inPart) << "the part is not the drawing's to change";
  }
}

// It carries their origin; what they cut stays the same.
TEST_F(SectionViewsTest, FollowAnAxisSystemOfThePart) {
  for (const bool comesLater : {false, true}) {
    SCOPED_TRACE(comesLater ? "given to a finished view" : "there from the start");
    const VekISpecObject_var axes = bracket.factory->CreateAxisSystem(bracket.body, {10, 0, 0});
    bracket.Update();
    VekIView_var view = drawing.AddView(100, 100, "Section");
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(axes), VekIProduct_var(product.root), nullptr,
                                     link.Receive());
    if (!comesLater) VekIGenerSpec_var(view)->SetAxisSystemLink(link);
    VekIGenerSpec_var(view)->CreateSection(NewSketch(kThroughBoss), 0, 0, {0, 1, 0}, parent, 0, nullptr,
                                           nullptr);
    const ChangedView shown(view);
    shown.Show(product.root);
    if (comesLater) {
      VekIGenerSpec_var(view)->SetAxisSystemLink(link);
      shown.Update();
    }
    EXPECT_EQ(shown.Status(), VekDftUpToDate);
    VekFields(axes).SetDoubles("Origin", {30, 5, 2});
    bracket.Update();
    EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
    shown.Update();
    EXPECT_EQ(shown.Status(), VekDftUpToDate);
    const SectionProfile profile = ReadSectionProfile(SectionOf(view));
    EXPECT_EQ(profile.plane.GetOrigin(), VekMathPoint(30, 5, 2));
    EXPECT_EQ(profile.segments[0].start.GetY(), 30);
    VekMathBox2D drawn;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) drawn.AddBox(item->Get2DBox());
    EXPECT_NEAR(drawn.GetXMin(), -30, 0.01);
    EXPECT_NEAR(drawn.GetYMin(), -2, 0.01);
  }
}

TEST_F(SectionViewsTest, KeepTheColorsOfCutEdges) {
  VekISketch_var drawn = bracket.factory->CreateSketch(bracket.body, {});
  Draw(drawn, kThroughBoss);
  bracket.Update();
  for (const VekISketch_var& source : {VekISketch_var(), drawn}) {
    SCOPED_TRACE(source ? "of a sketch of the part" : "of a profile of its own");
    VekIView_var view = Cut(kThroughBoss, source);
    const ChangedView shown(view);
    const VekListValVekIDrawItem_var edges = FindCutEdges(shown);
    ASSERT_EQ(edges.Size(), 2);
    for (const VekIDrawItem_var& edge : edges) ChangedView::Color(edge, 255, 0, 0);
    const double start[] = {-5, 25}, end[] = {105, 25};
    VekI2DLine_var(LinesOf(source ? source : SectionOf(view)->GetSketch())[1])->SetEndPoints(start, end);
    for (int i = 0; i < 2; ++i) {
      shown.Update();
      EXPECT_EQ(shown.Red().Size(), 2);
      EXPECT_EQ(FindCutEdges(shown).Size(), 2);
    }
  }
}

TEST_F(SectionViewsTest, FollowASketchOfThePart) {
  VekISketch_var drawn = bracket.factory->CreateSketch(bracket.body, {});
  Draw(drawn, kThroughBoss);
  bracket.Update();
  VekIView_var view = Cut(kThroughBoss, drawn);
  const ChangedView shown(view);
  ASSERT_EQ(shown.Status(), VekDftUpToDate);
  const double start[] = {-5, 10}, end[] = {105, 10};
  VekI2DLine_var(LinesOf(drawn)[1])->SetEndPoints(start, end);
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
  shown.Update();
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  const std::string followed = Dump(view);
  EXPECT_EQ(followed, Dump(Cut(kThroughHoles)));

  // A second line beside the first: no profile.
  Draw(drawn, {{-5, 50}, {105, 50}});
  shown.Update();
  EXPECT_EQ(Dump(view), followed +
                            "warning: The 3D profile of the section cannot be used. Change it so that it is "
                            "one line without branches, then update the view.\n");
}

// What of the bracket lies behind the cut, or the faces in it.
// In the model, where the profile ends; the step of a stepped one is no end.
TEST_F(SectionViewsTest, EndAsDrawnByHand) {
  constexpr char kStep[] = "ViewDressup.GeneratedGeometry.HandDrawnEdges.Step";
  for (const Points& profile : {Points{{-5, 30}, {55, 30}}, {{-5, 30}, {35, 30}, {35, 10}, {55, 10}}}) {
    SCOPED_TRACE(profile.size());
    VekIView_var view = Cut(profile);
    const ChangedView shown(view);
    auto listBent = [&] {
      std::vector<VekMathBox2D> bent;
      for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
        if (!dynamic_cast<VekPLine*>(item->GetGeom())) bent.push_back(item->Get2DBox());
      return bent;
    };
    EXPECT_TRUE(listBent().empty());
    VekDftGVSModelerServices::ApplyGVSToView("DefaultGenerativeStyle", VekIDftGenView_var(shown.Feature()));
    VekIDftGenGVSOverloadAccess_var style;
    VekIDftGenGVSSpecsAccess_var(shown.Feature())->GetGVSOverloadAccess(style, true);
    style->SetStringOverload("ViewDressup.Operators.Section.PartialSectionEdge", "HandDrawn");
    shown.Update();
    const std::string drawn = Dump(view);
    ASSERT_FALSE(listBent().empty());
    for (const VekMathBox2D& stroke : listBent()) {
      EXPECT_NEAR(stroke.GetXMin(), 55, 1.5);
      EXPECT_NEAR(stroke.GetXMax(), 55, 1.5);
    }
    const int curves = CountGeometry(), updates = 50;
    for (int i = 0; i < updates; ++i) {
      VekISpecObject_var(shown.Feature())->SetUpToDate(false);
      shown.Update();
    }
    EXPECT_EQ(Dump(view), drawn) << "the same strokes again";
    EXPECT_LT(CountGeometry(), curves + updates) << "earlier strokes go, some at a time";
    style->SetRealOverload(kStep, 25);
    shown.Update();
    EXPECT_TRUE(listBent().empty()) << "no hand draws so";
    style->SetStringOverload("ViewDressup.Operators.Section.PartialSectionEdge", "Wavy");
    shown.Update();
    ASSERT_FALSE(listBent().empty());
    for (const VekMathBox2D& wave : listBent()) {
      EXPECT_NEAR(wave.GetXMin(), 55, 1.5);
      EXPECT_GT(wave.GetXMax() - wave.GetXMin(), 1);
    }
  }
}

// Steps of 5 to 15 per cent, never beyond 95, and twice 0.15 of a step to the right at most.
TEST_F(SectionViewsTest, StrokesByHandStayNearTheirEdge) {
  const ChangedView shown(Cut(kThroughBoss));
  const VekIDrawItem_var bottom = FindCutEdges(shown)[1];
  const VekMathBox2D edge = bottom->Get2DBox();
  for (unsigned seed = 0; seed < 200; ++seed) {
    VekMathSetOfPointsND points(2), again(2);
    for (VekMathSetOfPointsND* set : {&points, &again}) {
      SeedHandDrawnStyle(nullptr, &seed);
      ASSERT_EQ(ApplyHandDrawnStyle(bottom, shown.Feature(), set), S_OK);
    }
    const int last = points.GetNbPoints() - 1;
    ASSERT_EQ(again.GetNbPoints(), last + 1);
    EXPECT_GE(last, 7);
    const double width = edge.GetXMax() - edge.GetXMin();
    for (int i = 0; i <= last; ++i) {
      const double at = std::abs(points.GetPoint(i)[0] - points.GetPoint(0)[0]) / width;
      const double aside = std::abs(points.GetPoint(i)[1] - edge.GetYMin()) / width;
      EXPECT_TRUE(i == 0 || i == last ? aside < 1e-9 : at > 0.049 && at < 0.951 && aside < 0.0451);
      EXPECT_EQ(points.GetPoint(i)[1], again.GetPoint(i)[1]);
    }
    EXPECT_NEAR(std::abs(points.GetPoint(last)[0] - points.GetPoint(0)[0]), width, 1e-9);
  }
  EXPECT_EQ(SeedHandDrawnStyle(bottom), S_OK) << "the section that cut it gives the seed";
}

TEST_F(SectionViewsTest, TheirOperatorCutsBodiesForOthersToo) {
  VekISection_var section = SectionOf(Cut(kThroughBoss));
  VekIDftGenOperator_var cutter = section;
  const VekListPtrVekBody bodies = {nullptr, bracket.GetBody()};
  VekZulJournalList first, second;
  const VekListPtrVekZulJournalList journals = {&first, &second}, tooFew = {&first};
  VekListPtrVekBody* cut = nullptr;
  VekListPtrVekZulJournalList* cutJournals = nullptr;
  EXPECT_EQ(cutter->ComputeOperands(), E_FAIL);
  EXPECT_EQ(cutter->AddOperand(nullptr, &bodies, &tooFew, nullptr, nullptr), E_INVALIDARG);
  EXPECT_EQ(cutter->GetResults(&cut, nullptr, 1), E_FAIL);
  for (int type : {VekSectionAndBehind, VekSectionFacesOnly}) {
    SCOPED_TRACE(type);
    section->SetType(type);
    ASSERT_EQ(cutter->AddOperand(nullptr, &bodies, &journals, nullptr, nullptr), S_OK);
    ASSERT_EQ(cutter->ComputeOperands(), S_OK);
    ASSERT_EQ(cutter->GetResults(&cut, &cutJournals, 1), S_OK);
    const std::unique_ptr<VekListPtrVekBody> ownsCut(cut);
    const std::unique_ptr<VekListPtrVekZulJournalList> ownsJournals(cutJournals);
    ASSERT_EQ(cut->Size(), 1);
    EXPECT_EQ(cutJournals->Size(), 1);
    VekMathBox box;
    (*cut)[1]->GetBoundingBox(box);
    EXPECT_NEAR(box.GetYMin(), 30, 0.01);
    EXPECT_NEAR(box.GetYMax(), type == VekSectionAndBehind ? 60 : 30, 0.01);
  }
  EXPECT_EQ(cutter->RemoveOperands(), S_OK);
}

// Seen from above, a strip along a bent line is laid straight, from the origin of the view on.
TEST_F(SectionViewsTest, StraightenAStripOfABridge) {
  for (const int side : {1, -1}) {
    SCOPED_TRACE(side);
    VekIView_var view = drawing.AddView(100, 100, "Bridge");
    VekIGenerSpec_var(view)->CreateSection(NewSketch({{5, 5}, {72, 30}, {95, 55}}), 1, 0, {0, 1, 0}, parent,
                                           0, nullptr, nullptr);
    const VekFields section(SectionOf(view));
    section.SetInteger("BridgeView", 1);
    section.SetDouble("SectionDepth", 15);
    section.SetInteger("Rotation", side);
    ChangedView(view).Show(product.root);
    VekMathBox2D strip;
    for (const VekIDrawItem_var& item : GenerationOf(view)->GetDrawItemList()) strip.AddBox(item->Get2DBox());
    EXPECT_NEAR(strip.GetXMin(), 0, 0.01);
    EXPECT_NEAR(strip.GetXMax(), std::hypot(67, 25) + std::hypot(23, 25), 0.01);
    EXPECT_NEAR(strip.GetYMax() - strip.GetYMin(), 15, 0.01);
    EXPECT_NEAR(strip.GetYMin() + strip.GetYMax(), 15 * side, 0.01);
  }
}

// As users draw them: any of the lines may start where the next one does.
TEST_F(SectionViewsTest, CutAlongLinesThatWereDrawnToAndFro) {
  const Points stepped = {{-5, 10}, {50, 10}, {50, 30}, {105, 30}};
  const std::string expected = Dump(Cut(stepped));
  for (const unsigned turned : {1u, 2u, 4u, 5u, 7u}) {
    SCOPED_TRACE(turned);
    const VekISketch_var drawn = NewSketch({});
    for (int i = 0; i < 3; ++i)
      Draw(drawn, turned >> i & 1 ? Points{stepped[i + 1], stepped[i]} : Points{stepped[i], stepped[i + 1]});
    EXPECT_EQ(Dump(Cut(drawn)), expected);
  }
}

// Where the step ends, the side of a block below goes on in the same line.
TEST_F(SectionViewsTest, TellTheirStepsFromOtherPartsInLine) {
  ExamplePart plate("Plate"), block("Block");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 60), 10);
  block.factory->CreatePad(ExampleSketch(block, -3).AddRectangle(20, 30, 40, 40), 3);
  for (const bool isPlateFirst : {true, false}) {
    SCOPED_TRACE(isPlateFirst);
    const VekDocument_var document = VekProductServices::CreateDocument();
    const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root");
    for (const bool isPlate : {isPlateFirst, !isPlateFirst}) {
      const VekIPrdObject_var part = VekProductServices::CreateProduct(document, isPlate ? "Plate" : "Block");
      ExamplePart& shown = isPlate ? plate : block;
      shown.Update();
      VekProductServices::AddRepresentation(part, shown.document);
      VekProductServices::AddInstance(root, part, {}, isPlate ? "Plate" : "Block");
    }
    const std::string drawn = Dump(Cut(NewSketch({{-5, 10}, {20, 10}, {20, 20}, {105, 20}}), nullptr, root));
    EXPECT_NE(drawn.find("line 20,0 20,10 of Plate/Body.1; width 1, type 4\n"), std::string::npos) << drawn;
    EXPECT_NE(drawn.find("line 20,-3 20,0 of Block/Pad.1; width 2, type 1\n"), std::string::npos) << drawn;
  }
}

// Beside a channel that leads through a block. One step lies in the material, the other in the channel.
TEST_F(SectionViewsTest, OutlineTheMaterialThatEndsAtTheirStepsInMeshesToo) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 100, 60).AddRectangle(40, 20, 60, 40),
                           30);
  block.Update();
  const PartInProduct exact(block);
  const MeshDocument mesh(block.GetBody());
  for (const VekIPrdObject_var& root : {exact.root, mesh.product}) {
    SCOPED_TRACE(root == exact.root ? "exact" : "mesh");
    const std::string drawn =
        Dump(Cut(NewSketch({{-5, 10}, {20, 10}, {20, 15}, {50, 15}, {50, 30}, {105, 30}}), nullptr, root));
    EXPECT_THAT(drawn, testing::ContainsRegex("line 20,0 20,30 [^\n]*width 1, type 4"));
    EXPECT_THAT(drawn, testing::ContainsRegex("line 50,0 50,30 [^\n]*width 2, type 1"));
  }
}
