// Broken views show where their halves end.
#include <gtest/gtest.h>

#include "platform/dialogs/application.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/runtime/paths.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "tests/operators/printed_marks.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"
#include "view_spec/style_services.h"

namespace {

// A product with one bracket, shown in a top view that the tests break. Members are built in the
// order of their declaration, so the view exists before ChangedView is given it, and the product
// before it is shown. Break and List both work on this one view.
struct BreakMarksTest : testing::Test {
  Bracket bracket;
  const PartInProduct product{bracket};
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(0, 0, "Top");
  const ChangedView shown{view, product.root};

  // The view is broken between the two places, and its halves stand 10 apart.
  VekISpecObject_var Break(double first, double second) const {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, along[] = {1, 0};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
    const auto draw = [&](double x) {
      // Each line runs from 10 to 20 across the direction of the break, which lies along x. The
      // tests below tell this drawn length from the longer one of the marks.
      const double start[] = {x, 10}, end[] = {x, 20};
      return VekListValVekISpecObject_var{VekI2DWFFactory_var(sketch)->CreateLine(start, end)};
    };
    EXPECT_EQ(VekIGenerSpec_var(view)->CreateBreak(sketch, along, draw(first), draw(second)), S_OK);
    VekISpecObject_var lines = VekFields(VekIGenerSpec_var(view)->GetBreakView()).GetFeature("BrokenLn", 1);
    // For the places 10 and 30 the shift is 10 + 10 - 30 = -10, so what stood at 30 is drawn at
    // 20.
    VekIDrwBrokenLines_var(lines)->SetTranslation(0, first + 10 - second);
    EXPECT_EQ(view->CreateCallout(lines, 1), S_OK);
    return lines;
  }
  // The marks as they stand on the screen, each as it is written to files.
  std::vector<std::string> List() const {
    VekSheetFormat format;
    format.hasFrame = false;
    VekSheetPrinter printer(format);
    // In the paths that come out y is turned over: a line drawn from 10 to 20 reads -10 to -20.
    printer.AddView("", *VekI2DGeoVisu_var(view)->GetRep(), Vek3x3Matrix::Placement(1, 0, 0, format.height));
    return ListMarkPaths(printer.ToSvg());
  }
};

using Marks = std::vector<std::string>;
// One mark for each end, at 10 and at 20. They run over 60, far beyond the drawn lines, which are
// 10 long.
const Marks kStraight = {"M10 0L10 -60", "M20 0L20 -60"};

}  // namespace

TEST_F(BreakMarksTest, RunAcrossAllThatTheViewShows) {
  VekUndoManager::Begin("Break");
  VekISpecObject_var lines = Break(10, 30);
  VekUndoManager::Commit();
  ASSERT_EQ(List().size(), 2u);
  // Just the beginning is compared: the zig-zag leaves the line at -16, swings 2 to either side,
  // is back at -19, and a straight piece leads on to -35.
  EXPECT_EQ(List()[0].find("M10 0L10 -16L8 -17L12 -18L10 -19L10 -35L"), 0u) << List()[0];
  // List has run since the break was committed. Undo must still take back the break itself, which
  // leaves no marks.
  EXPECT_EQ(VekUndoManager::Undo(), S_OK) << "drawing changes nothing";
  EXPECT_EQ(List(), Marks());
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  // In mode 1 the marks keep to the drawn lines. Between 10 and 20 there is room for one zig-zag,
  // 3 long and centred on 15, hence -13.5 to -16.5.
  VekIDrwBrokenLines_var(lines)->SetLinesVisuMode(1);
  EXPECT_EQ(List(), (Marks{"M10 -10L10 -13.5L8 -14.5L12 -15.5L10 -16.5L10 -20",
                           "M20 -10L20 -13.5L18 -14.5L22 -15.5L20 -16.5L20 -20"}))
      << "as they were drawn";
}

TEST_F(BreakMarksTest, LookAsTheStyleOfTheViewSays) {
  Break(10, 30);
  VekDftGVSModelerServices::ApplyGVSToView("DefaultGenerativeStyle", VekIDftGenView_var(shown.Feature()));
  EXPECT_NE(List(), kStraight) << "a zig-zag";
  VekIDftGenGVSOverloadAccess_var style;
  VekIDftGenGVSSpecsAccess_var(shown.Feature())->GetGVSOverloadAccess(style, true);
  // Linetype 1 makes the marks straight. Setting Visible to No afterwards removes them, whatever
  // their type.
  style->SetIntegerOverload("ViewDressup.Operators.Break.Linetype", 1);
  EXPECT_EQ(List(), kStraight);
  style->SetStringOverload("ViewDressup.Operators.Break.Visible", "No");
  EXPECT_EQ(List(), Marks());
}

TEST_F(BreakMarksTest, LookAsTheUserSays) {
  Break(10, 30);
  VekIDrwBreakViewCallout_var callout = view->GetCallouts()[1];
  VekIVisProperties_var properties = callout;
  VekVisPropertiesValues values;
  values.SetLineType(4);
  // The type belongs to the lines of the mark. Asked to set it for points, the call fails and the
  // type stays 0; for lines it becomes 4, which is drawn straight.
  EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyLineType, VekGeomPoints), E_FAIL);
  EXPECT_EQ(callout->GetProfileLinetype(), 0);
  EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyLineType, VekGeomLines), S_OK);
  EXPECT_EQ(callout->GetProfileLinetype(), 4);
  EXPECT_EQ(List(), kStraight);
  values.SetLineType(8);
  // The callout keeps type 8 as 0, the zig-zag, so the marks are no longer straight as they were
  // with 4.
  properties->SetPropertiesAtt(values, VekPropertyLineType, VekGeomLines);
  properties->GetPropertiesAtt(values, VekPropertyLineType, VekGeomLines);
  EXPECT_EQ(callout->GetProfileLinetype(), 0) << "styles call a zig-zag so";
  EXPECT_NE(List(), kStraight);
}

TEST_F(BreakMarksTest, GoBackWhereTheyWereDrawnWhileTheViewIsWhole) {
  Break(10, 30);
  VekIDrwBreakViewCallout_var callout = view->GetCallouts()[1];
  callout->SetProfileLinetype(1);
  EXPECT_EQ(List(), kStraight);
  // The first message shows the view whole, so the second mark goes from 20 back to 30, where its
  // line was drawn. The second message brings the shift of -10 back. The mark at 10 is not shifted
  // and stays.
  VekModify whole(callout, VekIDrwBreakViewCallout::ClassId()), broken(callout, whole.GetInterfaceID(), 0);
  VekI2DGeoVisu_var(callout)->ModifyRep(whole);
  EXPECT_EQ(List(), (Marks{"M10 0L10 -60", "M30 0L30 -60"}));
  VekI2DGeoVisu_var(callout)->ModifyRep(broken);
  EXPECT_EQ(List(), kStraight);
}

TEST_F(BreakMarksTest, MenuRemovesBreaksAndWidensASingleOne) {
  Break(10, 30);
  const VekISpecObject_var mark = view->GetCallouts()[1];
  VekISpecObject_var edge;
  VekOsmSUHandler("DrwGenBreakS").Instanciate(edge, drawing.document->GetSpecContainer());
  // With the edge among the view's BreakEdges, selecting it offers the same entries as selecting
  // the mark.
  VekFields(shown.Feature()).AddFeature("BreakEdges", edge);
  const VekIContextualSubMenu_var menu = mark;
  EXPECT_FALSE(menu->GetContextualSubMenu()) << "there is no editor";

  // The entries when these are selected; those in brackets are greyed.
  const auto list = [&](const VekListValVekISpecObject_var& selected) {
    // Without an editor there is no menu, so one is made for each list and lives until the entries
    // are read. It starts with nothing selected, and the menu is asked for after the selection is
    // filled.
    const VekFrmEditor_var editor = new VekFrmEditor;
    for (const VekISpecObject_var& object : selected) {
      const VekPathElement_var path = new VekPathElement(object);
      const VekSO_var one = new VekSO(path);
      editor->GetCSO()->AddSO(one);
    }
    std::string entries;
    for (VekCmdStarter* entry = menu->GetContextualSubMenu(); entry;
         entry = static_cast<VekCmdStarter*>(entry->GetNext())) {
      const std::string name = entry->GetCommand().ToStdString();
      entries += entry->GetHeader()->IsAvailable() ? name + " " : "(" + name + ") ";
    }
    return entries;
  };
  const std::string both = "UnBreak VekDrwBrokenChangeGapSizeHdr ";
  EXPECT_EQ(list({mark}), both);
  EXPECT_EQ(list({edge}), both);
  // The same mark twice counts as two objects: the entry for the gap, which wants a single one,
  // drops out. A mark together with an edge gets no entries at all.
  EXPECT_EQ(list({mark, mark}), "UnBreak ");
  EXPECT_EQ(list({mark, edge}), "");
  // A locked view keeps its entries but greys them, and unlocking brings them back before the next
  // case.
  VekFields(view).SetBoolean("Locked", true);
  EXPECT_EQ(list({mark}), "(UnBreak) (VekDrwBrokenChangeGapSizeHdr) ");
  VekFields(view).SetBoolean("Locked", false);
  VekIDrwCallout_var(mark)->SetVisibilityMode(-1);
  EXPECT_EQ(list({mark}), "(UnBreak) (VekDrwBrokenChangeGapSizeHdr) ") << "its profile is being drawn";
}
