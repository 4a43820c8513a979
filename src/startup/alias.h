// The names that users gave.
#pragma once

#include "platform/runtime/documents.h"

// Empty for what has none.
inline VekUnicodeString GetAliasOf(VekBaseUnknown* object) {
  const VekIAlias_var named = object;
  return named ? named->GetAlias() : VekUnicodeString();
}
