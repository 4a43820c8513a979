#include "preprocessing/topological_services.h"

#include <gtest/gtest.h>

#include "platform/geometry/factory.h"
#include "platform/geometry/measures.h"
#include "platform/visualisation/representations.h"
#include "startup/switches.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/drawings.h"

namespace {

class TopologicalServicesTest : public testing::Test, protected DrawingFixture {
 protected:
  VekGeoFactory_var factory = VekCreateGeoFactory();
  VekPlane* plane = factory->CreatePlane(VekMathPlane());
};

TEST_F(TopologicalServicesTest, ProfilesBecomeSkins) {
  const VekISketch_var sketch = NewRectangle(document, 0, 0, 40, 30);
  const std::vector<VekPCurve*> curves = GetCurvesFromSketch(sketch, factory, plane);
  ASSERT_EQ(curves.size(), 4u);
  for (VekPCurve* curve : curves) EXPECT_TRUE(plane->IsEqual(curve->GetSurface()));
  const VekBody_var skin = CreateSkinFromPCurves(curves, factory);
  ASSERT_TRUE(skin);
  EXPECT_EQ(skin->GetDimension(), 2);

  const VekBody_var clone = CloneBody(skin);
  skin->remove(0);
  VekMathBox box;
  clone->GetBoundingBox(box);
  EXPECT_NEAR(box.GetXMax() - box.GetXMin(), 40, 0.01);
  EXPECT_FALSE(CloneBody(nullptr));
  EXPECT_TRUE(GetCurvesFromSketch(NewProfile(document), factory, plane).empty());
}

TEST_F(TopologicalServicesTest, OnlyLinesAndCirclesBecomeCurvesOnTheirOwn) {
  const VekISketch_var sketch = NewProfile(document);
  VekI2DWFFactory_var elements = sketch;
  const double center[] = {10, 0}, start[] = {0, 0}, end[] = {5, 5};
  const VekI2DCurve_var circle = elements->CreateCircle(center, 3), line = elements->CreateLine(start, end);
  VekPCircle_var made = GetPCurveFrom2DCurve(circle, factory, plane);
  ASSERT_TRUE(made);
  EXPECT_NEAR(made->GetRadius(), 3, 1e-9);
  EXPECT_TRUE(VekPLine_var(GetPCurveFrom2DCurve(line, factory, plane)));
  EXPECT_EQ(GetPCurveFrom2DCurve(nullptr, factory, plane), nullptr);
}

TEST_F(TopologicalServicesTest, BreaksAreSorted) {
  BreaksRequest breaks;
  breaks.direction = {0, -2};
  for (const auto& [from, to] : {std::pair(10, 20), {8, 5}})
    breaks.breaks.push_back({nullptr, {{1.0, double(from)}}, {{1.0, double(to)}}});
  const BrokenInfo info = GetBrokenInfo(breaks);
  EXPECT_FALSE(info.runsAlongU);
  EXPECT_EQ(info.positions, (std::vector<double>{5, 8, 10, 20}));
}

// Run once more with the switch, see CMakeLists.txt.
TEST_F(TopologicalServicesTest, BodiesAreShownForDebuggingOnly) {
  const VekBody_var skin = CreateSkinFromPCurves(
      GetCurvesFromSketch(NewRectangle(document, 0, 0, 40, 30), factory, plane), factory);
  const VekMathTransformation placement(VekMathVector(0, 0, 7));
  DebugLook look;
  look.placement = &placement;
  look.texts.Append("one");
  look.texts.Append("two");
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  if (!Switch::DRW_GEN_VISUAL_DEBUG) {
    EXPECT_EQ(VekCreateHptFromBody(skin, *bag, look), E_NOTIMPL);
  } else {
    EXPECT_EQ(VekCreateHptFromBody(nullptr, *bag), E_INVALIDARG);
    ASSERT_EQ(VekCreateHptFromBody(skin, *bag, look), S_OK);
    EXPECT_EQ(bag->GetChildren().Size(), 3) << "two texts, and the body";
    const auto* copy = VekSysDynamicCast<Vek3DBagRep>(bag->GetChildren()[3]);
    EXPECT_NEAR(copy->GetBox().GetZMin(), 7, 0.01);
  }
  bag->Destroy();
}

}  // namespace
