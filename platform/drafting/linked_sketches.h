// Sketches that show what another view shows: copies of its elements, brought up to date on demand.
#pragma once

#include "platform/drafting/elements.h"

// A new one in `target`, at the same coordinates. Null for views of two drawings, and for one that would show
// itself.
VekIDrwSubSketchWithLink_var VekCopyViewWithLink(const VekIView_var& source, const VekIView_var& target);
