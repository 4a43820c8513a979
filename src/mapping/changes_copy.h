// What the user changed in one view, for another one of the same 3D.
#pragma once

#include "platform/drafting/generation_spec.h"

// The changes of the target make room for copies of the source's. They show with the target's next update.
void CopyChanges(const VekIHlrView_var& source, const VekIHlrView_var& target);
