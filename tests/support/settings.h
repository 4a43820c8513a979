// The user's drafting settings, as a test needs them.
#pragma once

#include <vector>

#include "platform/runtime/system.h"

// Taken back at the end of the test.
class TemporarySettings {
 public:
  TemporarySettings(std::initializer_list<std::pair<const char*, double>> settings) {
    for (auto& [name, value] : settings) {
      VekSettingRepository::GetRepository("DraftingOptions")->WriteSetting(name, value);
      names_.push_back(name);
    }
  }
  ~TemporarySettings() {
    for (const char* name : names_)
      VekSettingRepository::GetRepository("DraftingOptions")->RemoveSetting(name);
  }

 private:
  std::vector<const char*> names_;
};
