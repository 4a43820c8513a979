// What comes before anything is generated: it finds the requests of a view, leaves out what the view cannot
// show, and loads the representations of the others as far as needed.
#pragma once

#include <vector>

#include "loading/item_filter.h"
#include "loading/representation_loader.h"
#include "loading/request_scan.h"

class LoadingPass {
 public:
  // All must outlive the pass. The mask says what leaves something out, as VekDrwFilter::Mask.
  LoadingPass(const ModelEntries& entries, const RetrievedView& view, RequestTree& requests, ContentBox& box,
              int filterMask)
      : entries_(entries), view_(view), requests_(requests), box_(box), filter_(view, box, filterMask) {}

  // Answers what it went through, one for each link; the places of the requests are new ones. Several
  // workspace filters can be one source.
  std::vector<ScannedRequest> Run(const LoadingNeed& need, bool joinsFilters);
  // For those who then need more: the items stay, only their representations are filtered and loaded anew.
  void Load(const LoadingNeed& need);

  // The requests that depend on representations.
  std::vector<VekDrwSelectiveLoadingItem>& GetItems() { return items_; }
  bool IsTooSmall(VekIDftGenUpdateBufferNode& place) { return filter_.IsTooSmall(place); }

 private:
  bool UsesFilter(const LoadingNeed& need) const;
  bool StopsAtDetail(const LoadingNeed& need) const;

  const ModelEntries& entries_;
  const RetrievedView& view_;
  RequestTree& requests_;
  ContentBox& box_;
  ItemFilter filter_;
  std::vector<VekDrwSelectiveLoadingItem> items_;
  RepLoadingModes modes_;
};
