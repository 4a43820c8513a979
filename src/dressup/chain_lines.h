// Axis and center lines that lie on one straight line. Two chain lines on top of each other look like a solid
// one: of what lies within another only that one is drawn, and neighbours leave a small gap in the middle
// between them.
#pragma once

#include "platform/drafting/views.h"

// To be asked when all lines of the view are in place. Lines of the user stay as they are.
void FitChainLines(const VekIView_var& view);

// An unfolded section that turns about an axis has a chain line of its own there: it is drawn where the axis
// is not.
void SpareAxesInBends(const VekIView_var& view);
