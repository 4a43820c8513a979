// How sources read what the style of the view says of them: through the context that they are asked in.
#pragma once

#include "loading/retrieved_view.h"

// From now on the context is about the object. It stays as it is where the view uses no style.
void SetStyleAccess(const RetrievedView& view, VekBaseUnknown* object, VekDftGenContext* context);
// A copy, about the object.
VekDftGenContext_var CreateContextOf(const RetrievedView& view, VekBaseUnknown* object,
                                     const VekDftGenContext& context);
