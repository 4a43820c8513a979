// Where a section or an auxiliary view was taken, as its parent view shows it. Marks are drawn along it, and
// their arrows point the way of sight.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"

VEK_HANDLES(VekIView);

struct CalloutProfile {
  // In the parent view's coordinates, in the order of the sketch, and as if the view had no breaks. None when
  // the operator is of another kind, or its profile has less than two points.
  std::vector<VekMathPoint2D> points;
  VekMathDirection2D sight;
  // Of the parent view on paper: what keeps its size there is divided by it.
  double scale = 1;
};
CalloutProfile ReadCalloutProfile(VekBaseUnknown* viewOperator, const VekIView_var& parent);
