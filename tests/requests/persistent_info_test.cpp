// What applications keep with the objects of a drawing.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/features/services.h"
#include "platform/features/undo.h"
#include "startup/view_errors.h"
#include "tests/support/generated.h"

namespace {

using Infos = VekIDftGenPersistentApplicativeInfoAccess::Infos;

// Gives the owner names in the order of the object's list, so tests can compare whole lists at
// once. The vector is also empty when the object doesn't offer the access interface or when the
// call fails.
std::vector<std::string> Owners(VekBaseUnknown* object) {
  Infos* list = nullptr;
  VekIDftGenPersistentApplicativeInfoAccess_var access = object;
  std::vector<std::string> owners;
  if (!access || FAILED(access->GetAllPersistentApplicativeInfos(&list))) return owners;
  for (const VekIDftGenPersistentApplicativeInfo_var& info : *list) {
    VekUnicodeString owner;
    info->GetOwner(owner);
    owners.push_back(owner.ToStdString());
  }
  // The caller owns the list; the infos in it are held by handles and are released with it.
  delete list;
  return owners;
}
using Names = std::vector<std::string>;

// The members are initialised in the order of their declaration and each builds on the one before:
// the view, its generative side, then the access to its infos. DrawingFixture is a base class so
// that the drawing exists before AddView runs.
struct PersistentInfoTest : testing::Test, DrawingFixture {
  VekIView_var front = AddView(100, 100, "Front");
  VekIHlrView_var view = GenerationOf(front);
  VekIDftGenPersistentApplicativeInfoAccess_var access = view;

  // Creates an info under the given owner and attaches it to the object in one step. Callers may
  // drop the returned handle, as the object keeps the info; when creation fails, the handle stays
  // empty.
  VekIDftGenPersistentBasicInfo_var Create(const char* owner, VekBaseUnknown* object) {
    VekIDftGenPersistentBasicInfo_var info;
    VekIDftGenPersistentApplicativeInfoAccess_var(object)->CreatePersistentApplicativeInfo(owner,
                                                                                           info.Receive());
    return info;
  }
  // Counts what the view's container holds for the view and its items together. An info shared by
  // two items counts once, so this tells whether an info still exists, while Owners tells who
  // refers to it.
  int CountHeld() {
    return VekFields(VekFields(view).GetFeature("ApplicativeInfoContainer"))
        .GetFeatures("ListOfGenericInfos")
        .Size();
  }
};

}  // namespace

TEST_F(PersistentInfoTest, NamedValues) {
  VekIDftGenPersistentBasicInfo_var info = Create("Costs", view);
  ASSERT_TRUE(info);
  // A value other than zero, to show that a failing GetInteger leaves its output as it was.
  int integer = 7;
  double real = 0;
  bool flag = false;
  VekUnicodeString text;
  EXPECT_EQ(info->GetInteger("A", integer), E_FAIL);
  EXPECT_EQ(integer, 7);
  // Removing a name that was never set is no error, merely S_FALSE, whereas an empty name is
  // refused as an argument.
  EXPECT_EQ(info->RemoveInteger("A"), S_FALSE);
  EXPECT_EQ(info->SetInteger("", 1), E_INVALIDARG);
  // Stores the character itself as the number, so each name has a value of its own to be
  // recognised by.
  for (const char* name : {"A", "B", "C"}) info->SetInteger(name, name[0]);
  info->SetInteger("A", 2);
  // One name may be used once for each type: the integer 2, the text, 0.5 and true all live side
  // by side under "A".
  info->SetString("A", "text");
  info->SetDouble("A", 0.5);
  info->SetBoolean("A", true);
  // Takes out the middle one of three. "C" must still give its own value afterwards, which it
  // would not if names and values got out of step.
  EXPECT_EQ(info->RemoveInteger("B"), S_OK);
  EXPECT_EQ(info->GetInteger("C", integer), S_OK);
  EXPECT_EQ(integer, 'C');
  EXPECT_EQ(info->GetInteger("A", integer), S_OK);
  EXPECT_EQ(integer, 2);
  EXPECT_EQ(info->GetString("A", text), S_OK);
  EXPECT_EQ(text, "text");
  EXPECT_EQ(info->GetDouble("A", real), S_OK);
  EXPECT_EQ(real, 0.5);
  EXPECT_EQ(info->GetBoolean("A", flag), S_OK);
  EXPECT_TRUE(flag);
  EXPECT_EQ(info->RemoveAll(), S_OK);
  EXPECT_EQ(info->GetString("A", text), E_FAIL);
}

TEST_F(PersistentInfoTest, OfSeveralOwnersAndObjects) {
  Assembly assembly;
  VekListValVekIDrawItem_var edges =
      Generate(view, Show(assembly.bracketPart, assembly.root, assembly.bracket));
  VekIDrawItem_var first = edges[1], second = edges[2];
  VekIDftGenPersistentApplicativeInfoAccess_var ofFirst = first, ofSecond = second;
  ASSERT_TRUE(ofFirst);
  // The argument tells what becomes of an info that loses its last object: 1 deletes it, 0 leaves
  // it in the container, as the counts further down show. With nothing to remove the answer is
  // S_FALSE.
  EXPECT_EQ(ofFirst->RemoveAllPersistentApplicativeInfos(1), S_FALSE);
  // Later counts are compared with this one, so the test doesn't depend on what generation itself
  // puts into the container.
  int before = CountHeld();

  VekIDftGenPersistentApplicativeInfo_var costs = Create("Costs", first);
  Create("Paint", first);
  EXPECT_EQ(ofSecond->AddPersistentApplicativeInfo(costs), S_OK);
  // Adding the same info again changes nothing and is told apart from the first time by S_FALSE.
  EXPECT_EQ(ofSecond->AddPersistentApplicativeInfo(costs), S_FALSE);
  EXPECT_EQ(Owners(first), (Names{"Costs", "Paint"}));
  EXPECT_EQ(Owners(second), Names{"Costs"});
  EXPECT_EQ(Owners(view), Names{});
  VekListValVekBaseUnknown_var* related = nullptr;
  EXPECT_EQ(costs->GetRelatedObjects(&related), S_OK);
  EXPECT_EQ(related->Size(), 2);
  delete related;

  EXPECT_EQ(ofFirst->RemovePersistentApplicativeInfosOfOwner("Costs", 1), S_OK);
  EXPECT_EQ(Owners(first), Names{"Paint"});
  EXPECT_EQ(Owners(second), Names{"Costs"});
  // "Costs" left the first edge but still belongs to the second, so despite the 1 it is kept:
  // "Costs" and "Paint" make two.
  EXPECT_EQ(CountHeld(), before + 2);
  EXPECT_EQ(ofSecond->RemoveAllPersistentApplicativeInfos(1), S_OK);
  EXPECT_EQ(CountHeld(), before + 1) << "gone with its last object";

  // With 0 "Paint" stays behind without any object, so the count doesn't drop until the manager
  // removes the orphans.
  EXPECT_EQ(ofFirst->RemoveAllPersistentApplicativeInfos(0), S_OK);
  EXPECT_EQ(CountHeld(), before + 1);
  VekIDftGenApplicativeInfoMgr_var manager;
  ASSERT_EQ(view->GetApplicativeInfoMgr(manager.Receive()), S_OK);
  EXPECT_EQ(manager->RemoveOrphanGenericInfos(), S_OK);
  EXPECT_EQ(CountHeld(), before);
}

// Builds by hand the older form of an info, a feature in the "ProductPtr" list of its item. Such
// an info can be read, listed and removed, but neither changed nor attached through the present
// interfaces.
TEST_F(PersistentInfoTest, OfOlderDrawings) {
  Assembly assembly;
  VekISpecObject_var edge = Generate(view, Show(assembly.bracketPart, assembly.root, assembly.bracket))[1];
  VekIDftGenPersistentApplicativeInfoAccess_var ofEdge = edge;
  VekISpecObject_var old;
  VekOsmSUHandler("DftGenGeomBasicInfo").Instanciate(old, edge->GetFeatContainer());
  VekFields(old).SetString("Owner", "Old");
  // Names and values are kept in two attributes that belong together entry by entry: "A" in one
  // goes with 5 in the other.
  old->GetAttribute("IntAttrNames")->SetString("A");
  old->GetAttribute("IntAttrValues")->SetInteger(5);
  edge->AddListAttribute("ProductPtr", VekFeatureAttribute)->SetSpecObject(old);
  Create("New", edge);

  // Both forms appear in one list, the older one first.
  EXPECT_EQ(Owners(edge), (Names{"Old", "New"}));
  VekIDftGenPersistentBasicInfo_var values = old;
  int value = 0;
  EXPECT_EQ(values->GetInteger("A", value), S_OK);
  EXPECT_EQ(value, 5);
  EXPECT_EQ(values->SetInteger("A", 6), E_FAIL);
  EXPECT_EQ(values->RemoveAll(), E_FAIL);
  EXPECT_EQ(ofEdge->AddPersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo_var(old)), E_FAIL);
  // Removal by owner covers the older form too and deletes the feature itself, as the last line of
  // the test checks.
  EXPECT_EQ(ofEdge->RemovePersistentApplicativeInfosOfOwner("Old", 1), S_OK);
  EXPECT_EQ(Owners(edge), Names{"New"});
  EXPECT_TRUE(old->IsNull());
}

TEST_F(PersistentInfoTest, UndoSavingAndReopening) {
  VekUndoManager::Begin("Costs");
  // Creating the info and setting its value fall into one transaction, so a single Undo takes away
  // both.
  Create("Costs", view)->SetDouble("Price", 12.5);
  VekUndoManager::Commit();
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(Owners(view), Names{});
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  EXPECT_EQ(Owners(view), Names{"Costs"});

  VekUnicodeString path = testing::TempDir() + "informed_drawing";
  document->Save(path);
  VekDocument_var reopened = VekDocument::Open(path);
  VekISheet_var sheet = VekGetDrawing(reopened)->GetSheets()[1];
  // Lists count from one, so the size is also the index of the last view, the one that the fixture
  // added.
  VekIHlrView_var again = GenerationOf(sheet->GetViews()[sheet->GetViews().Size()]);
  // Asserted, because the lines below read the first info without looking at the size of the list.
  ASSERT_EQ(Owners(again), Names{"Costs"});
  Infos* infos = nullptr;
  VekIDftGenPersistentApplicativeInfoAccess_var(again)->GetPersistentApplicativeInfosOfOwner("Costs", &infos);
  double price = 0;
  EXPECT_EQ(VekIDftGenPersistentBasicInfo_var((*infos)[1])->GetDouble("Price", price), S_OK);
  EXPECT_EQ(price, 12.5);
  delete infos;
}
