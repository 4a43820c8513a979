// Workspace filters as the 3D content of views.
#pragma once

#include "platform/products/filters.h"

VEK_HANDLES(VekIDftGenUpdateDetection);

// No filter can be executed yet: every operation refuses.
class VekDftGenPVSServices {
 public:
  // Runs the filter, or gives again what it gave last.
  static HRESULT GetPVSResult(VekIWSPPVS* filter, VekIWSPPVSResult_var& result) { return E_NOTIMPL; }
  // The product that the filter selects from.
  static HRESULT GetPVSFilteredRoot(VekIWSPPVS* filter, VekIPrdObject_var& root) { return E_NOTIMPL; }
  // Several filters as one source; the list holds nothing else.
  static HRESULT GetMultiPVSManager(const VekListValVekBaseUnknown_var& filters,
                                    VekBaseUnknown_var& manager) {
    return E_NOTIMPL;
  }
};
