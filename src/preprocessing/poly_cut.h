// Polyhedral Booleans that don't give up at once.
#pragma once

#include "platform/polyhedral/operators.h"
#include "preprocessing/poly_body.h"

struct PolyCut {
  VekHandle<VekPolyBody> result;  // null when nothing is left, or the cut failed
  VekDrwPolyBodyJournal_var journal;
  VekHandle<VekPolyBody> operand;  // as it was cut: its faces stand in the journal
  bool failed = false;
};
// Bodies from meshes often have gaps: one that cannot be cut is repaired, more boldly each time.
PolyCut CutPolyBody(VekPolyBody* operand, const VekMathTransformation& placement, VekPolyBody* tool,
                    const VekMathTransformation& toolPlacement, int operation);
