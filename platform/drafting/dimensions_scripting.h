// Generated dimensions.
#pragma once

#include "platform/runtime/components.h"

// Keeps the options of a sheet's generations of dimensions.
class VekIDrwGenDim : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGenDim)
  // Indexes go from 0 to 7; E_FAIL for others. Only 1 counts as set.
  virtual HRESULT SetRootAttribute(int index, int value) = 0;
  virtual HRESULT GetRootAttribute(int index, int& value) = 0;
};
VEK_HANDLES(VekIDrwGenDim);
