// For whoever asks the coordinate services for thousands of points of one broken view.
#pragma once

#include <memory>

#include "platform/runtime/components.h"

// While it lives, the breaks of this view are read once for all who ask. They must not change meanwhile.
class VekReadBreaksOnce {
 public:
  explicit VekReadBreaksOnce(VekBaseUnknown* view);
  VekReadBreaksOnce(const VekReadBreaksOnce&) = delete;
  ~VekReadBreaksOnce();

 private:
  struct Outer;
  std::unique_ptr<Outer> outer_;
};
