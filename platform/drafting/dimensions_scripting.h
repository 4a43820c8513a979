// Generated dimensions.
#pragma once

#include "platform/runtime/components.h"

// Record of the last generation of dimensions on a sheet.
class VekIDrwGenDim : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGenDim)
};
VEK_HANDLES(VekIDrwGenDim);
