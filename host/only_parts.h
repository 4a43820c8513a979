// The option --only: views show some parts of the model and leave the others out.
#pragma once

#include <string>

#include "host/drawing.h"

// All places of the part with this name, besides those that the view was limited to before.
void ShowOnly(DrawnView& view, const std::string& name);
