// The pattern tables of a view: which material is hatched how. Those that nothing uses any more are deleted
// around each update.
#pragma once

#include "platform/features/feature.h"

// Of those that the drawing view keeps, only what follows a material. Links of older drawings are renewed.
void CleanPatternTablesBeforeUpdate(VekBaseUnknown* viewFeature);
// Those that the new result does not use.
void CleanPatternTablesAfterUpdate(VekBaseUnknown* viewFeature);
// When the view goes. Those that other views share stay with one of them.
void DeletePatternTables(VekBaseUnknown* viewFeature);
// When the view is isolated: its areas are plain ones then, and no part comes back to it.
void GiveUpPatternTables(VekBaseUnknown* viewFeature);

// What the view uses for itself, pattern tables above all. `replaces` leaves this one alone in the list.
// S_FALSE when it is there already.
HRESULT AddUsedObject(VekBaseUnknown* viewFeature, VekISpecObject* object, bool replaces);
