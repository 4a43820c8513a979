// The lines and points of meshes that an exact view shows now, by their tags.
#pragma once

#include <unordered_map>

#include "mapping/element_index.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"

class VekMeshItems {
 public:
  using Tags = VekMappingElementIndex::Tags;
  explicit VekMeshItems(VekIHlrView& view);
  // Those that are still there.
  std::vector<VekIDrawItem_var> Find(const Tags& tags, const VekIDftLinkableObject_var& place) const;

 private:
  std::unordered_multimap<std::size_t, VekIDrawItem_var> items_;
};
