// For whoever asks the coordinate services for thousands of points of one broken view, or for where they lay
// once.
#pragma once

#include <memory>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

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

// The breaks of a view as numbers to keep: some also when there are none.
VekRawColldouble VekWriteBreaks(VekBaseUnknown* view);
// How far they moved what would lie at this point without them.
VekMathVector2D VekGetMoveByBreaks(const VekRawColldouble& written, const VekMathPoint2D& unbroken);
