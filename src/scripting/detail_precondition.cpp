// For extensions that others add to 2D details: they name this function, and the platform asks it at each
// binding.
#include "platform/sketch/curves.h"

extern "C" int VekDetailPreCond(VekBaseUnknown* object) {
  return VekI2DDetail_var(object) ? 1 : 0;
}
