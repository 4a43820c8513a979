// What a view does with its operators.
#pragma once

#include "platform/features/feature.h"

// For an operator that its view has got already. Newer views wait for it, and all who watch the view hear of
// it. An aggregated operator takes the view for its owner.
void AnnounceOperator(const VekISpecObject_var& view, const VekISpecObject_var& viewOperator,
                      bool isAggregated = true);
