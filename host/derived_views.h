// The options --auxiliary and --detail: views of the front view.
#pragma once

#include "host/drawing.h"
#include "host/values.h"

// Looks across the front view in this direction, and stands there: 0 degrees is to the right, 90 above.
void AddAuxiliary(Drawing& drawing, const Angle& angle);
// This spot of the model, as the front view shows it, twice as large. Its center is given by X and Z.
void AddDetail(Drawing& drawing, const Spot& spot);
