#include "requests/specifications.h"

#include "platform/features/services.h"
#include "requests/held_values.h"

VEK_EXTENSION(VekDftGenSymbolicRepresentationSpecificationImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenSymbolicRepresentationSpecificationImpl, VekIDftGenSymbolicRepresentationSpecification)
VEK_EXTENSION(VekDftGenGeomSpecificationImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenGeomSpecificationImpl, VekIDftGenGeomSpecification)

template <class T>
static HRESULT Assign(T& to, const T& from) {
  to = from;
  return S_OK;
}

// ---- Symbolic representations ----

using Symbol = VekDftGenSymbolicRepresentationSpecificationImpl;
using Texts = VekListValVekUnicodeString;

HRESULT Symbol::SetKindFlag(bool flag) {
  return SetKind(flag ? VekDftGenSRType::kPermanent : VekDftGenSRType::kTemporary);
}
HRESULT Symbol::GetKindFlag(bool& flag) {
  if (kind_ == VekDftGenSRType::kPermanent) return Assign(flag, true);
  kind_ = VekDftGenSRType::kTemporary;
  return E_FAIL;
}
HRESULT Symbol::SetKind(int kind) {
  return Assign(kind_, kind);
}
HRESULT Symbol::GetKind(int& kind) {
  return Assign(kind, kind_);
}

HRESULT Symbol::SetFirstText(const VekUnicodeString& text) {
  return Assign(firstText_, text);
}
HRESULT Symbol::GetFirstText(VekUnicodeString& text) {
  return Assign(text, firstText_);
}
HRESULT Symbol::SetSecondText(const VekUnicodeString& text) {
  return Assign(secondText_, text);
}
HRESULT Symbol::GetSecondText(VekUnicodeString& text) {
  return Assign(text, secondText_);
}
HRESULT Symbol::SetFirstTextList(const Texts& texts) {
  return Assign(firstTexts_, texts);
}
HRESULT Symbol::GetFirstTextList(Texts& texts) {
  return Assign(texts, firstTexts_);
}
HRESULT Symbol::SetSecondTextList(const Texts& texts) {
  return Assign(secondTexts_, texts);
}
HRESULT Symbol::GetSecondTextList(Texts& texts) {
  return Assign(texts, secondTexts_);
}

HRESULT Symbol::SetReference(VekBaseUnknown* object) {
  return held::Keep(object, reference_);
}
HRESULT Symbol::GetReference(VekBaseUnknown** object) {
  return held::Give(reference_, object);
}
HRESULT Symbol::SetObject2D(VekBaseUnknown* object) {
  return held::Keep(object, object2D_);
}
HRESULT Symbol::GetObject2D(VekBaseUnknown** object) {
  return held::Give(object2D_, object);
}
HRESULT Symbol::DeleteObject2D() {
  if (!object2D_) return E_FAIL;
  HRESULT deleted = VekDibProtectedServices::DeleteSpecAndConnection(object2D_);
  object2D_ = nullptr;
  return SUCCEEDED(deleted) ? S_OK : E_FAIL;
}

// ---- Points and curves ----

using Shape = VekDftGenGeomSpecificationImpl;

HRESULT Shape::SetGeometry(VekGeometry* geometry) {
  return held::Keep(geometry, geometry_);
}
HRESULT Shape::GetGeometry(VekGeometry** geometry) {
  return held::GiveIntoNull(geometry_, geometry);
}
HRESULT Shape::RemoveGeometry() {
  if (!geometry_) return S_FALSE;
  VekGeoFactory_var container = geometry_->GetContainer(0, 8);
  if (container) container->Remove(geometry_, 1);
  geometry_ = nullptr;
  return container ? S_OK : E_FAIL;
}

HRESULT Shape::SetFirstReference(VekBaseUnknown* object) {
  return held::Keep(object, firstReference_);
}
HRESULT Shape::GetFirstReference(VekBaseUnknown** object) {
  return held::GiveIntoNull(firstReference_, object);
}
HRESULT Shape::SetSecondReference(VekBaseUnknown* object) {
  return held::Keep(object, secondReference_);
}
HRESULT Shape::GetSecondReference(VekBaseUnknown** object) {
  return held::GiveIntoNull(secondReference_, object);
}

HRESULT Shape::SetVisuProperties(const VekVisPropertiesValues* properties) {
  return held::Keep(properties, properties_);
}
HRESULT Shape::GetVisuProperties(VekVisPropertiesValues** properties) {
  return held::GiveIntoNull(properties_, properties);
}
HRESULT Shape::SetOption(int option) {
  return Assign(option_, option);
}
HRESULT Shape::GetOption(int& option) {
  return Assign(option, option_);
}
