// Errors of views, one a line, as their panel lists them.
#pragma once

#include "startup/view_errors.h"

// True when none is worse than a warning.
bool ListErrors(const std::vector<VekDrwViewError_var>& errors, VekViewErrorPanelMode mode);
