// Workspace filters as the 3D content of views.
#pragma once

#include "interfaces/view_filters.h"
#include "platform/products/filters.h"

// Executing a filter is expensive: it keeps what the last execution gave until somebody releases it.
class VekDftGenPVSServices {
 public:
  // Executes the filter, or gives again what it gave last: a failure too. S_OK without result when it gave
  // none.
  static HRESULT GetPVSResult(VekIWSPPVS* filter, VekIWSPPVSResult_var& result);
  // Why it failed. E_FAIL when it did not.
  static HRESULT GetPVSExecutionError(VekIWSPPVS* filter, VekError** error);
  static HRESULT ReleasePVSBuffer(VekIWSPPVS* filter);
  // The product that the filter selects from; E_FAIL while it is not loaded.
  static HRESULT GetPVSFilteredRoot(VekIWSPPVS* filter, VekIPrdObject_var& root);
  // Several filters as one source; the list holds nothing else. There is no such source yet.
  static HRESULT GetMultiPVSManager(const VekListValVekBaseUnknown_var& filters,
                                    VekBaseUnknown_var& manager) {
    return E_NOTIMPL;
  }
};

// What a filter keeps of its last execution.
class VekDftGenPVSBufferExt : public VekIDftGenPVSBuffer {
  VEK_COMPONENT(VekDftGenPVSBufferExt)
 public:
  bool IsFilled() override { return result_ || error_ || code_ != kNothingHeld; }
  HRESULT SetResult(VekIWSPPVSResult* result, HRESULT code) override;
  HRESULT GetResult(VekIWSPPVSResult_var& result) override;
  HRESULT SetExecutionError(VekError* error, HRESULT code) override;
  HRESULT GetExecutionError(VekError** error) override;
  HRESULT ReleaseBuffer() override;

 private:
  static constexpr HRESULT kNothingHeld = E_NOTIMPL;
  VekIWSPPVSResult_var result_;
  VekError_var error_;
  HRESULT code_ = kNothingHeld;
};
