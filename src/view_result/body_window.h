// A window for who develops the library: the bodies of a view, as the computer of its lines gets them.
#pragma once

#include "computation/body_record.h"
#include "preprocessing/solid_record.h"

class BodyWindow {
 public:
  // It opens in a development stage alone, while DRW_GEN_VISUAL_DEBUG is on.
  BodyWindow();
  void Add(const HlrBodyInput& input);
  void Show();

 private:
  OwnedRep bodies_;  // empty when it stays closed
};
