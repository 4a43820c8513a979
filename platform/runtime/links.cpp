#include "platform/runtime/links.h"

HRESULT VekOmbRelationalBrowseServices::GetRelationSnapshotSpecifications(
    VekIPLMComponent* representation, void*, VekOmbRelationSpecifications** specifications) {
  return E_NOTIMPL;
}

HRESULT VekOmbRelationalEditServices::RerouteForDrafting(VekOmbRelationSpecifications* specifications) {
  return specifications ? specifications->Apply() : E_INVALIDARG;
}
