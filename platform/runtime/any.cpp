/*
 * Reads the stored value as the kind that the caller asks for. The whole numbers go through
 * GetDouble, which costs no digits, since a double holds each 16-bit and 32-bit integer exactly.
 */
#include "platform/runtime/any.h"

#include <cmath>
#include <limits>

HRESULT CORBAAny::GetDouble(double& value) const {
  if (auto* number = std::get_if<std::int16_t>(&value_))
    value = *number;
  else if (auto* number = std::get_if<std::int32_t>(&value_))
    value = *number;
  else if (auto* number = std::get_if<double>(&value_))
    value = *number;
  else
    return E_FAIL;
  return S_OK;
}

template <class Integer>
static HRESULT GetWhole(const CORBAAny& any, Integer& value) {
  double number = 0;
  // Tested before the cast, which is undefined out of range. 2.5 fails the comparison with its
  // whole part, and so does NaN, which equals nothing; 70000 fails the range of a short, and
  // infinity that of both types.
  if (FAILED(any.GetDouble(number)) || number != std::trunc(number) ||
      number < std::numeric_limits<Integer>::min() || number > std::numeric_limits<Integer>::max())
    return E_FAIL;
  value = static_cast<Integer>(number);
  return S_OK;
}
HRESULT CORBAAny::GetShort(std::int16_t& value) const {
  return GetWhole(*this, value);
}
HRESULT CORBAAny::GetLong(std::int32_t& value) const {
  return GetWhole(*this, value);
}

HRESULT CORBAAny::GetString(VekUnicodeString& text) const {
  if (auto* value = std::get_if<VekUnicodeString>(&value_)) {
    text = *value;
    return S_OK;
  }
  return E_FAIL;
}

HRESULT CORBAAny::GetObject(VekBaseUnknown_var& object) const {
  if (auto* value = std::get_if<VekBaseUnknown_var>(&value_)) {
    object = *value;
    return S_OK;
  }
  return E_FAIL;
}
