// Generated items in the order in which they were added. The user may delete a hundred thousand of them one
// by one, in any order: each goes in the same time however many there are.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/drafting/generated_items.h"

class OrderedItems {
 public:
  // An item that is added twice is listed twice.
  void Append(const VekIDrawItem_var& item);
  // Takes the first out that is this object; false when there is none.
  bool Remove(VekIDrawItem* item);
  void RemoveAll() { *this = {}; }

  int Size() const { return size_; }
  VekListValVekIDrawItem_var ToList() const;

 private:
  int FindPlace(VekIDrawItem* item);
  void IndexPlaces();
  void CloseGaps();

  std::vector<VekIDrawItem_var> items_;  // empty where one was taken out
  int size_ = 0;
  int searched_ = 0;  // how many items were looked at to find those that went
  // Of each object. Most lists are short or lose nothing, and do without.
  std::unique_ptr<std::unordered_multimap<VekBaseUnknown*, int>> places_;
};
