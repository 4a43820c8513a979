// The options --auxiliary and --detail: views of the front view.
#pragma once

#include "host/drawing.h"
#include "host/values.h"

// Looks across the front view in this direction, and stands there: 0 degrees is to the right, 90 above.
void AddAuxiliary(Drawing& drawing, const Angle& angle);
// This spot of the model, as the front view shows it, at least twice as large. X and Z give its center.
void AddDetail(Drawing& drawing, const Spot& spot);
