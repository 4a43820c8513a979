// The links of a view: what can be added, what positions the view, and what happens when a target is gone.
#include "links/view_links.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "links/generation_context.h"
#include "loading/links_analyzer.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

namespace {

struct ViewLinksTest : testing::Test {
  // Makes a new view for each call, without links, so a test can start over by assigning the
  // result to links.
  VekIDftGenViewLinks_var MakeLinks() { return LinksOf(drawing.AddView(100, 100, "View")); }
  VekBaseUnknown_var At(std::initializer_list<VekIPrdObject_var> path) {
    return FindOccurrence(assembly.root, path);
  }
  // Gives the targets in the order of the links. When the links cannot be read the answer is not
  // looked at, and the list simply stays empty.
  std::vector<VekBaseUnknown_var> Linked() {
    std::vector<VekBaseUnknown_var> objects;
    VekIDftGenViewLinks::Links all;
    links->GetPositiveLinks(all);
    for (const auto& link : all) objects.push_back(link->GetLinkedObject(0));
    return objects;
  }
  unsigned CountBroken() {
    // Starts at a number that no test expects, so a call that leaves it alone is noticed.
    unsigned count = 99;
    links->GetNbBrokenLinks(&count);
    return count;
  }

  // The order of the members matters: links needs the drawing, and the occurrences below need the
  // assembly.
  Assembly assembly;
  DrawingFixture drawing;
  VekIDftGenViewLinks_var links = MakeLinks();
  VekBaseUnknown_var bolt = At({assembly.firstBolt}), bracket = At({assembly.bracket}),
                     base = At({assembly.base});
};

}  // namespace

TEST_F(ViewLinksTest, NothingLinked) {
  VekIDftGenViewLinks::Links found;
  int stamp = 0;
  // Having no links is a plain failure here, while links that are broken give E_ACCESSDENIED in
  // the tests below.
  EXPECT_EQ(links->GetPositiveLinks(found), E_FAIL);
  EXPECT_EQ(CountBroken(), 1u) << "a view without links has lost its source";
  EXPECT_EQ(links->GetStoredDocStamp(&stamp), E_ACCESSDENIED);
  EXPECT_EQ(links->AddPositiveLink(nullptr), E_INVALIDARG);
  // The list is still empty after the failed read, and an empty list may not replace the links of
  // a view.
  EXPECT_EQ(links->ReplacePositiveLinks(found), E_INVALIDARG);
}

TEST_F(ViewLinksTest, AddedAndRemoved) {
  using Objects = std::vector<VekBaseUnknown_var>;
  // The same object may be linked twice; the second link is kept as an entry of its own.
  for (const VekBaseUnknown_var& object : {bolt, bracket, bolt})
    EXPECT_EQ(links->AddPositiveLink(object), S_OK);
  EXPECT_EQ(Linked(), (Objects{bolt, bracket, bolt}));
  EXPECT_EQ(CountBroken(), 0u);

  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(bolt, link.Receive());
  // The link was built separately, so it is matched by its target and not by identity. Of several
  // matches the last goes: bolt, bracket, bolt becomes bolt, bracket, and the next removal leaves
  // the bracket alone.
  EXPECT_EQ(links->RemoveLink(link), S_OK);
  EXPECT_EQ(Linked(), (Objects{bolt, bracket})) << "the last one goes first";
  EXPECT_EQ(links->RemoveLink(link), S_OK);
  // No link to the bolt is left. This error differs from the one below, where the link exists but
  // is the only one.
  EXPECT_EQ(links->RemoveLink(link), E_UNEXPECTED);
  VekDfsLinksToolbox::BuildDftLink(bracket, link.Receive());
  EXPECT_EQ(links->RemoveLink(link), E_INVALIDARG) << "a view keeps its last link";
  EXPECT_EQ(Linked(), Objects{bracket});

  VekIDftGenViewLinks_var copy = MakeLinks();
  EXPECT_EQ(links->CopyLinksTo(copy), S_OK);
  // From here the helpers read the copy, so the check below looks at what was copied.
  links = copy;
  EXPECT_EQ(Linked(), Objects{bracket});
}

TEST_F(ViewLinksTest, TargetsThatAreGone) {
  links->AddPositiveLink(bolt);
  links->AddPositiveLink(bracket);
  // A value that is passed in is stored as it is, instead of a stamp worked out from the links.
  EXPECT_EQ(links->ValuateDocStamp(5), S_OK);
  int stamp = 0;
  EXPECT_EQ(links->GetStoredDocStamp(&stamp), S_OK);
  EXPECT_EQ(stamp, 5);
  VekProductServices::Remove(assembly.firstBolt);
  // Of the two links only the one to the bolt is broken, but that is enough to refuse the whole
  // list and the stored stamp.
  EXPECT_EQ(CountBroken(), 1u);
  VekIDftGenViewLinks::Links found;
  EXPECT_EQ(links->GetPositiveLinks(found), E_ACCESSDENIED);
  EXPECT_EQ(links->GetStoredDocStamp(&stamp), E_ACCESSDENIED);
}

TEST_F(ViewLinksTest, TheRootPositionsTheView) {
  links->AddPositiveLink(bolt);
  EXPECT_TRUE(links->HasRootInfo());
  VekIPrdObject_var root;
  EXPECT_EQ(links->GetRootContext(root.Receive()), S_OK);
  EXPECT_EQ(root, assembly.root);
  VekIPLMNavOccurrence_var occurrence;
  EXPECT_EQ(links->GetRootOccurrence(occurrence.Receive()), S_OK);
  // An empty path names the root itself, so this is the occurrence at the top.
  EXPECT_EQ(occurrence, At({}));
  // Starts away from the identity, so the check can tell that the position was really written.
  VekMathTransformation position(VekMathVector(1, 2, 3));
  EXPECT_EQ(links->GetReferencePosition(position), S_OK);
  EXPECT_TRUE(position.IsIdentity());
}

// Older views stand in the coordinates of what their links have in common.
TEST_F(ViewLinksTest, OldPositioning) {
  auto product = [&](const char* name) { return VekProductServices::CreateProduct(assembly.document, name); };
  VekIPrdObject_var top = product("Top"), group = product("Group");
  auto place = [&](const VekIPrdObject_var& father, const VekIPrdObject_var& reference) {
    return VekProductServices::AddInstance(father, reference, VekMathTransformation());
  };
  // Builds two levels above the assembly. The first bolt stands at top/a/b/bolt, which leaves room
  // for the reference to lie at different heights.
  VekIPrdObject_var a = place(top, group), b = place(group, assembly.root);
  auto at = [&](std::initializer_list<VekIPrdObject_var> path) { return FindOccurrence(top, path); };
  VekBaseUnknown_var first = at({a, b, assembly.firstBolt}), second = at({a, b, assembly.bracket}),
                     whole = at({a, b}), outer = at({a});
  // A single link is its own reference. For several it is the nearest product above them: bolt and
  // bracket meet in b. When b itself is shown along with the bolt, the reference goes one further
  // up to a. Nothing lies above the root, so there it is top itself.
  struct {
    const char* name;
    std::vector<VekBaseUnknown_var> shown;
    VekBaseUnknown_var reference;
  } cases[] = {{"one link", {first}, first},
               {"below one product", {first, second}, whole},
               {"one above the other", {first, whole}, outer},
               {"the root", {first, at({})}, top}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    links = MakeLinks();
    VekISpecObject_var feature = links;
    // The setting belongs to the father of the links feature. It is made on a new view before
    // anything is linked or asked, so no answer can stem from the other way of positioning.
    VekFields(feature->GetFather()).SetBoolean("GenOldPosition", true);
    auto reference = [&] {
      VekIPrdObject_var found;
      EXPECT_EQ(links->GetReferenceFeature(VekIPrdObject::ClassId(), found.ReceiveAny()), S_OK);
      return found;
    };
    for (const VekBaseUnknown_var& object : c.shown) EXPECT_EQ(links->AddPositiveLink(object), S_OK);
    EXPECT_EQ(reference(), c.reference);
    // In this mode the root does not position the view, unlike in the test above.
    EXPECT_FALSE(links->HasRootInfo());

    VekIDftLinkableObject_var everything;
    VekDfsLinksToolbox::BuildDftLink(at({}), everything.Receive());
    // The reference has to follow the links as they change: with the root linked it becomes top,
    // and without it goes back. In the last case the root is then linked twice, and removing one
    // link leaves the other, so the reference stays at top.
    EXPECT_EQ(links->AddPositiveLink(everything), S_OK);
    EXPECT_EQ(reference(), top);
    EXPECT_EQ(links->RemoveLink(everything), S_OK);
    EXPECT_EQ(reference(), c.reference);
  }
}

TEST_F(ViewLinksTest, ViewsOfSeveralDocumentsAreRefused) {
  links->AddPositiveLink(bolt);
  links->AddPositiveLink(bracket);
  VekFields(links).SetBoolean("PX1MultiDocView", true);
  // The links were used before the setting was made, so what they remember is dropped first.
  links->ResetCache();
  VekIDftGenViewLinks::Links found;
  VekBaseUnknown_var reference;
  EXPECT_EQ(links->GetPositiveLinks(found), E_ACCESSDENIED);
  EXPECT_EQ(links->GetReferenceFeature(VekBaseUnknown::ClassId(), reference.ReceiveAny()), E_ACCESSDENIED);
  // Both targets still exist, yet both links count as broken, because the view as a whole is
  // refused.
  EXPECT_EQ(CountBroken(), 2u);
}

TEST_F(ViewLinksTest, UsesOfTheAnalyzerNest) {
  links->AddPositiveLink(bolt);
  // The same object seen through another interface, so links added through links are what the
  // analyzer works on.
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  auto context = [&](const char* keyword) {
    VekDftGenContext_var made;
    EXPECT_EQ(NewGenContext(VekISpecObject_var(links)->GetFather(), made.Receive()), S_OK);
    made->AddDescription(keyword);
    return made;
  };
  // The first two are different objects with equal content. The analyzer has to treat them as one
  // use, while the third must not match.
  VekDftGenContext_var first = context("A"), equal = context("A"), other = context("B");
  int stamp = 0, second = 0;
  EXPECT_EQ(analyzer->GetCumulatedTS(first, stamp, second), E_FAIL) << "no use yet";
  EXPECT_EQ(analyzer->InitUse(first), S_OK);
  EXPECT_EQ(analyzer->InitUse(equal), S_OK);
  // A context that does not match ends nothing. Two uses are open at this point; the next call
  // leaves one, which is why the stamp can still be read with the equal context. The end after
  // that closes it, and one more is an error.
  EXPECT_EQ(analyzer->EndUse(other), E_UNEXPECTED);
  EXPECT_EQ(analyzer->EndUse(first), S_OK);
  EXPECT_EQ(analyzer->GetCumulatedTS(equal, stamp, second), S_OK);
  EXPECT_NE(stamp, 0);
  EXPECT_EQ(analyzer->EndUse(first), S_OK);
  EXPECT_EQ(analyzer->EndUse(first), E_UNEXPECTED);
  EXPECT_EQ(analyzer->InitUse(nullptr), E_INVALIDARG);

  VekProductServices::Remove(assembly.firstBolt);
  // A broken link does not prevent a use from starting; only the stamp fails. The use still has to
  // be ended.
  EXPECT_EQ(analyzer->InitUse(first), S_OK);
  EXPECT_EQ(analyzer->GetCumulatedTS(first, stamp, second), E_FAIL) << "the link is broken";
  EXPECT_EQ(analyzer->EndUse(first), S_OK);
}

TEST_F(ViewLinksTest, PlacesOfObjects) {
  links->AddPositiveLink(bolt);
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  VekDftGenContext_var context;
  NewGenContext(VekISpecObject_var(links)->GetFather(), context.Receive());
  analyzer->InitUse(context);
  VekMathTransformation inRoot, ofBracket;
  VekIMovable_var(bolt)->GetPosition(inRoot);
  VekIMovable_var(bracket)->GetPosition(ofBracket);
  // Relative to the root the bolt keeps its own position. Relative to the bracket, the bracket's
  // position is taken off first: if the bracket were shifted by 10 and the bolt by 15 along the
  // same axis, 5 would remain.
  struct {
    const char* name;
    VekBaseUnknown_var support;
    VekMathTransformation expected;
  } cases[] = {{"in the root", assembly.root, inRoot},
               {"on the bracket", bracket, ofBracket.Inverse() * inRoot}};
  for (const auto& c : cases) {
    VekMathTransformation* found = nullptr;
    EXPECT_EQ(analyzer->GetRelativeTransformation(context, c.support, bolt, &found), S_OK);
    // The matrix is handed over to the caller, who has to delete it.
    std::unique_ptr<VekMathTransformation> owned(found);
    // Two positions are equal when the inverse of one times the other is the identity.
    EXPECT_TRUE((c.expected.Inverse() * *found).IsIdentity()) << c.name;
  }
  // For this bolt both modes lead to its position in the root, and both fail for the sheet, which
  // is not part of the product.
  for (int mode : {0, 1}) {
    VekMathTransformation* found = nullptr;
    EXPECT_EQ(analyzer->GetObjectTransformation(context, bolt, &found, mode), S_OK);
    std::unique_ptr<VekMathTransformation> owned(found);
    EXPECT_TRUE((inRoot.Inverse() * *found).IsIdentity());
    EXPECT_EQ(analyzer->GetObjectTransformation(context, drawing.sheet, &found, mode), E_FAIL)
        << "it has no place";
  }
  analyzer->EndUse(context);
}

TEST_F(ViewLinksTest, StampsAreKeptWhileViewsAreTested) {
  links->AddPositiveLink(bolt);
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  VekDftGenContext_var context;
  NewGenContext(VekISpecObject_var(links)->GetFather(), context.Receive());
  // Each call opens and closes its own use, so a stamp that stays the same between calls was kept
  // by the buffer and not by a use left open.
  auto stamp = [&] {
    int stamp = 0, second = 0;
    analyzer->InitUse(context);
    EXPECT_EQ(analyzer->GetCumulatedTS(context, stamp, second), S_OK);
    analyzer->EndUse(context);
    return stamp;
  };
  VekDrwGenBufferMgr* buffers = VekDrwGenBufferMgr::GetDrwGenBufferMgr();
  buffers->ActivateBuffer(VekDrwStatusTestBuffer);
  const int before = stamp();
  VekProductServices::SetPosition(assembly.firstBolt, VekMathTransformation(VekMathVector(0, 0, 9)));
  // The bolt has moved, but while the buffer is active the old stamp is given. Only after the
  // buffer is released does the move show.
  EXPECT_EQ(stamp(), before);
  buffers->ResetAndReleaseAllBuffer(VekDrwStatusTestBuffer);
  EXPECT_NE(stamp(), before);
}

TEST_F(ViewLinksTest, KeysOfStamps) {
  auto link = [](const VekBaseUnknown_var& object) {
    VekIDftLinkableObject_var made;
    VekDfsLinksToolbox::BuildDftLink(object, made.Receive());
    return made;
  };
  using Key = VekHandle<VekDftTSData>;
  // The policies and algorithms are named because the keys are given their addresses.
  const vekDftGenRepPolicy policy{2}, otherPolicy{4};
  const int algorithms = 509, otherAlgorithms = 511;
  Key key = new VekDftTSData(link(bolt), nullptr, &policy, &algorithms);
  VekDftTSData::Links both{link(bolt), link(bracket)}, reversed{link(bracket), link(bolt)}, one{link(bolt)};
  Key list = new VekDftTSData(both, nullptr, &policy, &algorithms);
  // A key matches only if the links, their order, the policy and the algorithms agree. A list with
  // one link is not the same as that link alone, and two empty keys do not match, so an empty key
  // cannot find a stamp.
  struct {
    const char* name;
    Key first, second;
    bool equal;
  } cases[] = {
      {"same link", key, new VekDftTSData(link(bolt), nullptr, &policy, &algorithms), true},
      {"other link", key, new VekDftTSData(link(bracket), nullptr, &policy, &algorithms), false},
      {"other policy", key, new VekDftTSData(link(bolt), nullptr, &otherPolicy, &algorithms), false},
      {"other algorithms", key, new VekDftTSData(link(bolt), nullptr, &policy, &otherAlgorithms), false},
      {"list of one", key, new VekDftTSData(one, nullptr, &policy, &algorithms), false},
      {"same list", list, new VekDftTSData(both, nullptr, &policy, &algorithms), true},
      {"other order", list, new VekDftTSData(reversed, nullptr, &policy, &algorithms), false},
      {"empty", new VekDftTSData, new VekDftTSData, false},
  };
  for (const auto& c : cases) EXPECT_EQ(c.first->IsEqual(c.second) != 0, c.equal) << c.name;
}
