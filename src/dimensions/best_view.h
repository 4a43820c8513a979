// In which view a constraint is dimensioned.
#pragma once

#include "dimensions/found_constraints.h"

struct ViewChoice {
  VekIView_var best;         // null when none fits
  VekIView_var alternative;  // may be null
};
ViewChoice ChooseBestView(const EngineFindings& findings, const VekIDimCst_var& constraint,
                          bool withoutItems);
