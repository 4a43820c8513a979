/*
 * Answers what a drawing view asks of parts, bodies, sets, generic features and part containers.
 * GetGenRequest goes down one step and hands out the children as requests of their own; GetBodies
 * and GetResults give exact bodies, and GetLightResults gives a representation. The extensions
 * choose the children and elements, while VekDftGenRequestMechAdpt filters them and fills the
 * output arrays. Knowledge of the modeller comes from an operator, reached through Ask, which may
 * be absent. Output arrays come from new[], and when the count is 0 the array pointer is left as
 * it was.
 */
#include "requests/mechanical_requests.h"

#include "platform/features/feature.h"
#include "platform/part/features.h"
#include "platform/part/threads.h"
#include "platform/visualisation/objects.h"
#include "requests/light_bag.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDftGenRequestMechAdpt, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenRequestMechPartExt, VekRequestExtension, "MechanicalPart")
VEK_ANSWERS(VekDftGenRequestMechPartExt, VekIDftGenRequest)
VEK_ANSWERS(VekDftGenRequestMechPartExt, VekIDftPublicGenRequest)
VEK_EXTENSION(VekDftGenRequestMechToolExt, VekRequestExtension, "MechanicalTool", "HybridBody")
VEK_ANSWERS(VekDftGenRequestMechToolExt, VekIDftGenRequest)
VEK_ANSWERS(VekDftGenRequestMechToolExt, VekIDftPublicGenRequest)
VEK_EXTENSION(VekDftGenRequestGsmToolExt, VekRequestExtension, "GSMTool")
VEK_ANSWERS(VekDftGenRequestGsmToolExt, VekIDftGenRequest)
VEK_ANSWERS(VekDftGenRequestGsmToolExt, VekIDftPublicGenRequest)
VEK_EXTENSION(VekDftGenRequestXGenFeaturesExt, VekRequestExtension, "GenericFeature")
VEK_ANSWERS(VekDftGenRequestXGenFeaturesExt, VekIDftGenRequest)
VEK_ANSWERS(VekDftGenRequestXGenFeaturesExt, VekIDftPublicGenRequest)
VEK_EXTENSION(VekDftGenRequestPrtContExt, VekRequestExtension, "VekPrtCont")
VEK_ANSWERS(VekDftGenRequestPrtContExt, VekIDftGenRequest)
VEK_ANSWERS(VekDftGenRequestPrtContExt, VekIDftPublicGenRequest)

using Object = VekBaseUnknown_var;
using Objects = VekListValVekBaseUnknown_var;

// ---- The operator ----

HRESULT VekDftGenRequestMechAdpt::IsExcludedFromGeneration(const Object& element, unsigned char& excluded) {
  // This and the methods that follow pass the question on to the operator. Callers give the
  // outputs a starting value first, such as 0 for excluded and requested, since some of them go on
  // without looking at the answer.
  return Ask([&](auto& expert) { return expert.IsExcludedFromGeneration(element, excluded); });
}
HRESULT VekDftGenRequestMechAdpt::GetBodyOfElement(const Object& element, VekBody_var& body) {
  return Ask([&](auto& expert) { return expert.GetBodyOfElement(element, body); });
}
HRESULT VekDftGenRequestMechAdpt::AdjustPartChildren(Objects& children) {
  return Ask([&](auto& expert) { return expert.AdjustPartChildren(children); });
}
HRESULT VekDftGenRequestMechAdpt::PrepareResults(const Object& object, const VekUnicodeString& keyword) {
  return Ask([&](auto& expert) { return expert.PrepareResults(object, keyword); });
}
HRESULT VekDftGenRequestMechAdpt::IsGeometryRequestedByOwner(const Object& owner, unsigned char& requested) {
  return Ask([&](auto& expert) { return expert.IsGeometryRequestedByOwner(owner, requested); });
}
HRESULT VekDftGenRequestMechAdpt::ClassifyResultElement(const Object& element,
                                                        const VekUnicodeString& keyword, int& kind) {
  return Ask([&](auto& expert) { return expert.ClassifyResultElement(element, keyword, kind); });
}
HRESULT VekDftGenRequestMechAdpt::GetContainerScopes(const Object& container, const VekUnicodeString& keyword,
                                                     VekBaseUnknown* unused, int& flag,
                                                     VekListPtrVekBrpScope& scopes,
                                                     VekIBrpIdentifierService** identifiers,
                                                     VekGeoFactory** factory) {
  return Ask([&](auto& expert) {
    return expert.GetContainerScopes(container, keyword, unused, flag, scopes, identifiers, factory);
  });
}

HRESULT VekDftGenRequestMechAdpt::GetRequestElements(const Object& feature, Objects& elements) {
  if (FAILED(Ask([&](auto& expert) { return expert.GetRequestElements(feature, elements); }))) return E_FAIL;
  // Runs from the end, because a removal shifts the entries behind it: on the way up, removing
  // position 2 of 3 would move the third to 2 and skip it. The filter covers the whole list,
  // including what the caller had put there before.
  for (int i = elements.Size(); i > 0; --i)
    if (!VekIDftGenRequest_var(elements[i])) elements.RemovePosition(i);
  return S_OK;
}

// ---- Keywords ----

HRESULT VekDftGenRequestMechAdpt::IsKeywordInContext(const VekUnicodeString& keyword,
                                                     VekDftGenContext* context, unsigned char& found) {
  // Without an operator found is not written, so callers have to initialise it.
  if (!Operator()) return E_FAIL;
  // A null context counts as one that lacks the keyword, and the call still succeeds.
  found = context && context->IsStringContainedInDescription(keyword) == S_OK;
  return S_OK;
}

bool VekDftGenRequestMechAdpt::HasKeyword(const char* keyword, VekDftGenContext* context) {
  // The answer of the call is dropped on purpose of this start value: when there is no operator,
  // found stays 0 and the keyword counts as absent.
  unsigned char found = 0;
  IsKeywordInContext(keyword, context, found);
  return found;
}

HRESULT VekDftGenRequestMechAdpt::GetUnfoldedKeyword(VekDftGenContext* context, VekUnicodeString& keyword) {
  // Succeeds even without an operator, because HasKeyword then says no.
  keyword = HasKeyword("Unfolded", context) ? "Unfolded" : "";
  return S_OK;
}

HRESULT VekDftGenRequestMechAdpt::IsWeldExtractionContext(VekDftGenContext* context,
                                                          unsigned char& extracts) {
  return IsKeywordInContext("WeldExtraction", context, extracts);
}

// ---- Exact bodies ----

bool VekDftGenRequestMechAdpt::IsDrawn(const Object& element, const VekUnicodeString& keyword) {
  enum { kUnlessInactive = 0, kAlways = 1 };
  // An operator that succeeds without setting kind gets 0, which means drawn unless inactive.
  int kind = 0;
  if (FAILED(ClassifyResultElement(element, keyword, kind))) return false;
  VekIMechanicalVisu_var state = element;
  // An element without VekIMechanicalVisu has no state to ask and counts as active. A kind other
  // than 0 and 1 is not drawn.
  return kind == kAlways || (kind == kUnlessInactive && !(state && state->IsInactiveVisu() == 1));
}

// Whether the element is a request with results, which the view gets from there.
static bool GivesItsOwnResults(const Object& element, VekDftGenContext* context) {
  // The request is really run, just to learn whether it succeeds, and its array is deleted at
  // once. Success alone decides: S_OK with a count of 0 also keeps the element out of GetBodies.
  // As results starts as null, delete[] does nothing when the request allocated nothing.
  VekIDftGenRequest_var request = element;
  VekDftGenResult* results = nullptr;
  int count = 0;
  HRESULT answer = request ? request->GetResults(context, &results, &count) : E_FAIL;
  delete[] results;
  return SUCCEEDED(answer);
}

HRESULT VekDftGenRequestMechAdpt::GetBodies(VekDftGenContext* context, VekDftGenResult** results,
                                            int* count) {
  if (!context || !results || !count) return E_INVALIDARG;
  VekUnicodeString keyword;
  if (FAILED(GetUnfoldedKeyword(context, keyword))) return E_FAIL;
  // Has to run before the elements are listed. Its failure does not stop the listing.
  PrepareResults(GetImpl(), keyword);
  Objects taken;
  // Elements are gathered first because their number sizes the array. The tests run before
  // FindSubstitute, which for a body can also mark the view, so an element that is left out has no
  // such effect.
  for (const Object& element : ListResultElements(keyword))
    if (element && IsDrawn(element, keyword) && !GivesItsOwnResults(element, context))
      taken.Append(FindSubstitute(element, context));
  *count = taken.Size();
  // Finding nothing is a success; the receiver has to go by the count and not by the pointer.
  if (!*count) return S_OK;
  VekISpecObject_var feature = GetImpl();
  // An object without a feature or a part container ends up with a null factory, and its bodies
  // are handed out all the same.
  VekIPrtContainer_var part = feature ? feature->GetFeatContainer() : nullptr;
  VekGeoFactory_var factory = part ? part->GetGeometricContainer() : nullptr;
  *results = new VekDftGenResult[*count];
  // The list counts from 1 and the array from 0, hence i + 1. An element without a body keeps its
  // entry as constructed and is still counted: if the second of three fails, the count is 3 and
  // entry 1 is left unset.
  for (int i = 0; i < *count; ++i) {
    VekBody_var body;
    if (FAILED(GetBodyOfElement(taken[i + 1], body)) || !body) continue;
    const VekMathTransformation identity;
    (*results)[i].SetBody(body);
    (*results)[i].SetTransfo(&identity);
    (*results)[i].SetGeoFactory(factory);
  }
  return S_OK;
}

// ---- Representations ----

// One that the receiver destroys, placed as the context says.
static HRESULT HandOutRep(VekRep* rep, VekDftGenContext* context, VekDftGenLightResult** results,
                          int* count) {
  if (!rep) return E_FAIL;
  // The transformation obtained from the context belongs to this function, which deletes it on
  // return. The representation goes the other way: SetRepToDestroy leaves it to the receiver, so a
  // caller must not pass one that others still own.
  std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
  *results = new VekDftGenLightResult[1];
  (*results)->SetRep(rep);
  (*results)->SetTransfo(placement.get());
  (*results)->SetRepToDestroy();
  *count = 1;
  return S_OK;
}

HRESULT VekDftGenRequestMechAdpt::GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results,
                                                  int* count) {
  if (!Operator()) return E_FAIL;
  if (!context || !results || !count) return E_INVALIDARG;
  // The operator's representation is given just to contexts that name LinkOnTool; for others this
  // fails before the operator is asked for one.
  if (context->IsStringContainedInDescription("LinkOnTool") != S_OK) return E_FAIL;
  VekRep* rep = nullptr;
  if (FAILED(Operator()->GetLightRep(GetImpl(), &rep))) return E_FAIL;
  return HandOutRep(rep, context, results, count);
}

// The document keeps its picture, and a product may show it thousands of times: only the group around it is
// new.
HRESULT VekDftGenRequestMechAdpt::GetDocumentRep(int kind, VekDftGenContext* context,
                                                 VekDftGenLightResult** results, int* count) {
  // Checked here because HandOutRep uses the context and both outputs without a test of its own.
  if (!context || !results || !count) return E_INVALIDARG;
  VekILinkableObject_var object = GetImpl();
  // The picture is that of the document in which the object lies, not of the object alone.
  VekIHptVisuAccess_var visualisation = object ? object->GetDocument() : nullptr;
  VekRep* rep = nullptr;
  if (!visualisation || FAILED(visualisation->GetRep(1, rep, kind, 0)) || !rep) return E_FAIL;
  // With owns at false the group is a VekDftGenLightBagRep. HandOutRep tells the receiver to
  // destroy it, and its Destroy empties it first, so the document's representation survives. An
  // owning group would take that representation down with it.
  return HandOutRep(PutIntoBag(*rep, false), context, results, count);
}

// ---- Parts ----

HRESULT VekDftGenRequestMechAdpt::HandOutRequests(const Objects& objects,
                                                  VekDftGenRequestWithMatrix** requests, int* count) {
  *count = objects.Size();
  if (!*count) return S_OK;
  *requests = new VekDftGenRequestWithMatrix[*count];
  // The pointer moves on before the request is tested. An object that is no request therefore
  // keeps its place as an unset entry, and the others stay in the order of the list.
  VekDftGenRequestWithMatrix* next = *requests;
  for (const Object& object : objects) {
    VekDftGenRequestWithMatrix& carrier = *next++;
    VekIDftGenRequest_var request = object;
    if (!request) continue;
    const VekMathTransformation identity;
    carrier.SetGenRequest(request);
    carrier.SetTransfo(&identity);
  }
  return S_OK;
}

// A child already in the list is not added again. This lets one list be filled through several
// interfaces, and lets ListResultElements walk a list that grows under it and still come to an
// end.
static void AddChildren(VekBaseUnknown* parent, const char* interfaceName, Objects& list) {
  VekIDescendants_var tree = parent;
  if (!tree) return;
  VekListValVekISpecObject_var children;
  tree->GetDirectChildren(interfaceName, children);
  for (const VekISpecObject_var& child : children)
    if (!list.Locate(child)) list.Append(child);
}

HRESULT VekDftGenRequestMechPartExt::GetGenRequest(VekDftGenContext* context,
                                                   VekDftGenRequestWithMatrix** requests, int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  VekUnicodeString keyword;
  if (FAILED(GetUnfoldedKeyword(context, keyword))) return E_FAIL;

  // The order of this list is the order of the requests: bodies, then the two kinds of sets, then
  // VekITPSSet when its switch is on.
  Objects children;
  if (VekIPartRequest_var part = GetImpl()) part->GetBodies(keyword, children);
  AddChildren(GetImpl(), VekIGSMTool::ClassName(), children);
  AddChildren(GetImpl(), VekIGSMWorkingSupportSet::ClassName(), children);
  if (Switch::MM_DRW_TPS) AddChildren(GetImpl(), "VekITPSSet", children);
  // Comes last, so that the operator gets the complete list and can still change it before the
  // array is sized.
  AdjustPartChildren(children);
  return HandOutRequests(children, requests, count);
}

HRESULT VekDftGenRequestMechPartExt::GetLightResults(VekDftGenContext* context,
                                                     VekDftGenLightResult** results, int* count) {
  constexpr int kPart = 8;
  return GetDocumentRep(kPart, context, results, count);
}

bool VekDftGenRequestMechAdpt::ListRequestsBelow(VekListValVekISpecObject_var& features) {
  // False means that the object has no tree, and the callers fail on it. A tree without matching
  // children gives true and an empty list, which ends as S_OK with a count of 0.
  VekIDescendants_var tree = GetImpl();
  if (tree) tree->GetDirectChildren(VekIDftGenRequest::ClassName(), features);
  return tree != nullptr;
}

// ---- Requests of a body ----

// For threads, and for bodies whose owner wants it.
bool VekDftGenRequestMechToolExt::WantsGeometricalElements(VekDftGenContext* context) {
  unsigned char requested = 0;
  // The owner is the father of the body. Without a feature, requested keeps its 0 and the keywords
  // decide.
  if (VekISpecObject_var feature = GetImpl()) IsGeometryRequestedByOwner(feature->GetFather(), requested);
  return requested || HasKeyword("Thread", context) || HasKeyword("Screw", context);
}

HRESULT VekDftGenRequestMechToolExt::GetGenRequest(VekDftGenContext* context,
                                                   VekDftGenRequestWithMatrix** requests, int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  VekListValVekISpecObject_var features;
  if (!ListRequestsBelow(features)) return E_FAIL;

  Objects children;
  VekIUserViewComponents_var components = GetImpl();
  if (components && WantsGeometricalElements(context))
    components->GetComponents(VekI3DGeometricalElement::ClassName(), children);
  // On success this removes whatever is no request from the whole list, so it has to follow the
  // geometrical elements, which are filtered with it. The features added next need no filter,
  // since they were listed through VekIDftGenRequest.
  GetRequestElements(GetImpl(), children);
  for (const VekISpecObject_var& feature : features)
    if (!VekIBasicTool_var(feature)) children.Append(feature);
  // The same object can arrive by more than one of the three ways, and would be requested twice.
  // Both clean-ups must precede HandOutRequests, which makes an entry for whatever the list holds.
  children.RemoveDuplicates();
  children.RemoveNulls();
  return HandOutRequests(children, requests, count);
}

// ---- Results of a body ----

static bool IsOrdered(VekBaseUnknown* set) {
  return VekMmrSetServices::IsAnOrderedSet(set, 0);
}

void VekDftGenRequestMechToolExt::AddResultsOf(const Object& tool, const VekUnicodeString& keyword,
                                               Objects& elements) {
  VekIBodyRequest_var body = tool;
  // Results are added on a clear no: when the operator fails to answer, the tool is treated as
  // excluded.
  unsigned char excluded = 0;
  if (body && SUCCEEDED(IsExcludedFromGeneration(tool, excluded)) && !excluded)
    body->GetResults(keyword, elements);
}

// Of the body, and of the sets that lie in its order of construction.
Objects VekDftGenRequestMechToolExt::ListResultElements(const VekUnicodeString& keyword) {
  // The list serves as a queue that starts with the body itself. If the body holds sets S1 and S2,
  // and S1 holds S3, the loop visits the body, S1, S2 and S3, as sets found on the way join the
  // end.
  Objects elements, tools = {Object(GetImpl())};
  // Asked of the body once and applied to the whole walk: when the body is not ordered, the loop
  // visits the body alone.
  const bool ordered = IsOrdered(GetImpl());
  for (int i = 1; i <= tools.Size(); ++i) {
    const Object tool = tools[i];  // the list may move when it grows
    if (ordered) AddChildren(tool, VekIGSMTool::ClassName(), tools);
    AddResultsOf(tool, keyword, elements);
  }

  // A second way to sets: components of the body that are ordered sets. Here the tree returns the
  // sets of all levels at once, so no queue is needed.
  Objects components;
  VekIUserViewComponents_var(GetImpl())->GetComponents(components);
  for (const Object& component : components) {
    VekIDescendants_var tree = component;
    if (!tree || !IsOrdered(component)) continue;
    VekListValVekISpecObject_var sets;
    tree->GetAllChildren(VekIGSMTool::ClassName(), sets);
    for (const VekISpecObject_var& set : sets) AddResultsOf(set, keyword, elements);
  }
  return elements;
}

// What the extraction of welds made of the element's owner; null when it made nothing.
static Object FindWeldedResult(const Object& element) {
  VekISpecObject_var feature = element;
  // The buffer is looked for on the father of the element. Without a father or a buffer the result
  // stays null, and FindSubstitute keeps the element.
  VekIMmiBufferedResult_var buffer = feature ? feature->GetFather() : nullptr;
  Object result;
  if (buffer) buffer->GetBufferedResult(result.Receive());
  return result;
}

// Sets the attribute on the first view of the context; Item counts from 0, unlike the lists here.
// A context without such a view, or a view without the attribute, is left as it is.
static void MarkWeldExtraction(VekDftGenContext* context) {
  VekIUnknownList_var views;
  VekISpecAttrAccess_var view;
  if (FAILED(context->GetViews(VekISpecAttrAccess::ClassId(), views.Receive())) ||
      FAILED(views->Item(0, VekISpecAttrAccess::ClassId(), view.ReceiveAny())))
    return;
  if (VekISpecAttrKey_var key = view->GetAttrKey("WeldExtractionInfo")) view->SetBoolean(key, true);
}

VekDftGenRequestMechAdpt::Object VekDftGenRequestMechToolExt::FindSubstitute(const Object& element,
                                                                             VekDftGenContext* context) {
  unsigned char extractsWelds = 0;
  IsWeldExtractionContext(context, extractsWelds);
  const Object welded = extractsWelds ? FindWeldedResult(element) : nullptr;
  // The view is marked when a welded result really takes the place of the element, not whenever
  // the context asks for extraction.
  if (!welded) return element;
  MarkWeldExtraction(context);
  return welded;
}

// ---- Sets ----

HRESULT VekDftGenRequestGsmToolExt::GetGenRequest(VekDftGenContext* context,
                                                  VekDftGenRequestWithMatrix** requests, int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  VekListValVekISpecObject_var features;
  if (!ListRequestsBelow(features)) return E_FAIL;
  Objects children;
  // A VekITerBody is not handed out itself. In its place come the elements that the operator names
  // for the set, which is why the call passes GetImpl() and not the feature.
  for (const VekISpecObject_var& feature : features)
    if (VekITerBody_var(feature))
      GetRequestElements(GetImpl(), children);
    else
      children.Append(feature);
  return HandOutRequests(children, requests, count);
}

Objects VekDftGenRequestGsmToolExt::ListResultElements(const VekUnicodeString& keyword) {
  Objects elements;
  // Unlike a body, a set gives just its own results, without an exclusion test or a walk through
  // the sets below. One that lacks VekIBodyRequest gives an empty list, so GetBodies succeeds with
  // a count of 0.
  if (VekIBodyRequest_var set = GetImpl()) set->GetResults(keyword, elements);
  return elements;
}

// ---- Generic features ----

// A host asks for it by this name.
extern "C" int VekPreCondGenRequestGenericFeature() {
  // extern "C" keeps the name unmangled, so that it can be found by its text; renaming the
  // function would break that. The comparison reduces the setting to 1 or 0.
  return VekMmrLevelManagerCommon::USE_VEKIBODYREQUEST_FOR_GF() != 0;
}
VEK_PRECONDITION(VekDftGenRequestXGenFeaturesExt, VekPreCondGenRequestGenericFeature)

HRESULT VekDftGenRequestXGenFeaturesExt::GetGenRequest(VekDftGenContext* context,
                                                       VekDftGenRequestWithMatrix** requests, int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  VekListValVekISpecObject_var features;
  if (!ListRequestsBelow(features)) return E_FAIL;
  Objects children;
  // Copied one by one because HandOutRequests takes a list of another type.
  for (const VekISpecObject_var& feature : features) children.Append(feature);
  return HandOutRequests(children, requests, count);
}

// ---- Part containers ----

static int IdentifierOf(VekBrpScope& scope, VekIBrpIdentifierService* service) {
  // Identifiers count from 1, and a lower value means none. If the first is 0 and the second 7,
  // the answer is 7; without a service it is 0, and the caller then sets no identifier.
  if (!service) return 0;
  int identifier = service->GetIdentifier(scope.GetTag(), 1);
  return identifier >= 1 ? identifier : service->GetSecondIdentifier(scope.GetTag());
}

HRESULT VekDftGenRequestPrtContExt::GetResults(VekDftGenContext* context, VekDftGenResult** results,
                                               int* count) {
  if (!context || !results || !count) return E_INVALIDARG;
  int flag = 1;
  VekListPtrVekBrpScope scopes;
  VekIBrpIdentifierService_var identifiers;
  VekGeoFactory_var factory;
  if (FAILED(
          GetContainerScopes(GetImpl(), "", nullptr, flag, scopes, identifiers.Receive(), factory.Receive())))
    return E_FAIL;

  // How many scopes have a body is known after the loop, so results are collected here first.
  // Skipped scopes leave no gap, unlike in GetBodies: five scopes of which two have no body give a
  // count of 3.
  std::vector<VekDftGenResult> found;
  for (VekBrpScope* scope : scopes) {
    VekBody_var body;
    if (!scope || FAILED(VekMfGNServices::GetBody(scope, body)) || !body) continue;
    const VekMathTransformation identity;
    // The reference holds until the next emplace_back, which may move the vector's contents, so
    // the entry is completed within this round.
    VekDftGenResult& result = found.emplace_back();
    result.SetBody(body);
    result.SetTransfo(&identity);
    result.SetGeoFactory(factory);
    if (int identifier = IdentifierOf(*scope, identifiers); identifier > 0) result.SetIdentifier(identifier);
  }
  *count = static_cast<int>(found.size());
  if (!*count) return S_OK;
  *results = new VekDftGenResult[found.size()];
  // The receiver gets a plain array, so the entries are moved out of the vector, which ends with
  // this call.
  std::ranges::move(found, *results);
  return S_OK;
}

HRESULT VekDftGenRequestPrtContExt::GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results,
                                                    int* count) {
  constexpr int kPartContainer = 16;
  return GetDocumentRep(kPartContainer, context, results, count);
}

HRESULT VekDftGenRequestPrtContExt::GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory,
                                                   const IID&, VekIUnknownList** representations) {
  // Checks the arguments and adds nothing: on S_OK the factory has not been used, and
  // representations is as the caller left it.
  return context && factory && representations ? S_OK : E_INVALIDARG;
}
