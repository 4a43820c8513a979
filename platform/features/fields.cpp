#include "platform/features/fields.h"

VekISpecAttribute_var VekFields::Find(const char* name) const {
  return feature_ ? feature_->GetAttribute(name) : VekISpecAttribute_var();
}
VekISpecAttribute_var VekFields::FindOrAdd(const char* name, int kind, bool list) const {
  if (!feature_) return nullptr;
  return list ? feature_->AddListAttribute(name, kind) : feature_->AddAttribute(name, kind);
}

bool VekFields::IsSet(const char* name) const {
  VekISpecAttribute_var attribute = Find(name);
  return attribute && attribute->HasValue();
}
void VekFields::Unset(const char* name) const {
  if (VekISpecAttribute_var attribute = Find(name)) attribute->Unset();
}
void VekFields::Remove(const char* name) const {
  if (Has(name)) feature_->RemoveAttribute(name);
}

int VekFields::GetInteger(const char* name, int otherwise) const {
  return IsSet(name) ? Find(name)->GetInteger() : otherwise;
}
double VekFields::GetDouble(const char* name, double otherwise) const {
  return IsSet(name) ? Find(name)->GetDouble() : otherwise;
}
bool VekFields::GetBoolean(const char* name, bool otherwise) const {
  return IsSet(name) ? Find(name)->GetBoolean() : otherwise;
}
VekUnicodeString VekFields::GetString(const char* name, const VekUnicodeString& otherwise) const {
  return IsSet(name) ? Find(name)->GetString() : otherwise;
}
VekRawColldouble VekFields::GetDoubles(const char* name) const {
  VekRawColldouble values;
  if (VekISpecAttribute_var attribute = Find(name))
    for (int i = 1; i <= attribute->GetListSize(); ++i) values.Append(attribute->GetDouble(i));
  return values;
}
VekISpecObject_var VekFields::GetFeature(const char* name, int position) const {
  VekISpecAttribute_var attribute = Find(name);
  return attribute ? attribute->GetSpecObject(position) : VekISpecObject_var();
}
VekListValVekISpecObject_var VekFields::GetFeatures(const char* name) const {
  VekListValVekISpecObject_var features;
  if (VekISpecAttribute_var attribute = Find(name))
    for (const VekBaseUnknown_var& feature : attribute->ListComponents(VekISpecObject::ClassName()))
      features.Append(feature);
  return features;
}

HRESULT VekFields::SetInteger(const char* name, int value) const {
  VekISpecAttribute_var attribute = FindOrAdd(name, VekIntegerAttribute);
  return attribute ? attribute->SetInteger(value) : E_FAIL;
}
HRESULT VekFields::SetDouble(const char* name, double value) const {
  VekISpecAttribute_var attribute = FindOrAdd(name, VekRealAttribute);
  return attribute ? attribute->SetDouble(value) : E_FAIL;
}
HRESULT VekFields::SetBoolean(const char* name, bool value) const {
  VekISpecAttribute_var attribute = FindOrAdd(name, VekBooleanAttribute);
  return attribute ? attribute->SetBoolean(value) : E_FAIL;
}
HRESULT VekFields::SetString(const char* name, const VekUnicodeString& value) const {
  VekISpecAttribute_var attribute = FindOrAdd(name, VekStringAttribute);
  return attribute ? attribute->SetString(value) : E_FAIL;
}
HRESULT VekFields::SetDoubles(const char* name, const VekRawColldouble& values) const {
  VekISpecAttribute_var attribute = FindOrAdd(name, VekRealAttribute, true);
  if (!attribute) return E_FAIL;
  for (int i = 1; i <= values.Size(); ++i) attribute->SetDouble(values[i], i);
  for (int i = attribute->GetListSize(); i > values.Size(); --i) attribute->RemoveElement(i);
  return S_OK;
}
HRESULT VekFields::SetLink(const char* name, VekBaseUnknown* feature) const {
  VekISpecAttribute_var attribute = FindOrAdd(name, VekFeatureAttribute);
  return attribute ? attribute->SetSpecObject(feature) : E_FAIL;
}
HRESULT VekFields::AddFeature(const char* name, VekBaseUnknown* feature) const {
  VekISpecAttribute_var attribute = FindOrAdd(name, VekFeatureAttribute, true);
  return attribute && feature ? attribute->SetSpecObject(feature) : E_FAIL;
}
