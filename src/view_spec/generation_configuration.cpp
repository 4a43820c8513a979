/*
 * Hands on what the shared buffer gives, starting from null in case nothing is received.
 */
#include "view_spec/generation_configuration.h"

#include "computation/software_configuration.h"

VekSoftwareConfiguration* GetGenSoftwareConfiguration() {
  VekSoftwareConfiguration* configuration = nullptr;
  VekDrwGenSoftConfigBuffer::GetDrwGenSoftConfigBuffer()->GetSoftwareConfiguration(&configuration);
  return configuration;
}
