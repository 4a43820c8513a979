#include "requests/style_overloads.h"

VEK_EXTENSION(VekDftGenGVSOverloadAdpt, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenGVSOverloadGenRequest, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenGVSOverloadGenRequest, VekIDftGenGVSOverload)
VEK_EXTENSION(VekDftGenGVSOverloadQuery, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenGVSOverloadQuery, VekIDftGenGVSOverload)

// ---- Reading ----

int VekDftGenGVSOverloadAdpt::Locate(const VekUnicodeString& name) const {
  for (int i = 1; i <= descriptions_.Size(); ++i) {
    VekUnicodeString own;
    if (SUCCEEDED(descriptions_[i]->GetName(own)) && own == name) return i;
  }
  return 0;
}

HRESULT VekDftGenGVSOverloadAdpt::HasAttribute(const VekUnicodeString& name, bool& has) {
  has = Locate(name);
  return S_OK;
}

HRESULT VekDftGenGVSOverloadAdpt::GetAttributeDescription(
    const VekUnicodeString& name, VekIDftGenGVSAttributeDescription_var& description) {
  int position = Locate(name);
  if (!position) return E_FAIL;
  description = descriptions_[position];
  return S_OK;
}

HRESULT VekDftGenGVSOverloadAdpt::GetAttributeDescriptions(
    VekListValVekIDftGenGVSAttributeDescription** descriptions) {
  if (!descriptions || *descriptions) return E_INVALIDARG;
  if (!descriptions_.Size()) return S_FALSE;
  *descriptions = new VekListValVekIDftGenGVSAttributeDescription(descriptions_);
  return S_OK;
}

HRESULT VekDftGenGVSOverloadAdpt::GetIntegerAttribute(const VekUnicodeString& name, int& value) {
  int position = Locate(name);
  return position && SUCCEEDED(descriptions_[position]->GetIntegerValue(value)) ? S_OK : E_FAIL;
}
HRESULT VekDftGenGVSOverloadAdpt::GetTextAttribute(const VekUnicodeString& name, VekUnicodeString& value) {
  int position = Locate(name);
  return position && SUCCEEDED(descriptions_[position]->GetStringValue(value)) ? S_OK : E_FAIL;
}
HRESULT VekDftGenGVSOverloadAdpt::GetRealAttribute(const VekUnicodeString& name, double& value) {
  int position = Locate(name);
  return position && SUCCEEDED(descriptions_[position]->GetRealValue(value)) ? S_OK : E_FAIL;
}
HRESULT VekDftGenGVSOverloadAdpt::GetTripleAttribute(const VekUnicodeString& name, int& first, int& second,
                                                     int& third) {
  int position = Locate(name);
  return position && SUCCEEDED(descriptions_[position]->GetTripleValue(first, second, third)) ? S_OK : E_FAIL;
}

// ---- Writing ----

HRESULT VekDftGenGVSOverloadGenRequest::AppendAttributeDescriptions(
    const VekListValVekIDftGenGVSAttributeDescription& descriptions) {
  descriptions_.Append(descriptions);
  return S_OK;
}

template <class Describe>
HRESULT VekDftGenGVSOverloadQuery::Set(const VekUnicodeString& name, Describe describe) {
  if (!reader_) return E_FAIL;
  VekIDftGenGVSAttributeDescription_var description;
  if (FAILED(describe(description.Receive())) || !description) return E_INVALIDARG;
  RemoveAttribute(name);
  descriptions_.Append(description);
  return S_OK;
}

HRESULT VekDftGenGVSOverloadQuery::SetIntegerAttribute(const VekUnicodeString& name, int value) {
  return Set(name, [&](auto** out) { return reader_->CreateIntegerDescription(name, value, out); });
}
HRESULT VekDftGenGVSOverloadQuery::SetTextAttribute(const VekUnicodeString& name,
                                                    const VekUnicodeString& value) {
  return Set(name, [&](auto** out) { return reader_->CreateTextDescription(name, value, out); });
}
HRESULT VekDftGenGVSOverloadQuery::SetRealAttribute(const VekUnicodeString& name, double value) {
  return Set(name, [&](auto** out) { return reader_->CreateRealDescription(name, value, out); });
}
HRESULT VekDftGenGVSOverloadQuery::SetTripleAttribute(const VekUnicodeString& name, int first, int second,
                                                      int third) {
  return Set(name,
             [&](auto** out) { return reader_->CreateTripleDescription(name, first, second, third, out); });
}

HRESULT VekDftGenGVSOverloadQuery::RemoveAttribute(const VekUnicodeString& name) {
  int position = Locate(name);
  if (!position) return S_FALSE;
  descriptions_.RemovePosition(position);
  return S_OK;
}

HRESULT VekDftGenGVSOverloadQuery::RemoveAllAttributes() {
  descriptions_.RemoveAll();
  return S_OK;
}
