// Goes from the links of a view down to the representations that it shows, before any of them is loaded.
#pragma once

#include <optional>
#include <vector>

#include "loading/content_box.h"
#include "loading/detail_extent.h"
#include "loading/request_tree.h"
#include "preprocessing/selective_loading.h"

// A request and what is below it, as far as somebody went.
struct ScannedRequest {
  VekIDftGenRequestWithMatrix_var request;
  VekDftGenContext_var context;  // that of its place
  VekIDftGenUpdateBufferNode_var place;
  std::optional<std::vector<ScannedRequest>> below;
};

class RequestScan {
 public:
  RequestScan(const ModelEntries& entries, const RetrievedView& view, RequestTree& requests, ContentBox& box)
      : entries_(entries), view_(view), requests_(requests), box_(box) {}

  // Representations beyond it are passed over.
  void LimitTo(const DetailExtent& detail) { detail_ = detail; }
  // False when nothing was found that could be loaded. Several workspace filters can be one source.
  bool Run(bool joinsFilters);

  std::vector<ScannedRequest> found;              // one for each link, or one for all of them
  std::vector<VekDrwSelectiveLoadingItem> items;  // the requests that depend on representations

 private:
  using Request = VekIDftGenRequestWithMatrix;
  using Node = VekIDftGenUpdateBufferNode;
  // Where the requests begin. The request is null when the link leads to none.
  struct Entry {
    VekIDftGenRequestWithMatrix_var request;
    VekDftGenContext_var context;
  };

  std::vector<Entry> EnterLinks(bool joinsFilters) const;
  Entry EnterLink(VekIDftLinkableObject* link) const;
  VekBaseUnknown_var JoinFilters() const;
  VekMathTransformation FindPlacement(VekIDftLinkableObject* link) const;
  VekIPrdObject_var FindReferenceProduct() const;
  VekIDftGenRequestWithMatrix_var CreateRequest(VekBaseUnknown* object,
                                                const VekListValVekIPrdObject_var& path,
                                                const VekMathTransformation* placement, bool isTool) const;

  bool Scan(Request* request, Request* parent, VekDftGenContext* context, Node* placeOfParent,
            std::vector<ScannedRequest>& level);
  bool ScanBelow(Request* request, VekDftGenContext* context, VekDftGenContext* ofObject, Node* place,
                 std::vector<ScannedRequest>& below);
  bool AddItem(Request* request, VekDftGenContext* context, Node* place,
               const VekListValVekIDftGenLoadDependency_var& dependencies);
  bool IsBeyondDetail(VekBaseUnknown* object, const VekDftGenContext& context);

  const ModelEntries& entries_;
  const RetrievedView& view_;
  RequestTree& requests_;
  ContentBox& box_;
  std::optional<DetailExtent> detail_;
  int depth_ = 0;  // for traces
};
