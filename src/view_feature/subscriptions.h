// Whom a view listens to: changes of its links, of how representations are loaded, and of its make-up.
#pragma once

#include "links/link_listeners.h"

class Subscriptions {
 public:
  // Again and again does no harm, nor does an end without beginning.
  void Begin(VekBaseUnknown* viewFeature);
  void End(VekBaseUnknown* viewFeature);

 private:
  VekIDftGenListener_var repModeListener_, linksListener_;
  bool observesMakeUp_ = false;
};
