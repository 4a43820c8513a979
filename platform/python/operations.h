// What scripts can do, and how a call gets from Python to an object. Inside this service only.
#pragma once

#include <functional>

#include "platform/python/script_values.h"

// Raises a Python exception whose text is a whole sentence.
[[noreturn]] void RaiseSentence(const std::string& sentence);

struct ScriptOperation {
  const char* interfaceName;
  const IID* interfaceId;
  const char* name;
  std::function<py::object(VekBaseUnknown& object, const py::tuple& given)> call;
};

// Where an object has two of one name, the first one is meant.
const std::vector<ScriptOperation>& ListScriptOperations();
