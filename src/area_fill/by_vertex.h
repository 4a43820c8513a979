// Edges, ways and the like by the vertex at which they lie.
#pragma once

#include <numeric>
#include <span>
#include <vector>

class ByVertex {
 public:
  // `forEach(add)` calls `add(vertex, item)` for each item, in two rounds. They keep their order.
  template <class ForEach>
  ByVertex(std::size_t vertices, std::size_t items, const ForEach& forEach)
      : all_(vertices + 2 + items), items_(all_.data() + vertices + 2) {
    int* ends = all_.data();
    forEach([&](int vertex, int) { ++ends[vertex + 2]; });
    std::partial_sum(ends, items_, ends);
    forEach([&](int vertex, int item) { items_[ends[vertex + 1]++] = item; });
  }
  ByVertex(const ByVertex&) = delete;

  std::span<int> operator[](std::size_t vertex) { return {items_ + all_[vertex], items_ + all_[vertex + 1]}; }

 private:
  std::vector<int> all_;  // where the items end that lie before each vertex, and its own; then the items
  int* const items_;
};
