#include "platform/runtime/lists.h"

#include <cstdint>
#include <cstdlib>

#include "platform/runtime/errors.h"

VEK_INTERFACE(VekIUnknownList, "209F24F4-465C-11D3-B802-0008C70FC870")
VEK_EXTENSION(VekIUnknownListImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekIUnknownListImpl, VekIUnknownList)
VEK_CREATES(VekIUnknownListImpl)
VEK_EXTENSION(VekIStringListImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekIStringListImpl, VekIStringList)
VEK_CREATES(VekIStringListImpl)

void VekThrowNoSuchPosition(int position, int size) {
  VekError* error = new VekError("NoSuchPosition", "VekRuntime");
  error->SetNLSParameters(2, std::to_string(position), std::to_string(size));
  error->raise();
  std::abort();
}

HRESULT VekIUnknownListImpl::Count(unsigned* count) {
  if (!count) return E_INVALIDARG;
  *count = static_cast<unsigned>(objects_.size());
  return S_OK;
}
HRESULT VekIUnknownListImpl::Item(unsigned position, VekBaseUnknown** out) {
  if (!out || position >= objects_.size()) return E_INVALIDARG;
  return objects_[position].GiveTo(out);
}
HRESULT VekIUnknownListImpl::Item(unsigned position, const IID& iid, void** out) {
  if (!out || position >= objects_.size()) return E_INVALIDARG;
  return objects_[position] ? objects_[position]->QueryInterface(iid, out) : E_NOINTERFACE;
}
HRESULT VekIUnknownListImpl::Add(unsigned position, VekBaseUnknown* object) {
  objects_.insert(objects_.begin() + std::min<std::size_t>(position, objects_.size()),
                  VekBaseUnknown_var(object));
  return S_OK;
}

HRESULT VekIStringListImpl::Count(unsigned* count) {
  if (!count) return E_INVALIDARG;
  *count = static_cast<unsigned>(texts_.size());
  return S_OK;
}
HRESULT VekIStringListImpl::Item(unsigned position, char16_t** out) {
  if (!out || position >= texts_.size()) return E_INVALIDARG;
  *out = texts_[position].ConvertToUTF16();
  return S_OK;
}
HRESULT VekIStringListImpl::Add(unsigned position, const char16_t* text) {
  texts_.insert(texts_.begin() + std::min<std::size_t>(position, texts_.size()),
                VekUnicodeString().BuildFromUTF16(text));
  return S_OK;
}

unsigned VekSimpleHashIt(void* entry) {
  return static_cast<unsigned>((reinterpret_cast<std::uintptr_t>(entry) * 0x9E3779B97F4A7C15ull) >> 32);
}
int VekSimpleHashCompare(void* a, void* b) {
  return a == b;
}

VekSysSimpleHashTable::VekSysSimpleHashTable(Hash hash, Equal equal, int size) : hash_(hash), equal_(equal) {
  positions_.reserve(std::max(size, 0));
}

int VekSysSimpleHashTable::Insert(void* entry) {
  int before = size_;
  InsertAndReturn(entry);
  return size_ - before;
}

void* VekSysSimpleHashTable::InsertAndReturn(void* entry) {
  if (!entry) return nullptr;
  if (void* present = Locate(entry)) return present;
  positions_.emplace(hash_(entry), entries_.size());
  entries_.push_back(entry);
  ++size_;
  return entry;
}

void* VekSysSimpleHashTable::Locate(void* probe) const {
  if (!probe) return nullptr;
  auto [first, last] = positions_.equal_range(hash_(probe));
  for (auto it = first; it != last; ++it)
    if (equal_(entries_[it->second], probe)) return entries_[it->second];
  return nullptr;
}

void* VekSysSimpleHashTable::Remove(void* probe) {
  if (!probe) return nullptr;
  auto [first, last] = positions_.equal_range(hash_(probe));
  for (auto it = first; it != last; ++it) {
    void* entry = entries_[it->second];
    if (!equal_(entry, probe)) continue;
    entries_[it->second] = nullptr;
    positions_.erase(it);
    --size_;
    return entry;
  }
  return nullptr;
}

void VekSysSimpleHashTable::RemoveAll() {
  positions_.clear();
  entries_.clear();
  size_ = 0;
}

void* VekSysSimpleHashTable::Get(int position) const {
  if (static_cast<std::size_t>(size_) != entries_.size()) const_cast<VekSysSimpleHashTable*>(this)->Pack();
  return position >= 0 && position < size_ ? entries_[position] : nullptr;
}

// Closes the gaps that removals left, so that positions are dense again. The stored hashes need no new call
// of the hash function, whose entries may be half destroyed by now.
void VekSysSimpleHashTable::Pack() {
  std::vector<std::size_t> moved(entries_.size());
  std::size_t next = 0;
  for (std::size_t i = 0; i < entries_.size(); ++i) {
    moved[i] = next;
    if (entries_[i]) entries_[next++] = entries_[i];
  }
  entries_.resize(next);
  for (auto& [hash, position] : positions_) position = moved[position];
}
