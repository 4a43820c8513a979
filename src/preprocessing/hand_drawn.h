// Straight edges as if drawn by hand: they advance in irregular steps, and wander a little to both sides.
#pragma once

#include "platform/drafting/generated_items.h"

class VekMathSetOfPointsND;
VEK_HANDLES(VekIHlrView);

// Called once for the edges of a view: from the same seed the same edges, in the same order, always become
// the same strokes. Without `seed` the 3D model that the item comes from gives one; E_FAIL when there is
// none.
HRESULT SeedHandDrawnStyle(const VekIDrawItem_var& item, const unsigned* seed = nullptr);
// Appends the points of the stroke. E_FAIL, and no point, for what is not straight, or too short to show it,
// and when the view's style cannot be used.
HRESULT ApplyHandDrawnStyle(const VekIDrawItem_var& item, const VekIHlrView_var& view,
                            VekMathSetOfPointsND* points);
