// The generative view as its clients see it.
#include <gtest/gtest.h>

#include "interfaces/view_feature.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/runtime/documents.h"
#include "tests/support/drawings.h"

namespace {

// The drawing comes first, then its view, then the feature that holds the view's parameters; each
// is built from the one before.
struct GenViewTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var front = drawing.AddView(100, 50, "Front");
  VekIDftGenView_var view = VekFields(front).GetFeature("HlrViewattr");
};

}  // namespace

// The same variables serve several getters, so the order of the calls matters: the raster mode
// leaves 3 in the number, and the 0 read after SetRasterLevels shows that it was really written.
TEST_F(GenViewTest, HandsItsParametersOn) {
  bool flag = false, light = false;
  int number = 0, otherNumber = 0;
  double x = 0, y = 0;
  EXPECT_EQ(view->IsWithoutProjection(&flag), S_OK);
  EXPECT_TRUE(flag);
  EXPECT_EQ(view->IsWithoutProjection(nullptr), E_INVALIDARG);
  EXPECT_EQ(view->SetHiddenLinesMode(true), S_OK);
  EXPECT_EQ(view->GetHiddenLinesMode(&flag), S_OK);
  EXPECT_TRUE(flag);
  EXPECT_EQ(view->SetDressUpMode("VekIDrwThread", false), S_OK);
  EXPECT_EQ(view->GetDressUpMode("VekIDrwThread", &flag), S_OK);
  EXPECT_FALSE(flag);
  EXPECT_EQ(view->SetDressUpMode("VekIDrwText", false), S_OK) << "callers don't look";
  EXPECT_EQ(view->SetWireframeModeA(2), S_OK);
  EXPECT_EQ(view->GetWireframeModeA(&number), S_OK);
  EXPECT_EQ(number, 2);
  EXPECT_EQ(view->SetGenerativeParametersMode(1), S_OK);
  EXPECT_EQ(view->SetRasterMode(3, true), S_OK);
  EXPECT_EQ(view->GetRasterMode(&number, &light), S_OK);
  EXPECT_EQ(number, 3);
  EXPECT_EQ(view->SetRasterLevels(0, 2), S_OK);
  EXPECT_EQ(view->GetRasterParameters(&number, &otherNumber, &x, &y), S_OK);
  EXPECT_EQ(number, 0);
  EXPECT_EQ(otherNumber, 2);
  // One missing output is enough for the whole call to be refused.
  EXPECT_EQ(view->GetRasterParameters(&number, nullptr, &x, &y), E_INVALIDARG);

  EXPECT_EQ(view->GetPosition(&x, &y), S_OK);
  // The position is the one given to AddView and passes through without arithmetic, so it is
  // compared exactly.
  EXPECT_EQ(x, 100);
  EXPECT_EQ(y, 50);
  VekIView_var own;
  // The way back from the parameters must lead to the very view they were taken from.
  EXPECT_EQ(view->GetDrawingView(VekIView::ClassId(), own.ReceiveAny()), S_OK);
  EXPECT_EQ(own, front);

  // This is another interface of the same feature; the override is off until someone asks for it.
  VekIDftInternalGenerSpec_var update = view;
  EXPECT_FALSE(update->GetGenRequestOverrideMode());
  update->SetGenRequestOverrideMode(true);
  EXPECT_TRUE(update->GetGenRequestOverrideMode());
}
