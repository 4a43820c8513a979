// Requests, results and context of a generation: what 3D sources and views exchange.
//
// Lists and transformations are copied in. A getter hands out a new copy, which the caller deletes, and fails
// when there is none.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// The three VekDftGen carriers travel as plain arrays in the internal operations further down, and
// pointers to them are all that is needed here. Code that frees such an array has to include the
// full class, since deleting through an incomplete type would not run the destructors.
class VekDftGenLightResult;
class VekDftGenRequestWithMatrix;
class VekDftGenResult;
class VekMathTransformation;
class VekVisPropertiesValues;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekDftGenContext);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekGeoFactory);
VEK_HANDLES(VekGeometry);
VEK_HANDLES(VekIDftGenApplicativeInfo);
VEK_HANDLES(VekIDftGenApplicativeInfoContainer);
VEK_HANDLES(VekIDftGenContext);
VEK_HANDLES(VekIDftGenGVSAttributeDescription);
VEK_HANDLES(VekIDftGenGVSOverload);
VEK_HANDLES(VekIDftGenGVSReader);
VEK_HANDLES(VekIDftGenHybridResult);
VEK_HANDLES(VekIDftGenLightResult);
VEK_HANDLES(VekIDftGenLoadDependency);
VEK_HANDLES(VekIDftGenPersistentApplicativeInfo);
VEK_HANDLES(VekIDftGenRequestFactory);
VEK_HANDLES(VekIDftGenRequestInfo);
VEK_HANDLES(VekIDftGenRequestWithMatrix);
VEK_HANDLES(VekIDftGenResult);
VEK_HANDLES(VekIDftGenSRFactory);
VEK_HANDLES(VekIDftGenSymbolicRepresentationSpecification);
VEK_HANDLES(VekIDftGenViewUpdateTransactions);
VEK_HANDLES(VekIDftPublicGenRequest);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIPLMNavRepOccurrence);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekOmbObjectInContext);
VEK_HANDLES(VekPolyBody);
VEK_HANDLES(VekRep);

// ---- Context ----

// Public face of VekDftGenContext, which GetImpl gives.
class VekIDftGenContext : public virtual VekBaseUnknown {
  // It declares no operations of its own. Code that needs the context casts what GetImpl gives,
  // and has to test the cast, because another class may stand behind the interface.
  VEK_DECLARE_INTERFACE(VekIDftGenContext)
};

// Answered by the same object.
class VekIDftGenRequestInfo : public virtual VekBaseUnknown {
  // Because a context also answers this, one object can be passed for both arguments of a public
  // request. The conversions in VekDftGenRequestAdpt read the placement from it as well as the
  // path.
  VEK_DECLARE_INTERFACE(VekIDftGenRequestInfo)
  virtual HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) const = 0;
};

// ---- Requests ----

// The request of a 3D source, as other applications ask it. Lists are appended to.
class VekIDftPublicGenRequest : public virtual VekBaseUnknown {
  // An operation that succeeds may still have appended nothing, so callers look at the list and
  // not at the code alone. As elements already there stay, a caller that wants the answer of one
  // source starts with an empty list.
  VEK_DECLARE_INTERFACE(VekIDftPublicGenRequest)
  using Context = VekIDftGenContext_var;
  using Info = VekIDftGenRequestInfo_var;
  using Factory = VekIDftGenRequestFactory_var;
  // VekDftGenRequestAdpt answers E_NOTIMPL here unless a source overrides it, so a caller has to
  // test the code before it uses the key.
  virtual HRESULT GetKeyOfResponsibleApplication(VekUnicodeString& key) = 0;
  // Components to open before the source can answer, and the roots above them.
  virtual HRESULT GetPublicOpenDependencies(const Context&, const Info&,
                                            VekListValVekIPLMComponent_var& components,
                                            VekListValVekIPLMComponent_var& roots) = 0;
  // VekIDftGenRequest has no counterpart to this operation, so a source built on
  // VekDftGenRequestAdpt overrides it here, directly in its public form.
  virtual HRESULT GetPublicLoadDependencies(const Context&, const Info&, const Factory&,
                                            VekListValVekIDftGenLoadDependency_var& dependencies) = 0;
  // Requests below this one.
  virtual HRESULT GetPublicGenRequest(const Context&, const Info&, const Factory&,
                                      VekListValVekIDftGenRequestWithMatrix_var& requests) = 0;
  // Exact bodies, each with a placement relative to that of the context. VekDftGenRequestAdpt
  // leaves out the internal results that have no body.
  virtual HRESULT GetPublicResults(const Context&, const Info&, const Factory&,
                                   VekListValVekIDftGenResult_var& results) = 0;
  // VekDftGenRequestAdpt builds these from GetPublicResults. Asking such a source for both kinds
  // would therefore give the same bodies twice, once in each list.
  virtual HRESULT GetPublicHybridResults(const Context&, const Info&, const Factory&,
                                         VekListValVekIDftGenHybridResult_var& results) = 0;
  // Graphic representations. Whoever draws one applies the placement of the context and then the
  // relative one, so a source must not count the context in twice.
  virtual HRESULT GetPublicLightResults(const Context&, const Info&, const Factory&,
                                        VekListValVekIDftGenLightResult_var& results) = 0;
  // Geometry made for this computation only; the two last operations tell when it can go.
  virtual HRESULT GetPublicTemporaryGeometry(const Context&, const Info&, const Factory&,
                                             VekListValVekIDftGenResult_var& results) = 0;
  // VekDftGenRequestAdpt wraps the bodies of GetPublicTemporaryGeometry, so they live under the
  // same rule: they are used before the release and not after it.
  virtual HRESULT GetPublicHybridTemporaryGeometry(const Context&, const Info&, const Factory&,
                                                   VekListValVekIDftGenHybridResult_var& results) = 0;
  // To be called once the bodies handed out as temporary geometry are no longer needed. A failure
  // code can simply mean that the source has no release of its own.
  virtual HRESULT ReleasePublicTemporaryGeometry() = 0;
  // VekDftGenRequestAdpt forwards this to the release of exact geometry, because its hybrid
  // results hold those same exact bodies.
  virtual HRESULT ReleasePublicHybridTemporaryGeometry() = 0;
  // VekDftGenRequestAdpt answers S_OK and leaves the list as it is, so success with nothing
  // appended means that there are none.
  virtual HRESULT GetPublicSymbolicRepresentations(
      const Context&, const Info&, const Factory&,
      VekListValVekIDftGenSymbolicRepresentationSpecification_var& specifications) = 0;
};

// The same request inside. Arrays are made with `new[]`, and the caller deletes them with `delete[]`.
class VekIDftGenRequest : public virtual VekBaseUnknown {
  // Both the array and its count are outputs. VekDftGenRequestAdpt starts them at null and zero,
  // and frees the array whatever code comes back, so an implementation must not keep or free an
  // array that it has handed out.
  VEK_DECLARE_INTERFACE(VekIDftGenRequest)
  virtual HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                                int* count) = 0;
  // A result without a body is skipped when it is converted, so the public list can be shorter
  // than count.
  virtual HRESULT GetResults(VekDftGenContext* context, VekDftGenResult** results, int* count) = 0;
  // The placement in these carriers is read as absolute, from the root. The conversion takes the
  // placement of the context out of it.
  virtual HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) = 0;
  // Same carriers as GetResults and same conversion. The difference is the lifetime of the bodies,
  // which ends with ReleaseTmpGeomety.
  virtual HRESULT GetTemporaryGeometry(VekDftGenContext* context, VekDftGenResult** results, int* count) = 0;
  // Both public releases of VekDftGenRequestAdpt end here, so one override serves exact and hybrid
  // temporary geometry alike.
  virtual HRESULT ReleaseTmpGeomety() = 0;
  // The list comes back through a pointer to pointer and holds plain VekIUnknown objects; it is
  // not an array with a count like the others.
  virtual HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID& iid,
                                 VekIUnknownList** representations) = 0;
  // Both lists hold raw pointers, and each pointer carries a reference that the receiver has to
  // give back. An implementation therefore adds a reference for every component it lists, even
  // when the same component stands in both lists.
  virtual HRESULT GetOpenDependencies(VekDftGenContext* context, VekListPtrVekIPLMComponent& components,
                                      VekListPtrVekIPLMComponent& roots) = 0;
};
VEK_HANDLES(VekIDftGenRequest);

// Makes what travels. Each object belongs to its handle alone.
class VekIDftGenRequestFactory : public virtual VekBaseUnknown {
  // Each operation reports through its code and fills the handle given by reference. The
  // conversions test the code before they touch the handle, and skip the element when creation
  // fails.
  VEK_DECLARE_INTERFACE(VekIDftGenRequestFactory)
  virtual HRESULT CreateGenLoadDependency(VekIDftGenLoadDependency_var& dependency) = 0;
  // The new object has no request, placement or path yet. The caller sets them before it appends
  // the object to a list.
  virtual HRESULT CreateGenRequestWithMatrix(VekIDftGenRequestWithMatrix_var& request) = 0;
  // The caller gives it a body first: a result without one is dropped when it is converted to a
  // hybrid result.
  virtual HRESULT CreateGenResult(VekIDftGenResult_var& result) = 0;
  virtual HRESULT CreateGenLightResult(VekIDftGenLightResult_var& result) = 0;
  // Takes either kind of body later, through SetExactBody or SetPolyhedralBody.
  virtual HRESULT CreateGenHybridResult(VekIDftGenHybridResult_var& result) = 0;
  virtual HRESULT CreateGenSRSpecification(
      VekIDftGenSymbolicRepresentationSpecification_var& specification) = 0;
  // The one creation here that needs an input besides the handle: the reader that the query works
  // with.
  virtual HRESULT CreateGenGVSOverloadQuery(VekIDftGenGVSReader* reader,
                                            VekIDftGenGVSOverload_var& query) = 0;
};

// A request in its place: the object, its placement and the instances that lead to it.
class VekIDftGenRequestWithMatrix : public virtual VekBaseUnknown {
  // Placement and path are meant from the root, not from the request above.
  // VekDftGenRequestServices::TransformContext moves them into the context before the object is
  // asked in its turn.
  VEK_DECLARE_INTERFACE(VekIDftGenRequestWithMatrix)
  virtual HRESULT SetGenRequest(const VekBaseUnknown_var& object) = 0;
  // Gives the object as VekBaseUnknown. To be asked, it must also answer VekIDftPublicGenRequest;
  // otherwise the services return E_FAIL.
  virtual HRESULT GetGenRequest(VekBaseUnknown_var& object) = 0;
  // The list is copied, so the caller may pass the address of a local one, as TransformGenRequests
  // does.
  virtual HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) = 0;
  virtual HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) = 0;
  virtual HRESULT SetTransfo(const VekMathTransformation* placement) = 0;
  // A request without a placement is read as one placed by the identity, so a null pointer here is
  // an ordinary answer.
  virtual HRESULT GetTransfo(VekMathTransformation** placement) = 0;
  // Pass false to look without changing the request, which fails when there is no container yet,
  // and true when something is about to be added.
  virtual HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container,
                                              bool create) = 0;
  virtual HRESULT GetGVSOverload(VekIDftGenGVSOverload** overload) = 0;
};

class VekIDftGenRequestWithMatrixInternal : public VekIDftGenRequestWithMatrix {
  // What generation code needs to know of a request beyond its public face. Convert a public
  // handle to this one and test it for null, since another implementation may not answer it.
  VEK_DECLARE_INTERFACE(VekIDftGenRequestWithMatrixInternal)
  virtual void SetExcluded() = 0;
  // Reads back the mark that SetExcluded makes. There is no operation to take the mark away, so a
  // request stays excluded once it has been marked.
  virtual bool IsExcluded() = 0;
  // Takes the parent as the internal interface, not the public one, so a caller that holds a
  // public handle converts it first.
  virtual HRESULT ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal* parent, VekBaseUnknown* view) = 0;
  // -1 when the style says nothing.
  virtual int GetUseWhenProjected() = 0;
  virtual int GetCutInSection() = 0;
  virtual int GetHiddenLines() = 0;
  // The same object through the same instances.
  virtual bool IsSameRequest(VekIDftGenRequestWithMatrix* other) = 0;
  // Goes with IsSameRequest: requests that are the same must give the same key, or a lookup by key
  // would miss them. Equal keys prove nothing, as different requests can share one, so
  // IsSameRequest has the last word.
  virtual unsigned GetHashKey() = 0;
  virtual void SetLinkOnTool() = 0;
  // As with the exclusion, SetLinkOnTool has no counterpart that clears it.
  virtual bool IsLinkOnTool() = 0;
  virtual HRESULT AddGVSAttributeDescriptions(
      const VekListValVekIDftGenGVSAttributeDescription& descriptions) = 0;
};
VEK_HANDLES(VekIDftGenRequestWithMatrixInternal);

// Says which representation must be loaded, how far, and when.
class VekIDftGenLoadDependency : public virtual VekBaseUnknown {
  // Filled by a source and read by the code that loads. Path and placement follow the copy rule of
  // the other carriers, while the representation itself is passed as a pointer with a flag that
  // says whether it is to be destroyed.
  VEK_DECLARE_INTERFACE(VekIDftGenLoadDependency)
  virtual HRESULT SetRepOccurrence(VekBaseUnknown* occurrence) = 0;
  // The setter takes a plain VekBaseUnknown and the getter gives a VekIPLMNavRepOccurrence, so the
  // compiler does not check that a suitable object was set.
  virtual HRESULT GetRepOccurrence(VekIPLMNavRepOccurrence** occurrence) = 0;
  virtual HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) = 0;
  virtual HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) = 0;
  virtual HRESULT SetLoadingMode(int mode) = 0;
  virtual HRESULT GetLoadingMode(int& mode) = 0;
  // The flag belongs to this representation and is set with it. Passing true for a representation
  // that others still use would let DestroyRep take it from them.
  virtual HRESULT SetRep(VekRep* rep, bool toDestroy) = 0;
  virtual HRESULT GetRep(VekRep** rep, bool& toDestroy) = 0;
  // Meant for a representation that was set with toDestroy. Pointers obtained earlier from GetRep
  // must not be used afterwards.
  virtual HRESULT DestroyRep() = 0;
  virtual HRESULT SetRelativeTransformation(const VekMathTransformation* placement) = 0;
  virtual HRESULT GetRelativeTransformation(VekMathTransformation** placement) = 0;
  // Each call concerns one criterion, so a caller that wants several makes one call for each.
  virtual HRESULT SetFilterCriterionActivation(VekDftGenFilterCriterion criterion, bool active) = 0;
  virtual HRESULT GetFilterCriterionActivation(VekDftGenFilterCriterion criterion, bool& active) = 0;
};

// Decides on the representation loaded so far whether a richer one is needed.
using VekDftGenLoadCondition = bool (*)(VekBaseUnknown* object, VekBaseUnknown* other,
                                        VekIDftGenLoadDependency* dependency);

class VekIDftGenLoadDependencyInternal : public VekIDftGenLoadDependency {
  // Adds a loading in two steps: a first mode in which the condition can be evaluated, and the
  // mode to go on to when the condition answers true. The condition is a plain function pointer,
  // so a lambda that captures cannot be passed, and all it needs has to come through its three
  // arguments.
  VEK_DECLARE_INTERFACE(VekIDftGenLoadDependencyInternal)
  virtual HRESULT SetConditionalLoadingMode(int evaluationMode, VekDftGenLoadCondition condition,
                                            int loadingMode) = 0;
  virtual HRESULT GetConditionalLoadingMode(int& evaluationMode, VekDftGenLoadCondition& condition,
                                            int& loadingMode) = 0;
};
VEK_HANDLES(VekIDftGenLoadDependencyInternal);

// ---- Results ----

// What exact and hybrid results have in common; no interface of its own.
class VekDftGenResultOptions : public virtual VekBaseUnknown {
 public:
  // CopyOptions in generation_requests.cpp goes through these pairs one by one when an exact
  // result becomes a hybrid one. A pair added here has to be added there too, or hybrid results
  // lose that option without any error.
  virtual HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) = 0;
  virtual HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) = 0;
  // Relative to the placement of the context, so a result at the place of its source needs none.
  virtual HRESULT SetRelativeTransformation(const VekMathTransformation* placement) = 0;
  virtual HRESULT GetRelativeTransformation(VekMathTransformation** placement) = 0;
  virtual HRESULT SetFeature(VekOmbObjectInContext* feature) = 0;
  // The feature comes back as an interface pointer that the caller receives in a handle; it is not
  // a copy to delete.
  virtual HRESULT GetFeature(VekOmbObjectInContext** feature) = 0;
  virtual HRESULT SetGeoFactory(VekGeoFactory* factory) = 0;
  // As with the feature, the pointer is received in a handle. The factory is the one that goes
  // with the body of the result.
  virtual HRESULT GetGeoFactory(VekGeoFactory** factory) = 0;
  virtual HRESULT SetVisuProperties(const VekVisPropertiesValues* properties) = 0;
  virtual HRESULT GetVisuProperties(VekVisPropertiesValues** properties) = 0;
  // The length 3 is not checked by the compiler, because an array parameter is a plain pointer in
  // C++. Callers must really pass three elements here and in the getter.
  virtual HRESULT SetGraphicPriority(const VekDftGraphicPriority priorities[3]) = 0;
  virtual HRESULT GetGraphicPriority(VekDftGraphicPriority priorities[3]) = 0;
  // Operators of the view that leave this result alone.
  virtual HRESULT SetViewOperatorsToInhibit(VekListOfVekDftGenOperatorType* operators) = 0;
  // Received in a handle and released by it, unlike the path and the placement, which the caller
  // deletes.
  virtual HRESULT GetViewOperatorsToInhibit(VekListOfVekDftGenOperatorType** operators) = 0;
  // The two definitions are set and read as a pair. To change one, read both first and pass the
  // other back unchanged.
  virtual HRESULT SetBodyFilterDefinition(VekDftBodyFilterDefinition first,
                                          VekDftBodyFilterDefinition second) = 0;
  virtual HRESULT GetBodyFilterDefinition(VekDftBodyFilterDefinition& first,
                                          VekDftBodyFilterDefinition& second) = 0;
  // CopyApplicativeInfos reads its source with create false and fills its target with create true.
  // Reading with true would leave an empty container on results that had nothing to say.
  virtual HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container,
                                              bool create) = 0;
  virtual HRESULT SetHLRPriorityGroup(int group) = 0;
  // Answers through its code whether a group was set. A caller must not use the number after a
  // failure.
  virtual HRESULT GetHLRPriorityGroup(int& group) = 0;
  virtual HRESULT SetHiddenLineMode(VekDftGenHiddenLineMode mode) = 0;
  virtual HRESULT GetHiddenLineMode(VekDftGenHiddenLineMode& mode) = 0;
};

// What their internal interfaces add, alike for both.
class VekDftGenResultInternals : public virtual VekBaseUnknown {
 public:
  // Called once for each face: CopyInternals repeats it for the whole list of the other result, so
  // it has to add to the faces and not replace them.
  virtual HRESULT SetFilledFace(VekFace* face) = 0;
  // The elements are typed as VekGeometry although faces were set, so a reader casts them back to
  // VekFace. The list is returned by value, with no pointer to delete.
  virtual VekListValVekGeometry_var GetFilledFacesList() = 0;
  virtual HRESULT SetFilledTag(int tag) = 0;
  virtual HRESULT GetFilledTag(int& tag) = 0;
  // Zero counts as no identifier when results are converted: TransformResults does not pass it on.
  virtual HRESULT SetIdentifier(int identifier) = 0;
  virtual HRESULT GetIdentifier(int& identifier) = 0;
  virtual HRESULT SetGeometryType(VekDftBodyGeomType type) = 0;
  virtual HRESULT GetGeometryType(VekDftBodyGeomType& type) = 0;
  // CopyInternals carries these pairs over as CopyOptions does for the public ones, so a new pair
  // here needs a line there.
  virtual HRESULT SetCutModeForSection(VekDftGenCutModeForSection mode) = 0;
  virtual HRESULT GetCutModeForSection(VekDftGenCutModeForSection& mode) = 0;
};

// An exact body.
class VekIDftGenResult : public VekDftGenResultOptions {
  VEK_DECLARE_INTERFACE(VekIDftGenResult)
  virtual HRESULT SetBody(VekBody* body) = 0;
  // Fails when no body was set. The conversion to hybrid results relies on that code to skip such
  // a result.
  virtual HRESULT GetBody(VekBody** body) = 0;
};
class VekIDftGenResultInternal : public VekIDftGenResult, public VekDftGenResultInternals {
  // Joins two branches that both derive virtually from VekBaseUnknown. Without the virtual
  // derivation there would be two such bases, and the conversion to VekBaseUnknown would be
  // ambiguous.
  VEK_DECLARE_INTERFACE(VekIDftGenResultInternal)
};
VEK_HANDLES(VekIDftGenResultInternal);

// An exact or a polyhedral body: setting one lets the other go.
class VekIDftGenHybridResult : public VekDftGenResultOptions {
  VEK_DECLARE_INTERFACE(VekIDftGenHybridResult)
  virtual HRESULT SetPolyhedralBody(VekPolyBody* body) = 0;
  // Since one body at most is kept, this fails when an exact body was set last. A reader tries
  // both getters to learn which kind it has.
  virtual HRESULT GetPolyhedralBody(VekPolyBody** body) = 0;
  // Replaces a polyhedral body set before. Options and applicative information are set separately
  // and do not come with the body.
  virtual HRESULT SetExactBody(VekBody* body) = 0;
  virtual HRESULT GetExactBody(VekBody** body) = 0;
};
class VekIDftGenHybridResultInternal : public VekIDftGenHybridResult, public VekDftGenResultInternals {
  // Has the same two branches as VekIDftGenResultInternal, which lets one CopyInternals serve from
  // exact to hybrid.
  VEK_DECLARE_INTERFACE(VekIDftGenHybridResultInternal)
};
VEK_HANDLES(VekIDftGenHybridResultInternal);

// A graphic representation.
class VekIDftGenLightResult : public virtual VekBaseUnknown {
  // Stands apart from VekDftGenResultOptions: it has path, placement and applicative information,
  // but no feature, priority or filter, so CopyOptions does not apply to it.
  VEK_DECLARE_INTERFACE(VekIDftGenLightResult)
  virtual HRESULT SetRep(VekRep* rep) = 0;
  virtual HRESULT GetRep(VekRep** rep) = 0;
  virtual HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) = 0;
  virtual HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) = 0;
  // Relative to the context. TransformLightResults leaves an identity out, so a getter that fails
  // here means no further placement and not an error.
  virtual HRESULT SetRelativeTransformation(const VekMathTransformation* placement) = 0;
  virtual HRESULT GetRelativeTransformation(VekMathTransformation** placement) = 0;
  // Set this along with the representation, since SetRep does not take the flag itself, unlike the
  // load dependency.
  virtual HRESULT SetRepToDestroy(bool toDestroy) = 0;
  virtual HRESULT GetRepToDestroy(bool& toDestroy) = 0;
  // Ends the use of pointers obtained from GetRep, so it comes last, after the representation has
  // been drawn or copied.
  virtual HRESULT DestroyRep() = 0;
  virtual HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container,
                                              bool create) = 0;
};
class VekIDftGenLightResultInternal : public VekIDftGenLightResult {
  // Adds no operations at present, but gives inside code an interface of its own to ask for.
  VEK_DECLARE_INTERFACE(VekIDftGenLightResultInternal)
};
VEK_HANDLES(VekIDftGenLightResultInternal);

// A point or curve that must appear in the view, with what it refers to.
class VekIDftGenGeomSpecification : public virtual VekBaseUnknown {
  // Geometry, references, properties and option are set one by one. A reader tests the code of
  // each getter, because any of them may not have been set.
  VEK_DECLARE_INTERFACE(VekIDftGenGeomSpecification)
  virtual HRESULT SetGeometry(VekGeometry* geometry) = 0;
  virtual HRESULT GetGeometry(VekGeometry** geometry) = 0;
  virtual HRESULT RemoveGeometry() = 0;
  // First and second are kept apart, so a specification with one reference fills the first and
  // leaves the getter of the second to fail.
  virtual HRESULT SetFirstReference(VekBaseUnknown* reference) = 0;
  virtual HRESULT GetFirstReference(VekBaseUnknown** reference) = 0;
  virtual HRESULT SetSecondReference(VekBaseUnknown* reference) = 0;
  virtual HRESULT GetSecondReference(VekBaseUnknown** reference) = 0;
  virtual HRESULT SetVisuProperties(const VekVisPropertiesValues* properties) = 0;
  virtual HRESULT GetVisuProperties(VekVisPropertiesValues** properties) = 0;
  virtual HRESULT SetOption(int option) = 0;
  virtual HRESULT GetOption(int& option) = 0;
};
VEK_HANDLES(VekIDftGenGeomSpecification);

// ---- Information of applications ----

// Made by an application.
class VekIDftGenApplicativeInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenApplicativeInfo)
  // Unique, and not empty.
  virtual HRESULT GetIdentifier(VekUnicodeString& identifier) = 0;
};

class VekIDftGenApplicativeInfoContainer : public virtual VekBaseUnknown {
  // The identifier of an information is its key here: removal and retrieval go by it, which is why
  // it must be neither empty nor shared by two informations.
  VEK_DECLARE_INTERFACE(VekIDftGenApplicativeInfoContainer)
  virtual HRESULT AddApplicativeInfo(VekIDftGenApplicativeInfo* info) = 0;
  virtual HRESULT RemoveAllApplicativeInfos() = 0;
  virtual HRESULT RemoveApplicativeInfoHavingIdentifier(const VekUnicodeString& identifier) = 0;
  // The list is new and the caller deletes it, but its elements are handles to the same
  // informations that the container holds. Changing one changes it for every holder.
  virtual HRESULT RetrieveAllApplicativeInfos(VekListValVekIDftGenApplicativeInfo_var** infos) = 0;
  virtual HRESULT RetrieveApplicativeInfoHavingIdentifier(const VekUnicodeString& identifier,
                                                          VekIDftGenApplicativeInfo** info) = 0;
};

// What the request and the result that a generated item comes from had to say.
class VekIDftGenGeomInfoAccess : public virtual VekBaseUnknown {
  // Keeps three containers apart: that of the request, that of the result and that of the item
  // itself. The first two have no create flag, because they are given from outside by
  // SetGenerationInfo.
  VEK_DECLARE_INTERFACE(VekIDftGenGeomInfoAccess)
  virtual HRESULT GetRequestApplicativeInfo(VekIDftGenApplicativeInfoContainer** container) = 0;
  virtual HRESULT GetResultApplicativeInfo(VekIDftGenApplicativeInfoContainer** container) = 0;
  // The item's own container, made on demand when create is true.
  virtual HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container,
                                              bool create) = 0;
};
VEK_HANDLES(VekIDftGenGeomInfoAccess);

class VekIDftGenGeomInfoAccessInternal : public VekIDftGenGeomInfoAccess {
  // Used while items are generated, to tie an item to the request and the result it comes from.
  VEK_DECLARE_INTERFACE(VekIDftGenGeomInfoAccessInternal)
  virtual HRESULT SetGenerationInfo(VekIDftGenApplicativeInfoContainer* request,
                                    VekIDftGenApplicativeInfoContainer* result) = 0;
  // Takes back what SetGenerationInfo gave. The item's own container is not among its arguments.
  virtual HRESULT ResetGenerationInfo() = 0;
};
VEK_HANDLES(VekIDftGenGeomInfoAccessInternal);

// ---- Client applications that take part in a generation ----

class VekIDftGenRequestProvider : public virtual VekBaseUnknown {
  // Lets a client supply requests for an object that is not its own. The array follows the rule of
  // VekIDftGenRequest: made with new[] and deleted by the caller with delete[].
  VEK_DECLARE_INTERFACE(VekIDftGenRequestProvider)
  // `overload`: these requests replace the source's own.
  virtual HRESULT GetGenRequest(VekBaseUnknown* object, VekDftGenContext* context,
                                VekDftGenRequestWithMatrix** requests, int* count, bool* overload) = 0;
};
VEK_HANDLES(VekIDftGenRequestProvider);

class VekIDftGenRequestProviderLoad : public virtual VekBaseUnknown {
  // The counterpart for loading. It uses handles and a list that is appended to, where the request
  // provider uses an array, and stop plays the part that overload plays there.
  VEK_DECLARE_INTERFACE(VekIDftGenRequestProviderLoad)
  // `stop`: the source's own dependencies are not asked.
  virtual HRESULT GetPublicLoadDependencies(const VekIDftGenContext_var& context,
                                            const VekIDftGenRequestInfo_var& info,
                                            const VekIDftGenRequestFactory_var& factory,
                                            VekListValVekIDftGenLoadDependency_var& dependencies,
                                            bool& stop) = 0;
};
VEK_HANDLES(VekIDftGenRequestProviderLoad);

class VekIDftGenRequestOverride : public virtual VekBaseUnknown {
  // Gives another request to ask in place of the object's own. The pointer is best received in a
  // handle, and the code tested before it is used.
  VEK_DECLARE_INTERFACE(VekIDftGenRequestOverride)
  virtual HRESULT GetOverriddenRequest(VekIDftPublicGenRequest** request) = 0;
};
VEK_HANDLES(VekIDftGenRequestOverride);

// ---- What a view keeps of its updates ----

// Who took part in the last one, and the informations that applications keep with the view.
class VekIDftGenApplicativeInfoMgr : public virtual VekBaseUnknown {
  // Holds two things with separate lives: the log, which describes one update and is emptied by
  // ClearLog, and the generic informations, which have their own removal operations.
  VEK_DECLARE_INTERFACE(VekIDftGenApplicativeInfoMgr)
  using Texts = VekListValVekUnicodeString;
  virtual HRESULT SetLogVersion(int version) = 0;
  // Takes the requests themselves, while GetLog gives back names and keys as text, so the log can
  // be read without the objects.
  virtual HRESULT LogGenRequests(const VekListValVekIDftPublicGenRequest_var& requests) = 0;
  virtual HRESULT LogUpdateTransactions(
      const VekListValVekIDftGenViewUpdateTransactions_var& applications) = 0;
  // New lists: class names and keys of the requests, class names of what overrode them, class names and keys
  // of the applications.
  virtual HRESULT GetLog(int& version, Texts** requests, Texts** requestKeys, Texts** overriding,
                         Texts** applications, Texts** applicationKeys) = 0;
  // Concerns the log alone; generic informations are removed by the two operations below.
  virtual HRESULT ClearLog() = 0;
  virtual HRESULT AddGenericInfo(const VekISpecObject_var& info) = 0;
  // Removes a part of the informations, as does RemoveLegacyGenericInfos, so GetGenericInfos may
  // still give some after either call.
  virtual HRESULT RemoveOrphanGenericInfos() = 0;
  virtual HRESULT RemoveLegacyGenericInfos() = 0;
  // Null on entry; a new list.
  virtual HRESULT GetGenericInfos(VekListValVekIDftGenPersistentApplicativeInfo_var** infos) = 0;
};
VEK_HANDLES(VekIDftGenApplicativeInfoMgr);
