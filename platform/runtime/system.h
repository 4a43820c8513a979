// Environment, settings, time, files and memory, and JSON for diagnostic records.
#pragma once

#include <memory>
#include <vector>

#include "platform/runtime/lists.h"
#include "platform/runtime/values.h"

// ---- Environment ----

// The value, or null when the variable is not set.
const char* VekGetEnv(const char* name);
// 0 with a copy that the reader frees, E_FAIL when the variable is not set.
HRESULT VekGetEnvValue(const char* name, char** out);
// "NAME=value"; 0 when it was set.
int VekPutEnv(const char* assignment);

// Switched on by VEK_DEVELOPMENT in the environment: extra traces, dumps and checks.
int VekDevelopmentStage();
// 1: panels stay closed.
int VekGetBatchMode();

// ---- Settings ----

// One group of settings. It holds what the host or a test wrote: a missing key leaves the reader's default.
class VekSysSettingRepository {
 public:
  // Null for a name other than "DraftingOptions". Lives until the process ends.
  static VekSysSettingRepository* GetRepository(const char* name, int = 0, int access = 1,
                                                void* controller = nullptr);

  // The number of values read: 0, with `value` unchanged, when the key is missing.
  int ReadSetting(const char* key, int* value, int count = 1) const;
  int ReadSetting(const char* key, double* value, int count = 1) const;
  int ReadAttr(const char* key, int* value, int count = 1) const { return ReadSetting(key, value, count); }
  int ReadAttr(const char* key, double* value, int count = 1) const { return ReadSetting(key, value, count); }

  void WriteSetting(const char* key, double value);
  void RemoveSetting(const char* key);

 private:
  std::vector<std::pair<std::string, double>> settings_;
};
using VekSettingRepository = VekSysSettingRepository;

class VekStdServices {
 public:
  // Names, with ".xml", of the files of a kind ("generativeparameters") in the standards' folder. Null when
  // there is none; the caller deletes the list.
  static VekListValVekUnicodeString* GetStandardFiles(const char* kind);
};

// Switches back to older code, by name. There is none here: the answer is the default.
class VekDftXtuRescue {
 public:
  static bool UseOldCode(const char* name, int defaultAnswer) { return defaultAnswer != 0; }
};

// ---- Time ----

// Seconds, and ticks of 10 microseconds within the second. Later times compare greater in this order.
void VekGetCurrentTime(unsigned& seconds, unsigned& ticks);
// Starts a timer and answers its handle.
unsigned VekResetTimes(unsigned mask = 0xFFFFFFFF);
// Milliseconds, and whole seconds, since the timer was started.
void VekGetTimes(unsigned handle, unsigned& elapsed, unsigned& seconds);

// Processor and elapsed time between start and stop, in milliseconds; several runs add up until it is reset.
class VekDrwTimer {
 public:
  void Start();
  void Stop();
  void Reset() { *this = {}; }
  int GetCPU() const { return static_cast<int>(processor_ / 1000); }
  int GetElapsed() const { return static_cast<int>(elapsed_ / 1000); }

 private:
  bool running_ = false;
  std::int64_t processorStart_ = 0, elapsedStart_ = 0;  // microseconds
  std::int64_t processor_ = 0, elapsed_ = 0;
};

// ---- Files ----

// Ends with "/". Private to the user.
VekUnicodeString VekGetTempDirectory();
// For the user alone; also succeeds when it is there already.
HRESULT VekCreateDirectory(const VekUnicodeString& path);
// Message texts and styles: "share/plendor/" where the library was installed. Ends with "/".
VekUnicodeString VekGetResourceDirectory();
// Without them no document can be made or opened, since it would be drawn wrongly.
bool VekHasResources();
// Loads nothing: null.
inline void* VekGetFunctionAddress(const char* library, const char* function = nullptr) {
  return nullptr;
}

// ---- Memory ----

// Pools of small objects. The heap serves them well.
using VekSysPool = const char*;
inline VekSysPool VekSysCreatePool(std::size_t blockSize, int flags, const char* name) {
  return name;
}
inline void* VekSpecializedNew(std::size_t size, VekSysPool, void* = nullptr, int = 0,
                               std::size_t blockSize = 0) {
  return ::operator new(size);
}
inline void VekSpecializedDelete(void* pointer, VekSysPool, std::size_t blockSize = 0) {
  ::operator delete(pointer);
}

// ---- JSON ----

namespace vek {
struct Json;
}
class VekOmxAny;
using VekOmxKeyString = VekUnicodeString;

// What the three kinds below share: a value, copied in and out.
class VekOmxValue {
 public:
  VekOmxValue(const VekOmxValue& other);
  VekOmxValue(VekOmxValue&& other) noexcept;
  VekOmxValue& operator=(VekOmxValue other) noexcept;
  ~VekOmxValue();
  bool operator==(const VekOmxValue& other) const;
  VekUnicodeString ToText() const;

 protected:
  explicit VekOmxValue(vek::Json json);
  std::unique_ptr<vek::Json> json_;
};

// Members keep the order in which they were first set. It also serves as an ordered map.
class VekOmxJsonObject : public VekOmxValue {
 public:
  VekOmxJsonObject();
  // With members whose keys all differ. Setting them one by one would search the earlier ones each time.
  explicit VekOmxJsonObject(std::vector<std::pair<VekOmxKeyString, VekOmxAny>> members);
  bool Has(const VekOmxKeyString& key) const;
  // An empty value when there is no such member.
  VekOmxAny Get(const VekOmxKeyString& key) const;
  // A repeated key keeps its place and takes the new value.
  void Set(const VekOmxKeyString& key, VekOmxAny value);
  void Remove(const VekOmxKeyString& key);
  int Size() const;
  std::vector<VekOmxKeyString> GetKeys() const;

 private:
  friend class VekOmxAny;
};

// Positions count from 1.
class VekOmxJsonArray : public VekOmxValue {
 public:
  VekOmxJsonArray();
  void Append(VekOmxAny value);
  // An empty value outside the array.
  VekOmxAny Get(int position) const;
  void Set(int position, const VekOmxAny& value);
  void RemovePosition(int position);
  int Size() const;

 private:
  friend class VekOmxAny;
};

class VekOmxAny : public VekOmxValue {
 public:
  enum Kind { Empty, Boolean, Integer, Unsigned, Double, Text, Array, Object };

  VekOmxAny();
  VekOmxAny(bool value);
  VekOmxAny(int value);
  VekOmxAny(unsigned value);
  VekOmxAny(double value);
  VekOmxAny(const char* text);
  VekOmxAny(const VekUnicodeString& text);
  VekOmxAny(VekOmxJsonArray array);
  VekOmxAny(VekOmxJsonObject object);

  Kind GetKind() const;
  // Each answers 0, false or something empty when the value is of another kind.
  bool GetBoolean() const;
  int GetInteger() const;
  unsigned GetUnsigned() const;
  double GetDouble() const;
  VekUnicodeString GetText() const;
  VekOmxJsonArray GetArray() const;
  VekOmxJsonObject GetObject() const;

 private:
  friend class VekOmxJsonObject;
  friend class VekOmxJsonArray;
  explicit VekOmxAny(vek::Json json);
};

// Writes a text file, for the user alone.
class VekOmxTextStream {
 public:
  VekOmxTextStream() = default;
  VekOmxTextStream(const VekOmxTextStream&) = delete;
  ~VekOmxTextStream() { Close(); }
  // Replaces the file. E_FAIL when it cannot be written, or when the path is a link.
  HRESULT Open(const VekUnicodeString& path);
  HRESULT Write(const VekUnicodeString& text);
  void Close();

 private:
  int file_ = -1;
};
