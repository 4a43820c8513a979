// Questions to the product structure, and to what a view shows of it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/examples.h"
#include "links/data_toolbox.h"
#include "links/navigation_services.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/updates.h"
#include "platform/products/assembly.h"
#include "platform/visualisation/events.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

using testing::ElementsAre;
using Services = VekDftGenNavigationServices;
using Toolbox = VekDftGenViewLinksToolBox;

namespace {

// Asks the product structure for occurrences, representations, names and loading modes, and asks
// views what their links show. The fixture builds one assembly. At turns a path of instances into
// an occurrence below its root, ReferenceOf goes from an instance to the product it stands for,
// and To wraps an object as a link. Several tests change the structure halfway, by adding a
// representation or removing an instance, and ask again, so the order of their steps matters.
struct NavigationTest : testing::Test {
  VekIPrdObject_var ReferenceOf(const VekIPrdObject_var& object) {
    VekIPrdObject_var reference;
    object->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
    return reference;
  }
  VekIDftLinkableObject_var To(const VekBaseUnknown_var& object) {
    VekIDftLinkableObject_var made;
    VekDfsLinksToolbox::BuildDftLink(object, made.Receive());
    return made;
  }
  // An empty path gives the occurrence of the root itself.
  VekBaseUnknown_var At(const VekListValVekIPrdObject_var& path) {
    return FindOccurrence(assembly.root, path);
  }
  // Every object in the list must have an alias, as the conversion is not checked.
  static std::vector<std::string> NamesOf(const VekListValVekBaseUnknown_var& objects) {
    std::vector<std::string> names;
    for (const VekIAlias_var object : objects) names.push_back(object->GetAlias().ToStdString());
    return names;
  }
  Assembly assembly;
};

}  // namespace

TEST_F(NavigationTest, FavouriteRepresentations) {
  VekIPrdObject_var bolt = ReferenceOf(assembly.firstBolt);
  // Added to the reference, not to the instance, and seen through the occurrence of the bolt as
  // its second representation.
  VekProductServices::AddRepresentation(bolt, assembly.basePart.document, "Packaging");
  VekListValVekBaseUnknown_var all;
  At({assembly.firstBolt});
  VekIPLMNavOccurrence_var occurrence = At({assembly.firstBolt});
  occurrence->ListRepOccurrences(all);
  ASSERT_EQ(all.Size(), 2);
  VekIPrdObject_var packaging;
  VekIPLMNavRepOccurrence_var(all[2])->GetRepReference(VekIPrdObject::ClassId(), packaging.ReceiveAny());
  // Just the added representation gets this value, so that the two can be told apart.
  VekProductServices::SetAttribute(packaging, "V_nature", CORBAAny("Simplified"));
  const VekString nature = "V_nature", other = "V_other";
  // Without a name the policy decides: 0 and 1 find one representation, 2, 4 and 5 find both, 3
  // and 6 none. A name changes the result for the same policy: with policy 0, V_nature finds both
  // and V_other none.
  struct {
    int policy;
    const VekString* name;
    int found;
  } cases[] = {{0, nullptr, 1}, {1, nullptr, 1}, {2, nullptr, 2}, {3, nullptr, 0}, {4, nullptr, 2},
               {5, nullptr, 2}, {6, nullptr, 0}, {0, &nature, 2}, {0, &other, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.policy);
    VekListValVekBaseUnknown_var found;
    // Finding nothing is reported as E_FAIL, not as S_OK with an empty list.
    EXPECT_EQ(
        Services::GetFavoriteRepInstancesFromProduct(occurrence, found, vekDftGenRepPolicy(c.policy), c.name),
        c.found ? S_OK : E_FAIL);
    EXPECT_EQ(found.Size(), c.found);
  }
}

TEST_F(NavigationTest, EverythingBelowAProduct) {
  VekListValVekBaseUnknown_var products, representations;
  EXPECT_EQ(Services::RetrieveAllOccurrencesUnderProduct(VekIPLMNavOccurrence_var(At({})), &products,
                                                         &representations),
            S_OK);
  // The root itself is not among the results, and the instances come in the order of the
  // structure.
  EXPECT_THAT(NamesOf(products), ElementsAre("Base plate.1", "Bracket.1", "Bolt.1", "Bolt.2"));
  EXPECT_EQ(representations.Size(), 4);
  // Either list may be of interest, but asking for neither is an error.
  EXPECT_EQ(Services::RetrieveAllOccurrencesUnderProduct(VekIPLMNavOccurrence_var(At({})), nullptr, nullptr),
            E_INVALIDARG);
  // The question is put to the reference of the bracket, which has a representation. The root
  // merely holds other products.
  EXPECT_TRUE(Services::IsA3DPart(ReferenceOf(assembly.bracket)));
  EXPECT_FALSE(Services::IsA3DPart(assembly.root));
}

TEST_F(NavigationTest, HiddenInstances) {
  VekVisPropertiesValues hidden;
  hidden.SetShowAttr(VekHidden);
  VekProductServices::SetLooks(assembly.bracket, hidden);
  // The bracket is hidden, the base is not. Hiding counts for version 6213000 when force is set,
  // and for a preview even in version 6212000 without it. In the two remaining cases the hidden
  // bracket is reported as shown.
  struct {
    const char* name;
    VekIPrdObject_var shown;
    int version;
    bool preview, force, expected;
  } cases[] = {{"hidden", assembly.bracket, 6213000, false, true, false},
               {"another one", assembly.base, 6213000, false, true, true},
               {"an older view", assembly.bracket, 6212000, false, true, true},
               {"an older view's preview", assembly.bracket, 6212000, true, false, false},
               {"a view that does not look", assembly.bracket, 6213000, false, false, true}};
  for (const auto& c : cases) {
    VekDftGenContext_var context = new VekDftGenContext;
    context->SetCurrentViewVersion(c.version);
    // The path in the context names the same instance as the occurrence passed to IsShow.
    context->SetCurrentPathOfInstances({c.shown});
    if (c.preview) context->AddDescription("DrwPreview");
    EXPECT_EQ(Services::IsShow(At({c.shown}), context, c.force), c.expected) << c.name;
  }
}

TEST_F(NavigationTest, NamesOfLinks) {
  VekIPrdObject_var top = VekProductServices::CreateProduct(assembly.document, "Top");
  VekIPrdObject_var group =
      VekProductServices::AddInstance(top, assembly.root, VekMathTransformation(), "Left");
  // The name of the object comes first, then its path without the root. The doubled backslash is a
  // single one in the text. A root has no path and shows its name alone.
  EXPECT_EQ(Toolbox::GetDisplayName(To(FindOccurrence(top, {group, assembly.bracket}))),
            "Bracket.1 -- Left\\Bracket.1");
  EXPECT_EQ(Toolbox::GetDisplayName(To(top)), "Top");
  EXPECT_EQ(Toolbox::GetDisplayName(nullptr), "");
  EXPECT_TRUE(Toolbox::HaveSameRootContext(assembly.root, assembly.bracket, assembly.base));
  // Top contains both instances, but a level deeper through Left, and that does not make it their
  // common root.
  EXPECT_FALSE(Toolbox::HaveSameRootContext(top, assembly.bracket, assembly.base));
  EXPECT_EQ(VekDrwGenDataToolBox::FindRootProduct(At({assembly.bracket})), At({}));
}

TEST_F(NavigationTest, WhatLinksShow) {
  DrawingFixture drawing;
  const VekIDftGenViewLinks_var links = LinksOf(drawing.AddView(100, 100, "View"));
  links->AddPositiveLink(At({assembly.bracket}));
  links->AddPositiveLink(At({assembly.firstBolt}));
  Toolbox::Links shown;
  EXPECT_EQ(Toolbox::GetObjectInView(links, shown), S_OK);
  ASSERT_EQ(shown.Size(), 2);
  // Links come back in the order in which they were added, counted from 1.
  EXPECT_EQ(shown[2]->GetLinkedObject(0), At({assembly.firstBolt}));
  EXPECT_EQ(Toolbox::GetObjectInView(links, shown), E_INVALIDARG) << "the list must be empty";
  EXPECT_EQ(Toolbox::LoadVisuMode(VekIPLMNavOccurrence_var(At({})), shown), S_FALSE)
      << "everything is loaded";

  VekListValVekBaseUnknown_var representations;
  VekIPLMNavOccurrence_var(At({assembly.bracket}))->ListRepOccurrences(representations);
  // A link to a representation leads to the document of the part that it shows.
  EXPECT_EQ(Toolbox::GetPointedDocInCaseOfProduct(To(representations[1]), 1),
            assembly.bracketPart.document.Get());
  EXPECT_TRUE(Toolbox::IsAMonoRepInstanceContext(To(representations[1])));
  EXPECT_FALSE(Toolbox::IsAMonoRepInstanceContext(To(At({assembly.bracket}))));
  // This has to follow the check above, where the bracket still had one representation. The link
  // itself stays the same, yet the answer changes with the structure.
  VekProductServices::AddRepresentation(ReferenceOf(assembly.bracket), assembly.basePart.document,
                                        "Packaging");
  EXPECT_FALSE(Toolbox::IsAMonoRepInstanceContext(To(representations[1]))) << "one of two";
}

TEST_F(NavigationTest, WhatTheUserReadsOfAView) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  const auto generative = VekGetGenerated<VekIDftGenView>(view);
  VekIDftGenViewLinksAnalyzer_var analyzer;
  EXPECT_EQ(Toolbox::GetAnalyzerFromView(VekIDftView_var(view), analyzer.Receive()), S_OK);
  // The analyzer and the links of the view are two interfaces of one object, so links added here
  // are what the analyzer reads.
  VekIDftGenViewLinks_var links = analyzer;
  // Puts the context in front of the linked objects in both vectors, so names[i] and states[i]
  // belong together and index 0 is the context.
  auto read = [&](std::vector<std::string>& names, std::vector<int>& states) {
    VekUnicodeString context;
    int state = -1;
    VekListValVekUnicodeString found;
    VekRawCollint foundStates;
    Toolbox::GetContextName(generative, context, state, found, foundStates);
    names = {context.ToStdString()};
    states = {state};
    for (const VekUnicodeString& name : found) names.push_back(name.ToStdString());
    states.insert(states.end(), foundStates.begin(), foundStates.end());
  };
  std::vector<std::string> names;
  std::vector<int> states;
  read(names, states);
  // Without links there is no product to name, so a placeholder appears with state 1.
  EXPECT_THAT(names, ElementsAre("-- ??? --"));
  EXPECT_THAT(states, ElementsAre(1));

  links->AddPositiveLink(At({assembly.bracket}));
  links->AddPositiveLink(At({assembly.firstBolt}));
  read(names, states);
  // The bracket and the bolt sit directly below the root, so their path equals their name. State 0
  // stands for each link that resolves.
  EXPECT_THAT(names, ElementsAre("Assembly", "Bracket.1 -- Bracket.1", "Bolt.1 -- Bolt.1"));
  EXPECT_THAT(states, ElementsAre(0, 0, 0));
  VekIPrdObject_var root;
  EXPECT_EQ(Toolbox::GetViewRootContext(view, root.Receive()), S_OK);
  EXPECT_EQ(root, assembly.root);
  EXPECT_FALSE(Toolbox::IsAViewOf(generative, VekIProduct::ClassId())) << "it shows two objects";

  // Removes the instance but not the link to it. The view must still list three entries, with
  // state 2 for the lost bolt and the bracket unchanged.
  VekProductServices::Remove(assembly.firstBolt);
  read(names, states);
  ASSERT_EQ(names.size(), 3u);
  EXPECT_EQ(names[1], "Bracket.1 -- Bracket.1");
  EXPECT_EQ(states[2], 2) << names[2];
}

TEST_F(NavigationTest, LoadingModes) {
  using Mode = VekIPrdWorkMode;
  // For each mode, the value of the predefined rules and the number of rules of its own. Mode 2 is
  // the one with no predefined rules but two of its own, while 0 and 6 have neither.
  struct {
    int mode, rules;
    std::size_t own;
  } cases[] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 2}, {3, 5, 0}, {4, 3, 0}, {5, 2, 0}, {6, 0, 0}};
  for (const auto& c : cases) {
    // A new set for each mode, so rules do not add up from one to the next.
    VekOmbLoadingModeRuleSet rules;
    EXPECT_EQ(VekDrwGenDataToolBox::RetrieveLoadingModeRules(Mode::RepMode(c.mode), rules), S_OK);
    EXPECT_EQ(rules.GetPredefinedRules(), c.rules);
    EXPECT_EQ(rules.GetRules().size(), c.own);
  }
  VekListValVekBaseUnknown_var representations, products{At({assembly.base})};
  VekIPLMNavOccurrence_var(At({assembly.base}))->ListRepOccurrences(representations);
  // Starts as a mode other than the expected one, so the call has to write its result.
  Mode::RepMode mode = Mode::NotLoaded;
  EXPECT_EQ(VekDrwGenDataToolBox::GetRepLoadingMode(VekIPLMNavRepOccurrence_var(representations[1]), mode),
            S_OK);
  EXPECT_EQ(mode, Mode::EditionMode);
  EXPECT_EQ(VekDrwGenDataToolBox::SwitchAllRepsLoadingMode(representations, Mode::GeometryMode), S_OK);
  // A list of products holds no representation to switch. That gives S_FALSE, not an error.
  EXPECT_EQ(VekDrwGenDataToolBox::SwitchAllRepsLoadingMode(products, Mode::GeometryMode), S_FALSE);
  EXPECT_EQ(
      VekDrwGenDataToolBox::SwitchRepLoadingMode(VekIPrdObject_var(representations[1]), nullptr, nullptr),
      E_INVALIDARG);
}

TEST(GenerationBuffers, AreReachedThroughTheirInterface) {
  VekHandle<VekDrwGenBuffer> buffer = new VekDrwGenBuffer(VekDrwSheetRedrawBuffer);
  const int value = 7;
  int read = 0;
  buffer->AddInfo("Key", 1, 0, &value);
  // A second handle, to the interface of the same buffer and not to a copy.
  VekIDrwGenBuffer_var opened = buffer;
  ASSERT_TRUE(opened);
  EXPECT_EQ(opened->GetBufferType(), VekDrwSheetRedrawBuffer);
  EXPECT_EQ(opened->EmptyBuffer(), S_OK);
  // Emptied through the interface, the buffer no longer finds the key that was added through the
  // class.
  EXPECT_EQ(buffer->GetInfo("Key", 1, &read), E_FAIL);
}
