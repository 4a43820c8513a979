#include "items/provenance_keys.h"

#include "platform/drafting/generated_items.h"
#include "platform/products/links.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/system.h"

// ---- Memory pools ----

namespace {

constexpr unsigned kPoolBlock = 0x400000;

// Made with the first key of its kind and kept until the process ends.
template <class Key>
void*& Pool() {
  static void* pool = nullptr;
  return pool;
}
template <class Key>
void* Allocate(std::size_t size, const char* name) {
  if (!Pool<Key>()) Pool<Key>() = VekSysCreatePool(kPoolBlock, 0, name);
  return Pool<Key>() ? VekSpecializedNew(size, Pool<Key>(), nullptr, 0, kPoolBlock) : nullptr;
}
template <class Key>
void Free(void* memory) {
  if (Pool<Key>()) VekSpecializedDelete(memory, Pool<Key>(), kPoolBlock);
}

// ---- Keys as the tables see them ----

// A key without object would lose its items silently, so the process stops. `name` and `member` name the culprit.
template <class Key>
VekBaseUnknown* ObjectOf(void* key, const char* name, const char* member) {
  std::string expression = std::string("AssertionFailed:NULL != ") + name;
  if (!key) VekFatalError(expression.c_str(), __FILE__, __LINE__);
  VekBaseUnknown* object = static_cast<Key*>(key)->KeyObject();
  if (!object) VekFatalError((expression + "->" + member).c_str(), __FILE__, __LINE__);
  return object;
}

unsigned HashOfImplementation(VekBaseUnknown* object) { return object ? VekSimpleHashIt(object->GetImpl(0)) : 0; }

}  // namespace

VekProvenanceKey::VekProvenanceKey(VekBaseUnknown* object) : object_(object) {}
VekProvenanceKey::~VekProvenanceKey() = default;

VekDrawBodyProv::VekDrawBodyProv(VekBaseUnknown* body) : VekProvenanceKey(body) {}
VekDrawBodyProv::~VekDrawBodyProv() = default;
void* VekDrawBodyProv::operator new(std::size_t size) { return Allocate<VekDrawBodyProv>(size, "VekDrawBodyProv"); }
void VekDrawBodyProv::operator delete(void* memory) { Free<VekDrawBodyProv>(memory); }

unsigned VekDrawBodyProv::HashKeyVekDrawBodyProv(void* key) {
  return VekSimpleHashIt(ObjectOf<VekDrawBodyProv>(key, "BodyProv", "_Body"));
}
int VekDrawBodyProv::CompareVekDrawBodyProv(void* key1, void* key2) {
  return VekSimpleHashCompare(ObjectOf<VekDrawBodyProv>(key1, "BodyProv1", "_Body"),
                              ObjectOf<VekDrawBodyProv>(key2, "BodyProv2", "_Body"));
}

VekDrawEdgeProv::VekDrawEdgeProv(VekBaseUnknown* object) : VekProvenanceKey(object) {}
VekDrawEdgeProv::~VekDrawEdgeProv() = default;
void* VekDrawEdgeProv::operator new(std::size_t size) { return Allocate<VekDrawEdgeProv>(size, "VekDrawEdgeProv"); }
void VekDrawEdgeProv::operator delete(void* memory) { Free<VekDrawEdgeProv>(memory); }

unsigned VekDrawEdgeProv::HashKeyVekDrawEdgeProv(void* key) {
  return VekSimpleHashIt(ObjectOf<VekDrawEdgeProv>(key, "EdgeProv", "_Clef"));
}
int VekDrawEdgeProv::CompareVekDrawEdgeProv(void* key1, void* key2) {
  return VekSimpleHashCompare(ObjectOf<VekDrawEdgeProv>(key1, "EdgeProv1", "_Clef"),
                              ObjectOf<VekDrawEdgeProv>(key2, "EdgeProv2", "_Clef"));
}
