// Features that a walk needs soon.
#pragma once

#include <array>

#include "platform/features/feature.h"

class VekFeature;

// A few features out of thousands through which somebody walks. They come from memory all at once, while one
// by one each would keep the walk waiting, and each that it leads to. Nothing but time depends on them.
class VekFeaturesAhead {
 public:
  static constexpr int kMost = 16;
  // Those in a list of this feature, from this position on.
  VekFeaturesAhead(VekBaseUnknown* feature, const char* list, int from);
  // What an attribute of each leads to.
  VekFeaturesAhead Follow(const char* attribute) const;
  VekFeaturesAhead GetFathers() const;
  // The elements of a short list of numbers.
  void FetchNumbers(const char* attribute) const;

 private:
  VekFeaturesAhead() = default;
  void Add(VekFeature* feature);
  void FetchWhatTheyHold() const;

  std::array<VekFeature*, kMost> features_;
  int size_ = 0;
};
