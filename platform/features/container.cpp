// Containers of features: members, and how they are saved.
#include <climits>

#include "platform/features/links.h"
#include "platform/features/storage.h"
#include "platform/features/undo.h"
#include "platform/runtime/bytes.h"

using vek::Attribute;
using vek::AttributeKey;
using vek::Box;
using vek::Component;
using vek::EarlyBlock;
using vek::ExternalLink;
using vek::FeatureLink;
using vek::FeatureType;
using vek::Shared;
using vek::UndoLog;
using vek::Value;
using vek::ValueList;

VEK_EXTENSION(VekFeatureContainer, VekStandalone, VekNull)
VEK_CREATES(VekFeatureContainer)

// ---- Members ----

VekFeatureStorage* VekFeatureStorage::Of(VekBaseUnknown* object) {
  if (!object) return nullptr;
  auto features = VekSysDynamicCast<VekFeatureContainer>(object->GetImpl());
  if (features) return features->storage_.get();
  VekIContainerOfDocument_var document = object;
  VekIContainer_var other = document ? document->GetSpecContainer() : nullptr;
  return other && !other->IsEqual(object) ? Of(other) : nullptr;
}

int VekFeatureStorage::PlaceOf(int tag) {
  if (const int last = members.Size() - 1; last < 0 || members[last]->tag <= tag)  // as a rule
    return last >= 0 && members[last]->tag == tag ? last : last + 1;
  return members.FindBoundary([&](const VekHandle<VekFeature>& member) { return member->tag < tag; });
}

VekFeature* VekFeatureStorage::Find(int tag) {
  int place = PlaceOf(tag);
  return place < members.Size() && members[place]->tag == tag ? members[place].Get() : nullptr;
}

void VekFeatureStorage::Add(VekFeature& feature) {
  feature.container = container;
  feature.isPresent = true;
  if (feature.names && !feature.names->first.IsEmpty()) names.insert(feature.names->first.ToStdString());
  members.Insert(PlaceOf(feature.tag), &feature);
}

void VekFeatureStorage::Remove(VekFeature& feature) {
  feature.isPresent = false;
  if (feature.names) names.erase(feature.names->first.ToStdString());
  members.Erase(PlaceOf(feature.tag));
}

// Names that are made end in a dot and the tag.
static bool EndsInANumber(const std::string& name) {
  std::size_t dot = name.rfind('.');
  return dot != std::string::npos && dot + 1 < name.size() &&
         name.find_first_not_of("0123456789", dot + 1) == std::string::npos;
}

VekHandle<VekFeature> VekFeatureStorage::Create(FeatureType* type, const std::string& name, bool isEarly) {
  VekHandle<VekFeature> feature = isEarly ? new VekEarlyFeature(type) : new VekFeature(type);
  feature->tag = ++lastTag;
  feature->number = isEarly ? lastTag : ++lastNumbers[type];
  feature->created = feature->stamp = vek::Stamps::Next();
  if (!name.empty()) {
    bool isUnique = !names.contains(name) && !EndsInANumber(name);  // no made name can be the same
    feature->names =
        std::make_unique<VekFeature::Names>(isUnique ? name : name + "." + std::to_string(lastTag), "");
  }
  Add(*feature);
  UndoLog::KeepCreation(*feature);
  return feature;
}

VekHandle<VekFeature> VekFeatureStorage::Instantiate(FeatureType* type, const std::string& name) {
  VekHandle<VekFeature> feature = Create(type, name, false);
  for (std::size_t i = 0; i < type->Attributes().size(); ++i) {
    const vek::TypeAttribute& declared = type->Attributes()[i];
    if (!declared.made.empty())
      feature->Write(declared.key, Component{Instantiate(FeatureType::Get(declared.made), "")}, 0);
  }
  return feature;
}

VekFeatureContainer::VekFeatureContainer() : storage_(std::make_unique<VekFeatureStorage>()) {
  storage_->container = this;
}

// Handles on members may live on: they then find nothing any more.
VekFeatureContainer::~VekFeatureContainer() {
  UndoLog::Forget(this);
  storage_->members.ForEach([&](const VekHandle<VekFeature>& member) { member->ForgetStrangers(); });
  // What was copied may link to what is still in its drawing.
  storage_->members.ForEach([](const VekHandle<VekFeature>& member) { member->DisconnectAll(); });
  storage_->members.ForEach([](const VekHandle<VekFeature>& member) {
    member->links.clear();
    member->father = nullptr;
    member->container = nullptr;
    member->isPresent = false;
  });
  storage_->members.ForEach([](const VekHandle<VekFeature>& member) { member->DropValues(); });
}

int VekFeatureContainer::GetTag(VekBaseUnknown* object) const {
  VekFeature* feature = VekFeature::Of(object);
  return feature && feature->isPresent && feature->container == this ? feature->tag : 0;
}
VekISpecObject_var VekFeatureContainer::GetFromTag(int tag) const {
  VekFeature* feature = storage_->Find(tag);
  return feature ? feature->As<VekISpecObject>() : nullptr;
}

VekUnicodeString VekFeatureContainer::GetLinkName(VekBaseUnknown* member) {
  int tag = GetTag(member);
  return tag ? std::to_string(tag) : "";
}
VekBaseUnknown_var VekFeatureContainer::FindLinked(const VekUnicodeString& linkName) {
  int tag = 0;
  linkName.ConvertToNum(tag);
  return GetFromTag(tag);
}

VekListValVekBaseUnknown_var VekFeatureContainer::ListMembersHere(const char* interfaceName) {
  VekListValVekBaseUnknown_var answers;
  storage_->members.ForEach([&](const VekHandle<VekFeature>& member) {
    if (VekBaseUnknown_var answer = vek::Ask(member, interfaceName)) answers.Append(answer);
  });
  return answers;
}

HRESULT VekFeatureContainer::RemoveObject(VekBaseUnknown* object, int mode) {
  if (!GetTag(object)) return E_INVALIDARG;
  LifeCycleObject_var(object)->remove(mode);
  return S_OK;
}

// ---- Saving ----
//
// What is named often is written once, and then named by its number: types, keys, and the features
// themselves. First come the heads of all features, then their contents, so that a link can lead to a feature
// that comes later.

namespace {

template <class T>
class Names {
 public:
  std::uint64_t NumberOf(T* item) {
    auto [known, isNew] = numbers_.try_emplace(item, items.size());
    if (isNew) items.push_back(item);
    return known->second;
  }
  std::vector<T*> items;

 private:
  std::unordered_map<T*, std::uint64_t> numbers_;
};

enum FeatureFlag {
  IsEarly = 1,
  IsUpToDate = 2,
  HasNames = 4,
  HasAttributes = 8,
  HasBlock = 16,
  MustBuild = 32,
  IsShort = 64  // Older files tell the number of an early object, and count stamps from its creation. Now
                // they count from the last feature of the type: what is updated together has stamps in a row.
};
enum AttributeFlag { IsAdded = 1, IsInput = 2 };

class FeatureWriter {
 public:
  explicit FeatureWriter(VekFeatureStorage& storage) : storage_(storage) {
    storage.members.ForEach([this](const VekHandle<VekFeature>& member) {
      tags_.push_back(member->tag);
      for (const FeatureLink* link : member->links) orders_.push_back(link->order);
    });
    std::sort(orders_.begin(), orders_.end());
  }

  void WriteHeads() {
    int lastTag = 0;
    storage_.members.ForEach([&](const VekHandle<VekFeature>& member) {
      out_.Number(member->tag - std::exchange(lastTag, member->tag));
      out_.Number(types.NumberOf(member->type));
      out_.Number(member->IsEarly() * IsEarly | member->isUpToDate * IsUpToDate |
                  (member->names != nullptr) * HasNames | (member->attributes.Size() > 0) * HasAttributes |
                  (member->block != nullptr) * HasBlock | member->mustBuild * MustBuild | IsShort);
    });
  }

  void Write(VekFeature& feature) {
    if (!feature.IsEarly()) out_.Number(feature.number);
    out_.Integer(feature.created - std::exchange(lastCreated_, feature.created));
    out_.Integer(feature.stamp - std::exchange(lastStamps_[feature.type], feature.stamp));
    if (feature.names) {
      out_.Text(feature.names->first.ToStdString());
      out_.Text(feature.names->second.ToStdString());
    }
    if (feature.attributes.Size()) Write(feature.attributes);
    if (feature.block) Write(*feature.block);
  }

  std::string Take() { return out_.Take(); }
  Names<FeatureType> types;
  Names<AttributeKey> keys;

 private:
  void Write(const vek::Attributes& attributes) {
    out_.Number(attributes.Size());
    for (const Attribute& attribute : attributes) {
      out_.Number(keys.NumberOf(attribute.key));
      out_.Number(attribute.isAdded * IsAdded | attribute.isInput * IsInput);
      out_.Number(attribute.order);
      out_.Number(attribute.stamp);
      Write(attribute.value);
    }
  }

  void Write(EarlyBlock& block) {
    out_.Number(block.integers.All().size());
    for (auto& field : block.integers.All()) {
      out_.Number(field.number);
      out_.Integer(field.value);
    }
    out_.Number(block.reals.All().size());
    for (auto& field : block.reals.All()) {
      out_.Number(field.number << 1 | field.isUndefined);
      out_.Real(field.value);
    }
    out_.Number(block.others.All().size());
    for (auto& field : block.others.All()) {
      out_.Number(field.number);
      Write(field.value);
    }
  }

  void Write(const Value& value) {
    // A link to a feature of the clipboard is not worth keeping.
    auto link = std::get_if<Box<FeatureLink>>(&value);
    if (link && (*link)->target->container != storage_.container) return out_.Number(0);
    out_.Number(value.index());
    std::visit([this](const auto& held) { WriteHeld(held); }, value);
  }

  void WriteHeld(std::monostate) {}
  void WriteHeld(int number) { out_.Integer(number); }
  void WriteHeld(double number) { out_.Real(number); }
  void WriteHeld(bool yes) { out_.Number(yes); }
  void WriteHeld(const Box<std::string>& text) { out_.Text(*text); }
  void WriteHeld(const Box<VekOctets>& octets) {
    out_.Text({reinterpret_cast<const char*>(octets->data()), octets->size()});
  }
  void WriteHeld(const Box<FeatureLink>& link) {
    out_.Number(NumberOf(*link->target));
    // Only the order counts. The numbers grow with every update, and would take more and more room.
    out_.Number(std::lower_bound(orders_.begin(), orders_.end(), link->order) - orders_.begin());
  }
  void WriteHeld(const Component& component) { out_.Number(NumberOf(*component.child)); }
  void WriteHeld(const Shared<ExternalLink>& link) { WriteLink(*link); }
  void WriteLink(const ExternalLink& link) {
    VekDocument* own = storage_.container->GetDocument();
    // It may have moved.
    VekDocument* target = own ? own->FindLinkedDocument(link.document, link.path, false) : nullptr;
    // Parts may come from a client application, which makes them anew each time. Products don't.
    if (target && target != own && target->GetPath().IsEmpty() && link.documentType == "VekProduct")
      if (const VekIAlias_var object = vek::FindTarget(*target, link))
        own->NoteLackOfFile(object->GetAlias());
    out_.Text(link.document);
    out_.Text(link.documentType);
    out_.Text(target ? target->GetPath().ToStdString() : link.path);
    out_.Text(link.container);
    out_.Text(link.name);
    out_.Number(link.context.size());
    for (const ExternalLink& context : link.context) WriteLink(context);
  }
  void WriteHeld(const Box<ValueList>& list) {
    out_.Number(list->Size());
    list->ForEach([this](const Value& value) { Write(value); });
  }

  std::uint64_t NumberOf(const VekFeature& feature) const {
    return std::lower_bound(tags_.begin(), tags_.end(), feature.tag) - tags_.begin();
  }

  VekFeatureStorage& storage_;
  std::vector<int> tags_;
  std::vector<unsigned> orders_;  // of all links
  VekByteWriter out_;
  int lastCreated_ = 0;
  std::unordered_map<FeatureType*, int> lastStamps_;
};

}  // namespace

std::string VekFeatureContainer::Save() {
  storage_->members.ForEach([](const VekHandle<VekFeature>& member) {
    if (VekOsmEarlyEmulator* emulator = member->GetEmulator()) emulator->BeforeStream(member);
  });
  FeatureWriter features(*storage_);
  features.WriteHeads();
  storage_->members.ForEach([&](const VekHandle<VekFeature>& member) { features.Write(*member); });

  VekByteWriter out;
  out.Number(vek::Stamps::Last());
  out.Number(storage_->lastTag);
  std::vector<std::pair<std::uint64_t, int>> numbers;
  for (auto [type, last] : storage_->lastNumbers) numbers.push_back({features.types.NumberOf(type), last});
  std::sort(numbers.begin(), numbers.end());
  out.Number(features.types.items.size());
  for (FeatureType* type : features.types.items) out.Text(type->name);
  out.Number(features.keys.items.size());
  for (AttributeKey* key : features.keys.items) {
    out.Text(key->name);
    out.Number(key->kind << 1 | key->isList);
  }
  out.Number(numbers.size());
  for (auto [type, last] : numbers) {
    out.Number(type);
    out.Number(last);
  }
  out.Number(storage_->members.Size());
  std::string bytes = out.Take();
  return bytes += features.Take();
}

// ---- Loading ----

namespace {

class FeatureReader {
 public:
  FeatureReader(VekFeatureStorage& storage, std::string_view bytes) : storage_(storage), in_(bytes) {}
  // Of a file that was refused: features that hold each other would never go.
  ~FeatureReader() {
    if (storage_.members.Size() > 0) return;
    for (const Head& head : features_) head.feature->links.clear();
    for (const Head& head : features_) head.feature->DropValues();
  }

  void Load() {
    lastStamp_ = static_cast<int>(in_.Number(kMostStamps));
    storage_.lastTag = static_cast<int>(in_.Number(INT_MAX - 1));
    for (std::size_t count = in_.Count(); count > 0; --count) types_.push_back(FeatureType::Get(Text()));
    for (std::size_t count = in_.Count(2); count > 0; --count) {
      std::string name = Text();
      auto kind = static_cast<int>(in_.Number(2 * VekIntegerAttribute + 1));
      keys_.push_back(AttributeKey::Get(name, kind >> 1, kind & 1));
    }
    for (std::size_t count = in_.Count(2); count > 0; --count) {
      FeatureType* type = OneOf(types_);
      storage_.lastNumbers[type] = static_cast<int>(in_.Number(INT_MAX - 1));
    }
    for (std::size_t count = in_.Count(3); count > 0; --count) ReadHead();
    for (const auto& [feature, flags] : features_) Read(*feature, flags);
    Require(in_.AtEnd());
    for (const auto& [feature, flags] : features_) RequireFathersToEnd(*feature);
    for (const auto& [feature, flags] : features_) storage_.Add(*feature);
    vek::Stamps::Raise(lastStamp_);
  }

 private:
  static constexpr int kMostStamps = 2'000'000'000;
  static constexpr int kMostFathers = 1000;

  std::string Text() { return std::string(in_.Text()); }
  template <class T>
  T* OneOf(const std::vector<T*>& items) {
    if (items.empty()) in_.ThrowDamaged();
    return items[in_.Number(items.size() - 1)];
  }
  void Require(bool isSound) {
    if (!isSound) in_.ThrowDamaged();
  }

  void ReadHead() {
    auto step = static_cast<int>(in_.Number(storage_.lastTag - lastTag_));
    Require(step > 0);
    FeatureType* type = OneOf(types_);
    std::uint64_t flags = in_.Number(127);
    Require(flags & IsEarly || !(flags & HasBlock));
    VekHandle<VekFeature> feature = flags & IsEarly ? new VekEarlyFeature(type) : new VekFeature(type);
    feature->tag = lastTag_ += step;
    feature->isUpToDate = flags & IsUpToDate;
    feature->mustBuild = flags & MustBuild;
    features_.push_back({feature, flags});
  }

  void Read(VekFeature& feature, std::uint64_t flags) {
    const bool isShort = flags & IsShort;
    feature.number = isShort && flags & IsEarly ? feature.tag : static_cast<int>(in_.Number(INT_MAX));
    feature.created = lastCreated_ = ReadStamp(lastCreated_);
    int& last = lastStamps_[feature.type];
    feature.stamp = last = ReadStamp(isShort ? last : feature.created);
    if (flags & HasNames) {
      std::string name = Text();
      feature.names = std::make_unique<VekFeature::Names>(name, Text());
    }
    reading_ = &feature;
    if (flags & HasAttributes) ReadAttributes(feature.attributes);
    if (flags & HasBlock) {
      feature.block = std::make_unique<EarlyBlock>();
      ReadBlock(*feature.block);
    }
    feature.ConnectAll();
  }

  VekFeature* ReadReference() {
    Require(!features_.empty());
    return features_[in_.Number(features_.size() - 1)].feature;
  }

  // Nobody reads a chain of fathers that leads back to where it began, or so deep that walking it would fail.
  void RequireFathersToEnd(const VekFeature& feature) {
    int count = 0;
    for (const VekFeature* father = feature.father; father; father = father->father)
      Require(++count < kMostFathers);
  }

  int ReadStamp(int before) {
    std::int64_t stamp = in_.Integer();
    Require(stamp >= -before && stamp <= lastStamp_ - before);
    return static_cast<int>(before + stamp);
  }

  void ReadAttributes(vek::Attributes& attributes) {
    std::size_t count = in_.Count(5);
    attributes.Reserve(static_cast<int>(count));
    for (; count > 0; --count) {
      AttributeKey* key = OneOf(keys_);
      std::uint64_t flags = in_.Number(IsAdded | IsInput);
      auto order = static_cast<int>(in_.Number(INT_MAX - 1));
      Require(!attributes.Size() || order > std::prev(attributes.end())->order);
      auto stamp = static_cast<int>(in_.Number(lastStamp_));
      attributes.Insert({key, order, stamp, (flags & IsAdded) != 0, (flags & IsInput) != 0,
                         key->isList ? ReadList(key->kind) : ReadValue(key->kind)});
    }
  }

  void ReadBlock(EarlyBlock& block) {
    ReadFields(block.integers, 2, [this](auto& field) {
      std::int64_t value = in_.Integer();
      Require(value >= INT_MIN && value <= INT_MAX);
      field.value = static_cast<int>(value);
    });
    ReadFields(block.reals, 9, [this](auto& field) {
      field.isUndefined = field.number & 1;
      field.number >>= 1;
      field.value = in_.Real();
    });
    ReadFields(block.others, 2, [this](auto& field) { field.value = ReadValue(field.number >> 24); });
  }

  template <class T, class Function>
  void ReadFields(vek::NumberedFields<T>& fields, std::size_t smallest, Function readValue) {
    std::size_t count = in_.Count(smallest);
    fields.All().reserve(count);
    unsigned last = 0;
    for (; count > 0; --count) {
      typename vek::NumberedFields<T>::Field field{static_cast<unsigned>(in_.Number(INT_MAX)) & INT_MAX, 0,
                                                   T()};
      readValue(field);
      Require(field.number > last);
      last = field.number;
      fields.All().push_back(std::move(field));
    }
  }

  Value ReadList(int kind) {
    std::uint64_t form = in_.Number(std::variant_size_v<Value> - 1);
    if (form == 0) return {};
    Require(form == Value(Box(ValueList())).index());
    ValueList list;
    for (std::size_t count = in_.Count(); count > 0; --count) list.Append(ReadValue(kind));
    Require(list.Size() > 0);
    return Box(std::move(list));
  }

  Value ReadValue(int kind) {
    Value value = ReadHeld(in_.Number(std::variant_size_v<Value> - 1));
    Require(vek::Fits(value, kind));
    return value;
  }

  Value ReadHeld(std::uint64_t form) {
    switch (form) {
      case 0:
        return {};
      case 1: {
        std::int64_t number = in_.Integer();
        Require(number >= INT_MIN && number <= INT_MAX);
        return static_cast<int>(number);
      }
      case 2:
        return in_.Real();
      case 3:
        return in_.Number(1) == 1;
      case 4:
        return Box(Text());
      case 5: {
        std::string_view bytes = in_.Text();
        return Box(VekOctets(bytes.begin(), bytes.end()));
      }
      case 6: {
        FeatureLink link{ReadReference()};
        link.order = static_cast<unsigned>(in_.Number(UINT_MAX));
        vek::SawLinkOrder(link.order);
        return Box(std::move(link));
      }
      case 7: {
        VekFeature* child = ReadReference();
        Require(!child->father);
        child->father = reading_;
        return Component{child};
      }
      case 8:
        return Shared(ReadLink(true));
    }
    in_.ThrowDamaged();
  }

  ExternalLink ReadLink(bool mayHaveContext) {
    ExternalLink link;
    for (std::string* part : {&link.document, &link.documentType, &link.path, &link.container, &link.name})
      *part = Text();
    if (VekDocument* own = storage_.container->GetDocument()) {
      const auto [path, isNew] = paths_.try_emplace({link.document, link.path});
      if (isNew) path->second = own->TakeLink(link.document, link.path).ToStdString();
      link.path = path->second;
    }
    if (in_.Number(mayHaveContext)) link.context.push_back(ReadLink(false));
    return link;
  }

  VekFeatureStorage& storage_;
  VekByteReader in_;
  std::vector<FeatureType*> types_;
  std::vector<AttributeKey*> keys_;
  struct Head {
    VekHandle<VekFeature> feature;
    std::uint64_t flags;
  };
  std::vector<Head> features_;
  VekFeature* reading_ = nullptr;
  std::map<std::pair<std::string, std::string>, std::string> paths_;  // by document, as written and now
  int lastStamp_ = 0, lastTag_ = 0, lastCreated_ = 0;
  std::unordered_map<FeatureType*, int> lastStamps_;
};

}  // namespace

void VekFeatureContainer::Load(std::string bytes) {
  FeatureReader(*storage_, bytes).Load();
}
