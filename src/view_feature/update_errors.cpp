/*
 * Sorts the errors of an update as they arrive. The first critical one is held for the failure
 * message, and warnings and informations fill a list of limited length. KeepIn hands the list and
 * the overflow count to the drawing in portions.
 */
#include "view_feature/update_errors.h"

#include "interfaces/view_feature.h"
#include "platform/drafting/views.h"
#include "startup/view_errors.h"

static constexpr std::size_t kMostErrors = 50;

void UpdateErrors::Add(const VekDrwViewUpdateError_var& error) {
  const int type = error->GetInformationOnErrorType();
  const bool isFull = listed_.size() >= kMostErrors;
  // Past the limit an error must say that it is one.
  const bool isCritical = isFull ? type == VekErrorCritical || type == VekErrorFatal
                                 : type != VekErrorWarning && type != VekErrorInformation;
  // With 49 listed, an error of some other type is taken as critical; with 50 listed, the same
  // error only raises lost_.
  if (isCritical && !firstCritical_)
    firstCritical_ = error;
  else if (isFull)
    ++lost_;
  else if (!isCritical)
    listed_.push_back(error);
}

VekDrwViewError* UpdateErrors::NewCriticalError(VekIView* view) const {
  if (!firstCritical_) return nullptr;
  auto* error = new VekDrwViewError(view, "ErrorLogCriticalError", "VekMessageForViewUpdate");
  error->SetNLSParameters(1, firstCritical_->GetNLSMessage());
  return error;
}

void UpdateErrors::KeepIn(VekIDftViewErrorsMng& drawing) {
  VekListPtrVekDrwViewUpdateError errors;
  // kept_ marks where the last call stopped: after 3 of 5 errors were handed over, only the last 2
  // go out now.
  for (; kept_ < listed_.size(); ++kept_) errors.Append(listed_[kept_]);
  if (errors.Size()) drawing.SetErrors(errors);
  if (lost_ > keptLost_) drawing.SetErrorOverflow(lost_ - keptLost_);
  keptLost_ = lost_;
}
