#pragma once

#include "platform/drafting/generation_spec.h"

// Of the algorithms that a view was made with. What one counts as that does not say it differs by question.
inline int GenVersionOf(VekBaseUnknown* feature, int otherwise) {
  VekIDftGenVersion_var versioned = feature;
  int version = otherwise;
  return versioned && SUCCEEDED(versioned->GetGenVersion(&version)) ? version : otherwise;
}
