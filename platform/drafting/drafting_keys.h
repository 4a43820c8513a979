// Keys by which drawings are read: those of attributes, and the names of what a view can extract.
#pragma once

#include "platform/features/services.h"  // VekKeySetDraftCatalog

// The fifth extraction flag of a view. The other four are the class names of VekIDrwCenterLine,
// VekIDrwAxisLine, VekIDrwPattern and VekIDrwThread; attributes are named after them, "GenCenterLine" and so
// on.
inline constexpr char VekGenSmoothEdges[] = "GenSmoothEdges";
