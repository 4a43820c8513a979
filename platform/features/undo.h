// What a transaction keeps of the features that it changes.
#pragma once

#include <optional>

#include "platform/features/feature_object.h"

namespace vek {

// The other state of one feature: that before the transaction, or once it was undone that behind it.
struct FeatureChange {
  explicit FeatureChange(VekFeature& feature);
  ~FeatureChange();

  struct SavedAttribute {
    AttributeKey* key;
    std::optional<Attribute> attribute;  // none: the feature had not written it
  };
  void Swap();

  VekHandle<VekFeature> feature;
  bool isPresent, isUpToDate, mustBuild;  // a feature that the transaction made is not present before
  int stamp;
  VekUnicodeString displayName;
  std::vector<SavedAttribute> attributes;  // those that changed
  std::unique_ptr<EarlyBlock> block;
  bool hasBlock = false;  // the early fields changed, too
};

// Features tell it of each change before they make it.
class UndoLog {
 public:
  static void KeepAttribute(VekFeature& feature, AttributeKey* key);
  static void KeepFields(VekFeature& feature);
  // Names, stamps, and whether the feature is there.
  static void KeepState(VekFeature& feature);
  // The same for the mark alone, which also changes when somebody only asks for it: undo survives that.
  static void KeepMark(VekFeature& feature);
  // A new feature: nothing else needs to be kept of it.
  static void KeepCreation(VekFeature& feature);
  // Before a container dies.
  static void Forget(const VekFeatureContainer* container);
};

}  // namespace vek
