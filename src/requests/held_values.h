// How the objects of a generation keep what they are given, and hand it out.
//
// Objects are counted, values copied in and out. Getters leave their output alone when they fail.
#pragma once

#include <optional>

#include "platform/runtime/components.h"

namespace held {

template <class T>
HRESULT Keep(T* object, VekHandle<T>& member) {
  member = object;
  return S_OK;
}
template <class T>
HRESULT Keep(const T* value, std::optional<T>& member) {
  if (value)
    member = *value;
  else
    member.reset();
  return S_OK;
}

template <class T>
HRESULT Give(const VekHandle<T>& member, T** out) {
  if (!out) return E_INVALIDARG;
  return member ? member.GiveTo(out) : E_FAIL;
}
template <class T>
HRESULT Give(const std::optional<T>& member, T** out) {
  if (!out) return E_INVALIDARG;
  if (!member) return E_FAIL;
  *out = new T(*member);
  return S_OK;
}

// For getters that also refuse an output which already points to something.
template <class Member, class T>
HRESULT GiveIntoNull(const Member& member, T** out) {
  return out && !*out ? Give(member, out) : E_INVALIDARG;
}

}  // namespace held
