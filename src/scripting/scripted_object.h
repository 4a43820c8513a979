// From objects to those that scripts know them by.
#pragma once

#include "platform/runtime/scripting.h"

// Its own scripting object, or itself when it has none.
inline HRESULT GiveScripted(const VekBaseUnknown_var& object, VekIABase** out) {
  const VekIBaseAccess_var access = object;
  if (access && SUCCEEDED(access->GetScriptingObject(out))) return S_OK;
  return VekIABase_var(object).GiveTo(out);
}
