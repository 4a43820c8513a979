#include "platform/features/fields.h"

VekISpecAttrKey_var VekFields::Find(const char* name) const {
  return feature_ ? feature_->GetAttrKey(name) : VekISpecAttrKey_var();
}
VekISpecAttrKey_var VekFields::FindOrAdd(const char* name, int kind, bool list) const {
  if (VekISpecAttrKey_var known = Find(name)) return known;
  const VekISpecObject_var feature = feature_;
  if (!feature) return nullptr;
  const VekISpecAttribute_var added =
      list ? feature->AddListAttribute(name, kind) : feature->AddAttribute(name, kind);
  return added ? added->GetKey() : VekISpecAttrKey_var();
}
VekISpecAttrKey_var VekFields::FindSet(const char* name) const {
  VekISpecAttrKey_var key = Find(name);
  return key && feature_->HasValue(key) ? key : VekISpecAttrKey_var();
}

void VekFields::Unset(const char* name) const {
  if (VekISpecAttrKey_var key = Find(name)) feature_->Unset(key);
}
void VekFields::Remove(const char* name) const {
  if (Has(name)) VekISpecObject_var(feature_)->RemoveAttribute(name);
}

int VekFields::GetInteger(const char* name, int otherwise) const {
  const VekISpecAttrKey_var key = FindSet(name);
  return key ? feature_->GetInteger(key) : otherwise;
}
double VekFields::GetDouble(const char* name, double otherwise) const {
  const VekISpecAttrKey_var key = FindSet(name);
  return key ? feature_->GetDouble(key) : otherwise;
}
bool VekFields::GetBoolean(const char* name, bool otherwise) const {
  const VekISpecAttrKey_var key = FindSet(name);
  return key ? feature_->GetBoolean(key) : otherwise;
}
VekUnicodeString VekFields::GetString(const char* name, const VekUnicodeString& otherwise) const {
  const VekISpecAttrKey_var key = FindSet(name);
  return key ? feature_->GetString(key) : otherwise;
}
VekRawColldouble VekFields::GetDoubles(const char* name) const {
  VekRawColldouble values;
  if (VekISpecAttrKey_var key = Find(name))
    for (int i = 1; i <= feature_->GetListSize(key); ++i) values.Append(feature_->GetDouble(key, i));
  return values;
}
VekISpecObject_var VekFields::GetFeature(const char* name, int position) const {
  const VekISpecAttrKey_var key = Find(name);
  return key ? feature_->GetSpecObject(key, position) : VekISpecObject_var();
}
VekListValVekISpecObject_var VekFields::GetFeatures(const char* name) const {
  VekListValVekISpecObject_var features;
  if (VekISpecAttrKey_var key = Find(name))
    for (const VekBaseUnknown_var& feature : feature_->ListComponents(key, VekISpecObject::ClassName()))
      features.Append(feature);
  return features;
}

HRESULT VekFields::SetInteger(const char* name, int value) const {
  const VekISpecAttrKey_var key = FindOrAdd(name, VekIntegerAttribute);
  return key ? feature_->SetInteger(key, value) : E_FAIL;
}
HRESULT VekFields::SetDouble(const char* name, double value) const {
  const VekISpecAttrKey_var key = FindOrAdd(name, VekRealAttribute);
  return key ? feature_->SetDouble(key, value) : E_FAIL;
}
HRESULT VekFields::SetBoolean(const char* name, bool value) const {
  const VekISpecAttrKey_var key = FindOrAdd(name, VekBooleanAttribute);
  return key ? feature_->SetBoolean(key, value) : E_FAIL;
}
HRESULT VekFields::SetString(const char* name, const VekUnicodeString& value) const {
  const VekISpecAttrKey_var key = FindOrAdd(name, VekStringAttribute);
  return key ? feature_->SetString(key, value) : E_FAIL;
}
HRESULT VekFields::SetDoubles(const char* name, const VekRawColldouble& values) const {
  const VekISpecAttrKey_var key = FindOrAdd(name, VekRealAttribute, true);
  if (!key) return E_FAIL;
  for (int i = 1; i <= values.Size(); ++i) feature_->SetDouble(key, values[i], i);
  for (int i = feature_->GetListSize(key); i > values.Size(); --i) feature_->RemoveElement(key, i);
  return S_OK;
}
HRESULT VekFields::SetLink(const char* name, VekBaseUnknown* feature) const {
  const VekISpecAttrKey_var key = FindOrAdd(name, VekFeatureAttribute);
  return key ? feature_->SetSpecObject(key, feature) : E_FAIL;
}
HRESULT VekFields::AddFeature(const char* name, VekBaseUnknown* feature) const {
  const VekISpecAttrKey_var key = FindOrAdd(name, VekFeatureAttribute, true);
  return key && feature ? feature_->SetSpecObject(key, feature) : E_FAIL;
}
