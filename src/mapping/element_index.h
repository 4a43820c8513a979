// The elements of a mapping table by what they come from. Without it, a change of many items at once would
// walk the whole table for each of them.
#pragma once

#include <optional>
#include <unordered_map>

#include "mapping/mapping_element.h"
#include "platform/geometry/topology.h"

class VekMappingElementIndex {
 public:
  // Of a mesh or a raster result.
  struct Tags {
    unsigned body, cell;
  };
  // What an item comes from: cells where a place shows them, or the features that stand for it.
  struct Origin {
    VekListPtrVekCell cells;
    VekIDftLinkableObject* place = nullptr;
    VekISpecObject *thread = nullptr, *viewOperator = nullptr;
    std::optional<Tags> tags = std::nullopt;
    bool isWholeBody = false;  // found by its place alone: its cells change with the part
  };
  static std::size_t HashOf(const Tags& tags, VekIDftLinkableObject* place);
  // Positions in the table, in order, of the elements that may stand for the item: whoever asks looks closer.
  std::vector<int> Find(const Origin& item) const;
  // The next element of the table. Those of products are not found here.
  void Add(VekBaseUnknown* element);

 private:
  std::unordered_multimap<std::size_t, int> byOrigin_;
  int size_ = 0;
};
