// Early types, and the fields of early objects.
#include <cstring>

#include "platform/features/feature_object.h"
#include "platform/features/links.h"
#include "platform/features/storage.h"
#include "platform/features/undo.h"

using vek::Box;
using vek::EarlyBlock;
using vek::FeatureType;
using vek::UndoLog;
using vek::Value;

VEK_EXTENSION(VekEarlyFeature, VekStandalone, VekNull)
VEK_ANSWERS(VekEarlyFeature, VekIEarlySpec)

// ---- Types ----

static constexpr const char* kBlockNames[] = {
    "VekEarlyGenDataEvol",       "VekEarlyGenPointData2",     "VekEarlyShapeData", "VekEarlyHRVData",
    "VekEarlyBoxData",           "VekEarlyBox2DData",         "VekMathPlaneData",  "VekTransfoData",
    "VekEarlyTransfoStableData", "VekEarlyExternalDataEvol2", "VekGenDimEarlyData"};

// Fields that some early types also show as attributes.
VEK_FEATURE_TYPES(early,
                  {.name = "VekEarlyHRVStabilizer",
                   .attributes = {{.name = "ProductPtr", .kind = VekFeatureAttribute, .field = 3},
                                  {.name = "Product", .kind = VekExternalAttribute, .field = 1}}},
                  {.name = "VekEarlyTransfoStable",
                   .attributes = {{.name = "TransfoFeature", .kind = VekExternalAttribute, .field = 2}}},
                  {.name = "VekDrwExternalLink",
                   .attributes = {
                       {.name = "Product", .kind = VekExternalAttribute, .field = 1},
                       {.name = "SpecFeature", .kind = VekExternalAttribute, .field = 2},
                       {.name = "SecondSpecFeat", .kind = VekExternalAttribute, .list = true, .field = 3}}})

VekEarlyData* VekOsmCreateEarlateBlockByName(const char* blockName) {
  // All these names lead to the same kind of block, so the name decides only whether there is a
  // block at all. An unknown or null name ends in nullptr. The caller owns the result until
  // AttachBlock takes it over.
  for (const char* known : kBlockNames)
    if (blockName && std::strcmp(known, blockName) == 0) return new EarlyBlock;
  return nullptr;
}

// Allocated once and never deleted: an emulator may be a global that is destroyed at the end of
// the program, and its destructor still walks this list.
static std::vector<FeatureType*>& TypesWithEmulator() {
  static auto& types = *new std::vector<FeatureType*>;
  return types;
}

// The first emulator of a type wins; a second one gets false and changes nothing. Once the first
// is destroyed the type is free again. A new registration then lists the type a second time, which
// does not disturb the loop in the destructor.
bool VekOsmEarlyEmulator::Register(const char* lateType) {
  FeatureType* type = FeatureType::Get(lateType);
  if (type->emulator) return false;
  type->emulator = this;
  type->isRegistered = true;
  TypesWithEmulator().push_back(type);
  return true;
}

// Without this, types would keep a pointer to a dead emulator. Types that belong to another
// emulator by now are left alone.
VekOsmEarlyEmulator::~VekOsmEarlyEmulator() {
  for (FeatureType* type : TypesWithEmulator())
    if (type->emulator == this) type->emulator = nullptr;
}

// Null unless the container has a storage and the type is known and has an emulator. OnInit runs
// before the caller sees the object, so whatever the emulator sets up is there from the start.
VekISpecObject_var VekCreateEarlySpec(const char* type, const char*, const VekIContainer_var& container) {
  VekFeatureStorage* storage = VekFeatureStorage::Of(container);
  FeatureType* known = FeatureType::Find(type);
  if (!storage || !known || !known->Emulator()) return nullptr;
  VekHandle<VekFeature> object = storage->Create(known, "", true);
  known->Emulator()->OnInit(object);
  return object->As<VekISpecObject>();
}

// ---- Geometry ----

static bool AddGeometryOf(VekFeatureStorage& storage, std::unordered_set<int>& tags) {
  // A member with a block but without an emulator may hold geometry that nobody can point out.
  // That makes the answer false, but the walk goes on, and tags still receives what the other
  // members name.
  bool areKnown = true;
  storage.members.ForEach([&](const VekHandle<VekFeature>& member) {
    if (!member->block) return;
    VekOsmEarlyEmulator* emulator = member->GetEmulator();
    areKnown = areKnown && emulator;
    // Field 0 stands for no geometry: such a member adds nothing.
    const int field = emulator ? emulator->GetGeometryField() : 0;
    if (const auto* tag = field ? member->block->integers.Find(field) : nullptr) tags.insert(tag->value);
  });
  return areKnown;
}

// An empty optional means that the geometry cannot be told, which is not the same as an empty set.
// With tags 12 and 40 in the container and 12 in a copy on the clipboard, the answer is {12, 40}.
std::optional<std::unordered_set<int>> VekListGeometryOfFeatures(VekBaseUnknown* container) {
  VekFeatureStorage* features = VekFeatureStorage::Of(container);
  std::unordered_set<int> tags;
  if (!features || !AddGeometryOf(*features, tags)) return {};
  VekFeatureStorage* copies = VekFeatureStorage::OfClipboard(features->container->GetDocument());
  if (copies && !AddGeometryOf(*copies, tags)) return {};
  return tags;
}

// Treats the feature itself, then everything below it. The function is called once for each
// feature with a tag, so twice when two features share one. A tag of 0 means no geometry and is
// left as it is.
void VekReplaceGeometryOfFeatures(VekBaseUnknown* object, const std::function<int(int)>& replace) {
  VekFeature* feature = VekFeature::Of(object);
  if (!feature) return;
  VekOsmEarlyEmulator* emulator = feature->GetEmulator();
  const int field = emulator ? emulator->GetGeometryField() : 0;
  if (const int tag = field ? feature->As<VekIEarlySpec>()->GetInteger(field) : 0)
    feature->As<VekIEarlySpec>()->SetInteger(replace(tag), field);
  for (const VekHandle<VekFeature>& child : feature->Components())
    VekReplaceGeometryOfFeatures(child, replace);
}

// ---- Fields ----

void VekEarlyFeature::AttachBlock(VekEarlyData* data, const char*, int, int, int) {
  // Owns the block from the first line on, so that a refused one is deleted on return. Only the
  // release at the end hands it to the feature.
  std::unique_ptr<VekEarlyData> given(data);
  if (!MayChange() || block || !dynamic_cast<EarlyBlock*>(data)) return;  // it keeps the one that it has
  UndoLog::KeepFields(*this);
  Stamp();
  block.reset(static_cast<EarlyBlock*>(given.release()));
}

// The gate before writes of integers and reals. When it answers true, undo has already kept the
// fields and the stamp is given, so call it right before the write and not as a mere question.
bool VekEarlyFeature::MayChangeField(int number) {
  if (!MayChange() || !block || !EarlyBlock::IsNumber(number)) return false;
  UndoLog::KeepFields(*this);
  Stamp();
  return true;
}

// The member pointer selects the integers or the reals. Null covers a missing block, a number out
// of range and a field that was not written; the getters turn all three into their default.
template <class T>
static auto FindIn(EarlyBlock* block, vek::NumberedFields<T> EarlyBlock::* fields, int number) {
  return block && EarlyBlock::IsNumber(number) ? (block->*fields).Find(number) : nullptr;
}

int VekEarlyFeature::GetInteger(int number) {
  auto field = FindIn(block.get(), &EarlyBlock::integers, number);
  return field ? field->value : 0;
}
void VekEarlyFeature::SetInteger(int value, int number) {
  if (MayChangeField(number)) block->integers.Make(number).value = value;
}
double VekEarlyFeature::GetDouble(int number) {
  auto field = FindIn(block.get(), &EarlyBlock::reals, number);
  return field ? field->value : 0.0;
}
void VekEarlyFeature::SetDouble(double value, int number) {
  if (MayChangeField(number)) block->reals.Make(number).value = value;
}
void VekEarlyFeature::SetDoubleList(const VekRawColldouble& values) {
  // Number 1 only takes the call through the gate: the whole store of reals is replaced, and an
  // empty list passes too.
  if (!MayChangeField(1)) return;
  block->reals.Assign(values);
}

void VekEarlyFeature::MarkUndefined(int number) {
  // Make also creates a field that was not written yet, so HasField then answers true for a real
  // that has nothing but the mark.
  if (MayChangeField(number)) block->reals.Make(number).isUndefined = true;
}
void VekEarlyFeature::UnmarkUndefined(int number) {
  // Asks for the mark first: without one, undo keeps nothing, no stamp is given and no field is
  // created.
  if (IsMarkedUndefined(number) && MayChangeField(number)) block->reals.Make(number).isUndefined = false;
}
bool VekEarlyFeature::IsMarkedUndefined(int number) {
  auto field = FindIn(block.get(), &EarlyBlock::reals, number);
  return field && field->isUndefined;
}

VekUnicodeString VekEarlyFeature::GetString(int number) {
  auto text = std::get_if<Box<std::string>>(&ReadField(VekStringAttribute, number));
  return text ? VekUnicodeString(**text) : VekUnicodeString();
}
void VekEarlyFeature::SetString(const VekUnicodeString& value, int number) {
  WriteField(VekStringAttribute, number, Box(value.ToStdString()));
}
VekOctets VekEarlyFeature::GetOctets(int number) {
  // Octets and external links share the numbers of one kind. A field that holds a link reads as no
  // octets.
  auto octets = std::get_if<Box<VekOctets>>(&ReadField(VekExternalAttribute, number));
  return octets ? **octets : VekOctets();
}

static VekISpecObject_var Face(VekFeature* feature) {
  return feature ? feature->As<VekISpecObject>() : nullptr;
}

VekISpecObject_var VekEarlyFeature::GetObject(int number) {
  return Face(vek::FeatureIn(ReadField(VekFeatureAttribute, number)));
}
void VekEarlyFeature::SetObject(VekBaseUnknown* object, int number, int, int) {
  VekFeature* feature = Of(object);
  // Null empties the field. An object that is no feature, or that may not be linked to, changes
  // nothing; testing the feature alone could not tell the first of these from null.
  if (!object || (feature && MayLinkTo(feature)))
    WriteField(VekFeatureAttribute, number, feature ? vek::LinkTo(feature) : Value());
}
VekISpecObject_var VekEarlyFeature::GetOwnedObject(int number) {
  return Face(vek::FeatureIn(ReadField(VekComponentAttribute, number)));
}
void VekEarlyFeature::SetOwnedObject(VekBaseUnknown* object, int number, int, int) {
  VekFeature* feature = Of(object);
  // WriteField deletes the feature held so far and takes the new one away from its former father.
  if (!object || (feature && MayLinkTo(feature)))
    WriteField(VekComponentAttribute, number, feature ? Value(vek::Component{feature}) : Value());
}

VekBaseUnknown_var VekEarlyFeature::GetExternalLink(int number) {
  return vek::FindTarget(*this, ReadField(VekExternalAttribute, number), true);
}
void VekEarlyFeature::SetExternalLink(VekBaseUnknown* object, int number) {
  Value link = vek::LinkToObject(object);
  // An object that yields no link leaves the field as it was; an unset link is written only for
  // null.
  if (!object || IsSet(link)) WriteField(VekExternalAttribute, number, std::move(link));
}

bool VekEarlyFeature::HasField(int kind, int number) {
  if (kind == VekIntegerAttribute) return FindIn(block.get(), &EarlyBlock::integers, number);
  if (kind == VekRealAttribute) return FindIn(block.get(), &EarlyBlock::reals, number);
  return IsSet(ReadField(kind, number));
}
void VekEarlyFeature::RemoveField(int kind, int number) {
  if (!HasField(kind, number)) return;
  // Integers lie in a store of their own and are taken out there. Texts, links and components go
  // through WriteField with an empty value, which also disconnects the link or deletes the
  // component.
  if (kind != VekIntegerAttribute)
    WriteField(kind, number, Value());
  else if (MayChangeField(number))
    block->integers.Remove(number);
}
