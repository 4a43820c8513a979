/*
 * Checks what a drawing keeps about its sheets and views, from creation through moves, deletion
 * and undo to the printed file. Each test starts from a fresh fixture and adds the views it needs.
 * Positions are set through one interface and read back through another or through parameters, so
 * the tests hold these paths together. Where something must vanish or come back, the features in
 * the container are counted before and after.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "tests/support/drawings.h"

namespace {

VekMathPoint2D PositionOf(const VekIView_var& view) {
  double x = 0, y = 0;
  VekIDftView_var(view)->GetPosition(x, y);
  return {x, y};
}

TEST(Drawing, ASheetHoldsItsViewsInOrder) {
  DrawingFixture f;
  EXPECT_EQ(2, f.sheet->GetViews().Size());  // main view and background
  VekIView_var front = f.AddView(100, 200, "Front view"), top = f.AddView(100, 100, "Top view");
  ASSERT_EQ(4, f.sheet->GetViews().Size());
  // Lists count from 1, and the two views that a sheet starts with come first, so the first one
  // added is number 3.
  EXPECT_TRUE(f.sheet->GetViews()[3] == front);
  EXPECT_TRUE(front->GetSheet() == f.sheet);
  EXPECT_EQ("Front view", VekIAlias_var(front)->GetAlias());
  EXPECT_EQ(0, front->GetViewKind());
  EXPECT_EQ(1, VekIView_var(f.sheet->GetViews()[1])->GetViewKind());
  EXPECT_TRUE(f.sheet->IsCurrent());
  f.sheet->SetCurrentView(top);
  EXPECT_TRUE(f.sheet->GetCurrentView() == top);
}

TEST(Drawing, ANewGenerativeViewBringsItsTables) {
  DrawingFixture f;
  // The tables hang on this feature below the view, not on the view itself.
  VekISpecObject_var feature = VekFields(f.AddView(0, 0, "V")).GetFeature("HlrViewattr");
  ASSERT_TRUE(feature);
  for (const char* table : {"GMETable", "ViewLinks", "DrwSRMT", "ApplicativeInfoContainer"})
    EXPECT_TRUE(VekFields(feature).GetFeature(table)) << table;
  EXPECT_TRUE(VekFields(feature).Has("OnCreation"));
}

TEST(Drawing, ViewsFollowTheirReference) {
  DrawingFixture f;
  VekIDftView_var front = f.AddView(100, 200, "F"), top = f.AddView(100, 100, "T"),
                  side = f.AddView(200, 100, "S");
  EXPECT_EQ(S_OK, top->SetReferenceView(front));
  EXPECT_EQ(S_OK, side->SetReferenceView(top));
  // Side follows top and top follows front, so front may not follow side: a move would run round
  // without end.
  EXPECT_TRUE(FAILED(front->SetReferenceView(side)));  // a ring
  VekIDftView_var elsewhere;
  VekIDftSheet_var(VekAddSheet(f.drawing, {}))->CreateView(5, 6, {}, 1, "E", elsewhere.Receive());
  EXPECT_EQ(S_OK, elsewhere->SetReferenceView(front));
  // The move is (10, 5). Top goes from (100, 100) to (110, 105), and side, which knows only top,
  // is carried along the chain from (200, 100) to (210, 105).
  front->SetPosition(110, 205);
  EXPECT_EQ(VekMathPoint2D(5, 6), PositionOf(elsewhere)) << "it lies on another sheet";
  EXPECT_EQ(VekMathPoint2D(110, 105), PositionOf(top));
  EXPECT_EQ(VekMathPoint2D(210, 105), PositionOf(side));
  VekIADrawingView_var reference;
  EXPECT_EQ(S_OK, VekIADrawingView_var(top)->get_ReferenceView(reference.Receive()));
  EXPECT_TRUE(reference == front);
}

// Nobody would find them there, and they would be saved with the drawing.
TEST(Drawing, RefusedOperatorsLeaveNothingBehind) {
  DrawingFixture f;
  VekIView_var view = f.AddView(100, 200, "F");
  VekISketch_var sketch;
  VekIDrwFactory& make = *f.factory;
  // No operator answers the interface of a drawing, so the projection, which gets a real view, has
  // to fail over what it is asked for. The broken lines fail the other way: a proper interface,
  // but no lines.
  const IID& unknown = VekIDrawing::ClassId();
  const VekIDrwFactory::Features none;
  VekBaseUnknown_var made;
  auto count = [&] { return f.document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size(); };
  const int before = count();
  EXPECT_TRUE(FAILED(make.CreateProjection(view, unknown, made.ReceiveAny())));
  EXPECT_TRUE(FAILED(make.CreateBreakout(sketch, unknown, made.ReceiveAny())));
  EXPECT_TRUE(FAILED(make.Create3DClipping(unknown, made.ReceiveAny())));
  EXPECT_TRUE(FAILED(make.CreateBrokenLines(none, none, VekISpecObject::ClassId(), made.ReceiveAny())));
  // One comparison covers all four calls, as whatever any of them left would raise the count.
  EXPECT_EQ(count(), before);
}

TEST(Drawing, PositionsAreParameters) {
  DrawingFixture f;
  VekIDftView_var view = f.AddView(100, 200, "F");
  // The coordinates belong to the father of the view, and the catalogue gives the keys under which
  // it holds them.
  VekISpecAttrAccess_var makeUp = VekISpecObject_var(view)->GetFather();
  VekICkeParm_var x = makeUp->GetSpecObject(VekKeySetDraftCatalog::GetKeyViewMakeUpX(makeUp));
  VekICkeParm_var y = makeUp->GetSpecObject(VekKeySetDraftCatalog::GetKeyViewMakeUpY(makeUp));
  ASSERT_TRUE(x && y);
  EXPECT_EQ(200, y->GetReal());
  EXPECT_EQ(S_OK, x->SetValue(50));
  // Writing the parameter moves the view with no further call, and Y stays at 200.
  EXPECT_EQ(VekMathPoint2D(50, 200), PositionOf(view));
}

TEST(Drawing, PositionsAreUndone) {
  DrawingFixture f;
  VekIDftView_var view = f.AddView(100, 200, "F");
  VekUndoManager::Begin("Move");
  view->SetPosition(1, 2);
  VekUndoManager::Commit();
  EXPECT_EQ(S_OK, VekUndoManager::Undo());
  EXPECT_EQ(VekMathPoint2D(100, 200), PositionOf(view));
  EXPECT_EQ(S_OK, VekUndoManager::Redo());
  EXPECT_EQ(VekMathPoint2D(1, 2), PositionOf(view));
}

TEST(Drawing, NothingStaysOfADeletedView) {
  DrawingFixture f;
  auto count = [&] { return f.document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size(); };
  const int before = count();
  const VekIView_var view = f.AddView(100, 200, "F");
  // A view brings more features than itself, so the full count is noted: deletion must return to
  // the number before it, and undo to this one.
  const int withView = count();
  VekUndoManager::Begin("Delete");
  VekDibProtectedServices::DeleteSpecAndConnection(view);
  VekUndoManager::Commit();
  EXPECT_EQ(count(), before);
  EXPECT_EQ(S_OK, VekUndoManager::Undo());
  EXPECT_EQ(count(), withView);
  EXPECT_EQ(VekMathPoint2D(100, 200), PositionOf(view));
}

TEST(Drawing, ASheetDrawnByHandPrints) {
  DrawingFixture f;
  VekI2DWFFactory_var make = f.AddView(200, 150, "By hand");
  const double a[2] = {-50, 0}, b[2] = {50, 0}, o[2] = {0, 0};
  make->CreateLine(a, b);
  make->CreateCircle(o, 30);
  // An empty answer means success; otherwise the text tells what went wrong, as for the folder
  // that does not exist.
  for (const char* ending : {"svg", "pdf", "png"})
    EXPECT_EQ("", VekPrintSheet(f.sheet, testing::TempDir() + "by_hand." + ending)) << ending;
  EXPECT_NE("", VekPrintSheet(f.sheet, "/no/such/folder/drawing.svg"));
}

TEST(Drawing, TheTitleBlockWritesScalesOut) {
  DrawingFixture f;
  const std::string path = testing::TempDir() + "scale.svg";
  // Scales below 1 are turned round, so 0.4 reads 1:2.5, and large numbers are written without an
  // exponent. The angle brackets take in the whole text of an SVG element, so that 1:1 is not
  // found inside 1:10.
  struct {
    double scale;
    const char* text;
  } cases[] = {{1, ">1:1<"}, {0.4, ">1:2.5<"}, {5e-5, ">1:20000<"}, {2e6, ">2000000:1<"}};
  for (const auto& c : cases) {
    VekSetSheetScale(f.sheet, c.scale);
    // Every pass writes the same file. Going on after a failed print would search the text of the
    // scale before.
    ASSERT_EQ("", VekPrintSheet(f.sheet, path.c_str()));
    std::stringstream svg;
    svg << std::ifstream(path).rdbuf();
    EXPECT_NE(svg.str().find(c.text), std::string::npos) << c.text;
  }
}

}  // namespace
