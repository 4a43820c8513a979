/*
 * Walks from the links of a view through the generation requests they lead to, and turns each
 * request that has load dependencies into an item for selective loading. Run creates the starting
 * requests; Scan gives each a place in the request tree and then either records its dependencies
 * or goes on through ScanBelow, which calls Scan again for the children. Contexts are copied on
 * the way down, so siblings do not see each other's changes. The tree, the content box and the two
 * result lists are shared by the whole walk.
 */
#include "loading/request_scan.h"

#include "interfaces/view_feature.h"
#include "links/pvs_services.h"
#include "loading/retrieval_scopes.h"
#include "loading/style_access.h"
#include "platform/drafting/generation_requests.h"
#include "platform/part/features.h"

bool RequestScan::Run(bool joinsFilters) {
  TracedPass pass("GenDataLoading");
  bool isAnyFound = false;
  // The |= runs Scan for each entry even after one has succeeded; a short-circuiting "or" would
  // leave the later links out of found and items.
  for (const Entry& entry : EnterLinks(joinsFilters))
    isAnyFound |= Scan(entry.request, nullptr, entry.context, nullptr, found);
  return isAnyFound;
}

// ---- From the links to the first requests ----

VekIDftGenRequestWithMatrix_var RequestScan::CreateRequest(VekBaseUnknown* object,
                                                           const VekListValVekIPrdObject_var& path,
                                                           const VekMathTransformation* placement,
                                                           bool isTool) const {
  VekIDftGenRequestWithMatrix_var request;
  if (FAILED(requests_.GetFactory()->CreateGenRequestWithMatrix(request)) || !request) return nullptr;
  request->SetGenRequest(object);
  request->SetAbsolutePathOfInstances(&path);
  request->SetTransfo(placement);
  if (VekIDftGenRequestWithMatrixInternal_var details = isTool ? request : nullptr) details->SetLinkOnTool();
  return request;
}

VekBaseUnknown_var RequestScan::JoinFilters() const {
  VekListValVekBaseUnknown_var filters;
  for (const VekIDftLinkableObject_var& link : entries_.links) {
    VekIWSPPVS_var filter = link->GetLinkedObject(1);
    if (!filter) break;
    filters.Append(filter);
  }
  VekBaseUnknown_var manager;
  if (filters.Size()) VekDftGenPVSServices::GetMultiPVSManager(filters, manager);
  // Null when no filter was collected or when the manager does not offer the request interface;
  // EnterLinks then falls back to one entry for each link.
  return VekIDftPublicGenRequest_var(manager);
}

std::vector<RequestScan::Entry> RequestScan::EnterLinks(bool joinsFilters) const {
  std::vector<Entry> entries;
  VekBaseUnknown_var all;
  // With a single link there is nothing to join, so it enters by the ordinary way and keeps its
  // own path and placement. A joined request has neither.
  if (joinsFilters && entries_.links.Size() >= 2) all = JoinFilters();
  if (all)
    entries.push_back({CreateRequest(all, {}, nullptr, false), new VekDftGenContext(*view_.context)});
  else
    for (const VekIDftLinkableObject_var& link : entries_.links) entries.push_back(EnterLink(link));
  // Links without a usable request are dropped here, so the number of entries can be smaller than
  // the number of links.
  std::erase_if(entries, [](const Entry& entry) { return !entry.request; });
  return entries;
}

// Older views have their plane in the coordinates of this product; of a workspace filter it is the one that
// the filter selects from.
VekIPrdObject_var RequestScan::FindReferenceProduct() const {
  const VekIDftLinkableObject_var reference = entries_.FindReference();
  if (!reference) return nullptr;
  VekIPrdObject_var root;
  if (VekIWSPPVS_var filter = reference->GetLinkedObject(1))
    VekDftGenPVSServices::GetPVSFilteredRoot(filter, root);
  return root ? root : VekIPrdObject_var(reference->GetProduct());
}

VekMathTransformation RequestScan::FindPlacement(VekIDftLinkableObject* link) const {
  VekMathTransformation placement;
  VekMathTransformation* old = nullptr;
  VekIDftGenViewLinksAnalyzer_var analyzer = entries_.viewLinks;
  // The analyzer is asked only in the old positioning mode. If it is absent, fails or gives no
  // matrix, the link's own transformation is used instead.
  if (entries_.viewLinks->IsAnOldPositioningMode() && analyzer &&
      SUCCEEDED(analyzer->GetRelativeTransformation(view_.context, FindReferenceProduct(), link->GetProduct(),
                                                    &old)) &&
      old) {
    std::unique_ptr<VekMathTransformation> owned(old);
    return *owned;
  }
  link->GetTransformation(placement);
  return placement;
}

RequestScan::Entry RequestScan::EnterLink(VekIDftLinkableObject* link) const {
  VekBaseUnknown_var pointed = link->GetLinkedObject(1);
  VekIDftPublicGenRequest_var source = link->GetPublicRequest();
  if (VekIPLMNavInstance_var(pointed)) source = link->GetOccurrence(1);  // it stands for what it places
  // The pointed object itself is the last choice, also when a navigation instance had no
  // occurrence to offer. With no source at all the entry stays empty and EnterLinks drops it.
  if (!source) source = pointed;
  if (!source) return {};

  VekListValVekIPrdObject_var path;
  link->GetPathOfInstances(path);
  if (VekIPrdObject_var representation = link->GetRepOccurrence(0)) path.Append(representation);

  VekDftGenContext_var context = new VekDftGenContext(*view_.context);
  // The context must be moved before its transformation is read further down, because the request
  // gets the matrix that results from this step.
  context->Transform(FindPlacement(link));
  context->SetCurrentPathOfInstances(path);
  const bool isTool = VekIBasicTool_var(source) != nullptr;
  if (isTool) context->AddDescription("LinkOnTool");
  std::unique_ptr<VekMathTransformation> absolute(context->GetTransformation());
  return {CreateRequest(source, path, absolute.get(), isTool), context};
}

// ---- From request to request ----

// Then nothing below it can be seen.
bool RequestScan::IsBeyondDetail(VekBaseUnknown* object, const VekDftGenContext& context) {
  // Without a limit the handle stays null, so the test ends at once and nothing is passed over.
  const VekIPLMNavRepOccurrence_var representation = detail_ ? object : nullptr;
  VekIPLMNavRepInstance_var instance;
  if (!representation || FAILED(representation->GetRelatedRepInstance(instance.Receive()))) return false;
  const std::unique_ptr<VekMathTransformation> placement(context.GetTransformation());
  const auto box = detail_->FindBeyond(instance, placement ? *placement : VekMathTransformation());
  if (!box) return false;
  box_.AddFiltered(*box);
  return true;
}

// A request without load dependencies hands the scan on to those below it.
bool RequestScan::Scan(Request* request, Request* parent, VekDftGenContext* context, Node* placeOfParent,
                       std::vector<ScannedRequest>& level) {
  VekIDftGenRequestWithMatrixInternal_var details = request;
  VekBaseUnknown_var object;
  if (!details || FAILED(details->GetGenRequest(object)) || !object) return false;
  TraceRequest(request, depth_);
  // What lies beyond the limit counts as found, yet it gets no place, no entry in the level and no
  // item.
  if (IsBeyondDetail(object, *context)) return true;
  VekIDftGenUpdateBufferNode_var place = requests_.Add(request, parent, placeOfParent);
  if (!place) return false;
  level.push_back({request, context, place, {}});
  // The reference stays valid during the descent because the recursion appends to the list inside
  // this element and not to level. Appending to level while it is in use could move the elements
  // and leave it dangling.
  ScannedRequest& scanned = level.back();
  VekDftGenContext_var ofObject = CreateContextOf(view_, object, *context);
  if (VekIDftInternalGenerSpec_var spec = view_.feature)
    VekDftGenRequestServices::SetGenRequestOverrideMode(spec->GetGenRequestOverrideMode());

  VekListValVekIDftGenLoadDependency_var dependencies;
  VekDftGenRequestServices::GetPublicLoadDependencies(ofObject, requests_.GetFactory(), request,
                                                      dependencies);
  if (dependencies.Size()) return AddItem(request, context, place, dependencies);
  // Filling below, even with an empty list, marks that the scan went further here. A request that
  // became an item leaves it unset.
  return ScanBelow(request, context, ofObject, place, scanned.below.emplace());
}

// Each starts from the context that the request was given, not from that of its object.
bool RequestScan::ScanBelow(Request* request, VekDftGenContext* context, VekDftGenContext* ofObject,
                            Node* place, std::vector<ScannedRequest>& below) {
  const bool isTool = VekIDftGenRequestWithMatrixInternal_var(request)->IsLinkOnTool();
  bool isAnyFound = false;
  ++depth_;
  for (const VekIDftGenRequestWithMatrix_var& child : requests_.ListBelow(request, ofObject)) {
    VekDftGenContext_var ofChild = new VekDftGenContext(*context);
    if (FAILED(VekDftGenRequestServices::TransformContext(ofChild, child))) continue;
    // The mark of a tool is set before the child is scanned, because the child's own ScanBelow
    // reads it to pass it further down.
    if (VekIDftGenRequestWithMatrixInternal_var tool = isTool ? child : nullptr) tool->SetLinkOnTool();
    isAnyFound |= Scan(child, request, ofChild, place, below);
  }
  --depth_;
  return isAnyFound;
}

bool RequestScan::AddItem(Request* request, VekDftGenContext* context, Node* place,
                          const VekListValVekIDftGenLoadDependency_var& dependencies) {
  // The item is appended before its conditions are known, so it stays in items even if none can be
  // created; the answer is then false.
  VekDrwSelectiveLoadingItem& item = items.emplace_back();
  item.context = context;
  item.request = request;
  item.node = place;
  for (const VekIDftGenLoadDependency_var& dependency : dependencies) {
    VekListValVekIPrdObject_var* path = nullptr;
    dependency->GetAbsolutePathOfInstances(&path);
    std::unique_ptr<VekListValVekIPrdObject_var> owned(path);
    // A dependency without a path of its own is tied to the place of the request. One with a path
    // gets a place that is looked for from there.
    VekIDftGenUpdateBufferNode_var ofDependency = place;
    if (path) ofDependency = requests_.AddPlace(*path, place);
    auto condition = VekDrwSelectiveLoadingCondition::CreateCondition(ofDependency, dependency);
    if (condition) item.conditions.push_back(std::move(condition));
  }
  return !item.conditions.empty();
}
