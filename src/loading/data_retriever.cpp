#include "loading/data_retriever.h"

#include "interfaces/generated_view.h"
#include "interfaces/mapping.h"
#include "interfaces/view_feature.h"
#include "interfaces/view_filters.h"
#include "links/generation_context.h"
#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "links/scanned_node.h"
#include "links/scanned_tree.h"
#include "links/scene_services.h"
#include "links/update_buffer.h"
#include "links/view_links_toolbox.h"
#include "loading/retrieval_scopes.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/part/requests.h"
#include "platform/products/occurrences.h"
#include "startup/alias.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"

VEK_EXTENSION(VekDrwGenDataRetriever, VekStandalone, VekNull)

// ---- Construction ----

VekDrwGenDataRetriever::VekDrwGenDataRetriever(VekIDftGenViewLinks* links, const VekDftGenContext& context,
                                               int filterMask)
    : links_(links), context_(new VekDftGenContext(context)), filterMask_(filterMask) {
  if (!links_) {
    VekSysLogAbend("VekDrwGenDataRetriever ERROR : Creation without GenViewLinks");
    return;
  }
  CheckContext();
  links_->GetPositiveEntryFeatures(linkedObjects_);
  ReadRootProduct();
  ReadView();
  ReadWantedDimensions();
  VekCreateVekIDftGenRequestFactory(requestFactory_.Receive());

  VekIPLMNavOccurrence_var root = context_->GetRootOccurrence();
  if (!root && context_->GetPLMReferenceProduct())
    VekDftGenNavigationServices::GetOccurrenceFromPrdObject(context_->GetPLMReferenceProduct(), root);
  const VekListValVekIWSPPVSResult_var selected = ListFilterResults();
  showsSelection_ = selected.Size() != 0;
  tree_ = new VekDftGenUpdateBufferTreeImpl(rootProduct_, root, feature_, scene_,
                                            showsSelection_ ? &selected : nullptr);
}

// It must describe the view that the links belong to.
void VekDrwGenDataRetriever::CheckContext() const {
  VekIView_var view;
  context_->GetView(VekIView::ClassId(), view.ReceiveAny());
  if (!view || !view->IsEqual(FindView(links_)))
    VekSysLogAbend(
        "VekDrwGenDataRetriever ERROR : Creation with a GenContext with invalid view info with respect to "
        "the GenViewLinks");
  VekIUnknownList_var described, linked;
  context_->GetLinkList(described.Receive());
  links_->GetPositiveLinks(VekILinkableObject::ClassId(), linked.Receive());
  unsigned expected = 0, count = 0;
  if (described) described->Count(&expected);
  if (linked) linked->Count(&count);
  if (expected != count)
    VekSysLogAbend(
        "VekDrwGenDataRetriever ERROR : Creation with a GenContext with invalid linklist info with respect "
        "to the GenViewLinks");
}

void VekDrwGenDataRetriever::NoteIfElsewhere(VekIDftLinkableObject& link) {
  const VekIPrdObject_var root = link.GetRootProduct();
  VekBaseUnknown_var first, other;
  if (!root || root == rootProduct_ ||
      FAILED(rootProduct_->GetReference(VekBaseUnknown::ClassId(), first.ReceiveAny())) ||
      FAILED(root->GetReference(VekBaseUnknown::ClassId(), other.ReceiveAny())) || first == other)
    return;
  const VekUnicodeString name = GetAliasOf(root);
  if (!elsewhere_.Locate(name)) elsewhere_.Append(name);
}

// That of the first link that has one: a filter's, a scene's or a product's.
void VekDrwGenDataRetriever::ReadRootProduct() {
  for (const VekIDftLinkableObject_var& link : linkedObjects_) {
    VekBaseUnknown_var pointed = link->GetLinkedObject(1);
    VekIPLMState_var scene = pointed;
    if (scene) scene_ = scene;
    if (rootProduct_) {
      NoteIfElsewhere(*link);
      continue;
    }
    if (VekIWSPPVS_var filter = pointed)
      VekDftGenPVSServices::GetPVSFilteredRoot(filter, rootProduct_);
    else if (scene)
      VekDftGenSceneServices::GetSceneRoot(scene, rootProduct_);
    else
      rootProduct_ = link->GetRootProduct();
  }
  if (!linkedObjects_.Size() || !rootProduct_)
    VekSysLogAbend(
        "VekDrwGenDataRetriever ERROR : Failed to initialize some mandatory data members at creation of the "
        "data retriever");
}

// None unless the view shows workspace filters alone: a product beside them shows all that it has.
VekListValVekIWSPPVSResult_var VekDrwGenDataRetriever::ListFilterResults() {
  VekListValVekIWSPPVSResult_var results;
  for (const VekIDftLinkableObject_var& link : linkedObjects_) {
    VekIWSPPVS_var filter = link->GetLinkedObject(1);
    VekIWSPPVSResult_var result;
    if (!filter) {
      failedFilter_ = nullptr;
      return {};
    }
    if (SUCCEEDED(VekDftGenPVSServices::GetPVSResult(filter, result)) && result)
      results.Append(result);
    else
      failedFilter_ = filter;
  }
  return results;
}

// Without its filter the view would show the whole product.
void VekDrwGenDataRetriever::RefuseFailedFilter() const {
  if (!failedFilter_) return;
  VekError_var reason;
  VekDftGenPVSServices::GetPVSExecutionError(failedFilter_, reason.Receive());
  const VekDrwViewError_var error = new VekDrwViewError(VekBaseUnknown_var(view_), "Load3DSpecPVSLinkError");
  error->SetMoreInfo(GetAliasOf(failedFilter_) + (reason ? " " + reason->GetNLSMessage().ToStdString() : ""));
  VekThrow(error);
}

void VekDrwGenDataRetriever::ReadView() {
  if (FAILED(context_->GetView(VekIView::ClassId(), view_.ReceiveAny())) || !view_) return;
  feature_ = FindViewFeature(view_);
  parameters_ = view_->GetGenerSpec();
  request_ = ReadViewRequest(view_);

  VekIDftInternalGenMultiFilteredView_var filters = feature_;
  if (filters) filters->HasFilterFeatures(&isMultiFiltered_);
  VekIOwner_var owner = view_;
  VekUnicodeString ownerName;
  isFrom2DLayout_ = owner && SUCCEEDED(owner->GetOwnerName(&ownerName)) && ownerName == "ViewFrom2DLView";
  if (const VekIGenItemMappingTable_var changes = VekFields(feature_).GetFeature("GMETable"))
    for (const auto& [place, body] : changes->ListDiscardedBodies())
      discarded_.FindOrAdd(place).push_back(body);
  if (discarded_.Size()) filterMask_ &= ~VekDrwFilter::kOcclusion;  // what they hid is seen now
  if (feature_)
    boxHoldsFiltered_ = VekFields(VekISpecObject_var(feature_)).GetBoolean("NewBBoxComputationWhenFiltering");
}

void VekDrwGenDataRetriever::ReadWantedDimensions() {
  int smallest = 2, largest = 3, points = 0;
  context_->GetRepresentationMode(representationMode_);
  acceptsWires_ = SUCCEEDED(context_->GetMinMaxDim(smallest, largest)) && smallest == 1;
  acceptsPoints_ = SUCCEEDED(context_->Get3DPointGeneration(points)) && points == 1;
}

VekDrwGenDataRetriever::~VekDrwGenDataRetriever() {
  instances_.clear();
  for (const VekIDftPublicGenRequest_var& request : publicRequests_) {
    if (request_.mixesMeshes)
      VekDftGenRequestServices::ReleasePublicHybridTemporaryGeometry(request);
    else
      VekDftGenRequestServices::ReleasePublicTemporaryGeometry(request);
  }
}

// ---- The retrieval ----

namespace {

bool KeepsOwnColors(int version) {
  return version >= 6209000 && version <= 6212999;
}

bool InheritsVisualProperties(VekIHlrView* feature, VekIGenerSpec* parameters, int version,
                              int representationMode) {
  int inherited = 0;
  if (version == ViewRequest::kUnknownVersion || KeepsOwnColors(version)) return false;
  if (representationMode == VekDftVisualisation) return false;
  bool usesStyle = false;
  if (SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(feature, usesStyle)) && usesStyle) return true;
  return parameters && SUCCEEDED(parameters->Get3DColorInheritance(&inherited)) && inherited;
}

}  // namespace

HRESULT VekDrwGenDataRetriever::RetrieveData() {
  if (!links_ || !linkedObjects_.Size()) return E_FAIL;
  if (failedFilter_ && !view_) return E_FAIL;
  RefuseFailedFilter();
  VekIDftLinkableObject_var reference;
  if (FAILED(links_->GetReferenceFeature(VekIDftLinkableObject::ClassId(), reference.ReceiveAny())))
    return E_UNEXPECTED;

  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  monitor->FolderGeneration();
  UpdateProbe probe("Scan");
  TracedPass pass("GenDataRetriever");
  AnalyzerUse analyzer(links_, context_);
  LineicMode lineic(representationMode_ != VekDftExact, acceptsWires_ || acceptsPoints_);
  boxIsIncomplete_ = false;
  visualPropertiesFrom3D_ =
      InheritsVisualProperties(feature_, parameters_, request_.version, representationMode_);
  // Shaded parts show their colours also where lines don't.
  const bool isShaded = request_.hasShadedBackground || representationMode_ == VekDftVisualisationOnly;
  if (visualPropertiesFrom3D_ || isShaded) tree_->InitGraphicalPropertiesServices();
  if (reference) context_->SetMonoRepContext(VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(reference));

  LoadNodes(ChooseNeed(), view_ && !isMultiFiltered_);
  GenerateItems();
  if (representationMode_ != VekDftExact && representationMode_ != VekDftNoResultRead) PreparePictures();
  AskClientApplications();

  VekBaseUnknown_var root;
  tree_->GetRootNode(root);
  if (VekIDftGenUpdateBufferNode_var node = root) {
    VekDftGenContext_var context = new VekDftGenContext(*context_);
    RetrieveResults(context, node);
  }
  AddTurnedBodies();
  monitor->FinalizePublicResDump();

  VekListValVekIDftGenRequestWithMatrix all;
  tree_->GetAllUnprocessedGenRequests(all);
  requestsWithMatrix_.Append(all);
  tree_->ReleaseVisuReps();
  monitor->ProcessScanDump(tree_);
  return S_OK;
}

DocumentInstances VekDrwGenDataRetriever::RetrieveExactBodies() {
  AnalyzerUse analyzer(links_, context_);
  LineicMode lineic(true, false);
  representationMode_ = VekDftExact;
  context_->SetRepresentationMode(VekDftExact);
  LoadData(ChooseNeed());
  ExcludeItems();
  tree_->ReleaseVisuReps();
  VekBaseUnknown_var root;
  tree_->GetRootNode(root);
  if (VekIDftGenUpdateBufferNode_var node = root) {
    VekDftGenContext_var context = new VekDftGenContext(*context_);
    RetrieveResults(context, node);
  }
  return TakePartInstances();
}

// Those that turned out to lie outside only after their requests were made.
void VekDrwGenDataRetriever::ExcludeItems() {
  for (const VekDrwSelectiveLoadingItem& item : items_) {
    if (item.status != VekDrwFilterStatus::kOut) continue;
    if (VekIDftGenRequestWithMatrixInternal_var request = item.request) request->SetExcluded();
    for (const VekIDftGenRequestWithMatrixInternal_var& request : item.below) request->SetExcluded();
  }
}

// Of the representations that are asked for theirs next, one after another.
void VekDrwGenDataRetriever::PreparePictures() const {
  std::vector<VekBaseUnknown_var> shown;
  std::set<const void*> known;
  for (const VekDrwSelectiveLoadingItem& item : items_) {
    VekBaseUnknown_var object;
    const VekIDftGenRequestWithMatrixInternal_var request = item.request;
    if (item.status == VekDrwFilterStatus::kOut || FAILED(request->GetGenRequest(object))) continue;
    const VekIPLMNavRepOccurrence_var occurrence = object;
    VekIPLMNavRepInstance_var representation;
    if (!occurrence || FAILED(occurrence->GetRelatedRepInstance(representation.Receive()))) continue;
    const VekIContainer_var content = FindContent(representation);
    if (content && known.insert(content->GetImpl(0)).second) shown.push_back(content);
  }
  VekPreparePictures(shown);
}

void VekDrwGenDataRetriever::NoteIfMissing(VekBaseUnknown* object) {
  VekIPLMNavRepOccurrence_var representation = object;
  if (representation && !VekDftRepManagementToolbox::GetDocument(representation)) NoteName(object, missing_);
}
void VekDrwGenDataRetriever::NoteName(VekBaseUnknown* object, VekListValVekUnicodeString& names) {
  VekIPLMNavRepOccurrence_var representation = object;
  VekIAlias_var named;
  if (representation) representation->GetRepReference(VekIAlias::ClassId(), named.ReceiveAny());
  if (named && !names.Locate(named->GetAlias())) names.Append(named->GetAlias());
}

// A request whose representations all lie outside the view is left out.
void VekDrwGenDataRetriever::GenerateItems() {
  for (VekDrwSelectiveLoadingItem& item : items_) {
    VekIDftGenRequestWithMatrixInternal_var request = item.request;
    VekBaseUnknown_var object;
    if (!request || FAILED(request->GetGenRequest(object)) || !object) continue;
    if (item.status == VekDrwFilterStatus::kOut) {
      request->SetExcluded();
      if (!boxHoldsFiltered_) boxIsIncomplete_ = true;
      continue;
    }
    std::unique_ptr<VekMathTransformation> placement(item.context->GetTransformation());
    request->SetTransfo(placement.get());
    NoteIfMissing(object);
    VekDftGenContext_var context = new VekDftGenContext(*item.context);
    RecurseRequests(request, context, item.node, item);
  }
}

void VekDrwGenDataRetriever::AskClientApplications() {
  VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::GetBuffer();
  if (!buffer) return;
  Requests requests, added, removed;
  tree_->GetAllUnprocessedGenRequests(requests);
  buffer->CallClientApplicationsOnAfterObjectsRetrieval(context_, requestFactory_, requests, added, removed);
  for (const VekIDftGenRequestWithMatrix_var& request : added) {
    if (VekIDftGenRequestWithMatrixInternal_var details = request)
      details->ComputeGVSSpecValues(nullptr, feature_);
    GetNodeOfRequest(request, nullptr);
  }
  for (const VekIDftGenRequestWithMatrix_var& request : removed)
    if (VekIDftGenRequestWithMatrixInternal_var details = request) details->SetExcluded();
  requests.RemoveAll();
  tree_->GetAllGenRequests(requests);
  buffer->SetGenRequestFeaturesToRegister(requests);
}
