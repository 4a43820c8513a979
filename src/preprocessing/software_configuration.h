// The version of the modeler's algorithms that one view update uses for everything it does.
#pragma once

#include "platform/geometry/objects.h"

// Exists once, from its first use to the end of the update. Who runs the update sets the configuration at its
// start, and deletes the buffer at its end whatever happened.
class VekDrwGenSoftConfigBuffer {
 public:
  static VekDrwGenSoftConfigBuffer* GetDrwGenSoftConfigBuffer();
  static void DeleteDrwGenSoftConfigBuffer();
  // Takes the reference over. One configuration an update: a second one is refused, and stays the caller's.
  HRESULT SetSoftwareConfiguration(VekSoftwareConfiguration* configuration);
  // A copy, which belongs to the caller: of the update's configuration, else a default one, which
  // kDefaultConfiguration tells.
  HRESULT GetSoftwareConfiguration(VekSoftwareConfiguration** configuration) const;
  static constexpr HRESULT kDefaultConfiguration = 0x40202;

 private:
  VekDrwGenSoftConfigBuffer() = default;
  VekOwned<VekSoftwareConfiguration> configuration_;
};

// For geometric work on a view: what the running update uses, else a default configuration. The caller
// releases it.
VekSoftwareConfiguration* GetGenSoftwareConfiguration();
