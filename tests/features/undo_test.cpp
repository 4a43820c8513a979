#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/features/fields.h"
#include "platform/features/undo_visitors.h"
#include "tests/support/features.h"

using testing::ElementsAre;

namespace {
// Notes what it hears after an undo.
std::vector<std::string>& Heard() {
  static std::vector<std::string> heard;
  return heard;
}
class TestUndoListener : public VekIDrwUndoRedo {
  VEK_COMPONENT(TestUndoListener)
 public:
  void AfterUndoRedo() override {
    VekISpecObject_var feature = GetImpl();
    Heard().push_back(feature->GetDisplayName().ToStdString());
    feature->AddAttribute("Extent", VekIntegerAttribute)->SetInteger(1);  // must not cost the redo
  }
};
class TestDisplayUndo : public VekRichAppUndoExt {
  VEK_COMPONENT(TestDisplayUndo, VekRichAppUndoExt)
 protected:
  VekRichUndoVisitor* CreateVisitor(VekTransSynthesis* synthesis, int undoMode) override {
    VekTransSynthIterator states(synthesis);
    while (VekSpecState* state = states.Next())
      Heard().push_back(std::string(state->GetFlags() & VekSpecState::Deleted    ? "deleted "
                                    : state->GetFlags() & VekSpecState::Created  ? "created "
                                    : state->GetFlags() & VekSpecState::Modified ? "modified "
                                                                                 : "") +
                        (undoMode ? "redo" : "undo"));
    return VekRichAppUndoExt::CreateVisitor(synthesis, undoMode);
  }
};
VEK_EXTENSION(TestUndoListener, VekCodeExtension, "Projection")
VEK_ANSWERS(TestUndoListener, VekIDrwUndoRedo)
VEK_EXTENSION(TestDisplayUndo, VekDataExtension, "DrwBox3D")
VEK_MODULE()
}  // namespace

// A change of a drawing, and what stands in it before.
struct Change {
  const char* name;
  void (*act)(const FeatureDocument& drawing, const VekISpecObject_var& view, const VekIEarlySpec_var& edge);
};

static VekISpecObject_var OperatorOf(const VekISpecObject_var& view, int position) {
  return view->GetAttribute("Operator")->GetSpecObject(position);
}

// Elements come, go and take the place of others, in ways that move those before.
static void ChangeElements(const FeatureDocument& drawing, const VekISpecObject_var& view, int rounds) {
  const VekISpecAttribute_var numbers = view->GetAttribute("Numbers"), links = view->GetAttribute("Links");
  for (int i = 0; i < rounds; ++i) {
    numbers->SetInteger(10 + i, 2);
    numbers->RemoveElement(1);
    numbers->SetInteger(20 + i);
    numbers->SetInteger(30 + i, 1);
    links->SetSpecObject(OperatorOf(view, 2), 1);
    links->RemoveElement(2);
    links->SetSpecObject(view);
    view->GetAttribute("Operator")->SetSpecObject(drawing.Make("Section"));
    VekIDescendants_var(view)->SetPosition(OperatorOf(view, 3), 1);
  }
}

static const Change kChanges[] = {
    {"value",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       view->GetAttribute("DocStamp")->SetInteger(7);
       view->GetAttribute("FilletRep")->Unset();
     }},
    {"names and marks",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       view->SetDisplayName("Front");
       view->SetUpToDate(true);
       OperatorOf(view, 1)->SetUpToDate(true);
     }},
    {"attributes added and removed",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       view->AddListAttribute("New", VekStringAttribute)->SetString("text");
       view->RemoveAttribute("Added");
     }},
    {"created features",
     [](const FeatureDocument& drawing, const VekISpecObject_var& view, const VekIEarlySpec_var& edge) {
       VekISpecObject_var generated = drawing.Make("HlrViewFeat");
       view->GetAttribute("HlrViewattr")->SetSpecObject(generated);
       VekIEarlySpec_var placement = drawing.MakeEarly("VekEarlyTransfo");
       generated->GetAttribute("TransfoList")->SetSpecObject(placement);
       edge->SetObject(placement, 2);
     }},
    {"deleted features",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       VekDibProtectedServices::DeleteSpecAndConnection(OperatorOf(view, 2));
       VekDibProtectedServices::DeleteSpecAndConnection(OperatorOf(view, 1));
     }},
    {"a deleted view with all that it holds",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       VekDibProtectedServices::DeleteSpecAndConnection(view);
     }},
    {"order of a list, and a component that moves",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       VekISpecObject_var moved = OperatorOf(view, 1);
       view->GetAttribute("AxisSysteme")->SetSpecObject(moved);
       VekIDescendants_var(view)->SetPosition(OperatorOf(view, 2), 1);
     }},
    {"elements of lists", [](const FeatureDocument& drawing, const VekISpecObject_var& view,
                             const VekIEarlySpec_var&) { ChangeElements(drawing, view, 3); }},
    {"many elements of lists", [](const FeatureDocument& drawing, const VekISpecObject_var& view,
                                  const VekIEarlySpec_var&) { ChangeElements(drawing, view, 40); }},
    {"all elements of a list, one by one",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       const VekISpecAttribute_var numbers = view->GetAttribute("Numbers");
       while (numbers->GetListSize()) numbers->RemoveElement(1);
       numbers->SetInteger(9);
     }},
    {"an element, then the whole list",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       view->GetAttribute("Numbers")->RemoveElement(2);
       view->RemoveAttribute("Numbers");
     }},
    {"whole lists of numbers",
     [](const FeatureDocument&, const VekISpecObject_var& view, const VekIEarlySpec_var&) {
       const VekFields fields(view);
       for (const VekRawColldouble& axis : {VekRawColldouble{1, 2, 3}, {4}, {}, {5, 6}}) {
         fields.SetDoubles("SketchAxis", axis);
         EXPECT_EQ(fields.GetDoubles("SketchAxis").Size(), axis.Size());
         EXPECT_EQ(fields.IsSet("SketchAxis"), axis.Size() > 0);
       }
     }},
    {"early fields",
     [](const FeatureDocument& drawing, const VekISpecObject_var&, const VekIEarlySpec_var& edge) {
       edge->SetInteger(9, 1);
       edge->SetDouble(1.5, 3);
       edge->MarkUndefined(3);
       edge->SetObject(nullptr, 1);
       edge->SetOwnedObject(drawing.MakeEarly("VekEarlyTransfo"), 1);
       edge->RemoveField(VekStringAttribute, 1);
     }},
    {"created and deleted at once",
     [](const FeatureDocument& drawing, const VekISpecObject_var&, const VekIEarlySpec_var&) {
       VekDibProtectedServices::DeleteSpecAndConnection(drawing.Make("Section"));
     }},
};

class Undo : public testing::TestWithParam<Change> {
 protected:
  // Two operators and a callout that points at one, an edge that points at the other.
  Undo() {
    view = drawing.Make("View");
    view->GetAttribute("FilletRep")->SetInteger(2);
    view->AddAttribute("Added", VekRealAttribute)->SetDouble(0.5);
    for (const char* type : {"Section", "Detail"})
      view->GetAttribute("Operator")->SetSpecObject(drawing.Make(type));
    VekFields(view).SetDoubles("SketchAxis", {7, 8});
    view->AddListAttribute("Numbers", VekIntegerAttribute);
    view->AddListAttribute("Links", VekFeatureAttribute);
    for (int i = 1; i <= 4; ++i) {
      view->GetAttribute("Numbers")->SetInteger(i);
      view->GetAttribute("Links")->SetSpecObject(OperatorOf(view, 1 + i % 2));
    }
    drawing.Make("DrwCallout")->GetAttribute("FeatureDef")->SetSpecObject(OperatorOf(view, 1));
    edge = drawing.MakeEarly("VekEarlyGenItem");
    edge->SetInteger(1, 1);
    edge->SetString("Hole.1", 1);
    edge->SetObject(OperatorOf(view, 2), 1);
    edge->SetOwnedObject(drawing.MakeEarly("VekEarlyTransfo"), 1);
  }
  std::string Dump() const { return drawing.container->Dump(); }

  FeatureDocument drawing;
  VekISpecObject_var view;
  VekIEarlySpec_var edge;
};
INSTANTIATE_TEST_SUITE_P(All, Undo, testing::ValuesIn(kChanges), [](const auto& info) {
  std::string name = info.param.name;
  std::erase_if(name, [](char c) { return !std::isalnum(c); });
  return name;
});

TEST_P(Undo, RestoresWhatWasAndRedoWhatBecame) {
  std::string before = Dump();
  ASSERT_EQ(VekUndoManager::Begin("Change"), S_OK);
  GetParam().act(drawing, view, edge);
  std::string after = Dump();
  ASSERT_EQ(VekUndoManager::Commit(), S_OK);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(Dump(), before);
    EXPECT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_EQ(Dump(), after);
  }

  VekUndoManager::Undo();
  VekUndoManager::Begin("Again");
  GetParam().act(drawing, view, edge);
  VekUndoManager::Abort();
  EXPECT_EQ(Dump(), before);
}

TEST_F(Undo, GoesThroughAllTransactionsAndBack) {
  std::vector<std::string> states = {Dump()};
  for (const Change& change : {kChanges[0], kChanges[3], kChanges[7], kChanges[4], kChanges[5]}) {
    VekUndoManager::Begin(change.name);
    change.act(drawing, view, edge);
    VekUndoManager::Commit();
    states.push_back(Dump());
  }
  for (std::size_t i = states.size() - 1; i > 0; --i) {
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(Dump(), states[i - 1]);
  }
  EXPECT_EQ(VekUndoManager::Undo(), S_FALSE);
  for (std::size_t i = 1; i < states.size(); ++i) {
    EXPECT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_EQ(Dump(), states[i]);
  }
  EXPECT_EQ(VekUndoManager::Redo(), S_FALSE);
}

TEST_F(Undo, BringsBackWhatAnUndoneTransactionHadChangedBefore) {
  VekUndoManager::Begin("Undone");
  view->GetAttribute("DocStamp")->SetInteger(7);
  VekUndoManager::Commit();
  VekUndoManager::Undo();
  const std::string before = Dump();
  VekUndoManager::Begin("Delete");
  VekDibProtectedServices::DeleteSpecAndConnection(view);
  VekUndoManager::Commit();
  VekUndoManager::Undo();
  EXPECT_EQ(Dump(), before);
}

TEST_F(Undo, EndsWithAChangeOutsideOfATransaction) {
  VekUndoManager::Begin("Change");
  view->GetAttribute("DocStamp")->SetInteger(7);
  EXPECT_EQ(VekUndoManager::Begin("Nested"), E_FAIL);
  EXPECT_EQ(VekUndoManager::Undo(), E_FAIL);
  VekUndoManager::Commit();
  view->SetUpToDate(false);  // a mark is no change
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  view->GetAttribute("DocStamp")->SetInteger(8);
  EXPECT_EQ(VekUndoManager::Undo(), S_FALSE);
  EXPECT_EQ(VekUndoManager::Redo(), S_FALSE);
  EXPECT_EQ(VekUndoManager::Commit(), E_FAIL);
}

TEST_F(Undo, EndsWithTheDocument) {
  VekISpecObject_var kept;
  {
    FeatureDocument other;
    VekUndoManager::Begin("In the other");
    kept = other.Make("View");
    VekUndoManager::Commit();
  }
  EXPECT_TRUE(kept->IsNull());
  EXPECT_EQ(VekUndoManager::Undo(), S_FALSE);
}

// What the open transaction knew before goes with it; what follows can be undone.
TEST_F(Undo, GoesOnWhenADocumentIsClosedMeanwhile) {
  VekUndoManager::Begin("In both");
  view->GetAttribute("DocStamp")->SetInteger(7);
  FeatureDocument().Make("View");
  view->GetAttribute("DocStamp")->SetInteger(8);
  VekUndoManager::Commit();
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(view->GetAttribute("DocStamp")->GetInteger(), 7);
}

TEST_F(Undo, IsToldToWhatItTouched) {
  VekISpecObject_var projection = drawing.Make("Projection"), box = drawing.Make("DrwBox3D");
  VekUndoManager::Begin("Change");
  projection->GetAttribute("Rotation")->SetInteger(1);
  projection->GetAttribute("Rotation")->SetInteger(-1);
  box->GetAttribute("ClippingType")->SetInteger(1);
  VekISpecObject_var created = drawing.Make("DrwBox3D");
  VekUndoManager::Commit();
  Heard().clear();
  VekUndoManager::Undo();
  EXPECT_THAT(Heard(), ElementsAre("Projection.1", "modified undo", "created undo"));
  Heard().clear();
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  EXPECT_THAT(Heard(), ElementsAre("Projection.1", "modified redo", "created redo"));
  EXPECT_FALSE(created->IsNull());
}

TEST_F(Undo, RunsTheStepsOfOtherServicesInOrder) {
  std::string log;
  auto record = [&log](char step) {
    VekUndoManager::Record([&log, step] { log += step; }, [&log, step] { log += std::toupper(step); },
                           [&log] { log += '.'; });
  };
  VekUndoManager::Begin("Curves");
  record('a');
  record('b');
  VekUndoManager::Commit();
  VekUndoManager::Undo();
  VekUndoManager::Redo();
  EXPECT_EQ(log, "baAB");
  view->GetAttribute("DocStamp")->SetInteger(8);
  EXPECT_EQ(log, "baAB..");
  record('c');  // nothing could ever undo it
  EXPECT_EQ(log, "baAB...");
}
