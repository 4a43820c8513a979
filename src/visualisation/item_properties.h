// Visual properties of generated items.
#pragma once

#include "platform/visualisation/properties.h"

class VekEarlyGenItemExtIVisProperties {
 public:
  // Not there yet: every item reads its properties by itself.
  static void BeginPropertyCache(const VekIVisProperties_var& item) {}
};
