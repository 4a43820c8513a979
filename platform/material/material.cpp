#include "platform/material/material.h"

#include <unordered_map>
#include <vector>

#include "platform/features/feature.h"
#include "platform/geometry/topology.h"
#include "platform/part/modeling.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "platform/visualisation/objects.h"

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

class VekMaterial : public VekIMaterialReference {
  VEK_COMPONENT(VekMaterial)
 public:
  VekMaterial() = default;
  VekMaterial(VekISpecObject* draftingFeature, VekGraphicMaterial* graphics) : graphics_(graphics) {
    if (draftingFeature) domain_ = new VekMaterialDraftingDomain(draftingFeature);
  }
  HRESULT GetDomains(const VekUnicodeString& domainType, VekListValVekBaseUnknown_var& domains) override {
    if (domain_ && domainType == VekMaterialTools::GetDomainDraftingType()) domains.Append(domain_);
    return S_OK;
  }
  HRESULT GetDomainFeature(const char* type, VekISpecObject** feature) override {
    return domain_ ? domain_->GetFeature(type, feature) : E_FAIL;
  }
  VekGraphicMaterial* GetGraphics() const { return graphics_; }

 private:
  VekIMaterialDomain_var domain_;
  VekGraphicMaterial_var graphics_;
};
VEK_EXTENSION(VekMaterial, VekStandalone)
VEK_ANSWERS(VekMaterial, VekIMaterialReference)

VekIMaterialReference_var VekCreateMaterial(VekISpecObject* draftingFeature, VekGraphicMaterial* graphics) {
  return new VekMaterial(draftingFeature, graphics);
}

// ---- Materials applied to objects ----

class VekMaterialInstance : public VekIMatNewMaterialInstance {
  VEK_COMPONENT(VekMaterialInstance)
 public:
  VekMaterialInstance() = default;
  VekMaterialInstance(VekIMaterialReference* material, VekMaterialApplication* application)
      : material_(material), application_(application) {
    if (!application_) application_ = new VekMaterialApplication;
  }
  HRESULT GetReference(VekIMaterialReference** reference) override { return material_.GiveTo(reference); }
  VekGraphicMaterial* GetGraphics() const {
    const auto* known = dynamic_cast<VekMaterial*>(material_->GetImpl());
    return known ? known->GetGraphics() : nullptr;
  }
  VekMaterialApplication* GetApplication() const { return application_; }

 private:
  VekIMaterialReference_var material_;
  VekMaterialApplication_var application_;
};
VEK_EXTENSION(VekMaterialInstance, VekStandalone)
VEK_ANSWERS(VekMaterialInstance, VekIMatNewMaterialInstance)

class VekMaterialShow : public VekExtIVisu {
  VEK_COMPONENT(VekMaterialShow, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    const auto& applied = dynamic_cast<VekMaterialInstance&>(*GetImpl(0));
    if (!applied.GetGraphics()) return nullptr;
    Vek3DBagRep* rep = Vek3DBagRep::CreateRep();
    rep->SetGraphicMaterial(applied.GetGraphics());
    rep->AddMaterialApplication(applied.GetApplication());
    return rep;
  }
};
VEK_EXTENSION(VekMaterialShow, VekDataExtension, "VekMaterialInstance")
VEK_ANSWERS(VekMaterialShow, VekI3DGeoVisu)

namespace {

struct Applied {
  VekBaseUnknown_WR object;
  VekIMatNewMaterialInstance_var material;
};

// By the object, whose place in the memory another one may have taken since.
using Materials = std::unordered_map<VekBaseUnknown*, Applied>;
Materials& TheMaterials() {
  static Materials& materials = *new Materials;
  return materials;
}

VekIMatNewMaterialInstance_var FindMaterial(VekBaseUnknown* object) {
  const auto applied = object ? TheMaterials().find(object->GetImpl()) : TheMaterials().end();
  return applied != TheMaterials().end() && applied->second.object.Get() ? applied->second.material : nullptr;
}

// The object, the feature of a body; the reference of a product, and the one that holds it.
void AddPlaces(const VekBaseUnknown_var& object, std::vector<VekBaseUnknown_var>& places) {
  places.push_back(object);
  if (auto* body = dynamic_cast<VekBody*>(object.Get()))
    places.push_back(VekPartServices::FindFeatureOf(body));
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
}

// A body is asked before the place of its part in the product, and that before all that is shown elsewhere,
// too.
std::vector<VekBaseUnknown_var> WhereAMaterialCanBe(VekOmbObjectInContext& object) {
  std::vector<VekBaseUnknown_var> places;
  VekBaseUnknown_var shown;
  VekIPLMComponent_var component;
  object.QueryInterface(IID_IUnknown, shown.ReceiveAny());
  object.GetPLMComponent(component.Receive());
  const VekBaseUnknown_var starts[] = {shown, object.GetOccurrence(), component};
  for (const VekBaseUnknown_var& start : starts) AddPlaces(start, places);
  for (const VekBaseUnknown_var& start : starts)
    if (VekILinkableObject_var linkable = start) places.push_back(linkable->GetDocument());
  return places;
}

// The material on the object, or the material itself.
HRESULT GiveAs(const IID& wanted, VekIMatNewMaterialInstance& applied, void** out) {
  if (applied.Supports(wanted)) return applied.QueryInterface(wanted, out);
  VekIMaterialReference_var material;
  applied.GetReference(material.Receive());
  return material->QueryInterface(wanted, out);
}

}  // namespace

bool VekMatAppliedAccess::IsInUse() {
  return !TheMaterials().empty();
}

HRESULT VekMatAppliedAccess::GetMaterialCore(VekOmbObjectInContext* object, const char* interfaceName,
                                             void** out) {
  if (!object || !out) return E_INVALIDARG;
  if (!IsInUse()) return E_FAIL;
  VekMetaClass* wanted = VekMetaClass::Find(interfaceName);
  for (const VekBaseUnknown_var& place : WhereAMaterialCanBe(*object))
    if (VekIMatNewMaterialInstance_var applied = FindMaterial(place); applied && wanted)
      return GiveAs(wanted->GetId(), *applied, out);
  return E_FAIL;
}

HRESULT VekMatAppliedAccess::SetMaterial(VekBaseUnknown* object, VekIMaterialReference* material,
                                         VekMaterialApplication* application) {
  if (!object) return E_INVALIDARG;
  std::erase_if(TheMaterials(), [&](const auto& entry) {
    return !entry.second.object.Get() || entry.first == object->GetImpl();
  });
  if (material)
    TheMaterials()[object->GetImpl()] = {VekBaseUnknown_WR(object),
                                         new VekMaterialInstance(material, application)};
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
