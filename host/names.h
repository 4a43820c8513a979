// Names in sentences.
#pragma once

#include <string>
#include <vector>

#include "platform/runtime/components.h"

VEK_HANDLES(VekIPrdObject);

// "A, B, C": of hundreds the first ones, and how many more there are.
std::string ListNames(const std::vector<std::string>& names);
// For a name that no part of the model has. Says which ones there are, those first that hold it.
[[noreturn]] void RefusePart(const VekIPrdObject_var& model, const std::string& name);
