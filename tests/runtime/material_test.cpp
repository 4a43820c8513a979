// From an object of a product to the pattern of its cut faces.
#include "platform/material/material.h"

#include <gtest/gtest.h>

#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "tests/support/features.h"

namespace {

VekOmbObjectInContext_var InContext(const VekListPtrVekIPLMComponent& path, const VekIPrdObject_var& object) {
  VekOmbObjectInContext_var context;
  VekOmbObjectInContext::CreateObjectInContext(path, VekIPLMComponent_var(object), context.Receive());
  return context;
}

}  // namespace

TEST(Materials, LeadFromAnObjectToItsPattern) {
  FeatureDocument drawing;
  VekISpecObject_var feature = drawing.Make("DrwFeatureMaterial"),
                     pattern = drawing.Make("Section");  // any feature will do
  VekIDrwMaterial_var information = feature;
  ASSERT_TRUE(information && pattern);
  ASSERT_EQ(information->SetDraftingInfo("Steel", "S235", pattern), S_OK);

  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var car = VekProductServices::CreateProduct(products, "Car"),
                    bolt = VekProductServices::CreateProduct(products, "Bolt"),
                    placed = VekProductServices::AddInstance(car, bolt, {}, "Bolt.1");
  VekOmbObjectInContext_var boltInCar =
      InContext({VekIPLMComponent_var(car).Get(), VekIPLMComponent_var(placed).Get()}, placed);
  VekIMatNewMaterialInstance_var instance;
  EXPECT_EQ(
      VekMatAppliedAccess::GetMaterialCore(boltInCar, "VekIMatNewMaterialInstance", instance.ReceiveAny()),
      E_FAIL)
      << "no material is a normal answer";

  ASSERT_EQ(VekMatAppliedAccess::SetMaterial(bolt, VekCreateMaterial(feature)), S_OK);
  ASSERT_EQ(
      VekMatAppliedAccess::GetMaterialCore(boltInCar, "VekIMatNewMaterialInstance", instance.ReceiveAny()),
      S_OK);
  VekIMaterialReference_var material;
  ASSERT_EQ(instance->GetReference(material.Receive()), S_OK);
  VekListValVekBaseUnknown_var domains;
  material->GetDomains("Another", domains);
  EXPECT_EQ(domains.Size(), 0);
  material->GetDomains(VekMaterialTools::GetDomainDraftingType(), domains);
  ASSERT_EQ(domains.Size(), 1);
  VekISpecObject_var found;
  ASSERT_EQ(VekIMaterialDomain_var(domains[1])->GetFeature("DrwFeatureMaterial", found.Receive()), S_OK);

  VekUnicodeString name, text;
  VekISpecObject_var foundPattern;
  ASSERT_EQ(VekIDrwMaterial_var(found)->GetDraftingInfo(name, text, foundPattern), S_OK);
  EXPECT_EQ(name, "Steel");
  EXPECT_EQ(text, "S235");
  EXPECT_EQ(foundPattern, pattern);
  EXPECT_EQ(pattern->GetFather(), feature);

  VekMatAppliedAccess::SetMaterial(bolt, nullptr);
  EXPECT_EQ(VekMatAppliedAccess::GetMaterialCore(boltInCar, "VekIMaterialReference", material.ReceiveAny()),
            E_FAIL);
}
