// What is wrong with a drawing that was kept, and how it is mended.
#pragma once

#include <string>

#include "platform/runtime/documents.h"

// Loads the models of all views. Names the views that lack something, then each fault: the rule that found
// it, the object, and what to do.
void TellFaults(const VekDocument_var& drawing);

// Refuses a name that no rule has.
void CheckIsRule(const std::string& code);
// Mends what this rule finds, and says what it did. False when that was nothing.
bool MendFaults(const VekDocument_var& drawing, const std::string& code);
