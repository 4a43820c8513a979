/*
 * Keeps the generation requests of one retrieval in a shared buffer tree, where each request or
 * path of instances gets a node. The constructor sets up the factory and the tree; AddAllBelow
 * then lists the children of a request, places them through Add and descends into each. A place is
 * looked for below a given node first and in the whole tree after that. AddAllBelow changes the
 * context it is given, so a caller that still needs the old state must pass a copy.
 */
#include "loading/request_tree.h"

#include "links/navigation_services.h"
#include "links/scanned_tree.h"
#include "loading/style_access.h"
#include "platform/drafting/generation_requests.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/system.h"
#include "startup/alias.h"
#include "startup/traces.h"

static VekIPLMNavOccurrence_var FindRootOccurrence(const VekDftGenContext& context) {
  VekIPLMNavOccurrence_var root = context.GetRootOccurrence();
  // The reference product is the fallback for a context without a root occurrence; the result can
  // still be null.
  if (!root && context.GetPLMReferenceProduct())
    VekDftGenNavigationServices::GetOccurrenceFromPrdObject(context.GetPLMReferenceProduct(), root);
  return root;
}

RequestTree::RequestTree(const ModelEntries& entries, const RetrievedView& view) : view_(view) {
  VekCreateVekIDftGenRequestFactory(factory_.Receive());
  // The tree gets a null pointer instead of an empty list when nothing is selected.
  places_ = new VekDftGenUpdateBufferTreeImpl(entries.root, FindRootOccurrence(*view.context), view.feature,
                                              entries.scene,
                                              entries.selections.Size() ? &entries.selections : nullptr);
}

VekIDftGenUpdateBufferNode_var RequestTree::GetRoot() const {
  VekBaseUnknown_var root;
  places_->GetRootNode(root);
  return root;
}

RequestTree::Requests RequestTree::ListBelow(Request* request, VekDftGenContext* context) const {
  Requests below;
  VekDftGenRequestServices::GetPublicGenRequest(context, factory_, request, below);
  return below;
}

// One context serves a request and all below it: each request sets its place anew.
void RequestTree::AddAllBelow(Request* request, VekDftGenContext* context, Node* place,
                              std::vector<VekIDftGenRequestWithMatrixInternal_var>& added, int depth) {
  VekIDftGenRequestWithMatrixInternal_var parent = request;
  VekBaseUnknown_var object;
  // The context is moved to the request before style access is set and children are listed, since
  // both work with the moved context. A failure ends this branch without a report, and what was
  // added earlier stays.
  if (!parent || FAILED(parent->GetGenRequest(object)) || !object ||
      FAILED(VekDftGenRequestServices::TransformContext(context, request)))
    return;
  SetStyleAccess(view_, object, context);
  Requests below;
  if (FAILED(VekDftGenRequestServices::GetPublicGenRequest(context, factory_, request, below))) return;
  for (const VekIDftGenRequestWithMatrixInternal_var child : below) {
    if (!child || FAILED(child->GetGenRequest(object)) || !object) continue;
    TraceRequest(child, depth + 1);
    VekIDftGenUpdateBufferNode_var placeOfChild = Add(child, request, place);
    if (!placeOfChild) continue;
    // The mark must be set before the descent, because the recursive call reads it from the child,
    // which is then the parent.
    if (parent->IsLinkOnTool()) child->SetLinkOnTool();
    added.push_back(child);
    AddAllBelow(child, context, placeOfChild, added, depth + 1);
  }
}

// ---- Places ----

VekIDftGenUpdateBufferNode_var RequestTree::Add(Request* request, Request* parent, Node* placeOfParent) {
  if (VekIDftGenRequestWithMatrixInternal_var details = request)
    details->ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal_var(parent), view_.feature);
  return FindPlace(request, placeOfParent);
}

VekIDftGenUpdateBufferNode_var RequestTree::FindPlace(Request* request, Node* start) {
  VekIDftGenUpdateBufferNode_var place;
  // Without a start the answer begins as a failure, which leads straight to the search in the
  // whole tree. The same search follows when the request does not fit below the start.
  HRESULT answer = start ? places_->AddGenRequestUnder(start, request, place) : E_FAIL;
  if (FAILED(answer)) answer = places_->AddGenRequest(request, place);
  if (FAILED(answer))
    VekAssertionFailed("BOOL IS FALSE",
                       "VekDrwGenDataRetriever : Invalid GenRequestWithMatrix for the tree buffer", __FILE__,
                       __LINE__);
  // Only S_OK counts. Another success code, such as S_FALSE, gives a null place without the
  // assertion, so callers must test for null.
  return answer == S_OK ? place : VekIDftGenUpdateBufferNode_var();
}

VekIDftGenUpdateBufferNode_var RequestTree::AddPlace(const VekListValVekIPrdObject_var& path, Node* start) {
  VekListValVekIPrdObject instances;
  instances.Append(path);
  VekIDftGenUpdateBufferNode_var place;
  HRESULT answer = start ? places_->InsertPathUnder(start, instances, place) : E_FAIL;
  if (FAILED(answer)) answer = places_->InsertPath(instances, place);
  // A success without a node is asserted like a failure, and the null is still returned.
  if (FAILED(answer) || !place)
    VekAssertionFailed("BOOL IS FALSE",
                       "VekDrwGenDataRetriever : Invalid path of first instances for the tree buffer",
                       __FILE__, __LINE__);
  return place;
}

// ---- Trace ----

void TraceRequest(VekIDftGenRequestWithMatrix* request, int depth) {
  if (!VekDevelopmentStage() || !Trace::GEN_DRW_GETRESULT.IsActive()) return;
  VekUnicodeString prefix;
  // Each level adds three dashes to a base of six: depth 0 gives six, depth 1 gives nine.
  for (int i = 0; i < depth + 2; ++i) prefix = prefix + "---";
  VekBaseUnknown_var object;
  request->GetGenRequest(object);
  const VekTrace& trace = Trace::GEN_DRW_GETRESULT;
  trace.TraPutLN(prefix + "o Genreq :" + GetAliasOf(object) + " [IsA : " + (object ? object->IsA() : "") +
                 "]");
  VekListValVekIPrdObject_var* path = nullptr;
  request->GetAbsolutePathOfInstances(&path);
  std::unique_ptr<VekListValVekIPrdObject_var> owned(path);
  VekUnicodeString line = prefix + "-----Current instances path is :";
  if (path)
    for (const VekIPrdObject_var& instance : *path)
      line = line + (VekIAlias_var(instance) ? GetAliasOf(instance) : VekUnicodeString("ERROR")) + "|";
  trace.TraPutLN(line);
}
