// Objects in the order in which they were added. The user may delete a hundred thousand edges of a view one
// by one, in any order: each goes in the same time however many there are.
#pragma once

#include <algorithm>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/runtime/lists.h"

template <class T>
class OrderedObjects {
 public:
  using Handle = VekHandle<T>;

  // An object that is added twice is listed twice.
  void Append(const Handle& object) {
    if (places_) places_->emplace(object->GetImpl(0), Length());
    objects_.push_back(object);
    ++size_;
  }
  // Takes out the first that is this object; false when there is none.
  bool Remove(T* object) {
    const int place = object ? FindPlace(object) : kNone;
    if (place == kNone) return false;
    objects_[place] = nullptr;
    --size_;
    if (Length() > 2 * size_) CloseGaps();
    return true;
  }
  void RemoveAll() { *this = {}; }

  int Size() const { return size_; }
  VekListVal<Handle> ToList() const {
    VekListVal<Handle> list;
    list.Reserve(size_);
    for (const Handle& object : objects_)
      if (object) list.Append(object);
    return list;
  }

 private:
  static constexpr int kNone = -1;
  int Length() const { return static_cast<int>(objects_.size()); }

  // Forgets the place that it answers.
  int FindPlace(T* object) {
    constexpr int kFew = 16, kPatience = 4;
    if (!places_ && Length() > kFew && searched_ > kPatience * Length()) IndexPlaces();
    if (!places_) {
      int place = 0;
      while (place < Length() && !(objects_[place] && objects_[place]->IsEqual(object))) ++place;
      searched_ += place;
      return place < Length() ? place : kNone;
    }
    auto [first, end] = places_->equal_range(object->GetImpl(0));
    if (first == end) return kNone;
    auto earliest =
        std::min_element(first, end, [](const auto& a, const auto& b) { return a.second < b.second; });
    const int place = earliest->second;
    places_->erase(earliest);
    return place;
  }

  void IndexPlaces() {
    places_ = std::make_unique<Places>();
    places_->reserve(objects_.size());
    for (int place = 0; place < Length(); ++place)
      if (objects_[place]) places_->emplace(objects_[place]->GetImpl(0), place);
  }

  void CloseGaps() {
    std::erase(objects_, nullptr);
    places_.reset();
    searched_ = 0;
  }

  std::vector<Handle> objects_;  // empty where one was taken out
  int size_ = 0;
  int searched_ = 0;  // how many were looked at to find those that went
  // Of each object. Most lists are short or lose nothing, and do without.
  using Places = std::unordered_multimap<VekBaseUnknown*, int>;
  std::unique_ptr<Places> places_;
};
