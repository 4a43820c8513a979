// Finds an object among thousands without asking each whether it is equal.
#pragma once

#include <unordered_map>

#include "platform/runtime/components.h"

class ObjectIndex {
 public:
  // The first one that is added keeps the position. Whoever adds an object holds it.
  void Add(const VekBaseUnknown_var& object, int position) {
    if (object) positions_.emplace(object->GetImpl(0), position);
  }
  // 0 for none.
  int Find(const VekBaseUnknown_var& object) const {
    const auto found = object ? positions_.find(object->GetImpl(0)) : positions_.end();
    return found != positions_.end() && object->IsEqual(found->first) ? found->second : 0;
  }
  void Clear() { positions_.clear(); }

 private:
  std::unordered_map<VekBaseUnknown*, int> positions_;
};
