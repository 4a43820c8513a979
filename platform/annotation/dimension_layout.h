// Where the dimensions of a view stand.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"

VEK_HANDLES(VekIView);

// Lays out all dimensions that come from the model, as ISO 129 wants it: lines 10 mm from the outline, then
// 7 mm apart, the shortest one nearest; texts where nothing else stands. Those drawn by hand stay. Once
// after all of a generation or an update: each time everything is looked at anew.
void VekLayOutDimensions(const VekIView_var& view);

// Whether lengths end where the view draws nothing: at edges that it hides, or that were cut away.
bool VekHasDimensionsOfUnseenEdges(const VekIView_var& view);

// Between these points, in the view's coordinates, lies all that its dimensions cover; none without any.
std::vector<VekMathPoint2D> VekListEndsOfDimensions(const VekIView_var& view);
