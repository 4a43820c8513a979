#include "platform/runtime/scripting.h"

#include "platform/runtime/documents.h"

VEK_EXTENSION(VekBaseObject, VekStandalone)
VEK_ANSWERS(VekBaseObject, VekIABase)

HRESULT ConvertToVariantArray(SAFEARRAY* array, VARIANT** out, int& count) {
  if (!array || !out) return E_INVALIDARG;
  count = static_cast<int>(array->values.size());
  *out = count ? new VARIANT[count] : nullptr;
  std::copy(array->values.begin(), array->values.end(), *out);
  return S_OK;
}

template <class Number, HRESULT (CORBAAny::*get)(Number&) const>
static int CopyNumbers(SAFEARRAY* array, Number* buffer, int size) {
  if (!array) return 0;
  int count = static_cast<int>(array->values.size());
  for (int i = 0; buffer && i < std::min(count, size); ++i) {
    buffer[i] = 0;
    (array->values[i].*get)(buffer[i]);
  }
  return count;
}
int ConvertSafeArrayVariant(SAFEARRAY* array, double* buffer, int size) {
  return CopyNumbers<double, &CORBAAny::GetDouble>(array, buffer, size);
}
int ConvertSafeArrayVariant(SAFEARRAY* array, int* buffer, int size) {
  return CopyNumbers<int, &CORBAAny::GetLong>(array, buffer, size);
}

HRESULT ConvertVariant(const VARIANT& value, VekBaseUnknown_var& object) {
  return value.GetObject(object);
}

int ConvertVariant(SAFEARRAY* array, VekListValVekBaseUnknown_var& objects) {
  int before = objects.Size();
  if (!array) return 0;
  for (const VARIANT& value : array->values) {
    VekBaseUnknown_var object;
    if (SUCCEEDED(value.GetObject(object))) objects.Append(object);
  }
  return objects.Size() - before;
}

SAFEARRAY* BuildSafeArrayVariant(const VekListValVekBaseUnknown_var& objects, int count) {
  auto* array = new SAFEARRAY;
  for (int i = 1; i <= std::min(count, objects.Size()); ++i) array->values.emplace_back(objects[i]);
  return array;
}

SAFEARRAY* BuildSafeArrayVariant(const double* values, int count) {
  auto* array = new SAFEARRAY;
  for (int i = 0; i < count; ++i) array->values.emplace_back(values[i]);
  return array;
}

HRESULT VekBaseObject::get_Name(BSTR* name) {
  VekIAlias_var object = this;
  if (!name) return E_INVALIDARG;
  if (!object) return E_FAIL;
  object->GetAlias().ConvertToBSTR(name);
  return S_OK;
}

HRESULT VekBaseObject::put_Name(const char16_t* name) {
  VekIAlias_var object = this;
  if (!object) return E_FAIL;
  object->SetAlias(VekUnicodeString().BuildFromBSTR(name));
  return S_OK;
}

HRESULT VekBaseObject::GetItem(const VARIANT&, VekIABase**) {
  VekExplainRefusal("it consists of nothing that scripts could use");
  return E_NOTIMPL;
}

static thread_local VekUnicodeString theRefusal;
void VekExplainRefusal(const VekUnicodeString& reason) {
  theRefusal = reason;
}
VekUnicodeString VekTakeRefusal() {
  return std::exchange(theRefusal, {});
}
bool VekDemand(bool holds, const char* otherwise) {
  if (!holds) VekExplainRefusal(otherwise);
  return holds;
}

static int theReturnedCalls = 0;
void ExitBeforeCall(VekBaseUnknown*, int) {}
void ExitAfterCall(VekBaseUnknown*, int, HRESULT) {
  ++theReturnedCalls;
}
int VekGetNumberOfScriptCalls() {
  return theReturnedCalls;
}
