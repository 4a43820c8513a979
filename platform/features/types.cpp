/*
 * Keeps one registry of attribute keys and one of feature types, and answers the attributes of a
 * type flattened with those of its bases. Declarations may come in any order: naming a type makes
 * an empty one, a declaration fills it, and each declaration outdates every flattened list until
 * it is next asked for. The start-up handler at the end looks types up by name and catalog, then
 * hands out their start-up or has a container's storage instantiate them.
 */
#include "platform/features/types.h"

#include <unordered_map>

#include "platform/features/feature_object.h"
#include "platform/features/storage.h"

using vek::AttributeKey;
using vek::FeatureType;
using vek::TypeAttribute;
using vek::Value;

VEK_EXTENSION(AttributeKey, VekStandalone, VekNull)
VEK_ANSWERS(AttributeKey, VekISpecAttrKey)

AttributeKey* AttributeKey::Get(const std::string& name, int kind, bool isList) {
  // A multimap, since names with the same hash, or one name with different kinds, need entries
  // side by side. Entries are never erased, so equal name, kind and list flag give the same key,
  // and keys can be compared by address.
  static auto& keys = *new std::unordered_multimap<unsigned, VekHandle<AttributeKey>>;
  const unsigned hash = Hash(name);
  for (auto [known, end] = keys.equal_range(hash); known != end; ++known)
    if (const auto& key = known->second; key->kind == kind && key->isList == isList && key->name == name)
      return key;
  VekHandle<AttributeKey> key = new AttributeKey;
  key->name = name;
  key->hash = hash;
  key->kind = kind;
  key->isList = isList;
  return keys.emplace(hash, key)->second;
}

// ---- FeatureType ----

static unsigned theGeneration =
    1;  // grows with each declaration, so that flattened types know that they are old

// Made on first use, so that a registration running before main finds it ready, and never deleted,
// so that types outlive static destruction.
static auto& Types() {
  static auto& types = *new std::unordered_map<std::string, std::unique_ptr<FeatureType>>;
  return types;
}

FeatureType::FeatureType(const std::string& name)
    : name(name),
      label(name),
      plainKind(VekLateType::KindOf(name.c_str(), VekFeature::MetaObject())),
      earlyKind(VekLateType::KindOf(name.c_str(), VekEarlyFeature::MetaObject())) {}

FeatureType* FeatureType::Get(const std::string& name) {
  std::unique_ptr<FeatureType>& type = Types()[name];
  if (!type) type.reset(new FeatureType(name));
  return type.get();
}

FeatureType* FeatureType::Find(const std::string& name) {
  // A type that was only named as a base is known but not registered, and counts as not found.
  auto known = Types().find(name);
  return known == Types().end() || !known->second->isRegistered ? nullptr : known->second.get();
}

// Several declarations of one name add up: attributes are appended, the first catalog that is not
// empty stays, while a later base or label replaces the earlier one unless it is empty.
void FeatureType::Add(const VekFeatureType& declaration) {
  isRegistered = true;
  if (*declaration.base) {
    base_ = Get(declaration.base);
    VekLateType::Derive(name.c_str(), declaration.base);
  }
  if (catalog.empty()) catalog = declaration.catalog;
  if (*declaration.label) label = declaration.label;
  declared_.insert(declared_.end(), declaration.attributes.begin(), declaration.attributes.end());
  ++theGeneration;
}

static Value DefaultOf(const VekDeclaredAttribute& attribute) {
  return std::visit(vek::Cases{[](std::monostate) { return Value(); },
                               [](const char* text) { return Value(vek::Box<std::string>(text)); },
                               [](auto number) { return Value(number); }},
                    attribute.value);
}

// The global generation starts at 1 and a type's own at 0, so the first call builds the list. A
// call after a further declaration rebuilds it in place: pointers into the list, such as those
// from Find, must not be kept across a declaration.
const std::vector<TypeAttribute>& FeatureType::Attributes() {
  if (generation_ == theGeneration) return attributes_;
  generation_ = theGeneration;
  attributes_.clear();
  if (base_) attributes_ = base_->Attributes();
  for (const VekDeclaredAttribute& one : declared_)
    attributes_.push_back({AttributeKey::Get(one.name, one.kind, one.list), DefaultOf(one), one.unset,
                           one.input, one.count, one.made ? one.made : "", one.field});
  return attributes_;
}

const TypeAttribute* FeatureType::Find(const VekISpecAttrKey* key) {
  for (const TypeAttribute& attribute : Attributes())
    if (attribute.key == key) return &attribute;
  return nullptr;
}

const TypeAttribute* FeatureType::FindByName(std::string_view name) {
  const unsigned hash = AttributeKey::Hash(name);
  for (const TypeAttribute& attribute : Attributes())
    if (attribute.key->hash == hash && attribute.key->name == name) return &attribute;
  return nullptr;
}

VekOsmEarlyEmulator* FeatureType::Emulator() const {
  for (const FeatureType* type = this; type; type = type->base_)
    if (type->emulator) return type->emulator;
  return nullptr;
}

VekFeature* FeatureType::StartUp() {
  if (!startUp_) startUp_ = new VekFeature(this);
  return startUp_;
}

void VekRegisterFeatureType(const VekFeatureType& type) {
  FeatureType::Get(type.name)->Add(type);
}

// ---- The types of the drawing catalogs ----

static int RegisterDraftTypes() {
  std::vector<VekFeatureType> types;
// Each line of the included list becomes a push_back. An attribute goes to the last type pushed,
// so it must stand below its type; __VA_OPT__ adds the comma only where further initializers
// follow.
#define VEK_TYPE(Type, ...) types.push_back({.name = #Type __VA_OPT__(, ) __VA_ARGS__});
#define VEK_ATTRIBUTE(Type, Name, Kind, ...) \
  types.back().attributes.push_back({.name = #Name, .kind = Vek##Kind##Attribute __VA_OPT__(, ) __VA_ARGS__});
#include "platform/features/draft_types.inc"
#undef VEK_TYPE
#undef VEK_ATTRIBUTE
  for (const VekFeatureType& type : types) VekRegisterFeatureType(type);
  return 0;
}
VEK_REGISTRATION(RegisterTheDraftTypes, RegisterDraftTypes())

// ---- Start-ups ----

VekOsmSUHandler::VekOsmSUHandler(const VekUnicodeString& type, const VekUnicodeString&,
                                 const VekUnicodeString& catalog)
    : type_(type), catalog_(catalog) {
  // "Plate#1@Parts" gives the type "Plate" and the catalog "Parts"; what stands between the two
  // signs is dropped. Without a "@" after the "#" the catalog argument stays, and without a "#"
  // the name is taken whole.
  int mark = type.SearchSubString("#");
  if (mark < 0) return;
  type_ = type.SubString(0, mark);
  int at = type.SearchSubString("@", mark);
  if (at >= 0) catalog_ = type.SubString(at + 1, type.GetLength());
}

// An empty catalog matches a type of any catalog.
static FeatureType* FindIn(const VekUnicodeString& catalog, const VekUnicodeString& name) {
  FeatureType* type = FeatureType::Find(name.ToStdString());
  return type && (catalog.IsEmpty() || catalog == type->catalog.c_str()) ? type : nullptr;
}

HRESULT VekOsmSUHandler::RetrieveSU(VekISpecObject_var& startUp) const {
  FeatureType* type = FindIn(catalog_, type_);
  startUp = type ? type->StartUp()->As<VekISpecObject>() : nullptr;
  return type ? S_OK : E_FAIL;
}

HRESULT VekOsmSUHandler::Instanciate(VekISpecObject_var& feature, const VekIContainer_var& container,
                                     const VekUnicodeString& name) const {
  feature = nullptr;
  FeatureType* type = FindIn(catalog_, type_);
  VekFeatureStorage* storage = VekFeatureStorage::Of(container);
  if (!type || !storage) return E_FAIL;
  feature = storage->Instantiate(type, name.ToStdString())->As<VekISpecObject>();
  return S_OK;
}
