#include "platform/features/behaviour.h"
#include "platform/features/feature_object.h"
#include "platform/features/links.h"
#include "platform/features/undo.h"

using vek::AttributeKey;
using vek::Box;
using vek::Component;
using vek::UndoLog;
using vek::Value;

VEK_EXTENSION(VekSpecObjectExt, VekDataExtension, VekNull)
VEK_EXTENSION(VekSpecNotification, VekStandalone, VekNull)
VEK_EXTENSION(VekSpecLifeCycleObjectExt, VekCodeExtension, VekNull)
VEK_EXTENSION(VekEOsmAlias, VekCodeExtension, VekNull)

VekSpecObjectExt::VekSpecObjectExt() : feature_(VekFeature::Of(this)) {}

void VekSpecLifeCycleObjectExt::remove(int) {
  if (VekFeature* feature = VekFeature::Of(this)) feature->Delete();
}

void VekEOsmAlias::SetAlias(const VekUnicodeString& alias) {
  if (VekFeature* feature = VekFeature::Of(this)) feature->Rename(alias);
}
VekUnicodeString VekEOsmAlias::GetAlias() {
  VekFeature* feature = VekFeature::Of(this);
  return feature ? feature->DisplayName() : VekUnicodeString();
}

// ---- The feature ----

VekISpecObject_var VekSpecObjectExt::GetFather() {
  return feature_->father ? feature_->father->As<VekISpecObject>() : nullptr;
}
VekIContainer_var VekSpecObjectExt::GetFeatContainer() {
  return feature_->GetContainer();
}
VekUnicodeString VekSpecObjectExt::GetName() {
  return feature_->InternalName();
}
VekUnicodeString VekSpecObjectExt::GetType() {
  return feature_->type->name;
}
bool VekSpecObjectExt::IsSubTypeOf(const VekUnicodeString& type) {
  return VekLateType::IsDerivedFrom(feature_->type->name.c_str(), type.ConvertToChar());
}
VekUnicodeString VekSpecObjectExt::GetDisplayName() {
  return feature_->DisplayName();
}
void VekSpecObjectExt::SetDisplayName(const VekUnicodeString& name) {
  feature_->Rename(name);
}

VekISpecObject_var VekSpecObjectExt::GetReference() {
  VekFeature* startUp = feature_->type->StartUp();
  return startUp == feature_ ? nullptr : startUp->As<VekISpecObject>();
}

VekISpecObject_var VekSpecObjectExt::GetRootFeature() {
  VekFeature* root = feature_;
  while (root->father) root = root->father;
  return root->As<VekISpecObject>();
}

VekListValVekBaseUnknown_var* VekSpecObjectExt::GetImplementationValue(int) {
  return new VekListValVekBaseUnknown_var;
}

// ---- Update ----

void VekSpecObjectExt::MarkForRebuild() {
  feature_->mustBuild = true;
}

int VekSpecObjectExt::Update(const VekBaseUnknown_var& context) {
  if (feature_->isUpdating) return 0;  // inputs that lead back to this feature
  VekHandle<VekFeature> stay(feature_);
  struct Updating {
    explicit Updating(bool& flag) : flag(flag) { flag = true; }
    ~Updating() { flag = false; }
    bool& flag;
  } updating(feature_->isUpdating);

  if (VekOsmEarlyEmulator* emulator = feature_->GetEmulator()) emulator->BeforeUpdate(feature_);
  for (const auto& input : feature_->Inputs()) input->As<VekISpecObject>()->Update(context);
  if (!feature_->mustBuild && IsUpToDate(context)) return 0;
  int answer = feature_->As<VekISpecObject>()->Build();  // an error leaves the mark
  feature_->mustBuild = false;
  SetUpToDate(true);
  VekSpecNotification rebuilt;
  VekSendEvent(feature_, VekSpecNotification::ClassName(), &rebuilt);
  return answer;
}

int VekSpecObjectExt::Build() {
  VekIBuild_var builder = feature_->As<VekIBuild>();
  return builder ? builder->Build() : 0;
}

bool VekSpecObjectExt::IsUpToDate(const VekBaseUnknown_var&) {
  VekOsmEarlyEmulator* emulator = feature_->GetEmulator();
  if (emulator && FAILED(emulator->BeforeIsUpToDate(feature_))) return false;
  return feature_->isUpToDate;
}

void VekSpecObjectExt::SetUpToDate(bool upToDate) {
  UndoLog::KeepMark(*feature_);
  feature_->isUpToDate = upToDate;
  if (VekOsmEarlyEmulator* emulator = feature_->GetEmulator()) emulator->AfterSetUpToDate(feature_);
}

int VekSpecObjectExt::GetUpdateStamp() {
  return feature_->stamp;
}
bool VekSpecObjectExt::IsOlderThan(VekISpecObject* other) {
  return other && GetUpdateStamp() < other->GetUpdateStamp();
}
unsigned VekSpecObjectExt::GetTimeStamp() {
  return feature_->created;
}

// ---- Components ----

void VekSpecObjectExt::Remove(const VekBaseUnknown_var& child, int mode) {
  VekHandle<VekFeature> component = VekFeature::Of(child);
  if (component && component->father == feature_) component->As<LifeCycleObject>()->remove(mode);
}

void VekSpecObjectExt::remove(int) {
  feature_->Delete();
}

HRESULT VekSpecObjectExt::ChangeFather(VekISpecAttribute* source, VekISpecObject* newFather,
                                       VekISpecAttribute* target) {
  VekFeature* father = VekFeature::Of(newFather);
  if (!father || !target) return E_INVALIDARG;
  return father->As<VekISpecAttrAccess>()->SetSpecObject(target->GetKey(), feature_);
}

VekListValVekUnicodeString* VekSpecObjectExt::GetIdentificators() {
  VekISpecObject_var face = feature_->As<VekISpecObject>();
  return new VekListValVekUnicodeString{face->GetDisplayName(), face->GetName()};
}

VekListValVekBaseUnknown_var* VekSpecObjectExt::GetChildren() {
  auto children = new VekListValVekBaseUnknown_var;
  for (const VekHandle<VekFeature>& child : feature_->Components())
    children->Append(child->As<VekISpecObject>());
  return children;
}

// ---- Attributes ----

namespace {
// One attribute seen alone.
class FeatureAttribute : public VekISpecAttribute {
  VEK_COMPONENT(FeatureAttribute)
 public:
  FeatureAttribute(VekFeature* feature, AttributeKey* key)
      : access_(feature->As<VekISpecAttrAccess>()), key_(key) {}
  VekISpecAttrKey_var GetKey() override { return key_; }
  bool HasValue() override { return access_->HasValue(key_); }
  HRESULT Unset() override { return access_->Unset(key_); }
  int GetInteger(int position) override { return access_->GetInteger(key_, position); }
  double GetDouble(int position) override { return access_->GetDouble(key_, position); }
  bool GetBoolean(int position) override { return access_->GetBoolean(key_, position); }
  VekUnicodeString GetString(int position) override { return access_->GetString(key_, position); }
  VekOctets GetOctets(int position) override { return access_->GetOctets(key_, position); }
  VekISpecObject_var GetSpecObject(int position) override { return access_->GetSpecObject(key_, position); }
  HRESULT SetInteger(int value, int position) override { return access_->SetInteger(key_, value, position); }
  HRESULT SetDouble(double value, int position) override { return access_->SetDouble(key_, value, position); }
  HRESULT SetBoolean(bool value, int position) override { return access_->SetBoolean(key_, value, position); }
  HRESULT SetString(const VekUnicodeString& value, int position) override {
    return access_->SetString(key_, value, position);
  }
  HRESULT SetOctets(const VekOctets& value, int position) override {
    return access_->SetOctets(key_, value, position);
  }
  HRESULT SetSpecObject(VekBaseUnknown* feature, int position) override {
    return access_->SetSpecObject(key_, feature, position);
  }
  int GetListSize() override { return access_->GetListSize(key_); }
  HRESULT RemoveElement(int position) override { return access_->RemoveElement(key_, position); }
  VekListValVekBaseUnknown_var ListComponents(const char* interfaceName) override {
    return access_->ListComponents(key_, interfaceName);
  }
  HRESULT GetExternalObject(int position, int option, VekBaseUnknown_var& object) override {
    return access_->GetExternalObject(key_, position, option, object);
  }
  HRESULT SetExternalObject(VekBaseUnknown* object, int position) override {
    return access_->SetExternalObject(key_, object, position);
  }
  int GetStamp() override { return access_->GetStamp(key_); }

 private:
  VekISpecAttrAccess_var access_;
  VekHandle<AttributeKey> key_;
};
VEK_EXTENSION(FeatureAttribute, VekStandalone, VekNull)
VEK_ANSWERS(FeatureAttribute, VekISpecAttribute)
}  // namespace

static VekISpecAttribute_var AttributeFor(VekFeature* feature, AttributeKey* key) {
  return key ? new FeatureAttribute(feature, key) : nullptr;
}

static bool IsKind(int kind) {
  switch (kind) {
    case VekRealAttribute:
    case VekBooleanAttribute:
    case VekOctetAttribute:
    case VekStringAttribute:
    case VekFeatureAttribute:
    case VekExternalAttribute:
    case VekComponentAttribute:
    case VekIntegerAttribute:
      return true;
  }
  return false;
}

VekISpecAttribute_var VekSpecObjectExt::GetAttribute(const VekUnicodeString& name) {
  return AttributeFor(feature_, feature_->FindKey(name.ToStdString()));
}
VekISpecAttribute_var VekSpecObjectExt::AddAttribute(const VekUnicodeString& name, int kind, int quality) {
  if (!IsKind(kind)) return nullptr;
  AttributeKey* key = AttributeKey::Get(name.ToStdString(), kind, false);
  return AttributeFor(feature_, feature_->AddAttribute(key, quality == 1));
}
VekISpecAttribute_var VekSpecObjectExt::AddListAttribute(const VekUnicodeString& name, int elementKind,
                                                         int quality) {
  if (!IsKind(elementKind)) return nullptr;
  AttributeKey* key = AttributeKey::Get(name.ToStdString(), elementKind, true);
  return AttributeFor(feature_, feature_->AddAttribute(key, quality == 1));
}
HRESULT VekSpecObjectExt::RemoveAttribute(const VekUnicodeString& name) {
  return feature_->RemoveAttribute(feature_->FindKey(name.ToStdString()));
}
HRESULT VekSpecObjectExt::RemoveAttribute(VekISpecAttribute* attribute) {
  return attribute ? RemoveAttribute(attribute->GetKey()->GetName()) : E_INVALIDARG;
}

VekISpecAttrKey_var VekSpecObjectExt::GetAttrKey(const VekUnicodeString& name) {
  return feature_->FindKey(name.ToStdString());
}
bool VekSpecObjectExt::HasValue(VekISpecAttrKey* key) {
  return feature_->Count(key) > 0;
}
HRESULT VekSpecObjectExt::Unset(VekISpecAttrKey* key) {
  return feature_->Unset(key);
}
int VekSpecObjectExt::GetListSize(VekISpecAttrKey* key) {
  return feature_->Count(key);
}
int VekSpecObjectExt::GetStamp(VekISpecAttrKey* key) {
  return feature_->StampOf(key);
}
HRESULT VekSpecObjectExt::RemoveElement(VekISpecAttrKey* key, int position) {
  return feature_->RemoveElement(key, position);
}

// The value as the type asked for, its default when there is none or one of another type.
template <class T>
static T Get(const Value& value) {
  auto held = std::get_if<T>(&value);
  return held ? *held : T();
}
template <class T>
static T GetBoxed(const Value& value) {
  auto held = std::get_if<Box<T>>(&value);
  return held ? **held : T();
}

int VekSpecObjectExt::GetInteger(VekISpecAttrKey* key, int position) {
  return Get<int>(feature_->Read(key, position));
}
double VekSpecObjectExt::GetDouble(VekISpecAttrKey* key, int position) {
  return Get<double>(feature_->Read(key, position));
}
bool VekSpecObjectExt::GetBoolean(VekISpecAttrKey* key, int position) {
  return Get<bool>(feature_->Read(key, position));
}
VekUnicodeString VekSpecObjectExt::GetString(VekISpecAttrKey* key, int position) {
  return GetBoxed<std::string>(feature_->Read(key, position));
}
VekOctets VekSpecObjectExt::GetOctets(VekISpecAttrKey* key, int position) {
  return GetBoxed<VekOctets>(feature_->Read(key, position));
}
VekISpecObject_var VekSpecObjectExt::GetSpecObject(VekISpecAttrKey* key, int position) {
  VekFeature* feature = vek::FeatureIn(feature_->Read(key, position));
  return feature ? feature->As<VekISpecObject>() : nullptr;
}

HRESULT VekSpecObjectExt::SetInteger(VekISpecAttrKey* key, int value, int position) {
  return feature_->Write(key, value, position);
}
HRESULT VekSpecObjectExt::SetDouble(VekISpecAttrKey* key, double value, int position) {
  return feature_->Write(key, value, position);
}
HRESULT VekSpecObjectExt::SetBoolean(VekISpecAttrKey* key, bool value, int position) {
  return feature_->Write(key, value, position);
}
HRESULT VekSpecObjectExt::SetString(VekISpecAttrKey* key, const VekUnicodeString& value, int position) {
  return feature_->Write(key, Box(value.ToStdString()), position);
}
HRESULT VekSpecObjectExt::SetOctets(VekISpecAttrKey* key, const VekOctets& value, int position) {
  return feature_->Write(key, Box(value), position);
}

HRESULT VekSpecObjectExt::SetSpecObject(VekISpecAttrKey* key, VekBaseUnknown* object, int position) {
  AttributeKey* known = feature_->FindKey(key);
  if (!known) return E_FAIL;
  if (!object) return feature_->Write(key, Value(), position);
  VekFeature* feature = VekFeature::Of(object);
  if (!feature || !feature_->MayLinkTo(feature)) return E_INVALIDARG;
  if (known->kind == VekComponentAttribute) return feature_->Write(key, Component{feature}, position);
  return feature_->Write(key, vek::LinkTo(feature), position);
}

VekListValVekBaseUnknown_var VekSpecObjectExt::ListComponents(VekISpecAttrKey* key,
                                                              const char* interfaceName) {
  VekListValVekBaseUnknown_var components;
  for (const VekHandle<VekFeature>& feature : feature_->FeaturesIn(key))
    if (VekBaseUnknown_var answer = vek::Ask(feature, interfaceName)) components.Append(answer);
  return components;
}

HRESULT VekSpecObjectExt::ListPointingObjects(const char* interfaceName,
                                              VekListValVekBaseUnknown_var& objects) {
  if (!feature_->isPresent) return E_FAIL;
  for (VekFeature* feature : feature_->PointingFeatures())
    if (VekBaseUnknown_var answer = vek::Ask(feature->Object(), interfaceName)) objects.Append(answer);
  return S_OK;
}

HRESULT VekSpecObjectExt::GetExternalObject(VekISpecAttrKey* key, int position, int option,
                                            VekBaseUnknown_var& object) {
  object = vek::FindTarget(*feature_, feature_->Read(key, position), option != 2);
  return object ? S_OK : E_FAIL;
}

HRESULT VekSpecObjectExt::SetExternalObject(VekISpecAttrKey* key, VekBaseUnknown* object, int position) {
  AttributeKey* known = feature_->FindKey(key);
  if (!known) return E_FAIL;
  Value link = vek::LinkToObject(object);
  if (object && !vek::IsSet(link)) return E_INVALIDARG;
  vek::LinkChange change(*feature_, *known, feature_->Read(key, position), link);
  HRESULT answer = feature_->Write(key, std::move(link), position);
  if (SUCCEEDED(answer)) change.Done();
  return answer;
}
