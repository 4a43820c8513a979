#include "mapping/mesh_items.h"

#include "interfaces/early_objects.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"

// None when the item was deleted since.
static std::optional<VekMeshItems::Tags> TagsOf(const VekIDrawItem_var& item) {
  VekIDftGenHybridItemData_var data = item->GetImpl(0)->IsNull() ? VekIDrawItem_var() : item;
  int body = 0, cell = 0;
  if (!data || FAILED(data->GetTags(&body, &cell))) return std::nullopt;
  return VekMeshItems::Tags{unsigned(body), unsigned(cell)};
}

VekMeshItems::VekMeshItems(VekIHlrView& view) {
  for (const VekIDrawItem_var& item : view.GetDrawItemList()) {
    const std::optional<Tags> tags = TagsOf(item);
    VekIDftLinkableObject_var place;
    if (tags && SUCCEEDED(item->GetRepInstance(place.Receive())))
      items_.emplace(VekMappingElementIndex::HashOf(*tags, place), item);
  }
}

std::vector<VekIDrawItem_var> VekMeshItems::Find(const Tags& tags,
                                                 const VekIDftLinkableObject_var& place) const {
  std::vector<VekIDrawItem_var> found;
  auto [first, end] = items_.equal_range(VekMappingElementIndex::HashOf(tags, place));
  for (; first != end; ++first) {
    const VekIDrawItem_var& item = first->second;
    VekIDftLinkableObject_var own;
    const std::optional<Tags> ofItem = TagsOf(item);
    if (ofItem && ofItem->body == tags.body && ofItem->cell == tags.cell &&
        SUCCEEDED(item->GetRepInstance(own.Receive())) && place->Compare(own) == S_OK)
      found.push_back(item);
  }
  return found;
}
