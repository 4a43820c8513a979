// The options that change the front view, or the section that stands in its place.
#pragma once

#include "host/drawing.h"
#include "host/values.h"

// --breakout: opens the view between two corners, X and Z of the model, down to the middle of the model.
void AddBreakout(Drawing& drawing, const VekMathBox2D& corners);
// --break: leaves out what lies between two X of the model.
void AddBreak(Drawing& drawing, const Range& range);

// Once the view is computed: its break lines get as long as what they cut. False when they are so already.
bool FitBreakLines(const DrawnView& view);
