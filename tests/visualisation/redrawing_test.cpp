// What is displayed hears of changes that come from elsewhere: from settings, and from undo.
#include <gtest/gtest.h>

#include "platform/drafting/callouts.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/features/fields.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

namespace {

struct RedrawingTest : testing::Test {
  RedrawingTest() {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, start[] = {-5, 30},
                 end[] = {105, 30};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
    VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    VekIGenerSpec_var(view)->CreateSection(sketch, 0, 0, {0, 1, 0}, parent, 0, nullptr, nullptr);
    section = VekIGenerSpec_var(view)->GetSection();
  }
  // How often something is to be displayed anew.
  void Count(VekBaseUnknown* object, int& count) {
    VekIModelEvents_var events = object;
    ASSERT_TRUE(events);
    AddCallback(listener, events->GetDispatcher(), events->GetDispatcher()->GetConnexion(),
                [&](const VekUnicodeString&, void*, VekNotification*, void*, int) { ++count; });
  }

  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(0, 0, "Top"), view = drawing.AddView(100, 100, "Section");
  VekISpecObject_var section;
  VekBaseUnknown_var listener = new VekObject("Listener");
};

}  // namespace

TEST_F(RedrawingTest, SettingsRedrawWhatTheyConcern) {
  constexpr int kIsOn = 0, kHasColor = 1, kColor = 2, kShowsHatching = 5, kHatching = 6;
  Bracket bracket;
  const PartInProduct product(bracket);
  const ChangedView shown(view, product.root);
  for (int time = 0; time < 2; ++time) VekI2DGeoVisu_var(view)->BuildRep()->Destroy();
  const auto shapes = shown.Feature()->GetShapeList();
  ASSERT_GE(shapes.Size(), 1);
  int ofView = 0, ofShape = 0;
  Count(shown.Feature(), ofView);
  Count(shapes[1], ofShape);
  const auto change = [&](int setting, int value) {
    ofView = ofShape = 0;
    VekChangeDraftingSetting(drawing.document, setting, value);
    return std::pair(ofView, ofShape);
  };
  change(kIsOn, 1);
  const std::pair nothing(0, 0), justView(1, 0), shapeInView(1, 1);
  EXPECT_EQ(change(kShowsHatching, 1), shapeInView);
  EXPECT_EQ(change(kHatching, 2), shapeInView);
  EXPECT_EQ(change(kHatching, 2), nothing);
  EXPECT_EQ(change(kHasColor, 1), justView);
  EXPECT_EQ(change(kColor, 0x102030), justView);
  EXPECT_EQ(change(kIsOn, 0), std::pair(2, 1));
  EXPECT_EQ(change(kColor, 0x203040), nothing);
}

TEST_F(RedrawingTest, MarksFollowWhatUndoMadeOfTheirOperator) {
  int ofMark = 0;
  parent->CreateCallout(section);
  VekUndoManager::Begin("Cut");
  VekFields(section).SetInteger("Type", 1);
  VekUndoManager::Commit();
  Count(parent->GetCallouts()[1], ofMark);
  VekUndoManager::Undo();
  EXPECT_GT(std::exchange(ofMark, 0), 0);
  VekUndoManager::Redo();
  EXPECT_GT(ofMark, 0);
}
