// Geometry of client applications joins what was generated.
#include <gtest/gtest.h>

#include "interfaces/mapping.h"
#include "platform/drafting/display_services.h"
#include "platform/features/fields.h"
#include "platform/products/components.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"

// Creates drawing lines from geometry that a client supplies, and checks which input is accepted
// and what the new items refer to. The constructor fetches the geometric factory and the plane of
// the front view. Line draws on a given plane with that factory, Specify wraps the shape with a
// red look, and CreateGeometries turns a list of such specifications into items. The tests compare
// the number of lines in the view before and after, and read colour, length and links back from
// the items.
struct GeometryFactoryTest : testing::Test, FrontViewFixture {
  // Members are initialised before this body runs, so the generated factory is already there to be
  // asked for the other two.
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
  VekHandle<VekIDftGenGeomFactory> factory = VekGetGenerated<VekIDftGenGeomFactory>(front);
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
  // Items from a client must not be recorded as changes by the user, so the list in the table
  // stays empty. Creation has to be allowed once the call is over.
  const VekISpecObject_var table = VekFields(VekGetGenerated<VekIHlrView>(front)).GetFeature("GMETable");
  EXPECT_EQ(VekFields(table).GetFeatures("ListOfGME").Size(), 0) << "the user changed nothing";
  EXPECT_TRUE(VekIGenItemMappingTable_var(table)->IsGMECreationAllowed()) << "and may do so again";
}

TEST_F(GeometryFactoryTest, OneThatDoesNotFitKeepsAllOut) {
  const int before = CountLines(front);
  VekListValVekBaseUnknown_var items;
  VekMathPlane beside = plane;
  beside.SetOrigin({0, 5, 0});
  // The line that fits comes first in the list. If it were created before the second one is
  // refused, the count of lines below would show it.
  EXPECT_EQ(factory->CreateGeometries({Specify(Line(plane)), Specify(Line(beside))}, 0, items), E_INVALIDARG);
  // An empty list is an error too, but with a code of its own.
  EXPECT_EQ(factory->CreateGeometries({}, 0, items), E_FAIL);
  EXPECT_EQ(CountLines(front), before);
}

TEST_F(GeometryFactoryTest, ItemsStandForARepresentationAndWhatItHolds) {
  // Finds the occurrence of the instance below the root and returns the instance behind its first
  // representation. The lists count from 1, and the product must have at least one representation.
  const auto findRepresentation = [&](const VekIPrdObject_var& instance) {
    const VekIPLMNavOccurrence_var occurrence = FindOccurrence(assembly.root, {instance});
    VekListValVekBaseUnknown_var found;
    VekIPLMNavRepInstance_var representation;
    occurrence->ListRepOccurrences(found);
    VekIPLMNavRepOccurrence_var(found[1])->GetRelatedRepInstance(representation.Receive());
    return VekIPLMComponent_var(representation);
  };
  // Builds the path from the product, optionally down to its representation. Without an element,
  // the object is the last entry of that path.
  const auto place = [&](const VekIPrdObject_var& instance, bool inRepresentation, VekBaseUnknown* element) {
    VekListPtrVekIPLMComponent path;
    const VekIPLMComponent_var product = instance, representation = findRepresentation(instance);
    path.Append(product);
    if (inRepresentation) path.Append(representation);
    VekOmbObjectInContext_var object;
    element ? VekOmbObjectInContext::CreateElementInContext(path, element, object.Receive())
            : VekOmbObjectInContext::CreateObjectInContext(path, path[path.Size()], object.Receive());
    return object;
  };
  const VekBaseUnknown_var body = assembly.bracketPart.GetBody(),
                           representation = place(assembly.bracket, true, nullptr),
                           feature = place(assembly.bracket, true, body);
  // A feature needs a representation beside it, and both must belong to the same part: the body of
  // the bracket is refused with the representation of the first bolt. A path that ends at the
  // product is no representation, so it is refused as well.
  const struct {
    const char* name;
    VekBaseUnknown_var representation, feature;
    HRESULT answer;
  } cases[] = {{"a representation", representation, nullptr, S_OK},
               {"a body in it", representation, feature, S_OK},
               {"a body alone", nullptr, feature, E_INVALIDARG},
               {"a body of another part", place(assembly.firstBolt, true, nullptr), feature, E_INVALIDARG},
               {"a product", place(assembly.bracket, false, nullptr), nullptr, E_INVALIDARG}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekIDftGenGeomSpecification_var specification = Specify(Line(plane));
    if (c.representation) specification->SetFirstReference(c.representation);
    if (c.feature) specification->SetSecondReference(c.feature);
    VekListValVekBaseUnknown_var items;
    EXPECT_EQ(factory->CreateGeometries({specification}, 0, items), c.answer);
    // A refused specification yields no item that could be asked for its link.
    if (FAILED(c.answer)) continue;
    VekIDftLinkableObject_var link;
    ASSERT_EQ(VekIDrawItem_var(items[1])->GetRepInstance(link.Receive()), S_OK);
    // With or without a body as second reference, the item links to the representation instance of
    // the bracket.
    EXPECT_EQ(VekIPLMComponent_var(link->GetRepInstance()), findRepresentation(assembly.bracket));
  }
}
