// Which operator of a view drew an item by itself: a detail, a quick detail, a breakout, a box or a section's
// step. No 3D cell leads to such an item.
#pragma once

#include "platform/drafting/generated_items.h"

// All answer null when there is none. Of an exact result:
VekISpecObject_var GetHLROperatorFromGenItem(VekIDrawItem* item);
// Of a raster result, by one of its lines or by all that it drew.
VekISpecObject_var GetHRVOperatorFromGenItem(VekIDrawItem* item);
VekISpecObject_var GetHRVOperatorFromHRVStabilizer(VekIDftHRVStabilizer* stabilizer);
