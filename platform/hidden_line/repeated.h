// Rows of equal parts mostly run along the line of sight: the first one hides the others, and has its lines
// over theirs. Inside this service only.
#pragma once

#include <vector>

#include "platform/hidden_line/numbers.h"

namespace vek::hlr {

struct PlacedPart {
  const void* look;  // equal ones have the same
  Vec place;
};
// Of each the nearest equal one among those that stand in its place, or exactly before or behind it: often
// itself. How far apart they may stand across the line of sight depends on the caller's units.
std::vector<int> FindForemost(const std::vector<PlacedPart>& parts, double across);

}  // namespace vek::hlr
