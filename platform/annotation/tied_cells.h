// What a tie to a generated edge stands for. Inside this service only.
#pragma once

#include "platform/geometry/topology.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekISpecObject);

// The cells of its part as they are now, and where that stands. None where parts have no names for them.
struct VekTiedCells {
  explicit VekTiedCells(VekBaseUnknown* tie);
  // In the coordinates of the part.
  VekMathBox GetBox() const;

  VekListPtrVekCell cells;
  VekIDftLinkableObject_var place;
  // Of the border of a breakout, or where a section steps or ends, instead of cells: the line of the profile
  // that is seen there, and the number of its side. Null for all other edges, and in raster views.
  VekISpecObject_var border;
  int side = 0;
};
