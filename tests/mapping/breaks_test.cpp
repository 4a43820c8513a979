// Breaks move what lies behind them, and part what runs across them.
#include <gmock/gmock.h>

#include "mapping/light_mapping_element.h"
#include "platform/drafting/operators.h"
#include "platform/features/services.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"

using testing::ElementsAre;

// Seen alone, in lines of either kind.
template <class Part>
struct ShownPart {
  explicit ShownPart(int mode) { view->GetGenerSpec()->SetGenerationMode(mode); }

  const Part part;
  const PartInProduct product{part};
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
};

static void AddBreak(const ChangedView& shown, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  const int direction = from.GetX() == to.GetX();
  VekIDftGenViewModification_var(shown.Feature())->AddBreak(from, to, direction, true, true);
}
static void Close(const ChangedView& shown) {
  VekIDftGenViewModification_var(shown.Feature())->RemoveBreakView(true);
}

// The two sides of the boss are told apart by where they lie on it.
TEST(Breaks, LeaveEachOutlineItsChanges) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const ShownPart<Bracket> drawn(mode);
    const ChangedView shown(drawn.view, drawn.product.root);
    const VekMathPoint right(84, 30, 20), rightOfBreak(59, 30, 20);
    AddBreak(shown, {20, 0}, {50, 0});
    ASSERT_TRUE(shown.At(rightOfBreak));
    ChangedView::Color(shown.At(rightOfBreak), 255, 0, 0);
    Close(shown);
    EXPECT_THAT(shown.Red(), ElementsAre(shown.At(right)));
    AddBreak(shown, {20, 0}, {50, 0});
    EXPECT_THAT(shown.Red(), ElementsAre(shown.At(rightOfBreak)));
  }
}

// They know both sides of the boss by where they were shown: left of where it stands.
TEST(Breaks, LeaveOlderDrawingsTheirChanges) {
  enum { kUpdate, kClose, kCloseByHand, kAddAnother, kChangeOnceMore, kCount };
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (int next = 0; next < kCount; ++next) {
      SCOPED_TRACE(testing::Message() << "mode " << mode << ", next " << next);
      const ShownPart<Bracket> drawn(mode);
      const ChangedView shown(drawn.view, drawn.product.root);
      AddBreak(shown, {20, 0}, {50, 0});
      ChangedView::Color(shown.At({59, 30, 20}), 255, 0, 0);
      const VekFields older(shown.Elements()[1]);
      older.SetInteger("DeletedByUser", 0);
      older.SetInteger("OutlineSide", 10360);
      older.SetDoubles("PieceOfLine", {-0.3577, -0.1073, -0.3577, 0, -0.3577, 0.1073,  //
                                       -1.0180, -0.1073, -1.0180, 0, -1.0180, 0.1073});
      VekGenItemMappingElt2_var(shown.Elements()[1])->AfterUndoRedo();
      VekMathPoint right(59, 30, 20);
      if (next == kClose || next == kCloseByHand) right = {84, 30, 20};
      if (next == kClose) Close(shown);
      if (next == kCloseByHand)
        VekDibProtectedServices::DeleteSpecAndConnection(VekIGenerSpec_var(drawn.view)->GetBreakView());
      if (next == kAddAnother) {
        AddBreak(shown, {5, 0}, {15, 0});
        right = {54, 30, 20};
      }
      if (next == kChangeOnceMore) {
        ChangedView::Color(shown.At(right), 255, 0, 1);
        EXPECT_EQ(shown.Elements().Size(), 1);
      }
      for (int i = 0; i < 2; ++i) {
        VekISpecObject_var(shown.Feature())->SetUpToDate(false);
        shown.Update();
        ASSERT_TRUE(shown.At(right));
        EXPECT_THAT(shown.Red(), ElementsAre(shown.At(right)));
      }
    }
}

TEST(Breaks, LeaveWhatTheyPartedItsChanges) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const ShownPart<Bolt> drawn(mode);
    const ChangedView shown(drawn.view, drawn.product.root);
    const VekMathPoint onShaft(3, 0, -15);
    const VekIDrawItem_var whole = shown.At(onShaft);
    ASSERT_TRUE(whole);
    AddBreak(shown, {0, -13}, {0, -7});
    int pieces = 0;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      double start[2], end[2];
      if (FAILED(IDMCurve2D_var(item)->GetEndPoints(start, end))) continue;
      if (std::abs(start[0] - 3) > 0.01 || std::abs(end[0] - 3) > 0.01) continue;
      ChangedView::Color(item, 255, 0, 0);
      ++pieces;
    }
    EXPECT_EQ(pieces, 2);
    Close(shown);
    EXPECT_THAT(shown.Red(), ElementsAre(shown.At(onShaft)));
  }
}

// A short one ends where a long one is parted.
TEST(Breaks, LeaveLinesOfOneFilletTheirOwnChanges) {
  const ShownPart<Bracket> drawn(VekDrwExactMode);
  VekIGenerSpec_var(drawn.view)->SetFilletRepresentation(VekFilletProjectedOriginalEdges);
  const ChangedView shown(drawn.view, drawn.product.root);
  const auto colorFillets = [&](int red, int blue) {
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (item->IsFromFillet()) ChangedView::Color(item, red, 0, blue);
  };
  colorFillets(255, 0);
  AddBreak(shown, {65, 0}, {75, 0});
  EXPECT_GT(shown.Red().Size(), 0);
  colorFillets(0, 255);
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), 0);
}

// Of some outlines only a short end is left, seen aslant.
TEST(Breaks, LeaveAllChangesInSlantingViews) {
  const Assembly assembly;
  const DrawingFixture drawing;
  const VekIView_var view =
      drawing.AddView(100, 100, "View", {{}, VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2)});
  const ChangedView shown(view, assembly.root, true);
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) ChangedView::Color(item, 255, 0, 0);
  AddBreak(shown, {0, 4}, {0, 11});
  EXPECT_EQ(shown.Red().Size(), shown.Feature()->GetDrawItemList().Size());
}
