// How well one constraint is seen in one view.
#pragma once

#include "dimensions/cells.h"
#include "dimensions/shown_object.h"

class VekDrawnEnds;
VEK_HANDLES(VekIHlrView);

struct RatedView {
  VekIView_var view;
  VekIHlrView_var generated;
  const VekDrawnEnds& ends;
};

// Fills the cell when the view can show the mathematics of the constraint. False when it can't.
bool FillCell(const DimensionedObject& object, const VekIDimCst_var& constraint, const RatedView& view,
              const VekDimMath& math, int mathIndex, const VekIDimRepresentation_var& representation,
              const VekISpecObject_var& feature, VekGenDimCell& cell);
