// What a view does with its operators.
#pragma once

#include "platform/features/feature.h"
#include "platform/math/basics.h"

VEK_HANDLES(VekIDrwBreakView);
VEK_HANDLES(VekIView);

// For an operator that its view has got already. Newer views wait for it, and all who watch the view hear of
// it. An aggregated operator takes the view for its owner.
void AnnounceOperator(const VekISpecObject_var& view, const VekISpecObject_var& viewOperator,
                      bool isAggregated = true);

// Makes the view a broken one, which has no breaks yet. They are drawn in the sketch; the view becomes
// shorter in the direction. Null when nothing was made.
VekIDrwBreakView_var CreateBreakView(const VekISpecObject_var& view, const VekISpecObject_var& sketch,
                                     const VekMathVector2D& direction);

// As far as the view reaches without its breaks; one that was never computed, as far as its model does. May
// be empty.
VekMathBox2D GetUnbrokenBox(const VekIView_var& view);
