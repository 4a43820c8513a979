// Script values, and the base of scripting objects.
#pragma once

#include <vector>

#include "platform/runtime/any.h"
#include "platform/runtime/lists.h"

// A text: 16-bit characters up to a zero. The receiver deletes it.
using BSTR = char16_t*;

// A yes or no.
using VARIANT_BOOL = std::uint16_t;
inline constexpr VARIANT_BOOL VARIANT_TRUE = 65535;
inline constexpr VARIANT_BOOL VARIANT_FALSE = 0;

// A value: number, text or object.
struct VARIANT : CORBAAny {
  using CORBAAny::CORBAAny;
};

struct SAFEARRAY {
  std::vector<VARIANT> values;
};

// A new array, which the caller deletes, and its length; null and 0 for an empty one. E_INVALIDARG without an
// array.
HRESULT ConvertToVariantArray(SAFEARRAY* array, VARIANT** out, int& count);
// The number of values in the array, which can be more than the buffer takes: no more than `size` are
// written. A value that is no number becomes 0.
int ConvertSafeArrayVariant(SAFEARRAY* array, double* buffer, int size);
int ConvertSafeArrayVariant(SAFEARRAY* array, int* buffer, int size);
inline CORBAAny BuildAnyFromVariant(const VARIANT& value) {
  return value;
}
// E_FAIL when the value is no object.
HRESULT ConvertVariant(const VARIANT& value, VekBaseUnknown_var& object);
// Appends the objects of the array; the number of them.
int ConvertVariant(SAFEARRAY* array, VekListValVekBaseUnknown_var& objects);
// New arrays, which the receiver deletes.
SAFEARRAY* BuildSafeArrayVariant(const VekListValVekBaseUnknown_var& objects, int count);
SAFEARRAY* BuildSafeArrayVariant(const double* values, int count);

// Any object has these for scripts.
class VekIABase : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIABase)
  virtual HRESULT get_Application(VekIABase** application) = 0;
  virtual HRESULT get_Parent(VekIABase** parent) = 0;
  virtual HRESULT get_Name(BSTR* name) = 0;
  // Messages call the object so.
  virtual HRESULT put_Name(const char16_t* name) = 0;
  // What the object consists of, one by one: a product of its parts. Fails after the last one.
  //   id   the number of the item, from 1 on, or its name
  virtual HRESULT GetItem(const VARIANT& id, VekIABase** item) = 0;
};
VEK_HANDLES(VekIABase);
// Whoever asks an object for this asks for its scripting face.
using VekBaseDispatch = VekIABase;

// Leads from an object to its scripting object and back.
class VekIBaseAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBaseAccess)
  virtual HRESULT GetScriptingObject(VekIABase** object) = 0;
  virtual HRESULT GetObject(VekBaseUnknown** object) = 0;
};
VEK_HANDLES(VekIBaseAccess);

// Base of scripting extensions: answers the operations that all of them share, for the object that it
// extends. The name is the object's alias; there is no application, parent or item to hand out.
class VekBaseObject : public virtual VekIABase {
  VEK_COMPONENT(VekBaseObject)
 public:
  HRESULT get_Application(VekIABase** application) override { return E_NOTIMPL; }
  HRESULT get_Parent(VekIABase** parent) override { return E_NOTIMPL; }
  HRESULT get_Name(BSTR* name) override;
  HRESULT put_Name(const char16_t* name) override;
  HRESULT GetItem(const VARIANT& id, VekIABase** item) override;
};

// Operations that refuse say why, so that the author of the script hears it: the last reason counts. Whoever
// calls one for a script takes the reason before, and forgets it, and again when it failed. Empty when there
// is none.
void VekExplainRefusal(const VekUnicodeString& reason);
VekUnicodeString VekTakeRefusal();
// Whether that holds. If not, the reason is that the script hears: "the side must be 0 or 1".
bool VekDemand(bool holds, const char* otherwise);

// Around each operation of a scripting interface, with its number there.
void ExitBeforeCall(VekBaseUnknown* object, int operation);
void ExitAfterCall(VekBaseUnknown* object, int operation, HRESULT answer);
// How many operations returned so far.
int VekGetNumberOfScriptCalls();
