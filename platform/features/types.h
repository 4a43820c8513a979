// Feature types, flattened: with the attributes of their bases. Inside this service only.
#pragma once

#include "platform/features/services.h"
#include "platform/features/values.h"

namespace vek {

struct TypeAttribute {
  AttributeKey* key;
  Value value;  // what getters answer while nobody wrote it
  bool isUnset, isInput;
  int count;
  std::string made;
  int field;
};

class FeatureType {
 public:
  // Null for a type that nobody registered.
  static FeatureType* Find(const std::string& name);
  // Made when it is not known yet: what it declares may come later, or never.
  static FeatureType* Get(const std::string& name);

  void Add(const VekFeatureType& declaration);
  // Those of the base come first. The order in which features list their components.
  const std::vector<TypeAttribute>& Attributes();
  const TypeAttribute* Find(const VekISpecAttrKey* key);
  const TypeAttribute* FindByName(std::string_view name);
  // Behaviour of an early type, its base's where it has none itself.
  VekOsmEarlyEmulator* Emulator() const;
  VekFeature* StartUp();

  std::string name, catalog, label;
  bool isRegistered = false;
  VekOsmEarlyEmulator* emulator = nullptr;
  VekObjectKind *plainKind, *earlyKind;

 private:
  explicit FeatureType(const std::string& name);

  FeatureType* base_ = nullptr;
  std::vector<VekDeclaredAttribute> declared_;
  std::vector<TypeAttribute> attributes_;  // of generation_
  unsigned generation_ = 0;
  VekHandle<VekFeature> startUp_;
};

}  // namespace vek
