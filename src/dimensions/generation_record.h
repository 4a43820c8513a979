// The options of a sheet's generations of dimensions, kept with the sheet.
#pragma once

#include "early_items/early_types.h"

VEK_EARLY_DATA(VekGenDimEarlyData)

class VekGenDimEarlyServices {
 public:
  // A new record without father, asked for the interface.
  static HRESULT CreateGenDim(VekIContainer* container, const IID& iid, void** record);
};
