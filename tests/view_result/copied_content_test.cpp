// Sketches that copy a view, and follow it.
#include <gtest/gtest.h>

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/linked_sketches.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/sketch.h"
#include "tests/support/front_view.h"
#include "tests/support/settings.h"

namespace {

// Copies a view into a sketch that stays linked to it, and checks that the sketch has as many
// curves and filled areas as the view, and when it follows a change. The fixture adds an empty
// view to hold the copies beside the front view it inherits. A test changes the model or the
// settings first, has Update compute the front view again, and only then compares the sketch with
// it.
struct LinkedSketch : testing::Test, FrontViewFixture {
  template <class Interface>
  static int Count(const VekBaseUnknown_var& sketch) {
    int count = 0;
    // An element that does not answer to the interface becomes an empty handle, and is not
    // counted.
    for (const VekHandle<Interface> element : VekFields(sketch).GetFeatures(kViewElements))
      count += bool(element);
    return count;
  }
  void Update() const { VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1); }

  VekIView_var plain = AddView(300, 100, "Plain");
};

TEST_F(LinkedSketch, ShowsWhatTheViewShows) {
  VekListVal<VekMathPoint2D> profile;
  profile.Append(VekMathPoint2D(-50, 10));
  profile.Append(VekMathPoint2D(200, 10));
  VekIDftView_var section;
  views->CreateSectionView(100, 300, 0, profile, {0, 0, -1}, front, section.Receive(), "", 1, nullptr, 0);
  const int areas = VekGetGenerated<VekIHlrView>(section)->GetShapeList().Size();
  ASSERT_GT(areas, 2);
  for (const VekIDftView_var& view : {front, section}) {
    const VekIDrwSubSketchWithLink_var sketch = VekCopyViewWithLink(view, plain);
    ASSERT_TRUE(sketch);
    EXPECT_EQ(Count<VekI2DCurve>(sketch), CountLines(view));
    // Only the section cuts through material, so only its copy may have areas.
    EXPECT_EQ(Count<VekIDrwAreaFill>(sketch), view == section ? areas : 0);
    EXPECT_TRUE(sketch->IsUpToDate());
    VekIView_var linked;
    EXPECT_EQ(sketch->GetLinkedView(linked), S_OK);
    EXPECT_TRUE(linked == view);
  }
  EXPECT_FALSE(VekCopyViewWithLink(front, front)) << "it would show itself for ever";
}

TEST_F(LinkedSketch, ShowsBreaksAndRasterResults) {
  ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->AddBreak({40, 0}, {60, 0}, 0, true, false),
            S_OK);
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    VekIGenerSpec_var(front)->SetGenerationMode(mode);
    // The mode has to be in force and computed before the copy is made, which takes what the view
    // shows at that moment.
    Update();
    const VekIDrwSubSketchWithLink_var sketch = VekCopyViewWithLink(front, plain);
    EXPECT_EQ(VekGetGenerated<VekIHlrView>(front)->IsAResultHRV() == S_OK, mode == VekDrwApproximateMode);
    // The break has two borders, so a view of 20 lines has to give at least 22 curves.
    EXPECT_GE(Count<VekI2DCurve>(sketch), CountLines(front) + 2) << "where it was broken stands a line each";
  }
}

TEST_F(LinkedSketch, FollowsTheNextUpdate) {
  const VekIDrwSubSketchWithLink_var sketch = VekCopyViewWithLink(front, plain);
  const int before = Count<VekI2DCurve>(sketch);
  VekProductServices::Remove(assembly.firstBolt);
  Update();
  EXPECT_FALSE(sketch->IsUpToDate());
  EXPECT_EQ(Count<VekI2DCurve>(sketch), before) << "nobody wants it to follow";
  // Holds until the end of the test. The next update also has to catch up on the first bolt, which
  // the sketch missed while the setting was off.
  const TemporarySettings follow({{"DrwCopyViewWithLinks", 1}});
  VekProductServices::Remove(assembly.secondBolt);
  Update();
  EXPECT_TRUE(sketch->IsUpToDate());
  EXPECT_EQ(Count<VekI2DCurve>(sketch), CountLines(front));
  // Shows that the model really lost lines; otherwise equal counts would say nothing about
  // following.
  EXPECT_LT(CountLines(front), before);

  // Taken before the isolation, after which the view has no computed lines left to count.
  const int lines = CountLines(front);
  EXPECT_EQ(VekGetGenerated<VekIIsolate>(front)->Isolate(), S_OK);
  EXPECT_EQ(sketch->Synchronize(), S_OK);
  EXPECT_GE(Count<VekI2DCurve>(sketch), lines) << "plain lines are copied too";
  VekDibProtectedServices::DeleteSpecAndConnection(front);
  EXPECT_TRUE(sketch->IsUpToDate());
  EXPECT_GE(Count<VekI2DCurve>(sketch), lines) << "it keeps what it shows";
}

}  // namespace
