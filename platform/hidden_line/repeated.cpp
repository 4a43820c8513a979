/*
 * Gives for each part the index of the one with the greatest z among those of equal look and
 * rounded x, y.
 */
#include "platform/hidden_line/repeated.h"

#include <cmath>
#include <map>
#include <tuple>

namespace vek::hlr {

std::vector<int> FindForemost(const std::vector<PlacedPart>& parts, double across) {
  auto rowOf = [&](const PlacedPart& part) {
    // With across 2, x of 1.1 and 2.9 both round to 1, but 3.1 to 2.
    return std::tuple(part.look, std::llround(part.place.x / across), std::llround(part.place.y / across));
  };
  std::map<decltype(rowOf(parts[0])), int> nearest;
  for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
    int& first = nearest.try_emplace(rowOf(parts[i]), i).first->second;
    // At equal z the earlier part stays.
    if (parts[i].place.z > parts[first].place.z) first = i;
  }
  std::vector<int> foremost;
  for (const PlacedPart& part : parts) foremost.push_back(nearest[rowOf(part)]);
  return foremost;
}

}  // namespace vek::hlr
