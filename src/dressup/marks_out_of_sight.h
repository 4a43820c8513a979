// Axis lines, center lines and threads that the user changed wait while the view doesn't show what they stand
// for: a break, a detail or a hidden part took it away.
#pragma once

#include "platform/drafting/dress_up.h"
#include "platform/drafting/views.h"

// Takes a mark out of the view. It waits when the user changed it and the model still has its face, and is
// deleted otherwise.
void DismissMark(const VekIView_var& view, const VekIDrwDressUp_var& mark);

// Those that wait stand in the view again, as if the last update had left them there. Not those whose file is
// missing: nobody could tell whether the view shows them.
void RecallMarks(const VekIView_var& view);
