#include "platform/material/material.h"

#include <vector>

#include "platform/features/feature.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"

VEK_EXTENSION(VekGraphicMaterial, VekStandalone)
VEK_EXTENSION(VekMaterialApplication, VekStandalone)
VEK_EXTENSION(VekMatDomainInfoAdapter, VekStandalone)
VEK_EXTENSION(VekMaterialDomainAuthoringAdaptor, VekStandalone)
VEK_EXTENSION(VekMaterialDomainContentAdaptor, VekStandalone)
VEK_EXTENSION(VekMatDomainCompareAdaptor, VekStandalone)
VEK_EXTENSION(VekMatK2AttributeDumpAdaptor, VekStandalone)

// ---- A material with one drafting domain ----

class VekMaterialDraftingDomain : public VekIMaterialDomain {
  VEK_COMPONENT(VekMaterialDraftingDomain)
 public:
  VekMaterialDraftingDomain() = default;
  explicit VekMaterialDraftingDomain(VekISpecObject* feature) : feature_(feature) {}
  HRESULT GetFeature(const char* type, VekISpecObject** feature) override {
    return feature_ && feature_->IsSubTypeOf(type) ? feature_.GiveTo(feature) : E_FAIL;
  }

 private:
  VekISpecObject_var feature_;
};
VEK_EXTENSION(VekMaterialDraftingDomain, VekStandalone)
VEK_ANSWERS(VekMaterialDraftingDomain, VekIMaterialDomain)

class VekMaterial : public VekIMaterialReference, public VekIMatNewMaterialInstance {
  VEK_COMPONENT(VekMaterial)
 public:
  VekMaterial() = default;
  explicit VekMaterial(VekISpecObject* draftingFeature) {
    if (draftingFeature) domain_ = new VekMaterialDraftingDomain(draftingFeature);
  }
  HRESULT GetDomains(const VekUnicodeString& domainType, VekListValVekBaseUnknown_var& domains) override {
    if (domain_ && domainType == VekMaterialTools::GetDomainDraftingType()) domains.Append(domain_);
    return S_OK;
  }
  HRESULT GetDomainFeature(const char* type, VekISpecObject** feature) override {
    return domain_ ? domain_->GetFeature(type, feature) : E_FAIL;
  }
  HRESULT GetReference(VekIMaterialReference** reference) override {
    return VekIMaterialReference_var(this).GiveTo(reference);
  }

 private:
  VekIMaterialDomain_var domain_;
};
VEK_EXTENSION(VekMaterial, VekStandalone)
VEK_ANSWERS(VekMaterial, VekIMaterialReference)
VEK_ANSWERS(VekMaterial, VekIMatNewMaterialInstance)

VekIMaterialReference_var VekCreateMaterial(VekISpecObject* draftingFeature) {
  return new VekMaterial(draftingFeature);
}

// ---- Materials applied to objects ----

namespace {

struct Applied {
  VekBaseUnknown_WR object;
  VekIMaterialReference_var material;
};

std::vector<Applied>& TheMaterials() {
  static std::vector<Applied>& materials = *new std::vector<Applied>;
  return materials;
}

VekIMaterialReference_var FindMaterial(VekBaseUnknown* object) {
  for (const Applied& applied : TheMaterials())
    if (object && applied.object.Get() == object) return applied.material;
  return nullptr;
}

// The object, its reference, the product that holds it, and its document.
std::vector<VekBaseUnknown_var> WhereAMaterialCanBe(const VekBaseUnknown_var& object) {
  std::vector<VekBaseUnknown_var> places = {object};
  if (VekIPrdObject_var product = object) {
    VekBaseUnknown_var reference, father;
    product->GetReference(IID_IUnknown, reference.ReceiveAny());
    product->GetFatherProduct(IID_IUnknown, father.ReceiveAny());
    places.insert(places.end(), {reference, father});
    if (VekIPrdObject_var above = father) {
      above->GetReference(IID_IUnknown, reference.ReceiveAny());
      places.push_back(reference);
    }
  }
  if (VekILinkableObject_var linkable = object) places.push_back(linkable->GetDocument());
  return places;
}

}  // namespace

HRESULT VekMatAppliedAccess::GetMaterialCore(VekOmbObjectInContext* object, const char* interfaceName,
                                             void** out) {
  if (!object || !out) return E_INVALIDARG;
  VekMetaClass* wanted = VekMetaClass::Find(interfaceName);
  VekBaseUnknown_var shown;
  VekIPLMComponent_var component;
  object->QueryInterface(IID_IUnknown, shown.ReceiveAny());
  object->GetPLMComponent(component.Receive());
  for (const VekBaseUnknown_var& start : {shown, VekBaseUnknown_var(component)})
    for (const VekBaseUnknown_var& place : WhereAMaterialCanBe(start))
      if (VekIMaterialReference_var material = FindMaterial(place); material && wanted)
        return material->QueryInterface(wanted->GetId(), out);
  return E_FAIL;
}

HRESULT VekMatAppliedAccess::SetMaterial(VekBaseUnknown* object, VekIMaterialReference* material) {
  if (!object) return E_INVALIDARG;
  std::erase_if(TheMaterials(), [&](const Applied& applied) {
    VekBaseUnknown_var known = applied.object.Get();
    return !known || known == object;
  });
  if (material) TheMaterials().push_back({VekBaseUnknown_WR(object), material});
  return S_OK;
}

// ---- Drafting information ----

class VekDrwMaterialExt : public VekIDrwMaterial {
  VEK_COMPONENT(VekDrwMaterialExt)
 public:
  HRESULT GetDraftingInfo(VekUnicodeString& name, VekUnicodeString& text,
                          VekISpecObject_var& pattern) override {
    VekISpecAttrAccess_var access = this;
    if (!access) return E_FAIL;
    name = access->GetString(access->GetAttrKey("DraftingName"));
    text = access->GetString(access->GetAttrKey("DraftingText"));
    pattern = access->GetSpecObject(access->GetAttrKey("DraftingPattern"));
    return S_OK;
  }
  HRESULT SetDraftingInfo(const VekUnicodeString& name, const VekUnicodeString& text,
                          const VekISpecObject_var& pattern) override {
    VekISpecAttrAccess_var access = this;
    if (!access) return E_FAIL;
    for (HRESULT rc : {access->SetString(access->GetAttrKey("DraftingName"), name),
                       access->SetString(access->GetAttrKey("DraftingText"), text),
                       access->SetSpecObject(access->GetAttrKey("DraftingPattern"), pattern)})
      if (FAILED(rc)) return rc;
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwMaterialExt, VekCodeExtension, "DrwFeatureMaterial", "Drafting_MaterialDomainManager")
VEK_ANSWERS(VekDrwMaterialExt, VekIDrwMaterial)
