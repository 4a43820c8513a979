// Which of the twelve generation filters apply to one 3D element.
#pragma once

#include "platform/drafting/generation_protocol.h"

// Keeps one bit for each deactivated criterion, so a new list with mask 0 has all twelve active.
// Building it from a load dependency asks for one criterion after another and sets or clears its
// bit, and the two summary questions only compare the whole mask.
class VekDftGenFilterCriteriaList {
 public:
  HRESULT BuildFromLoadDependency(VekIDftGenLoadDependency* dependency) {
    if (!dependency) return E_INVALIDARG;
    bool active = false;
    for (int criterion = 0; criterion < kCount; ++criterion) {
      dependency->GetFilterCriterionActivation(VekDftGenFilterCriterion(criterion), active);
      SetFilterCriterionActivation(VekDftGenFilterCriterion(criterion), active);
    }
    return S_OK;
  }

  bool GetFilterCriterionActivation(VekDftGenFilterCriterion criterion) const {
    return !(inactive_ & Bit(criterion));
  }
  void SetFilterCriterionActivation(VekDftGenFilterCriterion criterion, bool active) {
    inactive_ = active ? inactive_ & ~Bit(criterion) : inactive_ | Bit(criterion);
  }
  bool IsThereAFilterCriterionActivated() const { return inactive_ != kAll; }
  bool IsThereAFilterCriterionDeactivated() const { return inactive_ != 0; }

 private:
  static constexpr int kCount = 12;
  // The twelve low bits, 4095. A mask equal to this means that no criterion is left active.
  static constexpr unsigned kAll = (1u << kCount) - 1;
  static unsigned Bit(VekDftGenFilterCriterion criterion) { return 1u << (criterion & 31); }

  unsigned inactive_ = 0;
};
