/*
 * Thin entry points for links and relations that ask an object for the interface in question and
 * pass the call on, with an empty text or an error code when there is none.
 */
#include "platform/runtime/links.h"

#include "platform/runtime/documents.h"

// The filter itself: an external-link attribute keeps where it is.
HRESULT VekOmbCuteUniversalLink::Create(VekILinkableObject* object, VekBaseUnknown** link) {
  return VekBaseUnknown_var(object).GiveTo(link);
}

VekUnicodeString VekComponentId::GetAlias() const {
  VekIAlias_var component = component_;
  return component ? component->GetAlias() : VekUnicodeString();
}

HRESULT VekOmbRelationalBrowseServices::GetRelationSnapshotSpecifications(
    VekBaseUnknown* representation, void*, VekOmbRelationSpecifications** specifications) {
  VekIOmbRelationalContent_var content = representation;
  // Without the interface, the output pointer is left untouched.
  return content ? content->GetRelationSpecifications(specifications) : E_NOINTERFACE;
}

HRESULT VekOmbRelationalEditServices::RerouteForDrafting(VekOmbRelationSpecifications* specifications) {
  // The specifications carry the edited paths themselves, so nothing else is needed here.
  return specifications ? specifications->Apply() : E_INVALIDARG;
}
