// Views that were cut loose from the model.
#include <gtest/gtest.h>

#include "platform/annotation/texts.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/undo.h"
#include "platform/products/assembly.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/sketch.h"
#include "tests/support/dump.h"
#include "tests/support/front_view.h"

namespace {

// Isolates views of a model and checks what still reaches them: updates and changes must not, one
// undo brings the link back, and views derived from an isolated one go on following the model.
// Isolate works on the generated feature of a view and hands back the elements created in its
// place. The tests compare the view before and after by its dump, its number of computed lines or
// the place of a point on the sheet. Whatever is to be compared is therefore recorded before the
// isolation.
struct IsolatedView : testing::Test, FrontViewFixture {
  static VekListValVekBaseUnknown_var Isolate(const VekIDftView_var& view) {
    VekListValVekBaseUnknown_var created;
    EXPECT_EQ(VekGetGenerated<VekIIsolate>(view)->Isolate(&created), S_OK);
    return created;
  }
  // The isolated view has not grown: those beside it stand elsewhere than beside one that has.
  static std::string WithoutPlace(const VekIDftView_var& view) {
    const std::string drawn = Dump(view);
    // Drops the first line of the dump and keeps the rest, starting with the line break. A dump
    // without any line break would make substr throw.
    return drawn.substr(drawn.find('\n'));
  }
  static void Update(const VekIDftView_var& view) {
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  }
};

TEST_F(IsolatedView, NoUpdateTouchesIt) {
  EXPECT_GT(Isolate(front).Size(), 10);
  VekProductServices::Remove(assembly.firstBolt);
  EXPECT_TRUE(IsUpToDate(front));
  const VekIDftGenViewUpdate_var update = VekGetGenerated<VekIDftGenViewUpdate>(front);
  for (int mode : {0, 1, 2}) {
    SCOPED_TRACE(mode);
    // 1 is a success other than S_OK, and every mode has to give it without bringing computed
    // lines back.
    EXPECT_EQ(update->UpdateView(mode), 1);
    EXPECT_EQ(update->RunUpdate(mode), 1);
    EXPECT_EQ(CountLines(front), 0);
  }
  const VekISpecObject_var feature = VekGetGenerated<VekISpecObject>(front);
  // Even a feature that is marked as out of date must not be computed again.
  feature->SetUpToDate(false);
  VekISpecObject_var(front)->Update();
  EXPECT_EQ(CountLines(front), 0);
  EXPECT_EQ(Isolate(front).Size(), 0) << "nothing is left to convert";
}

TEST_F(IsolatedView, OneUndoBringsBackTheViewThatFollows) {
  const std::string before = Dump(front);
  const int lines = CountLines(front);
  // Begin and Commit make the whole isolation one step, so that a single Undo takes all of it
  // back.
  VekUndoManager::Begin("Isolate");
  Isolate(front);
  VekUndoManager::Commit();
  EXPECT_EQ(CountLines(front), 0);
  VekUndoManager::Undo();
  EXPECT_EQ(Dump(front), before);
  EXPECT_EQ(VekIView_var(front)->GetViewKind(), 0);
  // An equal dump only shows that the view looks as before. That it loses lines with the bolt
  // shows that it is tied to the model again.
  VekProductServices::Remove(assembly.firstBolt);
  Update(front);
  EXPECT_LT(CountLines(front), lines);
}

TEST_F(IsolatedView, RefusesWhatWouldNotShow) {
  // This view stays linked and gets a breakout of its own, so that there is something to copy to
  // the isolated one.
  const VekIDftView_var other = NewView(400, 100, Front());
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewModification>(other)->AddBreakoutFromPolygon(
                {{0, 0}, {20, 0}, {20, 20}},
                VekMathPlane(VekMathPoint(0, 5, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)), true),
            S_OK);
  Isolate(front);
  const VekIDftGenViewModification_var change = VekGetGenerated<VekIDftGenViewModification>(front);
  // Counted after the isolation, which creates elements itself. The refused calls must not leave
  // any behind, whether they were asked to update at once or not.
  const int elements = VekFields(front).GetFeatures(kViewElements).Size();
  for (const bool update : {false, true}) {
    EXPECT_TRUE(FAILED(change->AddBreak({20, 0}, {40, 0}, 0, update, false)));
    EXPECT_TRUE(FAILED(change->AddBreakoutFromPolygon({{0, 0}, {20, 0}, {20, 20}}, VekMathPlane(), update)));
    EXPECT_TRUE(FAILED(change->ClipByCircle(0, {20, 10}, 10, update)));
    EXPECT_TRUE(FAILED(change->SetBox3D({}, {50, 0, 0}, {0, 50, 0}, {0, 0, 50}, update)));
    EXPECT_TRUE(FAILED(change->ChangeProjectionPlane(VekMathPlane(), update, false)));
    const auto source = VekGetGenerated<VekIDftGenViewModification>(other);
    EXPECT_TRUE(FAILED(source->CopyBreakoutsTo(VekIView_var(front), update)));
    EXPECT_TRUE(FAILED(source->CopyGraphicOverloadsTo(front, update)));
    EXPECT_TRUE(FAILED(source->ChangeCreationOrigin(front, update)));
  }
  EXPECT_EQ(VekFields(front).GetFeatures(kViewElements).Size(), elements);
  EXPECT_EQ(VekFields(front).GetFeatures("Operator").Size(), 0);
}

TEST_F(IsolatedView, StaysWhenTheViewThatItWasTakenFromTurns) {
  VekIDftView_var side;
  ASSERT_EQ(
      views->CreateProjectionView(300, 100, {1, 0, 0}, front, side.Receive(), "", 1, nullptr, nullptr, 0),
      S_OK);
  const VekIDrwText_var note = VekIDrwAnnotationFactory_var(side)->CreateText(30, 40, "Note");
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewModification>(side)->AddBreak({-40, 0}, {-20, 0}, 0, true, false),
            S_OK);
  // Where a point of the model lands on the sheet, break included; recorded while the view is
  // still linked.
  const VekMathPoint2D before = OnSheet(side, {10, 20, 30});
  Isolate(side);
  EXPECT_TRUE(VekGetGenerated<VekISpecObject>(side)->IsUpToDate());
  EXPECT_EQ(
      VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(VekMathPlane(), true, false),
      S_OK);
  double x = 0, y = 0;
  note->GetPosition(x, y);
  // Compared exactly, since the text must not have been moved at all.
  EXPECT_EQ(std::pair(x, y), std::pair(30.0, 40.0));
  EXPECT_NEAR(OnSheet(side, {10, 20, 30}).DistanceTo(before), 0, 1e-6);
}

// Both sheets get the same change of the model; the mother view was isolated on one of them.
TEST_F(IsolatedView, ViewsTakenFromItStillFollow) {
  // A second sheet with a model of its own, on which nothing is isolated, shows what the derived
  // views should look like.
  const FrontViewFixture followed;
  const auto derive = [](const FrontViewFixture& f) {
    // The entries are two kinds of detail at 0 and 1, a section at 2 and a projection at 3.
    std::vector<VekIDftView_var> derived(4);
    for (const int kind : {0, 1})
      f.views->CreateDetailViewFromCircle(300, 100, kind, {20, 10}, 25, f.front, derived[kind].Receive(), "",
                                          1, nullptr, 0);
    VekListVal<VekMathPoint2D> profile;
    profile.Append(VekMathPoint2D(20, -50));
    profile.Append(VekMathPoint2D(20, 100));
    f.views->CreateSectionView(100, 300, 0, profile, {1, 0, 0}, f.front, derived[2].Receive(), "", 1, nullptr,
                               0);
    f.views->CreateProjectionView(300, 300, {1, 0, 0}, f.front, derived[3].Receive(), "", 1, nullptr, nullptr,
                                  0);
    return derived;
  };
  const std::vector<VekIDftView_var> mine = derive(*this), others = derive(followed);
  // Both sheets have to agree at the start, so that a later difference can only come from the
  // isolation.
  for (std::size_t i = 0; i < mine.size(); ++i) EXPECT_EQ(Dump(mine[i]), Dump(others[i])) << i;
  Isolate(front);
  for (const FrontViewFixture* f : {static_cast<const FrontViewFixture*>(this), &followed}) {
    VekFields(f->assembly.bracketPart.plate).SetDouble("Length", 15);
    const_cast<Bracket&>(f->assembly.bracketPart).Update();
    Update(f->front);
  }
  for (std::size_t i = 0; i < mine.size(); ++i) {
    SCOPED_TRACE(i);
    // The change of the model reaches the derived view even though its mother view no longer
    // follows.
    EXPECT_FALSE(IsUpToDate(mine[i]));
    Update(mine[i]);
    Update(others[i]);
    EXPECT_TRUE(IsUpToDate(mine[i]));
    EXPECT_EQ(WithoutPlace(mine[i]), WithoutPlace(others[i]));
  }
  // The projection has to keep the height of its mother view on the sheet, although that one did
  // not change with the plate.
  EXPECT_NEAR(OnSheet(mine[3], {}).GetY(), OnSheet(front, {}).GetY(), 1e-6) << "they still stand in line";
}

}  // namespace
