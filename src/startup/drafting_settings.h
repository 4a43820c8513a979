// What the user set for all drawings.
#pragma once

#include "platform/runtime/system.h"

// `otherwise` for what was never set.
template <class Number>
Number ReadDraftingSetting(const char* name, Number otherwise) {
  if (const auto* settings = VekSettingRepository::GetRepository("DraftingOptions"))
    settings->ReadSetting(name, &otherwise);
  return otherwise;
}
