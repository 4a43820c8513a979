/*
 * Turns the links of a drawing view into the data it is generated from. In RetrieveData, loading
 * finds the items, their requests go into a tree of places, client applications may add or remove
 * some, and a walk over the tree records the results. RetrieveExactBodies switches the same object
 * to exact mode and records from that tree again, while RetrieveVisuAndBbox only collects pictures
 * in a bag. The entries, the view, the requests and the box are shared by these steps, so their
 * order matters.
 */
#include "loading/data_retriever.h"

#include <set>

#include "links/generation_context.h"
#include "links/scanned_node.h"
#include "links/update_buffer.h"
#include "links/view_links_toolbox.h"
#include "loading/picture_collector.h"
#include "loading/representation_list.h"
#include "loading/retrieval_scopes.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/part/requests.h"
#include "platform/products/occurrences.h"
#include "platform/styles/style_services.h"
#include "preprocessing/part_instance.h"
#include "startup/update_monitor.h"

VEK_EXTENSION(VekDrwGenDataRetriever, VekStandalone, VekNull)

// ---- Construction ----

static int CountObjects(VekIUnknownList* list) {
  // Stays 0 without a list, so a missing list and an empty one compare as equal.
  unsigned count = 0;
  if (list) list->Count(&count);
  return static_cast<int>(count);
}

// The context must describe the view that the links belong to.
static VekIDftGenViewLinks* Checked(VekIDftGenViewLinks* links, const VekDftGenContext& context) {
  // Runs in the initializer of entries_ and hands the links through, so that a mismatch is
  // reported at the very start.
  if (!links) {
    VekSysLogAbend("VekDrwGenDataRetriever ERROR : Creation without GenViewLinks");
    return nullptr;
  }
  VekIView_var view;
  context.GetView(VekIView::ClassId(), view.ReceiveAny());
  if (!view || !view->IsEqual(FindView(links)))
    VekSysLogAbend(
        "VekDrwGenDataRetriever ERROR : Creation with a GenContext with invalid view info with respect to "
        "the GenViewLinks");
  VekIUnknownList_var described, linked;
  context.GetLinkList(described.Receive());
  links->GetPositiveLinks(VekILinkableObject::ClassId(), linked.Receive());
  // Only the numbers of links are compared, not the links themselves.
  if (CountObjects(described) != CountObjects(linked))
    VekSysLogAbend(
        "VekDrwGenDataRetriever ERROR : Creation with a GenContext with invalid linklist info with respect "
        "to the GenViewLinks");
  return links;
}

// Later members are handed earlier ones. C++ initializes them in the order in which the class
// declares them, so that order must fit this one.
VekDrwGenDataRetriever::VekDrwGenDataRetriever(VekIDftGenViewLinks* links, const VekDftGenContext& context,
                                               int filterMask)
    : entries_(Checked(links, context)),
      view_(context),
      requests_(entries_, view_),
      box_(view_),
      loading_(entries_, view_, requests_, box_, filterMask),
      results_(view_, requests_.GetFactory(), box_) {}

// ---- The retrieval ----

static bool KeepsOwnColors(int version) {
  // Both ends belong to the range.
  return version >= 6209000 && version <= 6212999;
}

// A version that is unknown or keeps its own colours rules inheritance out, and so does
// visualisation mode. After that the style is enough; otherwise the parameters must say so, and a
// failed question counts as no.
static bool InheritsVisualProperties(const RetrievedView& view) {
  const int version = view.request.version;
  if (version == ViewRequest::kUnknownVersion || KeepsOwnColors(version)) return false;
  if (view.representationMode == VekDftVisualisation) return false;
  int inherited = 0;
  return view.usesStyle ||
         (view.parameters && SUCCEEDED(view.parameters->Get3DColorInheritance(&inherited)) && inherited);
}

HRESULT VekDrwGenDataRetriever::RetrieveData() {
  // A failed filter is only fatal here without a view; with one, RefuseFailedFilter deals with it
  // next.
  if (!entries_.links.Size() || (entries_.failedFilter && !view_.view)) return E_FAIL;
  entries_.RefuseFailedFilter(view_.view);
  const VekIDftLinkableObject_var reference = entries_.FindReference();
  if (!reference) return E_UNEXPECTED;

  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  monitor->FolderGeneration();
  // These locals last until the function returns, so they cover all the steps below.
  UpdateProbe probe("Scan");
  TracedPass pass("GenDataRetriever");
  AnalyzerUse analyzer(entries_.viewLinks, view_.context);
  const int mode = view_.representationMode;
  LineicMode lineic(mode != VekDftExact, view_.acceptsWires || view_.acceptsPoints);
  // Shaded parts show their colours also where lines don't.
  const bool isShaded = view_.request.hasShadedBackground || mode == VekDftVisualisationOnly;
  VekIDftGenUpdateBufferTree& places = requests_.GetPlaces();
  // Comes before the loading and before GenerateItems fills the tree with requests.
  if (isShaded || InheritsVisualProperties(view_)) places.InitGraphicalPropertiesServices();
  view_.context->SetMonoRepContext(VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(reference));

  // From here the order is fixed: the items found become requests, and only what is in the tree
  // can be shown to client applications and recorded.
  loading_.Run(FindLoadingNeed(view_), view_.view && !view_.isMultiFiltered);
  GenerateItems();
  if (mode != VekDftExact && mode != VekDftNoResultRead) PreparePictures();
  // Before the recording, so that added requests are recorded too and removed ones are already
  // marked as excluded.
  AskClientApplications();
  RecordResults();
  // Last of all that touches the box: the more it holds already, the fewer turned bodies have to
  // be measured exactly.
  box_.AddTurnedBodies();
  monitor->FinalizePublicResDump();

  VekListValVekIDftGenRequestWithMatrix all;
  places.GetAllUnprocessedGenRequests(all);
  requestsWithMatrix_.Append(all);
  // Only after the recording, when the steps above have finished with the places.
  places.ReleaseVisuReps();
  monitor->ProcessScanDump(&places);
  return S_OK;
}

DocumentInstances VekDrwGenDataRetriever::RetrieveExactBodies() {
  AnalyzerUse analyzer(entries_.viewLinks, view_.context);
  LineicMode lineic(true, false);
  // Set both in the view and in its context, and before FindLoadingNeed, which judges by the view.
  // Neither is set back, so the object stays in exact mode.
  view_.representationMode = VekDftExact;
  view_.context->SetRepresentationMode(VekDftExact);
  // GenerateItems is not run after this, so the requests made for the items earlier are used
  // again.
  loading_.Load(FindLoadingNeed(view_));
  // Has to precede RecordResults, so that requests now known to lie outside are marked before the
  // walk reaches them.
  ExcludeItems();
  requests_.GetPlaces().ReleaseVisuReps();
  RecordResults();
  return TakePartInstances();
}

// A request whose representations all lie outside the view is left out.
void VekDrwGenDataRetriever::GenerateItems() {
  for (VekDrwSelectiveLoadingItem& item : loading_.GetItems()) {
    VekIDftGenRequestWithMatrixInternal_var request = item.request;
    VekBaseUnknown_var object;
    if (!request || FAILED(request->GetGenRequest(object)) || !object) continue;
    if (item.status == VekDrwFilterStatus::kOut) {
      // The request is only marked, and the box learns that something was filtered: it counts as
      // incomplete unless the view lets filtered content count.
      request->SetExcluded();
      box_.NoteFiltered();
      continue;
    }
    // Owned here and freed at the end of this round, after the requests below were added.
    std::unique_ptr<VekMathTransformation> placement(item.context->GetTransformation());
    request->SetTransfo(placement.get());
    NoteIfMissing(object);
    // A copy, so that changes made on the way down don't reach the context of the item.
    VekDftGenContext_var context = new VekDftGenContext(*item.context);
    // Hands over item.below as well, the list that ExcludeItems goes through when the item turns
    // out to lie outside.
    requests_.AddAllBelow(request, context, item.node, item.below);
  }
}

void VekDrwGenDataRetriever::NoteIfMissing(VekBaseUnknown* object) {
  // Objects that aren't occurrences of a representation are passed over. For the others, one
  // without a document counts as missing and its name is kept.
  VekIPLMNavRepOccurrence_var representation = object;
  if (representation && !VekDftRepManagementToolbox::GetDocument(representation)) AddNameOf(object, missing_);
}

// Those that turned out to lie outside only after their requests were made.
void VekDrwGenDataRetriever::ExcludeItems() {
  for (const VekDrwSelectiveLoadingItem& item : loading_.GetItems()) {
    if (item.status != VekDrwFilterStatus::kOut) continue;
    if (VekIDftGenRequestWithMatrixInternal_var request = item.request) request->SetExcluded();
    // Marking the item's own request is not enough, as those below it are requests in their own
    // right.
    for (const VekIDftGenRequestWithMatrixInternal_var& request : item.below) request->SetExcluded();
  }
}

// Of the representations that are asked for theirs next, one after another.
void VekDrwGenDataRetriever::PreparePictures() {
  std::vector<VekBaseUnknown_var> shown;
  std::set<const void*> known;
  for (const VekDrwSelectiveLoadingItem& item : loading_.GetItems()) {
    VekBaseUnknown_var object;
    const VekIDftGenRequestWithMatrixInternal_var request = item.request;
    if (item.status == VekDrwFilterStatus::kOut || FAILED(request->GetGenRequest(object))) continue;
    const VekIPLMNavRepOccurrence_var occurrence = object;
    VekIPLMNavRepInstance_var representation;
    if (!occurrence || FAILED(occurrence->GetRelatedRepInstance(representation.Receive()))) continue;
    const VekIContainer_var content = FindContent(representation);
    // Several occurrences can share one content. The set lets it through the first time only,
    // while the vector keeps the order of the items.
    if (content && known.insert(content->GetImpl(0)).second) shown.push_back(content);
  }
  VekPreparePictures(shown);
}

void VekDrwGenDataRetriever::AskClientApplications() {
  VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::GetBuffer();
  if (!buffer) return;
  VekIDftGenUpdateBufferTree& places = requests_.GetPlaces();
  Requests requests, added, removed;
  places.GetAllUnprocessedGenRequests(requests);
  buffer->CallClientApplicationsOnAfterObjectsRetrieval(view_.context, requests_.GetFactory(), requests,
                                                        added, removed);
  // Requests from client applications come without a context and a place.
  for (const VekIDftGenRequestWithMatrix_var& request : added) requests_.Add(request, nullptr, nullptr);
  for (const VekIDftGenRequestWithMatrix_var& request : removed)
    if (VekIDftGenRequestWithMatrixInternal_var details = request) details->SetExcluded();
  // Filled anew: first the list held the unprocessed requests for the client applications, now it
  // takes all of them for registration.
  requests.RemoveAll();
  places.GetAllGenRequests(requests);
  buffer->SetGenRequestFeaturesToRegister(requests);
}

void VekDrwGenDataRetriever::RecordResults() {
  const VekIDftGenUpdateBufferNode_var root = requests_.GetRoot();
  // The walk works on a copy of the view's context; the temporary handle keeps it alive until the
  // whole recursion has returned.
  if (root) RecordResults(*root, VekDftGenContext_var(new VekDftGenContext(*view_.context)));
}

void VekDrwGenDataRetriever::RecordResults(VekIDftGenUpdateBufferNode& place, VekDftGenContext* context) {
  // A place that is too small only loses its own requests; its children are still visited below.
  if (place.HasGenRequests() && !loading_.IsTooSmall(place)) {
    VekListValVekIDftGenRequestWithMatrix requests;
    place.GetUnprocessedGenRequests(requests);
    for (const VekIDftGenRequestWithMatrix_var& request : requests) results_.Record(request, place, context);
  }
  VekListValVekBaseUnknown* received = nullptr;
  if (FAILED(place.GetChildren(&received)) || !received) return;
  // The list that GetChildren hands out belongs to the caller and is freed here, after the
  // children were walked.
  std::unique_ptr<VekListValVekBaseUnknown> children(received);
  // Children that aren't nodes of the buffer are skipped. All levels get the same context.
  for (const VekBaseUnknown_var& child : *children)
    if (VekIDftGenUpdateBufferNode_var below = child) RecordResults(*below, context);
}

// ---- What was found ----

void VekDrwGenDataRetriever::PrepareModelsForBoolean(const std::vector<VekDocumentInstance*>& instances) {
  // Instances that aren't models need no preparation and are left alone.
  for (VekDocumentInstance* instance : instances)
    if (auto* model = dynamic_cast<VekModelInstance*>(instance)) model->PrepareForBoolean();
}

// The reference follows the box, so it changes with a later retrieval. `incomplete` may be null
// when the caller doesn't care.
const VekMathBox& VekDrwGenDataRetriever::GetBoundingBox(bool* incomplete) const {
  if (incomplete) *incomplete = box_.IsIncomplete();
  return box_.Get();
}

std::vector<VekDftGenResult> VekDrwGenDataRetriever::GetBodyResults() const {
  std::vector<VekDftGenResult> results;
  // One result for each solid of each instance, so a body that two instances hold appears twice,
  // each time with its own placement.
  for (const auto& instance : results_.GetInstances())
    for (const auto& solid : instance->GetSolids()) {
      const VekMathTransformation placement = instance->GetPlacementOf(*solid);
      VekDftGenResult& result = results.emplace_back();
      result.SetBody(solid->Body);
      result.SetGeoFactory(instance->GetGeoFactory());
      result.SetTransfo(&placement);
    }
  return results;
}

HRESULT VekDrwGenDataRetriever::GetBodyGenerationOptions(VekBaseUnknown* object, Path path,
                                                         VekIDftLinkableObject* link, BodyOptions& options) {
  if (!object) return E_INVALIDARG;
  // Without a view, its parameters or its feature there is nothing to read: the options stay as
  // they are, and S_FALSE tells this from an error.
  if (!view_.view || !view_.parameters || !view_.feature) return S_FALSE;
  VekIDftLinkableObject_var place = link;
  // A link that is given wins; the path is only searched without one. If neither leads to a place,
  // the options are read without the user's changes.
  if (!place) place = entries_.FindPlace(std::move(path));
  ReadBodyOptions(view_, object, place, options);
  return S_OK;
}

// ---- Instead of a retrieval ----

HRESULT VekDrwGenDataRetriever::RetrieveVisuAndBbox(Vek3DBagRep** rep, VekMathBox& box) {
  // The caller must pass a null pointer in `*rep`, so that no existing representation is
  // overwritten.
  if (!rep || *rep) return E_INVALIDARG;
  if (!entries_.links.Size() || !entries_.root || !entries_.FindReference()) return E_FAIL;
  AnalyzerUse analyzer(entries_.viewLinks, view_.context);
  const bool wiresAreShown = view_.acceptsWires || view_.acceptsPoints;
  LineicMode lineic(wiresAreShown, true);
  const std::vector<ScannedRequest> scanned = loading_.Run({VekIPrdWorkMode::VisualisationMode}, true);

  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  PictureCollector pictures(entries_, view_, requests_, *bag);
  bool isAnyFound = false;
  // Written with |= so that every request is added, also after the first success.
  for (const ScannedRequest& request : scanned) isAnyFound |= pictures.Add(request);
  // Set before the check below, so the caller's box is replaced even when E_FAIL follows.
  box = pictures.GetBox();
  if (!isAnyFound) {
    // Nobody receives the bag in this case, so it is destroyed here and `*rep` stays null.
    bag->Destroy();
    return E_FAIL;
  }
  *rep = bag;
  // S_FALSE still delivers the bag: pictures were found, but none gave a box.
  return box.IsEmpty() ? S_FALSE : S_OK;
}

HRESULT VekDrwGenDataRetriever::ComputeListOfResultRepresentations(const Requests& requests,
                                                                   VekListValVekIDftLinkableObject_var& out) {
  // Emptied before the check, so that a failing call doesn't leave old entries behind.
  out.RemoveAll();
  if (!entries_.root) {
    VekSysLogAbend(
        "VekDrwGenDataRetriever::ComputeListOfResultRepresentations ERROR : The data retriever is not "
        "correctly initialized");
    return E_FAIL;
  }
  out = ListRepresentations(entries_, view_, requests_, requests);
  // An empty list counts as a failure.
  return out.Size() ? S_OK : E_FAIL;
}
