// What a tie to a generated edge stands for. Inside this service only.
#pragma once

#include "platform/geometry/topology.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekISpecObject);

// The border of a breakout, or where a section steps or ends. It moves with the profile, and not with the
// part that shows it.
struct VekBorderOfCut {
  VekISpecObject_var drawnBy;  // the breakout, or the line of the section's profile; null for all other edges
  int side = 0;                // of the breakout

  bool operator==(const VekBorderOfCut& other) const {
    return drawnBy == other.drawnBy && side == other.side;
  }
};

// The cells of its part as they are now, and where that stands. None where parts have no names for them.
struct VekTiedCells {
  explicit VekTiedCells(VekBaseUnknown* tie);
  // In the coordinates of the part.
  VekMathBox GetBox() const;

  VekListPtrVekCell cells;
  VekIDftLinkableObject_var place;
  // Of an edge that an operator drew, instead of cells.
  VekBorderOfCut border;
};
