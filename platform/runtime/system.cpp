#include "platform/runtime/system.h"

#include <cstdlib>
#include <cstring>

const char* VekGetEnv(const char* name) { return std::getenv(name); }

HRESULT VekGetEnvValue(const char* name, char** out) {
  const char* value = std::getenv(name);
  if (!out) return E_INVALIDARG;
  if (!value) return E_FAIL;
  *out = strdup(value);
  return S_OK;
}

int VekPutEnv(const char* assignment) {
  const char* equals = std::strchr(assignment, '=');
  if (!equals) return -1;
  return setenv(std::string(assignment, equals).c_str(), equals + 1, 1);
}

int VekDevelopmentStage() { return 0; }
int VekGetBatchMode() { return 1; }

VekUnicodeString VekGetResourceDirectory() { return PLENDOR_RESOURCES "/"; }
