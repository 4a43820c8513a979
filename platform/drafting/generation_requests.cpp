/*
 * Lets a source that answers in internal arrays be asked through the public protocol, and gives
 * callers the services to ask it. A caller first moves the placement and path of a request into
 * the context with TransformContext, then calls a service, which finds the source behind the
 * request and passes the context as information too. In VekDftGenRequestAdpt the public operation
 * goes through Bridge to the internal one, and a Transform function turns the carriers into
 * handles made by the factory. Hybrid results are made from the exact ones in a second step.
 * Elements that cannot be converted are skipped, so one of them does not spoil the rest.
 */
#include "platform/drafting/generation_requests.h"

#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/properties.h"

VEK_EXTENSION(VekDftGenRequestAdpt, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenUpdateDetectionAdpt, VekStandalone, VekNull)

using Context = VekIDftGenContext_var;
using Info = VekIDftGenRequestInfo_var;
using Factory = VekIDftGenRequestFactory_var;

// Serves context handles and information handles alike, since both may be faces of the same
// object. Gives null for a null handle and for an object that another class implements, so callers
// test the result.
static VekDftGenContext* ContextOf(VekBaseUnknown* face) {
  return face ? VekSysDynamicCast<VekDftGenContext>(face->GetImpl()) : nullptr;
}

// The placement of the context, the identity when it has none.
static VekMathTransformation PlacementOf(VekBaseUnknown* face) {
  // An information that no VekDftGenContext stands behind also ends as the identity, so
  // conversions go on without a placement and do not fail.
  VekDftGenContext* context = ContextOf(face);
  // GetTransformation hands out a new copy; the pointer deletes it once the value has been
  // returned.
  std::unique_ptr<VekMathTransformation> placement(context ? context->GetTransformation() : nullptr);
  return placement ? *placement : VekMathTransformation();
}

using Path = VekListValVekIPrdObject_var;
// Null means that there is no path. TransformGenRequests turns that into an empty path, while the
// result conversions pass the null on.
static std::unique_ptr<Path> PathOf(const Info& info) {
  Path* path = nullptr;
  // The code is not tested, because path starts as null and the pointer alone tells whether there
  // is something to own.
  if (info) info->GetAbsolutePathOfInstances(&path);
  return std::unique_ptr<Path>(path);
}

// ---- What sources answer inside ----

HRESULT VekDftGenRequestAdpt::GetKeyOfResponsibleApplication(VekUnicodeString&) {
  // These defaults let a source override just what it supports. E_NOTIMPL is a failure code, so
  // Bridge converts nothing and the caller's list stays as it was.
  return E_NOTIMPL;
}
HRESULT VekDftGenRequestAdpt::GetPublicLoadDependencies(const Context&, const Info&, const Factory&,
                                                        VekListValVekIDftGenLoadDependency_var&) {
  return E_NOTIMPL;
}
// Reached through GetPublicGenRequest. An override makes its array with new[], because Bridge
// frees it with delete[].
HRESULT VekDftGenRequestAdpt::GetGenRequest(VekDftGenContext*, VekDftGenRequestWithMatrix**, int*) {
  return E_NOTIMPL;
}
HRESULT VekDftGenRequestAdpt::GetResults(VekDftGenContext*, VekDftGenResult**, int*) {
  return E_NOTIMPL;
}
HRESULT VekDftGenRequestAdpt::GetLightResults(VekDftGenContext*, VekDftGenLightResult**, int*) {
  return E_NOTIMPL;
}
HRESULT VekDftGenRequestAdpt::GetTmpGeometry(VekDftGenContext*, VekDftGenResult**, int*) {
  return E_NOTIMPL;
}
// This is the operation that GetPublicTemporaryGeometry asks, so an override meant to be seen from
// outside goes here.
HRESULT VekDftGenRequestAdpt::GetTemporaryGeometry(VekDftGenContext*, VekDftGenResult**, int*) {
  return E_NOTIMPL;
}
// Both public releases pass this code on. A caller that releases after asking a source without
// temporary geometry gets E_NOTIMPL, which then means that there was nothing to do.
HRESULT VekDftGenRequestAdpt::ReleaseTmpGeomety() {
  return E_NOTIMPL;
}
HRESULT VekDftGenRequestAdpt::GetSymbolicRep(VekDftGenContext*, VekIDftGenSRFactory*, const IID&,
                                             VekIUnknownList**) {
  return E_NOTIMPL;
}
// An override adds a reference for each component it lists, which GetPublicOpenDependencies gives
// back after the conversion.
HRESULT VekDftGenRequestAdpt::GetOpenDependencies(VekDftGenContext*, VekListPtrVekIPLMComponent&,
                                                  VekListPtrVekIPLMComponent&) {
  return E_NOTIMPL;
}

// ---- What they answer to others: the same, converted ----

// Asks an internal operation for its array, hands it to the conversion, and answers what the operation
// answered.
template <class Carrier, class Ask, class Convert>
static HRESULT Bridge(const Context& context, const Factory& factory, Ask ask, Convert convert) {
  // Tested before the source is asked, so that no array is made which could not be converted: the
  // conversions use the factory without testing it again.
  if (!context || !factory) return E_INVALIDARG;
  VekDftGenContext* inside = ContextOf(context);
  // The handle is good but another class stands behind it. Internal operations take a
  // VekDftGenContext, so there is nothing to pass them.
  if (!inside) return E_FAIL;
  Carrier* carriers = nullptr;
  int count = 0;
  HRESULT rc = ask(inside, &carriers, &count);
  // Taken over before the code is looked at, so the array is freed when the operation fails after
  // making it, and also when the conversion throws.
  std::unique_ptr<Carrier[]> owned(carriers);
  // A source may succeed without an array when it has nothing to give. SUCCEEDED also lets S_FALSE
  // through, so such an answer is converted like S_OK.
  if (SUCCEEDED(rc) && carriers) convert(carriers, count);
  return rc;
}

HRESULT VekDftGenRequestAdpt::GetPublicGenRequest(const Context& context, const Info& info,
                                                  const Factory& factory,
                                                  VekListValVekIDftGenRequestWithMatrix_var& requests) {
  // The first lambda receives the context, the array and the count, and calls the virtual
  // operation, so the override of the source is reached. The carrier type is written out because
  // it cannot be deduced from the lambdas.
  return Bridge<VekDftGenRequestWithMatrix>(
      context, factory, [&](auto... out) { return GetGenRequest(out...); },
      [&](auto* carriers, int count) { TransformGenRequests(info, factory, carriers, count, requests); });
}

HRESULT VekDftGenRequestAdpt::GetPublicResults(const Context& context, const Info& info,
                                               const Factory& factory,
                                               VekListValVekIDftGenResult_var& results) {
  // TransformResults has two overloads. The carrier array and the count select the one that makes
  // exact results.
  return Bridge<VekDftGenResult>(
      context, factory, [&](auto... out) { return GetResults(out...); },
      [&](auto* carriers, int count) { TransformResults(info, factory, carriers, count, results); });
}

HRESULT VekDftGenRequestAdpt::GetPublicLightResults(const Context& context, const Info& info,
                                                    const Factory& factory,
                                                    VekListValVekIDftGenLightResult_var& results) {
  // The information goes to the conversion and not to the source. It is needed there to take the
  // placement of the context out of each representation.
  return Bridge<VekDftGenLightResult>(
      context, factory, [&](auto... out) { return GetLightResults(out...); },
      [&](auto* carriers, int count) { TransformLightResults(info, factory, carriers, count, results); });
}

HRESULT VekDftGenRequestAdpt::GetPublicTemporaryGeometry(const Context& context, const Info& info,
                                                         const Factory& factory,
                                                         VekListValVekIDftGenResult_var& results) {
  // Uses the conversion of GetPublicResults; the bodies differ only in having to be released
  // later.
  return Bridge<VekDftGenResult>(
      context, factory, [&](auto... out) { return GetTemporaryGeometry(out...); },
      [&](auto* carriers, int count) { TransformResults(info, factory, carriers, count, results); });
}

HRESULT VekDftGenRequestAdpt::GetPublicHybridResults(const Context& context, const Info& info,
                                                     const Factory& factory,
                                                     VekListValVekIDftGenHybridResult_var& results) {
  // A list of its own, empty at the start. Converting from the caller's list would not do, as that
  // one holds hybrid results and may already have some.
  VekListValVekIDftGenResult_var exact;
  // Goes through the public virtual operation, so a source that overrides GetPublicResults
  // directly, without internal arrays, gets its hybrid results too.
  HRESULT rc = GetPublicResults(context, info, factory, exact);
  return SUCCEEDED(rc) ? TransformResults(exact, factory, results) : rc;
}

HRESULT VekDftGenRequestAdpt::GetPublicHybridTemporaryGeometry(
    const Context& context, const Info& info, const Factory& factory,
    VekListValVekIDftGenHybridResult_var& results) {
  // The exact results go away at the end of this call, but the hybrid ones have been given the
  // same temporary bodies, so the release must still wait until those are no longer used.
  VekListValVekIDftGenResult_var exact;
  HRESULT rc = GetPublicTemporaryGeometry(context, info, factory, exact);
  return SUCCEEDED(rc) ? TransformResults(exact, factory, results) : rc;
}

HRESULT VekDftGenRequestAdpt::ReleasePublicTemporaryGeometry() {
  return ReleaseTmpGeomety();
}
HRESULT VekDftGenRequestAdpt::ReleasePublicHybridTemporaryGeometry() {
  // Goes through the public release of exact geometry, so an override at either level is reached.
  return ReleasePublicTemporaryGeometry();
}

HRESULT VekDftGenRequestAdpt::GetPublicSymbolicRepresentations(
    const Context&, const Info&, const Factory&,
    VekListValVekIDftGenSymbolicRepresentationSpecification_var&) {
  // Succeeds without adding anything, unlike the defaults above. A caller that stops at the first
  // failure is thus not stopped by sources that have no symbolic representations.
  return S_OK;
}

HRESULT VekDftGenRequestAdpt::GetPublicOpenDependencies(const Context& context, const Info&,
                                                        VekListValVekIPLMComponent_var& components,
                                                        VekListValVekIPLMComponent_var& roots) {
  // There is no factory to test here, because components are handed on as they are and nothing is
  // created.
  if (!context) return E_INVALIDARG;
  VekDftGenContext* inside = ContextOf(context);
  if (!inside) return E_FAIL;
  VekListPtrVekIPLMComponent needed, above;
  HRESULT rc = GetOpenDependencies(inside, needed, above);
  if (FAILED(rc)) return rc;
  // The handles take their own references now, before the loop gives back those of the source. In
  // the other order, a component held by that reference alone would be gone before it was copied.
  // In the loop, a temporary handle takes over the raw pointer and releases it at the end of the
  // statement.
  TransformOpenDependencies(needed, components);
  TransformOpenDependencies(above, roots);
  // The source handed out a reference with each.
  for (VekListPtrVekIPLMComponent* list : {&needed, &above})
    for (VekIPLMComponent* component : *list) *VekIPLMComponent_var().Receive() = component;
  return rc;
}

// ---- Conversions ----

HRESULT VekDftGenRequestAdpt::TransformGenRequests(const Info& info, const Factory& factory,
                                                   const VekDftGenRequestWithMatrix* requests, int count,
                                                   VekListValVekIDftGenRequestWithMatrix_var& out) {
  // Read once, since placement and path of the context are the same for all the requests of one
  // answer.
  const VekMathTransformation placement = PlacementOf(info);
  const std::unique_ptr<Path> path = PathOf(info);
  for (int i = 0; i < count; ++i) {
    const VekDftGenRequestWithMatrix& one = requests[i];
    VekIDftGenRequestWithMatrix_var request;
    // A carrier without an object, or one for which the factory fails, is left out, and the others
    // are still converted. The returned list can thus be shorter than count.
    if (!one.GetGenRequest() || FAILED(factory->CreateGenRequestWithMatrix(request))) continue;
    request->SetGenRequest(one.GetGenRequest());

    // The request's own placement applies first, then that of the context. With a context moved by
    // 10 along x and a request moved by 5, the request stands at 15. A carrier without a placement
    // takes that of the context, here 10.
    VekMathTransformation absolute = one.GetTransfo() ? placement * *one.GetTransfo() : placement;
    request->SetTransfo(&absolute);
    // Worked on as a copy, because path serves every request of the loop. If B and then C were
    // appended to path itself, C would wrongly stand below B.
    Path below = path ? *path : Path();
    // With a context path of A, B and a relative path of C, the request gets A, B, C.
    if (one.GetRelativePathOfInstances()) below.Append(*one.GetRelativePathOfInstances());
    // An absolute path given by the source wins over the one put together here, so a source can
    // name instances that do not lie below the context.
    request->SetAbsolutePathOfInstances(one.GetAbsolutePathOfInstances() ? one.GetAbsolutePathOfInstances()
                                                                         : &below);
    out.Append(request);
  }
  return S_OK;
}

HRESULT VekDftGenRequestAdpt::TransformResults(const Info& info, const Factory& factory,
                                               const VekDftGenResult* results, int count,
                                               VekListValVekIDftGenResult_var& out) {
  const std::unique_ptr<Path> path = PathOf(info);
  for (int i = 0; i < count; ++i) {
    const VekDftGenResult& one = results[i];
    VekIDftGenResult_var result;
    // The body is tested first, so the factory is not asked for a result that would stay empty.
    if (!one.GetBody() || FAILED(factory->CreateGenResult(result))) continue;
    result->SetBody(one.GetBody());
    // Handed over as it is, possibly null. Unlike the placement of a request, it stays relative
    // and the context is not multiplied in.
    result->SetRelativeTransformation(one.GetTransfo());
    result->SetGeoFactory(one.GetGeoFactory());
    // Every result of one answer gets the path of the context; the pointer is null when there is
    // none. The callee copies the list, so the local one may go afterwards.
    result->SetAbsolutePathOfInstances(path.get());
    // The assignment asks the result for its internal interface. The handle is null when the
    // result does not answer it, and the identifier is then dropped.
    VekIDftGenResultInternal_var inside = result;
    // Zero stands for no identifier, so it is left unset and not recorded as a value.
    if (inside && one.GetIdentifier()) inside->SetIdentifier(one.GetIdentifier());
    out.Append(result);
  }
  return S_OK;
}

HRESULT VekDftGenRequestAdpt::TransformLightResults(const Info& info, const Factory& factory,
                                                    const VekDftGenLightResult* results, int count,
                                                    VekListValVekIDftGenLightResult_var& out) {
  const std::unique_ptr<Path> path = PathOf(info);
  // Sources place a representation as their context says, in the root. Whoever draws it applies that
  // placement again.
  VekMathTransformation fromRoot;
  // Invert reports whether the placement has an inverse. When it has none, fromRoot must not be
  // used, and known keeps it out of the loop.
  bool known = PlacementOf(info).Invert(fromRoot);
  for (int i = 0; i < count; ++i) {
    const VekDftGenLightResult& one = results[i];
    VekIDftGenLightResult_var result;
    if (!one.GetRep() || FAILED(factory->CreateGenLightResult(result))) continue;
    result->SetRep(one.GetRep());
    // Passed on with the representation, so that the receiver knows whether it is the one to
    // destroy it.
    result->SetRepToDestroy(one.GetRepToDestroy());
    result->SetAbsolutePathOfInstances(path.get());
    // With a context moved by 10 along x and a representation placed at 15 from the root, the
    // relative placement is 5, and drawing it under the context gives 15 again. Handing on 15
    // would draw it at 25. Without a placement of its own, or without an inverse, the identity is
    // used.
    VekMathTransformation relative =
        one.GetTransfo() && known ? fromRoot * *one.GetTransfo() : VekMathTransformation();
    // An identity is not stored, so for such a result the getter has nothing to give, and a reader
    // takes that as no further placement.
    if (!relative.IsIdentity()) result->SetRelativeTransformation(&relative);
    out.Append(result);
  }
  return S_OK;
}

// Each option is copied only when its getter succeeds. One that was not set stays unset in the
// target and does not become a default that looks chosen.
static void CopyOptions(VekDftGenResultOptions& from, VekDftGenResultOptions& to) {
  Path* path = nullptr;
  if (SUCCEEDED(from.GetAbsolutePathOfInstances(&path))) to.SetAbsolutePathOfInstances(path);
  // Getters hand out new copies and setters copy in, so this one is deleted as soon as it has been
  // passed on. Deleting null does nothing, which covers a getter that gave none.
  delete path;
  VekMathTransformation* placement = nullptr;
  if (SUCCEEDED(from.GetRelativeTransformation(&placement))) to.SetRelativeTransformation(placement);
  delete placement;
  VekVisPropertiesValues* properties = nullptr;
  if (SUCCEEDED(from.GetVisuProperties(&properties))) to.SetVisuProperties(properties);
  delete properties;

  // From here on the objects are shared, not copied. Handles hold them and release the references
  // by themselves, so there is no delete as above.
  VekOmbObjectInContext_var feature;
  if (SUCCEEDED(from.GetFeature(feature.Receive()))) to.SetFeature(feature);
  VekGeoFactory_var factory;
  if (SUCCEEDED(from.GetGeoFactory(factory.Receive()))) to.SetGeoFactory(factory);
  VekHandle<VekListOfVekDftGenOperatorType> operators;
  if (SUCCEEDED(from.GetViewOperatorsToInhibit(operators.Receive()))) to.SetViewOperatorsToInhibit(operators);

  // The values set at the start are not passed on by themselves: the setter runs only after the
  // getter has succeeded.
  VekDftGraphicPriority priorities[3] = {};
  if (SUCCEEDED(from.GetGraphicPriority(priorities))) to.SetGraphicPriority(priorities);
  VekDftBodyFilterDefinition first{}, second{};
  if (SUCCEEDED(from.GetBodyFilterDefinition(first, second))) to.SetBodyFilterDefinition(first, second);
  int group = 0;
  if (SUCCEEDED(from.GetHLRPriorityGroup(group))) to.SetHLRPriorityGroup(group);
  VekDftGenHiddenLineMode mode{};
  if (SUCCEEDED(from.GetHiddenLineMode(mode))) to.SetHiddenLineMode(mode);
}

static void CopyInternals(VekDftGenResultInternals& from, VekDftGenResultInternals& to) {
  // The list is returned by value and lives until the end of the loop, because the range itself is
  // bound to it.
  for (const VekGeometry_var& face : from.GetFilledFacesList())
    to.SetFilledFace(dynamic_cast<VekFace*>(face.Get()));
  // One variable serves the tag and the identifier. That holds because each setter runs only when
  // the getter just before it has succeeded and filled the variable.
  int number = 0;
  if (SUCCEEDED(from.GetFilledTag(number))) to.SetFilledTag(number);
  if (SUCCEEDED(from.GetIdentifier(number))) to.SetIdentifier(number);
  VekDftBodyGeomType type{};
  if (SUCCEEDED(from.GetGeometryType(type))) to.SetGeometryType(type);
  VekDftGenCutModeForSection mode{};
  if (SUCCEEDED(from.GetCutModeForSection(mode))) to.SetCutModeForSection(mode);
}

static void CopyApplicativeInfos(VekDftGenResultOptions& from, VekDftGenResultOptions& to) {
  VekIDftGenApplicativeInfoContainer_var source, target;
  VekListValVekIDftGenApplicativeInfo_var* infos = nullptr;
  // False keeps the source unchanged: a result without a container does not get one by being read.
  // Leaving here also means that the target gets no container when there is nothing to copy.
  if (FAILED(from.GetApplicativeInfoContainer(source.Receive(), false)) ||
      FAILED(source->RetrieveAllApplicativeInfos(&infos)))
    return;
  std::unique_ptr<VekListValVekIDftGenApplicativeInfo_var> owned(infos);
  // True, because the hybrid result is new and a container has to be made for it.
  if (FAILED(to.GetApplicativeInfoContainer(target.Receive(), true))) return;
  // The target is given the same information objects, not duplicates, so exact and hybrid result
  // refer to the same ones.
  for (const VekIDftGenApplicativeInfo_var& info : *infos) target->AddApplicativeInfo(info);
}

HRESULT VekDftGenRequestAdpt::TransformResults(const VekListValVekIDftGenResult_var& results,
                                               const Factory& factory,
                                               VekListValVekIDftGenHybridResult_var& out) {
  if (!factory) return E_INVALIDARG;
  for (const VekIDftGenResult_var& exact : results) {
    VekIDftGenHybridResult_var hybrid;
    VekBody_var body;
    // The order matters: the null test protects the call after it, and the factory is asked last,
    // so no hybrid result is made for an exact one without a body. A skipped element does not make
    // the whole conversion fail.
    if (!exact || FAILED(exact->GetBody(body.Receive())) || FAILED(factory->CreateGenHybridResult(hybrid)))
      continue;
    hybrid->SetExactBody(body);
    // Works on the base class that exact and hybrid results share, which is why one function can
    // read the one and write the other.
    CopyOptions(*exact, *hybrid);
    CopyApplicativeInfos(*exact, *hybrid);
    VekIDftGenResultInternal_var from = exact;
    VekIDftGenHybridResultInternal_var to = hybrid;
    // Both sides must answer their internal interface. When either does not, the hybrid result is
    // still handed out, with its public options alone.
    if (from && to) CopyInternals(*from, *to);
    out.Append(hybrid);
  }
  return S_OK;
}

HRESULT VekDftGenRequestAdpt::TransformOpenDependencies(const VekListPtrVekIPLMComponent& components,
                                                        VekListValVekIPLMComponent_var& out) {
  // Null entries are skipped. Appending makes a handle with its own reference, and the reference
  // of the source stays for the caller of this function to give back.
  for (VekIPLMComponent* component : components)
    if (component) out.Append(component);
  return S_OK;
}

HRESULT VekDftGenRequestAdpt::TransformSymbolicRepresentations(
    const Info&, const Factory&, VekIUnknownList*,
    VekListValVekIDftGenSymbolicRepresentationSpecification_var&) {
  // Succeeds and leaves the list as it is, in keeping with GetPublicSymbolicRepresentations.
  return S_OK;
}

// Both numbers stay untouched, so a caller must look at the code before it compares them.
HRESULT VekDftGenUpdateDetectionAdpt::RetrieveUpdateStamp(int&, int&, VekDftGenContext*) {
  return E_NOTIMPL;
}

// ---- How requests are asked ----

static VekIDftPublicGenRequest_var RequestOf(VekIDftGenRequestWithMatrix* request) {
  VekBaseUnknown_var object;
  if (!request || FAILED(request->GetGenRequest(object))) return nullptr;
  // The return converts the handle, asking the object for VekIDftPublicGenRequest. An object that
  // does not answer it gives null, and the services turn that into E_FAIL.
  return object;
}

// To be called before the request is asked, since sources and conversions read placement and path
// from the context. The context is changed for good, so a caller that goes on with a sibling or
// the parent sets it again.
HRESULT VekDftGenRequestServices::TransformContext(VekDftGenContext* context,
                                                   VekIDftGenRequestWithMatrix* request) {
  if (!context || !request) return E_INVALIDARG;
  VekMathTransformation* placement = nullptr;
  // The code is not tested: the pointer stays null when the request has no placement, and that
  // case is handled below.
  request->GetTransfo(&placement);
  std::unique_ptr<VekMathTransformation> ownedPlacement(placement);
  Path* path = nullptr;
  request->GetAbsolutePathOfInstances(&path);
  std::unique_ptr<Path> ownedPath(path);

  // An absent placement is written as the identity and not skipped. Otherwise the context would
  // keep the placement of the request handled before.
  HRESULT rc = context->SetTransformation(placement ? *placement : VekMathTransformation());
  if (FAILED(rc)) return rc;
  // An empty path likewise replaces the earlier one. This step is not reached when the placement
  // could not be set, so after a failure the context still has its former path.
  return context->SetCurrentPathOfInstances(path ? *path : Path());
}

// The context serves as information too.
template <class List>
static HRESULT Ask(HRESULT (VekIDftPublicGenRequest::*operation)(const Context&, const Info&, const Factory&,
                                                                 List&),
                   VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                   VekIDftGenRequestWithMatrix* request, List& list) {
  // Null for a null request too, so this one test covers a request that is absent, empty or unable
  // to answer.
  VekIDftPublicGenRequest_var source = RequestOf(request);
  // The call through a member pointer is still virtual and reaches the override of the source. The
  // three handles are temporaries that live until the call returns, so a source that wants to keep
  // one copies it.
  return source ? (*source.*operation)(Context(context), Info(context), Factory(factory), list) : E_FAIL;
}

// Makes a service with the same name as the public operation it asks. The name is used twice, for
// the service and for the member pointer, so the two cannot drift apart.
#define VEK_ASK(Operation, List)                                                                            \
  HRESULT VekDftGenRequestServices::Operation(VekDftGenContext* context, VekIDftGenRequestFactory* factory, \
                                              VekIDftGenRequestWithMatrix* request, List& list) {           \
    return Ask(&VekIDftPublicGenRequest::Operation, context, factory, request, list);                       \
  }
// Each line pairs an operation with the list it fills. Ask deduces the list type from both the
// member pointer and the argument, so a wrong pair does not compile.
VEK_ASK(GetPublicGenRequest, VekListValVekIDftGenRequestWithMatrix_var)
VEK_ASK(GetPublicResults, VekListValVekIDftGenResult_var)
VEK_ASK(GetPublicTemporaryGeometry, VekListValVekIDftGenResult_var)
VEK_ASK(GetPublicHybridResults, VekListValVekIDftGenHybridResult_var)
VEK_ASK(GetPublicHybridTemporaryGeometry, VekListValVekIDftGenHybridResult_var)
VEK_ASK(GetPublicLightResults, VekListValVekIDftGenLightResult_var)
VEK_ASK(GetPublicLoadDependencies, VekListValVekIDftGenLoadDependency_var)
VEK_ASK(GetPublicSymbolicRepresentations, VekListValVekIDftGenSymbolicRepresentationSpecification_var)
#undef VEK_ASK

HRESULT VekDftGenRequestServices::GetPublicOpenDependencies(VekDftGenContext* context,
                                                            VekIDftGenRequestWithMatrix* request,
                                                            VekListValVekIPLMComponent_var& components,
                                                            VekListValVekIPLMComponent_var& roots) {
  // Written out because this operation has two lists and no factory, which does not fit the
  // signature that Ask expects.
  VekIDftPublicGenRequest_var source = RequestOf(request);
  return source ? source->GetPublicOpenDependencies(Context(context), Info(context), components, roots)
                : E_FAIL;
}

// Takes the source itself and not a request with its matrix, because a release needs neither
// placement nor path. Null is answered with E_INVALIDARG, where the asking services answer E_FAIL.
HRESULT VekDftGenRequestServices::ReleasePublicTemporaryGeometry(VekIDftPublicGenRequest* request) {
  return request ? request->ReleasePublicTemporaryGeometry() : E_INVALIDARG;
}
HRESULT VekDftGenRequestServices::ReleasePublicHybridTemporaryGeometry(VekIDftPublicGenRequest* request) {
  return request ? request->ReleasePublicHybridTemporaryGeometry() : E_INVALIDARG;
}

// One flag for the whole process, off at the start and shared by all contexts. The services here
// do not look at it: it takes effect in code that asks GetGenRequestOverrideMode, so whoever
// switches it for one task has to put it back.
static bool theOverrideMode = false;
void VekDftGenRequestServices::SetGenRequestOverrideMode(bool active) {
  theOverrideMode = active;
}
bool VekDftGenRequestServices::GetGenRequestOverrideMode() {
  return theOverrideMode;
}

// ---- Components made by name ----

HRESULT VekCreateVekIDrwGenerativeToolBox(VekIDrwGenerativeToolBox** toolBox) {
  // The class is named by a string, so its definition is not needed here, but a wrong name shows
  // up at run time and not when compiling. The interface identifier must match the type of the
  // pointer, since the cast to void** removes the check that the compiler would make.
  return VekInstantiateComponent("VekDrwGenerativeToolBoxImpl", GUID::FromName("VekIDrwGenerativeToolBox"),
                                 reinterpret_cast<void**>(toolBox));
}
HRESULT VekCreateVekIDftGenRequestFactory(VekIDftGenRequestFactory** factory) {
  // Takes the identifier from the interface class itself, where the other two make it from the
  // name of the interface.
  return VekInstantiateComponent("VekDftGenRequestFactoryImpl", VekIDftGenRequestFactory::ClassId(),
                                 reinterpret_cast<void**>(factory));
}
HRESULT VekCreateVekIDrwTechnoResultServices(VekIDrwTechnoResultServices** services) {
  // As for the tool box, class name, interface name and pointer type have to be changed together.
  return VekInstantiateComponent("VekDrwTechnoResultServicesImpl",
                                 GUID::FromName("VekIDrwTechnoResultServices"),
                                 reinterpret_cast<void**>(services));
}
