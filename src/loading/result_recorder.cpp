/*
 * Asks a request for its results and turns them into records, grouped in document instances that
 * TakeParts and TakeModels hand out later. Record chooses by the mode of the view: exact or hybrid
 * bodies go through AddResults and CreateRecord, light results through AddPictures and
 * CreatePictureRecord. On the way the extents of what is kept are added to a shared content box.
 * Objects that gave temporary geometry are remembered, and the destructor releases that geometry,
 * so the recorder must outlive its use.
 */
#include "loading/result_recorder.h"

#include <algorithm>
#include <unordered_map>

#include "interfaces/view_feature.h"
#include "links/data_toolbox.h"
#include "loading/retrieval_scopes.h"
#include "loading/style_access.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/older_models/older_models.h"
#include "platform/polyhedral/operators.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cell_helpers.h"
#include "preprocessing/part_instance.h"
#include "requests/light_bag.h"
#include "startup/switches.h"
#include "startup/update_monitor.h"

namespace {

bool IsFromOlderModel(const VekBaseUnknown_var& object) {
  VekILinkableObject_var linkable = object;
  // An object that is not linkable or has no document counts as not coming from an older model.
  VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
  return document && (document->IsAKindOf("model") || document->IsAKindOf("DIVAvoved"));
}

VekBaseUnknown_var ObjectOf(VekIDftGenRequestWithMatrix* request) {
  VekBaseUnknown_var object;
  request->GetGenRequest(object);
  return object;
}

// Where the link of a body leads: to the object that was asked, or to one of its bodies.
VekBaseUnknown_var FindLinkOfBody(const VekBaseUnknown_var& object, int identifier) {
  if (!identifier) return object;
  if (VekIContainer_var(object))
    if (VekILinkableObject* body = VekDfsLinksToolbox::GetLinkableFromContainerAndId(object, identifier))
      return VekBaseUnknown_var(body);
  // A link to one body is reused when the identifiers agree. If the object points to body 3 of an
  // element and the result says 3, the object itself is returned; if the result says 5, a new link
  // to body 5 of the same element is made.
  VekIDftBRepModeLink_var link = object;
  if (!link || link->GetIdentifier() == identifier) return object;
  VekILinkableObject_var whole;
  if (FAILED(link->GetPointedElement(whole.Receive()))) return object;
  return VekBaseUnknown_var(new VekDftBRepModeLinkImpl(whole, identifier));
}

// A tool itself, or a feature below the object that was asked.
VekISpecObject_var FindBodyFeature(const VekBaseUnknown_var& object, VekOmbObjectInContext* inContext) {
  VekISpecObject_var feature;
  if (inContext) inContext->QueryInterface(VekISpecObject::ClassId(), feature.ReceiveAny());
  // For a tool the feature is taken as it is. Otherwise it must be linkable and must not be the
  // very product that was asked, since that would say nothing about the single body; in those
  // cases the result is null.
  if (!feature || VekIBasicTool_var(object)) return feature;
  const bool isAskedProduct = VekIPrdObject_var(feature) && VekBaseUnknown_var(feature) == object;
  return isAskedProduct || !VekILinkableObject_var(feature) ? VekISpecObject_var() : feature;
}

// The identity type keeps Owner from being deduced from the first argument, so the getter alone
// decides it. A pointer to a derived result can then be passed with a getter of its base, where
// two deductions would conflict. The object that the getter allocates is copied and freed; a
// failure or a null gives no value.
template <class T, class Owner>
std::optional<T> TakeCopy(std::type_identity_t<Owner>* owner, HRESULT (Owner::*getter)(T**)) {
  T* copy = nullptr;
  if (FAILED((owner->*getter)(&copy)) || !copy) return std::nullopt;
  std::unique_ptr<T> owned(copy);
  return *owned;
}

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
// An exact result has no polyhedral side. The overload lets the templates below treat both kinds
// of result alike.
VekHandle<VekPolyBody> PolyBodyOf(VekIDftGenResult*) {
  return nullptr;
}
VekHandle<VekPolyBody> PolyBodyOf(VekIDftGenHybridResult* result) {
  VekHandle<VekPolyBody> body;
  result->GetPolyhedralBody(body.Receive());
  return body;
}

}  // namespace

static void TraceCount(const char* call, int bodies) {
  if (bodies)
    TraceRetrieval("# of bodies [VekIDftPublicGenRequest::" + std::string(call) +
                   "()]= " + std::to_string(bodies));
}

ResultRecorder::~ResultRecorder() {
  // The records hold bodies that may be temporary, so they are dropped before the geometry is
  // released. Instances that were already taken out are not reached here and must be done with
  // such bodies by then.
  instances_.clear();
  for (const VekIDftPublicGenRequest_var& request : temporary_) {
    // Temporary geometry is asked for in the exact mode alone, where the same flag chose between
    // the two kinds, so it is enough to pick the matching release.
    if (view_.request.mixesMeshes)
      VekDftGenRequestServices::ReleasePublicHybridTemporaryGeometry(request);
    else
      VekDftGenRequestServices::ReleasePublicTemporaryGeometry(request);
  }
}

void ResultRecorder::Record(Request* request, Node& place, VekDftGenContext* context) {
  VekBaseUnknown_var object = ObjectOf(request);
  // This changes the caller's context: from here on it stands at the place of the request. The
  // placements of instances and boxes are read from it later, so it has to come first.
  if (!object || FAILED(VekDftGenRequestServices::TransformContext(context, request))) return;
  SetStyleAccess(view_, object, context);
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  monitor->InitateResDump(VekIDftGenRequestWithMatrixInternal_var(request));

  auto retrieve = [&](auto ask, VekDftUpdatePublicResType::Enum kind, auto results, bool temporary) {
    // The kind serves as the index into these names, so their order must follow the values of the
    // enumeration.
    static constexpr const char* kCalls[] = {"GetHybridResults", "GetHybridTmpGeometry", "GetResults",
                                             "GetTmpGeometry"};
    HRESULT answer = ask(context, factory_, request, results);
    TraceCount(kCalls[kind], results.Size());
    // AddResults stands before the test of temporary, so ordinary results are recorded too. The
    // object is remembered for release only when its temporary geometry led to at least one
    // instance.
    if (SUCCEEDED(answer) && AddResults(context, place, request, results, temporary) && temporary)
      temporary_.emplace_back(object);
    // The monitor is told of failed and empty answers as well, hence this stands outside the test
    // for success.
    if (monitor->IsActivated()) {
      VekListValVekBaseUnknown_var dumped;
      for (const auto& result : results) dumped.Append(result);
      monitor->PublicResDump(dumped, kind, answer);
    }
  };
  using Services = VekDftGenRequestServices;
  using Kind = VekDftUpdatePublicResType;
  if (view_.representationMode == VekDftExact && !view_.request.mixesMeshes) {
    retrieve(Services::GetPublicResults, Kind::Exact, VekListValVekIDftGenResult_var(), false);
    retrieve(Services::GetPublicTemporaryGeometry, Kind::ExactTemporary, VekListValVekIDftGenResult_var(),
             true);
  } else if (view_.representationMode == VekDftExact) {
    retrieve(Services::GetPublicHybridResults, Kind::Hybrid, VekListValVekIDftGenHybridResult_var(), false);
    retrieve(Services::GetPublicHybridTemporaryGeometry, Kind::HybridTemporary,
             VekListValVekIDftGenHybridResult_var(), true);
  } else if (view_.representationMode != VekDftNoResultRead) {
    // The context is copied only for a tool, because the added description would otherwise stay in
    // the caller's context. In other cases both handles share one context.
    VekDftGenContext_var light = context;
    VekIDftGenRequestWithMatrixInternal_var details = request;
    if (details && details->IsLinkOnTool()) {
      light = new VekDftGenContext(*context);
      light->AddDescription("LinkOnTool");
    }
    VekListValVekIDftGenLightResult_var results;
    const HRESULT answer = Services::GetPublicLightResults(light, factory_, request, results);
    TraceCount("GetLightResults", results.Size());
    if (SUCCEEDED(answer)) AddPictures(context, place, request, results);
  }
}

// ---- Instances ----

static bool IsModel(const VekDocumentInstance& instance) {
  // A document of the model type still counts as a part as soon as one of its solids has a
  // polyhedral body. With no solids it remains a model.
  const SolidRecords& solids = instance.GetSolids();
  return instance.IsOfType("model") && std::none_of(solids.begin(), solids.end(), [](const auto& solid) {
           return solid->PolyBody != nullptr;
         });
}

static DocumentInstances TakeOut(DocumentInstances& all, bool models) {
  DocumentInstances taken, kept;
  // Both lists keep their order. What was not taken goes back into the member list, so taking the
  // same kind again without new records gives nothing.
  for (auto& instance : all) (IsModel(*instance) == models ? taken : kept).push_back(std::move(instance));
  all = std::move(kept);
  return taken;
}

DocumentInstances ResultRecorder::TakeParts() {
  return TakeOut(instances_, false);
}
DocumentInstances ResultRecorder::TakeModels() {
  return TakeOut(instances_, true);
}

static std::unique_ptr<VekDocumentInstance> CreateInstance(VekBaseUnknown* object,
                                                           VekIDftGenUpdateBufferNode& node, bool isModel,
                                                           const VekMathTransformation& placement) {
  VekBaseUnknown_var link, source = object;
  node.GetLinkableObject(link);
  // When the object is a link to one body, the instance is built on the whole element, since it
  // may get several bodies. The link to the single body is left to the records.
  if (VekIDftBRepModeLink_var ofOneBody = source) {
    VekILinkableObject_var whole;
    if (SUCCEEDED(ofOneBody->GetPointedElement(whole.Receive()))) source = whole;
  }
  std::unique_ptr<VekDocumentInstance> instance;
  VekIDftLinkableObject_var place = link;
  if (isModel)
    instance = std::make_unique<VekModelInstance>(source, place ? place->GetProduct() : VekIProduct_var(),
                                                  &placement);
  else
    instance = std::make_unique<VekPartInstance>(source, nullptr, &placement);
  instance->SetDftLinkableObject(link);
  return instance;
}

static VekMathTransformation PlacementOf(const VekDftGenContext* context) {
  std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
  return placement ? *placement : VekMathTransformation();
}

// Bodies of one container share an instance.
template <class Result>
bool ResultRecorder::AddResults(VekDftGenContext* context, Node& place, Request* request,
                                const VekListVal<VekHandle<Result>>& results, bool temporary) {
  const VekBaseUnknown_var object = ObjectOf(request);
  const bool isModel = IsFromOlderModel(object);
  DocumentInstances instances;
  std::unordered_map<VekBaseUnknown*, VekDocumentInstance*> known;
  auto ofContainer = [&](const VekBaseUnknown_var& container) -> VekDocumentInstance*& {
    // The map is keyed by what GetImpl gives and not by the handle. A missing container has the
    // null key. The reference lets the same call look up an entry and fill it.
    return known[container ? container->GetImpl(0) : nullptr];
  };
  for (const auto& result : results) {
    if (!result) continue;
    auto record = CreateRecord<Result>(context, place, request, result, isModel, temporary);
    // The name is noted when the result has neither kind of body, before the missing record ends
    // this turn of the loop.
    if (!ExactBodyOf(result) && !PolyBodyOf(result)) AddNameOf(object, unreadable_);
    if (!record) continue;
    VekGeoFactory_var container;
    result->GetGeoFactory(container.Receive());
    VekDocumentInstance* instance = ofContainer(container);
    if (!instance) {
      // The instance is created only once a record exists, so results that are filtered out leave
      // no empty instance behind.
      instance = instances.emplace_back(CreateInstance(object, place, isModel, PlacementOf(context))).get();
      if (container) instance->SetContainer(container);
      // The instance is entered under the container that it reports itself. If an earlier instance
      // holds that entry, it keeps it, and later bodies of the container go there.
      if (auto& first = ofContainer(instance->GetContainer()); !first) first = instance;
    }
    instance->AddSolid(std::move(record));
  }
  std::move(instances.begin(), instances.end(), std::back_inserter(instances_));
  // Moving the elements out leaves null pointers but does not shorten the list, so the test still
  // tells whether an instance was created.
  return !instances.empty();
}

// ---- Records ----

// None when the place says nothing of how it is drawn.
static std::optional<VekVisPropertiesValues> GetLooksOfPlace(VekIDftGenUpdateBufferNode& node) {
  VekVisPropertiesValues looks;
  // The values are thrown away; the calls just show whether colour, line type or width is set. One
  // of the three is enough to keep the looks.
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
  // A model record arrives with its element already entered here, and that must not be replaced.
  // In the other cases the link is found from the identifier of the result.
  if (!record.LinkableFeature) record.LinkableFeature = isModel ? object : FindLinkOfBody(object, identifier);
  VekHandle<VekOmbObjectInContext> feature;
  result.GetFeature(feature.Receive());
  record.BodyFeature = FindBodyFeature(object, feature);
}

template <class Result>
static void SetLooks(VekDrwSolStruct& record, Result& result, VekIDftGenUpdateBufferNode& node) {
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
std::shared_ptr<VekDrwSolStruct> ResultRecorder::CreateRecord(VekDftGenContext* context, Node& place,
                                                              Request* request, Result* result, bool isModel,
                                                              bool temporary) {
  using Internal = std::conditional_t<std::is_same_v<Result, VekIDftGenResult>, VekIDftGenResultInternal,
                                      VekIDftGenHybridResultInternal>;
  const VekHandle<Internal> details = result;
  // A discarded body is rejected before the record is built, so it neither marks the view nor
  // enlarges the content box.
  if (!details || view_.IsDiscarded(place, ExactBodyOf(result))) return nullptr;
  MarkView(*details);
  std::shared_ptr<VekDrwSolStruct> record = CreateShownRecord(*details, PlacementOf(context), isModel);
  if (!record) return nullptr;
  record->BodyClass = temporary ? VekDrwSolStruct::kTemporary : VekDrwSolStruct::kOrdinary;
  record->JournalList.emplace();
  // This has to follow CreateShownRecord, which may have set the linkable feature; SetSource fills
  // it only if it is still empty.
  SetSource(*record, *details, ObjectOf(request), isModel);
  SetLooks(*record, *details, place);
  SetTreatment(*record, *details, place, request);
  return record;
}

void ResultRecorder::MarkView(VekDftGenResultInternals& result) {
  int identifier = 0;
  result.GetIdentifier(identifier);
  const VekIHlrViewLists_var view = view_.feature;
  // Just these two identifiers are passed on to the view; others leave it unmarked.
  if (view && (identifier == VekKeepsCoveredEdges || identifier == VekFindsCoveredEdges))
    view->MarkWithIdentifier(identifier);
}

// Null when the view shows nothing of the body.
template <class Result>
std::shared_ptr<VekDrwSolStruct> ResultRecorder::CreateShownRecord(Result& result,
                                                                   VekMathTransformation placement,
                                                                   bool isModel) {
  VekDftBodyFilterDefinition ofWires{}, ofPoints{};
  result.GetBodyFilterDefinition(ofWires, ofPoints);
  const bool wires = ofWires == VekDftBodyFilterAsked, points = ofPoints == VekDftBodyFilterAsked;
  const auto relative = TakeCopy(&result, &VekDftGenResultOptions::GetRelativeTransformation);
  // The full product is needed for the content box. The record itself keeps just the relative
  // part, because its instance already carries the placement of the request; storing the product
  // there would apply that placement twice.
  if (relative) placement = placement * *relative;
  const VekListValVekGeometry_var filled = result.GetFilledFacesList();

  std::shared_ptr<VekDrwSolStruct> record;
  // An exact body is preferred, and the polyhedral one is looked at only without it. With neither,
  // there is no record.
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

static void SetGenerationInfo(VekDrwSolStruct& record, VekIDftGenRequestWithMatrix& request,
                              VekIDftGenApplicativeInfoContainer* ofResult) {
  request.GetApplicativeInfoContainer(record.RequestInfo.Receive(), false);
  record.ResultInfo = ofResult;
}

template <class Result>
void ResultRecorder::SetTreatment(VekDrwSolStruct& record, Result& result, Node& place,
                                  Request* request) const {
  result.GetViewOperatorsToInhibit(record.OperatorTypes.Receive());
  int group = 0;
  result.GetHLRPriorityGroup(group);
  // Standing in the background overrides the group that the result asks for.
  record.PriorityGroup = IsInBackground(place) ? VekDrwSolStruct::kBackground : group;
  ResultModes modes;
  result.GetCutModeForSection(modes.cut);
  result.GetHiddenLineMode(modes.hiddenLines);
  // The flags are added to those that the body filter has already set; a plain assignment would
  // lose them.
  record.Flags |= FlagsOfModes(FindBodyModes(view_, place, request, modes), place);
  VekIDftGenApplicativeInfoContainer_var info;
  result.GetApplicativeInfoContainer(info.Receive(), false);
  SetGenerationInfo(record, *request, info);
}

static unsigned FlagsOfFilter(bool drawn, bool wiresAsked, bool pointsAsked) {
  // The flag is a negative one, so zero means drawn with nothing special asked. A body kept for
  // its points alone gets both the not-drawn and the points flag.
  unsigned flags = drawn ? 0u : unsigned(VekDrwSolStruct::kNotDrawn);
  if (wiresAsked) flags |= VekDrwSolStruct::kWires;
  if (pointsAsked) flags |= VekDrwSolStruct::kPoints;
  return flags;
}

// Only what has an extent that the view shows is kept. A wire body may be there for its points alone.
std::shared_ptr<VekDrwSolStruct> ResultRecorder::CreateBodyRecord(VekBody* body,
                                                                  const VekMathTransformation& placement,
                                                                  bool wiresAsked, bool pointsAsked,
                                                                  bool hasFilledFaces) {
  const int dimension = body->GetDimension();
  const bool wires = view_.acceptsWires || wiresAsked;
  // Suppose the view accepts neither wires nor points and a body of dimension 1 asks for its
  // points. It passes this test through the last condition, but wires is false, so the flags below
  // mark it as not drawn and as giving points. Without that request it would be rejected here.
  if (!(dimension >= 2 || (dimension == 1 && wires) || view_.acceptsPoints || pointsAsked)) return nullptr;
  // An infinite body has no box that could be added to the content; it is kept only if it has
  // faces to fill.
  if (body->GetInfinite() && !hasFilledFaces) return nullptr;

  auto record = std::make_shared<VekDrwSolStruct>();
  record->Body = record->RetrievedBody = body;
  record->Flags = FlagsOfFilter(dimension != 1 || wires, wiresAsked, pointsAsked);
  box_.AddBody(body, placement);
  return record;
}

// Whatever its dimension: the model says what it shows. An element behind a ditto brings the ditto's place
// along.
std::shared_ptr<VekDrwSolStruct> ResultRecorder::CreateModelRecord(VekBody* element,
                                                                   const VekMathTransformation& placement) {
  auto record = std::make_shared<VekDrwSolStruct>();
  record->Body = record->RetrievedBody = element;
  VekMathTransformation inModel = placement;
  if (VekIK1ElementThroughDitto_var ditto = VekBaseUnknown_var(element)) {
    VekBaseUnknown* received = nullptr;
    VekBaseUnknown_var behind;
    // The raw pointer is put straight into the handle, as if the call had returned it there, so
    // the handle takes over the reference instead of adding one.
    if (SUCCEEDED(ditto->GetElement(received))) *behind.Receive() = received;
    // The body behind the ditto replaces the shown one, while RetrievedBody stays the element that
    // was delivered. If nothing usable is behind it, both remain the same.
    if (VekBody_var body = behind) record->Body = body;
    record->Placement.emplace();
    ditto->GetTransformation(*record->Placement);
    inModel = placement * *record->Placement;
  }
  // Setting this here keeps SetSource from entering the requested object instead of the element.
  record->LinkableFeature = record->Body;
  VekMathBox box;
  record->Body->GetBoundingBox(box);
  box_.Add(PlaceBox(box, inModel));
  return record;
}

std::shared_ptr<VekDrwSolStruct> ResultRecorder::CreatePolyRecord(VekPolyBody* body,
                                                                  const VekMathTransformation& placement,
                                                                  bool isModel, bool wiresAsked,
                                                                  bool pointsAsked) {
  const VekPolyAttributes* attributes = body->GetAttributes();
  const bool hasFaces = body->GetNbFaces() > 0;
  // The attributes are believed only while the switch is off. Otherwise, or without attributes,
  // the body itself is searched for wires and isolated vertices.
  const bool saysWhatItHas = attributes && !Switch::DRW_WF_3DPTS_FILTER;
  const bool hasWires = saysWhatItHas ? attributes->HasWires() : HasWirePolyEdges(body);
  const bool hasPoints = saysWhatItHas ? attributes->HasPoints() : HasIsolatedPolyVertices(body);
  const bool wires = view_.acceptsWires || wiresAsked, points = view_.acceptsPoints || pointsAsked;
  // A polyhedral body of a model is kept whatever it contains. Others need faces, or wires or
  // points that are accepted by the view or asked by the result, unless the switch lets them
  // through.
  if (!isModel && !hasFaces && !(hasWires && wires) && !(hasPoints && points) &&
      !Switch::DRW_PolyData_ExtractBadDim)
    return nullptr;

  auto record = std::make_shared<VekDrwSolStruct>();
  record->PolyBody = new VekDrwPolyBody(body, attributes ? attributes->GetIdentifier() : 0);
  // Take a body with wires and points but no faces, where just the points are asked and the view
  // accepts neither. It is kept, but drawn is false, so it gets the not-drawn and the points flag.
  // Models get no filter flags.
  if (!isModel) record->Flags = FlagsOfFilter(hasFaces || !hasWires || wires, wiresAsked, pointsAsked);
  VekMathBox box;
  // If no box can be computed the record is still kept; it just adds nothing to the extent.
  if (SUCCEEDED(VekPolyGetBoundingBox(body, &placement, box))) box_.Add(box);
  return record;
}

// ---- Pictures ----

// Of a group some members are left out; the others are in both. Null when nothing is left, and the same one
// when all is.
template <class Test>
static VekRep* CopyWithout(VekRep& rep, Test isLeftOut) {
  if (isLeftOut(rep.GetModelObject())) return nullptr;
  auto* group = dynamic_cast<Vek3DBagRep*>(&rep);
  if (!group) return &rep;
  std::vector<VekRep*> left;
  bool isWhole = true;
  for (VekRep* child : group->GetChildren()) {
    VekRep* copy = CopyWithout(*child, isLeftOut);
    if (copy) left.push_back(copy);
    isWhole &= copy == child;
  }
  // Take a group of a, b and c. If b is left out, a new group with a and c is made; if all three
  // are, the result is null. With no change the group itself comes back, as does one that was
  // empty from the start. Since a changed child is a new pointer, a change deep down also renews
  // the groups above it.
  if (isWhole || left.empty()) return isWhole ? group : nullptr;
  Vek3DBagRep* copy = Vek3DBagRep::CreateRep();
  // The new group takes over attributes, inheritance mode and matrix, so the members that remain
  // keep their look and position.
  copy->SetGraphicAttributeSet(group->GetGraphicAttributeSet());
  copy->SetInheritanceMode(group->GetInheritanceMode());
  if (group->GetMatrix()) copy->SetMatrix(*group->GetMatrix());
  for (VekRep* child : left) copy->AddChild(*child);
  return copy;
}

// Null when the user took all of it out of the view.
std::shared_ptr<VekDrwSolStruct> ResultRecorder::CreatePictureRecord(VekIDftGenLightResult& result,
                                                                     Node& place, Request* request,
                                                                     const VekMathTransformation& ofRequest) {
  VekRep* rep = nullptr;
  if (FAILED(result.GetRep(&rep)) || !rep) return nullptr;
  bool isToDestroy = false;
  result.GetRepToDestroy(isToDestroy);
  if (view_.discarded.Size()) {
    VekRep* left = CopyWithout(*rep, [&](VekBaseUnknown* part) { return view_.IsDiscarded(place, part); });
    if (left != rep && isToDestroy) rep->Destroy();
    if (!left) return nullptr;
    // A copy made here must be destroyed later even if the original was not ours. An untouched
    // picture keeps the answer of the result.
    isToDestroy |= left != rep;
    rep = left;
  }
  auto record = std::make_shared<VekDrwSolStruct>();
  record->SetRep(PutIntoBag(*rep, isToDestroy));
  record->Placement = TakeCopy(&result, &VekIDftGenLightResult::GetRelativeTransformation);
  record->LinkableFeature = ObjectOf(request);
  record->SecondVisualProperties = GetLooksOfPlace(place);
  record->Flags = FlagsOfModes(FindBodyModes(view_, place, request), place);
  VekIDftGenApplicativeInfoContainer_var info;
  result.GetApplicativeInfoContainer(info.Receive(), false);
  SetGenerationInfo(*record, *request, info);
  AddBoxOf(*rep, record->Placement ? ofRequest * *record->Placement : ofRequest);
  return record;
}

// Measured where it stands: the box of a turned box would be too large.
void ResultRecorder::AddBoxOf(VekRep& picture, const VekMathTransformation& placement) {
  const double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view_.view);
  // The picture is wrapped in a temporary group that carries the placement, so it can be measured
  // in position without being changed. The group is destroyed after measuring, and the false keeps
  // the picture itself out of that.
  Vek3DBagRep* placed = PutIntoBag(picture, false, placement);
  const std::optional<VekMathBox> box = box_.Measure(placed);
  // A box with a diagonal below the tolerance is ignored, unless the view accepts points, whose
  // extent can be that small.
  if (box && (box->GetDiagonal() >= smallest || view_.acceptsPoints)) box_.Add(*box);
  placed->Destroy();
}

void ResultRecorder::AddPictures(VekDftGenContext* context, Node& place, Request* request,
                                 const VekListValVekIDftGenLightResult_var& results) {
  if (!results.Size()) return;
  const VekBaseUnknown_var object = ObjectOf(request);
  const VekMathTransformation placement = PlacementOf(context);
  // The pictures of one request share a single instance; unlike bodies, they are not sorted by
  // container.
  auto instance = CreateInstance(object, place, IsFromOlderModel(object), placement);
  for (const VekIDftGenLightResult_var& result : results)
    if (auto record = result ? CreatePictureRecord(*result, place, request, placement) : nullptr)
      instance->AddSolid(std::move(record));
  // If each picture was null or taken out of the view, the instance is empty and is dropped.
  if (!instance->GetSolids().empty()) instances_.push_back(std::move(instance));
}

// ---- Names ----

void AddNameOf(VekBaseUnknown* object, VekListValVekUnicodeString& names) {
  VekIPLMNavRepOccurrence_var representation = object;
  VekIAlias_var named;
  if (representation) representation->GetRepReference(VekIAlias::ClassId(), named.ReceiveAny());
  // A name is entered once, however many results lead to it. An object that is no representation
  // occurrence, or whose reference has no alias, adds nothing.
  if (named && !names.Locate(named->GetAlias())) names.Append(named->GetAlias());
}
