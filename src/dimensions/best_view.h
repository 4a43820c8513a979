// In which view a constraint is dimensioned.
#pragma once

#include "dimensions/found_constraints.h"

struct GenDimViewChoice {
  VekIView_var best;         // null when none fits
  VekIView_var alternative;  // may be null
};
GenDimViewChoice GenDimChooseView(const GenDimFindings& findings, const VekIDimCst_var& constraint,
                                  bool withoutItems);
