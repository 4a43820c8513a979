// What the application around views may do with them.
#include <gtest/gtest.h>

#include "platform/dialogs/application.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/updates.h"
#include "platform/features/fields.h"
#include "platform/runtime/object_services.h"
#include "platform/runtime/paths.h"
#include "tests/support/front_view.h"

struct ViewExtensionsTest : testing::Test, FrontViewFixture {};

TEST_F(ViewExtensionsTest, OnlyClippingsAreCutAndCopiedAlone) {
  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 0, 0, {20, 10}, 9, front, detail.Receive(), "", 0, nullptr, 4);
  VekIDetail_var viewOperator = VekIGenerSpec_var(detail)->GetDetail();
  VekICCPable_var rules = viewOperator;
  ASSERT_TRUE(rules);
  for (const bool isClipping : {false, true}) {
    if (isClipping) viewOperator->SetClipping();
    int deletable = -1, copyable = -1;
    VekUnicodeString message;
    EXPECT_EQ(rules->CanBeDeleted(nullptr, deletable, message), S_OK);
    EXPECT_FALSE(message.IsEmpty());
    EXPECT_EQ(rules->CanBeCopied(nullptr, copyable, message), S_OK);
    EXPECT_EQ(deletable, isClipping);
    EXPECT_EQ(copyable, isClipping);
  }
}

TEST_F(ViewExtensionsTest, ItemsOfABreakoutOfferToCloseIt) {
  const VekIDrawItem_var item = Get<VekIHlrView>(front)->GetDrawItemList()[1];
  VekISpecObject_var breakout;
  factory->CreateBreakout(nullptr, VekISpecObject::ClassId(), breakout.ReceiveAny());
  VekIContextualSubMenu_var menu = item;
  ASSERT_TRUE(menu);
  EXPECT_FALSE(menu->GetContextualSubMenu()) << "nothing is selected";
  const VekFrmEditor_var editor = new VekFrmEditor;
  const VekPathElement_var path = new VekPathElement(item);
  const VekSO_var selected = new VekSO(path);
  editor->GetCSO()->AddSO(selected);
  EXPECT_FALSE(menu->GetContextualSubMenu()) << "no breakout drew it";
  item->SetSectionData(breakout);
  VekCmdStarter* entry = menu->GetContextualSubMenu();
  ASSERT_TRUE(entry);
  EXPECT_TRUE(entry->GetHeader()->IsAvailable());
  VekFields(front).SetBoolean("Locked", true);
  EXPECT_FALSE(menu->GetContextualSubMenu()->GetHeader()->IsAvailable());
}

TEST_F(ViewExtensionsTest, DrawingsAskViewsWhetherTheyAreUpToDate) {
  VekIDrwUpdateObservable_var observable = Get<VekIDrwUpdateObservable>(front);
  ASSERT_TRUE(observable);
  EXPECT_TRUE(observable->IsDrwUpToDate());
  VekISpecObject_var(observable)->SetUpToDate(false);
  EXPECT_FALSE(observable->IsDrwUpToDate());
  EXPECT_EQ(Get<VekIDbiApplicativeRemove>(front)->OnRemove(0), S_OK);
  EXPECT_EQ(CountLines(front), 0);
}
