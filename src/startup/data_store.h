// What the update monitor collects during an update: a tree of folders. An update adds a hundred thousand
// values one by one; each takes the same time, however much is there already.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/runtime/system.h"

class DataStore {
 public:
  using Path = std::vector<VekOmxKeyString>;  // from the root, which is the empty path

  // Makes the folder, and those on the way, where there is none. False when one of the names is taken by a
  // value.
  bool MakeFolder(const Path& path);
  // A key that is added again holds the list of its values. All of them must be of one kind: E_UNEXPECTED
  // when the second one is of another, E_FAIL when a later one is.
  HRESULT Add(const Path& folder, const VekOmxKeyString& key, const VekOmxAny& value);
  // Replaces what the key held.
  void Set(const Path& folder, const VekOmxKeyString& key, VekOmxAny value);

  VekOmxJsonObject ToJson() const { return ToJson(root_); }

 private:
  struct Folder;
  struct Member {
    VekOmxKeyString key;
    std::vector<VekOmxAny> values;
    std::unique_ptr<Folder> folder;
  };
  struct Folder {
    std::vector<Member> members;  // in the order in which they came
    std::unordered_map<VekOmxKeyString, std::size_t> positions;

    Member& Reach(const VekOmxKeyString& key);
  };

  Folder* Reach(const Path& path);
  static VekOmxJsonObject ToJson(const Folder& folder);

  Folder root_;
};
