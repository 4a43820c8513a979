// Generated elements as plain ones that look the same, in their own view or in a sketch. Who isolates an
// element takes the original away afterwards.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekISpecObject);

// The target answers the factories of a view. All answer null when it lacks one, or when there is nothing to
// copy.

// Of an edge; ellipses whose radii are all but equal become circles.
VekISpecObject_var CopyVisPropertiesForGenItem(const VekBaseUnknown_var& edge,
                                               const VekBaseUnknown_var& target);
VekISpecObject_var CopyVisPropertiesForGenPoint(const VekBaseUnknown_var& point,
                                                const VekBaseUnknown_var& target);
// Of a line that a mesh gave: at least two points.
VekISpecObject_var CopyVisPropertiesForHybridItem(const VekBaseUnknown_var& item,
                                                  const VekBaseUnknown_var& target);
// Area fills with a pattern of their own.
VekListValVekBaseUnknown_var CopyVisPropertiesForGenShape(const VekBaseUnknown_var& shape,
                                                          const VekBaseUnknown_var& target);
