// Materials that say how parts made of them are hatched, and drawings that ask them.
#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "platform/drafting/patterns.h"
#include "platform/features/services.h"
#include "platform/material/material.h"
#include "platform/products/structure.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/styles/style_services.h"
#include "tests/support/drawings.h"

// Prepares a drawing with a material whose drafting data is one hatching of the given name and
// angle. ApplyTo puts that material on products, and HatchByMaterial imports a standard that makes
// views take cut patterns from materials.
struct HatchedMaterial : DrawingFixture {
  HatchedMaterial(const char* name, double angle) {
    VekOsmSUHandler("DrwFeatureMaterial").Instanciate(feature, document->GetSpecContainer());
    factory->CreatePattern(VekHatching, VekIDrwHatchingPattern::ClassId(), pattern.ReceiveAny());
    pattern->SetName(name);
    pattern->SetAngle(angle);
    VekIDrwMaterial_var(feature)->SetDraftingInfo(name, "", pattern);
  }
  // An instance, or the product itself.
  void ApplyTo(const VekIPrdObject_var& part) const {
    // The material belongs on the product that instances refer to. If there is no reference, the
    // argument is taken as that product.
    VekIPrdObject_var reference;
    part->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
    VekMatAppliedAccess::SetMaterial(reference ? reference : part, VekCreateMaterial(feature));
  }

  VekISpecObject_var feature;
  VekIDrwHatchingPattern_var pattern;
};

inline void HatchByMaterial(const VekDocument_var& drawing) {
  const VekUnicodeString path = testing::TempDir() + "ByMaterial.xml";
  // The stream is a temporary, so the file is written and closed before it is added below.
  std::ofstream(path.ToStdString())
      << R"(<standard category="drafting" name="ByMaterial"><group name="View"><group name="Generation">
            <text name="MaterialCutPattern">Material</text></group></group></standard>)";
  // A failure leaves only this function, not the test that called it.
  ASSERT_EQ(VekStandardFiles::Add(path), "");
  VekIDftDocumentServices_var(drawing)->GetStandardManager()->ImportStandard("drafting:ByMaterial", nullptr);
}
