// Generative views: their parameters, results and versions.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// The version of the algorithms that a feature was made with. Older ones keep their result.
class VekIDftGenVersion : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenVersion)
  virtual HRESULT GetGenVersion(int* version) = 0;
  // To the current one.
  virtual HRESULT Upgrade() = 0;
  // 0 current, 1 older.
  virtual HRESULT GetVersionStatus(int* status) = 0;
};
VEK_HANDLES(VekIDftGenVersion);
