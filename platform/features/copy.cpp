// Deletion with all connections, and copies.
#include "platform/features/clipboard.h"
#include "platform/features/storage.h"
#include "platform/runtime/object_services.h"
#include "platform/runtime/paths.h"

using vek::Box;
using vek::Component;
using vek::EarlyBlock;
using vek::FeatureLink;
using vek::IsSet;
using vek::Value;
using vek::ValueList;

VEK_EXTENSION(ObjectCCP_SPEC, VekDataExtension, "VekFeature", "VekFeatureContainer")
VEK_ANSWERS(ObjectCCP_SPEC, VekICutAndPastable)
VEK_EXTENSION(ObjectCCP_EARLYSPEC, VekDataExtension, VekNull)

HRESULT VekDibProtectedServices::DeleteSpecAndConnection(VekBaseUnknown* object) {
  VekHandle<VekFeature> feature = VekFeature::Of(object);
  if (!feature) return E_INVALIDARG;
  if (!feature->isPresent) return S_OK;
  if (VekIDbiApplicativeRemove_var application = feature->As<VekIDbiApplicativeRemove>())
    application->OnRemove(0);
  if (VekISpecObject_var father = feature->As<VekISpecObject>()->GetFather())
    father->Remove(feature, 0);
  else
    feature->As<LifeCycleObject>()->remove(0);
  return feature->isPresent ? E_FAIL : S_OK;
}

// ---- Copies ----

namespace {

// Where ObjectCCP_SPEC::Create puts its copies, and what it made; set while a copy runs.
class Landing* theLanding = nullptr;
class Landing {
 public:
  explicit Landing(VekFeatureStorage& storage) : storage(storage), outer_(std::exchange(theLanding, this)) {}
  ~Landing() { theLanding = outer_; }
  Landing(const Landing&) = delete;

  VekFeatureStorage& storage;
  std::vector<VekHandle<VekFeature>> made;

 private:
  Landing* outer_;
};

// Copies values, and components through `copyChild`, which answers null for those that stay behind.
template <class CopyChild>
VekHandle<VekFeature> CopyFeature(VekFeature& source, const std::string& name, VekFeatureStorage& storage,
                                  CopyChild copyChild) {
  VekHandle<VekFeature> copy = storage.Create(source.type, name, source.IsEarly());
  if (source.names) copy->Rename(source.names->second);
  auto copyValue = [&](const Value& value) {
    if (auto link = std::get_if<Box<FeatureLink>>(&value)) return vek::LinkTo((*link)->target);
    auto component = std::get_if<Component>(&value);
    if (!component) return value;
    VekHandle<VekFeature> child = copyChild(*component->child);
    return child ? Value(Component{child}) : Value();
  };
  auto copyList = [&](const ValueList& list) {
    ValueList copied;
    list.ForEach([&](const Value& value) {
      Value element = copyValue(value);
      if (IsSet(element) || !IsSet(value)) copied.Append(std::move(element));
    });
    return copied.Size() ? Value(Box(std::move(copied))) : Value();
  };
  if (!source.attributes.LeadToFeatures()) {
    copy->attributes = source.attributes;
  } else {
    copy->attributes.Reserve(source.attributes.Size());
    for (const vek::Attribute& attribute : source.attributes) {
      const auto list = std::get_if<Box<ValueList>>(&attribute.value);
      copy->attributes.Insert({attribute.key, attribute.order, attribute.stamp, attribute.isAdded,
                               attribute.isInput, list ? copyList(**list) : copyValue(attribute.value)});
    }
  }
  if (source.block) {
    copy->block = std::make_unique<EarlyBlock>(*source.block);
    for (auto& field : copy->block->others.All()) field.value = copyValue(field.value);
    std::erase_if(copy->block->others.All(), [](const auto& field) { return !IsSet(field.value); });
  }
  copy->ConnectAll();
  return copy;
}

// Links between copied features lead to the copies. Others stay where they may.
void FollowCopies(VekFeature& copy, const VekBaseUnknown_Associations& copies) {
  std::vector<FeatureLink*> strays;
  copy.ForEachLead([&](Value& value) {
    auto link = std::get_if<Box<FeatureLink>>(&value);
    if (!link) return;
    if (VekFeature* target = VekFeature::Of(copies.GetAssociated((*link)->target))) {
      copy.Disconnect(value);
      (*link)->target = target;
      copy.Connect(value);
    } else if (!copy.MayLinkTo((*link)->target) || (*link)->target->IsInClipboard() > copy.IsInClipboard()) {
      strays.push_back(&**link);
    }
  });
  for (FeatureLink* stray : strays) copy.TakeOut(nullptr, stray);
}

void FinishCopy(VekFeature& copy, VekBaseUnknown_Associations& copies) {
  FollowCopies(copy, copies);
  if (VekIFeatureCopied_var more = copy.As<VekIFeatureCopied>())
    more->CopyFrom(VekISpecObject_var(copies.WasAssociatedTo(&copy)), copies);
}

}  // namespace

VekISpecObject_var InstanciateForCopy(const VekISpecObject_var& source, const VekUnicodeString& name,
                                      const VekIContainer_var& container, const char* interfaceName,
                                      VekBaseUnknown_Associations* given) {
  VekFeature* original = VekFeature::Of(source);
  if (!original || !original->isPresent) return nullptr;
  VekFeatureStorage* storage = VekFeatureStorage::Of(container ? container : source->GetFeatContainer());
  if (!storage) return nullptr;
  VekBaseUnknown_Associations own;
  VekBaseUnknown_Associations& copies = given ? *given : own;
  std::vector<VekHandle<VekFeature>> made;
  auto copyWithChildren = [&](auto& self, VekFeature& feature,
                              const std::string& name) -> VekHandle<VekFeature> {
    made.push_back(
        CopyFeature(feature, name, *storage, [&](VekFeature& child) { return self(self, child, ""); }));
    copies.SetAssociation(&feature, made.back());
    return made.back();
  };
  VekHandle<VekFeature> copy = copyWithChildren(copyWithChildren, *original, name.ToStdString());
  for (const VekHandle<VekFeature>& one : made) FinishCopy(*one, copies);
  if (vek::Ask(copy, interfaceName)) return copy->As<VekISpecObject>();
  copy->Delete();
  return nullptr;
}

// ---- Cut, copy and paste ----

namespace {

// What was copied last, until the next copy: features in a container of their own, and the geometry that they
// name, which outlives its document here.
struct Clipboard {
  VekFeatureContainer_var container;
  VekBaseUnknown_WR source;  // their document
  VekIContainer_var geometry;
};
Clipboard& TheClipboard() {
  static Clipboard& clipboard = *new Clipboard;
  return clipboard;
}

// Objects that must not be cut or copied alone stay out, and the log tells why.
using Question = HRESULT (VekICCPable::*)(VekBaseUnknown*, int&, VekUnicodeString&);
VekListValVekBaseUnknown_var ListAllowed(const VekListValVekBaseUnknown_var& objects, Question question) {
  VekListValVekBaseUnknown_var all;
  for (const VekBaseUnknown_var& object : objects) {
    int allowed = 1;
    VekUnicodeString reason;
    if (VekICCPable_var asked = object) (asked.Get()->*question)(nullptr, allowed, reason);
    if (allowed)
      all.Append(object);
    else
      VekSysLogError(reason.ConvertToChar());
  }
  return all;
}

// An object's copy, null when it decided against one, and all that was copied with it.
struct Copied {
  VekHandle<VekFeature> copy;
  std::vector<VekHandle<VekFeature>> all;
  VekPathElement_var path;  // where a paste put it, with the copy as its leaf
};
using AllCopied = std::vector<Copied>;

AllCopied CreateCopies(const VekListValVekBaseUnknown_var& objects, VekFeatureStorage& storage,
                       VekFormat* format, VekBaseUnknown_Associations& copies) {
  AllCopied created;
  for (const VekBaseUnknown_var& object : objects) {
    Landing landing(storage);
    if (VekICutAndPastable_var copied = object) copied->Create(copies, format);
    created.push_back({VekFeature::Of(copies.GetAssociated(object)), std::move(landing.made), nullptr});
  }
  return created;
}

void UpdateAll(const Copied& copied, VekFormat* format, VekBaseUnknown_Associations& copies) {
  VekListValVekBaseUnknown_var landing;
  if (copied.path) landing.Append(copied.path);
  for (const VekHandle<VekFeature>& one : copied.all)
    if (VekICutAndPastable_var updated = one->isPresent ? one->As<VekICutAndPastable>() : nullptr)
      updated->Update(copies, format, copied.path ? &landing : nullptr);
}

void TakeBack(const AllCopied& copies) {
  for (const Copied& copied : copies)
    for (auto one = copied.all.rbegin(); one != copied.all.rend(); ++one)
      VekDibProtectedServices::DeleteSpecAndConnection(*one);
}

}  // namespace

VekFeatureStorage* VekFeatureStorage::OfClipboard(VekDocument* source) {
  return TheClipboard().source.Get() == source ? Of(TheClipboard().container) : nullptr;
}
VekIContainer_var VekGetClipboardGeometry() {
  return TheClipboard().geometry;
}
int VekSpecIsClipSource(const VekIContainer_var& container) {
  return container && container == TheClipboard().container;
}
struct VekKeptClipboard::Content {
  Clipboard clipboard;
};
VekKeptClipboard::VekKeptClipboard() : content_(new Content{TheClipboard()}) {}
VekKeptClipboard::~VekKeptClipboard() {
  TheClipboard() = content_->clipboard;
}
bool VekFeature::IsInClipboard() const {
  return container && container == TheClipboard().container.Get();
}

void ObjectCCP_SPEC::ListExtractFormats(VekListPtrVekFormat& formats) {
  for (const char* name : {"VekPrtCont", "VekDrwCont"})
    if (VekDbiCCPToolbox::IsFormatNative(GetImpl(0), VekFormat::Find(name)))
      formats.Append(VekFormat::Find(name));
}
void ObjectCCP_SPEC::ListPasteFormats(VekListPtrVekFormat& formats) {
  ListExtractFormats(formats);
}

int ObjectCCP_SPEC::BoundaryExtract(Objects&, Objects*, VekFormat*) {
  return 1;
}

int ObjectCCP_SPEC::Extract(Objects& extracted, const Objects& objects, VekFormat* format) {
  Clipboard& clipboard = TheClipboard();
  clipboard.container = new VekFeatureContainer;
  VekILinkableObject_var source = GetImpl(0);
  VekDocument* document = source ? source->GetDocument() : nullptr;
  clipboard.source = VekBaseUnknown_WR(document);
  clipboard.geometry = document ? document->GetResultContainer() : VekIContainer_var();
  VekPasteSource scope(document);
  VekBaseUnknown_Associations copies;
  for (const Copied& copied : CreateCopies(ListAllowed(objects, &VekICCPable::CanBeCopied),
                                           *VekFeatureStorage::Of(clipboard.container), format, copies)) {
    UpdateAll(copied, format, copies);
    if (copied.copy) extracted.Append(copied.copy->As<VekISpecObject>());
  }
  return extracted.Size() > 0;
}

// Elsewhere copies would belong to nobody, and stay in this container unseen.
static bool LeadsInto(const VekPathElement_var& path, const VekIContainer_var& container) {
  const VekISpecObject_var leaf = path ? path->InitToLeafElement() : nullptr;
  return path && (!leaf || leaf->GetFeatContainer() == container);
}

int ObjectCCP_SPEC::Paste(const Objects& extracted, const Objects* targetPaths, VekFormat* format,
                          Objects& pasted) {
  VekILinkableObject_var here = GetImpl(0);
  VekFeatureStorage* storage = here ? VekFeatureStorage::Of(here->GetContainer()) : nullptr;
  if (!storage) return 0;
  const bool hasTarget = targetPaths && targetPaths->Size();
  VekPathElement_var target = hasTarget ? (*targetPaths)[1] : VekBaseUnknown_var();
  if (hasTarget && !LeadsInto(target, here->GetContainer())) return 0;
  const VekDocument_var source = TheClipboard().source.Get();
  VekPasteSource scope(source);
  CheckPaste(extracted, target ? target->InitToLeafElement() : nullptr);
  VekBaseUnknown_Associations copies;
  AllCopied created = CreateCopies(extracted, *storage, format, copies);
  try {
    for (Copied& copied : created) {
      if (!copied.copy) continue;
      if (target && !copied.copy->father)
        Adopt(copied.copy->As<VekISpecObject>(), target->InitToLeafElement());
      copied.path = target ? new VekPathElement(*target) : new VekPathElement;
      copied.path->AddChildElement(copied.copy);
    }
    for (const Copied& copied : created) UpdateAll(copied, format, copies);
  } catch (...) {
    TakeBack(created);
    throw;
  }
  for (const Copied& copied : created)
    if (copied.copy && copied.copy->isPresent) pasted.Append(copied.path);
  return pasted.Size() > 0;
}

void ObjectCCP_SPEC::Adopt(const VekISpecObject_var& copy, VekBaseUnknown* target) {
  if (VekIDescendants_var father = target) father->Append(copy);
}

int ObjectCCP_SPEC::Create(VekBaseUnknown_Associations& copies, VekFormat* format) {
  VekFeature* source = VekFeature::Of(this);
  if (!source || !theLanding) return 0;
  auto copyChild = [&](VekFeature& child) {
    if (VekICutAndPastable_var copied = child.As<VekICutAndPastable>()) copied->Create(copies, format);
    return VekHandle<VekFeature>(VekFeature::Of(copies.GetAssociated(&child)));
  };
  theLanding->made.push_back(CopyFeature(*source, "", theLanding->storage, copyChild));
  copies.SetAssociation(source, theLanding->made.back());
  return 1;
}

int ObjectCCP_SPEC::Update(VekBaseUnknown_Associations& copies, VekFormat*, Objects*) {
  VekFeature* copy = VekFeature::Of(this);
  if (!copy || !copy->isPresent || !copies.WasAssociatedTo(copy)) return 0;
  FinishCopy(*copy, copies);
  return 1;
}

int ObjectCCP_SPEC::Remove(const Objects& objects, VekFormat*) {
  VekListValVekBaseUnknown_var allowed = ListAllowed(objects, &VekICCPable::CanBeDeleted);
  for (const VekBaseUnknown_var& object : allowed) VekDibProtectedServices::DeleteSpecAndConnection(object);
  return allowed.Size() == objects.Size();
}
