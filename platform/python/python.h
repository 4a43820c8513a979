// Runs the Python files of users, who draw with the operations of scripting objects.
#pragma once

#include <string>
#include <vector>

#include "platform/runtime/components.h"

// What a script finds under a name.
struct VekNamedObject {
  std::string name;
  VekBaseUnknown_var object;
};

// An object has the operations of all its scripting interfaces; `Interface.Operation(object)` picks one of
// several with the same name. An operation is one transaction: when it fails, nothing has changed, and the
// script gets an exception.
//
// Empty when the script ran to its end, otherwise a sentence that says where and why it stopped. The current
// folder is the same afterwards, wherever the script went. Whatever
// reads STEP files has to be done before: Python has threads, and a process with threads can't make another
// one safely.
VekUnicodeString VekRunPython(const VekUnicodeString& path, const std::vector<VekNamedObject>& objects);
