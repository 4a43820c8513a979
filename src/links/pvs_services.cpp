#include "links/pvs_services.h"

#include <functional>

#include "platform/products/loading.h"
#include "platform/products/structure.h"
#include "startup/switches.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDftGenPVSBufferExt, VekDataExtension, "PLMWspSpecPVS", "PCCMemPLMWspSpecPVS",
              "OSM_PLMWspSpecPVS", "PCCMemPLMWspPVS")
VEK_ANSWERS(VekDftGenPVSBufferExt, VekIDftGenPVSBuffer)

// ---- What a filter keeps ----

HRESULT VekDftGenPVSBufferExt::SetResult(VekIWSPPVSResult* result, HRESULT code) {
  if (!result) return E_INVALIDARG;
  result_ = result;
  code_ = code;
  return S_OK;
}
HRESULT VekDftGenPVSBufferExt::GetResult(VekIWSPPVSResult_var& result) {
  result = result_;
  return code_;
}
HRESULT VekDftGenPVSBufferExt::SetExecutionError(VekError* error, HRESULT code) {
  if (!error) return E_INVALIDARG;
  error_ = error;
  code_ = code;
  return S_OK;
}
HRESULT VekDftGenPVSBufferExt::GetExecutionError(VekError** error) {
  if (!error || *error) return E_INVALIDARG;
  return error_ ? error_.GiveTo(error) : E_FAIL;
}
HRESULT VekDftGenPVSBufferExt::ReleaseBuffer() {
  result_ = nullptr;
  error_ = nullptr;
  code_ = kNothingHeld;
  return S_OK;
}

// ---- Execution ----

namespace {

bool MakesUseless(const VekError* error) {
  const int severity = error ? error->GetInformationOnErrorType() : VekErrorUnrated;
  return severity == VekErrorCritical || severity == VekErrorFatal;
}

// What the judges of filters say, each asked by the function.
std::vector<VekError_var> AskJudges(
    const std::function<void(VekIDibPLMFilterSpecialization&, VekError**)>& ask) {
  VekListValVekBaseUnknown_var judges;
  VekDibPLMFilterSpecializationServices::GetPLMFilterSpecializations(judges);
  std::vector<VekError_var> errors;
  for (const VekIDibPLMFilterSpecialization_var judge : judges) {
    VekError_var error;
    if (judge) ask(*judge, error.Receive());
    if (error) errors.push_back(error);
  }
  return errors;
}

VekError_var FindExecutionError(HRESULT code) {
  VekError_var error = VekError::VekGetLastError(code);
  if (!error && FAILED(code))
    error = new VekDrwError("Load3DSpecPVSLinkInternalError", "VekMessageForViewUpdate", 1);
  if (error && FAILED(code)) error->SetInformationOnErrorType(VekErrorCritical);
  return error;
}

// The first one, unless it is harmless and a later one is worse.
VekError_var Select(VekError_var selected, const std::vector<VekError_var>& errors) {
  for (const VekError_var& error : errors)
    if (!selected || (!MakesUseless(selected) &&
                      error->GetInformationOnErrorType() < selected->GetInformationOnErrorType()))
      selected = error;
  return selected;
}

HRESULT Execute(VekIWSPPVS* filter, VekIDftGenPVSBuffer& buffer) {
  const bool heedsErrors = !Switch::DRW_GEN_NO_ERROR_MGT_FROM_PVS;
  std::vector<VekError_var> errors =
      AskJudges([&](auto& judge, VekError** error) { judge.GetError(filter, error); });
  const bool isBlocked =
      heedsErrors && std::any_of(errors.begin(), errors.end(),
                                 [](const VekError_var& error) { return MakesUseless(error); });
  HRESULT code = E_FAIL;
  VekIWSPPVSResult_var result;
  VekError_var ofExecution;
  if (!isBlocked) {
    if (Trace::DRW_PVS.IsActive()) Trace::DRW_PVS.TraPutLN("DRW_PVS: WARNING !!! REPLAYING PVS : ");
    code = filter->Execute(result.Receive());
    ofExecution = FindExecutionError(code);
  }
  if (ofExecution)
    for (const VekError_var& error :
         AskJudges([&](auto&judge, VekError**answer) { judge.GetError(filter, ofExecution, answer); }))
      errors.push_back(error);
  if (VekError_var selected = heedsErrors ? Select(ofExecution, errors) : VekError_var()) {
    if (MakesUseless(selected)) {
      code = E_FAIL;
      result = nullptr;
    }
    buffer.SetExecutionError(selected, code);
  }
  if (SUCCEEDED(code) && result) buffer.SetResult(result, code);
  return code;
}

}  // namespace

HRESULT VekDftGenPVSServices::GetPVSResult(VekIWSPPVS* filter, VekIWSPPVSResult_var& result) {
  if (!filter) return E_INVALIDARG;
  VekIDftGenPVSBuffer_var buffer = filter;
  if (!buffer || VekOmyOnlineOfflineSwitch::IsOffline()) return E_FAIL;
  const HRESULT code = buffer->IsFilled() ? S_OK : Execute(filter, *buffer);
  return buffer->IsFilled() ? buffer->GetResult(result) : code;
}

HRESULT VekDftGenPVSServices::GetPVSExecutionError(VekIWSPPVS* filter, VekError** error) {
  if (!filter || !error || *error) return E_INVALIDARG;
  VekIDftGenPVSBuffer_var buffer = filter;
  return buffer ? buffer->GetExecutionError(error) : E_FAIL;
}

HRESULT VekDftGenPVSServices::ReleasePVSBuffer(VekIWSPPVS* filter) {
  if (!filter) return E_INVALIDARG;
  VekIDftGenPVSBuffer_var buffer = filter;
  return buffer ? buffer->ReleaseBuffer() : E_FAIL;
}

HRESULT VekDftGenPVSServices::GetPVSFilteredRoot(VekIWSPPVS* filter, VekIPrdObject_var& root) {
  if (!filter) return E_INVALIDARG;
  root = nullptr;
  VekHandle<VekIWSPRootIdentification> identification;
  if (VekOmyOnlineOfflineSwitch::IsOffline() ||
      FAILED(filter->GetRootIdentification(identification.Receive())) || !identification)
    return E_FAIL;
  VekListPtrVekIPLMComponent loaded;
  VekPLMComponentInterfacesServices::GetPLMComponentsInSession(loaded);
  for (VekIPLMComponent* one : loaded) {
    VekIPLMComponent_var component;
    *component.Receive() = one;  // with the reference that the list brings
    VekIAdpPLMIdentificator_var identificator;
    if (!root && SUCCEEDED(component->GetAdpIdentificator(identificator.Receive())) && identificator &&
        identification->IsSame(identificator))
      root = component;
  }
  return root ? S_OK : E_FAIL;
}
