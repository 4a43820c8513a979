/*
 * Judges whether a view can be changed now, and tells the user when it cannot. TakesChanges keeps
 * its last finding for half a second and asks FindWarning again only after that, after LookAgain,
 * or when the lock has changed.
 */
#include "mapping/view_readiness.h"

#include "platform/dialogs/application.h"
#include "platform/dialogs/widgets.h"
#include "platform/drafting/view_services.h"
#include "platform/runtime/system.h"

ViewReadiness::ViewReadiness() : timer_(VekResetTimes()) {}

static bool IsLocked(VekBaseUnknown* view) {
  int locked = 0;
  return SUCCEEDED(VekDfuDSVToolbox::GetLockStatus(view, locked)) && locked;
}

ViewReadiness::Warning ViewReadiness::FindWarning(VekBaseUnknown* view) {
  if (IsLocked(view)) return kLocked;
  int status = VekDftUpToDate;
  // A status that cannot be read gives no warning, so the change goes ahead.
  if (FAILED(VekDfuDSVToolbox::GetViewUpdateStatus(view, status))) return kNone;
  switch (status) {
    case VekDftNotUpToDate:
      return kNotUpToDate;
    case VekDft3DDataDeleted:
      return kDeleted3D;
    case VekDftNo3DDataLoaded:
      return kNotLoaded;
  }
  return kNone;
}

// Whoever changes a thousand edges at once is neither told a thousand times, nor has the state of the view
// found out as often, which may take a look at the whole model.
bool ViewReadiness::TakesChanges(const VekIView_var& view, bool needsModel) {
  constexpr unsigned kPause = 500;  // milliseconds
  unsigned now = 0, seconds = 0;
  VekGetTimes(timer_, now, seconds);
  auto isReady = [&] { return lastWarning_ == kNone || (lastWarning_ == kDeleted3D && !needsModel); };
  const bool isLockAsBefore = IsLocked(view) == (lastWarning_ == kLocked);
  // Unsigned subtraction holds when the 32-bit clock starts over: from 4294967200 to 100 makes
  // 196, still within the pause. An answer given from here shows no message.
  if (lastLook_ && now - *lastLook_ <= kPause && isLockAsBefore) return isReady();
  lastLook_ = now;
  lastWarning_ = FindWarning(view);
  if (!isReady()) DisplayWarningMessage(lastWarning_);
  return isReady();
}

void ViewReadiness::DisplayWarningMessage(Warning warning) {
  // Indexed by Warning, so the keys must keep the order of that enum.
  constexpr const char* kKeys[] = {"", "ViewIsLocked", "ViewNotUpToDate", "No3DDataLoad", "3DDataDeleted"};
  constexpr int kStyle = 0x4004000;
  VekApplicationFrame* frame = VekApplicationFrame::GetFrame();
  if (!frame) return;
  const VekUnicodeString text = VekMsgCatalog::BuildMessage(
      "VekGenItemMappingTable", VekUnicodeString("VekGenItemMappingTable.") + kKeys[warning]);
  VekDlgNotify(frame->GetApplicationDocument(), "POPUP", kStyle).DisplayBlocked(text, "Information");
}
