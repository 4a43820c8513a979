// The option --whole: screws and other parts that sections leave whole.
#pragma once

#include <string>

#include "host/drawing.h"

// All that the model places of the part with this name.
void KeepWhole(Drawing& drawing, const std::string& name);
