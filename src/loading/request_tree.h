// The generation requests of one retrieval. One leads to others, and each stands at its place in the product.
#pragma once

#include <vector>

#include "interfaces/view_links.h"
#include "loading/model_entries.h"
#include "loading/retrieved_view.h"
#include "platform/drafting/generation_protocol.h"

class RequestTree {
 public:
  using Request = VekIDftGenRequestWithMatrix;
  using Node = VekIDftGenUpdateBufferNode;
  using Requests = VekListValVekIDftGenRequestWithMatrix_var;

  // The view must outlive the tree.
  RequestTree(const ModelEntries& entries, const RetrievedView& view);

  // For all who ask requests.
  VekIDftGenRequestFactory* GetFactory() const { return factory_; }
  VekIDftGenUpdateBufferTree& GetPlaces() const { return *places_; }
  VekIDftGenUpdateBufferNode_var GetRoot() const;

  // Those that a request leads to. They stand at no place yet.
  Requests ListBelow(Request* request, VekDftGenContext* context) const;
  // Puts a request at its place, which is found faster below that of its parent; both may be null. Null when
  // the product has no such place. A request is drawn as its parent unless its style says otherwise.
  VekIDftGenUpdateBufferNode_var Add(Request* request, Request* parent, Node* placeOfParent);
  VekIDftGenUpdateBufferNode_var AddPlace(const VekListValVekIPrdObject_var& path, Node* start);
  // All that a request leads to, down to the last. The list gets the new ones.
  void AddAllBelow(Request* request, VekDftGenContext* context, Node* place,
                   std::vector<VekIDftGenRequestWithMatrixInternal_var>& added, int depth = 0);

 private:
  VekIDftGenUpdateBufferNode_var FindPlace(Request* request, Node* start);

  const RetrievedView& view_;
  VekIDftGenRequestFactory_var factory_;
  VekIDftGenUpdateBufferTree_var places_;
};

// The depth is that below the first request.
void TraceRequest(VekIDftGenRequestWithMatrix* request, int depth);
