// A raster result as the drawing keeps it: as bytes, with the lines that changed since beside them.
#pragma once

#include "platform/features/feature.h"
#include "visualisation/raster_rep.h"

// Writes what changed since the last time, so that whoever changes thousands of lines one by one does not
// store all others each time. Once that is a good part of the whole, all is written anew. `kept` answers
// VekIDftGenRep.
HRESULT StoreRaster(const VekISpecObject_var& kept, VekDrw2DCustomRep& rep);
