#include <gtest/gtest.h>

#include "platform/drafting/operators.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

// A breakout without the view and the callout around it.
class TestBreakout : public VekIDftGenBreakOut {
  VEK_COMPONENT(TestBreakout)
 public:
  static inline VekISketch_var profile;
  static inline VekMathPlane from, to;
  HRESULT GetSketchSupport(VekISketch** sketch) override { return profile.GiveTo(sketch); }
  HRESULT SetPlanes(const VekMathPlane&, const VekMathPlane&) override { return E_NOTIMPL; }
  HRESULT GetPlanes(VekMathPlane* first, VekMathPlane* second) override {
    *first = from, *second = to;
    return S_OK;
  }
  HRESULT SetDirection(const VekMathVector&) override { return E_NOTIMPL; }
  HRESULT GetDirection(VekMathVector* direction) override {
    *direction = VekMathVector(0, 0, 1);
    return S_OK;
  }
  HRESULT GetPlanesForView(const VekIView_var&, VekMathPlane* first, VekMathPlane* second) override {
    return GetPlanes(first, second);
  }
};
VEK_EXTENSION(TestBreakout, VekCodeExtension, "DrwBreakOut")
VEK_ANSWERS(TestBreakout, VekIDftGenBreakOut)

class CutViewsTest : public testing::Test, protected DrawingFixture {
 protected:
  CutViewsTest() { VekProductServices::AddRepresentation(root, bracket.document); }

  // Lies in the XY plane of the model.
  VekISketch_var NewSketch() const {
    const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
    return VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
  }
  static VekISketch_var Rectangle(const VekISketch_var& sketch, double left, double low, double right,
                                  double high) {
    const double corners[][2] = {{left, low}, {right, low}, {right, high}, {left, high}};
    for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[(i + 1) % 4]);
    return sketch;
  }
  static VekMathBox2D BoxOf(const VekIHlrView_var& feature) {
    VekMathBox2D box;
    for (const VekIDrawItem_var& item : feature->GetDrawItemList()) box.AddBox(item->Get2DBox());
    return box;
  }

  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Bracket");
};

TEST_F(CutViewsTest, DetailsShowWhatLiesInTheirProfile) {
  VekIView_var view = AddView(100, 100, "Detail");
  VekISketch_var profile = NewSketch();
  const double center[] = {72, 30};
  VekI2DWFFactory_var(profile)->CreateCircle(center, 8);
  ASSERT_EQ(VekIGenerSpec_var(view)->CreateClipping(profile, AddView(0, 0, "Mother"), 0), S_OK);
  ChangedView shown(view, root);
  const VekMathBox2D box = BoxOf(shown.Feature());
  EXPECT_NEAR(box.GetXMin(), 64, 0.01);
  EXPECT_NEAR(box.GetXMax(), 80, 0.01);
  EXPECT_NEAR(box.GetYMin(), 22, 0.01);
  EXPECT_NEAR(box.GetYMax(), 38, 0.01);
}

TEST_F(CutViewsTest, BreakoutsTakeAwayWhatLiesInTheirs) {
  // From above the boss hides nothing; the upper half of the plate's left end is taken away in front view.
  VekIView_var view = AddView(100, 100, "Breakout",
                              VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  TestBreakout::profile = Rectangle(NewSketch(), -5, -5, 15, 70);
  TestBreakout::from = VekMathPlane(VekMathPoint(0, 0, 5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  TestBreakout::to = VekMathPlane(VekMathPoint(0, 0, 50), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  ASSERT_EQ(VekIGenerSpec_var(view)->CreateBreakout(TestBreakout::profile, VekMathPoint(), TestBreakout::from,
                                                    TestBreakout::to),
            S_OK);
  ChangedView shown(view, root);
  bool stepFound = false;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    const VekMathBox2D box = item->Get2DBox();
    stepFound |= std::abs(box.GetXMin() - 15) < 0.01 && std::abs(box.GetXMax() - 15) < 0.01 &&
                 std::abs(box.GetYMin() - 5) < 0.01 && std::abs(box.GetYMax() - 10) < 0.01;
    EXPECT_FALSE(box.GetXMax() < 14.9 && box.GetYMax() > 5.01) << "left in the breakout";
  }
  EXPECT_TRUE(stepFound);
  TestBreakout::profile = nullptr;
}

}  // namespace

VEK_MODULE()
