// Whether a view takes changes of the user now: not while it is locked or out of date.
#pragma once

#include <optional>

#include "platform/drafting/views.h"

class ViewReadiness {
 public:
  ViewReadiness();

  // The user is told why not. Lines of meshes and pictures are known by their numbers: they need no model.
  bool TakesChanges(const VekIView_var& view, bool needsModel = true);
  // After each update. Else the state of the view is looked at now and then only.
  void LookAgain() { lastLook_.reset(); }

 private:
  enum Warning { kNone, kLocked, kNotUpToDate, kNotLoaded, kDeleted3D };
  static Warning FindWarning(VekBaseUnknown* view);
  static void DisplayWarningMessage(Warning warning);

  unsigned timer_;
  std::optional<unsigned> lastLook_;
  Warning lastWarning_ = kNone;
};
