// What a tie to a generated edge stands for. Inside this service only.
#pragma once

#include "platform/geometry/topology.h"

VEK_HANDLES(VekIDftLinkableObject);

// The cells of its part as they are now, and where that stands. None where parts have no names for them.
struct VekTiedCells {
  explicit VekTiedCells(VekBaseUnknown* tie);
  // In the coordinates of the part.
  VekMathBox GetBox() const;

  VekListPtrVekCell cells;
  VekIDftLinkableObject_var place;
};
