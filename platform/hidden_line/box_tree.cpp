#include "platform/hidden_line/box_tree.h"

namespace vek::hlr {

// The bits of a number below 1024, two places apart.
static std::uint32_t Spread(std::uint32_t bits) {
  bits = (bits | bits << 16) & 0x030000FF;
  bits = (bits | bits << 8) & 0x0300F00F;
  bits = (bits | bits << 4) & 0x030C30C3;
  return (bits | bits << 2) & 0x09249249;
}

BoxTree::BoxTree(const std::vector<Box>& items) {
  if (items.empty()) return;
  Box middles;
  for (const Box& box : items) middles.Add(box.Middle());
  Vec size = middles.high - middles.low;
  double scale = 1023 / std::max({size.x, size.y, size.z, 1e-300});

  // Along a curve that fills space, so that what is near in the list is near in space.
  std::vector<std::uint64_t> order(items.size());
  for (std::size_t i = 0; i < items.size(); ++i) {
    Vec place = (items[i].Middle() - middles.low) * scale;
    auto bits = [](double value) { return Spread(static_cast<std::uint32_t>(value)); };
    std::uint64_t key = bits(place.x) | bits(place.y) << 1 | bits(place.z) << 2;
    order[i] = key << 32 | i;
  }
  std::sort(order.begin(), order.end());

  items_.reserve(items.size());
  boxes_.reserve(items.size() + items.size() / (kWidth - 1) + 8);
  for (std::uint64_t key : order) {
    items_.push_back(static_cast<int>(key & 0xFFFFFFFF));
    boxes_.push_back(items[items_.back()]);
  }
  levels_.push_back(0);
  for (int begin = 0, end = static_cast<int>(boxes_.size()); end - begin > 1;) {
    levels_.push_back(end);
    for (int i = begin; i < end; i += kWidth) {
      Box around;
      for (int j = i; j < std::min(i + kWidth, end); ++j) around.Add(boxes_[j]);
      boxes_.push_back(around);
    }
    begin = end;
    end = static_cast<int>(boxes_.size());
  }
}

}  // namespace vek::hlr
