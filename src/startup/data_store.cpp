#include "startup/data_store.h"

DataStore::Member& DataStore::Folder::Reach(const VekOmxKeyString& key) {
  const auto [position, isNew] = positions.try_emplace(key, members.size());
  return isNew ? members.emplace_back(Member{key, {}, nullptr}) : members[position->second];
}

DataStore::Folder* DataStore::Reach(const Path& path) {
  Folder* folder = &root_;
  for (const VekOmxKeyString& name : path) {
    Member& member = folder->Reach(name);
    if (!member.values.empty()) return nullptr;
    if (!member.folder) member.folder = std::make_unique<Folder>();
    folder = member.folder.get();
  }
  return folder;
}

bool DataStore::MakeFolder(const Path& path) {
  return Reach(path) != nullptr;
}

HRESULT DataStore::Add(const Path& path, const VekOmxKeyString& key, const VekOmxAny& value) {
  Folder* folder = Reach(path);
  if (!folder) return E_FAIL;
  Member& member = folder->Reach(key);
  std::vector<VekOmxAny>& values = member.values;
  if (member.folder || (!values.empty() && values.front().GetKind() != value.GetKind()))
    return values.size() > 1 ? E_FAIL : E_UNEXPECTED;
  values.push_back(value);
  return S_OK;
}

void DataStore::Set(const Path& path, const VekOmxKeyString& key, VekOmxAny value) {
  Folder* folder = Reach(path);
  if (!folder) return;
  Member& member = folder->Reach(key);
  member.folder.reset();
  member.values.clear();
  member.values.push_back(std::move(value));
}

VekOmxJsonObject DataStore::ToJson(const Folder& folder) {
  std::vector<std::pair<VekOmxKeyString, VekOmxAny>> members;
  for (const Member& member : folder.members) {
    if (member.folder)
      members.emplace_back(member.key, ToJson(*member.folder));
    else if (member.values.size() == 1)
      members.emplace_back(member.key, member.values.front());
    else {
      VekOmxJsonArray list;
      for (const VekOmxAny& value : member.values) list.Append(value);
      members.emplace_back(member.key, std::move(list));
    }
  }
  return VekOmxJsonObject(std::move(members));
}
