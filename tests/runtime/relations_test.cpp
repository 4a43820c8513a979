// Relations of a drawing to products: cut, and led elsewhere.
#include "platform/drafting/relations.h"

#include <gtest/gtest.h>

#include "platform/drafting/link_services.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "tests/support/drawings.h"
#include "tests/support/features.h"
#include "tests/support/generated.h"

namespace {

// A car with an engine, which holds a pump; a boat with another engine of the same kind.
struct Relations : testing::Test {
  VekIPrdObject_var Place(const VekIPrdObject_var& father, const VekIPrdObject_var& part, const char* name) {
    return VekProductServices::AddInstance(father, part, {}, name);
  }
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var car = VekProductServices::CreateProduct(products, "Car"),
                    boat = VekProductServices::CreateProduct(products, "Boat"),
                    engine = VekProductServices::CreateProduct(products, "Engine"),
                    pump = VekProductServices::CreateProduct(products, "Pump");
  VekIPrdObject_var engineInCar = Place(car, engine, "Engine.1"),
                    engineInBoat = Place(boat, engine, "Engine.7"),
                    pumpInEngine = Place(engine, pump, "Pump.1");

  DrawingFixture drawing;
  VekISpecAttrAccess_var links =
      VekFields(GenerationOf(drawing.AddView(0, 0, "View"))).GetFeature("ViewLinks");
  VekISpecAttrKey_var definition = KeyOf(links, "PositiveLinks"), result = KeyOf(links, "RefElt");
  VekIPLMComponent_var representation = new VekDrawingRepresentation(drawing.document->GetSpecContainer());

  void SetUp() override {
    Link({engineInCar, pumpInEngine}, definition);
    Link({}, result);
  }
  void Link(const VekListValVekIPrdObject_var& path, const VekISpecAttrKey_var& key) {
    VekIDftLinkableObject_var link;
    ASSERT_EQ(VekDfsLinksToolbox::BuildDftLink(car, path, nullptr, link.Receive()), S_OK);
    ASSERT_EQ(VekDfsLinksToolbox::SetExternalObject(link, links, key), S_OK);
  }
  VekIDftLinkableObject_var Read(const VekISpecAttrKey_var& key, int position) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::GetExternalObject(links, key, position, 3, 0, nullptr, link.Receive());
    return link;
  }
};

}  // namespace

TEST_F(Relations, OfAViewNameWhatTheyLeadTo) {
  VekListValVekOmbRelation relations = VekOmbLinksAndRelationsDescriptor(links).ListRelations();
  ASSERT_EQ(relations.Size(), 2);
  EXPECT_EQ(relations[1]->GetName(), "DFT_ViewDefinition");
  EXPECT_EQ(relations[1]->GetTargetComponentId()->GetAlias(), "Pump.1");
  VekListValVekOmbLinkProperties properties = relations[1]->ListLinks();
  EXPECT_EQ(relations[1]->GetResolutionStatus(properties[1]), 0);
  EXPECT_EQ(properties[1]->GetProperty(10), VekBaseUnknown_var(links).Get());
  EXPECT_EQ(relations[2]->GetName(), "DFT_Result");
  EXPECT_EQ(relations[2]->GetTargetComponentId()->GetAlias(), "Car");

  const VekIDftGenViewLinks_var shown = links;
  VekIDftGenViewLinks::Links objects;
  EXPECT_EQ(shown->GetPositiveLinks(objects), S_OK);
  EXPECT_EQ(properties[1]->Isolate(), S_OK);
  EXPECT_TRUE(FAILED(shown->GetPositiveLinks(objects))) << "the view remembers where the link led";
  EXPECT_EQ(links->GetListSize(definition), 0);
  EXPECT_EQ(VekOmbLinksAndRelationsDescriptor(links).ListRelations().Size(), 1);
}

TEST_F(Relations, FollowANewPath) {
  VekOmbRelationSpecifications_var specifications;
  ASSERT_EQ(VekOmbRelationalBrowseServices::GetRelationSnapshotSpecifications(representation, nullptr,
                                                                              specifications.Receive()),
            S_OK);
  EXPECT_EQ(VekOmbRelationalEditServices::RerouteForDrafting(specifications), S_FALSE)
      << "nothing was edited";

  ASSERT_TRUE(specifications->Next());
  VekListPtrVekIPLMComponent path = specifications->GetPath();
  ASSERT_EQ(path.Size(), 2);
  EXPECT_EQ(VekBaseUnknown_var(path[1]), engineInCar);
  path[1] = VekIPLMComponent_var(engineInBoat);
  specifications->SetNewPath(path);
  ASSERT_TRUE(specifications->Next());
  path = specifications->GetPath();
  ASSERT_EQ(path.Size(), 1);
  EXPECT_EQ(VekBaseUnknown_var(path[1]), car);
  path[1] = VekIPLMComponent_var(boat);
  specifications->SetNewPath(path);
  EXPECT_FALSE(specifications->Next());
  ASSERT_EQ(VekOmbRelationalEditServices::RerouteForDrafting(specifications), S_OK);

  VekIDftLinkableObject_var rerouted = Read(definition, 1);
  ASSERT_TRUE(rerouted);
  EXPECT_EQ(rerouted->GetRootProduct(), boat);
  VekListValVekIPrdObject_var instances;
  rerouted->GetPathOfInstances(instances);
  ASSERT_EQ(instances.Size(), 2);
  EXPECT_EQ(instances[1], engineInBoat);
  EXPECT_EQ(Read(result, 0)->GetRootProduct(), boat);
}

TEST_F(Relations, APathThatLeadsNowhereChangesNothing) {
  VekOmbRelationSpecifications_var specifications;
  VekOmbRelationalBrowseServices::GetRelationSnapshotSpecifications(representation, nullptr,
                                                                    specifications.Receive());
  specifications->Next();
  specifications->SetNewPath({VekIPLMComponent_var(engineInBoat).Get()});
  specifications->Next();
  specifications->SetNewPath({VekIPLMComponent_var(boat).Get(), VekIPLMComponent_var(pumpInEngine).Get()});
  EXPECT_TRUE(FAILED(VekOmbRelationalEditServices::RerouteForDrafting(specifications)));
  EXPECT_EQ(Read(definition, 1)->GetRootProduct(), car);
}
