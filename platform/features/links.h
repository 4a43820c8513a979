// External links: how they find their targets, and who hears of them. Inside this service only.
#pragma once

#include "platform/features/feature_object.h"

namespace vek {

// Nothing when the object is null, or no member of a container.
Value LinkToObject(VekBaseUnknown* object);
VekBaseUnknown_var FindTarget(VekFeature& holder, const Value& link, bool mayOpen);
VekBaseUnknown_var FindTarget(VekDocument& document, const ExternalLink& link);

// The change of one external link: listeners hear of it before, when it is made, and behind.
class LinkChange {
 public:
  LinkChange(VekFeature& feature, const AttributeKey& key, const Value& old, const Value& next);
  void Done();

 private:
  using Call = void (VekOsmLinkListener::*)(VekOsmLinkEvent&);
  void Tell(Call call);

  enum { None, Solved, Rerouted, Unsolved } kind_;
  std::vector<VekHandle<VekOsmLinkListener>> listeners_;
  VekOsmLinkEvent event_;
};

}  // namespace vek
