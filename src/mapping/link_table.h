// Entries found by the place that they stand for: a product or representation as the view sees it.
#pragma once

#include <list>
#include <unordered_map>

#include "platform/drafting/links.h"
#include "platform/products/structure.h"
#include "view_feature/provenance_table.h"

// Of equal links only the first gets an entry. Walk them in the order in which they came.
template <class Entry>
class VekLinkTable {
 public:
  Entry* Find(VekIDftLinkableObject* link) {
    if (!link) return nullptr;
    auto [first, end] = byHash_.equal_range(VekHashOfPlace(*link));
    for (; first != end; ++first)
      if (auto& [known, entry] = *first->second; known->Compare(link) == S_OK) return &entry;
    return nullptr;
  }
  Entry& FindOrAdd(const VekIDftLinkableObject_var& link) {
    if (Entry* known = Find(link)) return *known;
    entries_.emplace_back(link, Entry());
    byHash_.emplace(VekHashOfPlace(*link), &entries_.back());
    return entries_.back().second;
  }
  int Size() const { return static_cast<int>(entries_.size()); }
  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }

 private:
  using Pair = std::pair<VekIDftLinkableObject_var, Entry>;
  std::list<Pair> entries_;
  std::unordered_multimap<unsigned, Pair*> byHash_;
};
