// Errors and warnings of the running update.
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/views.h"
#include "startup/view_errors.h"
#include "view_feature/hlr_view.h"

static constexpr std::size_t kMostErrors = 50;

HRESULT VekHlrView::AddError(VekDrwViewUpdateError* error) {
  if (!error) return E_INVALIDARG;
  VekHandle<VekDrwViewUpdateError> kept = error;
  if (!updating_) return S_FALSE;
  constexpr int kWarning = 3, kInformation = 4;
  int type = error->GetInformationOnErrorType();
  bool isFull = errors_.size() >= kMostErrors;
  // Below the limit everything but types 3 and 4 is critical, an error without a set type
  // included. With 50 errors kept, only types 1 and 2 are, so that a type 0 or 3 then just raises
  // lostErrors_. Only the first critical error is held.
  bool isCritical = isFull ? type == 1 || type == 2 : type != kWarning && type != kInformation;
  if (isCritical && !firstCritical_)
    firstCritical_ = kept;
  else if (isFull)
    ++lostErrors_;
  else if (!isCritical)
    errors_.push_back(kept);
  return S_OK;
}

void VekHlrView::ResetErrorLog() {
  lostErrors_ = 0;
  firstCritical_ = nullptr;
  errors_.clear();
}

// Wraps the message of the first critical error in a new view error; null when there was none.
VekDrwViewError* VekHlrView::CreateFirstCriticalError() {
  if (!firstCritical_) return nullptr;
  auto* error = new VekDrwViewError(View().Get(), "ErrorLogCriticalError", "VekMessageForViewUpdate");
  error->SetNLSParameters(1, firstCritical_->GetNLSMessage());
  return error;
}

VekDrwViewError* VekHlrView::GetPossibleGenerationError() {
  VekIDftViewErrorsMng_var kept = GetImpl(0);
  return kept ? kept->GetErrorFromAttributes() : nullptr;
}
// Reads the errors kept with the view, not the log of the running update.
HRESULT VekHlrView::GetPossibleGenerationErrors(VekListPtr<VekDrwViewError>& errors, int& lost) {
  VekIDftViewErrorsMng_var kept = GetImpl(0);
  if (!kept) return E_FAIL;
  kept->GetErrors(errors, lost);
  return S_OK;
}
