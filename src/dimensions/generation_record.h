// The options of a sheet's generations of dimensions, kept with the sheet.
#pragma once

#include "platform/runtime/components.h"

VEK_HANDLES(VekIContainer);

// Root attributes of the record (VekIDrwGenDim). A sheet without record gets one at its first generation, in
// which all are set but the tolerances.
enum VekGenDimOption {
  VekGenDimWires = 1,             // constraints between faces, edges and points in space
  VekGenDimWiresOfSketches = 2,   // … and those of sketches
  VekGenDimWithoutItems = 3,      // also in views that show none of the constrained elements
  VekGenDimMeasured = 4,          // constraints that the model measures
  VekGenDimDesignTolerances = 5,  // dimensions bear the tolerances of their constraints
  VekGenDimAssembly = 6,          // constraints of products
  VekGenDimWasRead = 7
};

class VekGenDimEarlyServices {
 public:
  // A new record without father, asked for the interface.
  static HRESULT CreateGenDim(VekIContainer* container, const IID& iid, void** record);
};
