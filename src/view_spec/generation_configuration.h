// Which version of the modeler's algorithms geometric work on a view is to use.
#pragma once

#include "platform/geometry/objects.h"

// A new object, which the caller releases: a copy of what the running update uses, else a default
// configuration.
VekSoftwareConfiguration* GetGenSoftwareConfiguration();
