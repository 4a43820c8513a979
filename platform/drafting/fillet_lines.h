// Lines that a view draws in place of a fillet.
#pragma once

#include "platform/runtime/components.h"

VEK_HANDLES(VekFace);

// Answered by generated edges. A line that stands for a fillet names no cell of the model; by this face, what
// the user changed on it, and what he wrote about it, is found again.
class VekIFilletLine : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIFilletLine)
  virtual void SetFilletFace(const VekFace_var& face) = 0;
  // Null for all other edges, and in older drawings.
  virtual VekFace_var GetFilletFace() = 0;
};
VEK_HANDLES(VekIFilletLine);
