// The bodies that requests give, as records in document instances.
#include <array>
#include <map>
#include <unordered_map>

#include "interfaces/view_feature.h"
#include "links/data_toolbox.h"
#include "loading/data_retriever.h"
#include "loading/retrieval_scopes.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/operators.h"
#include "platform/older_models/older_models.h"
#include "platform/polyhedral/operators.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cell_helpers.h"
#include "preprocessing/part_instance.h"
#include "requests/light_bag.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"

namespace {

using Request = VekIDftGenRequestWithMatrix;

// An object that is not linkable, or has no document, counts as not from an older model, so its
// results go into part instances.
bool IsFromOlderModel(const VekBaseUnknown_var& object) {
  VekILinkableObject_var linkable = object;
  VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
  return document && (document->IsAKindOf("model") || document->IsAKindOf("DIVAvoved"));
}

// All eight corners are placed, because a turn can bring any of them to the outside. The result
// encloses the placed box but may be larger than the body needs. An empty box stays empty instead
// of gaining points.
VekMathBox Placed(const VekMathBox& box, const VekMathTransformation& placement) {
  VekMathBox placed;
  if (!box.IsEmpty())
    for (int corner = 0; corner < 8; ++corner) placed.AddPoint(placement * box.GetCorner(corner));
  return placed;
}

VekBaseUnknown_var ObjectOf(Request* request) {
  VekBaseUnknown_var object;
  request->GetGenRequest(object);
  return object;
}

// Where the link of a body leads: to the object that was asked, or to one of its bodies.
VekBaseUnknown_var FindLinkOfBody(const VekBaseUnknown_var& object, int identifier) {
  // Zero is what SetSource starts with, so a result that names no body is linked to the object
  // that was asked.
  if (!identifier) return object;
  // A container is asked for the element with this identifier first. When it has none, the search
  // goes on below as for other objects.
  if (VekIContainer_var(object))
    if (VekILinkableObject* body = VekDfsLinksToolbox::GetLinkableFromContainerAndId(object, identifier))
      return VekBaseUnknown_var(body);
  VekIDftBRepModeLink_var link = object;
  // An object that is no such link, or that already leads to this body, is used as it is.
  if (!link || link->GetIdentifier() == identifier) return object;
  VekILinkableObject_var whole;
  if (FAILED(link->GetPointedElement(whole.Receive()))) return object;
  // For example, when a link to body 5 was asked and the result is body 7, the new link keeps the
  // same whole and leads to 7.
  return VekBaseUnknown_var(new VekDftBRepModeLinkImpl(whole, identifier));
}

// A tool itself, or a feature below the object that was asked.
VekISpecObject_var FindBodyFeature(const VekBaseUnknown_var& object, VekOmbObjectInContext* inContext) {
  VekISpecObject_var feature;
  if (inContext) inContext->QueryInterface(VekISpecObject::ClassId(), feature.ReceiveAny());
  // When a tool was asked, whatever feature was found is taken, without the two tests below.
  if (!feature || VekIBasicTool_var(object)) return feature;
  // A product can be reported as its own feature. That is no feature below it, so it is dropped,
  // as is one that cannot be linked to.
  const bool isAskedProduct = VekIPrdObject_var(feature) && VekBaseUnknown_var(feature) == object;
  return isAskedProduct || !VekILinkableObject_var(feature) ? VekISpecObject_var() : feature;
}

// For getters that hand out a newly made object which the caller must delete. The type_identity_t
// keeps Owner from being deduced from the first argument, so the getter alone decides it and a
// pointer to a derived result can be passed.
template <class T, class Owner>
std::optional<T> TakeCopy(std::type_identity_t<Owner>* owner, HRESULT (Owner::*getter)(T**)) {
  T* copy = nullptr;
  if (FAILED((owner->*getter)(&copy)) || !copy) return std::nullopt;
  std::unique_ptr<T> owned(copy);
  return *owned;
}

// These overloads let the templates below treat exact and hybrid results alike. Each returns null
// when the result has no body of that sort.
VekBody_var ExactBodyOf(VekIDftGenResult* result) {
  VekBody_var body;
  result->GetBody(body.Receive());
  return body;
}
VekBody_var ExactBodyOf(VekIDftGenHybridResult* result) {
  VekBody_var body;
  result->GetExactBody(body.Receive());
  return body;
}
// A purely exact result has no polyhedral body, so code that falls back on one finds null here.
VekHandle<VekPolyBody> PolyBodyOf(VekIDftGenResult*) {
  return nullptr;
}
VekHandle<VekPolyBody> PolyBodyOf(VekIDftGenHybridResult* result) {
  VekHandle<VekPolyBody> body;
  result->GetPolyhedralBody(body.Receive());
  return body;
}

}  // namespace

// ---- One node of the product ----

void VekDrwGenDataRetriever::RetrieveResults(VekDftGenContext* context, Node* node) {
  // A node that is filtered out loses only its own requests: its children are still visited below
  // and judged by themselves.
  if (node->HasGenRequests() && GetNodeFilterStatus(node) != VekDrwFilterStatus::kOut) {
    VekListValVekIDftGenRequestWithMatrix requests;
    node->GetUnprocessedGenRequests(requests);
    for (const VekIDftGenRequestWithMatrix_var& request : requests)
      RetrieveResultsOfRequest(context, node, request);
  }
  VekListValVekBaseUnknown* received = nullptr;
  if (FAILED(node->GetChildren(&received)) || !received) return;
  // The list belongs to this method once received, so it is deleted even if a child's retrieval
  // throws.
  std::unique_ptr<VekListValVekBaseUnknown> children(received);
  // Children that are not buffer nodes are passed over, together with what is below them.
  for (const VekBaseUnknown_var& child : *children)
    if (VekIDftGenUpdateBufferNode_var below = child) RetrieveResults(context, below);
}

static void TraceCount(const char* call, int bodies) {
  if (bodies)
    TraceRetrieval("# of bodies [VekIDftPublicGenRequest::" + std::string(call) +
                   "()]= " + std::to_string(bodies));
}

void VekDrwGenDataRetriever::RetrieveResultsOfRequest(VekDftGenContext* context, Node* node,
                                                      Request* request) {
  VekBaseUnknown_var object = ObjectOf(request);
  // This must precede all retrieval, because AddResults and AddLightResults read the placement of
  // the bodies back from the context. If it fails, the request is skipped, since the context could
  // still hold the place of an earlier one.
  if (!object || FAILED(VekDftGenRequestServices::TransformContext(context, request))) return;
  SetStyleAccessOfContext(object, context);
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  monitor->InitateResDump(VekIDftGenRequestWithMatrixInternal_var(request));

  // The empty list passed as results only selects the type, and each call fills its own copy. The
  // object is noted in publicRequests_ only when temporary geometry was asked, the call succeeded
  // and AddResults kept at least one record.
  auto retrieve = [&](auto ask, VekDftUpdatePublicResType::Enum kind, auto results, bool temporary) {
    // Indexed by kind, so the order of the names must follow the values of the enumeration.
    static constexpr const char* kCalls[] = {"GetHybridResults", "GetHybridTmpGeometry", "GetResults",
                                             "GetTmpGeometry"};
    HRESULT answer = ask(context, requestFactory_, request, results);
    TraceCount(kCalls[kind], results.Size());
    if (SUCCEEDED(answer) && SUCCEEDED(AddResults(context, node, request, results, temporary)) && temporary)
      publicRequests_.emplace_back(object);
    // The monitor is told of failed answers too. The list is converted only when it is active, to
    // spare the copying otherwise.
    if (monitor->IsActivated()) {
      VekListValVekBaseUnknown_var dumped;
      for (const auto& result : results) dumped.Append(result);
      monitor->PublicResDump(dumped, kind, answer);
    }
  };
  using Services = VekDftGenRequestServices;
  using Kind = VekDftUpdatePublicResType;
  // Exact mode asks twice, for lasting and for temporary geometry, with hybrid calls when meshes
  // are mixed in. Other modes ask for light results, except VekDftNoResultRead, which asks for
  // nothing.
  if (representationMode_ == VekDftExact && !request_.mixesMeshes) {
    retrieve(Services::GetPublicResults, Kind::Exact, VekListValVekIDftGenResult_var(), false);
    retrieve(Services::GetPublicTemporaryGeometry, Kind::ExactTemporary, VekListValVekIDftGenResult_var(),
             true);
  } else if (representationMode_ == VekDftExact) {
    retrieve(Services::GetPublicHybridResults, Kind::Hybrid, VekListValVekIDftGenHybridResult_var(), false);
    retrieve(Services::GetPublicHybridTemporaryGeometry, Kind::HybridTemporary,
             VekListValVekIDftGenHybridResult_var(), true);
  } else if (representationMode_ != VekDftNoResultRead) {
    VekDftGenContext_var light = context;
    VekIDftGenRequestWithMatrixInternal_var details = request;
    if (details && details->IsLinkOnTool()) {
      // The description goes on a copy, because the context is shared by all requests and would
      // carry it on to the next ones.
      light = new VekDftGenContext(*context);
      light->AddDescription("LinkOnTool");
    }
    VekListValVekIDftGenLightResult_var results;
    const HRESULT answer = Services::GetPublicLightResults(light, requestFactory_, request, results);
    TraceCount("GetLightResults", results.Size());
    if (SUCCEEDED(answer)) AddLightResults(context, node, request, results);
  }
}

// ---- Instances ----

std::unique_ptr<VekDocumentInstance> VekDrwGenDataRetriever::CreateInstance(
    VekBaseUnknown* object, Node* node, bool isModel, const VekMathTransformation& placement) {
  // A link to one body is replaced by the whole it points into, so that the instance stands for
  // the whole and its records tell the bodies apart. If the whole cannot be had, the link itself
  // serves as source.
  VekBaseUnknown_var link, source = object;
  node->GetLinkableObject(link);
  if (VekIDftBRepModeLink_var ofOneBody = source) {
    VekILinkableObject_var whole;
    if (SUCCEEDED(ofOneBody->GetPointedElement(whole.Receive()))) source = whole;
  }
  std::unique_ptr<VekDocumentInstance> instance;
  // Null when the node has no link; a model instance then gets a null product.
  VekIDftLinkableObject_var place = link;
  if (isModel)
    instance = std::make_unique<VekModelInstance>(source, place ? place->GetProduct() : VekIProduct_var(),
                                                  &placement);
  else
    instance = std::make_unique<VekPartInstance>(source, nullptr, &placement);
  instance->SetDftLinkableObject(link);
  return instance;
}

// The context hands over a transformation that must be deleted here. Without one, a
// default-constructed transformation is used.
static VekMathTransformation PlacementOf(const VekDftGenContext* context) {
  std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
  return placement ? *placement : VekMathTransformation();
}

// Bodies of one container share an instance.
template <class Result>
HRESULT VekDrwGenDataRetriever::AddResults(VekDftGenContext* context, Node* node, Request* request,
                                           const VekListVal<VekHandle<Result>>& results, bool temporary) {
  const VekBaseUnknown_var object = ObjectOf(request);
  const bool isModel = IsFromOlderModel(object);
  // Gathered locally and moved to instances_ at the end, so a request that yields no record adds
  // nothing there.
  DocumentInstances instances;
  // Keyed by the implementation object, since different interface pointers may stand for the same
  // container. Results without a container are looked up under null.
  std::unordered_map<VekBaseUnknown*, VekDocumentInstance*> known;
  auto ofContainer = [&](const VekBaseUnknown_var& container) -> VekDocumentInstance*& {
    return known[container ? container->GetImpl(0) : nullptr];
  };
  for (const auto& result : results) {
    if (!result) continue;
    auto record = CreateRecord<Result>(context, node, request, result, isModel, temporary);
    // A result with neither an exact nor a polyhedral body marks its object as unreadable. This
    // stands before the test of the record, because such a result gets no record and would be
    // skipped unnoticed.
    if (!ExactBodyOf(result) && !PolyBodyOf(result)) NoteName(object, unreadable_);
    if (!record) continue;
    VekGeoFactory_var container;
    result->GetGeoFactory(container.Receive());
    VekDocumentInstance* instance = ofContainer(container);
    // Instances are made only once a record exists for them, so none of them is left without a
    // solid.
    if (!instance) {
      instance = instances.emplace_back(CreateInstance(object, node, isModel, PlacementOf(context))).get();
      if (container) instance->SetContainer(container);
      // The instance is filed under the container it reports itself, so that later results from
      // there find it. An entry that is already there is kept.
      if (auto& first = ofContainer(instance->GetContainer()); !first) first = instance;
    }
    instance->AddSolid(std::move(record));
  }
  if (instances.empty()) return E_UNEXPECTED;
  std::move(instances.begin(), instances.end(), std::back_inserter(instances_));
  return S_OK;
}

bool VekDrwGenDataRetriever::IsInBackground(Node* node) {
  return node->GetBackgroundSpec() == 1;
}

// ---- Records ----

// None when the place says nothing of how it is drawn.
static std::optional<VekVisPropertiesValues> GetLooksOfPlace(VekIDftGenUpdateBufferNode& node) {
  VekVisPropertiesValues looks;
  // Only the return codes matter here. One of colour, line type or width that is set is enough to
  // keep the whole set of properties.
  unsigned ignored[3];
  if (SUCCEEDED(node.GetVisProperties(looks)) &&
      (SUCCEEDED(looks.GetColor(ignored[0], ignored[1], ignored[2])) ||
       SUCCEEDED(looks.GetLineType(ignored[0])) || SUCCEEDED(looks.GetWidth(ignored[0]))))
    return looks;
  return {};
}

// What it was requested from, and the feature that it is.
template <class Result>
static void SetSource(VekDrwSolStruct& record, Result& result, const VekBaseUnknown_var& object,
                      bool isModel) {
  int identifier = 0;
  result.GetIdentifier(identifier);
  // CreateModelRecord has already set the link to the element itself, and that must not be
  // overwritten. Records of other bodies, and polyhedral ones of models, arrive here without a
  // link.
  if (!record.LinkableFeature) record.LinkableFeature = isModel ? object : FindLinkOfBody(object, identifier);
  VekHandle<VekOmbObjectInContext> feature;
  result.GetFeature(feature.Receive());
  record.BodyFeature = FindBodyFeature(object, feature);
}

template <class Result>
static void SetLooks(VekDrwSolStruct& record, Result& result, VekIDftGenUpdateBufferNode& node) {
  // Two sources are kept side by side and not merged: what the result says of its looks, and what
  // the place in the product says.
  record.VisualProperties = TakeCopy(&result, &VekDftGenResultOptions::GetVisuProperties);
  record.SecondVisualProperties = GetLooksOfPlace(node);
  VekDftBodyGeomType type{};
  result.GetGeometryType(type);
  record.IsReplaced = type == VekDftReplacedBody;
  VekDftGraphicPriority priorities[3] = {};
  result.GetGraphicPriority(priorities);
  record.GraphicPriority = {priorities[0], priorities[1], priorities[2]};
}

template <class Result>
std::shared_ptr<VekDrwSolStruct> VekDrwGenDataRetriever::CreateRecord(VekDftGenContext* context, Node* node,
                                                                      Request* request, Result* result,
                                                                      bool isModel, bool temporary) {
  using Internal = std::conditional_t<std::is_same_v<Result, VekIDftGenResult>, VekIDftGenResultInternal,
                                      VekIDftGenHybridResultInternal>;
  const VekHandle<Internal> details = result;
  // Discarded bodies are dropped before MarkView, so they leave no mark on the view. A result
  // without an exact body is never found discarded here, because IsDiscarded answers false for
  // null.
  if (!details || IsDiscarded(node, ExactBodyOf(result))) return nullptr;
  MarkView(*details);
  // This creates the record and its filter flags, so it comes before the steps that fill in the
  // rest. SetTreatment later adds to these flags.
  std::shared_ptr<VekDrwSolStruct> record = CreateShownRecord(*details, PlacementOf(context), isModel);
  if (!record) return nullptr;
  record->BodyClass = temporary ? VekDrwSolStruct::kTemporary : VekDrwSolStruct::kOrdinary;
  record->JournalList.emplace();
  SetSource(*record, *details, ObjectOf(request), isModel);
  SetLooks(*record, *details, *node);
  SetTreatment(*record, *details, node, request);
  return record;
}

bool VekDrwGenDataRetriever::IsDiscarded(Node* node, VekBaseUnknown* body) {
  // Without discarded bodies, the usual quick way out, the node is not even asked for its link.
  if (!discarded_.Size() || !body) return false;
  VekBaseUnknown_var place;
  node->GetLinkableObject(place);
  const std::vector<VekBody_var>* bodies = discarded_.Find(VekIDftLinkableObject_var(place));
  // Compared with IsEqual and not by pointer, since the same body may arrive through another
  // interface pointer.
  return bodies && std::any_of(bodies->begin(), bodies->end(),
                               [&](const VekBody_var& discarded) { return discarded->IsEqual(body); });
}

void VekDrwGenDataRetriever::MarkView(VekDftGenResultInternals& result) {
  constexpr unsigned kMarks[] = {0xC521974F, 0xC5219743};  // of bodies that concern the whole view
  int identifier = 0;
  result.GetIdentifier(identifier);
  const VekIHlrViewLists_var view = feature_;
  // The identifier is compared as unsigned because both constants lie above the range of int. The
  // view receives it in its signed form.
  if (view && std::count(std::begin(kMarks), std::end(kMarks), static_cast<unsigned>(identifier)))
    view->MarkWithIdentifier(identifier);
}

// Null when the view shows nothing of the body.
template <class Result>
std::shared_ptr<VekDrwSolStruct> VekDrwGenDataRetriever::CreateShownRecord(Result& result,
                                                                           VekMathTransformation placement,
                                                                           bool isModel) {
  VekDftBodyFilterDefinition ofWires{}, ofPoints{};
  result.GetBodyFilterDefinition(ofWires, ofPoints);
  const bool wires = ofWires == VekDftBodyFilterAsked, points = ofPoints == VekDftBodyFilterAsked;
  const auto relative = TakeCopy(&result, &VekDftGenResultOptions::GetRelativeTransformation);
  // The relative transformation acts first, then the placement: a shift of 10 along x inside a
  // placement that shifts by 5 gives 15. The product serves to measure the extent, while the
  // record receives the relative one alone.
  if (relative) placement = placement * *relative;
  const VekListValVekGeometry_var filled = result.GetFilledFacesList();

  std::shared_ptr<VekDrwSolStruct> record;
  // The exact body wins when a hybrid result has both; the mesh is used only in its absence.
  if (const VekBody_var body = ExactBodyOf(&result))
    record = isModel ? CreateModelRecord(body, placement)
                     : CreateBodyRecord(body, placement, wires, points, filled.Size() > 0);
  else if (const VekHandle<VekPolyBody> poly = PolyBodyOf(&result))
    record = CreatePolyRecord(poly, placement, isModel, wires, points);
  if (!record) return nullptr;
  record->Geometries = filled;
  result.GetFilledTag(record->Tag);
  if (relative) record->Placement = *relative;
  return record;
}

template <class Result>
void VekDrwGenDataRetriever::SetTreatment(VekDrwSolStruct& record, Result& result, Node* node,
                                          Request* request) const {
  result.GetViewOperatorsToInhibit(record.OperatorTypes.Receive());
  int group = 0;
  result.GetHLRPriorityGroup(group);
  // The background overrides whatever priority group the result asks for.
  record.PriorityGroup = IsInBackground(node) ? VekDrwSolStruct::kBackground : group;
  VekDftGenCutModeForSection cut{};
  VekDftGenHiddenLineMode hidden{};
  result.GetCutModeForSection(cut);
  result.GetHiddenLineMode(hidden);
  // Added with |= because the flags already hold what FlagsOfFilter set when the record was
  // created.
  record.Flags |= FlagsOf(GetGenerationModes(node, request, cut, hidden), node);
  VekIDftGenApplicativeInfoContainer_var info;
  result.GetApplicativeInfoContainer(info.Receive(), false);
  SetGenerationInfo(record, request, info);
}

void VekDrwGenDataRetriever::SetGenerationInfo(VekDrwSolStruct& record, Request* request,
                                               VekIDftGenApplicativeInfoContainer* ofResult) {
  request->GetApplicativeInfoContainer(record.RequestInfo.Receive(), false);
  record.ResultInfo = ofResult;
}

static unsigned FlagsOfFilter(bool drawn, bool wiresAsked, bool pointsAsked) {
  // A body can be kept without being drawn. A wire body whose points alone were asked gets
  // kNotDrawn and kPoints.
  unsigned flags = drawn ? 0u : unsigned(VekDrwSolStruct::kNotDrawn);
  if (wiresAsked) flags |= VekDrwSolStruct::kWires;
  if (pointsAsked) flags |= VekDrwSolStruct::kPoints;
  return flags;
}

// Only what has an extent that the view shows is kept. A wire body may be there for its points alone.
std::shared_ptr<VekDrwSolStruct> VekDrwGenDataRetriever::CreateBodyRecord(
    VekBody* body, const VekMathTransformation& placement, bool wiresAsked, bool pointsAsked,
    bool hasFilledFaces) {
  constexpr double kRounding = 1e-9;
  const int dimension = body->GetDimension();
  const bool wires = acceptsWires_ || wiresAsked;
  // Faces and solids pass in any case and wires when they are accepted or asked. When points are
  // wanted everything passes, so a wire body may get through here and is then flagged as not
  // drawn.
  if (!(dimension >= 2 || (dimension == 1 && wires) || acceptsPoints_ || pointsAsked)) return nullptr;
  // An infinite body has no usable extent, so it is kept only for the sake of its filled faces.
  if (body->GetInfinite() && !hasFilledFaces) return nullptr;

  auto record = std::make_shared<VekDrwSolStruct>();
  record->Body = record->RetrievedBody = body;
  record->Flags = FlagsOfFilter(dimension != 1 || wires, wiresAsked, pointsAsked);
  VekMathBox box;
  body->GetBoundingBox(box);
  const VekMathBox placed = Placed(box, placement);
  // A shift or a quarter turn leaves the diagonal as it was, but an oblique turn makes the box of
  // the box too large. A unit cube turned by 45 degrees about z goes from 1.732 to 2.236. Such
  // bodies wait for AddTurnedBodies, which measures them exactly if it matters; kRounding keeps
  // mere rounding from sending others there.
  if (placed.GetDiagonal() > box.GetDiagonal() * (1 + kRounding))
    turnedBodies_.push_back({body, placement, placed});
  else
    box_.AddBox(placed);
  return record;
}

void VekDrwGenDataRetriever::AddTurnedBodies() {
  // Thousands of equal ones may be turned alike: each by itself, as if it stood at the origin.
  std::map<std::pair<VekBody*, std::array<double, 9>>, VekMathBox> measured;
  // The list is emptied as it is taken, so a second call does not measure the same bodies again.
  for (const TurnedBody& turned : std::exchange(turnedBodies_, {})) {
    VekMathBox all = box_;
    all.AddBox(turned.box);
    // The rough box encloses the body, so if it does not enlarge the whole, the exact one cannot
    // either and the costly measurement is spared. As box_ grows in this loop, later bodies are
    // more likely to end here.
    if (all.GetDiagonal() == box_.GetDiagonal()) continue;
    std::array<double, 9> turn;
    turned.placement.GetCoef(turn.data(), 9);
    // The key holds the body and the nine coefficients of the turn, without the shift. The
    // coefficients must agree exactly; nearly equal turns are measured separately.
    const auto [known, isNew] = measured.try_emplace({turned.body.Get(), turn});
    if (isNew) known->second = VekMeasureInPlace(*turned.body, {turned.placement.GetMatrix(), {}});
    // The shift is applied after the measurement. It only moves the box, so nothing of its
    // tightness is lost.
    box_.AddBox(Placed(known->second, VekMathTransformation(turned.placement.GetVector())));
  }
}

// Whatever its dimension: the model says what it shows. An element behind a ditto brings the ditto's place
// along.
std::shared_ptr<VekDrwSolStruct> VekDrwGenDataRetriever::CreateModelRecord(
    VekBody* element, const VekMathTransformation& placement) {
  auto record = std::make_shared<VekDrwSolStruct>();
  // RetrievedBody stays the element as delivered, while Body may be exchanged below for the one
  // behind the ditto.
  record->Body = record->RetrievedBody = element;
  VekMathTransformation inModel = placement;
  if (VekIK1ElementThroughDitto_var ditto = VekBaseUnknown_var(element)) {
    VekBaseUnknown* received = nullptr;
    VekBaseUnknown_var behind;
    if (SUCCEEDED(ditto->GetElement(received))) *behind.Receive() = received;
    if (VekBody_var body = behind) record->Body = body;
    record->Placement.emplace();
    ditto->GetTransformation(*record->Placement);
    // The ditto's place acts first, then that of the model, so that the box is measured where the
    // element is finally seen.
    inModel = placement * *record->Placement;
  }
  // Set after the exchange, so that the link leads to the element behind the ditto. SetSource
  // leaves a link alone that is already there.
  record->LinkableFeature = record->Body;
  VekMathBox box;
  record->Body->GetBoundingBox(box);
  box_.AddBox(Placed(box, inModel));
  return record;
}

std::shared_ptr<VekDrwSolStruct> VekDrwGenDataRetriever::CreatePolyRecord(
    VekPolyBody* body, const VekMathTransformation& placement, bool isModel, bool wiresAsked,
    bool pointsAsked) {
  const VekPolyAttributes* attributes = body->GetAttributes();
  const bool hasFaces = body->GetNbFaces() > 0;
  // With the switch on, or without attributes, the mesh itself is searched for free wires and
  // isolated points.
  const bool saysWhatItHas = attributes && !Switch::DRW_WF_3DPTS_FILTER;
  const bool hasWires = saysWhatItHas ? attributes->HasWires() : HasWirePolyEdges(body);
  const bool hasPoints = saysWhatItHas ? attributes->HasPoints() : HasIsolatedPolyVertices(body);
  const bool wires = acceptsWires_ || wiresAsked, points = acceptsPoints_ || pointsAsked;
  // Content of older models is kept whatever it consists of. Otherwise there must be faces, or
  // wires or points that are wanted, unless the switch lets everything through.
  if (!isModel && !hasFaces && !(hasWires && wires) && !(hasPoints && points) &&
      !Switch::DRW_PolyData_ExtractBadDim)
    return nullptr;

  auto record = std::make_shared<VekDrwSolStruct>();
  record->PolyBody = new VekDrwPolyBody(body, attributes ? attributes->GetIdentifier() : 0);
  // Not drawn is only a body without faces whose wires nobody wants, which is here for its points.
  // One that consists of points alone counts as drawn.
  if (!isModel) record->Flags = FlagsOfFilter(hasFaces || !hasWires || wires, wiresAsked, pointsAsked);
  VekMathBox box;
  // The placement goes into the measurement itself, so no box is turned afterwards and the body
  // need not wait in turnedBodies_. If measuring fails, the record is kept but adds nothing to the
  // extent.
  if (SUCCEEDED(VekPolyGetBoundingBox(body, &placement, box))) box_.AddBox(box);
  return record;
}

// ---- How a body is treated: the user's changes come first, then the product, then result and style ----

BodyModes VekDrwGenDataRetriever::GetNodeGenerationModes(Node* node) const {
  // Without request and result, only the node, the product and the settings of the view decide.
  // The zeros stand for a result that has no opinion.
  return GetGenerationModes(node, nullptr, 0, 0);
}

// As BodyModes::uncutInSections.
static int UncutByNode(int cutSpec) {
  // The sense is reversed: a cut specification of 0 gives 1, uncut, and 2 stays 2. Other values
  // mean that the body is cut.
  if (cutSpec == 0) return 1;
  return cutSpec == 2 ? 2 : 0;
}
static int UncutByResult(int cutMode) {
  if (cutMode == VekDftCut) return 0;
  return cutMode == VekDftNotCut ? 1 : 2;
}

BodyModes VekDrwGenDataRetriever::GetGenerationModes(Node* node, Request* request, int cutMode,
                                                     int hiddenLineMode) const {
  // Null when no request is given, and the style then counts as cutting and as showing no hidden
  // lines.
  VekIDftGenRequestWithMatrixInternal_var style = request;
  const bool uncutByStyle = style && style->GetCutInSection() == 0;
  const int uncutByProduct = isFrom2DLayout_ ? -1 : node->GetUncutInSections();
  // Of a product's extension; -1 when it says nothing.
  auto state = [&](int value) { return isFrom2DLayout_ ? -1 : value; };
  const int sectionVersion = request_.section ? request_.section->version : 0;
  BodyModes modes;

  // The first source that says something wins, and -1 means silence. With the node, extension and
  // product silent, kCurrentTools set and a cut mode of VekDftNotCut, the result gives 1. A cut
  // mode of 0 leaves the choice to the style.
  const int cut = node->GetCutSpec(), resolved = node->GetResolvedCutSpec();
  if (cut != -1)
    modes.uncutInSections = UncutByNode(cut);
  else if (int extension = state(node->GetPLMExtensionState1()); extension != -1)
    modes.uncutInSections = extension;
  else if (uncutByProduct != -1)
    modes.uncutInSections = 1;
  else if ((sectionVersion & SectionProfile::kCurrentTools) && cutMode)
    modes.uncutInSections = UncutByResult(cutMode);
  else
    modes.uncutInSections = uncutByStyle;
  // Changes only the kind of uncut, from 1 to 2; a body that is cut stays cut.
  if (modes.uncutInSections && (sectionVersion & SectionProfile::kShowsAllUncut)) modes.uncutInSections = 2;

  const bool otherwise = uncutByProduct != -1 || uncutByStyle;
  const int extension = state(node->GetPLMExtensionState2());
  modes.skipsScrewNut = resolved != -1 ? resolved == 0 : otherwise;
  // The second extension state affects breakouts only, and only while the resolved specification
  // is silent. With resolved -1, extension 0 and an uncut style, screws and nuts are skipped but
  // breakouts are not.
  modes.skipsBreakouts = resolved == -1 && extension != -1 ? extension != 0 : modes.skipsScrewNut;

  // Turns the result's mode into the values of BodyModes::hiddenLines. Mode 0 becomes -1 and
  // leaves the choice to the style; a mode outside 0 to 3 becomes 0 and so switches hidden lines
  // off.
  static constexpr int kOfResult[] = {-1, 0, 1, 3};
  const int hidden = node->GetHiddenSpec();
  const int ofResult = hiddenLineMode >= 0 && hiddenLineMode <= 3 ? kOfResult[hiddenLineMode] : 0;
  // A node that forbids hidden lines beats even the view's own request. That request in turn beats
  // a node that allows them: with a specification of 1 and no request the outcome is 1, and with
  // both silent a result mode of 3 gives 3.
  if (hidden == 0)
    modes.hiddenLines = 0;
  else if (request_.hiddenLines)
    modes.hiddenLines = request_.hiddenLines;
  else if (hidden != -1)
    modes.hiddenLines = 1;
  else if (ofResult != -1)
    modes.hiddenLines = ofResult;
  else
    modes.hiddenLines = style && style->GetHiddenLines() == 1;
  return modes;
}

unsigned VekDrwGenDataRetriever::FlagsOf(const BodyModes& modes, Node* node) const {
  using Record = VekDrwSolStruct;
  unsigned flags = 0;
  if (modes.uncutInSections == 1) flags |= Record::kUncutInSections;
  if (modes.uncutInSections == 2) flags |= Record::kUncutInSections2;
  if (modes.skipsBreakouts) flags |= Record::kNoBreakouts;
  if (modes.skipsScrewNut) flags |= Record::kNoScrewNut;
  // Tested while flags holds only the cutting exceptions above, so it must stay before the
  // hidden-line and shading flags, which would otherwise suppress kExcluded.
  if (!flags && node->GetLoadMark()) flags |= Record::kExcluded;
  if (modes.hiddenLines) flags |= Record::kHiddenLines;
  // Automatic hiding comes on top of kHiddenLines and does not replace it.
  if (modes.hiddenLines == VekDrwAutomaticHiddenLines) flags |= Record::kAutoHide;
  if (IsInBackground(node)) flags |= Record::kUnshaded;
  return flags;
}

// ---- Representations ----

// Of a group some members are left out; the others are in both. Null when nothing is left, and the same one
// when all is.
template <class Test>
static VekRep* CopyWithout(VekRep& rep, Test isLeftOut) {
  // Tested before looking inside, so a group that is itself left out takes all its members with
  // it.
  if (isLeftOut(rep.GetModelObject())) return nullptr;
  auto* group = dynamic_cast<Vek3DBagRep*>(&rep);
  if (!group) return &rep;
  std::vector<VekRep*> left;
  bool isWhole = true;
  for (VekRep* child : group->GetChildren()) {
    VekRep* copy = CopyWithout(*child, isLeftOut);
    if (copy) left.push_back(copy);
    // A child that returns as another pointer was changed somewhere below, so its parents up to
    // the top are copied as well. Unchanged branches are used again as they are.
    isWhole &= copy == child;
  }
  // A group that was empty from the start is whole and is kept; one that has lost all its members
  // gives null. For A and B with B left out, a new bag with A alone is made below.
  if (isWhole || left.empty()) return isWhole ? group : nullptr;
  Vek3DBagRep* copy = Vek3DBagRep::CreateRep();
  // Attributes, inheritance and matrix are carried over, so that the remaining members keep their
  // looks and place.
  copy->SetGraphicAttributeSet(group->GetGraphicAttributeSet());
  copy->SetInheritanceMode(group->GetInheritanceMode());
  if (group->GetMatrix()) copy->SetMatrix(*group->GetMatrix());
  for (VekRep* child : left) copy->AddChild(*child);
  return copy;
}

HRESULT VekDrwGenDataRetriever::AddLightResults(VekDftGenContext* context, Node* node, Request* request,
                                                const VekListValVekIDftGenLightResult_var& results) {
  if (!results.Size()) return E_INVALIDARG;
  const VekBaseUnknown_var object = ObjectOf(request);
  const VekMathTransformation placement = PlacementOf(context);
  // One instance serves all results of the request, unlike AddResults, which makes one for each
  // container.
  auto instance = CreateInstance(object, node, IsFromOlderModel(object), placement);
  const double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view_);
  for (const VekIDftGenLightResult_var& result : results) {
    VekRep* rep = nullptr;
    if (!result || FAILED(result->GetRep(&rep)) || !rep) continue;
    auto record = std::make_shared<VekDrwSolStruct>();
    bool isToDestroy = false;
    result->GetRepToDestroy(isToDestroy);
    if (discarded_.Size()) {
      VekRep* left = CopyWithout(*rep, [&](VekBaseUnknown* object) { return IsDiscarded(node, object); });
      if (left != rep && isToDestroy) rep->Destroy();
      if (!left) continue;
      // A copy was made here, so it has to be destroyed later even if the result wanted its own
      // representation left alone.
      isToDestroy |= left != rep;
      rep = left;
    }
    record->SetRep(PutIntoBag(*rep, isToDestroy));
    record->Placement = TakeCopy(result.Get(), &VekIDftGenLightResult::GetRelativeTransformation);
    record->LinkableFeature = object;
    record->SecondVisualProperties = GetLooksOfPlace(*node);
    // Light results are not asked for cut or hidden-line modes; the zeros leave these to the node,
    // the product, the view and the style.
    record->Flags = FlagsOf(GetGenerationModes(node, request, 0, 0), node);
    VekIDftGenApplicativeInfoContainer_var info;
    result->GetApplicativeInfoContainer(info.Receive(), false);
    SetGenerationInfo(*record, request, info);

    // Measured where it stands: the box of a turned box would be too large.
    Vek3DBagRep* placed =
        PutIntoBag(*rep, false, record->Placement ? placement * *record->Placement : placement);
    VekMathBox box;
    // A representation smaller than the tolerance does not widen the extent unless points are
    // accepted, since a point has no size. Its record is added either way.
    if (GetRepBox(placed, box) && (box.GetDiagonal() >= smallest || acceptsPoints_)) box_.AddBox(box);
    // This bag was made for measuring only; the record has its own.
    placed->Destroy();
    instance->AddSolid(std::move(record));
  }
  // Nothing is added to instances_ when every representation was null, failed or discarded.
  if (instance->GetSolids().empty()) return E_UNEXPECTED;
  instances_.push_back(std::move(instance));
  return S_OK;
}

// Planes and the like reach out of the box that can be measured: their sphere tells what is seen of them.
static VekMathBox BoxOfSphere(VekRep* rep) {
  auto* shown = dynamic_cast<Vek3DRep*>(rep);
  const Vek3DBoundingSphere sphere = shown ? shown->GetBoundingElement() : Vek3DBoundingSphere();
  // An invalid sphere gives an empty box, which GetRepBox reports as nothing to measure.
  if (!sphere.IsValid()) return {};
  const VekMathVector reach(sphere.GetRadius(), sphere.GetRadius(), sphere.GetRadius());
  // A cube around the sphere: centre at the origin and radius 5 give corners at -5 and 5 on each
  // axis.
  return {sphere.GetCenter() - reach, sphere.GetCenter() + reach};
}

bool VekDrwGenDataRetriever::GetRepBox(VekRep* rep, VekMathBox& box) {
  constexpr double kMeasurable = 0.999 * VekMathInfinite;
  if (!rep) return false;
  // Made at the first call and kept for the following ones. What acceptsPoints_ and acceptsWires_
  // say is read only then, so both must be settled before anything is measured.
  if (!boxRender_) {
    boxSupport_ = new VekSupport(100, 100);
    boxRender_ = new Vek3DBoundingBoxRender(boxSupport_, Vek4x4Matrix());
    if (!acceptsPoints_) boxRender_->DisableMarkerElements();
    if (!acceptsWires_) boxRender_->DisableLineicElements();
  }
  rep->Draw(*boxRender_, 1);
  const VekMathBox measured = boxRender_->GetBox();
  // Reset before any return, or the next representation would be measured together with this one.
  boxRender_->Reset();
  if (measured.IsEmpty()) return false;
  auto isBounded = [](const VekMathPoint& corner) {
    return std::max({std::abs(corner.GetX()), std::abs(corner.GetY()), std::abs(corner.GetZ())}) <
           kMeasurable;
  };
  // One corner with a coordinate at or beyond the limit is enough to give up the measured box for
  // that of the sphere.
  box = isBounded(measured.GetLow()) && isBounded(measured.GetHigh()) ? measured : BoxOfSphere(rep);
  return !box.IsEmpty();
}
