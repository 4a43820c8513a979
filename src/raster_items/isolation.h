// Raster results as plain geometry, in their own view or in a sketch.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIView);

// The elements of all primitives, one after the other. The target makes them; the view is that of the result.
VekListValVekBaseUnknown_var CopyVisPropertiesForHRVStabilizer(const VekBaseUnknown_var& stabilizer,
                                                               const VekBaseUnknown_var& target,
                                                               const VekIView_var& view);
