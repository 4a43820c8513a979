// Which criteria of the element filter apply to one 3D element.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_protocol.h"

// Keeps the criteria that are switched off, one bit each, so a new list has all of them active.
class VekDftGenFilterCriteriaList {
 public:
  // E_INVALIDARG for null.
  HRESULT BuildFromLoadDependency(VekIDftGenLoadDependency* dependency);

  bool GetFilterCriterionActivation(VekDftGenFilterCriterion criterion) const {
    return !(deactivated_ & Bit(criterion));
  }
  void SetFilterCriterionActivation(VekDftGenFilterCriterion criterion, bool active) {
    // Switching off criterion 3 sets bit 3, which turns 0 into 8; switching it on again clears
    // just that bit.
    deactivated_ = active ? deactivated_ & ~Bit(criterion) : deactivated_ | Bit(criterion);
  }
  bool IsThereAFilterCriterionActivated() const { return deactivated_ != kAll; }
  bool IsThereAFilterCriterionDeactivated() const { return deactivated_ != 0; }

  bool operator==(const VekDftGenFilterCriteriaList&) const = default;

 private:
  // kAll has the lowest 12 bits set, 4095. Criteria must stay below kCount, or the comparison with
  // kAll no longer holds.
  static constexpr unsigned kCount = 12, kAll = (1u << kCount) - 1;
  static unsigned Bit(int criterion) { return 1u << criterion; }

  unsigned deactivated_ = 0;
};
