// What 3D shows of the model while a profile is drawn.
#include "operators/preview_toolbox.h"

#include <gtest/gtest.h>

namespace {

// Where the view shows a point of the model; the segment that it lies on is behind the cut.
VekMathPoint Place(Vek3DFilterBagRep& group, const VekMathPoint& point) {
  return group.GetMatrix() ? *group.GetMatrix() * point : point;
}

}  // namespace

TEST(PreviewToolbox, AStraightSectionShowsWhatLiesBehindIt) {
  const VekMathPoint points[] = {{0, 0, 0}, {50, 0, 0}, {50, 20, 0}, {90, 20, 0}};
  for (const auto& [count, groups] : {std::pair(1, 0), {2, 1}, {4, 2}}) {
    SCOPED_TRACE(count);
    Vek3DBagRep* model = Vek3DBagRep::CreateRep();  // goes with its groups
    const VekListPtrVek3DFilterBagRep shown =
        VekDrw3DPreviewToolbox::CreateSection(count, points, VekSectionAsDrawn, {0, 1, 0}, model);
    ASSERT_EQ(shown.Size(), groups);
    if (!groups) model->Destroy();
    for (int i = 1; i <= groups; ++i) {
      const VekVisFilter_var filter = shown[i]->GetFilter(0);
      auto* planes = dynamic_cast<VekVisClippingFilter*>(filter.Get());
      ASSERT_TRUE(planes);
      ASSERT_EQ(planes->GetNbPlanes(), 3);
      EXPECT_EQ(planes->GetNormal(0)[1], 1) << "also of the second cut, beyond the step";
      EXPECT_EQ(planes->GetPoint(0)[1], i == 1 ? 0 : 20);
      EXPECT_EQ(planes->GetNormal(1)[0], 1);
      EXPECT_EQ(planes->GetNormal(2)[0], -1);
      shown[i]->Destroy();
    }
  }
}

TEST(PreviewToolbox, AnAngledSectionIsLaidInLine) {
  const VekMathPoint points[] = {{0, 0, 0}, {50, 0, 0}, {50, 40, 0}, {80, 40, 0}, {100, 40, 0}};
  const VekListPtrVek3DFilterBagRep shown =
      VekDrw3DPreviewToolbox::CreateSection(5, points, VekSectionUnfolded, {0, 1, 0}, nullptr);
  ASSERT_EQ(shown.Size(), 4);
  double before = 0;
  for (int i = 0; i < 4; ++i) {
    const VekMathPoint start = Place(*shown[i + 1], points[i]), end = Place(*shown[i + 1], points[i + 1]);
    EXPECT_LT(start.DistanceTo({before, 0, 0}), 1e-4) << i;
    before += points[i].DistanceTo(points[i + 1]);
    EXPECT_LT(end.DistanceTo({before, 0, 0}), 1e-4) << i;
    shown[i + 1]->Destroy();
  }
}

TEST(PreviewToolbox, AClippingShowsWhatLiesOverItsPolygon) {
  Vek3DFilterBagRep* group = Vek3DFilterBagRep::CreateRep();
  const VekMathPoint2D triangle[] = {{0, 0}, {10, 0}, {0, 10}};
  auto clip = [&](Vek3DFilterBagRep* shown, int count) {
    return VekDrw3DPreviewToolbox::ModifyPolygonalClipping(shown, count, triangle, {}, {1, 0, 0}, {0, 1, 0});
  };
  EXPECT_EQ(clip(nullptr, 3), S_OK);
  EXPECT_EQ(clip(group, 2), E_FAIL);
  EXPECT_EQ(group->GetNbFilters(), 0);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(clip(group, 3), S_OK);
  EXPECT_EQ(group->GetNbFilters(), 1);
  group->Destroy();
}
