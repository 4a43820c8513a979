#include "view_spec/drafting_material.h"

#include "platform/drafting/links.h"
#include "platform/drafting/view_services.h"
#include "platform/features/feature.h"
#include "platform/geometry/topology.h"
#include "platform/material/material.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "platform/runtime/errors.h"

static VekOmbObjectInContext_var MakeContext(VekIDftLinkableObject& object) {
  VekListPtrVekIPLMComponent path;
  VekOmbObjectInContext_var made;
  object.GetComponentsOfPath(path);
  VekOmbObjectInContext::CreateObjectInContext(path, object.GetPLMComponent(), made.Receive());
  return made;
}

static VekOmbObjectInContext_var MakeContext(VekIDftLinkableObject& object, VekBody& body) {
  VekListPtrVekIPLMComponent path;
  VekOmbObjectInContext_var made;
  object.GetComponentsOfPath(path);
  path.Append(object.GetPLMComponent());
  VekOmbObjectInContext::CreateElementInContext(path, &body, made.Receive());
  return made;
}

VekIMatNewMaterialInstance_var FindAppliedMaterial(VekIDftLinkableObject& object, VekBody* body) {
  VekIMatNewMaterialInstance_var applied;
  if (!VekMatAppliedAccess::IsInUse()) return applied;
  constexpr auto kInstance = &VekIMatNewMaterialInstance::ClassName;
  if (body && SUCCEEDED(VekMatAppliedAccess::GetMaterialCore(MakeContext(object, *body), kInstance(),
                                                             applied.ReceiveAny())))
    return applied;
  VekOmbObjectInContext_var inContext = object.GetObjectInContext();
  if (!inContext) {
    VekSysLogAbend("probl\350me de recherche du contexte dans VekEarlyGenShapeDrawShapeExt::GetDrwMaterial");
    inContext = MakeContext(object);
  }
  if (FAILED(VekMatAppliedAccess::GetMaterialCore(inContext, kInstance(), applied.ReceiveAny())))
    VekMatAppliedAccess::GetMaterialCore(MakeContext(object), kInstance(), applied.ReceiveAny());
  return applied;
}

VekIDrwMaterial_var FindDraftingMaterial(VekIDftLinkableObject* object) {
  const VekIMatNewMaterialInstance_var applied =
      object ? FindAppliedMaterial(*object) : VekIMatNewMaterialInstance_var();
  VekIMaterialReference_var material;
  if (!applied) return nullptr;
  if (FAILED(applied->GetReference(material.Receive()))) {
    VekDftLoadToolbox::SmartLoadMaterial(object->GetProduct());
    if (FAILED(applied->GetReference(material.Receive()))) return nullptr;
  }
  VekListValVekBaseUnknown_var domains;
  VekISpecObject_var feature;
  material->GetDomains(VekMaterialTools::GetDomainDraftingType(), domains);
  if (domains.Size()) VekIMaterialDomain_var(domains[1])->GetFeature("DrwFeatureMaterial", feature.Receive());
  return feature;
}

VekISpecObject_var FindMaterialPattern(VekIDftLinkableObject* object) {
  const VekIDrwMaterial_var material = FindDraftingMaterial(object);
  VekUnicodeString name, text;
  VekISpecObject_var pattern;
  if (material) material->GetDraftingInfo(name, text, pattern);
  return pattern;
}
