// Pieces of generated edges that were cut.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"

// A new edge in the view on the given curve. It looks like the source, and comes from the same place in 3D.
// Null when it cannot be made.
VekIDrawItem_var VekCreatePieceOf(const VekIDrawItem_var& source, VekCurve* curve, const VekIView_var& view);
