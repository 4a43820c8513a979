// Dimensions from the sizes that the model brings along.
#pragma once

#include "host/drawing.h"

class ViewPlaces;

// Refuses a model that has none, as those from STEP files.
void CheckHasSizes(Drawing& drawing);
// Each size in the view that shows it best. The views must be computed: they make room, and show hidden lines
// where sizes end at them.
void AddDimensions(Drawing& drawing, ViewPlaces& places);
