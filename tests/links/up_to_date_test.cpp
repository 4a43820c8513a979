// Whether a view knows that something which it shows has changed, and only then.
#include <gtest/gtest.h>

#include <filesystem>

#include "host/examples.h"
#include "links/update_stamps.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"
#include "view_feature/hlr_view.h"

VEK_MODULE()

namespace {

// Asks the implementation behind the view whether its time stamps are equal. The view must be a
// generated one implemented by VekHlrView, because the cast is used without a test.
bool IsCurrent(const VekIView_var& view) {
  return VekSysDynamicCast<VekHlrView>(GenerationOf(view)->GetImpl(1))->AreTSEqual();
}

// Kept apart from the test fixture so that the test of reopening can hold one in a block and let
// go of it before the files are read.
struct DrawnAssembly {
  // A view of these objects as if it had just been computed.
  VekIView_var Show(std::initializer_list<VekBaseUnknown_var> objects) {
    VekIView_var view = drawing.AddView(100, 100, "View");
    for (const VekBaseUnknown_var& object : objects) EXPECT_EQ(LinksOf(view)->AddPositiveLink(object), S_OK);
    // Stores the stamp of the present state without computing any geometry. The check after it
    // makes sure that a view which is out of date later has become so by a change.
    EXPECT_EQ(LinksOf(view)->ValuateDocStamp(), S_OK);
    EXPECT_TRUE(IsCurrent(view));
    return view;
  }
  void Enlarge(const char* attribute, const VekISpecObject_var& feature, ExamplePart& part) {
    // Adding to the present value makes each call a real change, even when the same attribute was
    // enlarged before. The part is then updated, so the change has taken effect before a stamp is
    // compared.
    VekFields(feature).SetDouble(attribute, VekFields(feature).GetDouble(attribute) + 1);
    part.Update();
  }
  // Gives the occurrence below the root, whereas a member such as assembly.bracket is the instance
  // itself. Views can be linked to either.
  VekBaseUnknown_var At(std::initializer_list<VekIPrdObject_var> path) {
    return FindOccurrence(assembly.root, path);
  }

  Assembly assembly;
  DrawingFixture drawing;
};
struct UpToDateTest : testing::Test, DrawnAssembly {};

}  // namespace

TEST_F(UpToDateTest, FollowsWhatItShows) {
  // The views called bracket and instance show the same thing, one through the occurrence and one
  // through the instance, so both are held against one column of the table.
  VekIView_var whole = Show({assembly.root}), bracket = Show({At({assembly.bracket})}),
               instance = Show({assembly.bracket}), bolt = Show({At({assembly.firstBolt})}),
               several = Show({At({assembly.base}), At({assembly.secondBolt})});
  VekMathTransformation moved;
  VekIMovable_var(assembly.secondBolt)->GetPosition(moved);
  // Shifts the second bolt by 5 along z from where it stands. The matrix is worked out before the
  // table, so no earlier row has touched the position.
  moved = VekMathTransformation(VekMathVector(0, 0, 5)) * moved;

  // The columns tell which views remain current. Enlarging the bolt part reaches both bolts, so
  // the view of the first and the one with the second go out of date. Moving the second bolt
  // leaves the view of the first current. Taking out the first leaves the view of base and second
  // bolt current.
  struct {
    const char* what;
    std::function<void()> change;
    bool whole, bracket, bolt, several;
  } cases[] = {
      {"nothing", [] {}, true, true, true, true},
      {"a hole of the bracket", [&] { Enlarge("Diameter", assembly.bracketPart.hole, assembly.bracketPart); },
       false, false, true, true},
      {"the part that is used twice", [&] { Enlarge("Length", assembly.boltPart.shaft, assembly.boltPart); },
       false, true, false, false},
      {"the place of one bolt", [&] { VekProductServices::SetPosition(assembly.secondBolt, moved); }, false,
       true, true, false},
      {"an instance taken out", [&] { VekProductServices::Remove(assembly.firstBolt); }, false, true, false,
       true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The changes add up, since the rows work on one assembly. Removing the bolt comes last
    // because earlier rows still need it.
    c.change();
    EXPECT_EQ(IsCurrent(whole), c.whole);
    EXPECT_EQ(IsCurrent(bracket), c.bracket);
    EXPECT_EQ(IsCurrent(instance), c.bracket);
    EXPECT_EQ(IsCurrent(bolt), c.bolt);
    EXPECT_EQ(IsCurrent(several), c.several);
    // Stamps the views anew, so that the next row measures its own change only.
    for (const VekIView_var& view : {whole, bracket, instance, bolt, several})
      LinksOf(view)->ValuateDocStamp();
  }
}

TEST_F(UpToDateTest, WhatIsHiddenDoesNotCount) {
  // The field looks tells whether hidden parts are left out. The version decides it, but an older
  // view can be made to do so by its algorithms: 6212000 with 0 counts hidden parts, with 2 it
  // does not.
  struct {
    const char* name;
    int version, algorithms;
    bool looks;
  } cases[] = {{"older view", 6212000, 0, false},
               {"older view that was told to", 6212000, 2, true},
               {"view of today", 6422014, 0, true}};
  VekVisPropertiesValues hidden;
  hidden.SetShowAttr(VekHidden);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Computes the stamp of the whole product afresh on each call, with the version and algorithms
    // of the case; no view is involved.
    auto stamp = [&] {
      return VekDftGenUpdateStampServices::GetGlobalUpdateStamp(assembly.root, vekDftGenRepPolicy(2), nullptr,
                                                                c.version, c.algorithms);
    };
    const int whole = stamp();
    VekProductServices::SetLooks(assembly.bracket, hidden);
    const int rest = stamp();
    EXPECT_NE(rest, whole) << "who hides something changes the product";
    Enlarge("Diameter", assembly.bracketPart.hole, assembly.bracketPart);
    // The hidden bracket has just changed. Where looks are respected the stamp stays as it was,
    // otherwise it moves.
    EXPECT_EQ(stamp() == rest, c.looks);
    Enlarge("Length", assembly.boltPart.shaft, assembly.boltPart);
    // The bolts are still visible, so their change has to show in each case. Without this, a stamp
    // that had stopped following anything would pass.
    EXPECT_NE(stamp(), rest);
    // Shows the bracket again for the next case. The enlarged sizes stay, which does no harm as a
    // case compares only its own stamps.
    VekProductServices::SetLooks(assembly.bracket, {});
  }
}

TEST_F(UpToDateTest, HiddenInstanceOfAView) {
  VekVisPropertiesValues hidden;
  hidden.SetShowAttr(VekHidden);
  VekIView_var whole = Show({assembly.root});
  VekProductServices::SetLooks(assembly.bracket, hidden);
  EXPECT_FALSE(IsCurrent(whole)) << "the bracket is gone from the view";
  // Accepts the state with the bracket hidden. From here its hole may change unnoticed, while a
  // change of the visible bolts still counts.
  LinksOf(whole)->ValuateDocStamp();
  Enlarge("Diameter", assembly.bracketPart.hole, assembly.bracketPart);
  EXPECT_TRUE(IsCurrent(whole));
  Enlarge("Length", assembly.boltPart.shaft, assembly.boltPart);
  EXPECT_FALSE(IsCurrent(whole));
}

TEST_F(UpToDateTest, ReroutedLinks) {
  VekIView_var view = Show({At({assembly.firstBolt})});
  VekIDftGenViewLinks_var links = LinksOf(view);
  VekIDftGenViewLinks::Links bracket;
  // Borrows the links of a second view that shows the bracket, so no link has to be built by hand.
  LinksOf(Show({At({assembly.bracket})}))->GetPositiveLinks(bracket);
  EXPECT_EQ(links->ReplacePositiveLinks(bracket), S_OK);
  // The stored stamp still belongs to the bolt, so exchanging the links alone puts the view out of
  // date. After the new stamp the view follows the bracket and no longer the bolt.
  EXPECT_FALSE(IsCurrent(view));
  links->ValuateDocStamp();
  Enlarge("Length", assembly.boltPart.shaft, assembly.boltPart);
  EXPECT_TRUE(IsCurrent(view));
  Enlarge("Diameter", assembly.bracketPart.hole, assembly.bracketPart);
  EXPECT_FALSE(IsCurrent(view));
}

TEST(UpToDate, AfterSavingAndReopening) {
  std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "up_to_date";
  // The folder has a fixed name, so files left by an earlier run are removed first.
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  auto path = [&](const char* name) { return VekUnicodeString((folder / name).string()); };
  {
    DrawnAssembly drawn;
    Assembly& assembly = drawn.assembly;
    drawn.Show({assembly.root});
    drawn.Show({drawn.At({assembly.bracket})});
    drawn.Show({drawn.At({assembly.firstBolt})});
    // Each document is saved after those it refers to: the parts, then the assembly, then the
    // drawing.
    assembly.bracketPart.document->Save(path("bracket.part"));
    assembly.boltPart.document->Save(path("bolt.part"));
    assembly.basePart.document->Save(path("base.part"));
    assembly.document->Save(path("assembly.product"));
    drawn.drawing.document->Save(path("drawing"));
  }
  VekDocument_var document = VekDocument::Open(path("drawing"));
  std::vector<VekIView_var> views;
  // Sheets count from 1. Views without a generation object are skipped; the three that remain are
  // expected in the order in which they were made: whole, bracket, first bolt.
  for (const VekIView_var view : VekISheet_var(VekGetDrawing(document)->GetSheets()[1])->GetViews())
    if (GenerationOf(view)) views.push_back(view);
  // Stops the test here if the number is wrong, because the views are reached by index below.
  ASSERT_EQ(views.size(), 3u);
  for (const VekIView_var& view : views) EXPECT_TRUE(IsCurrent(view));

  VekDocument_var bolt = VekDocument::Open(path("bolt.part"));
  VekISpecObject_var part = VekIPrtContainer_var(bolt->GetSpecContainer())->GetPart();
  VekListValVekISpecObject_var features;
  VekDbiProtectedServices::GetAllChildrenLike(part, "VekISpecObject", features);
  // The handle to the shaft went with the first block, so the feature is found by having a length.
  // The value 40 must differ from the saved one, or nothing would have changed.
  for (const VekISpecObject_var& feature : features)
    if (VekFields(feature).IsSet("Length")) VekFields(feature).SetDouble("Length", 40);
  part->Update();
  // The bolt part was opened on its own, yet the reopened views of the whole and of the first bolt
  // notice its change. The bracket's view does not.
  EXPECT_FALSE(IsCurrent(views[0]));
  EXPECT_TRUE(IsCurrent(views[1]));
  EXPECT_FALSE(IsCurrent(views[2]));
}
