// The attributes of one feature as plain values, by name.
#pragma once

#include "platform/features/feature.h"

class VekFeature;
namespace vek {
class AttributeKey;
}

// Cheap to make, one for each use: VekFields(view).GetDouble("Scale", 1). Reading a missing or unset
// attribute answers `otherwise`; writing adds an attribute that is missing.
class VekFields {
 public:
  explicit VekFields(VekBaseUnknown* feature);

  bool Has(const char* name) const { return Find(name) != nullptr; }
  bool IsSet(const char* name) const { return FindSet(name) != nullptr; }
  void Unset(const char* name) const;
  void Remove(const char* name) const;

  int GetInteger(const char* name, int otherwise = 0) const;
  double GetDouble(const char* name, double otherwise = 0) const;
  bool GetBoolean(const char* name, bool otherwise = false) const;
  VekUnicodeString GetString(const char* name, const VekUnicodeString& otherwise = "") const;
  VekRawColldouble GetDoubles(const char* name) const;
  // A link or component; null when there is none.
  VekISpecObject_var GetFeature(const char* name, int position = 0) const;
  VekListValVekISpecObject_var GetFeatures(const char* name) const;

  HRESULT SetInteger(const char* name, int value) const;
  HRESULT SetDouble(const char* name, double value) const;
  HRESULT SetBoolean(const char* name, bool value) const;
  HRESULT SetString(const char* name, const VekUnicodeString& value) const;
  HRESULT SetDoubles(const char* name, const VekRawColldouble& values) const;
  // A link; null empties it.
  HRESULT SetLink(const char* name, VekBaseUnknown* feature) const;
  // Appends to a list, as a component or a link, whichever the attribute holds.
  HRESULT AddFeature(const char* name, VekBaseUnknown* feature) const;

 private:
  vek::AttributeKey* Find(const char* name) const;
  vek::AttributeKey* FindSet(const char* name) const;  // null when it has no value
  vek::AttributeKey* FindOrAdd(const char* name, int kind, bool list = false) const;

  const VekBaseUnknown_var object_;
  VekFeature* const feature_;  // the same; null for what is no feature
};
