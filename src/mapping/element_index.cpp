#include "mapping/element_index.h"

#include <algorithm>

#include "links/link_table.h"
#include "mapping/light_mapping_element.h"

// Different origins may have one key.
static std::vector<std::size_t> KeysOf(const VekMappingElementIndex::Origin& origin) {
  std::vector<std::size_t> keys;
  const std::size_t place = origin.place && origin.cells.Size() ? VekHashOfPlace(*origin.place) : 0;
  for (VekCell* cell : origin.cells) keys.push_back(reinterpret_cast<std::size_t>(cell) + place);
  for (VekISpecObject* feature : {origin.thread, origin.viewOperator})
    if (feature) keys.push_back(reinterpret_cast<std::size_t>(feature->GetImpl(0)));
  return keys;
}

void VekMappingElementIndex::Add(VekBaseUnknown* element) {
  const int position = ++size_;
  Origin origin;
  VekISpecObject_var thread, viewOperator;
  VekIDftLinkableObject_var place;
  if (VekGenItemMappingElt_var older = element) {
    older->GetThreadStabilizer(thread.Receive());
    origin.thread = thread;
  } else if (VekGenItemMappingElt2_var light = element) {
    for (VekFace* face : light->GetProvFaces()) origin.cells.Append(face);
    for (VekEdge* edge : light->GetProvEdges()) origin.cells.Append(edge);
    if (VekVertex* vertex = light->GetProvVertex()) origin.cells.Append(vertex);
    if (origin.cells.Size()) place = light->GetRepOccurrence();
    light->GetGMEOperatorReference(viewOperator);
    origin.place = place;
    origin.viewOperator = viewOperator;
  }
  for (std::size_t key : KeysOf(origin)) byOrigin_.emplace(key, position);
}

std::vector<int> VekMappingElementIndex::Find(const Origin& item) const {
  std::vector<int> found;
  for (std::size_t key : KeysOf(item)) {
    auto [first, end] = byOrigin_.equal_range(key);
    for (; first != end; ++first) found.push_back(first->second);
  }
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}
