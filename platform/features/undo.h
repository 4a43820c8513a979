// What a transaction keeps of the features that it changes. Inside this service only.
#pragma once

#include <optional>

#include "platform/features/feature_object.h"

namespace vek {

// One step from the present state of a list to its other one.
struct ListStep {
  int index;
  bool takesOut;                // the element that lies there
  std::optional<Value> putsIn;  // in its place
};

// The other state of one feature: that before the transaction, or once it was undone that behind it.
struct FeatureChange {
  explicit FeatureChange(VekFeature& feature);
  ~FeatureChange();

  struct SavedAttribute {
    AttributeKey* key;
    std::optional<Attribute> attribute;  // none: the feature had not written it
    // Of a long list in which few elements changed: how to get there, in place of its value.
    std::vector<ListStep> steps;
  };
  SavedAttribute* Find(const AttributeKey* key);
  // What may lead to other features, of all that Swap exchanges.
  void Disconnect();
  void Connect();
  void Swap();

  VekHandle<VekFeature> feature;
  bool isPresent, isUpToDate, mustBuild;  // a feature that the transaction made is not present before
  int stamp;
  VekUnicodeString displayName;
  std::vector<SavedAttribute> attributes;  // those that changed
  std::unique_ptr<EarlyBlock> block;
  bool hasBlock = false;  // the early fields changed, too

 private:
  template <class Function>
  void ForEachLead(Function function);
  void SwapElements(SavedAttribute& saved);
};

// Features tell it of each change before they make it.
class UndoLog {
 public:
  static void KeepAttribute(VekFeature& feature, AttributeKey* key);
  // The same for a list in which one element goes, comes, or makes room for another: users change thousands
  // one by one, and each transaction must not keep all of them.
  static void KeepElement(VekFeature& feature, AttributeKey* list, int index, bool goes, bool comes);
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
