// The option --whole: screws and other parts that sections leave whole.
#pragma once

#include <string>

#include "platform/products/structure.h"

// All that the model places of the part with this name.
void KeepWhole(VekIPrdObject& model, const std::string& name);
