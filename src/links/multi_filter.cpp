/*
 * Lets a view treat several filters as one source. The request comes from the first filter alone,
 * while opening runs through the whole list and names one common root.
 */
#include "links/multi_filter.h"

#include "links/pvs_services.h"
#include "platform/products/structure.h"

VEK_EXTENSION(VekDftGenMultiPVSMgr, VekStandalone)
VEK_ANSWERS(VekDftGenMultiPVSMgr, VekIDftGenRequest)
VEK_ANSWERS(VekDftGenMultiPVSMgr, VekIDftPublicGenRequest)
VEK_ANSWERS(VekDftGenMultiPVSMgr, VekIDftGenUpdateDetection)

HRESULT VekDftGenMultiPVSMgr::GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                                            int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  if (!filters_.Size()) return E_FAIL;
  return VekDftGenPVSServices::RequestFilteredRoot(VekIWSPPVS_var(filters_[1]), requests, count);
}

HRESULT VekDftGenMultiPVSMgr::GetOpenDependencies(VekDftGenContext* context, VekListPtrVekIPLMComponent&,
                                                  VekListPtrVekIPLMComponent& roots) {
  if (!context) return E_INVALIDARG;
  if (!filters_.Size()) return E_FAIL;
  HRESULT rc = S_OK;
  VekIPLMComponent_var root;
  for (const VekIWSPPVS_var filter : filters_) {
    VekIPrdObject_var ofThis;
    const HRESULT loaded = filter ? VekDftGenPVSServices::LoadPVSSpec(filter, ofThis.Receive()) : E_FAIL;
    // The worst outcome wins: S_OK, S_FALSE, S_OK gives S_FALSE, and after one failure E_FAIL
    // stays, whatever the later filters answer.
    if (FAILED(loaded) || rc == S_OK) rc = FAILED(loaded) ? E_FAIL : loaded;
    if (!root) root = ofThis;
  }
  // The root is named even when a filter failed. GiveTo passes the reference on with the raw
  // pointer, since the list holds plain pointers.
  if (root) {
    VekIPLMComponent* handedOut = nullptr;
    root.GiveTo(&handedOut);
    roots.Append(handedOut);
  }
  return rc;
}
