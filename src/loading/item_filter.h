// Tells which of the requests that a view leads to it can show at all.
#pragma once

#include <memory>
#include <vector>

#include "loading/content_box.h"
#include "loading/element_filter.h"
#include "preprocessing/selective_loading.h"

class ItemFilter {
 public:
  using Items = std::vector<VekDrwSelectiveLoadingItem>;
  // The mask says what leaves something out, as VekDrwFilter::Mask. View and box must outlive the filter.
  ItemFilter(const RetrievedView& view, ContentBox& box, int mask);
  ~ItemFilter();

  bool Uses(int mask) const { return mask_ & mask; }
  bool IsActive() const { return mask_ != 0; }
  // Every item, and each of its conditions, gets its status.
  void Filter(Items& items);
  // Whether what stands there is too small to be seen.
  bool IsTooSmall(VekIDftGenUpdateBufferNode& place);

 private:
  VekDrwFilter& GetFilter();
  // False when there is nothing to be looked at.
  bool Add(VekDrwSelectiveLoadingCondition& condition, const VekDrwSelectiveLoadingItem& item);
  int ReadStatus(Items& items, double tolerance);
  void ReadStatus(VekDrwSelectiveLoadingCondition& condition, const VekDrwFilteredElement& element,
                  double tolerance);

  const RetrievedView& view_;
  ContentBox& box_;
  int mask_;
  std::unique_ptr<VekDrwFilter> filter_;  // made when it is first needed
};
