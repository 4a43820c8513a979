// Dimensions from the sizes that the model brings along.
#pragma once

#include "host/drawing.h"

// Refuses a model that has none, as those from STEP files.
void CheckHasSizes(Drawing& drawing);
// Those that the designer gave show with the sizes, which a sheet does only when it is told to.
void ShowTolerances(const VekISheet_var& sheet);
// What they cover of the sheet; empty without any.
VekMathBox2D GetPlaceOfDimensions(const VekIDftView_var& view);
// What they need of the sheet around the view, in millimetres there, beyond the usual gap.
VekMathBox2D GetRoomOfDimensions(const DrawnView& view, const VekMathBox2D& outline);
