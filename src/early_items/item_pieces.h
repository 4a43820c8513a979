// Pieces of generated edges that were cut.
#pragma once

#include "platform/drafting/generated_items.h"

class VekCrvLimits;

// A copy of the curve, or of a stretch of it. Null when it cannot be copied.
VekPCurve* VekCopyCurve(VekPCurve& curve, const VekCrvLimits* stretch = nullptr);

// Gives an item of the view all that another one has, but its curve: how it looks, and where it comes from.
// `load` other than 0 may load the 3D document.
void VekTakeOverItem(VekIDrawItem& from, VekIDrawItem& to, const VekIHlrView_var& view, unsigned char load);
