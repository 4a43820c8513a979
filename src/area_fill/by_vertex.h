// Edges, ways and the like by the vertex at which they lie.
#pragma once

#include <numeric>
#include <span>
#include <vector>

class ByVertex {
 public:
  // `forEach(add)` calls `add(vertex, item)` for each item, in two rounds. They keep their order.
  template <class ForEach>
  ByVertex(std::size_t vertices, const ForEach& forEach) : ends_(vertices + 2) {
    forEach([&](int vertex, int) { ++ends_[vertex + 2]; });
    std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
    items_.resize(ends_.back());
    forEach([&](int vertex, int item) { items_[ends_[vertex + 1]++] = item; });
  }

  std::span<int> operator[](std::size_t vertex) {
    return {items_.data() + ends_[vertex], items_.data() + ends_[vertex + 1]};
  }

 private:
  std::vector<int> ends_;  // of the items before each vertex, and of its own
  std::vector<int> items_;
};
