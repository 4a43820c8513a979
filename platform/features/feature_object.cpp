/*
 * Reads, writes, links and deletes the values of features. A read looks at the written attributes
 * first, then at the early field or the default that the type declares. A write checks its input,
 * releases a component that it replaces, lets UndoLog keep the old state, stamps the feature and
 * then stores and connects the value. A link is known at both ends: the source holds the value and
 * the target's links vector points at it, just as a component's father points back at its holder.
 * Values that move or vanish therefore need Connect and Disconnect, and undo has to be told before
 * the change.
 */
#include "platform/features/feature_object.h"

#include <ctime>

#include "platform/features/storage.h"
#include "platform/features/undo.h"
#include "platform/runtime/object_set.h"

using vek::Attribute;
using vek::AttributeKey;
using vek::Box;
using vek::Component;
using vek::EarlyBlock;
using vek::ExternalLink;
using vek::FeatureLink;
using vek::IsSet;
using vek::Shared;
using vek::TypeAttribute;
using vek::UndoLog;
using vek::Value;
using vek::ValueList;

static_assert(sizeof(VekEarlyFeature) <= 256);  // the way to its object is kept in one byte

VEK_EXTENSION(VekFeature, VekStandalone, VekNull)
VEK_ANSWERS(VekFeature, VekISpecObject)
VEK_ANSWERS(VekFeature, VekISpecAttrAccess)
VEK_ANSWERS(VekFeature, VekINavigateObject)
VEK_ANSWERS(VekFeature, LifeCycleObject)
VEK_ANSWERS(VekFeature, VekISpecEvents)
VEK_ANSWERS(VekFeature, VekInterfaceEvents)
VEK_ANSWERS(VekFeature, VekIDescendants)
VEK_ANSWERS(VekFeature, VekIAlias)
VEK_ANSWERS(VekFeature, VekILinkableObject)
VEK_ANSWERS(VekFeature, VekIProperty)
VEK_ANSWERS(VekFeature, VekIOwner)

// It starts from the clock, in seconds: a part that is changed while a drawing of it is closed then counts as
// changed later than the stamps saved in that drawing.
int vek::Stamps::last_ = static_cast<int>(std::time(nullptr) - 1735689600);

VekBaseUnknown_var vek::Ask(VekBaseUnknown* object, const char* interfaceName) {
  // Without an interface name there is nothing to ask, and the object itself is the answer.
  // Callers that filter thus let everything through.
  if (!interfaceName || !*interfaceName) return object;
  VekBaseUnknown_var answer;
  *answer.Receive() = object->QueryInterface(interfaceName);
  return answer;
}

// The pointer is borrowed from the value. Whoever changes that value afterwards needs a handle of
// their own, as Write and WriteField have.
static VekFeature* ChildIn(const Value& value) {
  auto component = std::get_if<Component>(&value);
  return component ? component->child.Get() : nullptr;
}

VekFeature* vek::FeatureIn(const Value& value) {
  auto link = std::get_if<Box<FeatureLink>>(&value);
  return link ? (*link)->target.Get() : ChildIn(value);
}

static unsigned theLastOrder = 0;
// Each new link gets a greater number than those before. PointingFeatures sorts by it, and
// FindInList uses it to guess a link's place.
Value vek::LinkTo(VekFeature* feature) {
  return Box(FeatureLink{feature, ++theLastOrder});
}
void vek::SawLinkOrder(unsigned order) {
  // Keeps new links behind those that were seen: with 20 given out so far and 500 seen, the next
  // link gets 501.
  theLastOrder = std::max(theLastOrder, order);
}

VekUnicodeString VekFeature::InternalName() const {
  if (names && !names->first.IsEmpty()) return names->first;
  return type->name + "." + std::to_string(tag);
}

VekUnicodeString VekFeature::DisplayName() const {
  // An empty name counts as none, so renaming to "" brings back the label with its number.
  if (names && !names->second.IsEmpty()) return names->second;
  return type->label + "." + std::to_string(number);
}

void VekFeature::Rename(const VekUnicodeString& name) {
  if (!MayChange()) return;
  UndoLog::KeepState(*this);
  Stamp();
  if (!names) names = std::make_unique<Names>();
  names->second = name;
  VekSpecNotification renamed;
  // Sent once the new name is in place, so that receivers read it and not the old one.
  VekSendEvent(this, VekSpecNotification::ClassName(), &renamed);
}

// ---- Reading ----

AttributeKey* VekFeature::FindKey(std::string_view name) {
  if (!isPresent) return nullptr;
  // Attributes added to this one feature are found only among the written ones; the type knows
  // nothing of them.
  if (const Attribute* written = attributes.FindByName(name)) return written->key;
  const TypeAttribute* declared = type->FindByName(name);
  return declared ? declared->key : nullptr;
}
AttributeKey* VekFeature::FindKey(const VekISpecAttrKey* key) {
  if (!isPresent) return nullptr;
  if (const Attribute* written = attributes.Find(key)) return written->key;
  const TypeAttribute* declared = type->Find(key);
  return declared ? declared->key : nullptr;
}

static ValueList* ListIn(Value& value) {
  auto list = std::get_if<Box<ValueList>>(&value);
  return list ? &**list : nullptr;
}
static const ValueList* ListIn(const Value& value) {
  // The cast only lets both forms share one body; the result is const again.
  return ListIn(const_cast<Value&>(value));
}

// How many early fields an attribute names that stands for some.
static int CountFields(EarlyBlock* block, const TypeAttribute& declared) {
  if (!block) return 0;
  const int kind = declared.key->kind;
  // NumberOf places the fields of one kind together and the kinds in rising order, so the last
  // field before the start of the next kind ends this list. With a list from field 3 on, and
  // fields 3 and 6 filled, the count is 6 - 3 + 1 = 4; positions 2 and 3 read as unset.
  const unsigned first = EarlyBlock::NumberOf(kind, declared.field);
  if (!declared.key->isList) return block->others.Find(first) != nullptr;
  // Some in between may be empty.
  const auto* last = block->others.FindBefore(EarlyBlock::NumberOf(kind + 1, 0));
  // The field found may belong to a lower kind or lie before the list, which then is empty.
  return last && last->number >= first ? static_cast<int>(last->number - first) + 1 : 0;
}

int VekFeature::Count(const VekISpecAttrKey* key) {
  if (!isPresent) return 0;
  if (const Attribute* written = attributes.Find(key)) {
    const ValueList* list = ListIn(written->value);
    return list ? list->Size() : IsSet(written->value);
  }
  const TypeAttribute* declared = type->Find(key);
  if (!declared) return 0;
  if (declared->field) return CountFields(block.get(), *declared);
  // The type stores one value and how many times it stands in the list.
  return declared->isUnset || !IsSet(declared->value) ? 0 : declared->count;
}

// Whoever asks for one of thousands of components soon asks for the next one, or for the one before. These
// come from memory while the caller is busy with the first.
static void FetchNeighbours(const ValueList& list, int index) {
  constexpr int kLine = 64;
  for (const int other : {index - 1, index + 1}) {
    if (other < 0 || other >= list.Size()) continue;
    const auto* child = reinterpret_cast<const char*>(ChildIn(list[other]));
    // Lists of plain values, whose elements have no child, end here.
    if (!child) return;
    for (std::size_t i = 0; i < sizeof(VekFeature); i += kLine) __builtin_prefetch(child + i);
  }
}

// Lets the readers return a reference even when there is no value.
static const Value kNothing;

const Value& VekFeature::Read(const VekISpecAttrKey* key, int position) {
  // Positions 0 and 1 both mean the first element.
  int index = std::max(position, 1) - 1;
  if (!isPresent) return kNothing;
  if (const Attribute* written = attributes.Find(key)) {
    const ValueList* list = ListIn(written->value);
    // An element that is unset, or past the end of the written list, falls through to what the
    // type declares.
    if (list && index < list->Size() && IsSet((*list)[index])) {
      FetchNeighbours(*list, index);
      return (*list)[index];
    }
    if (!list && index == 0 && IsSet(written->value)) return written->value;
  }
  const TypeAttribute* declared = type->Find(key);
  if (!declared) return kNothing;
  // A list over early fields takes one field for each position: if it starts at field 3, position
  // 2 reads field 4.
  if (declared->field) return ReadField(declared->key->kind, declared->field + index);
  return declared->value;
}

const Value& VekFeature::ReadField(int kind, int number) {
  auto field = isPresent && block && EarlyBlock::IsNumber(number)
                   ? block->others.Find(EarlyBlock::NumberOf(kind, number))
                   : nullptr;
  return field ? field->value : kNothing;
}

int VekFeature::StampOf(const VekISpecAttrKey* key) {
  if (const Attribute* written = attributes.Find(key)) return written->stamp;
  const TypeAttribute* declared = type->Find(key);
  // Early fields have no stamps of their own, so the stamp of the whole feature stands for them.
  // An attribute that was not written has not changed since the creation.
  return declared && declared->field ? stamp : created;
}

// Answers handles in a list of its own, so that the caller may delete or move the children while
// going through it.
std::vector<VekHandle<VekFeature>> VekFeature::Components() {
  std::vector<VekHandle<VekFeature>> components;
  ForEachLead([&](Value& value) {
    if (auto component = std::get_if<Component>(&value)) components.push_back(component->child);
  });
  return components;
}

std::vector<VekHandle<VekFeature>> VekFeature::FeaturesIn(const VekISpecAttrKey* key) {
  std::vector<VekHandle<VekFeature>> features;
  ForEachValue(key, [&](const Value& value) {
    // Empty elements are skipped, so places in the result need not match positions in the list.
    if (VekFeature* feature = vek::FeatureIn(value)) features.push_back(feature);
  });
  return features;
}

std::vector<VekHandle<VekFeature>> VekFeature::Inputs() {
  std::vector<VekHandle<VekFeature>> inputs;
  for (const Attribute& attribute : attributes) {
    // A feature that stands in two inputs is listed twice.
    if (!attribute.isInput) continue;
    std::vector<VekHandle<VekFeature>> more = FeaturesIn(attribute.key);
    inputs.insert(inputs.end(), more.begin(), more.end());
  }
  return inputs;
}

std::vector<VekFeature*> VekFeature::PointingFeatures() {
  // Sorted as a copy, because Disconnect fills gaps with the last link and so loses the order in
  // which links were made.
  std::vector<FeatureLink*> inOrder = links;
  std::sort(inOrder.begin(), inOrder.end(),
            [](const FeatureLink* a, const FeatureLink* b) { return a->order < b->order; });
  std::vector<VekFeature*> sources;
  for (const FeatureLink* link : inOrder)
    if (link->source != father) sources.push_back(link->source);
  if (father && father->IsEarly()) sources.push_back(father);
  if (IsEarly() && !Components().empty()) sources.push_back(this);

  std::vector<VekFeature*> features;
  VekObjectSet known;
  features.reserve(sources.size());
  for (VekFeature* source : sources)
    if (known.Insert(source)) features.push_back(source);
  return features;
}

// ---- Writing ----

bool vek::Fits(const Value& value, int kind) {
  // An unset value fits every kind, which is how values are emptied. A whole list fits none, since
  // Write takes one element at a time. Octets in lists are stored as integers.
  return std::visit(Cases{[](std::monostate) { return true; },
                          [&](int) { return kind == VekIntegerAttribute || kind == VekOctetAttribute; },
                          [&](double) { return kind == VekRealAttribute; },
                          [&](bool) { return kind == VekBooleanAttribute; },
                          [&](const Box<std::string>&) { return kind == VekStringAttribute; },
                          [&](const Box<VekOctets>&) { return kind == VekExternalAttribute; },
                          [&](const Shared<ExternalLink>&) { return kind == VekExternalAttribute; },
                          [&](const Box<FeatureLink>&) { return kind == VekFeatureAttribute; },
                          [&](const Component&) { return kind == VekComponentAttribute; },
                          [](const Box<ValueList>&) { return false; }},
                    value);
}

// Through its own operation: types clean up there.
static void DeleteComponent(const VekHandle<VekFeature>& child) {
  if (child) child->As<LifeCycleObject>()->remove(0);
}
// The last one first: lists lose their ends at no cost, and a view holds a hundred thousand items.
static void DeleteComponents(const std::vector<VekHandle<VekFeature>>& children) {
  std::for_each(children.rbegin(), children.rend(), DeleteComponent);
}

void VekFeature::Stamp() {
  if (isModifying && isModified) return;  // a bracket of changes gets one stamp
  // Outside a bracket this clears the flag, so that the next bracket gets a stamp of its own.
  isModified = isModifying;
  stamp = vek::Stamps::Next();
  // The change of an early feature stops here and does not reach its fathers. For others, each
  // father up to the topmost gets the same stamp, after undo has kept its state.
  if (IsEarly()) return;
  for (VekFeature* above = father; above; above = above->father) {
    UndoLog::KeepState(*above);
    above->stamp = stamp;
  }
}

// A type's attribute as it is before the first change: it has the value that the type gives it.
static Attribute FromType(vek::FeatureType& type, AttributeKey* key) {
  // The search has no end test: the key must be one of the type's. Changing sees to that, as it
  // comes here only for a key that FindKey knows but that was not written yet.
  int order = 0;
  while (type.Attributes()[order].key != key) ++order;
  const TypeAttribute& declared = type.Attributes()[order];
  Attribute attribute{key, order, 0, false, declared.isInput, {}};
  if (declared.isUnset || !IsSet(declared.value)) return attribute;
  if (!key->isList) {
    attribute.value = declared.value;
    return attribute;
  }
  // A default of three zeros becomes a real list of three, so that writing position 2 leaves the
  // others as they were.
  ValueList list;
  for (int i = 0; i < declared.count; ++i) list.Append(declared.value);
  attribute.value = Box(std::move(list));
  return attribute;
}

// The attribute, ready to be changed once undo has kept what it was.
Attribute& VekFeature::Changing(AttributeKey* key) {
  Stamp();
  const Attribute* written = attributes.Find(key);
  const auto place = written ? written - attributes.begin() : 0;
  Attribute& changing = written ? attributes.Change()[place] : attributes.Insert(FromType(*type, key));
  changing.stamp = stamp;
  // Marks the feature for the next update.
  if (changing.isInput) isUpToDate = false;
  return changing;
}

HRESULT VekFeature::Write(const VekISpecAttrKey* given, Value value, int position) {
  // From here on the feature's own key is used; a key that it does not have gives null.
  AttributeKey* key = MayChange() ? FindKey(given) : nullptr;
  if (!key || !vek::Fits(value, key->kind)) return E_FAIL;
  int index = 0;
  if (position > 0)
    index = position - 1;
  else if (key->isList)
    index = Count(key);
  // A single value takes positions 0 and 1 only. A list is limited too, so that a wild position
  // cannot fill memory with unset elements.
  if (index >= (key->isList ? EarlyBlock::kMostFields : 1)) return E_INVALIDARG;
  const TypeAttribute* declared = type->Find(key);
  if (declared && declared->field) return WriteField(key->kind, declared->field + index, std::move(value));

  VekHandle<VekFeature> child = ChildIn(value);
  VekHandle<VekFeature> old = index < Count(key) ? ChildIn(Read(key, index + 1)) : nullptr;
  // Writing the same component again must stop here, or the next steps would delete it.
  if (child && child.Get() == old.Get()) return S_OK;
  // A feature cannot hold itself or one of its fathers. This is tested before the old component is
  // deleted, so a refused write changes nothing.
  if (child && IsInside(child)) return E_INVALIDARG;
  DeleteComponent(old);  // which also takes it out of a list
  if (child) child->LeaveFather();

  // Counted again, since both steps above may have shortened this very list. Writing C to position
  // 1 of A, B, C deletes A, takes C out and leaves B; C is then inserted before it, giving C, B.
  const int count = Count(key);
  const bool replaces = !old && index < count;
  // One element is enough for undo while the list has no gap to fill. Past the end several
  // elements are added, so the whole attribute is kept.
  if (key->isList && index <= count)
    UndoLog::KeepElement(*this, key, index, replaces, true);
  else
    UndoLog::KeepAttribute(*this, key);
  Attribute& attribute = Changing(key);
  if (!key->isList) {
    Disconnect(attribute.value);
    attribute.value = std::move(value);
    Connect(attribute.value);
    return S_OK;
  }
  if (!ListIn(attribute.value)) attribute.value = Box(ValueList());
  // Gaps are filled with unset elements: writing position 5 of a list of two adds 3 and 4 empty.
  ValueList& list = *ListIn(attribute.value);
  while (list.Size() < index) list.Append(Value());
  if (replaces) {
    Disconnect(list[index]);
    list[index] = std::move(value);
  } else {
    list.Insert(index, std::move(value));
  }
  // Comes last because Connect works on the value in its final place, and empties it when its
  // target is gone.
  Connect(list[index]);
  return S_OK;
}

HRESULT VekFeature::WriteDoubles(const VekISpecAttrKey* given, const VekRawColldouble& values) {
  AttributeKey* key = MayChange() ? FindKey(given) : nullptr;
  if (!key || !key->isList || key->kind != VekRealAttribute) return E_FAIL;
  // Nothing replaced by nothing is no change: no stamp and no undo.
  if (!values.Size() && !Count(key)) return S_OK;
  UndoLog::KeepAttribute(*this, key);
  Value& all = Changing(key).value;
  if (!values.Size()) {
    all = Value();
    return S_OK;
  }
  if (!ListIn(all)) all = Box(ValueList());
  ValueList& list = *ListIn(all);  // it keeps its memory
  while (list.Size() > values.Size()) list.Erase(list.Size() - 1);
  // Given values count from 1, the list from 0. From five values to three, two are erased and
  // three overwritten; from three to five, three are overwritten and two appended.
  for (int i = 0; i < list.Size(); ++i) list[i] = values[i + 1];
  while (list.Size() < values.Size()) list.Append(values[list.Size() + 1]);
  return S_OK;
}

HRESULT VekFeature::WriteField(int kind, int number, Value value) {
  if (!MayChange() || !block || !EarlyBlock::IsNumber(number) || !vek::Fits(value, kind)) return E_FAIL;
  VekHandle<VekFeature> child = ChildIn(value);
  VekHandle<VekFeature> old = ChildIn(ReadField(kind, number));
  if (child && child.Get() == old.Get()) return S_OK;
  if (child && IsInside(child)) return E_INVALIDARG;
  DeleteComponent(old);
  if (child) child->LeaveFather();

  // Kept only now, because the child may have left another field of this same block just before.
  UndoLog::KeepFields(*this);
  Stamp();
  unsigned place = EarlyBlock::NumberOf(kind, number);
  if (auto field = block->others.Find(place)) Disconnect(field->value);
  if (!IsSet(value)) {
    // An emptied field is removed rather than left unset, since CountFields goes by the fields
    // that exist.
    block->others.Remove(place);
    return S_OK;
  }
  auto& field = block->others.Make(place);
  field.value = std::move(value);
  Connect(field.value);
  return S_OK;
}

HRESULT VekFeature::RemoveElement(const VekISpecAttrKey* given, int position) {
  AttributeKey* key = MayChange() ? FindKey(given) : nullptr;
  int count = key ? Count(key) : 0;
  position = std::max(position, 1);
  // Past the end is a wrong argument, a missing attribute a failure.
  if (position > count) return key ? E_INVALIDARG : E_FAIL;
  const TypeAttribute* declared = type->Find(key);
  if (declared && declared->field) {
    // Moves each later value down by one field and empties the last: with fields 3 to 5 and
    // position 1, 4 goes to 3, 5 goes to 4, and 5 is emptied.
    for (int i = position; i < count; ++i) WriteField(key->kind, declared->field + i - 1, Read(key, i + 1));
    return WriteField(key->kind, declared->field + count - 1, Value());
  }
  if (VekFeature* child = ChildIn(Read(key, position))) {
    // Deleting the child also takes it out of the list, so nothing is left to erase.
    DeleteComponent(child);
    return S_OK;
  }
  EraseValue(key, position - 1);
  return S_OK;
}

HRESULT VekFeature::Unset(const VekISpecAttrKey* given) {
  AttributeKey* key = MayChange() ? FindKey(given) : nullptr;
  if (!key) return E_FAIL;
  const TypeAttribute* declared = type->Find(key);
  if (declared && declared->field) {
    for (int i = Count(key); i > 0; --i) WriteField(key->kind, declared->field + i - 1, Value());
    return S_OK;
  }
  // Children are deleted first; each takes itself out of the attribute, and what remains for the
  // steps below are links and plain values.
  if (key->kind == VekComponentAttribute) DeleteComponents(FeaturesIn(key));
  UndoLog::KeepAttribute(*this, key);
  Attribute& attribute = Changing(key);
  vek::ForEachIn(attribute.value, [&](Value& value) { Disconnect(value); });
  attribute.value = Value();
  return S_OK;
}

AttributeKey* VekFeature::AddAttribute(AttributeKey* key, bool isInput) {
  if (!MayChange()) return nullptr;
  // Looks by name alone, so the answer may be a key of another kind than the one asked for.
  if (AttributeKey* known = FindKey(key->name)) return known;
  UndoLog::KeepAttribute(*this, key);
  Stamp();
  // Added attributes stand behind those of the type: with six declared, numbered 0 to 5, the first
  // one added gets 6 and the next 7.
  int order = static_cast<int>(type->Attributes().size());
  if (attributes.Size()) order = std::max(order, std::prev(attributes.end())->order + 1);
  attributes.Insert({key, order, stamp, true, isInput, {}});
  return key;
}

HRESULT VekFeature::RemoveAttribute(const AttributeKey* key) {
  const Attribute* written = MayChange() ? attributes.Find(key) : nullptr;
  if (!written || !written->isAdded) return E_FAIL;
  // Copied out before Unset changes the attributes, so that nothing is read through the old
  // pointer afterwards.
  AttributeKey* known = written->key;
  // Deletes components and disconnects links while they can still be reached; otherwise their
  // targets would point at values that are gone.
  Unset(key);
  UndoLog::KeepAttribute(*this, known);
  attributes.Take(key);
  return S_OK;
}

// ---- Links and fathers ----

void VekFeature::Connect(Value& value) {
  if (auto component = std::get_if<Component>(&value)) {
    if (component->child->isPresent)
      component->child->father = this;
    else
      value = Value();
  } else if (auto box = std::get_if<Box<FeatureLink>>(&value)) {
    FeatureLink& link = **box;
    if (!link.target->isPresent) {
      value = Value();
      return;
    }
    link.source = this;
    // Its index in the target's list, so that Disconnect finds it without a search.
    link.place = static_cast<unsigned>(link.target->links.size());
    link.target->links.push_back(&link);
  }
}

void VekFeature::Disconnect(Value& value) {
  if (auto component = std::get_if<Component>(&value)) {
    // The child may have another father by now, whom this must not clear.
    if (component->child->father == this) component->child->father = nullptr;
  } else if (auto box = std::get_if<Box<FeatureLink>>(&value)) {
    std::vector<FeatureLink*>& links = (*box)->target->links;
    unsigned place = (*box)->place;
    if (place >= links.size() || links[place] != &**box) return;  // a copy, of which the target never knew
    // The last link fills the gap and learns its new place: of four links, removing place 1 moves
    // the one from 3 to 1.
    links[place] = links.back();
    links[place]->place = place;
    links.pop_back();
  }
}

void VekFeature::ConnectAll() {
  ForEachLead([&](Value& value) { Connect(value); });
}
void VekFeature::DisconnectAll() {
  ForEachLead([&](Value& value) { Disconnect(value); });
}

bool VekFeature::MayLinkTo(const VekFeature* other) const {
  if (!other->MayChange() || !MayChange()) return false;
  // Features of two containers may be linked only while at least one of these has no document.
  return container == other->container || !container->GetDocument() || !other->container->GetDocument();
}

void VekFeature::InsertComponent(AttributeKey* key, int position, const VekHandle<VekFeature>& child) {
  if (!MayChange() || IsInside(child)) return;
  child->LeaveFather();
  // Counted after the child has left its father, which may be this same list.
  const int index = std::clamp(position - 1, 0, Count(key));
  UndoLog::KeepElement(*this, key, index, false, true);
  Attribute& attribute = Changing(key);
  if (!ListIn(attribute.value)) attribute.value = Box(ValueList());
  ValueList& list = *ListIn(attribute.value);
  list.Insert(index, Component{child});
  Connect(list[index]);
}

// The feature itself counts as well, so one test prevents both a feature that holds itself and a
// longer circle.
bool VekFeature::IsInside(const VekFeature* other) const {
  for (const VekFeature* level = this; level; level = level->father)
    if (level == other) return true;
  return false;
}

void VekFeature::EraseValue(AttributeKey* key, int index) {
  UndoLog::KeepElement(*this, key, index, true, false);
  Attribute& attribute = Changing(key);
  ValueList* list = ListIn(attribute.value);
  // While the value still exists: afterwards the target would keep a pointer to a dead link.
  Disconnect(list ? (*list)[index] : attribute.value);
  if (list) list->Erase(index);
  if (!list || list->Size() == 0) attribute.value = Value();
}

// The component, or the link.
static bool IsIt(const Value& value, const VekFeature* child, const FeatureLink* link) {
  auto box = std::get_if<Box<FeatureLink>>(&value);
  // Links are compared by address and not by target, because one feature may link to the same
  // target several times.
  return child ? ChildIn(value) == child : box && &**box == link;
}

static int FindInList(const ValueList& list, const VekFeature* child, const FeatureLink* link) {
  const int last = list.Size() - 1;
  // Hits at once when children are deleted from the end, as DeleteComponents does.
  if (last >= 0 && IsIt(list[last], child, link)) return last;
  // Both mostly stand in the order of their creation.
  int place = list.FindBoundary([&](const Value& value) {
    const VekFeature* other = ChildIn(value);
    auto box = std::get_if<Box<FeatureLink>>(&value);
    return child ? other && other->tag < child->tag : box && (*box)->order < link->order;
  });
  // The boundary is a guess that holds for a sorted list. With tags 3, 7, 9 it finds 7 at index 1;
  // a list that was rearranged may miss, and is then walked in full.
  if (place < list.Size() && IsIt(list[place], child, link)) return place;
  int found = -1;
  place = 0;
  list.ForEach([&](const Value& value) {
    if (IsIt(value, child, link)) found = place;
    ++place;
  });
  return found;
}

void VekFeature::TakeOut(const VekFeature* child, const FeatureLink* link) {
  int kind = child ? VekComponentAttribute : VekFeatureAttribute;
  for (const Attribute& attribute : attributes) {
    if (attribute.key->kind != kind) continue;
    int index = -1;
    if (const ValueList* list = ListIn(attribute.value))
      index = FindInList(*list, child, link);
    else if (IsIt(attribute.value, child, link))
      index = 0;
    // Leaves at once, since EraseValue changes the attributes that this loop walks.
    if (index >= 0) return EraseValue(attribute.key, index);
  }
  if (!block) return;
  for (auto& field : block->others.All()) {
    if (!IsIt(field.value, child, link)) continue;
    UndoLog::KeepFields(*this);
    Stamp();
    Disconnect(field.value);
    block->others.Remove(field.number);
    // The removal changes the fields being walked, so the loop must not go on.
    return;
  }
}

void VekFeature::LeaveFather() {
  if (father) father->TakeOut(this, nullptr);
  father = nullptr;
}

// Ends because each TakeOut disconnects the link and thereby shortens the list. The sources are
// changed like by any other write, with undo and stamp.
void VekFeature::EmptyLinksToThis() {
  while (!links.empty()) links.back()->source->TakeOut(nullptr, links.back());
}

void VekFeature::ForgetStrangers() {
  // Goes from the end to the start because a removed link is replaced by the last one, which was
  // looked at already. Going forward would skip it.
  for (std::size_t i = links.size(); i > 0; --i)
    if (links[i - 1]->source->container != container) links[i - 1]->source->TakeOut(nullptr, links[i - 1]);
}

// Tells no target or child about it, so DisconnectAll has to come first.
void VekFeature::DropValues() {
  attributes = {};
  block.reset();
}

void VekFeature::Delete() {
  // Children and the emulator may call back into this feature; a second deletion while the first
  // is running does nothing.
  if (!MayChange() || isDeleting) return;
  // The father's value may hold the last reference, which LeaveFather drops.
  VekHandle<VekFeature> stay(this);
  // Resets the flag however the function ends. It is declared after the handle and so destroyed
  // before it, while the feature still exists.
  struct Deleting {
    explicit Deleting(bool& flag) : flag(flag) { flag = true; }
    ~Deleting() { flag = false; }
    bool& flag;
  } deleting(isDeleting);
  // Comes first, while children, father and links are still in place for the emulator to see.
  if (VekOsmEarlyEmulator* emulator = GetEmulator()) emulator->OnRemove(this);
  DeleteComponents(Components());
  LeaveFather();
  EmptyLinksToThis();
  UndoLog::KeepState(*this);
  DisconnectAll();
  VekFeatureStorage::Of(*container).Remove(*this);
  // While a change is set the values stay, disconnected, and ConnectAll can connect them again.
  if (!change) DropValues();
}
