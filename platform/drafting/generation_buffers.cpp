/*
 * Keeps named buffers of integers and objects, grouped by life, so that drawing generation can
 * reuse results it has already worked out. One shared manager hands out buffers only while their
 * life is active, and resetting a life empties and drops them. A span activates a life for a
 * stretch of work, and the view version lookup at the end shows the usual pattern: read the
 * buffer, compute on a miss, store the answer.
 */
#include "platform/drafting/generation_buffers.h"

#include <algorithm>
#include <utility>

#include "platform/drafting/generation_spec.h"
#include "platform/runtime/errors.h"

VEK_EXTENSION(VekDrwGenBuffer, VekStandalone, "VekDrwGenBuffer")

std::size_t VekDrwGenBuffer::KeyHash::operator()(const VekBaseUnknown_var& key) const {
  // Key objects hash by content, so two separate instances with the same hash value can reach one
  // entry; anything else hashes by the pointer from GetImpl.
  auto* value = dynamic_cast<const VekDrwGenBufferKey*>(key.Get());
  return value ? value->GetHash() : std::hash<const void*>()(key->GetImpl());
}

template <class Table, class Key>
static HRESULT Read(const Table& table, const Key& key, int count, int* values) {
  if (!values || count < 1) return E_INVALIDARG;
  auto found = table.find(key);
  // Asking for fewer values than stored is fine: with three stored, a count of 2 copies the first
  // two, while 4 fails and leaves the caller's array untouched.
  if (found == table.end() || static_cast<int>(found->second.size()) < count) return E_FAIL;
  std::copy_n(found->second.begin(), count, values);
  return S_OK;
}

HRESULT VekDrwGenBuffer::GetInfo(const VekUnicodeString& key, int count, int* values) const {
  return Read(integers_, key, count, values);
}
HRESULT VekDrwGenBuffer::GetInfo(VekBaseUnknown* key, int count, int* values) const {
  return key ? Read(integersOfObjects_, VekBaseUnknown_var(key), count, values) : E_FAIL;
}

HRESULT VekDrwGenBuffer::AddInfo(const VekUnicodeString& key, int count, int, const int* values) {
  if (!values || count < 1) return E_INVALIDARG;
  // Replaces the whole earlier entry, so storing one value over three makes a later read of two
  // fail.
  integers_[key].assign(values, values + count);
  return S_OK;
}

HRESULT VekDrwGenBuffer::AddInfo(VekBaseUnknown* key, int count, int, const int* values) {
  if (!key || !values || count < 1) return E_INVALIDARG;
  integersOfObjects_[key].assign(values, values + count);
  return S_OK;
}

VekBaseUnknown* VekDrwGenBuffer::GetObject(const VekUnicodeString& key) const {
  auto found = objects_.find(key);
  return found == objects_.end() ? nullptr : found->second.Get();
}

HRESULT VekDrwGenBuffer::AddObject(const VekUnicodeString& key, VekBaseUnknown* object) {
  // Refusing null lets GetObject use null for "not found" and lets DumpBuffer call IsA on stored
  // objects unchecked.
  if (!object) return E_INVALIDARG;
  objects_[key] = object;
  return S_OK;
}

HRESULT VekDrwGenBuffer::DumpBuffer(int) const {
  auto line = [](const std::string& key, const std::vector<int>& values) {
    std::string text = key + " =";
    for (int value : values) text += " " + std::to_string(value);
    VekSysLogError(text.c_str());
  };
  for (const auto& [key, values] : integers_) line(key.ToStdString(), values);
  for (const auto& [key, values] : integersOfObjects_) line(key->IsA(), values);
  for (const auto& [key, object] : objects_) line(key.ToStdString() + " (" + object->IsA() + ")", {});
  return S_OK;
}

HRESULT VekDrwGenBuffer::EmptyBuffer() {
  integers_.clear();
  objects_.clear();
  integersOfObjects_.clear();
  return S_OK;
}

VekDrwGenBufferMgr* VekDrwGenBufferMgr::GetDrwGenBufferMgr() {
  static VekDrwGenBufferMgr manager;
  return &manager;
}

VekDrwGenBufferMgr::Life* VekDrwGenBufferMgr::Find(int life) {
  return life >= 0 && life < 3 ? &lives_[life] : nullptr;
}

HRESULT VekDrwGenBufferMgr::ActivateBuffer(int life) {
  Life* found = Find(life);
  if (!found) return E_INVALIDARG;
  found->active = true;
  return S_OK;
}

bool VekDrwGenBufferMgr::IsBufferTypeActivated(int life) const {
  return life >= 0 && life < 3 && lives_[life].active;
}

HRESULT VekDrwGenBufferMgr::ResetAndReleaseAllBuffer(int life) {
  Life* found = Find(life);
  if (!found) return E_INVALIDARG;
  found->active = false;
  // Whoever still holds a buffer must not go on reading old values from it.
  auto buffers = std::move(found->buffers);
  // A moved-from container has no guaranteed contents, so clear it explicitly.
  found->buffers.clear();
  for (auto& [name, buffer] : buffers) buffer->EmptyBuffer();
  return S_OK;
}

VekDrwGenBuffer* VekDrwGenBufferMgr::GetDrwGenBuffer(int life, const VekUnicodeString& name, int, int, int,
                                                     int create) {
  Life* found = GetDrwGenBufferMgr()->Find(life);
  if (!found || !found->active) return nullptr;
  // Looking up with find avoids leaving a null entry behind for a name that was never created.
  if (!create) {
    auto existing = found->buffers.find(name);
    return existing == found->buffers.end() ? nullptr : existing->second.Get();
  }
  VekDrwGenBuffer_var& buffer = found->buffers[name];
  if (!buffer) buffer = new VekDrwGenBuffer(life);
  return buffer;
}

// Only the span that finds the life inactive owns it. A nested span sees it active, so its End
// leaves the outer span's buffers alone.
VekDrwGenBufferSpan::VekDrwGenBufferSpan(int life)
    : life_(life), isOurs_(!VekDrwGenBufferMgr::GetDrwGenBufferMgr()->IsBufferTypeActivated(life)) {
  if (isOurs_) VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ActivateBuffer(life);
}
void VekDrwGenBufferSpan::End() {
  // Clearing the flag while reading it makes a second End do nothing.
  if (std::exchange(isOurs_, false))
    VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ResetAndReleaseAllBuffer(life_);
}

int VekGetViewVersion(VekBaseUnknown* viewFeature) {
  constexpr int kObjects = 4, kIntegers = 1;
  int version = -1;
  VekDrwGenBuffer* known =
      VekDrwGenBufferMgr::GetDrwGenBuffer(VekDrwViewUpdateBuffer, "ViewVersion", kObjects, kIntegers);
  if (known && SUCCEEDED(known->GetInfo(viewFeature, 1, &version))) return version;
  if (VekIDftGenVersion_var versioned = viewFeature) versioned->GetGenVersion(&version);
  // A version of -1 is stored too, so a feature without the version interface is not queried again
  // until the life is reset. A null feature is rejected here and never stored.
  if (known) known->AddInfo(viewFeature, 1, 1, &version);
  return version;
}
