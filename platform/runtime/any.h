// One value of any kind: what properties and scripts hand over.
#pragma once

#include <variant>

#include "platform/runtime/components.h"

class CORBAAny {
 public:
  CORBAAny() = default;
  CORBAAny(std::int16_t value) : value_(value) {}
  CORBAAny(std::int32_t value) : value_(value) {}
  CORBAAny(double value) : value_(value) {}
  CORBAAny(const char* text) : value_(VekUnicodeString(text)) {}
  CORBAAny(const VekUnicodeString& text) : value_(text) {}
  CORBAAny(VekBaseUnknown* object) : value_(VekBaseUnknown_var(object)) {}
  template <class T>
  CORBAAny(const VekHandle<T>& object) : value_(VekBaseUnknown_var(object)) {}

  // E_FAIL, with the output unchanged, when the value is of no fitting kind. Numbers fit each other as long
  // as nothing is lost; a text is never a number.
  HRESULT GetShort(std::int16_t& value) const;
  HRESULT GetLong(std::int32_t& value) const;
  HRESULT GetDouble(double& value) const;
  HRESULT GetString(VekUnicodeString& text) const;
  HRESULT GetObject(VekBaseUnknown_var& object) const;
  bool IsEmpty() const { return value_.index() == 0; }

 private:
  std::variant<std::monostate, std::int16_t, std::int32_t, double, VekUnicodeString, VekBaseUnknown_var>
      value_;
};
