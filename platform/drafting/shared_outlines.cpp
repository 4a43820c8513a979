#include "platform/drafting/shared_outlines.h"

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_buffers.h"

VEK_EXTENSION(SharedOutlines, VekStandalone, VekNull)

VekHandle<SharedOutlines> SharedOutlines::Of(const VekBaseUnknown_var& view) {
  return VekKeepForUpdate<SharedOutlines>(view, "SharedOutlines");
}

void SharedOutlines::Add(const VekIDrawItem_var& item, std::vector<Outline> outlines) {
  items_.insert(item->GetImpl(0));
  for (Outline& outline : outlines) {
    for (VekFace* face : outline.faces) byFace_.emplace(face->GetImpl(0), outlines_.size());
    outlines_.push_back(std::move(outline));
  }
}

bool SharedOutlines::Has(const VekIDrawItem_var& item) const {
  return items_.count(item->GetImpl(0)) > 0;
}

std::vector<const SharedOutlines::Outline*> SharedOutlines::Find(VekFace* face, VekIDftLinkableObject* link,
                                                                 const VekBaseUnknown_var& piece) const {
  std::vector<const Outline*> found;
  const auto [first, end] = byFace_.equal_range(face->GetImpl(0));
  for (auto each = first; each != end; ++each) {
    const Outline& outline = outlines_[each->second];
    if ((!piece || outline.piece == piece) && link && outline.link->Compare(link) == S_OK)
      found.push_back(&outline);
  }
  return found;
}
