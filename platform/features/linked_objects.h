// All links that lead out of a container, whatever feature keeps them.
#pragma once

#include <functional>

#include "platform/features/feature.h"

// Visits the links to objects in containers of one kind that a feature has, with all below it. `replace` is
// asked for each such object, and for each in whose context a link sees another one; it may be asked for the
// same one again. What it answers takes the object's place; null leaves it.
void VekReplaceLinkedObjects(VekBaseUnknown* feature, const char* containerKind,
                             const std::function<VekBaseUnknown_var(const VekBaseUnknown_var&)>& replace);
