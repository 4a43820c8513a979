/*
 * Walks the request tree and collects the linkable objects of the representations it meets.
 * ListRepresentations starts one walk from each root; Add enters a request in the tree, stops
 * where AddPlace finds a representation, and otherwise goes on to the children. Results gather in
 * found in the order of the walk, and repeated places are not sorted out.
 */
#include "loading/representation_list.h"

#include "loading/style_access.h"
#include "platform/drafting/generation_requests.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/system.h"

namespace {

class RepresentationList {
 public:
  RepresentationList(const ModelEntries& entries, const RetrievedView& view, RequestTree& requests)
      : entries_(entries), view_(view), requests_(requests) {}

  void Add(VekIDftGenRequestWithMatrix* request, VekIDftGenRequestWithMatrix* parent,
           const VekDftGenContext& context, VekIDftGenUpdateBufferNode* placeOfParent);

  VekListValVekIDftLinkableObject_var found;

 private:
  bool AddPlace(const VekListValVekIPrdObject_var& path);

  const ModelEntries& entries_;
  const RetrievedView& view_;
  RequestTree& requests_;
};

void RepresentationList::Add(VekIDftGenRequestWithMatrix* request, VekIDftGenRequestWithMatrix* parent,
                             const VekDftGenContext& context, VekIDftGenUpdateBufferNode* placeOfParent) {
  VekIDftGenRequestWithMatrixInternal_var details = request;
  VekBaseUnknown_var object;
  VekListValVekIPrdObject_var* received = nullptr;
  if (!details || FAILED(details->GetGenRequest(object)) || !object ||
      FAILED(details->GetAbsolutePathOfInstances(&received)) || !received)
    return;
  std::unique_ptr<VekListValVekIPrdObject_var> path(received);
  const VekIDftGenUpdateBufferNode_var place = requests_.Add(request, parent, placeOfParent);
  // The request is entered before its path is looked at, so the tree also holds the requests at
  // which the walk stops.
  if (!place || AddPlace(*path)) return;

  // This context only serves to list the children. They are handed the one that came in, and each
  // makes its own from that.
  VekDftGenContext_var own = CreateContextOf(view_, object, context);
  VekDftGenRequestServices::TransformContext(own, request);
  for (const VekIDftGenRequestWithMatrix_var& child : requests_.ListBelow(request, own))
    Add(child, request, context, place);
}

// False when the path leads to no representation.
bool RepresentationList::AddPlace(const VekListValVekIPrdObject_var& path) {
  // The list counts from 1, so Size() is the last entry. An empty path gives a null handle, which
  // fails both tests and lets the walk go on.
  const VekBaseUnknown_var last = path.Size() ? VekBaseUnknown_var(path[path.Size()]) : VekBaseUnknown_var();
  if (!VekIPLMNavRepOccurrence_var(last) && !VekIPrdRepInstance_var(last)) return false;
  const VekIDftLinkableObject_var place = entries_.FindPlace(path);
  if (place)
    found.Append(place);
  else
    VekSysLogAbend(
        "VekDrwGenDataRetriever::RecurseAndComputeListOfResultRepresentations ERROR : Failed to retrieve the "
        "rep occurrence.");
  // If the log call returns, a representation without a place also gives false, and the walk goes
  // on below it.
  return place != nullptr;
}

}  // namespace

VekListValVekIDftLinkableObject_var ListRepresentations(const ModelEntries& entries,
                                                        const RetrievedView& view, RequestTree& requests,
                                                        const RequestTree::Requests& from) {
  RepresentationList list(entries, view, requests);
  for (const VekIDftGenRequestWithMatrix_var& request : from)
    list.Add(request, nullptr, *view.context, nullptr);
  return list.found;
}
