#include "mapping/mapping_element.h"

#include "interfaces/view_feature.h"
#include "interfaces/view_request.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"

VEK_EXTENSION(VekGenItemMappingElt, VekDataExtension, "GenItemMappingElt")
VEK_ANSWERS(VekGenItemMappingElt, VekIDftGen2DTo3DStabilizer)

// ---- Both kinds ----

VekIDftLinkableObject_var VekMappingElementExt::Resolve(const char* attribute, int position, int* status) {
  constexpr int kAsItStands = 3;
  VekISpecAttrKey_var key = GetAttrKey(attribute);
  VekIDftLinkableObject_var link;
  if (key && HasValue(key))
    VekDfsLinksToolbox::GetExternalObject(this, key, position, kAsItStands, 0, status, link.Receive());
  return link;
}

static VekIHlrViewLists_var ViewAbove(VekISpecObject_var feature) {
  for (; feature; feature = feature->GetFather())
    if (VekIHlrViewLists_var view = feature) return view;
  return nullptr;
}

// The flag tells the view that the link is in use although no item has it.
HRESULT VekMappingElementExt::KeepProductLink(VekIDftLinkableObject* product) {
  VekIHlrViewLists_var view = ViewAbove(GetFather());
  VekISpecObject_var feature = view ? view->AddProduct(product) : VekISpecObject_var();
  VekIDftGenExternalLink_var link = feature;
  if (!link || FAILED(link->SetFlag(true))) return E_FAIL;
  return Fields().SetLink("RefProduct", feature);
}

// ---- Specifications ----

HRESULT VekGenItemMappingElt::SetSpec(Spec spec, int value) {
  VekISpecAttribute_var specs = GetAttribute("Spec2D");
  return specs ? specs->SetInteger(value, spec) : E_FAIL;
}
HRESULT VekGenItemMappingElt::GetSpec(Spec spec, int* value) {
  VekISpecAttribute_var specs = GetAttribute("Spec2D");
  if (!value) return E_INVALIDARG;
  if (!specs) return E_FAIL;
  *value = specs->GetInteger(spec);
  return S_OK;
}

static bool IsInSectionThatShowsAllUncut(VekISpecObject_var feature) {
  for (int generation = 0; feature && generation < 3; ++generation) feature = feature->GetFather();
  VekIGenerSpec_var parameters = feature;
  VekISection_var section = parameters ? parameters->GetSection() : VekISpecObject_var();
  return section && section->GetVersion() & SectionProfile::kShowsAllUncut;
}
HRESULT VekGenItemMappingElt::GetCutSpec(int* specification) {
  HRESULT rc = GetSpec(kCut, specification);
  if (SUCCEEDED(rc) && *specification == 0 && IsInSectionThatShowsAllUncut(GetImpl(0))) *specification = 2;
  return rc;
}

HRESULT VekGenItemMappingElt::SetDeleted(int deleted) {
  return Fields().Has("DeletedByUser") ? Fields().SetInteger("DeletedByUser", deleted) : E_FAIL;
}
HRESULT VekGenItemMappingElt::GetElementType(int& type) {
  type = -1;
  return E_FAIL;
}

// ---- Where it comes from ----

HRESULT VekGenItemMappingElt::GetProduct(VekIDftLinkableObject** product) {
  VekIDftGenExternalLink_var link = ProductLink();
  return link ? link->GetProductLink(product) : E_FAIL;
}

HRESULT VekGenItemMappingElt::GetThreadStabilizer(VekISpecObject** stabilizer) {
  if (!stabilizer) return E_INVALIDARG;
  VekISpecObject_var kept = Fields().GetFeature("ThreadStabilizer");
  return kept ? kept.GiveTo(stabilizer) : E_FAIL;
}

HRESULT VekGenItemMappingElt::SetThreadStabilizer(const VekISpecObject_var& stabilizer) {
  if (!stabilizer) return E_INVALIDARG;
  Fields().SetLink("ThreadStabilizer", stabilizer);
  VekIDftGenExternalLink_var link = stabilizer;
  if (!link && VekIDftGen3DTransfoStable_var(stabilizer)) link = stabilizer->GetFather();
  return link ? link->SetFlag(true) : E_FAIL;
}

VekIDftLinkableObject_var VekGenItemMappingElt::GetRepOccurrence() {
  VekIDftLinkableObject_var found;
  if (SUCCEEDED(GetProduct(found.Receive())) && found) return found;
  if ((found = Resolve("LinkToProduct"))) return found;
  VekISpecAttribute_var geometry = GetAttribute("Link3DGeometry");
  for (int i = 1, size = geometry ? geometry->GetListSize() : 0; i <= size; ++i)
    if ((found = Resolve("Link3DGeometry", i))) return found;
  return nullptr;
}

int VekGenItemMappingElt::InternalUpdate() {
  VekIDftGenExternalLink_var link = ProductLink();
  if (link && SUCCEEDED(link->CheckLinks())) return 1;
  return Fields().GetFeature("ThreadStabilizer") ? 1 : -1;
}
