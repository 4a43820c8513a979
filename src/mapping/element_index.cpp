#include "mapping/element_index.h"

#include <algorithm>

#include "links/link_table.h"
#include "mapping/light_mapping_element.h"

std::size_t VekMappingElementIndex::HashOf(const Tags& tags, VekIDftLinkableObject* place) {
  VekIProduct_var product = place ? place->GetProduct() : VekIProduct_var();
  const std::size_t ofProduct = product ? reinterpret_cast<std::size_t>(product->GetImpl(0)) : 0;
  return (std::size_t(tags.body) << 32 | tags.cell) * 0x9E3779B97F4A7C15ull + ofProduct;
}

// Different origins may have one key.
static std::vector<std::size_t> KeysOf(const VekMappingElementIndex::Origin& origin) {
  std::vector<std::size_t> keys;
  const std::size_t place = origin.place && origin.cells.Size() ? VekHashOfPlace(*origin.place) : 0;
  for (VekCell* cell : origin.cells) keys.push_back(reinterpret_cast<std::size_t>(cell) + place);
  for (VekISpecObject* feature : {origin.thread, origin.viewOperator})
    if (feature) keys.push_back(reinterpret_cast<std::size_t>(feature->GetImpl(0)));
  if (origin.tags) keys.push_back(VekMappingElementIndex::HashOf(*origin.tags, origin.place));
  if (origin.isWholeBody && origin.place) keys.push_back(VekHashOfPlace(*origin.place));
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
  } else if (VekGenItemMappingElt2_var light = element; light && SUCCEEDED(light->IsABodyFilter())) {
    origin.isWholeBody = true;
    place = light->GetRepOccurrence();
    origin.place = place;
  } else if (light) {
    for (VekFace* face : light->GetProvFaces()) origin.cells.Append(face);
    for (VekEdge* edge : light->GetProvEdges()) origin.cells.Append(edge);
    if (VekVertex* vertex = light->GetProvVertex()) origin.cells.Append(vertex);
    if (Tags tags; SUCCEEDED(light->GetProvTags(tags.body, tags.cell))) origin.tags = tags;
    if (origin.cells.Size() || origin.tags) place = light->GetRepOccurrence();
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
