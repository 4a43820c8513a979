// What scripts let a view show.
#include "links/transient_view_links.h"
#include "platform/drafting/view_scripting.h"
#include "tests/scripting/scripted_sheet.h"

// An item answers to its name or to its number among its siblings, counted from 1: Bolt.1 is item
// 3 of the model, so 0 and 99 are refused like the name that no item has. A script that runs to
// its end gives back an empty text, so a failed assert inside it shows up in the comparison with
// "".
TEST_F(ScriptedSheet, FindsPartsAndBodiesByNameOrNumber) {
  EXPECT_EQ(Run(R"(
bolt = model.GetItem("Bolt.1")
assert bolt.get_Name() == "Bolt.1" and bolt != model.GetItem("Bolt.2")
assert bolt == model.GetItem(3)
part = bolt.GetItem(1)
body = part.GetItem(1)
assert body == part.GetItem(body.get_Name())
assert body.GetItem(1).get_Name()
refuses(model.GetItem, "Bolt.3")
refuses(model.GetItem, 0)
refuses(model.GetItem, 99)
)"),
            "");
}

TEST_F(ScriptedSheet, ViewsOneBoltAndThenTheOther) {
  ASSERT_EQ(Run(R"(
bolt, other = model.GetItem("Bolt.1"), model.GetItem("Bolt.2")
view = sheet.MakeFrontView(100, 100, [bolt], FRONT, "", True, properties)
assert view.GetLinkCount() == 1 and view.GetLinkObjectCount(1) == 1 and view.GetLinkObjects(1) == [bolt]
)"),
            "");
  const VekIDftView_var view = LastView();
  const int one = CountLines(view);
  EXPECT_GT(one, 5);
  EXPECT_LT(one, CountLines(front));
  // SetLink adds to the links a view has, so one bolt becomes two. The view was drawn when it was
  // made and needs UpdateView to show the second.
  ASSERT_EQ(Run(R"(
view = sheet.MakeFrontView(100, 100, [model.GetItem("Bolt.1")], FRONT, "", True, properties)
view.SetLink([model.GetItem("Bolt.2")])
assert view.GetLinkCount() == 2 and view.GetRootProduct() == model
view.UpdateView()
)"),
            "");
  EXPECT_NEAR(CountLines(LastView()), 2 * one, 3);
  // ReplaceLinks with 0 puts the given objects in place of the link that make() gave. Two bolts
  // become two links, and without the second the view must look like the earlier one of Bolt.1
  // alone.
  ASSERT_EQ(Run(R"(
view = make()
view.ReplaceLinks(0, [model.GetItem("Bolt.1"), model.GetItem("Bolt.2")])
view.RemoveLinkAt(2)
view.UpdateView()
)"),
            "");
  EXPECT_EQ(LinesOf(LastView()), LinesOf(view));
  // Taking away the last link does not leave an empty view: it then counts as linked to the whole
  // model and draws what front draws.
  ASSERT_EQ(Run(R"(
view = make()
view.ReplaceLinks(0, [model.GetItem("Bolt.1")])
view.RemoveLinkAt(1)
assert view.GetLinkObjects(1) == [model]
view.UpdateView()
)"),
            "");
  EXPECT_EQ(LinesOf(LastView()), LinesOf(front));
}

TEST_F(ScriptedSheet, ViewsABodyInItsPart) {
  // Body, part and bolt, named from the inside out, make one link of three objects and not three
  // links. A path that stops at the part is refused, and so are a repeated bolt and a view. Links
  // are counted from 1, and refused calls leave the two links as they were.
  EXPECT_EQ(Run(R"(
bolt = model.GetItem("Bolt.1")
part = bolt.GetItem(1)
body = part.GetItem(1)
view = make()
view.ReplaceLinks(0, [body, part, bolt])
assert view.GetLinkObjectCount(1) == 3 and view.GetLinkObjects(1) == [body, part, bolt]
view.SetLink([model.GetItem("Bolt.2")])
assert view.GetLinkCount() == 2
refuses(view.ReplaceLinks, 0, [bolt, body, bolt])
refuses(view.ReplaceLinks, 0, [front])
refuses(view.SetLink, [bolt, bolt])
refuses(view.SetLink, [body, part])
refuses(view.GetLinkObjects, 3)
refuses(view.RemoveLinkAt, 0)
assert view.GetLinkCount() == 2
)"),
            "");
}

TEST_F(ScriptedSheet, WalksThroughLinks) {
  // GetNextLink needs GetFirstLink before it, and past the end it stays refused when asked again.
  // Copying keeps the order, and links copied onto themselves must not get lost.
  EXPECT_EQ(Run(R"(
bolts = [model.GetItem("Bolt.1"), model.GetItem("Bolt.2")]
links = make().GetViewLinks()
refuses(links.GetNextLink)
links.RemoveAllLinks()
for bolt in bolts: links.AddLink(bolt)
assert [links.GetFirstLink(), links.GetNextLink()] == bolts
refuses(links.GetNextLink)
refuses(links.GetNextLink)
refuses(links.AddLink, sheet)
others = make().GetViewLinks()
links.CopyLinksTo(others)
links.CopyLinksTo(links)
assert [others.GetFirstLink(), others.GetNextLink()] == bolts == [links.GetFirstLink(), links.GetNextLink()]
)"),
            "");
}

TEST_F(ScriptedSheet, PutsAViewOnAxesOfAPart) {
  const ExamplePart& part = assembly.bracketPart;
  const VekISpecObject_var axes = part.factory->CreateAxisSystem(part.body, {5, 6, 7});
  axes->SetDisplayName("Corner");
  VekISpecObject_var(part.part)->Update();
  // The axes are reached through product, part and body. The product goes first in the call, and
  // the other way round is refused.
  EXPECT_EQ(Run(R"(
bracket = model.GetItem("Bracket.1")
corner = bracket.GetItem(1).GetItem(1).GetItem("Corner")
view = make()
refuses(view.GetAxisSystemReference)
view.SetAxisSystemReference(bracket, corner)
assert view.GetAxisSystemReference() == (bracket, corner)
refuses(view.SetAxisSystemReference, corner, bracket)
)"),
            "");
  // The plane has its origin in coordinates of the assembly: 5, 6, 7 within the part become 25,
  // 26, 19.
  const VekMathPoint origin = VekIGenerSpec_var(LastView())->GetProjectionPlane().GetOrigin();
  EXPECT_LT(origin.DistanceTo({20 + 5, 20 + 6, 12 + 7}), 1e-6);  // where the bracket stands
}

// They serve before there is a view.
TEST_F(ScriptedSheet, FillsLinksThatNoViewHasYet) {
  const VekIDftGenViewLinks_var links = new VekDftGenTmpViewLinks;
  const VekIAGenerativeViewLinks_var scripted = links;
  ASSERT_TRUE(scripted);
  EXPECT_EQ(scripted->AddLink(VekIABase_var(assembly.root)), S_OK);
  VekIABase_var first;
  EXPECT_EQ(scripted->GetFirstLink(first.Receive()), S_OK);
  EXPECT_EQ(first, assembly.root);
}
