// An index over boxes: which of them may meet something.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/hidden_line/numbers.h"

namespace vek::hlr {

// Whether a line meets a box, between two multiples of its direction.
class LineTest {
 public:
  LineTest(const Vec& origin, const Vec& direction, double start = -1e300, double end = 1e300)
      : o_(origin), d_(direction), shares_{1 / d_.x, 1 / d_.y, 1 / d_.z}, start_(start), end_(end) {}
  bool operator()(const Box& box) const {
    double from = start_, to = end_;
    return Cut(o_.x, d_.x, shares_.x, box.low.x, box.high.x, from, to) &&
           Cut(o_.y, d_.y, shares_.y, box.low.y, box.high.y, from, to) &&
           Cut(o_.z, d_.z, shares_.z, box.low.z, box.high.z, from, to);
  }

 private:
  static bool Cut(double origin, double along, double share, double low, double high, double& from,
                  double& to) {
    if (along == 0) return origin >= low && origin <= high;
    double a = (low - origin) * share, b = (high - origin) * share;
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
    return from <= to;
  }
  Vec o_, d_, shares_;  // divisions take longest, so they are done once
  double start_, end_;
};

// The numbers below `count` along a curve that fills space: what is near in the list is near in space.
std::vector<int> OrderInSpace(int count, const std::function<Vec(int)>& placeOf);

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
    return !boxes_.empty() && test(boxes_.back()) && SearchIn(test, visit, GetTop(), 0);
  }

  // Calls `visit(item, other)` for each two items of both trees whose boxes meet: much faster than a search
  // for each. Those of a tree with itself come once, in any order.
  template <class Visit>
  void Join(const BoxTree& others, const Visit& visit) const {
    if (!boxes_.empty() && !others.boxes_.empty() && GetWhole().Meets(others.GetWhole()))
      JoinIn({GetTop(), 0}, others, {others.GetTop(), 0}, visit);
  }

 private:
  static constexpr int kWidth = 8;
  struct Node {
    int level, position;
  };

  int GetTop() const { return static_cast<int>(levels_.size()) - 1; }
  const Box& GetBox(const Node& node) const { return boxes_[levels_[node.level] + node.position]; }

  // Calls `visit(node)` for those below a node whose boxes meet this one.
  template <class Visit>
  void ForEachBelow(const Node& node, const Box& box, const Visit& visit) const {
    const int level = node.level - 1, size = levels_[node.level] - levels_[level];
    for (int i = node.position * kWidth, end = std::min(i + kWidth, size); i < end; ++i)
      if (const Node below{level, i}; GetBox(below).Meets(box)) visit(below);
  }
  // Within two boxes that meet: the larger one is opened first.
  template <class Visit>
  void JoinIn(const Node& own, const BoxTree& others, const Node& other, const Visit& visit) const {
    if (&others == this && own.level == other.level && own.position > other.position) return;
    if (own.level == 0 && other.level == 0)
      visit(items_[own.position], others.items_[other.position]);
    else if (own.level >= other.level)
      ForEachBelow(own, others.GetBox(other),
                   [&](const Node& below) { JoinIn(below, others, other, visit); });
    else
      others.ForEachBelow(other, GetBox(own), [&](const Node& below) { JoinIn(own, others, below, visit); });
  }

  // Within a box that passed the test.
  template <class Test, class Visit>
  bool SearchIn(const Test& test, const Visit& visit, int level, int position) const {
    if (level == 0) return visit(items_[position]);
    const Box* below = &boxes_[levels_[level - 1]];
    const int size = levels_[level] - levels_[level - 1], begin = position * kWidth;
    for (int i = begin, end = std::min(begin + kWidth, size); i < end; ++i) {
      if (!test(below[i])) continue;
      if (level == 1 ? visit(items_[i]) : SearchIn(test, visit, level - 1, i)) return true;
    }
    return false;
  }

  std::vector<Box> boxes_;   // the items' boxes, then those of each level above
  std::vector<int> levels_;  // where each level begins
  std::vector<int> items_;
};

}  // namespace vek::hlr
