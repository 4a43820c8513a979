// Raster lines that the user changed, copied to be displayed on the sheet.
#pragma once

#include "mapping/light_mapping_element.h"
#include "platform/drafting/generation_spec.h"

class Vek2DCustomRep;

// All lines of the view that the element stands for, in the coordinates of the sheet. False when there are
// none.
bool CopyToSheet(const VekIHlrView_var& view, VekGenItemMappingElt2& element, Vek2DCustomRep& rep);
