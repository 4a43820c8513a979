// Geometry of client applications joins what was generated.
#include <gtest/gtest.h>

#include "interfaces/mapping.h"
#include "platform/drafting/display_services.h"
#include "platform/features/fields.h"
#include "tests/support/front_view.h"

struct GeometryFactoryTest : testing::Test, FrontViewFixture {
  GeometryFactoryTest() {
    factory->GetGeometricFactory(geometry);
    factory->GetViewPlane(plane);
  }
  VekIDftGenGeomSpecification_var Specify(VekGeometry* shape) const {
    VekIDftGenGeomSpecification_var specification;
    factory->CreateGeomSpecification(specification);
    specification->SetGeometry(shape);
    VekVisPropertiesValues look;
    look.SetColor(255, 0, 0);
    specification->SetVisuProperties(&look);
    return specification;
  }
  VekPLine* Line(const VekMathPlane& support) const {
    return geometry->CreatePLine(VekSurParam(0, 0), VekSurParam(30, 40), geometry->CreatePlane(support));
  }
  VekHandle<VekIDftGenGeomFactory> factory = Get<VekIDftGenGeomFactory>(front);
  VekGeoFactory_var geometry;
  VekMathPlane plane;
};

TEST_F(GeometryFactoryTest, ItemsAreMadeOfWhatLiesInTheView) {
  const int before = CountLines(front);
  VekListValVekBaseUnknown_var items;
  ASSERT_EQ(factory->CreateGeometries({Specify(Line(plane))}, 1, items), S_OK);
  ASSERT_EQ(items.Size(), 1);
  EXPECT_EQ(CountLines(front), before + 1);
  const auto [start, end] = EndsOf(items[1]);
  EXPECT_NEAR(start.DistanceTo(end), 50, 1e-9);
  int red = 0, green = 0, blue = 0;
  VekDftVisPropertiesToolbox::GetColor(items[1], red, green, blue);
  EXPECT_EQ(red, 255);
  const VekISpecObject_var table = VekFields(Get<VekIHlrView>(front)).GetFeature("GMETable");
  EXPECT_EQ(VekFields(table).GetFeatures("ListOfGME").Size(), 0) << "the user changed nothing";
  EXPECT_TRUE(VekIGenItemMappingTable_var(table)->IsGMECreationAllowed()) << "and may do so again";
}

TEST_F(GeometryFactoryTest, OneThatDoesNotFitKeepsAllOut) {
  const int before = CountLines(front);
  VekListValVekBaseUnknown_var items;
  VekMathPlane beside = plane;
  beside.SetOrigin({0, 5, 0});
  EXPECT_EQ(factory->CreateGeometries({Specify(Line(plane)), Specify(Line(beside))}, 0, items), E_INVALIDARG);
  EXPECT_EQ(factory->CreateGeometries({}, 0, items), E_FAIL);
  EXPECT_EQ(CountLines(front), before);
}
