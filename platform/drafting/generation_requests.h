// Requests and results of 3D sources: what sources derive from, and how their answers are asked for.
#pragma once

#include <memory>
#include <optional>

#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/updates.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"
#include "platform/products/structure.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIDrwGenerativeToolBox);
VEK_HANDLES(VekIDrwTechnoResultServices);

// ---- Carriers: sources hand them out in arrays made with `new[]`, which the receiver deletes with
// `delete[]`. A new one holds nothing, which is legal. ----

class VekDftGenRequestWithMatrix {
 public:
  void SetGenRequest(VekBaseUnknown* request) { request_ = request; }
  const VekBaseUnknown_var& GetGenRequest() const { return request_; }
  // Placement in the object that gave the request; copied.
  void SetTransfo(const VekMathTransformation* placement) { Copy(placement, placement_); }
  const VekMathTransformation* GetTransfo() const { return placement_ ? &*placement_ : nullptr; }
  // From the object that gave the request, or from the root. An empty path is a value, null is none.
  void SetRelativePathOfInstances(const VekListValVekIPrdObject_var* path) { Copy(path, relativePath_); }
  const VekListValVekIPrdObject_var* GetRelativePathOfInstances() const {
    return relativePath_ ? &*relativePath_ : nullptr;
  }
  void SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) { Copy(path, absolutePath_); }
  const VekListValVekIPrdObject_var* GetAbsolutePathOfInstances() const {
    return absolutePath_ ? &*absolutePath_ : nullptr;
  }

  template <class T>
  static void Copy(const T* from, std::optional<T>& to) {
    if (from)
      to = *from;
    else
      to.reset();
  }

 private:
  VekBaseUnknown_var request_;
  std::optional<VekMathTransformation> placement_;
  std::optional<VekListValVekIPrdObject_var> relativePath_, absolutePath_;
};

// An exact body.
class VekDftGenResult {
 public:
  void SetBody(VekBody* body) { body_ = body; }
  VekBody* GetBody() const { return body_; }
  // Relative to the request; copied.
  void SetTransfo(const VekMathTransformation* placement) {
    VekDftGenRequestWithMatrix::Copy(placement, placement_);
  }
  const VekMathTransformation* GetTransfo() const { return placement_ ? &*placement_ : nullptr; }
  void SetGeoFactory(VekGeoFactory* factory) { factory_ = factory; }
  VekGeoFactory* GetGeoFactory() const { return factory_; }
  // Of the body among those of its source; 0 until set.
  void SetIdentifier(int identifier) { identifier_ = identifier; }
  int GetIdentifier() const { return identifier_; }

 private:
  VekBody_var body_;
  VekGeoFactory_var factory_;
  std::optional<VekMathTransformation> placement_;
  int identifier_ = 0;
};

// A graphic representation only.
class VekDftGenLightResult {
 public:
  void SetRep(VekRep* rep) { rep_ = rep; }
  VekRep* GetRep() const { return rep_; }
  // In the root, as the context of the request says.
  void SetTransfo(const VekMathTransformation* placement) {
    VekDftGenRequestWithMatrix::Copy(placement, placement_);
  }
  const VekMathTransformation* GetTransfo() const { return placement_ ? &*placement_ : nullptr; }
  // The representation belongs to the result, and whoever receives it destroys it.
  void SetRepToDestroy(bool destroy = true) { destroy_ = destroy; }
  bool GetRepToDestroy() const { return destroy_; }

 private:
  VekRep* rep_ = nullptr;
  std::optional<VekMathTransformation> placement_;
  bool destroy_ = false;
};

// ---- What sources derive from ----

// Base of every generation request of a 3D source. A source overrides the internal operations that it can
// answer, which hand out arrays of carriers; the public ones ask them and convert the carriers into the
// objects of the request factory.
class VekDftGenRequestAdpt : public VekIDftPublicGenRequest, public VekIDftGenRequest {
  VEK_COMPONENT(VekDftGenRequestAdpt)
 public:
  HRESULT GetKeyOfResponsibleApplication(VekUnicodeString& key) override;
  HRESULT GetPublicOpenDependencies(const Context&, const Info&, VekListValVekIPLMComponent_var& components,
                                    VekListValVekIPLMComponent_var& roots) override;
  HRESULT GetPublicLoadDependencies(const Context&, const Info&, const Factory&,
                                    VekListValVekIDftGenLoadDependency_var& dependencies) override;
  HRESULT GetPublicGenRequest(const Context&, const Info&, const Factory&,
                              VekListValVekIDftGenRequestWithMatrix_var& requests) override;
  HRESULT GetPublicResults(const Context&, const Info&, const Factory&,
                           VekListValVekIDftGenResult_var& results) override;
  HRESULT GetPublicHybridResults(const Context&, const Info&, const Factory&,
                                 VekListValVekIDftGenHybridResult_var& results) override;
  HRESULT GetPublicLightResults(const Context&, const Info&, const Factory&,
                                VekListValVekIDftGenLightResult_var& results) override;
  HRESULT GetPublicTemporaryGeometry(const Context&, const Info&, const Factory&,
                                     VekListValVekIDftGenResult_var& results) override;
  HRESULT GetPublicHybridTemporaryGeometry(const Context&, const Info&, const Factory&,
                                           VekListValVekIDftGenHybridResult_var& results) override;
  HRESULT ReleasePublicTemporaryGeometry() override;
  HRESULT ReleasePublicHybridTemporaryGeometry() override;
  HRESULT GetPublicSymbolicRepresentations(
      const Context&, const Info&, const Factory&,
      VekListValVekIDftGenSymbolicRepresentationSpecification_var& specifications) override;

  // Each answers E_NOTIMPL until overridden. Arrays are made with `new[]`.
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  HRESULT GetResults(VekDftGenContext* context, VekDftGenResult** results, int* count) override;
  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override;
  virtual HRESULT GetTmpGeometry(VekDftGenContext* context, VekDftGenResult** results, int* count);
  HRESULT GetTemporaryGeometry(VekDftGenContext* context, VekDftGenResult** results, int* count) override;
  HRESULT ReleaseTmpGeomety() override;
  HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID& iid,
                         VekIUnknownList** representations) override;
  HRESULT GetOpenDependencies(VekDftGenContext* context, VekListPtrVekIPLMComponent& components,
                              VekListPtrVekIPLMComponent& roots) override;

 protected:
  // Each appends to the list. A request gets its absolute path (that of the info with the relative one, or
  // the absolute one given) and its absolute placement (that of the context with its own); a result stays
  // relative to its request.
  virtual HRESULT TransformGenRequests(const Info&, const Factory&,
                                       const VekDftGenRequestWithMatrix* requests, int count,
                                       VekListValVekIDftGenRequestWithMatrix_var& out);
  virtual HRESULT TransformResults(const VekListValVekIDftGenResult_var& results, const Factory&,
                                   VekListValVekIDftGenHybridResult_var& out);
  virtual HRESULT TransformResults(const Info&, const Factory&, const VekDftGenResult* results, int count,
                                   VekListValVekIDftGenResult_var& out);
  virtual HRESULT TransformLightResults(const Info&, const Factory&, const VekDftGenLightResult* results,
                                        int count, VekListValVekIDftGenLightResult_var& out);
  virtual HRESULT TransformOpenDependencies(const VekListPtrVekIPLMComponent& components,
                                            VekListValVekIPLMComponent_var& out);
  virtual HRESULT TransformSymbolicRepresentations(
      const Info&, const Factory&, VekIUnknownList* representations,
      VekListValVekIDftGenSymbolicRepresentationSpecification_var& out);
};

// Base of the sources that know whether a view of them is up to date.
class VekDftGenUpdateDetectionAdpt : public VekIDftGenUpdateDetection {
  VEK_COMPONENT(VekDftGenUpdateDetectionAdpt)
 public:
  // E_NOTIMPL until overridden. The stamp grows with every change that the view would show.
  HRESULT RetrieveUpdateStamp(int& stamp, int& second, VekDftGenContext* context) override;
};

// ---- How requests are asked ----

// Each operation asks the object of a request with matrix, under its own name, with the context as context
// and as information. It fails, and appends nothing, when that object is no public request.
class VekDftGenRequestServices {
 public:
  // Sets placement and current path from the request; earlier ones are replaced, so that one context serves
  // siblings.
  static HRESULT TransformContext(VekDftGenContext* context, VekIDftGenRequestWithMatrix* request);

  static HRESULT GetPublicGenRequest(VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                                     VekIDftGenRequestWithMatrix* request,
                                     VekListValVekIDftGenRequestWithMatrix_var& requests);
  static HRESULT GetPublicResults(VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                                  VekIDftGenRequestWithMatrix* request,
                                  VekListValVekIDftGenResult_var& results);
  static HRESULT GetPublicTemporaryGeometry(VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                                            VekIDftGenRequestWithMatrix* request,
                                            VekListValVekIDftGenResult_var& results);
  static HRESULT GetPublicHybridResults(VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                                        VekIDftGenRequestWithMatrix* request,
                                        VekListValVekIDftGenHybridResult_var& results);
  static HRESULT GetPublicHybridTemporaryGeometry(VekDftGenContext* context,
                                                  VekIDftGenRequestFactory* factory,
                                                  VekIDftGenRequestWithMatrix* request,
                                                  VekListValVekIDftGenHybridResult_var& results);
  static HRESULT GetPublicLightResults(VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                                       VekIDftGenRequestWithMatrix* request,
                                       VekListValVekIDftGenLightResult_var& results);
  static HRESULT GetPublicLoadDependencies(VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                                           VekIDftGenRequestWithMatrix* request,
                                           VekListValVekIDftGenLoadDependency_var& dependencies);
  // An empty list is a success.
  static HRESULT GetPublicSymbolicRepresentations(
      VekDftGenContext* context, VekIDftGenRequestFactory* factory, VekIDftGenRequestWithMatrix* request,
      VekListValVekIDftGenSymbolicRepresentationSpecification_var& specifications);
  static HRESULT GetPublicOpenDependencies(VekDftGenContext* context, VekIDftGenRequestWithMatrix* request,
                                           VekListValVekIPLMComponent_var& components,
                                           VekListValVekIPLMComponent_var& roots);
  static HRESULT ReleasePublicTemporaryGeometry(VekIDftPublicGenRequest* request);
  static HRESULT ReleasePublicHybridTemporaryGeometry(VekIDftPublicGenRequest* request);

  // Whether client applications may replace requests.
  static void SetGenRequestOverrideMode(bool active);
  static bool GetGenRequestOverrideMode();
};

// ---- Records ----

// A symbolic representation of a link. New records stand in a VekRawCollPV and are the caller's.
struct VekDftSymbolicRepInfo {
  VekBaseUnknown_var object;  // the associated 2D object, or null
  VekListValVekUnicodeString texts;
  VekUnicodeString text;
};

struct VekDrwSRSpecInfo {
  VekUnicodeString name;
  VekListValVekUnicodeString parameters;
  int kind = 0;
};

// A 3D curve that a source publishes, with the geometry that it comes from.
class VekDftGen3DCurveWithProvenance {
 public:
  const VekListPtrVekGeometry& GetProvenance() const { return provenance_; }
  void SetProvenance(const VekListPtrVekGeometry& geometry) { provenance_ = geometry; }
  int GetThickness() const { return thickness_; }
  void SetThickness(int thickness) { thickness_ = thickness; }
  int GetLineType() const { return lineType_; }
  void SetLineType(int lineType) { lineType_ = lineType; }
  void GetColor(int& red, int& green, int& blue) const {
    red = color_[0];
    green = color_[1];
    blue = color_[2];
  }
  void SetColor(int red, int green, int blue) {
    color_[0] = red;
    color_[1] = green;
    color_[2] = blue;
  }

 private:
  VekListPtrVekGeometry provenance_;
  int thickness_ = 1, lineType_ = 1, color_[3] = {0, 0, 0};
};

// ---- Components made by name. E_FAIL while no module that makes them is loaded. ----

HRESULT VekCreateVekIDrwGenerativeToolBox(VekIDrwGenerativeToolBox** toolBox);
HRESULT VekCreateVekIDftGenRequestFactory(VekIDftGenRequestFactory** factory);
HRESULT VekCreateVekIDrwTechnoResultServices(VekIDrwTechnoResultServices** services);
