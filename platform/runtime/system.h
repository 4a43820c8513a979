// Environment, settings, time, files and memory.
#pragma once

#include "platform/runtime/lists.h"
#include "platform/runtime/values.h"

const char* VekGetEnv(const char* name);
// 0 with a copy that the reader frees, E_FAIL when the variable is not set.
HRESULT VekGetEnvValue(const char* name, char** out);
// "NAME=value".
int VekPutEnv(const char* assignment);

// 1 switches extra traces and checks on.
int VekDevelopmentStage();
// 1: panels stay closed.
int VekGetBatchMode();

// Ends with "/".
VekUnicodeString VekGetResourceDirectory();
