// The elements of a mapping table by the cells that they come from. Without it, a change of many items at
// once would walk the whole table for each of them.
#pragma once

#include "mapping/light_mapping_element.h"

class VekMappingElementIndex {
 public:
  // Positions in the table, in order, of the elements that may stand for an item of these cells in this
  // place.
  std::vector<int> Find(const VekListPtrVekCell& cells, VekIDftLinkableObject* place) const;
  // The next element of the table.
  void Add(VekBaseUnknown* element);

 private:
  std::unordered_multimap<std::size_t, int> byCell_;
  std::vector<int> others_;  // of threads, operators and meshes
  int size_ = 0;
};
