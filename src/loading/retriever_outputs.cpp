// What others read from the retriever, and what it can do without generating anything.
#include "links/data_toolbox.h"
#include "loading/data_retriever.h"
#include "loading/generative_toolbox.h"
#include "loading/retrieval_scopes.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/styles/style_services.h"
#include "requests/light_bag.h"

// ---- Instances ----

static DocumentInstances TakeInstances(DocumentInstances& all, bool models) {
  // Splits the list in two while keeping the order within each part: the wanted kind is returned,
  // the rest stays in the caller's list. Ownership moves with the instances, so a second call for
  // the same kind finds nothing unless more were added in between.
  DocumentInstances taken, kept;
  for (auto& instance : all) {
    bool isPolyhedral = false;
    for (const auto& solid : instance->GetSolids()) isPolyhedral |= solid->PolyBody != nullptr;
    // One solid with a PolyBody is enough to make a "model" instance count as a part instance.
    const bool isModel = instance->IsOfType("model") && !isPolyhedral;
    (isModel == models ? taken : kept).push_back(std::move(instance));
  }
  // The loop has moved every element out of the list, so it must be replaced by the kept ones
  // before anybody reads it again.
  all = std::move(kept);
  return taken;
}
DocumentInstances VekDrwGenDataRetriever::TakePartInstances() {
  return TakeInstances(instances_, false);
}
DocumentInstances VekDrwGenDataRetriever::TakeModelInstances() {
  return TakeInstances(instances_, true);
}

void VekDrwGenDataRetriever::PrepareModelsForBoolean(const std::vector<VekDocumentInstance*>& instances) {
  // Instances of another class, and null pointers, fail the cast and are passed over.
  for (VekDocumentInstance* instance : instances)
    if (auto* model = dynamic_cast<VekModelInstance*>(instance)) model->PrepareForBoolean();
}

const VekMathBox& VekDrwGenDataRetriever::GetBoundingBox(bool* incomplete) const {
  // The flag is optional: callers that only want the box pass null.
  if (incomplete) *incomplete = boxIsIncomplete_;
  return box_;
}

std::vector<VekDftGenResult> VekDrwGenDataRetriever::GetBodyResults() const {
  // Gives one result per solid, not per instance. Instances already handed over by
  // TakePartInstances or TakeModelInstances are no longer in the list and add nothing here.
  std::vector<VekDftGenResult> results;
  for (const auto& instance : instances_)
    for (const auto& solid : instance->GetSolids()) {
      const VekMathTransformation placement = instance->GetPlacementOf(*solid);
      VekDftGenResult& result = results.emplace_back();
      result.SetBody(solid->Body);
      result.SetGeoFactory(instance->GetGeoFactory());
      result.SetTransfo(&placement);
    }
  return results;
}

// ---- Options of one body ----

static void ReadStyleBodyOptions(VekIHlrView* feature, VekBaseUnknown* object, BodyOptions& options) {
  VekIDftGenParamAccess_var ofView = feature, ofObject = object;
  if (!ofView) return;
  ofView->SetViewForGVSAccess(VekIDftGenView_var(feature));
  // The default is in place before the call, so an attribute that is not written reads as its
  // default.
  auto read = [&](const char* name, int otherwise) {
    int value = otherwise;
    VekDftGVSToolbox::GetGVSAttribute(ofView, ofObject, name, value);
    return value != 0;
  };
  // These can only switch an option on. CutInSection at 0 sets uncutInSections; at 1, or left at
  // its default, it keeps whatever the caller had put there.
  options.uncutInSections |= !read("CutInSection", 1);
  options.notProjected |= !read("UseWhenProjected", 1);
  options.hiddenLines |= read("HiddenLines", 0);
}

// What the user changed for that place of the product.
static void ReadUsersBodyOptions(VekIHlrView* feature, VekIDftLinkableObject* place, BodyOptions& options) {
  VekIDftGen2DTo3DStabilizerTable_var table;
  VekIDftGen2DTo3DStabilizer_var changes;
  // Without a place, a table or an entry for that place, the options stay as the style left them.
  if (!place || FAILED(feature->Get3DMgt(VekIDftGen2DTo3DStabilizerTable::ClassId(), table.ReceiveAny())) ||
      !table ||
      FAILED(table->GetInstanceMgtForProduct(place, VekIDftGen2DTo3DStabilizer::ClassId(),
                                             changes.ReceiveAny(), 1)) ||
      !changes)
    return;
  // A value still negative after the call means nothing was specified, and the option keeps its
  // earlier value. Otherwise it is assigned, not merged, so the user can also switch off what the
  // style switched on. For example, cut at 1 clears uncutInSections and cut at 0 sets it.
  int cut = -1, use = -1, hidden = -1;
  if (SUCCEEDED(changes->GetCutSpec(&cut)) && cut >= 0) options.uncutInSections = cut != 1;
  if (SUCCEEDED(changes->GetUseSpec(&use)) && use >= 0) options.notProjected = use == 0;
  if (SUCCEEDED(changes->GetHiddenSpec(&hidden)) && hidden >= 0) {
    options.hiddenLines = hidden == 1;
    // Set for a 0 as well as a 1, so that an explicit "no hidden lines" can be told from no choice
    // at all.
    options.hiddenLinesSet = true;
  }
}

// Builds the link from the root, the path and, when the path ends in one, the representation. The
// path is taken by value because its last element may be removed here.
static VekIDftLinkableObject_var BuildPlace(const VekIPrdObject_var& root, VekListValVekIPrdObject_var path) {
  VekIDftLinkableObject_var place;
  if (!root) return place;
  VekIPLMNavRepOccurrence_var occurrence;
  VekIPrdRepInstance_var instance;
  // These lists count from 1, so the element at Size() is the last one. It is tried as an
  // occurrence first and as a representation instance only if that fails.
  if (path.Size()) occurrence = path[path.Size()];
  if (path.Size() && !occurrence) instance = path[path.Size()];
  // The representation is passed on its own, so it must leave the path: A, B, instance becomes the
  // path A, B plus the instance. A path ending in a plain product stays whole.
  if (occurrence || instance) path.RemovePosition(path.Size());
  if (instance)
    VekDfsLinksToolbox::BuildDftLink(root, path, instance, place.Receive());
  else
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, path, occurrence, place.Receive());
  return place;
}

static bool IsUncutProduct(const VekIPrdObject_var& product) {
  VekBaseUnknown_var reference;
  if (!product || FAILED(product->GetReference(VekBaseUnknown::ClassId(), reference.ReceiveAny())) ||
      VekIPsiRepresentationReference_var(reference))
    return false;
  VekIPsiPLMProperties_var properties = reference;
  VekIValue_var value;
  if (!properties) return false;
  // Only a true value settles it here. A missing or false one still lets V_SupplierName decide.
  if (SUCCEEDED(properties->GetValue("E_DrwUncutInSections", value.Receive())) && value && value->AsBoolean())
    return true;
  return SUCCEEDED(properties->GetValue("V_SupplierName", value.Receive())) && value &&
         value->AsString() == "DRW_Uncut";
}

HRESULT VekDrwGenDataRetriever::GetBodyGenerationOptions(VekBaseUnknown* object, Path path,
                                                         VekIDftLinkableObject* link, BodyOptions& options) {
  // Later steps override earlier ones: style, then the user's changes for the place, then the
  // product's own mark. A product marked uncut therefore stays uncut even where the user asked for
  // a cut. S_FALSE means the options were not touched.
  if (!object) return E_INVALIDARG;
  if (!view_ || !parameters_ || !feature_) return S_FALSE;
  if (UsesStyle()) ReadStyleBodyOptions(feature_, object, options);
  VekIDftLinkableObject_var place = link;
  if (!place) place = BuildPlace(rootProduct_, std::move(path));
  ReadUsersBodyOptions(feature_, place, options);
  if (IsUncutProduct(VekIPrdObject_var(object))) options.uncutInSections = true;
  return S_OK;
}

// ---- Preview ----

HRESULT VekDrwGenDataRetriever::RetrieveVisuAndBbox(Vek3DBagRep** rep, VekMathBox& box) {
  // The caller must pass a pointer that holds null. It receives the bag on S_OK and also on
  // S_FALSE, which says that something was found but the box is empty; on failure it stays null.
  if (!rep || *rep) return E_INVALIDARG;
  VekIDftLinkableObject_var reference;
  if (!linkedObjects_.Size() || !rootProduct_ ||
      FAILED(links_->GetReferenceFeature(VekIDftLinkableObject::ClassId(), reference.ReceiveAny())))
    return E_FAIL;
  // Both scopes last until the function returns, whichever way it does. The wire mode has to be
  // set before LoadNodes, since representations bring their wires along only while it is on.
  AnalyzerUse analyzer(links_, context_);
  const bool wiresAreShown = acceptsWires_ || acceptsPoints_;
  LineicMode lineic(wiresAreShown, true);
  LoadNodes(Need::Visualisation, true);

  box.SetEmpty();
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  HRESULT answer = E_FAIL;
  for (const Scanned& entry : scanned_)
    if (SUCCEEDED(RetrieveVisuAndBbox(entry, *bag, box))) answer = S_OK;
  if (FAILED(answer)) {
    bag->Destroy();
    return answer;
  }
  *rep = bag;
  return box.IsEmpty() ? S_FALSE : S_OK;
}

// What was loaded is found where the scan for it stopped.
std::vector<VekDrwGenDataRetriever::Scanned> VekDrwGenDataRetriever::ScanBelow(const Scanned& scanned) {
  // Goes down one level only. The children get no list of their own, so RetrieveVisuAndBbox calls
  // this again when it reaches them.
  Requests children;
  VekDftGenRequestServices::GetPublicGenRequest(scanned.context, requestFactory_, scanned.request, children);
  std::vector<Scanned> below;
  for (const VekIDftGenRequestWithMatrix_var& child : children) {
    const VekIDftGenRequestWithMatrixInternal_var details = child;
    if (!details) continue;
    // The values of a child are computed from its parent's request, so this runs on the way down,
    // before the child is used.
    details->ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal_var(scanned.request), feature_);
    const VekIDftGenUpdateBufferNode_var node = GetNodeOfRequest(child, scanned.node);
    if (!node) continue;
    // Each child gets its own copy of the context before its matrix is applied; sharing one would
    // add up the placements of siblings.
    below.push_back({child, new VekDftGenContext(*scanned.context), node, {}});
    VekDftGenRequestServices::TransformContext(below.back().context, child);
  }
  return below;
}

HRESULT VekDrwGenDataRetriever::RetrieveVisuAndBbox(const Scanned& scanned, Vek3DBagRep& bag,
                                                    VekMathBox& box) {
  constexpr int kLightResultsLeadOn = 5018008;
  HRESULT answer = E_FAIL;
  VekListValVekIDftGenLightResult_var results;
  if (SUCCEEDED(VekDftGenRequestServices::GetPublicLightResults(scanned.context, requestFactory_,
                                                                scanned.request, results))) {
    // Shown before the check on shownWhole_, because a repeated object still has to appear at each
    // of its placements.
    ShowLightResults(results, *scanned.context, bag, box);
    answer = S_OK;
    int version = 0;
    context_->GetCurrentViewVersion(version);
    // Views with a known version below the limit stop at the light results: 5018007 returns here,
    // while 5018008 and an unset 0 go on to the children.
    if (version && version < kLightResultsLeadOn) return answer;
  }
  // What a document holds is the same wherever it stands: it is looked through once.
  VekBaseUnknown_var object;
  scanned.request->GetGenRequest(object);
  if (SUCCEEDED(answer) && shownWhole_.count(object)) return answer;
  HRESULT below = E_FAIL;
  // Children found by an earlier scan are used as they are, and only a missing list is scanned for
  // now.
  const std::vector<Scanned> found = scanned.below ? std::vector<Scanned>() : ScanBelow(scanned);
  for (const Scanned& child : scanned.below ? *scanned.below : found)
    if (SUCCEEDED(RetrieveVisuAndBbox(child, bag, box))) below = S_OK;
  if (SUCCEEDED(below)) return below;
  // Recorded only when the object had light results and nothing below it succeeded. An object with
  // content below is looked through again at every placement.
  if (SUCCEEDED(answer)) shownWhole_.insert(object);
  return answer;
}

void VekDrwGenDataRetriever::ShowLightResults(const VekListValVekIDftGenLightResult_var& results,
                                              const VekDftGenContext& context, Vek3DBagRep& bag,
                                              VekMathBox& box) {
  const double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLineTolerance, rootProduct_);
  std::unique_ptr<VekMathTransformation> absolute(context.GetTransformation());
  if (!absolute)
    VekSysLogAbend(
        "VekDrwGenDataRetriever::RecurseAndRetrieveVisuAndBbox ERROR : The context does not contain a "
        "transformation");
  for (const VekIDftGenLightResult_var& result : results) {
    VekRep* rep = nullptr;
    if (!result || FAILED(result->GetRep(&rep)) || !rep) continue;
    // Starts afresh from the context's placement for each result, so the relative transformation
    // of one does not carry over to the next.
    VekMathTransformation placement = absolute ? *absolute : VekMathTransformation();
    VekMathTransformation* relative = nullptr;
    result->GetRelativeTransformation(&relative);
    // The relative transformation is applied first, then the absolute one: shifts of 5 and 100
    // along x place the result at 105. The pointer received is owned and freed here.
    if (std::unique_ptr<VekMathTransformation> owned(relative); relative) placement = placement * *relative;
    bool isToDestroy = false;
    result->GetRepToDestroy(isToDestroy);
    Vek3DBagRep* placed = PutIntoBag(*rep, isToDestroy, placement);
    bag.AddChild(*placed);
    const VekMathBox around = placed->GetBox();
    // With both extreme corners inside, the box cannot grow, and the computation of GetRepBox is
    // spared. The representation is already in the bag by then.
    if (!around.IsEmpty() && box.Contains(around.GetLow()) && box.Contains(around.GetHigh())) continue;
    VekMathBox ofRep;
    // Anything with a diagonal below the tolerance is left out of the box, except when points are
    // accepted: a lone point has a diagonal of 0 and would otherwise never count.
    if (GetRepBox(placed, ofRep) && (ofRep.GetDiagonal() >= smallest || acceptsPoints_)) box.AddBox(ofRep);
  }
}

// ---- Representations that a view would show ----

HRESULT VekDrwGenDataRetriever::ComputeListOfResultRepresentations(const Requests& requests,
                                                                   VekListValVekIDftLinkableObject_var& out) {
  // Emptied before the checks, so a failed call does not leave earlier entries behind.
  out.RemoveAll();
  if (!rootProduct_ || !requestFactory_) {
    VekSysLogAbend(
        "VekDrwGenDataRetriever::ComputeListOfResultRepresentations ERROR : The data retriever is not "
        "correctly "
        "initialized");
    return E_FAIL;
  }
  for (const VekIDftGenRequestWithMatrix_var& request : requests)
    RecurseAndListRepresentations(request, nullptr, context_, nullptr, out);
  // The answers of the single requests are ignored; one place found under any of them is enough.
  return out.Size() ? S_OK : E_FAIL;
}

// Walks down from a request until a path ends in a representation, and appends the place of that
// one. Fails when nothing was listed at or below the request.
HRESULT VekDrwGenDataRetriever::RecurseAndListRepresentations(Request* request, Request* parent,
                                                              VekDftGenContext* context, Node* parentNode,
                                                              VekListValVekIDftLinkableObject_var& out) {
  VekIDftGenRequestWithMatrixInternal_var details = request;
  VekBaseUnknown_var object;
  Path* received = nullptr;
  if (!details || FAILED(details->GetGenRequest(object)) || !object ||
      FAILED(details->GetAbsolutePathOfInstances(&received)) || !received)
    return E_FAIL;
  // Takes over the path received, so that every return below frees it.
  std::unique_ptr<Path> path(received);
  details->ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal_var(parent), feature_);
  VekIDftGenUpdateBufferNode_var node = GetNodeOfRequest(request, parentNode);
  if (!node) return E_FAIL;

  // An empty path gives a null element, which matches neither kind, and the walk goes on to the
  // children.
  const VekBaseUnknown_var last =
      path->Size() ? VekBaseUnknown_var((*path)[path->Size()]) : VekBaseUnknown_var();
  if (VekIPLMNavRepOccurrence_var(last) || VekIPrdRepInstance_var(last)) {
    if (VekIDftLinkableObject_var place = BuildPlace(rootProduct_, *path)) {
      out.Append(place);
      return S_OK;
    }
    VekSysLogAbend(
        "VekDrwGenDataRetriever::RecurseAndComputeListOfResultRepresentations ERROR : Failed to retrieve the "
        "rep "
        "occurrence.");
  }
  VekDftGenContext_var own = CreateChildContext(object, *context);
  // The request's matrix must be in the context before the children are asked for, as they are
  // requested with it.
  VekDftGenRequestServices::TransformContext(own, request);
  Requests children;
  VekDftGenRequestServices::GetPublicGenRequest(own, requestFactory_, request, children);
  HRESULT answer = E_FAIL;
  for (const VekIDftGenRequestWithMatrix_var& child : children)
    if (SUCCEEDED(RecurseAndListRepresentations(child, request, context, node, out))) answer = S_OK;
  return answer;
}

// Turns a link into a request the recursion can start from, or returns null when the linked object
// or the factory cannot be had.
static VekIDftGenRequestWithMatrix_var RequestFor(VekIDftLinkableObject& link) {
  VekIDftPublicGenRequest_var source = link.GetLinkedObject(1);
  VekIDftGenRequestFactory_var factory;
  VekIDftGenRequestWithMatrix_var request;
  VekInstantiateComponent("VekDftGenRequestFactoryImpl", VekIDftGenRequestFactory::ClassId(),
                          factory.ReceiveAny());
  if (!source || !factory || FAILED(factory->CreateGenRequestWithMatrix(request))) return nullptr;
  VekListValVekIPrdObject_var path;
  link.GetPathOfInstances(path);
  // The representation goes at the end of the path, which is where RecurseAndListRepresentations
  // looks to decide whether it has arrived.
  if (VekIPrdObject_var representation = link.GetRepInstance(0)) path.Append(representation);
  request->SetGenRequest(source);
  request->SetAbsolutePathOfInstances(&path);
  return request;
}

HRESULT VekDrwGenerativeToolBoxImpl::ComputeListOfResultRepresentations(
    VekIDftGenViewLinks* links, VekDftGenContext* context, VekIDftLinkableObject* link,
    VekListValVekIDftLinkableObject_var& representations) {
  if (!links || !context) return E_INVALIDARG;
  // A null link is let through to here and ends in the failure below, without touching the
  // caller's list.
  VekIDftGenRequestWithMatrix_var request = link ? RequestFor(*link) : VekIDftGenRequestWithMatrix_var();
  if (!request) {
    VekSysLogAbend(
        "VekDrwGenerativeToolBoxImpl::ComputeListOfResultRepresentations ERROR : Failed to construct a list "
        "of "
        "GenRequestWithMatrix for the recursion.");
    return E_FAIL;
  }
  VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
  return retriever->ComputeListOfResultRepresentations({request}, representations);
}
