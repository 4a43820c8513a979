#include "interfaces/callout_profile.h"

#include <gtest/gtest.h>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "tests/support/drawings.h"

VEK_MODULE()

namespace {

// From (10, 0, 5) to (10, 0, 25), and sight along X.
struct LineOfSight : VekIProjection {
  VEK_COMPONENT(LineOfSight)
 public:
  void Initialize(const VekISketch_var& drawn, const VekMathVector&) override { sketch = drawn; }
  void GetProfile(VekMathPoint points[2], VekMathVector& sight) override {
    points[0] = {10, 0, 5};
    points[1] = {10, 0, 25};
    sight = {1, 0, 0};
  }
  VekISketch_var GetSketch() override { return sketch; }
  VekIView_var GetCalloutView() override { return nullptr; }
  void SetCalloutView(const VekIView_var&) override {}
  HRESULT TransferImportedGeometry() override { return E_FAIL; }
  VekISketch_var sketch;
};
VEK_EXTENSION(LineOfSight, VekStandalone, VekNull)
VEK_ANSWERS(LineOfSight, VekIProjection)

const VekMathPlane kFront({}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

TEST(CalloutProfile, IsTheLineOfACutInItsParentView) {
  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(100, 100, "Front", kFront), view = drawing.AddView(0, 0, "Section");
  VekIDftView_var(parent)->SetScale(0.5);
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1};
  VekISketch_var sketch =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  const double corners[][2] = {{0, 7}, {40, 7}, {40, 20}};
  for (int i = 0; i < 2; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[i + 1]);
  VekIGenerSpec_var parameters = view->GetGenerSpec();
  ASSERT_EQ(parameters->CreateSection(sketch, 0, 0, {0, 0, -1}, parent, 0, nullptr, nullptr), S_OK);

  const CalloutProfile profile = ReadCalloutProfile(parameters->GetSection(), parent);
  ASSERT_EQ(profile.points.size(), 3u);
  for (int i = 0; i < 3; ++i)
    EXPECT_NEAR(profile.points[i].DistanceTo({corners[i][0], corners[i][1]}), 0, 1e-9) << i;
  EXPECT_EQ(profile.sight, VekMathVector2D(0, -1));
  EXPECT_EQ(profile.scale, 0.5);
}

TEST(CalloutProfile, IsTheLineFromWhichAProjectionLooks) {
  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(100, 100, "Front", kFront);
  VekIProjection_var projection = new LineOfSight;
  EXPECT_TRUE(ReadCalloutProfile(projection, parent).points.empty()) << "nothing drawn yet";
  projection->Initialize(parent, {});
  const CalloutProfile profile = ReadCalloutProfile(projection, parent);
  ASSERT_EQ(profile.points.size(), 2u);
  EXPECT_EQ(profile.points[0], VekMathPoint2D(10, 5));
  EXPECT_EQ(profile.points[1], VekMathPoint2D(10, 25));
  EXPECT_EQ(profile.sight, VekMathVector2D(1, 0));
  EXPECT_TRUE(ReadCalloutProfile(parent, parent).points.empty()) << "no operator";

  VekIDftView_var(parent)->SetScale(0.1);
  const CalloutProfile small = ReadCalloutProfile(projection, parent);
  EXPECT_NEAR(small.points[0].DistanceTo({10, -60}), 0, 1e-9) << "arrows that stand 2 mm apart";
  EXPECT_NEAR(small.points[1].DistanceTo({10, 90}), 0, 1e-9);
}

}  // namespace
