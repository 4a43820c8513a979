// What the application around views may do with them.
#include <gtest/gtest.h>

#include "platform/dialogs/application.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/updates.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/object_services.h"
#include "platform/runtime/paths.h"
#include "tests/support/front_view.h"

// The information of an application that knows a dimension, itself: only that of "Knows" does.
class KnownDimension : public VekIDftGenPersistentDimensionInfo {
  VEK_COMPONENT(KnownDimension)
 public:
  HRESULT CanGiveDimension(VekBaseUnknown*, void*) override { return S_OK; }
  HRESULT GetDimension(VekBaseUnknown*, void*, VekBaseUnknown** dimension) override {
    VekUnicodeString owner;
    VekIDftGenPersistentApplicativeInfo_var(GetImpl(0))->GetOwner(owner);
    return owner == "Knows" ? VekBaseUnknown_var(GetImpl(0)).GiveTo(dimension) : S_OK;
  }
};
VEK_EXTENSION(KnownDimension, VekCodeExtension, "DftGenPersistentAppliInfoBasic")
VEK_ANSWERS(KnownDimension, VekIDftGenPersistentDimensionInfo)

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
  const VekIDrawItem_var item = VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()[1];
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
  VekIDrwUpdateObservable_var observable = VekGetGenerated<VekIDrwUpdateObservable>(front);
  ASSERT_TRUE(observable);
  EXPECT_TRUE(observable->IsDrwUpToDate());
  VekISpecObject_var(observable)->SetUpToDate(false);
  EXPECT_FALSE(observable->IsDrwUpToDate());
  EXPECT_EQ(VekGetGenerated<VekIDbiApplicativeRemove>(front)->OnRemove(0), S_OK);
  EXPECT_EQ(CountLines(front), 0);
}

TEST_F(ViewExtensionsTest, ApplicationsGiveDimensionsOfTheirElements) {
  const VekIDrawItem_var item = VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()[1];
  const auto services = VekGetGenerated<VekIDftGenApplicativeDimServices>(front);
  const VekIDftGenPersistentApplicativeInfoAccess_var infos = item;
  int argument = 0;
  VekBaseUnknown_var dimension;
  VekIDftGenPersistentBasicInfo_var silent, knowing;
  EXPECT_EQ(services->GetApplicativeDimension(item, &argument, dimension.Receive()), E_FAIL);
  infos->CreatePersistentApplicativeInfo("Is silent", silent.Receive());
  EXPECT_EQ(services->GetApplicativeDimension(item, &argument, dimension.Receive()), E_FAIL);
  infos->CreatePersistentApplicativeInfo("Knows", knowing.Receive());
  EXPECT_EQ(services->GetApplicativeDimension(item, &argument, dimension.Receive()), S_OK);
  EXPECT_EQ(dimension, knowing);
  VekBaseUnknown* taken = front;
  EXPECT_EQ(services->GetApplicativeDimension(item, &argument, &taken), E_INVALIDARG);
}

TEST_F(ViewExtensionsTest, DetailsKeepTheir3DObject) {
  VekISpecObject_var detail;
  VekOsmSUHandler("DrwDetail").Instanciate(detail, document->GetSpecContainer());
  const VekIDftGen3DRepresentation_var representation = detail;
  ASSERT_TRUE(representation);
  VekIDftLinkableObject_var link, kept;
  VekDfsLinksToolbox::BuildDftLink(assembly.bracket, link.Receive());
  EXPECT_TRUE(FAILED(representation->Get3DRepresentation(kept.Receive())));
  EXPECT_EQ(representation->Set3DRepresentation(nullptr), E_INVALIDARG);
  EXPECT_EQ(representation->Set3DRepresentation(link), S_OK);
  ASSERT_EQ(representation->Get3DRepresentation(kept.Receive()), S_OK);
  EXPECT_EQ(kept->GetLinkedObject(0), assembly.bracket);
}

TEST_F(ViewExtensionsTest, LinksThatWereCutAreLookedUpAnew) {
  const VekISpecObject_var feature =
      VekFields(VekFields(front).GetFeature("HlrViewattr")).GetFeature("ViewLinks");
  const VekIBreakExternal_var cut = feature;
  ASSERT_TRUE(cut);
  auto hasLinks = [&] {
    VekIDftGenViewLinks::Links links;
    return SUCCEEDED(VekIDftGenViewLinks_var(feature)->GetPositiveLinks(links));
  };
  ASSERT_TRUE(hasLinks());
  VekFields(feature).Unset("PositiveLinks");
  EXPECT_TRUE(hasLinks()) << "where they lead is remembered";
  EXPECT_EQ(cut->OnBreakExternal(), S_OK);
  EXPECT_FALSE(hasLinks());
  EXPECT_EQ(cut->OnBreakExternal(), S_OK) << "nothing is left to forget";
}
