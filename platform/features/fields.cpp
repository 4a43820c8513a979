#include "platform/features/fields.h"

#include "platform/features/feature_object.h"

using vek::AttributeKey;

VekFields::VekFields(VekBaseUnknown* feature) : object_(feature), feature_(VekFeature::Of(feature)) {}

AttributeKey* VekFields::Find(const char* name) const {
  return feature_ ? feature_->FindKey(name) : nullptr;
}
AttributeKey* VekFields::FindSet(const char* name) const {
  AttributeKey* key = Find(name);
  return key && feature_->Count(key) > 0 ? key : nullptr;
}
AttributeKey* VekFields::FindOrAdd(const char* name, int kind, bool list) const {
  AttributeKey* known = Find(name);
  return known || !feature_ ? known : feature_->AddAttribute(AttributeKey::Get(name, kind, list), false);
}

void VekFields::Unset(const char* name) const {
  if (AttributeKey* key = Find(name)) feature_->Unset(key);
}
void VekFields::Remove(const char* name) const {
  if (Has(name)) feature_->As<VekISpecObject>()->RemoveAttribute(name);
}

int VekFields::GetInteger(const char* name, int otherwise) const {
  AttributeKey* key = FindSet(name);
  return key ? feature_->GetInteger(key) : otherwise;
}
double VekFields::GetDouble(const char* name, double otherwise) const {
  AttributeKey* key = FindSet(name);
  return key ? feature_->GetDouble(key) : otherwise;
}
bool VekFields::GetBoolean(const char* name, bool otherwise) const {
  AttributeKey* key = FindSet(name);
  return key ? feature_->GetBoolean(key) : otherwise;
}
VekUnicodeString VekFields::GetString(const char* name, const VekUnicodeString& otherwise) const {
  AttributeKey* key = FindSet(name);
  return key ? feature_->GetString(key) : otherwise;
}
VekRawColldouble VekFields::GetDoubles(const char* name) const {
  VekRawColldouble values;
  if (AttributeKey* key = FindSet(name))
    feature_->ForEachValue(key, [&](const vek::Value& value) {
      const double* number = std::get_if<double>(&value);
      values.Append(number ? *number : 0);
    });
  return values;
}
VekISpecObject_var VekFields::GetFeature(const char* name, int position) const {
  AttributeKey* key = Find(name);
  return key ? feature_->GetSpecObject(key, position) : VekISpecObject_var();
}
VekListValVekISpecObject_var VekFields::GetFeatures(const char* name) const {
  VekListValVekISpecObject_var features;
  if (AttributeKey* key = Find(name))
    feature_->ForEachValue(key, [&](const vek::Value& value) {
      if (VekFeature* feature = vek::FeatureIn(value)) features.Append(feature->As<VekISpecObject>());
    });
  return features;
}

HRESULT VekFields::SetInteger(const char* name, int value) const {
  AttributeKey* key = FindOrAdd(name, VekIntegerAttribute);
  return key ? feature_->SetInteger(key, value) : E_FAIL;
}
HRESULT VekFields::SetDouble(const char* name, double value) const {
  AttributeKey* key = FindOrAdd(name, VekRealAttribute);
  return key ? feature_->SetDouble(key, value) : E_FAIL;
}
HRESULT VekFields::SetBoolean(const char* name, bool value) const {
  AttributeKey* key = FindOrAdd(name, VekBooleanAttribute);
  return key ? feature_->SetBoolean(key, value) : E_FAIL;
}
HRESULT VekFields::SetString(const char* name, const VekUnicodeString& value) const {
  AttributeKey* key = FindOrAdd(name, VekStringAttribute);
  return key ? feature_->SetString(key, value) : E_FAIL;
}
HRESULT VekFields::SetDoubles(const char* name, const VekRawColldouble& values) const {
  AttributeKey* key = FindOrAdd(name, VekRealAttribute, true);
  return key ? feature_->WriteDoubles(key, values) : E_FAIL;
}
HRESULT VekFields::SetLink(const char* name, VekBaseUnknown* feature) const {
  AttributeKey* key = FindOrAdd(name, VekFeatureAttribute);
  return key ? feature_->SetSpecObject(key, feature) : E_FAIL;
}
HRESULT VekFields::AddFeature(const char* name, VekBaseUnknown* feature) const {
  AttributeKey* key = FindOrAdd(name, VekFeatureAttribute, true);
  return key && feature ? feature_->SetSpecObject(key, feature) : E_FAIL;
}
