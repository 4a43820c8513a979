// Views that are clipped, opened, and limited to a box; what can't be done leaves the drawing as it was.
#include <gtest/gtest.h>

#include "interfaces/view_creation.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "tests/support/dump.h"
#include "tests/support/front_view.h"

namespace {

using Polygon = VekListVal<VekMathPoint2D>;

// Both handles refer to the front view that the base fixture has built before these members are
// initialised. They stay with that view: a test that put another view into front would have to
// fetch them again.
struct ClippingTest : testing::Test, FrontViewFixture {
  VekIDftGenViewModification_var change = VekGetGenerated<VekIDftGenViewModification>(front);
  VekIGenerSpec_var parameters = front;

  // Unites the 2D boxes of the view's draw items, so a clipping shows up as an edge of the result
  // that has moved in to the profile.
  VekMathBox2D Shown(const VekIDftView_var& view) const {
    VekMathBox2D box;
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList())
      box.AddBox(item->Get2DBox());
    return box;
  }
  // Without where it stands on the sheet.
  static std::string Lines(const VekIDftView_var& view) {
    const std::string text = Dump(view);
    // Cuts off the first line of the dump and keeps the line break. A dump without a line break
    // would make substr throw, as npos lies beyond the end.
    return text.substr(text.find('\n'));
  }
  int CountFeatures() const {
    return VekICompoundContainer_var(document)
               ? document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size()
               : 0;
  }
  // Draws a line between neighbouring corners and does not close the chain: three corners give two
  // lines. With u along x and v along z, a corner (30, 20) lies at (30, 0, 20) in space.
  VekISketch_var Sketch(const std::vector<VekMathPoint2D>& corners) const {
    const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 0, 1};
    VekISketch_var sketch = VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
    for (std::size_t i = 1; i < corners.size(); ++i) {
      const double start[] = {corners[i - 1].GetX(), corners[i - 1].GetY()},
                   end[] = {corners[i].GetX(), corners[i].GetY()};
      VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    }
    return sketch;
  }
  static VekMathPlane Middle() {
    return {VekMathPoint(0, 50, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)};
  }
};

}  // namespace

TEST_F(ClippingTest, OnlyWhatLiesInTheProfileIsLeft) {
  const std::string whole = Dump(front);
  // The last argument true brings the view up to date within the call, so its lines can be
  // measured at once.
  EXPECT_EQ(change->ClipByPolygon(0, Polygon{{20, -50}, {70, -50}, {70, 90}, {20, 90}}, true), S_OK);
  EXPECT_NEAR(Shown(front).GetXMin(), 20, 0.01);
  EXPECT_NEAR(Shown(front).GetXMax(), 70, 0.01);
  EXPECT_EQ(change->ClipByCircle(0, {0, 0}, 10, false), E_FAIL) << "it is clipped already";
  EXPECT_EQ(change->RemoveClipping(true), S_OK);
  EXPECT_EQ(Dump(front), whole);
  EXPECT_EQ(change->RemoveClipping(false), S_OK);
  EXPECT_TRUE(IsUpToDate(front)) << "there was nothing to remove";

  // With false the view is merely marked as out of date, hence the UpdateView before measuring.
  // The right edge is then 50 + 15 = 65.
  EXPECT_EQ(change->ClipByCircle(0, {50, 10}, 15, false), S_OK);
  EXPECT_FALSE(IsUpToDate(front));
  VekIDetail_var detail = parameters->GetDetail();
  EXPECT_EQ(detail->IsClipping(), S_OK);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_NEAR(Shown(front).GetXMax(), 65, 0.01);
  VekMathPoint center;
  double radius = 0;
  EXPECT_EQ(parameters->GetDetailCircle(0, &center, &radius, nullptr, nullptr, nullptr), S_OK);
  // The height in the view is z in space, so the centre (50, 10) comes back as (50, 0, 10).
  EXPECT_LT(center.DistanceTo({50, 0, 10}), 1e-9);
  // The profile that defines a detail view is none to be removed.
  detail->UnsetClipping();
  // Success says nothing about a removal here, as it is also returned when there is nothing to
  // remove; GetDetail shows that the profile is still there.
  EXPECT_EQ(change->RemoveClipping(false), S_OK);
  EXPECT_TRUE(parameters->GetDetail());
}

TEST_F(ClippingTest, BreakoutsOpenTheViewDownToTheirPlane) {
  const std::string whole = Dump(front);
  const Polygon opening{{-5, -30}, {60, -30}, {60, 80}, {-5, 80}};
  EXPECT_EQ(change->AddBreakoutFromPolygon(opening, Middle(), true), S_OK);
  const std::string opened = Lines(front);
  EXPECT_NE(Dump(front), whole);

  VekIDftView_var other = NewView(300, 100, Front());
  EXPECT_EQ(change->CopyBreakoutsTo(VekIView_var(other), true), S_OK);
  // Compared without the first line, because the two views stand at different places on the sheet.
  EXPECT_EQ(Lines(other), opened);
  EXPECT_EQ(change->AddBreakoutFromPolygon({{70, -30}, {90, -30}, {90, 80}}, Middle(), false), S_OK);
  EXPECT_EQ(parameters->GetBreakouts().Size(), 2);
  // Removes both breakouts, including the second one, which was added without an update.
  EXPECT_EQ(change->RemoveBreakouts(true), S_OK);
  EXPECT_EQ(Dump(front), whole);
  EXPECT_EQ(change->CopyBreakoutsTo(VekIView_var(other), false), E_FAIL) << "there are none";
  EXPECT_EQ(Lines(other), opened);
}

TEST_F(ClippingTest, BoxesShowWhatLiesInThem) {
  const std::string whole = Dump(front);
  EXPECT_EQ(change->SetBox3DClipping(0, 0), E_FAIL) << "there is no box";
  EXPECT_EQ(change->RemoveBox3D(), E_FAIL);
  // Each of the last three points differs from the first in one coordinate, so the box runs from
  // -5 to 50 in x.
  EXPECT_EQ(change->SetBox3D({-5, -5, -50}, {50, -5, -50}, {-5, 200, -50}, {-5, -5, 100}, true), S_OK);
  EXPECT_NEAR(Shown(front).GetXMax(), 50, 0.01);
  VekIDftView_var other = NewView(300, 100, Front());
  EXPECT_EQ(change->CopyBox3DTo(other, true), S_OK);
  EXPECT_NEAR(Shown(other).GetXMax(), 50, 0.01);
  EXPECT_EQ(change->SetBox3DClipping(1, 0), S_OK);  // switched off
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_EQ(Dump(front), whole);
  // Switching off kept the box, so removing it succeeds, unlike at the start.
  EXPECT_EQ(change->RemoveBox3D(), S_OK);
}

TEST_F(ClippingTest, WhatIsRefusedLeavesNothingBehind) {
  // Its ends (0, 0) and (30, 20) do not meet. It is made before the features are counted, so that
  // it does not look like a leftover.
  const VekISketch_var open = Sketch({{0, 0}, {30, 0}, {30, 20}});
  const VekMathPlane middle = Middle();
  const int before = CountFeatures();
  EXPECT_EQ(change->ClipByPolygon(0, Polygon{{0, 0}, {10, 0}}, false), E_INVALIDARG);
  EXPECT_EQ(change->ClipByPolygon(2, Polygon{{0, 0}, {10, 0}, {10, 10}}, false), E_INVALIDARG);
  EXPECT_EQ(change->ClipByCircle(0, {0, 0}, 0, false), E_INVALIDARG);
  EXPECT_EQ(change->AddBreakoutFromPolygon({}, middle, false), E_INVALIDARG);
  EXPECT_TRUE(FAILED(change->AddBreakoutFromPolygon({{0, 0}, {30, 0}}, middle, false))) << "there and back";
  // Comparisons with NaN are false, so a plain check against limits can let it through.
  const double none = std::nan("");
  const VekMathPlane nowhere({none, 0, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  EXPECT_EQ(change->AddBreakoutFromPolygon({{0, 0}, {30, 0}, {30, 20}}, nowhere, false), E_INVALIDARG);
  EXPECT_EQ(change->SetBox3D({}, {none, 0, 0}, {0, 9, 0}, {0, 0, 9}, false), E_INVALIDARG);
  VekIDftIternalGenViewModification_var bySketch = change;
  EXPECT_TRUE(FAILED(bySketch->ClipBySketch(0, open, false)));
  EXPECT_TRUE(FAILED(bySketch->AddBreakoutFromSketch(open, {0, -1, 0}, middle, middle, false)));
  EXPECT_EQ(CountFeatures(), before);
  EXPECT_TRUE(IsUpToDate(front));
}
