// Named caches that live as long as one status test, one redraw or one view update.
#pragma once

#include <unordered_map>
#include <vector>

#include "platform/runtime/components.h"

// How long a buffer lives. Whoever begins such a span activates its buffers and releases them at the end: a
// value kept longer gives wrong views.
enum VekDrwGenBufferLife : int { VekDrwStatusTestBuffer, VekDrwSheetRedrawBuffer, VekDrwViewUpdateBuffer };

// Answered by keys that are values: several objects may stand for the same one, as their IsEqual tells. Any
// other key stands for itself.
class VekDrwGenBufferKey {
 public:
  virtual std::size_t GetHash() const = 0;  // equal for equal keys

 protected:
  ~VekDrwGenBufferKey() = default;
};

// One cache: a component, so that it can be reached through interfaces of other layers.
class VekDrwGenBuffer : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwGenBuffer)
 public:
  explicit VekDrwGenBuffer(int life = VekDrwStatusTestBuffer) : life_(life) {}

  // Integers by text, or by an object that `IsEqual` finds again. GetInfo fails, with the output unchanged,
  // when the key is missing or holds fewer values.
  HRESULT GetInfo(const VekUnicodeString& key, int count, int* values) const;
  HRESULT GetInfo(VekBaseUnknown* key, int count, int* values) const;
  HRESULT AddInfo(const VekUnicodeString& key, int count, int, const int* values);
  HRESULT AddInfo(VekBaseUnknown* key, int count, int, const int* values);

  // Objects, on which the buffer holds a reference. GetObject answers without one, null when the key is
  // missing.
  VekBaseUnknown* GetObject(const VekUnicodeString& key) const;
  HRESULT AddObject(const VekUnicodeString& key, VekBaseUnknown* object);

  // Writes what the buffer holds to the error log; the argument is not read.
  HRESULT DumpBuffer(int = 0) const;
  HRESULT EmptyBuffer();
  int GetBufferType() const { return life_; }

 private:
  struct KeyHash {
    std::size_t operator()(const VekBaseUnknown_var& key) const;
  };
  struct KeyEqual {
    bool operator()(const VekBaseUnknown_var& a, const VekBaseUnknown_var& b) const { return a->IsEqual(b); }
  };

  int life_;
  std::unordered_map<VekUnicodeString, std::vector<int>> integers_;
  std::unordered_map<VekUnicodeString, VekBaseUnknown_var> objects_;
  std::unordered_map<VekBaseUnknown_var, std::vector<int>, KeyHash, KeyEqual> integersOfObjects_;
};
VEK_HANDLES(VekDrwGenBuffer);

// All buffers of the process.
class VekDrwGenBufferMgr {
 public:
  static VekDrwGenBufferMgr* GetDrwGenBufferMgr();
  HRESULT ActivateBuffer(int life);
  bool IsBufferTypeActivated(int life) const;
  // Empties and deactivates.
  HRESULT ResetAndReleaseAllBuffer(int life);

  // Without reference. Null while no buffer of that life is active: callers then go on without cache. Keys
  // are texts (3) or objects (4), values are integers (1), so many a key, or objects (4). Without `create`
  // only an existing buffer is answered.
  static VekDrwGenBuffer* GetDrwGenBuffer(int life, const VekUnicodeString& name, int keyType, int valueType,
                                          int valuesPerKey = 1, int create = 1);
  // 1 or 2: whether items are deleted in a context that keeps their geometry; it never does.
  static int GetContextInformation(int kind) { return 0; }

 private:
  struct Life {
    bool active = false;
    std::unordered_map<VekUnicodeString, VekDrwGenBuffer_var> buffers;
  };
  Life* Find(int life);
  Life lives_[3];
};

// Such a span: its buffers are active, and released at its end. One that begins inside of another shares its
// buffers and leaves them alone.
class VekDrwGenBufferSpan {
 public:
  explicit VekDrwGenBufferSpan(int life);
  ~VekDrwGenBufferSpan() { End(); }
  VekDrwGenBufferSpan(const VekDrwGenBufferSpan&) = delete;
  void End();

 private:
  int life_;
  bool isOurs_;
};

// The version that a view was made with, by its generation feature: asked once an update, not once an item.
// -1 when it has none.
int VekGetViewVersion(VekBaseUnknown* viewFeature);

// What all that happens in one update of a view shares: made from the view for whoever asks first. Outside of
// an update everybody gets one of his own.
template <class Kept, class View>
VekHandle<Kept> VekKeepForUpdate(const View& view, const char* name) {
  constexpr int kTextKeys = 3, kObjects = 4;
  VekDrwGenBuffer* buffer =
      VekDrwGenBufferMgr::GetDrwGenBuffer(VekDrwViewUpdateBuffer, name, kTextKeys, kObjects);
  VekHandle<Kept> kept = buffer ? VekSysDynamicCast<Kept>(buffer->GetObject(name)) : nullptr;
  if (kept && kept->IsOf(view)) return kept;
  kept = new Kept(view);
  if (buffer) buffer->AddObject(name, kept);
  return kept;
}
