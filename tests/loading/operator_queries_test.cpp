// What operators a view may still get, and which lines they drew.
#include "loading/operator_queries.h"

#include <gtest/gtest.h>

#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "tests/support/front_view.h"
#include "view_spec/view_reframe.h"

struct OperatorQueriesTest : testing::Test, FrontViewFixture {
  // Each call adds another detail of the front view, around the same circle. Kind 1 gives a quick
  // detail and kind 0 an exact one, which the tests below tell apart.
  VekIDftView_var Detail(int kind) const {
    VekIDftView_var detail;
    EXPECT_EQ(views->CreateDetailViewFromCircle(400, 100, kind, {20, 10}, 15, front, detail.Receive(), "", 0,
                                                nullptr, 4),
              S_OK);
    return detail;
  }
};

TEST_F(OperatorQueriesTest, OperatorsGetInEachOthersWay) {
  using enum OperatorFit;
  const VekIDftView_var detail = Detail(0), clipped = Detail(0), raster = AddView(0, 0, "Picture"),
                        unfolded = AddView(0, 0, "Unfolded"), layout = AddView(0, 0, "Layout");
  // The two details are made alike, and this alone turns one into a clipped view.
  VekIDetail_var(VekIGenerSpec_var(clipped)->GetDetail())->SetClipping();
  VekIGenerSpec_var(raster)->SetRasterMode(3, true);
  VekFields(unfolded).SetInteger("UnfoldedView", 1);
  const VekUnicodeString owner = "ViewFrom2DLView";
  // The owner name is what marks a view as coming from a layout; nothing else sets it apart from a
  // plain one.
  VekIOwner_var(layout)->SetOwnerName(&owner);
  const struct {
    const char* name;
    VekIDftView_var view;
    // The fits stand in the order in which the loop asks for them. A clipped view, for example,
    // takes a new clipping in place of its own but refuses break lines, while a plain detail
    // refuses both.
    OperatorFit clipping, quickClipping, breaks, breakout, box;
  } cases[] = {{"plain", front, kFree, kFree, kFree, kFree, kFree},
               {"detail", detail, kNever, kNever, kNever, kFree, kFree},
               {"clipped", clipped, kInPlaceOfOther, kInPlaceOfOther, kNever, kFree, kFree},
               {"picture", raster, kNever, kFree, kFree, kNever, kNever},
               {"unfolded", unfolded, kFree, kFree, kFree, kFree, kNever},
               {"from a layout", layout, kNever, kNever, kFree, kFree, kNever}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(FindOperatorFit(c.view, VekDftExactClippedDetailBit), c.clipping);
    EXPECT_EQ(FindOperatorFit(c.view, VekDftQuickClippedDetailBit), c.quickClipping);
    EXPECT_EQ(FindOperatorFit(c.view, VekDftBreakLinesBit), c.breaks);
    EXPECT_EQ(FindOperatorFit(c.view, VekDftBreakoutBit), c.breakout);
    EXPECT_EQ(FindOperatorFit(c.view, VekDft3DBoxBit), c.box);
    // A section is refused by each of these views, the plain one too, so it needs no column.
    EXPECT_EQ(FindOperatorFit(c.view, VekDftSectionBit), kNever);
  }
  EXPECT_EQ(HasReferenceView(detail), S_OK);
  // Once clipped, a detail no longer counts as having a reference view, and fails just like the
  // front view itself.
  EXPECT_EQ(HasReferenceView(clipped), E_FAIL);
  EXPECT_EQ(HasReferenceView(front), E_FAIL);
}

TEST_F(OperatorQueriesTest, ItemsAreFoundByTheOperatorThatDrewThem) {
  const VekISpecObject_var detail = VekIGenerSpec_var(Detail(1))->GetDetail();
  const VekIDrawItem_var drawn = VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()[3];
  // The third line is marked as drawn by the quick detail. This record is what the queries go by,
  // not the shape of the line.
  ASSERT_EQ(AddProvenance(drawn, detail, nullptr), S_OK);
  GeneratedItems items, others;
  EXPECT_EQ(ListItemsOfOperators(front, VekDftQuickUnclippedDetailBit, items), S_OK);
  ASSERT_EQ(items.Size(), 1);
  EXPECT_EQ(items[1], drawn);
  // The wider bit covers quick details as well, so the marked line is missing here and one less
  // than all lines remains.
  EXPECT_EQ(ListItemsWithoutOperators(front, VekDftUnclippedDetailBit, others, nullptr), S_OK);
  EXPECT_EQ(others.Size(), CountLines(front) - 1);
  EXPECT_FALSE(others.Locate(drawn));
  // Emptied first, so that the size below speaks for this call alone.
  items.RemoveAll();
  EXPECT_EQ(ListItemsOfOperators(front, VekDftExactUnclippedDetailBit, items), S_OK);
  EXPECT_EQ(items.Size(), 0) << "it is a quick one";

  VekListValVekI2DWFGeometry_var curves;
  VekIDetail_var(detail)->GetSketch()->GetComponents("VekI2DCurve", curves);
  // A curve has no record of its own here; it is matched through the detail whose profile it
  // belongs to.
  EXPECT_TRUE(IsOneOfOperators(VekDftUnclippedDetailBit, curves[1])) << "by the curve of its profile";
  EXPECT_FALSE(IsOneOfOperators(VekDftSectionBit, curves[1]));
}

TEST_F(OperatorQueriesTest, QuickDetailsAreFoundFromTheirMother) {
  VekListValVekISpecObject_var details;
  Detail(0);
  // An exact detail is already there, so the failure shows that it is passed over and not merely
  // that the view has no details.
  EXPECT_EQ(VekDrwViewReframeToolbox::GetLinkedQuickDetailViews(VekIView_var(front), details), E_FAIL);
  const VekIDftView_var quick = Detail(1);
  EXPECT_EQ(VekDrwViewReframeToolbox::GetLinkedQuickDetailViews(VekIView_var(front), details), S_OK);
  ASSERT_EQ(details.Size(), 1);
  EXPECT_EQ(details[1], VekISpecObject_var(quick));
  const VekListValVekISpecObject_var marks = VekIView_var(front)->GetCallouts();
  // The exact detail was made first and the quick one second, so the second mark leads to the
  // quick view.
  VekIView_var marked;
  EXPECT_EQ(VekDrwViewReframeToolbox::GetResultingView(marks[2], marked.Receive()), S_OK);
  EXPECT_EQ(marked, VekIView_var(quick));
}

TEST_F(OperatorQueriesTest, WeldingLinesAreFoundWhereTheyPassBy) {
  // Along the top and the bottom of the base plate.
  VekIDrawItem_var top, bottom;
  for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
    const auto [start, end] = EndsOf(item);
    // Only the two long edges of the plate reach 139; shorter lines are passed over. The height of
    // the start then tells them apart, above 6 being the top.
    if (start.DistanceTo(end) < 139) continue;
    (start.GetY() > 6 ? top : bottom) = item;
  }
  ASSERT_TRUE(top && bottom);
  const VekMathPoint2D nearTop(60, 11);
  VekListValVekIDrawItem_var found;
  EXPECT_EQ(ListWeldingItems(top, &nearTop, found), E_FAIL) << "no line was replaced by a weld";
  // Both lines are marked as replaced, so only the point can decide between them: (60, 11) lies by
  // the top one.
  for (const VekIDrawItem_var& item : {top, bottom}) item->SetShowMode(VekDrwReplaced);
  EXPECT_EQ(ListWeldingItems(top, &nearTop, found), S_OK);
  ASSERT_EQ(found.Size(), 1);
  EXPECT_EQ(found[1], top);
}
