// From a view to the feature that generates it.
#pragma once

#include "platform/drafting/generation_spec.h"

// Null for a view that is only drawn by hand.
inline VekISpecObject_var FindViewFeature(const VekBaseUnknown_var& view) {
  const VekIDrwResult_var result = view;
  return result ? result->GetViewFeature() : VekISpecObject_var();
}
