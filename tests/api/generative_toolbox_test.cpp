// Programs find out where a view shows a point of the model, and where its operators lie.
#include <gtest/gtest.h>

#include "platform/drafting/operators.h"
#include "platform/runtime/object_services.h"
#include "tests/support/front_view.h"

struct ToolboxOfProgramsTest : testing::Test, FrontViewFixture {
  ToolboxOfProgramsTest() {
    VekInstantiateComponent("VekDftGenerativeToolBoxImpl", VekIDftGenToolBox::ClassId(),
                            toolbox.ReceiveAny());
  }
  // In the view's coordinates.
  std::optional<VekMathPoint2D> Project(const VekMathPoint& point, const VekIDftView& view,
                                        int flags = 0) const {
    VekMathPoint2D* points = nullptr;
    int count = 0;
    EXPECT_EQ(
        toolbox->ProjectPoint(&point, VekIView_var(const_cast<VekIDftView*>(&view)), flags, &points, &count),
        S_OK);
    const std::unique_ptr<VekMathPoint2D[]> owned(points);
    return count == 1 ? std::optional(points[0]) : std::nullopt;
  }
  // Whether a drawn line ends there.
  static bool IsDrawn(const VekMathPoint2D& point, const VekIDftView_var& view) {
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList()) {
      const auto [start, end] = EndsOf(item);
      if (std::min(point.DistanceTo(start), point.DistanceTo(end)) < 1e-3) return true;
    }
    return false;
  }
  VekIDftView_var Section(int kind, const VekListValVekMathPoint2D& profile) const {
    const VekMathPlane above({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
    VekIDftView_var view;
    EXPECT_EQ(views->CreateSectionView(0, 400, kind, profile, {0, 1, 0}, NewView(0, 0, above), view.Receive(),
                                       "", 1, nullptr, 4),
              S_OK);
    return view;
  }
  VekHandle<VekIDftGenToolBox> toolbox;
};

TEST_F(ToolboxOfProgramsTest, PointsAreProjectedToWhereTheyAreDrawn) {
  const VekMathPoint corner(140, 100, 12);  // of the base plate
  ASSERT_TRUE(toolbox);
  const auto inFront = Project(corner, *front);
  ASSERT_TRUE(inFront);
  EXPECT_TRUE(IsDrawn(*inFront, front));

  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 0, 0, {140, 12}, 9, front, detail.Receive(), "", 1, nullptr, 4);
  ASSERT_TRUE(Project(corner, *detail));
  EXPECT_TRUE(IsDrawn(*Project(corner, *detail), detail));
  EXPECT_FALSE(Project({0, 0, 12}, *detail)) << "it lies outside";
  EXPECT_TRUE(Project({0, 0, 12}, *detail, VekDftNoDetailTest));

  const VekIDftView_var straight = Section(0, {{-10, 50}, {150, 50}}),
                        angled = Section(2, {{-10, 50}, {70, 50}, {150, 110}});
  ASSERT_TRUE(straight && angled);
  ASSERT_TRUE(Project({140, 100, 12}, *straight));
  EXPECT_TRUE(IsDrawn(*Project({140, 100, 12}, *straight), straight));
  EXPECT_FALSE(Project({200, 50, 0}, *straight)) << "beyond the end of the cut";
  EXPECT_TRUE(Project({200, 50, 0}, *straight, VekDftOpenProfileEnds));
  // Where the slanting piece leaves the plate: at its corner line, laid level.
  const double along = (100.0 - 50) / 0.6;
  const VekMathPoint cut(70 + 0.8 * along, 100, 12);
  ASSERT_TRUE(Project(cut, *angled));
  EXPECT_TRUE(IsDrawn(*Project(cut, *angled), angled));

  ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->AddBreak({50, 0}, {100, 0}, 0, true, true),
            S_OK);
  const auto inBroken = Project(corner, *front);
  ASSERT_TRUE(inBroken);
  EXPECT_LT(inBroken->GetX(), 100) << "the break brings it nearer";
  EXPECT_TRUE(IsDrawn(*inBroken, front));
  EXPECT_EQ(Project(corner, *front, VekDftNoBreakShift)->GetX(), 140);
}

TEST_F(ToolboxOfProgramsTest, PointsAreShownWhereThe3DBoxLeavesThem) {
  enum { kBox, kSlice, kBackPlane };
  const VekHandle<VekIDftGenViewModification> change = VekGetGenerated<VekIDftGenViewModification>(front);
  ASSERT_EQ(change->SetBox3D({100, -10, -10}, {200, -10, -10}, {100, 200, -10}, {100, -10, 20}, false), S_OK);
  // Two corners of the base plate, and the top of a bolt.
  const VekMathPoint inside(140, 0, 12), beside(0, 0, 12), above(75, 50, 37);
  const struct {
    const char* name;
    int type, isOff;
    bool showsBeside, showsAbove;
  } cases[] = {{"a box", kBox, 0, false, false},
               {"a slice is open at its sides", kSlice, 0, true, false},
               {"a plane hides only what lies behind it", kBackPlane, 0, true, true},
               {"one that is switched off hides nothing", kBox, 1, true, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_EQ(change->SetBox3DClipping(c.isOff, c.type), S_OK);
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
    EXPECT_TRUE(Project(inside, *front));
    ASSERT_EQ(bool(Project(beside, *front)), c.showsBeside);
    EXPECT_EQ(bool(Project(above, *front)), c.showsAbove);
    EXPECT_EQ(IsDrawn({0, 12}, front), c.showsBeside) << "the view agrees";
    EXPECT_FALSE(!c.isOff && Project({140, 0, -11}, *front));
    VekMathPlane first, second;
    const bool isSlice = c.type == kSlice;
    EXPECT_EQ(toolbox->GetClippingSlabPlanes(VekIView_var(front), &first, &second), isSlice ? S_OK : S_FALSE);
    if (!isSlice) continue;
    EXPECT_EQ(first.GetNormal() * second.GetNormal(), 1);
    EXPECT_NEAR((second.GetOrigin() - first.GetOrigin()) * first.GetNormal(), 30, 1e-9);
  }
}

TEST_F(ToolboxOfProgramsTest, OperatorsAreFoundInSpace) {
  VekMathPoint center, *points = nullptr;
  double radius = 0;
  int count = 0;
  bool first = false, second = false;
  const VekIView_var plain = front;
  EXPECT_EQ(toolbox->GetDetailCircle(plain, &center, &radius, 0, &first, &second), S_FALSE);
  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 0, 1, {40, 12}, 9, front, detail.Receive(), "", 0, nullptr, 4);
  EXPECT_EQ(toolbox->GetDetailCircle(VekIView_var(detail), &center, &radius, 0, &first, &second), S_OK);
  EXPECT_LT(center.DistanceTo({40, 0, 12}), 1e-9);
  EXPECT_EQ(radius, 9);
  EXPECT_FALSE(first) << "it clips nothing";
  EXPECT_TRUE(second) << "it is a quick one";
  EXPECT_EQ(toolbox->GetDetailPolygon(VekIView_var(detail), &points, &count, 0, &first, &second), S_FALSE);

  VekMathVector sight(1, 0, 0);
  EXPECT_EQ(toolbox->GetSectionProfile(VekIView_var(Section(1, {{0, 50}, {140, 50}})), &points, &count,
                                       &sight, &first, &second),
            S_OK);
  const std::unique_ptr<VekMathPoint[]> owned(points);
  ASSERT_EQ(count, 2);
  EXPECT_EQ(points[1].GetX(), 140);
  EXPECT_FALSE(first) << "it does not unfold";
  EXPECT_TRUE(second) << "a section cut";
  EXPECT_EQ(toolbox->GetBreakoutProfile(plain, 1, &points, &count, 0, nullptr, nullptr), S_FALSE);
}

// Programs place their own 3D data there as the view does with the model.
TEST_F(ToolboxOfProgramsTest, WhatMovedTheModelIsToldForEachSpot) {
  const VekMathPoint corner(140, 0, 12);
  const VekIView_var broken = front;
  ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->AddBreak({50, 0}, {100, 0}, 0, true, true),
            S_OK);
  const auto inBroken = Project(corner, *front);
  ASSERT_TRUE(inBroken);
  VekMathTransformation shift;
  EXPECT_EQ(toolbox->GetTransformationAtPoint(&*inBroken, broken, &shift), S_OK);
  EXPECT_LT((shift * corner).DistanceTo({inBroken->GetX(), 0, 12}), 1e-6);
  int moved = 0;
  for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
    VekMathTransformation ofItem;
    EXPECT_EQ(toolbox->GetUnfoldTransformation(item, &ofItem), S_OK);
    const bool liesBehind = EndsOf(item).first.GetX() > 52.5;
    EXPECT_LT((ofItem * corner).DistanceTo(liesBehind ? shift * corner : corner), 1e-6);
    moved += liesBehind;
  }
  EXPECT_GT(moved, 3);

  VekMathPlane first, second;
  VekMathVector firstShift, secondShift;
  EXPECT_EQ(toolbox->GetBreakPlanes(broken, 0, &first, &second, &firstShift, &secondShift), E_INVALIDARG);
  ASSERT_EQ(toolbox->GetBreakPlanes(broken, 1, &first, &second, &firstShift, &secondShift), S_OK);
  EXPECT_NEAR(first.GetOrigin().GetX(), 50, 1e-6);
  EXPECT_NEAR(second.GetOrigin().GetX(), 100, 1e-6);
  EXPECT_NEAR(std::abs(first.GetNormal().GetX()), 1, 1e-9);
  EXPECT_EQ(firstShift.GetX(), 0);
  EXPECT_NEAR(secondShift.GetX(), -45, 1e-6) << "a gap of 5 stays";

  const VekIDftView_var angled = Section(2, {{-10, 50}, {70, 50}, {150, 110}});
  const VekMathPoint cut(70 + 0.8 * 50 / 0.6, 100, 12);  // of the slanting piece, at the edge of the plate
  const auto laid = Project(cut, *angled);
  ASSERT_TRUE(laid);
  VekMathTransformation unfolding;
  VekMathPoint2D shown;
  EXPECT_EQ(toolbox->GetTransformationAtPoint(&*laid, VekIView_var(angled), &unfolding), S_OK);
  VekDftGenCoordConvertor(angled).SpaceToView(unfolding * cut, shown);
  EXPECT_LT(shown.DistanceTo(*laid), 1e-6);
  int level = 0, slanting = 0;
  for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(angled)->GetDrawItemList()) {
    VekMathPlane plane;
    bool isCut = false;
    if (toolbox->GetProfileLinePlane(item, &plane, &isCut) != S_OK || !isCut) continue;
    const VekMathVector across = plane.GetNormal();
    const double turn = std::abs(across.GetX());
    level += turn < 1e-6;
    slanting += std::abs(turn - 0.6) < 1e-6;
  }
  EXPECT_GT(level, 2);
  EXPECT_GT(slanting, 2);
}
