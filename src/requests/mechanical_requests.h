// What a part, its bodies and its container answer to a view.
//
// A part leads to its bodies, a body to the exact bodies of its results. The container gives the exact bodies
// of the whole part at once. Placements are the identity: all lies in the coordinates of the part.
#pragma once

#include "platform/drafting/generation_requests.h"
#include "requests/request_operator.h"

// Common base of mechanical requests. What is drawn of an object is decided by an operator of the part
// modeler; without one the questions to it fail, and the requests go on with what they can find themselves.
class VekDftGenRequestMechAdpt : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekDftGenRequestMechAdpt, VekDftGenRequestAdpt)
 public:
  // One representation of the object, only for a context with the keyword "LinkOnTool".
  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override;

 protected:
  using Object = VekBaseUnknown_var;
  using Objects = VekListValVekBaseUnknown_var;

  // ---- Questions to the operator
  virtual HRESULT IsExcludedFromGeneration(const Object& element, unsigned char& excluded);
  virtual HRESULT GetBodyOfElement(const Object& element, VekBody_var& body);
  virtual HRESULT AdjustPartChildren(Objects& children);
  // `found` = 1 when the context has the keyword, whole.
  virtual HRESULT IsKeywordInContext(const VekUnicodeString& keyword, VekDftGenContext* context,
                                     unsigned char& found);
  // "Unfolded" for a flat pattern, else empty.
  virtual HRESULT GetUnfoldedKeyword(VekDftGenContext* context, VekUnicodeString& keyword);
  virtual HRESULT IsWeldExtractionContext(VekDftGenContext* context, unsigned char& extracts);
  // Appends those that are requests, and takes others out of the list.
  virtual HRESULT GetRequestElements(const Object& feature, Objects& elements);
  virtual HRESULT PrepareResults(const Object& object, const VekUnicodeString& keyword);
  virtual HRESULT IsGeometryRequestedByOwner(const Object& owner, unsigned char& requested);
  virtual HRESULT ClassifyResultElement(const Object& element, const VekUnicodeString& keyword, int& kind);
  virtual HRESULT GetContainerScopes(const Object& container, const VekUnicodeString& keyword,
                                     VekBaseUnknown*, int& flag, VekListPtrVekBrpScope& scopes,
                                     VekIBrpIdentifierService** identifiers, VekGeoFactory** factory);

  // ---- Steps that several requests share
  bool HasKeyword(const char* keyword, VekDftGenContext* context);
  // One request for each object; one that answers none leaves its place empty.
  static HRESULT HandOutRequests(const Objects& objects, VekDftGenRequestWithMatrix** requests, int* count);
  // Appends the features below the object that are requests; false when it can have none.
  bool ListRequestsBelow(VekListValVekISpecObject_var& features);
  // The exact bodies of those result elements that are drawn, and that the view gets from no other request.
  // Elements without body leave their place empty.
  HRESULT GetBodies(VekDftGenContext* context, VekDftGenResult** results, int* count);
  virtual Objects ListResultElements(const VekUnicodeString& keyword) { return {}; }
  // What to take for an element, where a kind of body has something better.
  virtual Object FindSubstitute(const Object& element, VekDftGenContext* context) { return element; }
  // The document's own representation of the whole object.
  HRESULT GetDocumentRep(int kind, VekDftGenContext* context, VekDftGenLightResult** results, int* count);

 private:
  VekIMmiDftGenRequestOperator* Operator() {
    return operator_.Get(GetImpl(), "VekDftGenRequestMechAdpt::VekDftGenRequestMechAdpt ERROR");
  }
  bool IsDrawn(const Object& element, const VekUnicodeString& keyword);
  template <class Question>
  HRESULT Ask(Question question) {
    VekIMmiDftGenRequestOperator* expert = Operator();
    return expert && SUCCEEDED(question(*expert)) ? S_OK : E_FAIL;
  }

  RequestOperator operator_;
};

class VekDftGenRequestMechPartExt : public VekDftGenRequestMechAdpt {
  VEK_COMPONENT(VekDftGenRequestMechPartExt, VekDftGenRequestMechAdpt)
 public:
  // Bodies, shape-design sets and working-support sets; with the switch MM_DRW_TPS also 3D annotations.
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override;
};

class VekDftGenRequestMechToolExt : public VekDftGenRequestMechAdpt {
  VEK_COMPONENT(VekDftGenRequestMechToolExt, VekDftGenRequestMechAdpt)
 public:
  // Features that are requests of their own, without nested bodies, which the part gives.
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  HRESULT GetResults(VekDftGenContext* context, VekDftGenResult** results, int* count) override {
    return GetBodies(context, results, count);
  }

 private:
  bool WantsGeometricalElements(VekDftGenContext* context);
  Objects ListResultElements(const VekUnicodeString& keyword) override;
  void AddResultsOf(const Object& tool, const VekUnicodeString& keyword, Objects& elements);
  // While welds are extracted, what their extraction made of it.
  Object FindSubstitute(const Object& element, VekDftGenContext* context) override;
};

// A set of surfaces, wires and points.
class VekDftGenRequestGsmToolExt : public VekDftGenRequestMechAdpt {
  VEK_COMPONENT(VekDftGenRequestGsmToolExt, VekDftGenRequestMechAdpt)
 public:
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  HRESULT GetResults(VekDftGenContext* context, VekDftGenResult** results, int* count) override {
    return GetBodies(context, results, count);
  }

 private:
  Objects ListResultElements(const VekUnicodeString& keyword) override;
};

// Leads to its children only. Where generic features have no body request, they are no request either.
class VekDftGenRequestXGenFeaturesExt : public VekDftGenRequestMechAdpt {
  VEK_COMPONENT(VekDftGenRequestXGenFeaturesExt, VekDftGenRequestMechAdpt)
 public:
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  HRESULT GetLightResults(VekDftGenContext*, VekDftGenLightResult**, int*) override { return E_NOTIMPL; }
};

class VekDftGenRequestPrtContExt : public VekDftGenRequestMechAdpt {
  VEK_COMPONENT(VekDftGenRequestPrtContExt, VekDftGenRequestMechAdpt)
 public:
  HRESULT GetResults(VekDftGenContext* context, VekDftGenResult** results, int* count) override;
  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override;
  // There are none.
  HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID& iid,
                         VekIUnknownList** representations) override;
};
