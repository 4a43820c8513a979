// Clippings, breakouts, boxes and breaks that are copied from one view into another.
#include <gtest/gtest.h>

#include <functional>

#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "tests/support/copied_views.h"
#include "tests/support/dump.h"
#include "tests/support/front_view.h"

namespace {

using Polygon = VekListVal<VekMathPoint2D>;

// Views from the front are expected to have equal lines wherever they stand, so the lines of the
// untouched second view serve as the reference for the others too. The member whole must stay
// declared after second, from which it is initialised.
struct CopiedOperatorsTest : testing::Test, FrontViewFixture {
  static VekMathPlane Above() { return {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)}; }
  static VekMathPlane Middle() {
    return {VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)};
  }
  static Polygon Spot() { return {{20, -30}, {50, -30}, {50, 80}, {20, 80}}; }
  static VekIDftGenViewModification_var Change(const VekIDftView_var& view) {
    return VekGetGenerated<VekIDftGenViewModification>(view);
  }
  // Without where it stands on the sheet.
  static std::string Lines(const VekIDftView_var& view) {
    const std::string text = Dump(view);
    return text.substr(text.find('\n'));
  }
  // Pasting and cutting leave a view out of date, so its lines must be computed anew before they
  // are compared.
  static std::string Updated(const VekIDftView_var& view) {
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    return Lines(view);
  }
  static VekListValVekISpecObject_var OperatorsOf(const VekIDftView_var& view) {
    return VekFields(view).GetFeatures("Operator");
  }
  // Of a broken view its last break.
  static VekISpecObject_var LastOperator(const VekIDftView_var& view) {
    // These lists count from 1, so the last element is at Size(). The view must have at least one
    // operator.
    const VekISpecObject_var last = OperatorsOf(view)[OperatorsOf(view).Size()];
    // The breaks of a view sit together in one operator, but are copied one by one. For the other
    // kinds this list is empty and the operator itself is taken.
    const VekListValVekISpecObject_var breaks = VekFields(last).GetFeatures("BrokenLn");
    return breaks.Size() ? breaks[breaks.Size()] : last;
  }
  static bool PasteLast(const VekIDftView_var& from, const VekIDftView_var& into) {
    return PasteInto(into, CopyOut({LastOperator(from)})).size() == 1;
  }
  // Describes the features of the whole container, so that comparing two dumps reveals anything a
  // refused paste has left in the document.
  std::string Features() const {
    return VekHandle<VekFeatureContainer>(document->GetSpecContainer())->Dump();
  }

  VekIDftView_var second = NewView(100, 250, Front()), above = NewView(300, 100, Above());
  const std::string whole = Lines(second);
};

// Pairs a label for the trace with a function that applies one kind of change to a view. The
// constants below merely store these functions; no view is touched before a test calls make.
struct Operator {
  const char* name;
  std::function<HRESULT(const VekIDftView_var&)> make;
};
const Operator kBreakout{"breakout",
                         [](const VekIDftView_var& view) {
                           return CopiedOperatorsTest::Change(view)->AddBreakoutFromPolygon(
                               CopiedOperatorsTest::Spot(), CopiedOperatorsTest::Middle(), true);
                         }},
    kClipping{"clipping",
              [](const VekIDftView_var& view) {
                return CopiedOperatorsTest::Change(view)->ClipByPolygon(0, CopiedOperatorsTest::Spot(), true);
              }},
    kQuickClipping{"quick clipping",
                   [](const VekIDftView_var& view) {
                     return CopiedOperatorsTest::Change(view)->ClipByCircle(1, {30, 20}, 15, true);
                   }},
    kBreak{"break",
           [](const VekIDftView_var& view) {
             // Takes out the strip from x = 60 to 90. The cases with other breaks below are laid
             // out around these two numbers.
             return CopiedOperatorsTest::Change(view)->AddBreak({60, 0}, {90, 0}, 0, true, true);
           }},
    kBox{"3D box", [](const VekIDftView_var& view) {
           return CopiedOperatorsTest::Change(view)->SetBox3D({10, -10, -50}, {50, 0, 0}, {0, 90, 0},
                                                              {0, 0, 150}, true);
         }};

}  // namespace

TEST_F(CopiedOperatorsTest, DoInTheirNewViewWhatTheyDidInTheFirst) {
  for (const Operator& one : {kBreakout, kClipping, kQuickClipping, kBreak, kBox}) {
    SCOPED_TRACE(one.name);
    front = NewView(100, 100, Front());
    ASSERT_EQ(one.make(front), S_OK);
    const std::string changed = Lines(front);
    // If the operator had no effect, the comparisons below would hold without proving anything.
    ASSERT_NE(changed, whole);
    ASSERT_EQ(VekUndoManager::Begin("Paste"), S_OK);
    EXPECT_TRUE(PasteLast(front, second));
    EXPECT_FALSE(IsUpToDate(second));
    EXPECT_EQ(Updated(second), changed);
    // The update belongs to the same transaction as the paste, so Undo and Redo bring back the
    // lines without another update.
    ASSERT_EQ(VekUndoManager::Commit(), S_OK);
    EXPECT_EQ(OperatorsOf(second).Size(), 1);

    ASSERT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(Lines(second), whole);
    ASSERT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_EQ(Lines(second), changed);
    // Leaves the second view without operators for the next pass of the loop.
    VekUndoManager::Undo();
    EXPECT_EQ(Updated(front), changed) << "the first view kept its own";

    const DrawingFixture other;
    // NewView puts its view on the sheet held in views. It must be set back afterwards, because
    // the other drawing lives just until the end of this pass.
    views = other.sheet;
    const VekIDftView_var away = NewView(100, 100, Front());
    views = sheet;
    EXPECT_TRUE(PasteLast(front, away));
    EXPECT_EQ(Updated(away), changed) << "in another drawing";
  }
}

// What goes leaves nothing behind, and the view as it was.
TEST_F(CopiedOperatorsTest, GoWhereTheyDontFit) {
  const VekMathPlane rear(VekMathPoint(), VekMathVector(-1, 0, 0), VekMathVector(0, 0, 1));
  const auto farOff = [&] {
    const VekIDftView_var view = NewView(300, 250, Front());
    // With the origin at x = -200, what lay at 60 in the view now lies at 260, so a break from 60
    // to 90 misses the part.
    VekIGenerSpec_var(view)->SetProjectionPlane(
        {VekMathPoint(-200, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)});
    Updated(view);
    return view;
  };
  const auto turned = [&] { return NewView(300, 250, rear); };
  // Uses each number for both coordinates, so the same call gives a strip in either direction.
  const auto broken = [&](double from, double to, int direction) {
    const VekIDftView_var view = NewView(300, 250, Front());
    EXPECT_EQ(Change(view)->AddBreak({from, from}, {to, to}, direction, true, true), S_OK);
    return view;
  };
  // Hands back the view it was given, so it can be wrapped around the other helpers.
  const auto clipped = [&](const VekIDftView_var& view) {
    Change(view)->ClipByPolygon(0, {{-20, -20}, {20, -20}, {20, 20}, {-20, 20}}, true);
    return view;
  };
  const auto isolated = [&] {
    const VekIDftView_var view = NewView(300, 250, Front());
    VekFields(view).SetInteger("ViewKind", 1);
    return view;
  };
  const auto approximate = [&](const VekMathPlane& plane) {
    const VekIDftView_var view = NewView(300, 250, plane);
    VekIGenerSpec_var(view)->SetGenerationMode(VekDrwApproximateMode);
    return view;
  };
  // The first case pastes into this view, which therefore ends up with two breakouts.
  kBreakout.make(front);
  // The operators are counted after the attempt, refused or not. An accepted break leaves one,
  // since it joins the existing operator, and an accepted clipping leaves one, since it replaces
  // the old. Against the copied break from 60 to 90, those at 100 to 120 and 20 to 40 are clear,
  // while 80 to 120 overlaps it.
  const struct {
    const char* name;
    const Operator& one;
    VekIDftView_var into;
    bool fits;
    int operators;
  } cases[] = {{"a second breakout", kBreakout, front, true, 2},
               {"a breakout from the side", kBreakout, above, true, 1},
               {"the same on a grid", kBreakout, approximate(Above()), false, 0},
               {"from the front on a grid", kBreakout, approximate(Front()), true, 1},
               {"a breakout in an isolated view", kBreakout, isolated(), false, 0},
               {"a second clipping", kClipping, clipped(NewView(300, 250, Front())), true, 1},
               {"a second clipping from the side", kClipping, clipped(turned()), false, 1},
               {"the first clipping from the side", kClipping, turned(), true, 1},
               {"a clipping in a broken view", kClipping, broken(60, 90, 0), false, 1},
               {"a break before another one", kBreak, broken(100, 120, 0), true, 1},
               {"a break behind another one", kBreak, broken(20, 40, 0), true, 1},
               {"a break that touches another one", kBreak, broken(80, 120, 0), false, 1},
               {"a break across another one", kBreak, broken(5, 15, 1), false, 1},
               {"a break beside the view", kBreak, farOff(), false, 0},
               {"a break in a clipped view", kBreak, clipped(NewView(300, 250, Front())), false, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekIDftView_var source = NewView(500, 100, Front());
    ASSERT_EQ(c.one.make(source), S_OK);
    const VekListValVekBaseUnknown_var copied = CopyOut({LastOperator(source)});
    // Taken after the source view and the copy are made, so that a difference can come from the
    // paste alone.
    const std::string features = Features();
    // The flag counts as 1 or 0, the number of features that should arrive.
    EXPECT_EQ(PasteInto(c.into, copied).size(), c.fits);
    EXPECT_EQ(OperatorsOf(c.into).Size(), c.operators);
    // Checks both ways: an accepted paste must change the features, a refused one must leave them
    // exactly as they were.
    EXPECT_EQ(Features() == features, !c.fits);
  }
}

TEST_F(CopiedOperatorsTest, AClippingTakesThePlaceOfTheOldOne) {
  ASSERT_EQ(kClipping.make(front), S_OK);
  ASSERT_EQ(kQuickClipping.make(second), S_OK);
  // The old clipping is of the other kind, a circle instead of a polygon, and is replaced all the
  // same.
  EXPECT_TRUE(PasteLast(front, second));
  EXPECT_EQ(OperatorsOf(second).Size(), 1);
  EXPECT_EQ(Updated(second), Lines(front));
}
TEST_F(CopiedOperatorsTest, MoveWhenTheyAreCut) {
  for (const Operator& one : {kBreakout, kClipping, kQuickClipping, kBreak, kBox}) {
    SCOPED_TRACE(one.name);
    front = NewView(100, 100, Front());
    ASSERT_EQ(one.make(front), S_OK);
    const std::string changed = Lines(front);
    ASSERT_EQ(VekUndoManager::Begin("Cut and paste"), S_OK);
    const VekISpecObject_var cut = LastOperator(front);
    // The copy has to be made before the removal, while the operator is still in its view.
    const VekListValVekBaseUnknown_var copied = CopyOut({cut});
    EXPECT_EQ(
        VekICutAndPastable_var(document->GetSpecContainer())->Remove({VekBaseUnknown_var(cut)}, nullptr), 1);
    EXPECT_EQ(PasteInto(second, copied).size(), 1u);
    EXPECT_FALSE(IsUpToDate(front));
    EXPECT_EQ(Updated(front), whole);
    EXPECT_EQ(Updated(second), changed);
    ASSERT_EQ(VekUndoManager::Commit(), S_OK);
    // A single step takes back the removal, the paste and both updates, which also leaves the
    // second view clean for the next pass.
    ASSERT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(Lines(front), changed);
    EXPECT_EQ(Lines(second), whole);
  }
}

TEST_F(CopiedOperatorsTest, BreaksComeTogether) {
  ASSERT_EQ(kBreak.make(front), S_OK);
  // Lies before the first break, 20 to 40 against 60 to 90, and joins it in the same operator,
  // which is why the first element below holds both.
  ASSERT_EQ(Change(front)->AddBreak({20, 0}, {40, 0}, 0, true, true), S_OK);
  const VekISpecObject_var broken = OperatorsOf(front)[1];
  EXPECT_EQ(PasteInto(second, CopyOut({broken})).size(), 0u) << "they are copied one by one";
  EXPECT_EQ(Updated(second), whole);
  const VekListValVekISpecObject_var breaks = VekFields(broken).GetFeatures("BrokenLn");
  // Passing the breaks themselves instead of their operator makes both arrive, in one paste.
  EXPECT_EQ(PasteInto(second, CopyOut({breaks.begin(), breaks.end()})).size(), 2u);
  EXPECT_EQ(Updated(second), Lines(front));
}
