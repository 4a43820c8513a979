/*
 * Gives provenance keys their memory and tells the tables how to hash and compare them. A table
 * passes its keys as untyped pointers; the static functions turn each back into its class, fetch
 * the object that it holds and work on that object alone, so the items and properties of a key do
 * not affect where it is found. Edge keys also store visual properties: each setter marks a bit in
 * flags_, and the getters test that bit before they answer.
 */
#include "items/provenance_keys.h"

#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/system.h"

// ---- Memory pools ----

namespace {

constexpr unsigned kPoolBlock = 0x400000;

// Made with the first key of its kind and kept until the process ends.
template <class Key>
VekSysPool& Pool() {
  // There is one static for each Key that the template is used with, so body keys and edge keys do
  // not share a pool.
  static VekSysPool pool = nullptr;
  return pool;
}
template <class Key>
void* Allocate(std::size_t size, const char* name) {
  // A pool that is still null is asked for again with the next key.
  if (!Pool<Key>()) Pool<Key>() = VekSysCreatePool(kPoolBlock, 0, name);
  return Pool<Key>() ? VekSpecializedNew(size, Pool<Key>(), nullptr, 0, kPoolBlock) : nullptr;
}
template <class Key>
void Free(void* memory) {
  // Key has to be the class that Allocate was called with, or the memory would go back to another
  // pool than the one it came from.
  if (Pool<Key>()) VekSpecializedDelete(memory, Pool<Key>(), kPoolBlock);
}

// ---- Keys as the tables see them ----

[[noreturn]] void Stop(const std::string& missing) {
  VekFatalError(("AssertionFailed:NULL != " + missing).c_str(), __FILE__, __LINE__);
}

// A key without object would lose its items silently, so the process stops. `name` and `member` name the
// culprit.
template <class Key>
VekBaseUnknown* ObjectOf(void* key, const char* name, const char* member) {
  // In CompareVekDrawEdgeProv, a null second key stops with "AssertionFailed:NULL != EdgeProv2",
  // and one without object with "AssertionFailed:NULL != EdgeProv2->_Clef".
  if (!key) Stop(name);
  VekBaseUnknown* object = static_cast<Key*>(key)->KeyObject();
  if (!object) Stop(std::string(name) + "->" + member);
  return object;
}

}  // namespace

VekProvenanceKey::VekProvenanceKey(VekBaseUnknown* object) : object_(object) {}
VekProvenanceKey::~VekProvenanceKey() = default;

VekDrawBodyProv::VekDrawBodyProv(VekBaseUnknown* body) : VekProvenanceKey(body) {}
VekDrawBodyProv::~VekDrawBodyProv() = default;
void* VekDrawBodyProv::operator new(std::size_t size) {
  return Allocate<VekDrawBodyProv>(size, "VekDrawBodyProv");
}
void VekDrawBodyProv::operator delete(void* memory) {
  Free<VekDrawBodyProv>(memory);
}

unsigned VekDrawBodyProv::HashKeyVekDrawBodyProv(void* key) {
  return VekSimpleHashIt(ObjectOf<VekDrawBodyProv>(key, "BodyProv", "_Body"));
}
int VekDrawBodyProv::CompareVekDrawBodyProv(void* key1, void* key2) {
  return VekSimpleHashCompare(ObjectOf<VekDrawBodyProv>(key1, "BodyProv1", "_Body"),
                              ObjectOf<VekDrawBodyProv>(key2, "BodyProv2", "_Body"));
}

VekDrawEdgeProv::VekDrawEdgeProv(VekBaseUnknown* object) : VekProvenanceKey(object) {}
VekDrawEdgeProv::~VekDrawEdgeProv() = default;
void* VekDrawEdgeProv::operator new(std::size_t size) {
  return Allocate<VekDrawEdgeProv>(size, "VekDrawEdgeProv");
}
void VekDrawEdgeProv::operator delete(void* memory) {
  Free<VekDrawEdgeProv>(memory);
}

unsigned VekDrawEdgeProv::HashKeyVekDrawEdgeProv(void* key) {
  return VekSimpleHashIt(ObjectOf<VekDrawEdgeProv>(key, "EdgeProv", "_Clef"));
}
int VekDrawEdgeProv::CompareVekDrawEdgeProv(void* key1, void* key2) {
  return VekSimpleHashCompare(ObjectOf<VekDrawEdgeProv>(key1, "EdgeProv1", "_Clef"),
                              ObjectOf<VekDrawEdgeProv>(key2, "EdgeProv2", "_Clef"));
}

// ---- Keys of representation instances ----

static unsigned HashOfImplementation(VekBaseUnknown* object) {
  // The implementation stands for the object, so pointers to different interfaces of it hash
  // alike. Null adds nothing to the sum.
  return object ? VekSimpleHashIt(object->GetImpl(0)) : 0;
}

// The sum over the whole path, so that two objects that designate one occurrence hash alike.
unsigned VekDrawEdgeProv::HashKeyVekRepInstanceProv(void* key) {
  // The conversion asks the object for its descriptor interface. Keys whose object has none all
  // hash to 0.
  PLMIOmbVirtualObjectDescriptor_var descriptor = ObjectOf<VekDrawEdgeProv>(key, "RepProv", "_Clef");
  if (!descriptor) return 0;
  VekBaseUnknown_var root, instance;
  descriptor->GetRootProduct(root.Receive());
  unsigned hash = HashOfImplementation(root);
  VekListPtrVekIPLMComponent path;
  descriptor->GetPath(path);
  for (VekIPLMComponent* component : path) {
    // The handle takes over the reference and releases it at the end of each turn; a bare pointer
    // would leak it.
    VekIPLMComponent_var held;
    *held.Receive() = component;  // the list brings references
    // Addition ignores the order: 5, 7 and 9 give 21 either way round. Such collisions are left to
    // CompareVekRepInstanceProv.
    hash += HashOfImplementation(component);
  }
  descriptor->GetRepInstance(instance.Receive());
  return hash + HashOfImplementation(instance);
}

// Answers 0 when either object has no descriptor. Whenever this answers 1,
// HashKeyVekRepInstanceProv must give both keys the same hash, or the table would search in the
// wrong place; change the two together.
int VekDrawEdgeProv::CompareVekRepInstanceProv(void* key1, void* key2) {
  PLMIOmbVirtualObjectDescriptor_var first = ObjectOf<VekDrawEdgeProv>(key1, "EdgeProv1", "_Clef"),
                                     second = ObjectOf<VekDrawEdgeProv>(key2, "EdgeProv2", "_Clef");
  return first && second && first->IsSame(second);
}

// ---- Inherited visual properties ----

void VekDrawEdgeProv::SetColor(int red, int green, int blue) {
  // The bit is set before the test for black, so after 0, 0, 0 GetColor succeeds with the colour
  // stored earlier, or with black if there was none.
  flags_ |= kColor;
  if (!red && !green && !blue) return;
  color_[0] = static_cast<std::uint8_t>(red);
  color_[1] = static_cast<std::uint8_t>(green);
  color_[2] = static_cast<std::uint8_t>(blue);
}
void VekDrawEdgeProv::SetLineType(unsigned char lineType) {
  flags_ |= kLineType;
  lineType_ = lineType;
}
void VekDrawEdgeProv::SetLineThickness(unsigned thickness) {
  flags_ |= kThickness;
  if (thickness > thickness_) thickness_ = static_cast<std::uint8_t>(thickness);
}
void VekDrawEdgeProv::SetPointSymbol(unsigned char symbol) {
  flags_ |= kSymbol;
  symbol_ = symbol;
}
void VekDrawEdgeProv::SetLayer(unsigned layer) {
  flags_ |= kLayer;
  // Layer 300 becomes 44 in the first byte and 1 in the second; GetLayer puts them together as 44
  // + 256 = 300. Two bytes hold 0 to 65535, and higher bits are dropped.
  layer_[0] = layer & 0xFF;
  layer_[1] = layer >> 8 & 0xFF;
}

// `out` is written only on success, so a caller's preset value survives E_FAIL.
HRESULT VekDrawEdgeProv::Get(Flag flag, unsigned stored, unsigned& out) const {
  if (!(flags_ & flag)) return E_FAIL;
  out = stored;
  return S_OK;
}
HRESULT VekDrawEdgeProv::GetColor(int& red, int& green, int& blue) const {
  if (!(flags_ & kColor)) return E_FAIL;
  red = color_[0];
  green = color_[1];
  blue = color_[2];
  return S_OK;
}
HRESULT VekDrawEdgeProv::GetLineType(unsigned& lineType) const {
  // A type that was set as 0 is answered as 1. One that was not set at all still gives E_FAIL.
  return Get(kLineType, lineType_ ? lineType_ : 1, lineType);
}
HRESULT VekDrawEdgeProv::GetLineThickness(unsigned& thickness) const {
  return Get(kThickness, thickness_, thickness);
}
HRESULT VekDrawEdgeProv::GetPointSymbol(unsigned& symbol) const {
  return Get(kSymbol, symbol_, symbol);
}
HRESULT VekDrawEdgeProv::GetLayer(unsigned& layer) const {
  return Get(kLayer, layer_[0] | layer_[1] << 8, layer);
}
