#include "mapping/element_index.h"

#include <algorithm>

#include "links/link_table.h"
#include "platform/geometry/topology.h"

// Different cells may meet here: whoever asks looks closer.
static std::size_t KeyOf(VekCell* cell, std::size_t place) {
  return reinterpret_cast<std::size_t>(cell) + place;
}
static std::size_t HashOf(VekIDftLinkableObject* place) {
  return place ? VekHashOfPlace(*place) : 0;
}

void VekMappingElementIndex::Add(VekBaseUnknown* element) {
  const int position = ++size_;
  VekGenItemMappingElt2_var light = element;
  VekListPtrVekCell cells;
  if (light) {
    for (VekFace* face : light->GetProvFaces()) cells.Append(face);
    for (VekEdge* edge : light->GetProvEdges()) cells.Append(edge);
    if (VekVertex* vertex = light->GetProvVertex()) cells.Append(vertex);
  }
  const std::size_t place = cells.Size() ? HashOf(light->GetRepOccurrence()) : 0;
  for (VekCell* cell : cells) byCell_.emplace(KeyOf(cell, place), position);
  if (!cells.Size()) others_.push_back(position);
}

std::vector<int> VekMappingElementIndex::Find(const VekListPtrVekCell& cells,
                                              VekIDftLinkableObject* place) const {
  std::vector<int> found = others_;
  const std::size_t hash = HashOf(place);
  for (VekCell* cell : cells) {
    auto [first, end] = byCell_.equal_range(KeyOf(cell, hash));
    for (; first != end; ++first) found.push_back(first->second);
  }
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}
