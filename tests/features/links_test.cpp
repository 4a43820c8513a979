#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/features/linked_objects.h"
#include "tests/support/features.h"

using testing::ElementsAre;

namespace {
class TestLinkListener : public VekOsmLinkListener {
  VEK_COMPONENT(TestLinkListener, VekOsmLinkListener)
 public:
  void BeforeOnLinkSolved(VekOsmLinkEvent& event) override { Note("before solved", event); }
  void OnLinkSolved(VekOsmLinkEvent& event) override { Note("solved", event); }
  void OnLinkRerouted(VekOsmLinkEvent& event) override { Note("rerouted", event); }
  void OnLinkUnsolved(VekOsmLinkEvent& event) override { Note("unsolved", event); }
  void OnLinkModified(VekOsmLinkEvent& event) override { Note("modified", event); }

  std::vector<std::string> heard;

 private:
  // With what the link is at that moment.
  void Note(const char* what, VekOsmLinkEvent& event) {
    bool hasValue = event.GetFeature()->GetAttribute("RefElt")->HasValue();
    heard.push_back(std::string(what) + (hasValue ? " set" : ""));
  }
};
VEK_EXTENSION(TestLinkListener, VekStandalone, VekNull)
}  // namespace

TEST(LinkListeners, HearOfTheirAttributeOnly) {
  FeatureDocument drawing;
  VekHandle<TestLinkListener> listener = new TestLinkListener;
  EXPECT_EQ(VekOsmSession::RegisterExternalLinkListener(listener, "", "DrwGenViewLinks", "RefElt"), S_OK);
  EXPECT_EQ(VekOsmSession::RegisterExternalLinkListener(listener, "", "DrwGenViewLinks", "RefElt"), E_FAIL);

  VekISpecObject_var links = drawing.Make("DrwGenViewLinks"), one = drawing.Make("Section"),
                     other = drawing.Make("Section");
  VekISpecAttribute_var reference = links->GetAttribute("RefElt");
  auto heard = [&] { return std::exchange(listener->heard, {}); };
  links->GetAttribute("PositiveLinks")->SetExternalObject(one);
  EXPECT_THAT(heard(), ElementsAre());
  reference->SetExternalObject(one);
  EXPECT_THAT(heard(), ElementsAre("before solved", "solved set", "modified set"));
  reference->SetExternalObject(one);
  EXPECT_THAT(heard(), ElementsAre());
  reference->SetExternalObject(other);
  EXPECT_THAT(heard(), ElementsAre("rerouted set", "modified set"));
  reference->SetExternalObject(nullptr);
  EXPECT_THAT(heard(), ElementsAre("unsolved", "modified"));

  EXPECT_EQ(VekOsmSession::UnregisterExternalLinkListener(listener, "", "DrwGenViewLinks", "RefElt"), S_OK);
  EXPECT_EQ(VekOsmSession::UnregisterExternalLinkListener(listener, "", "DrwGenViewLinks", "RefElt"), E_FAIL);
  reference->SetExternalObject(one);
  EXPECT_THAT(heard(), ElementsAre());
}

// Generated objects keep their links in numbered fields.
TEST(Links, LeadElsewhereWithTheirTarget) {
  const FeatureDocument drawing;
  const VekISpecObject_var before = drawing.Make("Section"), now = drawing.Make("Section"),
                           links = drawing.Make("DrwGenViewLinks");
  const VekISpecAttribute_var reference = links->GetAttribute("RefElt");
  const VekIEarlySpec_var early = drawing.MakeEarly("VekEarlyGenItem");
  reference->SetExternalObject(before);
  early->SetExternalLink(before, 1);
  for (VekBaseUnknown* holder : {VekBaseUnknown_var(links).Get(), VekBaseUnknown_var(early).Get()})
    VekReplaceLinkedObjects(holder, drawing.container->GetMetaObject()->GetName(),
                            [&](const VekBaseUnknown_var& target) {
                              return VekBaseUnknown_var(target == before ? now : nullptr);
                            });
  VekBaseUnknown_var target;
  reference->GetExternalObject(0, 0, target);
  EXPECT_TRUE(target == now);
  EXPECT_TRUE(early->GetExternalLink(1) == now);
}

TEST(Features, KeepPropertiesAndTheirOwnerWithUndo) {
  FeatureDocument drawing;
  VekISpecObject_var view = drawing.Make("View");
  VekIProperty_var properties = view;
  CORBAAny value;
  EXPECT_EQ(properties->GetProperty("TPSUpdateType", value), E_FAIL);
  EXPECT_EQ(properties->SetProperty("TPSUpdateType", CORBAAny(std::int16_t{1})), S_OK);
  EXPECT_EQ(properties->SetProperty("Note", CORBAAny(2.5)), S_OK);
  EXPECT_EQ(properties->SetProperty("Note", CORBAAny("text")), S_OK);  // of another kind
  std::int16_t flag = 0;
  EXPECT_EQ(properties->GetProperty("TPSUpdateType", value), S_OK);
  EXPECT_EQ(value.GetShort(flag), S_OK);
  EXPECT_EQ(flag, 1);
  VekUnicodeString note;
  EXPECT_EQ(properties->GetProperty("Note", value), S_OK);
  EXPECT_EQ(value.GetString(note), S_OK);
  EXPECT_EQ(note, "text");
  VekListValVekUnicodeString names;
  properties->ListProperties(names);
  EXPECT_THAT(names, ElementsAre("TPSUpdateType", "Note"));

  VekIOwner_var owner = view;
  VekUndoManager::Begin("Owner");
  EXPECT_EQ(owner->SetOwnerName(u"GenDrw"), S_OK);
  VekUndoManager::Commit();
  VekUnicodeString name;
  EXPECT_EQ(owner->GetOwnerName(&name), S_OK);
  EXPECT_EQ(name, "GenDrw");
  VekUndoManager::Undo();
  owner->GetOwnerName(&name);
  EXPECT_EQ(name, "");
}

TEST(Features, HaveNamesOfTheirOwn) {
  FeatureDocument drawing;
  VekISpecObject_var first = drawing.Make("Section", "Cut1"), second = drawing.Make("Section", "Cut1"),
                     third = drawing.Make("Section"),
                     fourth = drawing.Make("Section", third->GetName().ConvertToChar());
  EXPECT_EQ(first->GetName(), "Cut1");
  EXPECT_NE(second->GetName(), "Cut1");
  EXPECT_NE(fourth->GetName(), third->GetName());
  EXPECT_EQ(third->GetDisplayName(), "Section.3");
  EXPECT_EQ(third->GetReference()->GetType(), "Section");
  EXPECT_FALSE(third->GetReference()->GetReference());
  EXPECT_EQ(third->GetReference()->GetAttribute("Type")->SetInteger(1), E_FAIL);  // nobody changes a start-up

  VekISpecObject_var startUp;
  EXPECT_EQ(VekOsmSUHandler("GenItemMappingElt#6@DraftCatalog.feat").RetrieveSU(startUp), S_OK);
  EXPECT_EQ(VekOsmSUHandler("GenItemMappingElt", "", "Other.feat").RetrieveSU(startUp), E_FAIL);
  EXPECT_EQ(VekOsmSUHandler("NoSuchType").RetrieveSU(startUp), E_FAIL);
}
