// Where an operator is drawn: its profile, and the view that shows its mark.
#pragma once

#include "platform/runtime/components.h"

VEK_HANDLES(VekISketch);
VEK_HANDLES(VekIView);

// What it cuts along. Null for 3D boxes and clippings, which have none.
VekISketch_var FindProfile(const VekBaseUnknown_var& viewOperator);

// Sections, projections and details show what another view marks. All others work inside their own.
bool DerivesView(const VekBaseUnknown_var& viewOperator);
// That other view; null when there is none.
VekIView_var FindCalloutView(const VekBaseUnknown_var& viewOperator);
void SetCalloutView(const VekBaseUnknown_var& viewOperator, const VekIView_var& view);
