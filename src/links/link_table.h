// Entries found by what a link leads to: a product, a representation or a feature as a view sees it.
#pragma once

#include <list>
#include <unordered_map>

#include "platform/drafting/links.h"
#include "platform/products/structure.h"

// Equal links hash alike, since they lead through the same objects: to a place, or to what is meant there.
unsigned VekHashOfPlace(VekIDftLinkableObject& link);
unsigned VekHashOfTarget(VekIDftLinkableObject& link);

// Of equal links only the first gets an entry. Walk them in the order in which they came.
template <class Entry>
class VekLinkTable {
 public:
  using Hash = unsigned (*)(VekIDftLinkableObject& link);
  explicit VekLinkTable(Hash hash = VekHashOfPlace) : hash_(hash) {}

  Entry* Find(VekIDftLinkableObject* link) {
    if (!link) return nullptr;
    auto [first, end] = byHash_.equal_range(hash_(*link));
    for (; first != end; ++first)
      if (auto& [known, entry] = *first->second; known->Compare(link) == S_OK) return &entry;
    return nullptr;
  }
  Entry& FindOrAdd(const VekIDftLinkableObject_var& link) {
    if (Entry* known = Find(link)) return *known;
    entries_.emplace_back(link, Entry());
    byHash_.emplace(hash_(*link), &entries_.back());
    return entries_.back().second;
  }
  void RemoveAll() {
    byHash_.clear();
    entries_.clear();
  }
  int Size() const { return static_cast<int>(entries_.size()); }
  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }

 private:
  using Pair = std::pair<VekIDftLinkableObject_var, Entry>;
  Hash hash_;
  std::list<Pair> entries_;
  std::unordered_multimap<unsigned, Pair*> byHash_;
};
