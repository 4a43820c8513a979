// Broken views: what lies between the lines is left out, the rest closes up, and all comes back without them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <set>
#include <sstream>

#include "interfaces/view_creation.h"
#include "interfaces/view_operators.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/operators.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "preprocessing/cutting_tool.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/dump.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"
#include "view_spec/style_services.h"

namespace {

struct BrokenViewTest : testing::Test, FrontViewFixture {
  VekIDftGenViewModification_var change = VekGetGenerated<VekIDftGenViewModification>(front);
  VekIGenerSpec_var parameters = front;
  std::string whole = Dump(front);

  // In the coordinates of the model.
  HRESULT Break(double from, double to, bool update = true) const {
    return change->AddBreak({from, 0}, {to, 0}, 0, update, true);
  }
  static VekMathBox2D Shown(const VekIDftView_var& view) {
    VekMathBox2D box;
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList())
      box.AddBox(item->Get2DBox());
    return box;
  }
  // Where the first break moved what lies on its sides.
  std::pair<double, double> Moves(int position = 1) const {
    VekIDrwBrokenLines_var lines = VekFields(parameters->GetBreakView()).GetFeatures("BrokenLn")[position];
    double before = -1, behind = -1;
    lines->GetTranslation(&before, &behind);
    return {before, behind};
  }
};

using Moves = std::pair<double, double>;

}  // namespace

TEST_F(BrokenViewTest, TheOriginStaysAndTheRestClosesUpToAGap) {
  const struct {
    const char* name;
    double origin, from, to, scale;
    ::Moves moves;
  } cases[] = {{"behind the origin", 0, 60, 90, 1, {0, -25}},
               {"before it", 140, -80, -50, 1, {25, 0}},
               {"around it", 70, -10, 30, 1, {8.75, -26.25}},
               {"at half the size, the gap is twice as wide in the model", 0, 60, 90, 0.5, {0, -20}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekMathPlane plane(VekMathPoint(c.origin, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    front = NewView(100, 100, plane);
    VekIGenerSpec_var(front)->SetProjectionPlane(plane);
    front->SetScale(c.scale);
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
    change = VekGetGenerated<VekIDftGenViewModification>(front);
    parameters = front;
    ASSERT_EQ(Break(c.from, c.to), S_OK);
    EXPECT_NEAR(Moves().first, c.moves.first, 1e-9);
    EXPECT_NEAR(Moves().second, c.moves.second, 1e-9);
    const VekMathBox2D box = Shown(front);
    EXPECT_NEAR(box.GetXMin(), -c.origin + c.moves.first, 0.01);
    EXPECT_NEAR(box.GetXMax(), 140 - c.origin + c.moves.second, 0.01);
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
      if (item->Get2DBox().GetXMin() < c.to + c.moves.second) continue;
      VekMathTransformation* placement = nullptr;
      VekIDftGenGeom_var(item)->GetTransformation(&placement);
      const std::unique_ptr<VekMathTransformation> owned(placement);
      EXPECT_NEAR(placement->GetVector().GetX(), c.moves.second, 1e-9);
    }
  }
}

TEST_F(BrokenViewTest, OnAGridTheMiddleOfTheGapLiesAtTheOrigin) {
  parameters->SetProjectionPlane({VekMathPoint(70, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)});
  parameters->SetGenerationMode(VekDrwApproximateMode);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  ASSERT_EQ(Break(-10, 30), S_OK);
  EXPECT_NEAR(Moves().first, 7.5, 1e-9);
  EXPECT_NEAR(Moves().second, -27.5, 1e-9);
}

TEST_F(BrokenViewTest, TheGapFollowsTheScale) {
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    parameters->SetGenerationMode(mode);
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
    ASSERT_EQ(Break(60, 90), S_OK);
    front->SetScale(1);
    EXPECT_TRUE(IsUpToDate(front)) << "it had this scale";
    front->SetScale(0.5);
    EXPECT_FALSE(IsUpToDate(front));
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
    EXPECT_NEAR(Moves().second, -20, 1e-9);
    change->RemoveBreakView(true);
    front->SetScale(1);
  }
}

TEST_F(BrokenViewTest, PointsAreHandedBackAsInTheWholeView) {
  ASSERT_EQ(Break(60, 90), S_OK);
  VekMathPoint2D from(75, 0), to(85, 0);
  ASSERT_EQ(change->AddBreak(from, to, 0, true, false), S_OK);
  EXPECT_NEAR(from.GetX(), 100, 1e-9);
  EXPECT_NEAR(to.GetX(), 110, 1e-9);
}

TEST_F(BrokenViewTest, WithoutItsBreaksItIsWholeAgain) {
  ASSERT_EQ(Break(60, 90), S_OK);
  const std::string once = Dump(front);
  ASSERT_EQ(Break(20, 40), S_OK);
  EXPECT_NEAR(Shown(front).GetXMax(), 140 - 25 - 15, 0.01);
  VekIDrwBreakView_var broken = parameters->GetBreakView();
  int left = 0;
  EXPECT_EQ(broken->RemoveBreakLines(VekFields(broken).GetFeatures("BrokenLn")[2], &left), S_OK);
  EXPECT_EQ(left, 1);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_EQ(Dump(front), once);
  EXPECT_EQ(change->RemoveBreakView(true), S_OK);
  EXPECT_EQ(Dump(front), whole);
  EXPECT_EQ(change->RemoveBreakView(true), E_FAIL);
}

TEST_F(BrokenViewTest, CopiesHaveBreaksOfTheirOwn) {
  ASSERT_EQ(Break(60, 90), S_OK);
  const std::string broken = Dump(front);
  auto count = [&] { return document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size(); };
  const int before = count();
  const DrawingFixture other;
  for (const DrawingFixture* target : {static_cast<const DrawingFixture*>(this), &other}) {
    const VekIDftView_var copy = Copy(*this, {front}, target)[0];
    VekGetGenerated<VekIDftGenViewUpdate>(copy)->UpdateView(1);
    EXPECT_NEAR(Shown(copy).GetXMax(), 140 - 25, 0.01);
    EXPECT_EQ(VekGetGenerated<VekIDftGenViewModification>(copy)->RemoveBreakView(true), S_OK);
    EXPECT_NEAR(Shown(copy).GetXMax(), 140, 0.01);
    VekDibProtectedServices::DeleteSpecAndConnection(copy);
  }
  EXPECT_EQ(count(), before);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_EQ(Dump(front), broken);
  VekDibProtectedServices::DeleteSpecAndConnection(Copy(*this, {front})[0]);
  EXPECT_EQ(count(), before) << "the sketch of the breaks stayed";
}

// Looking at the view in between changes nothing.
TEST_F(BrokenViewTest, UndoBringsTheWholeViewBack) {
  const VekListVal<VekMathPoint2D> spot{{20, -30}, {50, -30}, {50, 80}, {20, 80}};
  const VekMathPlane middle(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const std::pair<const char*, std::function<HRESULT()>> changes[] = {
      {"break", [&] { return Break(60, 90); }},
      {"breakout", [&] { return change->AddBreakoutFromPolygon(spot, middle, true); }},
      {"clipping", [&] { return change->ClipByPolygon(0, spot, true); }},
      {"quick clipping", [&] { return change->ClipByPolygon(1, spot, true); }}};
  for (const auto& [name, make] : changes) {
    SCOPED_TRACE(name);
    ASSERT_EQ(VekUndoManager::Begin(name), S_OK);
    ASSERT_EQ(make(), S_OK);
    ASSERT_EQ(VekUndoManager::Commit(), S_OK);
    const std::string changed = Dump(front);
    EXPECT_NE(changed, whole);
    ASSERT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(Dump(front), whole);
    ASSERT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_EQ(Dump(front), changed);
    ASSERT_EQ(VekUndoManager::Undo(), S_OK);
  }
}

// Whoever changes the breaks shows the whole view meanwhile.
TEST_F(BrokenViewTest, ItsPartsMoveApartAndTogetherOnTheScreen) {
  const VekI2DGeoVisu_var shown = VekGetGenerated<VekIHlrView>(front);
  const auto width = [&] {
    float low[2], high[2];
    VekSysDynamicCast<Vek2DRep>(shown->GetRep())->GetBoundingElement().GetCorners(low, high);
    return high[0] - low[0];
  };
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode, VekDrwRasterMode}) {
    SCOPED_TRACE(mode);
    parameters->SetGenerationMode(mode);
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
    ASSERT_EQ(Break(60, 90), S_OK);
    for (double expected : {140 - 25, 140, 140 - 25}) {
      EXPECT_NEAR(width(), expected, 0.01);
      VekDibVisuEventsToolbox::DispatchModify(shown, VekIDrwResult::ClassId());
    }
    ASSERT_EQ(change->RemoveBreakView(true), S_OK);
  }
}

TEST_F(BrokenViewTest, ChangedOperatorsShowWhereTheModelIsShown) {
  const VekListVal<VekMathPoint2D> spot{{100, 0}, {120, 0}, {120, 10}, {100, 10}};
  const VekMathPlane middle(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  ASSERT_EQ(Break(60, 90), S_OK);
  ASSERT_EQ(change->AddBreakoutFromPolygon(spot, middle, false), S_OK);
  ASSERT_EQ(change->ClipByPolygon(0, spot, false), S_OK);
  for (const VekI2DGeoVisu_var preview : {parameters->GetBreakout(), parameters->GetDetail()}) {
    float low[2], high[2];
    VekSysDynamicCast<Vek2DRep>(preview->GetRep())->GetBoundingElement().GetCorners(low, high);
    EXPECT_NEAR(low[0], 100 - 25, 0.01);
    EXPECT_NEAR(high[0], 120 - 25, 0.01);
  }
}

// Their common part is left out once, and there is one gap.
TEST_F(BrokenViewTest, BreaksMayOverlap) {
  ASSERT_EQ(Break(60, 90), S_OK);
  ASSERT_EQ(Break(80, 110), S_OK);
  EXPECT_NEAR(Shown(front).GetXMax(), 140 - 45, 0.01);
  EXPECT_EQ(Moves(1), ::Moves(0, -25)) << "both begin at 60, and end at 65";
  EXPECT_EQ(Moves(2), ::Moves(-20, -45));
  ASSERT_EQ(Break(110, 120), S_OK);
  ASSERT_EQ(Break(62, 70), S_OK);
  EXPECT_NEAR(Shown(front).GetXMax(), 140 - 55, 0.01) << "nothing is left between them";
  VekMathPoint2D moved;
  GetPointInBrokenView(VekIView_var(front), {140, 0}, moved);
  EXPECT_NEAR(moved.GetX(), 140 - 55, 1e-9);
}

// Both make the same step, one drawn upwards and one downwards.
TEST_F(BrokenViewTest, LinesMayHaveSteps) {
  const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 0, 1}, along[] = {1, 0};
  const VekISketch_var sketch =
      VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
  auto draw = [&](std::vector<VekMathPoint2D> points) {
    VekListValVekISpecObject_var chain;
    for (std::size_t i = 1; i < points.size(); ++i) {
      const double from[] = {points[i - 1].GetX(), points[i - 1].GetY()},
                   to[] = {points[i].GetX(), points[i].GetY()};
      chain.Append(VekI2DWFFactory_var(sketch)->CreateLine(from, to));
    }
    return chain;
  };
  ASSERT_EQ(parameters->CreateBreak(sketch, along, draw({{60, -10}, {60, 5}, {66, 5}, {66, 50}}),
                                    draw({{96, 50}, {96, 5}, {90, 5}, {90, -10}})),
            S_OK);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_NEAR(Shown(front).GetXMax(), 140 - 25, 0.01);
  EXPECT_THAT(Dump(front), testing::HasSubstr("line 0,0 60,0 "));
  EXPECT_THAT(Dump(front), testing::HasSubstr("line 0,12 66,12 "));
}

TEST_F(BrokenViewTest, LinesBesideTheViewAreRefused) {
  auto count = [&] { return document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size(); };
  const int before = count();
  for (const auto& [from, to] :
       {std::pair(60.0, 60.0), {150.0, 190.0}, {90.0, 190.0}, {0.0, 140.0}, {std::nan(""), 90.0}}) {
    SCOPED_TRACE(to);
    EXPECT_EQ(Break(from, to), E_INVALIDARG);
  }
  EXPECT_EQ(change->AddBreak({0, 0}, {0, 10}, 0, false, true), E_INVALIDARG) << "along the lines";
  EXPECT_EQ(change->AddBreak({0, 0}, {0, 10}, 2, false, true), E_INVALIDARG);
  EXPECT_EQ(count(), before);
  EXPECT_TRUE(IsUpToDate(front));
  ASSERT_EQ(Break(60, 90), S_OK);
  const std::string broken = Dump(front);
  EXPECT_EQ(change->AddBreak({0, 5}, {0, 15}, 1, true, true), E_FAIL) << "it is shortened the other way";
  EXPECT_EQ(Dump(front), broken);
  ASSERT_EQ(Break(85, 140), S_OK);
  EXPECT_EQ(Break(0, 65), E_INVALIDARG) << "all three together would leave nothing";
  EXPECT_EQ(Break(0, 59), S_OK);
}

TEST_F(BrokenViewTest, AViewThatCannotBeBrokenStaysWhole) {
  ASSERT_EQ(Break(60, 90), S_OK);
  VekISpecObject_var lines = VekFields(parameters->GetBreakView()).GetFeature("BrokenLn", 1);
  VekIDrwBrokenLines_var(lines)->SetSketchElements({VekFields(lines).GetFeature("SketchElem", 1)}, {});
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_NEAR(Shown(front).GetXMax(), 140, 0.01);
  EXPECT_THAT(Dump(front), testing::HasSubstr("The breaks of the view could not be applied"));
}

// The section turns the boss into its plane, and its axis with it.
TEST_F(BrokenViewTest, AnAlignedSectionKeepsItsAxesWhereTheyAre) {
  const VekDftGenViewProperties_var axes = new VekDftGenViewProperties;
  axes->SetAxisLineExtractionMode(true);
  VekIDftView_var section;
  ASSERT_EQ(views->CreateSectionView(250, 100, VekDrwAlignedSection, {{-20, 30}, {42, 30}, {160, 90}},
                                     {0, 1, 0}, NewView(100, 200, {}), section.Receive(), "", 1, axes, 0),
            S_OK);
  ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(section)->AddBreak({55, 0}, {70, 0}, 0, true, true),
            S_OK);
  for (int updates = 0; updates < 2; ++updates) {
    EXPECT_EQ(DumpDressUp(section),
              "axis 110.744,22 110.744,25\naxis 30,-3 30,26\naxis 85.634,24 85.634,37\n");
    VekISpecObject_var(VekGetGenerated<VekIHlrView>(section))->SetUpToDate(false);
    VekGetGenerated<VekIDftGenViewUpdate>(section)->UpdateView(0);
  }
}

// Lines that were zig-zags once left their notches in it, and a speck beside them.
TEST_F(BrokenViewTest, HatchingFollowsTheLinesAtWhichItEnds) {
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    VekIDftView_var section;
    ASSERT_EQ(views->CreateSectionView(300, 100, 0, {{-10, 30}, {150, 30}}, {0, 1, 0}, front,
                                       section.Receive(), "", 1, nullptr, 0),
              S_OK);
    const VekIView_var view = section;
    view->GetGenerSpec()->SetGenerationMode(mode);
    ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(view)->AddBreak({60, 0}, {90, 0}, 0, true, true),
              S_OK);
    ASSERT_GT(VekGetGenerated<VekIHlrView>(view)->GetShapeList().Size(), 0);
    const auto print = [&] {  // on paper and on the screen
      VekSheetFormat format;
      format.hasFrame = false;
      VekSheetPrinter printer(format);
      for (VekRep* rep : {VekIDibPrintGeoVisu_var(view)->GetRep(), VekI2DGeoVisu_var(view)->GetRep()})
        printer.AddView("", *rep, Vek3x3Matrix::Placement(1, 0, 0, 0));
      return printer.ToSvg();
    };
    VekIDrwBreakViewCallout_var mark;
    for (const VekIDrwBreakViewCallout_var callout : view->GetCallouts())
      if (callout) mark = callout;
    ASSERT_TRUE(mark);
    const std::string kinked = print();
    const auto hide = [&] { VekDftVisPropertiesToolbox::SetShowMode(mark, 1); };
    const auto straighten = [&] {
      VekVisPropertiesValues values;
      values.SetLineType(1);
      VekIVisProperties_var(mark)->SetPropertiesAtt(values, VekPropertyLineType, VekGeomLines);
    };
    for (const std::function<void()>& change :
         {std::function<void()>(hide), std::function<void()>(straighten)}) {
      VekUndoManager::Begin("Change");
      change();
      VekUndoManager::Commit();
      EXPECT_TRUE(print() != kinked);
      EXPECT_EQ(VekUndoManager::Undo(), S_OK);
      EXPECT_TRUE(print() == kinked);
      change();
      const std::string changed = print();
      VekISpecObject_var(GenerationOf(view))->SetUpToDate(false);
      VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
      EXPECT_TRUE(print() == changed);
      VekDftVisPropertiesToolbox::SetShowMode(mark, 0);
    }
  }
}

// A long edge is in two pieces then, and the user's colour on both.
TEST_F(BrokenViewTest, PiecesKeepTheColorOfTheirLine) {
  auto reds = [&] { return ChangedView(VekIView_var(front)).Red().Size(); };
  for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList())
    if (item->Get2DBox().GetXMax() - item->Get2DBox().GetXMin() > 139) ChangedView::Color(item, 255, 0, 0);
  const int lines = reds();
  ASSERT_GT(lines, 0);
  ASSERT_EQ(Break(60, 90), S_OK);
  EXPECT_EQ(reds(), 2 * lines);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_EQ(reds(), 2 * lines);
}

// One that was coloured while the line was in pieces stays the only one.
TEST(ReopenedView, PiecesKeepTheirOwnColor) {
  const SavedFiles path("broken view");
  {
    const Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    const ChangedView shown(drawing.AddView(100, 100, "View", front), product.root);
    VekIDftGenViewModification_var(shown.Feature())->AddBreak({20, 0}, {40, 0}, 0, true, true);
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (item->Get2DBox().GetXMin() == 25 && item->Get2DBox().GetYMax() == 0)
        ChangedView::Color(item, 255, 0, 0);
    ASSERT_EQ(shown.Red().Size(), 1);
    bracket.document->Save(path("bracket"));
    product.document->Save(path("product"));
    drawing.document->Save(path("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const ChangedView shown(FindView(drawing));
  ASSERT_EQ(shown.Red().Size(), 1);
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  shown.Update();
  ASSERT_EQ(shown.Red().Size(), 1);
  EXPECT_EQ(VekIDrawItem_var(shown.Red()[1])->Get2DBox().GetXMin(), 25);
}

// The boss, cut by lines across it: one S at each line, and the same ones after the next update.
TEST_F(BrokenViewTest, RoundBodiesEndInAnSWhereTheStyleAsksForIt) {
  auto list = [&] {
    VekListValVekBaseUnknown_var ends;
    VekIView_var(front)->ListElements(VekIDrwBreakS::ClassId(), ends);
    return ends;
  };
  const VekBaseUnknown_var feature = VekGetGenerated<VekIHlrView>(front);
  VekDftGVSModelerServices::ApplyGVSToView("DefaultGenerativeStyle", VekIDftGenView_var(feature));
  VekIDftGenGVSOverloadAccess_var style;
  VekIDftGenGVSSpecsAccess_var(feature)->GetGVSOverloadAccess(style, true);
  ASSERT_EQ(change->AddBreak({0, 27}, {0, 32}, 1, true, true), S_OK);
  EXPECT_EQ(list().Size(), 0);
  style->SetStringOverload("ViewDressup.Operators.Break.CylinderLimitEdge", "SBreak");
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  const VekListValVekBaseUnknown_var ends = list();
  ASSERT_EQ(ends.Size(), 2);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  ASSERT_EQ(list().Size(), 2);
  EXPECT_EQ(list()[1], ends[1]);
  const auto areAllRound = [&] {
    const VekIDftInternalBreakLines_var lines =
        VekFields(parameters->GetBreakView()).GetFeatures("BrokenLn")[1];
    unsigned char answer = 0;
    lines->GetShowFlag(&answer);
    return answer != 0;
  };
  EXPECT_TRUE(areAllRound());
  ASSERT_EQ(change->RemoveBreakView(true), S_OK);
  EXPECT_EQ(list().Size(), 0);
  // Beside the bolt, the boss is cut: without a zig-zag it would end open.
  ASSERT_EQ(change->AddBreak({0, 23}, {0, 24}, 1, true, true), S_OK);
  EXPECT_GT(list().Size(), 0);
  EXPECT_FALSE(areAllRound());
}

// ---- Quick details ----

struct QuickDetailTest : BrokenViewTest {
  VekIDftView_var Detail(int kind) const {
    VekIDftView_var detail;
    views->CreateDetailViewFromPolygon(300, 100, kind, {{15, -5}, {65, -5}, {65, 45}, {15, 45}}, front,
                                       detail.Receive(), "", 1, nullptr, 4);
    return detail;
  }
  // The edges of the model, and what each comes from.
  static std::multiset<std::string> Edges(const VekIDftView_var& view) {
    std::multiset<std::string> edges;
    std::istringstream text(Dump(view));
    for (std::string line; std::getline(text, line);)
      if (line.rfind("visible", 0) == 0 && line.find("type 1") != std::string::npos) edges.insert(line);
    return edges;
  }
};

TEST_F(QuickDetailTest, ShowsTheLinesOfAnExactOne) {
  const auto exact = Edges(Detail(0));
  ASSERT_GT(exact.size(), 4u);
  EXPECT_EQ(Edges(Detail(1)), exact);
  EXPECT_NE(Dump(Detail(1)).find("unmarked line 15,-5 65,-5 of ; width 1, type 3"), std::string::npos)
      << "and its profile";
  VekFields(VekIView_var(front)).SetBoolean("Locked", true);
  EXPECT_EQ(Edges(Detail(1)), exact) << "of a locked view";
  VekFields(VekIView_var(front)).SetBoolean("Locked", false);
  ASSERT_EQ(Break(20, 40, false), S_OK);
  EXPECT_EQ(Edges(Detail(1)), exact) << "of a view that is out of date";
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_EQ(Edges(Detail(1)), exact) << "of a broken view";
}

TEST_F(QuickDetailTest, IsRightAfterOneUpdateWhateverItsMotherViewWaitsFor) {
  const VekMathPlane middle(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const struct {
    const char* name;
    std::function<void()> change;
  } cases[] = {
      {"hidden lines", [&] { parameters->SetHiddenLinesMode(VekDrwAllHiddenLines); }},
      {"another model, while it may not be updated",
       [&] {
         VekGetGenerated<VekIDftGenLockUpdate>(front)->SetLock(true);
         VekDibProtectedServices::DeleteSpecAndConnection(assembly.bracketPart.pocket);
         assembly.bracketPart.Update();
       }},
      {"no hidden lines", [&] { parameters->SetHiddenLinesMode(VekDrwNoHiddenLines); }},
      {"no fillets", [&] { parameters->SetFilletRepresentation(VekFilletNone); }},
      {"a breakout",
       [&] { change->AddBreakoutFromPolygon({{20, -30}, {50, -30}, {50, 80}, {20, 80}}, middle, false); }},
      {"a box", [&] { change->SetBox3D({30, 0, 0}, {90, 0, 0}, {30, 90, 0}, {30, 0, 90}, false); }},
      {"no box", [&] { change->RemoveBox3D(); }}};
  const VekIDftView_var detail = Detail(1);
  const auto update = [](const VekIDftView_var& view) {
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::string before = Dump(detail);
    c.change();
    EXPECT_FALSE(IsUpToDate(detail));
    update(detail);
    const std::string once = Dump(detail);
    EXPECT_NE(once, before);
    EXPECT_TRUE(IsUpToDate(detail));
    VekGetGenerated<VekIDftGenLockUpdate>(front)->SetLock(false);
    update(front);
    EXPECT_TRUE(IsUpToDate(detail)) << "it shows all that its mother view does";
    update(detail);
    EXPECT_EQ(Dump(detail), once);
  }
}

// The bolt lies in the detail as a whole, and in the opening.
TEST_F(QuickDetailTest, IsOpenedLikeItsMotherView) {
  const VekMathPlane middle(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  ASSERT_EQ(change->AddBreakoutFromPolygon({{20, -30}, {50, -30}, {50, 80}, {20, 80}}, middle, true), S_OK);
  const auto opened = Edges(Detail(1));
  const VekIDftView_var exact = Detail(0);
  EXPECT_NE(Edges(exact).size(), opened.size());
  EXPECT_EQ(change->CopyBreakoutsTo(VekIView_var(exact), true), S_OK);
  EXPECT_EQ(Edges(exact).size(), opened.size());
  VekFields(VekIView_var(front)).SetBoolean("Locked", true);
  EXPECT_EQ(Edges(Detail(1)), opened);
}

TEST_F(QuickDetailTest, MayBeOpenedByItself) {
  const VekMathPlane middle(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  auto open = [&](const VekIDftView_var& view) {
    return VekGetGenerated<VekIDftGenViewModification>(view)->AddBreakoutFromPolygon(
        {{20, -30}, {50, -30}, {50, 80}, {20, 80}}, middle, true);
  };
  const VekIDftView_var detail = Detail(1);
  const auto closed = Edges(detail);
  ASSERT_EQ(open(detail), S_OK);
  const auto opened = Edges(detail);
  EXPECT_NE(opened, closed);
  ASSERT_EQ(open(front), S_OK);
  EXPECT_EQ(Edges(Detail(1)), opened);
}

TEST_F(QuickDetailTest, HasObjectsAndABoxOfItsOwn) {
  const VekIDftView_var exact = Detail(0), quick = Detail(1);
  const VekHandle<VekIUnknownListImpl> bracket = new VekIUnknownListImpl;
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, assembly.root, {assembly.bracket}, nullptr, link.Receive());
  bracket->Add(0, link);
  const std::function<HRESULT(VekIDftGenViewModification&)> changes[] = {
      [&](auto& view) { return view.SetBox3D({30, 0, 0}, {90, 0, 0}, {30, 90, 0}, {30, 0, 90}, true); },
      [&](auto& view) { return view.RemoveBox3D(); },
      [&](auto& view) { return view.ReplaceLinks(bracket, true); }};
  for (const auto& change : changes) {
    const auto before = Edges(exact);
    for (const VekIDftView_var& view : {exact, quick}) {
      EXPECT_EQ(change(*VekGetGenerated<VekIDftGenViewModification>(view)), S_OK);
      VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    }
    EXPECT_NE(Edges(exact), before);
    EXPECT_EQ(Edges(quick), Edges(exact));
  }
}

TEST_F(QuickDetailTest, ShowsNothingWhereNoLineRuns) {
  for (const bool isLocked : {false, true}) {
    VekFields(VekIView_var(front)).SetBoolean("Locked", isLocked);  // then it is computed
    VekIDftView_var detail;
    views->CreateDetailViewFromCircle(300, 100, 1, {60, 17}, 3, front, detail.Receive(), "", 1, nullptr, 4);
    EXPECT_EQ(CountLines(detail), 0);
  }
}

TEST_F(QuickDetailTest, LeavesNothingBehindWithEachUpdate) {
  const VekIDftView_var detail = Detail(1);
  const VekIContainer_var geometry = GetDrawingFactory(VekIView_var(detail));
  auto count = [&] { return geometry->ListMembersHere(VekPlane::ClassName()).Size(); };
  const int once = count();
  for (int i = 0; i < 3; ++i) VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(1);
  EXPECT_LE(count(), once);
}

TEST_F(QuickDetailTest, ClipsTheViewThatItBelongsTo) {
  EXPECT_EQ(change->ClipByCircle(1, {50, 10}, 15, true), S_OK);
  EXPECT_NEAR(Shown(front).GetXMax(), 65, 0.01);
  EXPECT_EQ(change->RemoveClipping(true), S_OK);
  EXPECT_EQ(Dump(front), whole);
}
