// Shows the steps of a view update to whoever watches it.
#pragma once

#include "platform/dialogs/application.h"
#include "platform/drafting/views.h"

// One step, as listeners to updates get it.
class VekDftGenUpdateTaskData {
 public:
  void SetObject(VekBaseUnknown* object) { object_ = object; }
  // E_UNEXPECTED while there is none.
  HRESULT GetObject(VekBaseUnknown_var& object) const;
  // The name of the view, and what is being done.
  VekListValVekUnicodeString texts;

 private:
  VekBaseUnknown_var object_;
};

class VekDftGenProcessMgrServices {
 public:
  // That of the view's drawing.
  static HRESULT RetrieveProcessManager(const VekIView_var& view, VekIProcessManager** manager);
  // `step` names a message of the catalog of view updates, which `defaultText` replaces. Steps that come
  // several times have a pass number. S_FALSE when the user wants to stop; E_FAIL when nobody watches.
  static HRESULT SetNextTask(const VekIView_var& view, const char* step, const char* defaultText,
                             VekIProcessManager* manager = nullptr, int pass = 0);
};
