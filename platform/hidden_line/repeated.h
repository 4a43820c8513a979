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
// Of each whether an equal one stands right before it. How far apart they may stand for that, across the line
// of sight and along it at least, depends on the caller's units.
std::vector<bool> FindRepeated(const std::vector<PlacedPart>& parts, double across, double along);

}  // namespace vek::hlr
