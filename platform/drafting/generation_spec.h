// Generative views: their parameters, results and versions.
//
// `isSet`, where a getter has it, may be null; it tells that the value is the view's own, and not that of its
// style.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/features/feature.h"
#include "platform/math/basics.h"
#include "platform/visualisation/properties.h"

class Vek2DRep;
class Vek3DRep;
class VekDftGenContext;
class VekDftGenViewProperties;
class VekDraftingBox2D;
class VekDraftingBox3D;
class VekDrwViewError;
class VekDrwViewUpdateError;
class VekMathTransformation;
class VekVUDNavOpenParameters;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekCell);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekGeometry);
VEK_HANDLES(VekIDftAxisSysteme);
VEK_HANDLES(VekIDftGen3DClipping);
VEK_HANDLES(VekIDftGenApplicativeInfoMgr);
VEK_HANDLES(VekIDftGenProvenanceInfoInternal);
VEK_HANDLES(VekIDftGenViewLinks);
VEK_HANDLES(VekIDftHRVStabilizer);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekIDrawShape);
VEK_HANDLES(VekIDrwCalloutAccess);
VEK_HANDLES(VekIDrawing);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekISketch);
VEK_HANDLES(VekIView);
VEK_HANDLES(VekOmbObjectInContext);
VEK_HANDLES(VekVertex);

// ---- The generative-view feature ----

// Owns what the last update of a view produced.
class VekIHlrView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIHlrView)
  using Items = VekListValVekIDrawItem_var;
  using Objects = VekListValVekBaseUnknown_var;

  // Boxes given are taken over, boxes answered are new; null when there is none.
  virtual void SetBox2D(VekDraftingBox2D* box) = 0;
  virtual void SetBox3D(VekDraftingBox3D* box) = 0;
  virtual void SetBox3DResult(VekDraftingBox3D* box) = 0;
  virtual HRESULT GetBox3DResult(VekMathBox* box) = 0;
  virtual HRESULT GetBox2D(VekMathBox2D* box) = 0;
  virtual VekDraftingBox2D* GetBox2D() = 0;
  virtual HRESULT GetBox3D(VekMathBox* box) = 0;
  virtual VekDraftingBox3D* GetBox3D() = 0;

  // ---- Result lists
  virtual void AddDrawItem(const VekIDrawItem_var& item) = 0;
  virtual Items GetDrawItemList() = 0;
  virtual void AddDrawShape(const VekIDrawShape_var& shape, VekIDftLinkableObject* object,
                            unsigned char noTableSearch) = 0;
  virtual Objects GetShapeList() = 0;
  virtual Objects GetImageList() = 0;

  // ---- Generated items by what they come from. Lists answered as pointers are new, or null.
  virtual void InitSearch(int = 0) = 0;
  virtual Items SearchListDrawItemFromFBRep(const VekBaseUnknown_var& element, const VekBaseUnknown_var&,
                                            const VekBaseUnknown_var& context) = 0;
  virtual Items SearchListDrawItemFromFace(const VekFace_var& face, const VekIProduct_var& product) = 0;
  virtual Items SearchListDrawItemFromEdge(const VekEdge_var& edge, const VekIProduct_var& product) = 0;
  virtual Items SearchListDrawItemFromVertex(const VekVertex_var& vertex, const VekIProduct_var& product) = 0;
  virtual Items* SearchListDrawItemFromProduct(const VekIProduct_var& product) = 0;
  virtual Items* SearchListDrawItemFromThreadStabilizer(const VekISpecObject_var& stabilizer) = 0;
  virtual Items* SearchListDrawItemFromFeature(const VekISpecObject_var& feature) = 0;
  virtual Items SearchListDrawItem(VekListPtrVekGeometry* geometries,
                                   const VekIDftLinkableObject_var& context) = 0;

  // ---- Result and status
  virtual void RemovePrivateData() = 0;
  // Mode 1 keeps the 3D boxes.
  virtual void ClearResult(int mode) = 0;
  virtual void SetUpdateStatus(int status) = 0;
  virtual int GetUpdateStatus() = 0;
  // The view's feature of that placement: an equal one, or a new one.
  virtual VekISpecObject_var AddTransfo(VekMathTransformation& transformation) = 0;
  virtual HRESULT Get3DMgt(const IID& iid, void** manager) = 0;
  virtual HRESULT GetApplicativeInfoMgr(VekIDftGenApplicativeInfoMgr** manager) = 0;
  virtual HRESULT UpdateLigth() = 0;
  virtual HRESULT GetListOfSeenProduct(Objects& products) = 0;
  virtual HRESULT GetListOfSeenRepInstances(VekListValVekIDftLinkableObject_var& instances) = 0;
  // Whether its result comes from this place, among others. It is found at once, also among thousands.
  virtual bool IsSeen(VekIDftLinkableObject* place) = 0;
  // Name of the view's style.
  virtual HRESULT GetGPSName(VekUnicodeString* name) = 0;
  virtual HRESULT SetGPSName(const VekUnicodeString* name, unsigned char = 0) = 0;
  virtual HRESULT RemoveGVS() = 0;
  virtual HRESULT AddInternally_used_objects(VekISpecObject* feature, unsigned char replace) = 0;

  // ---- Visual properties from 3D
  virtual HRESULT InitColorTable() = 0;
  virtual HRESULT ReleaseColorTable() = 0;
  virtual HRESULT FindPropertyFrom3DGeom(VekCell* cell, const VekBody_var& body,
                                         const VekIDftLinkableObject_var& repInstance,
                                         VekVisPropertyType type, VekVisPropertiesValues& values) = 0;
  virtual HRESULT InitStatusCache() = 0;
  virtual HRESULT ReleaseStatusCache() = 0;

  // ---- Raster results
  virtual Vek2DRep* GetImageRep() = 0;  // a new one, or null
  // S_OK when the result is a raster result.
  virtual HRESULT IsAResultHRV() = 0;
  virtual HRESULT GetHRVStabilizerList(VekIUnknownList** stabilizers) = 0;
  virtual HRESULT GetHRVStabilizerListFromProduct(VekIUnknownList** stabilizers, VekIProduct* product) = 0;
  virtual HRESULT AddHRVStabilizer(VekIDftHRVStabilizer* stabilizer) = 0;

  // The error that made the last update fail, as a new one; null when there is none.
  virtual VekDrwViewError* GetPossibleGenerationError() = 0;
  virtual bool GetPossibleGenerationErrorStatus() = 0;
  virtual bool IsHlrViewUpToDate() = 0;
  virtual bool Is2DRepUpToDate() = 0;
  virtual HRESULT SetGenerateGeometryFrom2DLView(unsigned char generate) = 0;
  virtual HRESULT GetGenerateGeometryFrom2DLView(unsigned char& generate) = 0;
  virtual HRESULT GetViewLinks(VekIDftGenViewLinks** links) = 0;
  virtual Items SearchListDrawItemFromBody(const VekBody_var& body,
                                           const VekIDftLinkableObject_var& context) = 0;
  virtual bool GetGenShapesOnBodiesMode() = 0;

  // ---- Around one update. The two do not nest.
  virtual HRESULT BeginUpdate() = 0;
  virtual HRESULT EndUpdate() = 0;
  virtual bool Updating() = 0;
  // -1 not computed, 0 not up to date, 1 up to date.
  virtual HRESULT ForceUTDSt(int status) = 0;
  virtual int GetNbSeenRepInstances() = 0;
  virtual Objects GetShapeListFromTag(int tag) = 0;
  virtual HRESULT GetProvenanceBySpecObject(const VekISpecObject_var& feature,
                                            VekIDftGenProvenanceInfoInternal_var& info) = 0;
  virtual HRESULT GetAllProvenanceInfo(VekListValVekIDftGenProvenanceInfoInternal_var& infos) = 0;
  // New errors (startup/view_errors.h), each with a reference; `lost` counts those that were not kept.
  virtual HRESULT GetPossibleGenerationErrors(VekListPtr<VekDrwViewError>& errors, int& lost) = 0;
};
VEK_HANDLES(VekIHlrView);

// The errors of the update that runs.
class VekIDftGenUpdateErrorLog : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenUpdateErrorLog)
  // S_FALSE when no update runs.
  virtual HRESULT AddError(VekDrwViewUpdateError* error) = 0;
  virtual bool IsLogActive() = 0;
  virtual int GetNbError() = 0;
};
VEK_HANDLES(VekIDftGenUpdateErrorLog);

// The generated geometry of a view for clients.
class VekIDftGenGeomAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGeomAccess)
  virtual HRESULT HasGeneratedGeometry(unsigned char* has) = 0;
  // The geometry and the object in context may be null. Lists receive what answers the interface.
  virtual HRESULT GetGeneratedItemsFromGeometry(const IID& iid, VekBaseUnknown* geometry,
                                                VekBaseUnknown* context, VekIUnknownList** items) = 0;
  virtual HRESULT GetGeneratedItemsFromFeature(const IID& iid, VekBaseUnknown* feature,
                                               VekBaseUnknown* context, VekIUnknownList** items) = 0;
  virtual HRESULT GetGeneratedItems(const IID& iid, VekIUnknownList** items) = 0;
  virtual HRESULT GetBox2D(VekMathBox2D* box) = 0;
  virtual HRESULT GetGeneratedShapes(const IID& iid, VekIUnknownList** shapes) = 0;
  virtual HRESULT GetGeneratedItemsFromContext(const IID& iid, VekBaseUnknown* context,
                                               VekIUnknownList** items) = 0;
  virtual HRESULT GetRasterImage(VekBaseUnknown** image, double* x, double* y, double* width,
                                 double* height) = 0;
};
VEK_HANDLES(VekIDftGenGeomAccess);

// Computes the content of a view.
class VekIDrwResult : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwResult)
  // Null when nothing was computed.
  virtual VekBaseUnknown_var Build() = 0;
  // The generative-view feature.
  virtual VekISpecObject_var GetViewFeature() = 0;
  virtual bool HasGeneratedResult() = 0;
  virtual HRESULT UpdateViewDimensions() = 0;
};
VEK_HANDLES(VekIDrwResult);

// ---- Generation parameters ----

class VekIGenerSpec : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenerSpec)
  using Features = VekListValVekISpecObject_var;
  using Points2D = VekListPtr<VekMathPoint2D>;  // new points, which the caller deletes

  // ---- Where the view looks from
  virtual void SetProjectionPlane(const VekMathPlane& plane) = 0;
  virtual VekMathPlane GetProjectionPlane() = 0;
  virtual void SetViewVector2D(double x, double y) = 0;
  virtual VekMathVector2D GetViewVector2D() = 0;
  virtual HRESULT GetAxisSystemOrigin(double* x, double* y, double* z) = 0;
  virtual HRESULT GetAxisSystem(const IID& iid, void** axisSystem) = 0;
  virtual HRESULT CopyAxisSystem(VekBaseUnknown* axisSystem) = 0;
  virtual HRESULT GetAxisSystemLink(VekIDftLinkableObject** element) = 0;
  virtual HRESULT SetAxisSystemLink(VekIDftLinkableObject* element) = 0;

  // ---- What is extracted
  virtual HRESULT InitializeFromSettings(int flag) = 0;
  virtual HRESULT GetFilletRepresentation(int* representation, bool* isSet = nullptr) = 0;
  virtual HRESULT SetFilletRepresentation(int representation) = 0;
  // The type is the class name of a dress-up interface.
  virtual HRESULT GetExtractionMode(const VekUnicodeString& type, bool* extracted, bool* isSet = nullptr) = 0;
  virtual HRESULT SetExtractionMode(const VekUnicodeString& type, bool extracted) = 0;
  virtual int GetHiddenLinesMode(bool* isSet = nullptr) = 0;  // VekDrwHiddenLines
  virtual void SetHiddenLinesMode(int mode) = 0;
  virtual int GetWireframeMode(bool* isSet = nullptr) = 0;  // VekDrwWireMode
  virtual void SetWireframeMode(int mode) = 0;
  virtual int Get3DPointsExtraction(bool* isSet = nullptr) = 0;
  virtual void Set3DPointsExtraction(int extracted) = 0;
  virtual HRESULT Get3DColorInheritance(int* inherited, bool* isSet = nullptr) = 0;
  virtual HRESULT Set3DColorInheritance(int inherited) = 0;
  virtual HRESULT Get3DPointsSymbol(int* symbol, bool* isSet = nullptr) = 0;
  virtual HRESULT Set3DPointsSymbol(unsigned char symbol) = 0;
  virtual HRESULT GetScan3DRepsMode(int* mode) = 0;
  virtual HRESULT SetScan3DRepsMode(int mode) = 0;
  virtual HRESULT GetOcclusionCullingMode(bool* culling) = 0;
  virtual HRESULT SetOcclusionCullingMode(bool culling) = 0;
  // Parts that are smaller in space are not drawn. E_FAIL while the view has no limit of its own: that of the
  // user's settings holds.
  virtual HRESULT GetSmallestDimensionForPart(double* dimension) = 0;
  virtual HRESULT SetSmallestDimensionForPart(double dimension) = 0;
  virtual HRESULT GetApproximateLevelOfDetail(int* level, bool* isSet = nullptr) = 0;
  virtual HRESULT SetApproximateLevelOfDetail(int level) = 0;
  virtual HRESULT GetEdgeCurvatureValue(double* value) = 0;
  virtual HRESULT SetEdgeCurvatureValue(double value) = 0;

  // ---- How the content is computed
  virtual HRESULT GetGenerationMode(int* mode) = 0;  // VekDrwGenerationMode
  virtual HRESULT SetGenerationMode(int mode) = 0;
  virtual HRESULT GetRasterMode(int* mode, bool* light, bool* isSet = nullptr) = 0;
  virtual HRESULT SetRasterMode(int mode, bool light) = 0;
  virtual HRESULT GetRasterResolution(int* flags, double* screenDpi, double* printDpi) = 0;
  virtual HRESULT GetRasterResolutionModes(int* screenMode, int* printMode, double* screenDpi,
                                           double* printDpi) = 0;
  virtual HRESULT SetRasterResolution(int flags, double screenDpi, double printDpi) = 0;
  virtual HRESULT SetRasterResolutionModes(int screenMode, int printMode, double screenDpi,
                                           double printDpi) = 0;
  virtual HRESULT GetShadedBackgroundForExact(bool* shaded, bool* isSet = nullptr) = 0;
  virtual HRESULT SetShadedBackgroundForExact(bool shaded) = 0;
  virtual HRESULT GetBckColorPropertyForOp(bool* inherited, int* red, int* green, int* blue) = 0;
  virtual HRESULT SetBckColorPropertyForOp(bool inherited, int red, int green, int blue) = 0;
  virtual HRESULT GetClashDetectionMode(bool* detection, bool* isSet = nullptr) = 0;
  virtual HRESULT SetClashDetectionMode(bool detection) = 0;
  virtual HRESULT GetPolyhedralDataIntegrationInExact(bool* integration, bool* isSet = nullptr) = 0;
  virtual HRESULT SetPolyhedralDataIntegrationInExact(bool integration) = 0;

  // ---- Operators: each is a feature of the view
  // `definition` is handed to the section; the 3D profile and its product may be null.
  virtual HRESULT CreateSection(const VekISketch_var& profile, int definition1, int definition2,
                                const VekMathVector& sightDirection, const VekIView_var& parent,
                                int sectionMode, VekBaseUnknown* profile3D, VekBaseUnknown* product) = 0;
  // The profile lies in the parent view, which also shows its callout.
  virtual HRESULT CreateProjection(const VekISketch_var& profile, const VekMathVector& sightDirection,
                                   const VekIView_var& parent) = 0;
  virtual HRESULT CreateClipping(const VekISketch_var& profile, const VekIView_var& motherView,
                                 int quick) = 0;
  virtual HRESULT CreateBreakout(const VekISketch_var& profile, const VekMathPoint& depth,
                                 const VekMathPlane& plane1, const VekMathPlane& plane2) = 0;
  virtual HRESULT CreateBreak(const VekISpecObject_var& sketchSupport, const double direction[2],
                              const Features& first, const Features& second) = 0;
  virtual HRESULT AddOperator(const VekISpecObject_var& viewOperator) = 0;
  virtual HRESULT CreateSectionFromBody(VekBaseUnknown* element) = 0;
  // Null when the view has none.
  virtual VekISpecObject_var GetSection() = 0;
  virtual VekISpecObject_var GetDetail() = 0;
  virtual VekISpecObject_var GetProjection() = 0;
  virtual VekISpecObject_var GetBreakView() = 0;
  virtual VekISpecObject_var GetBreakout() = 0;
  virtual int IsSectionView() = 0;
  virtual int HasProjection() = 0;
  virtual int CountClippings() = 0;
  virtual Features GetBreakouts() = 0;
  virtual Features Get3DOperators() = 0;
  virtual int GetSectionType() = 0;  // VekSectionType
  virtual void GetSectionProfile(int& count, VekMathPoint*& points, int* unfoldMode, int* flag) = 0;
  virtual HRESULT GetSectionProfile2D(Points2D& points, int* unfoldMode, int* flag) = 0;
  virtual HRESULT GetDetailDefinition(int, VekISketch** profile, double* x, double* y, double* z) = 0;
  virtual HRESULT GetDetailCircle(int, VekMathPoint* center, double* radius, double* x, double* y,
                                  double* z) = 0;
  virtual HRESULT GetDetailProfile2D(int* isCircle, Points2D& points, double* radius) = 0;
  // The line from which the view looks, in space, and the direction in which it does.
  virtual HRESULT GetProjectionRotation(VekMathPoint points[2], VekMathVector* direction) = 0;
  virtual HRESULT GetBreakVector(VekMathVector2D* direction) = 0;
  virtual HRESULT GetBreakDefinitions(VekMathVector2D* direction, Features& first, Features& second,
                                      VekRawColldouble& firstPositions,
                                      VekRawColldouble& secondPositions) = 0;
  virtual HRESULT GetCallout(VekIDrwCalloutAccess** callout) = 0;

  virtual HRESULT Get3DClipping(VekIDftGen3DClipping** clipping) = 0;
  virtual HRESULT Get3DClippingType(int* type) = 0;
  virtual HRESULT Set3DClippingElement(VekBaseUnknown* element) = 0;
  virtual HRESULT Set3DClippingType(int type) = 0;
  virtual HRESULT Remove3DClipping() = 0;

  virtual int GetGenerativeParametersMode() = 0;
  virtual void SetGenerativeParametersMode(int mode) = 0;
  virtual HRESULT Get3DMgt(const IID& iid, void** manager) = 0;
  virtual VekDraftingBox2D* GetBox2D() = 0;  // a new one, or null
};
VEK_HANDLES(VekIGenerSpec);

// The axis system of a view: typed-in origin, or one that follows a 3D axis system.
class VekIDftAxisSysteme : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftAxisSysteme)
  virtual HRESULT SetAxisLink(VekIDftLinkableObject* link) = 0;
  virtual HRESULT SetAxisReference(VekIProduct* product, VekBaseUnknown* axisSystem) = 0;
  virtual HRESULT GetAxisReference(VekIProduct** product, const IID& iid, void** axisSystem) = 0;
  virtual HRESULT GetAxisLink(VekIDftLinkableObject** link) = 0;
  virtual HRESULT GetOrigin(double* x, double* y, double* z) = 0;
  virtual HRESULT GetOriginShift(double* u, double* v) = 0;
};

// Parameters and links of a view for clients. Changes show at the next update; types are "VekIDrwAxisLine" …
class VekIDftGenView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenView)
  virtual HRESULT IsWithoutProjection(bool* without) = 0;
  virtual HRESULT GetHiddenLinesMode(bool* hiddenLines) = 0;
  virtual HRESULT SetHiddenLinesMode(bool hiddenLines) = 0;
  virtual HRESULT Reserved4() { return E_NOTIMPL; }
  virtual HRESULT Reserved5() { return E_NOTIMPL; }
  virtual HRESULT GetFilletRep(int* representation) = 0;
  virtual HRESULT SetFilletRep(int representation) = 0;  // VekFilletRepresentation
  virtual HRESULT GetDressUpMode(const VekUnicodeString& type, bool* extracted) = 0;
  virtual HRESULT SetDressUpMode(const VekUnicodeString& type, bool extracted) = 0;
  virtual HRESULT GetProjectionPlane(VekMathPlane** plane) = 0;  // a new one
  virtual HRESULT SetProjectionPlane(const VekMathPlane* plane) = 0;
  virtual HRESULT GetViewLinks(VekIDftGenViewLinks** links) = 0;
  virtual HRESULT GetDrawingView(const IID& iid, void** view) = 0;
  virtual HRESULT GetGenerativeParametersMode(int* mode) = 0;
  virtual HRESULT SetGenerativeParametersMode(int mode) = 0;
  virtual HRESULT GetBox3DPoints(VekMathPoint* p1, VekMathPoint* p2, VekMathPoint* p3, VekMathPoint* p4) = 0;
  virtual HRESULT SetBox3DPoints(const VekMathPoint& p1, const VekMathPoint& p2, const VekMathPoint& p3,
                                 const VekMathPoint& p4) = 0;
  virtual HRESULT SetBox3DClipping(int type, int mode) = 0;
  virtual HRESULT GetBox3DClipping(int* type, int* mode) = 0;
  virtual HRESULT HasBox3D(bool* has) = 0;
  virtual HRESULT RemoveBox3D() = 0;
  virtual HRESULT GetPosition(double* x, double* y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
  // A to D: wireframe, 3D points, 3D colours, symbol of the 3D points.
  virtual HRESULT GetWireframeModeA(int* mode) = 0;
  virtual HRESULT SetWireframeModeA(int mode) = 0;
  virtual HRESULT GetResultValue(VekDraftingBox2D** box) = 0;  // extent of the result: a new box, or null
  virtual HRESULT GetWireframeModeB(int* mode) = 0;
  virtual HRESULT SetWireframeModeB(int mode) = 0;
  virtual HRESULT GetWireframeModeC(int* mode) = 0;
  virtual HRESULT SetWireframeModeC(int mode) = 0;
  virtual HRESULT GetWireframeModeD(int* mode) = 0;
  virtual HRESULT SetWireframeModeD(int mode) = 0;
  virtual HRESULT GetRasterMode(int* mode, bool* light) = 0;
  virtual HRESULT SetRasterMode(int mode, bool light) = 0;
  virtual HRESULT GetRasterParameters(int* screenMode, int* printMode, double* screenDpi,
                                      double* printDpi) = 0;
  virtual HRESULT SetRasterLevels(int screenMode, int printMode) = 0;
  virtual HRESULT GetOcclusionCullingMode(bool* culling) = 0;
  virtual HRESULT SetOcclusionCullingMode(bool culling) = 0;
  virtual HRESULT GetLimitRepSize(double* size) = 0;
  virtual HRESULT SetLimitRepSize(double size) = 0;
  virtual HRESULT GetClashDetectionMode(bool* detection) = 0;
  virtual HRESULT SetClashDetectionMode(bool detection) = 0;
  virtual HRESULT GetShadedBackgroundMode(bool* shaded) = 0;
  virtual HRESULT SetShadedBackgroundMode(bool shaded) = 0;
  virtual HRESULT GetOperatorsBackgroundColor(bool* inherited, int* red, int* green, int* blue) = 0;
  virtual HRESULT SetOperatorsBackgroundColor(bool inherited, int red, int green, int blue) = 0;
  virtual HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) = 0;
};
VEK_HANDLES(VekIDftGenView);

// ---- Versions ----

// The version of the algorithms that a feature was made with. Older ones keep their result.
class VekIDftGenVersion : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenVersion)
  virtual HRESULT GetGenVersion(int* version) = 0;
  // To the current one.
  virtual HRESULT Upgrade() = 0;
  // 0 current, 1 older.
  virtual HRESULT GetVersionStatus(int* status) = 0;
};
VEK_HANDLES(VekIDftGenVersion);

// Which version of each algorithm a view is computed with. A missing flag means the older algorithm; getters
// that fail leave their output alone unless a comment says otherwise.
class VekIDftGenViewVersioning : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewVersioning)
  // These five succeed always: false or 0 when the flag is missing.
  virtual HRESULT GetFixPGPNoShowApplicativeProduct(bool& value) = 0;
  virtual HRESULT SetFixPGPNoShowApplicativeProduct() = 0;
  virtual HRESULT GetNewHiddenBySlideAlgo(bool& value) = 0;
  virtual HRESULT SetNewHiddenBySlideAlgo() = 0;
  virtual HRESULT GetFixSlideGraphicPropsExtraction(bool& value) = 0;
  virtual HRESULT SetFixSlideGraphicPropsExtraction() = 0;
  virtual HRESULT GetFilteringAlgoVersion(int& version) = 0;
  virtual HRESULT SetFilteringAlgoVersion() = 0;
  virtual HRESULT GetTSAlgoComputation(int& algorithms) = 0;
  virtual HRESULT UpgradeTSAlgoComputation() = 0;
  virtual HRESULT SetTSAlgoComputation() = 0;

  virtual HRESULT GetUpdateVersion(int& version) = 0;
  virtual HRESULT SetUpdateVersion() = 0;
  virtual HRESULT UpgradeGenVersion() = 0;
  virtual HRESULT GetGenVersion(int& version) = 0;
  virtual HRESULT HasAlgorithmConfiguration() = 0;
  virtual HRESULT InitAlgorithmConfiguration() = 0;
  virtual HRESULT UpgradeApproxForceWF() = 0;
  virtual HRESULT GetApproxForceWF(bool& value) = 0;
  virtual HRESULT UpgradeForceHLROcclusionDetection() = 0;
  virtual HRESULT GetForceHLROcclusionDetection(bool& value) = 0;
  virtual HRESULT UpgradeClashDetection() = 0;
  virtual HRESULT GetClashDetection(bool& value) = 0;
  virtual HRESULT RemoveToolTimeStamps() = 0;
  virtual HRESULT InitGenShapeOVPV5Mode() = 0;
  virtual HRESULT UpgradeNewBBoxComputationWhenFiltering() = 0;
  virtual HRESULT GetNewBBoxComputationWhenFiltering(bool& value) = 0;
  virtual HRESULT ResetUpdateStatus() = 0;
  virtual HRESULT GetSoftConfigUsedInTransfoMgr(bool& value) = 0;
  virtual HRESULT SetSoftConfigUsedInTransfoMgr(bool value) = 0;
  virtual HRESULT UpgradeSoftConfigUsedInTransfoMgr() = 0;
};
VEK_HANDLES(VekIDftGenViewVersioning);

// ---- The same view for client applications ----

class VekIDftGenerSpec : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenerSpec)
  using Points2D = VekListPtr<VekMathPoint2D>;  // new points, which the caller deletes
  virtual HRESULT GetGenerationProperties(VekDftGenViewProperties* properties) = 0;
  // The 3D objects that the view shows, in a new list.
  virtual HRESULT Get3DLinks(VekIUnknownList** objects) = 0;
  virtual HRESULT GetLinksAs(const IID& iid, VekIUnknownList** objects) = 0;
  virtual HRESULT GetDrawingViewAs(const IID& iid, void** view) = 0;
  virtual HRESULT GetViewPosition(double* x, double* y) = 0;
  virtual HRESULT SetViewPosition(double x, double y) = 0;
  virtual HRESULT GetProjectionPlane(VekMathPlane** plane) = 0;
  virtual HRESULT GetSectionProfileInView(Points2D& points, int* type, int* orientation) = 0;
  virtual HRESULT GetOperatorCallout(VekIDrwCalloutAccess** callout) = 0;
  virtual HRESULT GetProjectionValues(VekMathPoint points[2], VekMathVector* direction) = 0;
  virtual HRESULT GetDetailProfile2D(bool* circle, Points2D& points, double* radius) = 0;
  virtual HRESULT GetBrokenLines(VekMathVector2D* direction, VekIUnknownListImpl* first,
                                 VekIUnknownListImpl* second, VekRawColldouble& firstValues,
                                 VekRawColldouble& secondValues) = 0;
  virtual HRESULT GetAxisSystem(VekOmbObjectInContext** axisSystem) = 0;
  virtual HRESULT SetAxisSystem(VekOmbObjectInContext* axisSystem) = 0;
  virtual HRESULT GetGPSName(VekUnicodeString* name) = 0;
  virtual HRESULT SetGPSName(const VekUnicodeString* name) = 0;
  virtual HRESULT RemoveGVS() = 0;
  virtual HRESULT Get3DBoxCorners(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                                  VekMathPoint* alongK) = 0;
  virtual HRESULT Get3DBoxMode(int* type, int* mode) = 0;
  virtual HRESULT IsDetailClipped() = 0;  // S_OK when it is
  virtual HRESULT Has3DBox() = 0;         // S_OK when it has
  virtual HRESULT GetNbBreakouts(int* count) = 0;
  virtual HRESULT GetNbBrokenLines(int* count) = 0;
  virtual HRESULT Set3DClippingObject(VekOmbObjectInContext* object) = 0;
  virtual HRESULT Set3DClippingType(int type) = 0;
  virtual HRESULT Get3DClippingObject(VekOmbObjectInContext** object) = 0;
  virtual HRESULT Remove3DClipping() = 0;
  virtual HRESULT Get3DClippingType(int* type) = 0;
  virtual HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) = 0;
};
VEK_HANDLES(VekIDftGenerSpec);

// Services on generative views; VekCreateVekIDrwGenerativeToolBox makes it.
class VekIDrwGenerativeToolBox : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGenerativeToolBox)
  using Objects = VekListValVekBaseUnknown_var;
  using Items = VekListValVekIDrawItem_var;
  // `link` may be null.
  virtual HRESULT ComputeListOfResultRepresentations(
      VekIDftGenViewLinks* links, VekDftGenContext* context, VekIDftLinkableObject* link,
      VekListValVekIDftLinkableObject_var& representations) = 0;
  // Loads what the views show. `errors` may be null; it receives one entry for each object, null where all
  // went well.
  virtual HRESULT OpenViewSpec(Objects& objects, Objects* errors = nullptr,
                               VekVUDNavOpenParameters* parameters = nullptr) = 0;
  // The context of a view, or of what lies in one; the caller releases it.
  virtual HRESULT CreateGenContext(VekBaseUnknown* object, VekDftGenContext** context,
                                   VekIStringList* keywords, unsigned char withViewProperties) = 0;
  virtual HRESULT GetTransfoFromGenItem(VekIDrawItem* item, VekMathTransformation& transformation) = 0;
  virtual HRESULT GetTransfoAccordingToView(const VekDftGenContext* context, VekBaseUnknown* element,
                                            VekMathTransformation& transformation) = 0;
  virtual HRESULT GetTransfoFromElemAccordingToView(VekIView* view, VekBaseUnknown* element,
                                                    VekMathTransformation& transformation) = 0;
  virtual HRESULT HasReferenceView(VekBaseUnknown* viewOrParameters) = 0;
  virtual HRESULT GetCompatibilityStatus(VekIView* view, VekDftGenOperatorList viewOperator, int& status) = 0;
  virtual HRESULT GetWeldingGItemsFromGI(VekIDrawItem* item, const VekMathPoint2D* point, Items& items) = 0;
  virtual VekMathBox2D Get2DBoundingBoxRender(Vek3DRep* rep, const VekMathPlane& plane, double limit) = 0;
  // `normal` may be null.
  virtual HRESULT IsPlanarFacePerpendicularToGenView(VekOmbObjectInContext* face, VekIDftView* view,
                                                     unsigned char* perpendicular,
                                                     VekMathDirection* normal) = 0;
  virtual HRESULT GetGenVersionDebug(VekISpecObject* feature, int& version) = 0;
  virtual HRESULT OpenOrLoadRootsWithEditor(const VekListPtrVekIPLMComponent& roots, VekIDrawing* drawing,
                                            unsigned char withEditors) = 0;
  virtual bool IsSpecObjectOneOfThisGenOperator(VekDftGenOperatorList mask,
                                                const VekISpecObject_var& feature) = 0;
  virtual HRESULT GetGIEWithoutOperator(const VekIDftView_var& view, VekDftGenOperatorList mask, Items& items,
                                        const VekISpecObject_var& feature = nullptr) = 0;
  virtual HRESULT GetOperatorGIE(const VekIDftView_var& view, VekDftGenOperatorList mask, Items& items,
                                 const VekISpecObject_var& = nullptr) = 0;
  virtual HRESULT AddProvenanceInfoToGIE(const VekIDrawItem_var& item, const VekISpecObject_var& feature,
                                         const VekIHlrView_var& view = nullptr) = 0;
  virtual HRESULT GetOccurrenceFromPrdObject(VekIPrdObject* object, VekIPLMNavOccurrence** occurrence) = 0;
};
VEK_HANDLES(VekIDrwGenerativeToolBox);
