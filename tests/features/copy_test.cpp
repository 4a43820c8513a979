#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/visualisation/events.h"
#include "tests/support/features.h"

namespace {
// Details stay out of every copy, as generated items do when a view is copied without them.
class TestStaysBehind : public ObjectCCP_SPEC {
  VEK_COMPONENT(TestStaysBehind, ObjectCCP_SPEC)
 public:
  int Create(VekBaseUnknown_Associations& copies, VekFormat*) override {
    copies.SetAssociation(GetImpl(), nullptr);
    return 1;
  }
};
VEK_EXTENSION(TestStaysBehind, VekDataExtension, "Detail")

// Callouts tell where they were when they were updated.
class TestKnowsItsPlace : public ObjectCCP_SPEC {
  VEK_COMPONENT(TestKnowsItsPlace, ObjectCCP_SPEC)
 public:
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override {
    leaf = landing ? VekPathElement_var((*landing)[1])->InitToLeafElement() : nullptr;
    father = VekISpecObject_var(GetImpl())->GetFather();
    return ObjectCCP_SPEC::Update(copies, format, landing);
  }
  inline static VekISpecObject_var leaf, father;
};
VEK_EXTENSION(TestKnowsItsPlace, VekDataExtension, "DrwCallout")

class TestIsFixed : public VekICCPable {
  VEK_COMPONENT(TestIsFixed)
 public:
  HRESULT CanBeDeleted(VekBaseUnknown*, int& allowed, VekUnicodeString& message) override {
    allowed = 0;
    message = "It cannot be cut.";
    return S_OK;
  }
  HRESULT CanBeCopied(VekBaseUnknown*, int& allowed, VekUnicodeString& message) override {
    allowed = 0;
    message = "It cannot be copied.";
    return S_OK;
  }
};
VEK_EXTENSION(TestIsFixed, VekCodeExtension, "Section")
VEK_ANSWERS(TestIsFixed, VekICCPable)
}  // namespace

class Copy : public testing::Test {
 protected:
  // A view with a section, a detail and an edge; the edge points at the section, the section at a callout
  // elsewhere.
  Copy() {
    view = drawing.Make("View");
    view->GetAttribute("DocStamp")->SetInteger(5);
    callout = drawing.Make("DrwCallout");
    section = drawing.Make("Section");
    section->GetAttribute("CalloutViewDef")->SetSpecObject(callout);
    edge = drawing.MakeEarly("VekEarlyGenItem");
    edge->SetInteger(17, 5);
    edge->SetObject(section, 1);
    VekISpecAttribute_var operators = view->GetAttribute("Operator");
    operators->SetSpecObject(drawing.Make("Detail"));
    operators->SetSpecObject(section);
    view->GetAttribute("PictureList")->SetSpecObject(edge);
  }
  // The copy's section, once its edge was found to point at it.
  VekISpecObject_var SectionOf(const VekISpecObject_var& copy, int position) {
    VekISpecObject_var found = copy->GetAttribute("Operator")->GetSpecObject(position);
    VekIEarlySpec_var copiedEdge = copy->GetAttribute("PictureList")->GetSpecObject();
    EXPECT_EQ(copiedEdge->GetInteger(5), 17);
    EXPECT_EQ(copiedEdge->GetObject(1), found);
    return found;
  }

  FeatureDocument drawing, other;
  VekISpecObject_var view, callout, section;
  VekIEarlySpec_var edge;
};

TEST_F(Copy, LeadsLinksAmongCopiesToTheCopies) {
  VekBaseUnknown_Associations copies;
  VekISpecObject_var copy = InstanciateForCopy(view, "Mine", nullptr, "VekISpecObject", &copies);
  ASSERT_TRUE(copy);
  EXPECT_FALSE(copy->GetFather());
  EXPECT_EQ(copy->GetName(), "Mine");
  EXPECT_EQ(copy->GetAttribute("DocStamp")->GetInteger(), 5);
  VekISpecObject_var copied = SectionOf(copy, 2);
  EXPECT_NE(copied, section);
  EXPECT_EQ(copies.GetAssociated(section), copied.Get()->GetImpl());
  EXPECT_EQ(copied->GetAttribute("CalloutViewDef")->GetSpecObject(), callout);
  EXPECT_FALSE(InstanciateForCopy(view, "", nullptr, "VekIEarlySpec"));

  // A plain link cannot leave its document.
  VekISpecObject_var away = InstanciateForCopy(view, "", other.container, "");
  EXPECT_FALSE(SectionOf(away, 2)->GetAttribute("CalloutViewDef")->HasValue());
  EXPECT_NE(InstanciateForCopy(view, "Mine", nullptr, "")->GetName(), "Mine");
}

TEST_F(Copy, GoesThroughTheClipboardToItsTarget) {
  VekICutAndPastable_var source = drawing.container, target = other.container;
  VekListValVekBaseUnknown_var extracted, pasted;
  EXPECT_EQ(source->Extract(extracted, {VekBaseUnknown_var(view)}, VekFormat::Find("VekDrwCont")), 1);
  ASSERT_EQ(extracted.Size(), 1);
  EXPECT_TRUE(VekSpecIsClipSource(VekISpecObject_var(extracted[1])->GetFeatContainer()));
  EXPECT_FALSE(VekSpecIsClipSource(drawing.container));
  VekDibProtectedServices::DeleteSpecAndConnection(view);  // the clipboard has its own

  VekISpecObject_var makeUp = other.Make("ViewMakeUp");
  VekListValVekBaseUnknown_var paths = {VekBaseUnknown_var(new VekPathElement(makeUp))}, noPath = {makeUp};
  EXPECT_EQ(source->Paste(extracted, &paths, VekFormat::Find("VekDrwCont"), pasted), 0) << "not its target";
  EXPECT_EQ(target->Paste(extracted, &noPath, VekFormat::Find("VekDrwCont"), pasted), 0);
  EXPECT_EQ(target->Paste(extracted, &paths, VekFormat::Find("VekDrwCont"), pasted), 1);
  ASSERT_EQ(pasted.Size(), 1);
  VekISpecObject_var copy = VekPathElement_var(pasted[1])->InitToLeafElement();
  EXPECT_EQ(copy->GetFather(), makeUp);
  EXPECT_EQ(copy->GetFeatContainer(), other.container);
  EXPECT_EQ(copy->GetAttribute("Operator")->GetListSize(), 1);  // the detail stayed behind
  EXPECT_TRUE(SectionOf(copy, 1));
}

// Whoever adapts to the new place has to find it.
TEST_F(Copy, IsInItsPlaceWhenItIsUpdated) {
  VekISpecObject_var mark = drawing.Make("DrwCallout");
  view->AddListAttribute("Marks", VekComponentAttribute)->SetSpecObject(mark);
  VekICutAndPastable_var clipboard = drawing.container;
  const VekISpecObject_var makeUp = drawing.Make("ViewMakeUp");
  VekListValVekBaseUnknown_var paths = {VekBaseUnknown_var(new VekPathElement(makeUp))};
  for (const VekISpecObject_var& copied : {view, callout}) {
    VekListValVekBaseUnknown_var extracted, pasted;
    clipboard->Extract(extracted, {VekBaseUnknown_var(copied)}, nullptr);
    EXPECT_FALSE(TestKnowsItsPlace::leaf);
    ASSERT_EQ(clipboard->Paste(extracted, &paths, nullptr, pasted), 1);
    const VekISpecObject_var copy = VekPathElement_var(pasted[1])->InitToLeafElement();
    EXPECT_EQ(TestKnowsItsPlace::leaf, copy) << "what came with another one lands where that does";
    EXPECT_EQ(TestKnowsItsPlace::father, copied == view ? copy : makeUp);
  }
  TestKnowsItsPlace::leaf = TestKnowsItsPlace::father = nullptr;
}

TEST_F(Copy, LeavesOutWhatMustNotBeCopiedOrCutAlone) {
  VekICutAndPastable_var clipboard = drawing.container;
  VekListValVekBaseUnknown_var extracted,
      objects = {VekBaseUnknown_var(section), VekBaseUnknown_var(callout)};
  VekTakeErrorLog();
  EXPECT_EQ(clipboard->Extract(extracted, objects, nullptr), 1);
  ASSERT_EQ(extracted.Size(), 1);
  EXPECT_EQ(VekISpecObject_var(extracted[1])->GetType(), "DrwCallout");
  EXPECT_EQ(clipboard->Remove(objects, nullptr), 0);
  EXPECT_FALSE(section->IsNull());
  EXPECT_TRUE(callout->IsNull());
  EXPECT_THAT(VekTakeErrorLog(), testing::ElementsAre(testing::HasSubstr("cannot be copied"),
                                                      testing::HasSubstr("cannot be cut")));
}

// Both hold the same attributes until one of them changes.
TEST_F(Copy, AndSourceChangeApart) {
  const auto write = [](const VekISpecObject_var& change, const char* note, int specification) {
    change->AddAttribute("Note", VekStringAttribute)->SetString(note);
    change->GetAttribute("Spec2D")->SetInteger(specification, 2);
  };
  const auto read = [](const VekISpecObject_var& change) {
    const VekISpecAttribute_var note = change->GetAttribute("Note");
    return (note ? note->GetString().ToStdString() : "gone") + " " +
           std::to_string(change->GetAttribute("Spec2D")->GetInteger(2));
  };
  const VekISpecObject_var source = drawing.Make("GenItemMappingElt");
  write(source, "first", 1);
  const VekISpecObject_var copy = InstanciateForCopy(source, "", nullptr, ""),
                           second = InstanciateForCopy(copy, "", nullptr, "");
  VekUndoManager::Begin("Change");
  write(copy, "second", 2);
  EXPECT_EQ(read(copy), "second 2");
  EXPECT_EQ(read(source), "first 1");
  source->RemoveAttribute("Note");
  source->GetAttribute("ThreadStabilizer")->SetSpecObject(callout);
  VekUndoManager::Commit();
  EXPECT_EQ(read(source), "gone 1");
  EXPECT_EQ(read(second), "first 1");
  EXPECT_FALSE(second->GetAttribute("ThreadStabilizer")->HasValue());

  VekUndoManager::Undo();
  EXPECT_EQ(read(source) + ", " + read(copy) + ", " + read(second), "first 1, first 1, first 1");
  VekUndoManager::Redo();
  EXPECT_EQ(read(source) + ", " + read(copy) + ", " + read(second), "gone 1, second 2, first 1");
  VekDibProtectedServices::DeleteSpecAndConnection(callout);
  EXPECT_FALSE(source->GetAttribute("ThreadStabilizer")->HasValue());
}

TEST_F(Copy, CostsNoUndo) {
  VekUndoManager::Begin("Change");
  view->GetAttribute("DocStamp")->SetInteger(7);
  VekUndoManager::Commit();
  VekListValVekBaseUnknown_var extracted;
  VekICutAndPastable_var(drawing.container)->Extract(extracted, {VekBaseUnknown_var(view)}, nullptr);
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(view->GetAttribute("DocStamp")->GetInteger(), 5);
}
