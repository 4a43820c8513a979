#include "platform/hidden_line/box_tree.h"

#include <numeric>

namespace vek::hlr {

// The bits of a number below 1024, two places apart.
static std::uint32_t Spread(std::uint32_t bits) {
  bits = (bits | bits << 16) & 0x030000FF;
  bits = (bits | bits << 8) & 0x0300F00F;
  bits = (bits | bits << 4) & 0x030C30C3;
  return (bits | bits << 2) & 0x09249249;
}

std::vector<int> OrderInSpace(int count, const std::function<Vec(int)>& placeOf) {
  Box space;
  for (int i = 0; i < count; ++i) space.Add(placeOf(i));
  const Vec size = space.high - space.low;
  const double scale = 1023 / std::max({size.x, size.y, size.z, 1e-300});
  std::vector<std::uint32_t> keys(count);
  for (int i = 0; i < count; ++i) {
    const Vec place = (placeOf(i) - space.low) * scale;
    auto bits = [](double value) { return Spread(static_cast<std::uint32_t>(value)); };
    keys[i] = bits(place.x) | bits(place.y) << 1 | bits(place.z) << 2;
  }
  std::vector<int> order(count);
  std::iota(order.begin(), order.end(), 0);
  // Few are sorted at once, many digit by digit: that takes no longer for each of a million.
  constexpr int kMany = 4096, kDigitBits = 15, kDigits = 1 << kDigitBits;
  if (count < kMany) {
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return keys[a] < keys[b]; });
    return order;
  }
  std::vector<int> sorted(count);
  for (int shift : {0, kDigitBits}) {
    std::vector<int> next(kDigits + 1);
    auto digitOf = [&](int item) { return keys[item] >> shift & (kDigits - 1); };
    for (int item : order) ++next[digitOf(item) + 1];
    std::partial_sum(next.begin(), next.end(), next.begin());
    for (int item : order) sorted[next[digitOf(item)]++] = item;
    order.swap(sorted);
  }
  return order;
}

BoxTree::BoxTree(const std::vector<Box>& items)
    : items_(OrderInSpace(static_cast<int>(items.size()), [&](int i) { return items[i].Middle(); })) {
  if (items.empty()) return;
  boxes_.reserve(items.size() + items.size() / (kWidth - 1) + 8);
  for (int item : items_) boxes_.push_back(items[item]);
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
