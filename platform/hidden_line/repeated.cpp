#include "platform/hidden_line/repeated.h"

#include <cmath>
#include <map>
#include <tuple>

namespace vek::hlr {

std::vector<bool> FindRepeated(const std::vector<PlacedPart>& parts, double across, double along) {
  auto rowOf = [&](const PlacedPart& part) {
    return std::tuple(part.look, std::llround(part.place.x / across), std::llround(part.place.y / across));
  };
  std::map<decltype(rowOf(parts[0])), double> nearest;
  for (const PlacedPart& part : parts) {
    double& depth = nearest.try_emplace(rowOf(part), part.place.z).first->second;
    depth = std::max(depth, part.place.z);
  }
  std::vector<bool> repeated;
  for (const PlacedPart& part : parts) repeated.push_back(part.place.z < nearest[rowOf(part)] - along);
  return repeated;
}

}  // namespace vek::hlr
