// What scripts can do, and how a call gets from Python to an object. Inside this service only.
#pragma once

#include <functional>

#include "platform/python/script_values.h"

// Raises a Python exception whose text is a whole sentence.
[[noreturn]] void RaiseSentence(const std::string& sentence);

// What an operation takes or gives back.
struct ScriptValue {
  std::string name, meaning;
  std::string kind = {};  // that scripts have to give; empty for a value that they get back
};

struct ScriptOperation {
  const char* interfaceName;
  const IID* interfaceId;
  const char* name;
  std::string text;  // sentences that say what it does; may be empty
  std::vector<ScriptValue> taken, givenBack;
  // Calls it with as many values as it takes.
  std::function<py::object(VekBaseUnknown& object, const std::vector<py::handle>& given)> call;
};

// Where an object has two of one name, the first one is meant.
const std::vector<ScriptOperation>& ListScriptOperations();

// What `help` shows of an operation, and of an object with these operations.
std::string WriteManual(const ScriptOperation& operation);
std::string WriteManual(const std::vector<const ScriptOperation*>& operations);
