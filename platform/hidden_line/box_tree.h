// An index over boxes: which of them may meet something.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/hidden_line/numbers.h"

namespace vek::hlr {

// Neighbours are packed together, eight to a box, level by level. The same boxes make the same tree.
class BoxTree {
 public:
  BoxTree() = default;
  // Items are known by their position in the list.
  explicit BoxTree(const std::vector<Box>& items);

  int Size() const { return static_cast<int>(items_.size()); }
  Box GetWhole() const { return boxes_.empty() ? Box() : boxes_.back(); }

  // Calls `visit(item)` for every item whose box, and the boxes around it, pass `test(box)`. A visit that
  // answers true ends the search, which answers the same.
  template <class Test, class Visit>
  bool Search(const Test& test, const Visit& visit) const {
    return !boxes_.empty() && Search(test, visit, static_cast<int>(levels_.size()) - 1, 0);
  }

 private:
  static constexpr int kWidth = 8;

  template <class Test, class Visit>
  bool Search(const Test& test, const Visit& visit, int level, int position) const {
    if (!test(boxes_[levels_[level] + position])) return false;
    if (level == 0) return visit(items_[position]);
    int size = levels_[level] - levels_[level - 1];
    for (int i = position * kWidth, end = std::min(i + kWidth, size); i < end; ++i)
      if (Search(test, visit, level - 1, i)) return true;
    return false;
  }

  std::vector<Box> boxes_;   // the items' boxes, then those of each level above
  std::vector<int> levels_;  // where each level begins
  std::vector<int> items_;
};

}  // namespace vek::hlr
