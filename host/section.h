// The option --section: a view of the model as cut along a line.
#pragma once

#include "host/drawing.h"
#include "host/values.h"

// The line lies in the top view. The section takes the place of the front view, or of the left one when the
// line runs from front to back.
void AddSection(Drawing& drawing, const ProfileLine& line);
