/*
 * Keeps one software configuration for the running update in a buffer made on first use, and hands
 * out copies, so what a reader holds outlives the buffer's deletion.
 */
#include "preprocessing/software_configuration.h"

static std::unique_ptr<VekDrwGenSoftConfigBuffer> theBuffer;

VekDrwGenSoftConfigBuffer* VekDrwGenSoftConfigBuffer::GetDrwGenSoftConfigBuffer() {
  if (!theBuffer) theBuffer.reset(new VekDrwGenSoftConfigBuffer);
  return theBuffer.get();
}
void VekDrwGenSoftConfigBuffer::DeleteDrwGenSoftConfigBuffer() {
  theBuffer.reset();
}

HRESULT VekDrwGenSoftConfigBuffer::SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) {
  if (!configuration) return E_INVALIDARG;
  // Refused before the reset below, so a second object is not taken over. Deleting the buffer
  // makes room for the next update's configuration.
  if (configuration_) {
    VekSysLogAbend("VekDrwGenSoftConfigBuffer: this update has its software configuration already.");
    return E_UNEXPECTED;
  }
  configuration_.reset(configuration);
  return S_OK;
}

HRESULT VekDrwGenSoftConfigBuffer::GetSoftwareConfiguration(VekSoftwareConfiguration** configuration) const {
  if (!configuration) return E_INVALIDARG;
  *configuration =
      configuration_ ? new VekSoftwareConfiguration(*configuration_) : new VekSoftwareConfiguration;
  return configuration_ ? S_OK : kDefaultConfiguration;
}

VekSoftwareConfiguration* GetGenSoftwareConfiguration() {
  VekSoftwareConfiguration* configuration = nullptr;
  // The result code can be dropped: a default comes back too when nothing was set. Asking creates
  // the buffer if there is none.
  VekDrwGenSoftConfigBuffer::GetDrwGenSoftConfigBuffer()->GetSoftwareConfiguration(&configuration);
  return configuration;
}
