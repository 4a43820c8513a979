/*
 * Keeps items in order and makes removal cheap by leaving empty slots instead of moving the rest.
 * Removal scans from the front until that has cost too much, then an index from object to slot
 * takes over. Slots and index must agree, so closing the gaps drops the index.
 */
#include "items/ordered_items.h"

void OrderedItems::Append(const VekIDrawItem_var& item) {
  // Must come before push_back, while the size still equals the new item's slot.
  if (places_) places_->emplace(item->GetImpl(0), static_cast<int>(items_.size()));
  items_.push_back(item);
  ++size_;
}

bool OrderedItems::Remove(VekIDrawItem* item) {
  const int place = item ? FindPlace(item) : -1;
  if (place < 0) return false;
  items_[place] = nullptr;
  --size_;
  // With 5 slots, the third removal leaves 2 items; 5 > 4, so the gaps close.
  if (items_.size() > 2 * static_cast<std::size_t>(size_)) CloseGaps();
  return true;
}

VekListValVekIDrawItem_var OrderedItems::ToList() const {
  VekListValVekIDrawItem_var items;
  items.Reserve(size_);
  for (const VekIDrawItem_var& item : items_)
    if (item) items.Append(item);
  return items;
}

// Forgets the place that it answers.
int OrderedItems::FindPlace(VekIDrawItem* item) {
  constexpr int kFew = 16, kPatience = 4;
  const int length = static_cast<int>(items_.size());
  // For 100 slots the limit is 400: removals from the front pass 0, 1, 2 and so on, 406 after 29
  // of them, so the 30th builds the index.
  if (!places_ && length > kFew && searched_ > kPatience * length) IndexPlaces();
  if (!places_) {
    int place = 0;
    while (place < length && !(items_[place] && items_[place]->IsEqual(item))) ++place;
    searched_ += place;
    return place < length ? place : -1;
  }
  auto [first, end] = places_->equal_range(item->GetImpl(0));
  if (first == end) return -1;
  // Equal keys have no promised order, so the lowest slot is picked, as the scan would.
  auto earliest =
      std::min_element(first, end, [](const auto& a, const auto& b) { return a.second < b.second; });
  const int place = earliest->second;
  places_->erase(earliest);
  return place;
}

void OrderedItems::IndexPlaces() {
  places_ = std::make_unique<std::unordered_multimap<VekBaseUnknown*, int>>();
  places_->reserve(items_.size());
  for (int place = 0; place < static_cast<int>(items_.size()); ++place)
    if (items_[place]) places_->emplace(items_[place]->GetImpl(0), place);
}

void OrderedItems::CloseGaps() {
  std::erase(items_, nullptr);
  places_.reset();
  searched_ = 0;
}
