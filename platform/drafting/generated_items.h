// Generated items: edges, points and areas of a view, with what they come from in 3D.
//
// Lists that a call hands out as new belong to the caller. A load flag other than 0 may load the 3D document.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/features/feature.h"
#include "platform/math/basics.h"
#include "platform/visualisation/properties.h"

class Vek2DBagRep;
class Vek2DBoundingBox;
class Vek2DCustomRep;
class VekGraphicAttributeSet;
class VekGraphicPrimitive;
class VekMathTransformation;
class VekRep;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekCurve);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekGeoFactory);
VEK_HANDLES(VekGeometry);
VEK_HANDLES(VekIBasicTool);
VEK_HANDLES(VekIDftGenExternalLink);
VEK_HANDLES(VekIDftGenGeomSpecification);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftPattern);
VEK_HANDLES(VekIDrwMaterial);
VEK_HANDLES(VekIDrwPattern);
VEK_HANDLES(VekIHlrView);
VEK_HANDLES(VekIPatternMappingTable);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekITerTechResBase);
VEK_HANDLES(VekIView);
VEK_HANDLES(VekPCurve);
VEK_HANDLES(VekPixelImage);
VEK_HANDLES(VekVertex);

class VekIDrawItem;
VEK_HANDLES(VekIDrawItem);

// ---- Generated edges and points ----

// Who says how an item looks. The smaller number is the stronger one.
enum VekLookOwner : int {
  VekLookOfItem = 1,        // its source, what it is (a thread, a smooth edge), or whoever changed it
  VekLookOfSectionEnd = 2,  // the wavy or hand-drawn end of a partial section
  VekLookOfView = 4,        // the view's style
};

// `load` may load the 3D document; `compute` makes raster items find their 3D cells, others ignore it.
class VekIDrawItem : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrawItem)
  using Objects = VekListValVekBaseUnknown_var;

  // ---- What the item comes from. Temporary provenance lives in memory, and is answered first while there is
  // any. `temporary` may be null.
  virtual VekBody_var GetBody(unsigned char load, unsigned char compute,
                              unsigned char* temporary = nullptr) = 0;
  virtual VekListPtrVekFace GetProvFaces(unsigned char load, unsigned char compute) = 0;
  // A new list; null when there is no edge.
  virtual VekListPtrVekEdge* GetProvEdges(unsigned char load, unsigned char compute) = 0;
  // With a reference.
  virtual VekVertex* GetProvVertex(unsigned char load, unsigned char compute) = 0;

  virtual HRESULT SetTemporaryProvBody(const VekBody_var& body) = 0;
  virtual HRESULT GetTemporaryProvBody(VekBody_var& body) = 0;
  virtual HRESULT AddTemporaryProvFaces(const Objects& faces) = 0;
  virtual HRESULT GetTemporaryProvFaceList(Objects** faces) = 0;
  virtual HRESULT AddTemporaryProvEdges(const Objects& edges) = 0;
  virtual HRESULT GetTemporaryProvEdgeList(Objects** edges) = 0;
  virtual HRESULT SetTemporaryProvVertex(VekBaseUnknown* vertex) = 0;
  virtual HRESULT GetTemporaryProvVertex(VekVertex_var& vertex) = 0;

  virtual HRESULT SetPersistentProvBody(const VekBody_var& body) = 0;
  virtual HRESULT GetPersistentProvBody(VekBody_var& body, unsigned char load, unsigned char compute) = 0;
  virtual HRESULT AddPersistentProvFaces(const Objects& faces) = 0;
  virtual HRESULT GetProvFacesList(Objects** faces, unsigned char load) = 0;
  virtual HRESULT AddPersistentProvEdges(const Objects& edges) = 0;
  virtual HRESULT GetProvEdgesList(Objects** edges, unsigned char load) = 0;
  virtual HRESULT SetPersistentProvVertex(const VekVertex_var& vertex) = 0;
  virtual HRESULT GetPersistentProvVertex(VekVertex_var& vertex, unsigned char load) = 0;
  // The persistent provenance is complete.
  virtual HRESULT ActivatePersistentProvApplicativeFlag() = 0;
  virtual HRESULT IsProvenanceClosed(bool* closed) = 0;
  virtual HRESULT InitProvFaces(VekDocument* document, VekIContainer* container) = 0;
  virtual HRESULT InitProvFaces(VekGeoFactory* factory) = 0;
  virtual HRESULT ResetTempoProv() = 0;
  virtual HRESULT ClearProvenance() = 0;
  // All of it at once; only for an item that has none yet.
  virtual HRESULT SetProvenance(const VekBody_var& body, const Objects& faces, const Objects& edges,
                                const VekVertex_var& vertex) = 0;

  // ---- Content and state
  virtual void SetShowMode(const char& mode) = 0;  // VekDrwShowMode, until the next update
  virtual void SetDittosStack(VekRawCollint* stack) = 0;
  virtual void SetSectionData(const VekISpecObject_var& sectionData) = 0;
  virtual void SetGeom(VekCurve* curve) = 0;
  virtual void SetProvFromFillet() = 0;
  virtual void SetTransfo(const VekISpecObject_var& transformation) = 0;
  virtual HRESULT Set3DSpec(VekIDftLinkableObject* feature, VekIDftLinkableObject* transformationFeature,
                            const VekString& name, VekMathTransformation* transformation) = 0;
  // The 2D curve, without reference.
  virtual VekPCurve* GetGeom() = 0;
  virtual char GetShowMode() = 0;
  virtual VekRawCollint GetDittosStack() = 0;
  virtual VekIPrdObject_var GetProduct() = 0;
  virtual VekISpecObject_var GetSectionData() = 0;
  // Lines of approximate views answer an empty box, type 0 and no curve: `IDMCurve2D` has their points.
  virtual VekMathBox2D Get2DBox() = 0;
  virtual Drw2DType Get2DType() = 0;
  virtual int IsFromFillet() = 0;
  // A new transformation, or null.
  virtual VekMathTransformation* GetTransfo() = 0;
  virtual HRESULT Get3DSpec(VekIDftLinkableObject** feature, VekIDftLinkableObject** transformationFeature,
                            VekString* name, VekMathTransformation* transformation) = 0;
  virtual HRESULT Get3DSpec(VekISpecObject** feature, VekISpecObject** transformationFeature, VekString* name,
                            VekMathTransformation* transformation) = 0;
  virtual HRESULT GetPropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) = 0;
  virtual VekIBasicTool_var GetToolForDimension() = 0;
  // `cut` 0: the section leaves the item whole.
  virtual HRESULT GetSectionDataCut(VekISpecObject** sectionData, int& cut) = 0;
  virtual HRESULT SetDataNoCut() = 0;

  // ---- Points
  virtual HRESULT GetMathPoint(VekMathPoint2D** point) = 0;  // a new point
  virtual HRESULT GetTypeFrom3D(int& symbol) = 0;
  virtual HRESULT SetMathPoint(VekMathPoint2D* point) = 0;
  // x and y in the view, and the distance from its plane.
  virtual HRESULT Get3DMathPointInView(VekMathPoint* point) = 0;

  // ---- 3D feature and visual properties
  // The body that the item comes from. The feature that made one of its faces, as "Hole.2", is known to the
  // name of that face: `VekBRepDecodeCellInBody(face, body)->GetFeature()`.
  virtual HRESULT Get3DFeature(VekIDftLinkableObject** feature, unsigned char load) = 0;
  virtual HRESULT Get3DFeature(VekISpecObject** feature, unsigned char load) = 0;
  virtual HRESULT Set3DFeature(VekIDftLinkableObject* feature) = 0;
  // S_FALSE when a stronger owner has spoken. Raster items take whatever comes last. All of it lasts until
  // the next update: what a user changes goes through VekIVisProperties.
  virtual HRESULT SetColor(VekLookOwner owner, unsigned red, unsigned green, unsigned blue) = 0;
  virtual HRESULT SetLineType(VekLookOwner owner, unsigned lineType) = 0;
  virtual HRESULT SetWidth(VekLookOwner owner, unsigned thickness) = 0;
  virtual HRESULT SetLayer(VekLookOwner owner, unsigned layer) = 0;
  virtual HRESULT CopyGraphicPropertiesDef(const VekIDrawItem_var& source) = 0;
  virtual HRESULT IsVolatile() = 0;
  virtual void SetTypeDoc(int type) = 0;
  virtual int GetTypeDoc() = 0;
  // A new array of points, at most `sag` off the curve.
  virtual HRESULT GetDiscretisation(double start, double end, double sag, int* count,
                                    VekMathPoint2D** points) = 0;
  virtual HRESULT SetRepInstance(VekIDftLinkableObject* instance) = 0;
  virtual HRESULT GetRepInstance(VekIDftLinkableObject** instance) = 0;
  // S_OK when the item runs against its curve, else S_FALSE.
  virtual HRESULT IsInverted() = 0;
  virtual HRESULT SetInverted() = 0;
  virtual void SetGeometry(VekGeometry* geometry) = 0;
  virtual VekGeometry_var GetGeometry() = 0;
  virtual HRESULT Get3DGeometryState(VekDrwGeomState& state) = 0;
  virtual HRESULT SetOperatorSegmentNumber(int number) = 0;
  virtual int GetOperatorSegmentNumber() = 0;
};

// An element of a view as generated geometry.
class VekIDftGenGeom : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGeom)
  virtual HRESULT GetGeometry(VekGeometry** geometry) = 0;
  // A new list of its faces and edges, else of its vertex, each with a reference.
  virtual HRESULT GetCells(VekListPtrVekGeometry** cells, unsigned char load) = 0;
  virtual HRESULT GetBody(VekBody** body, unsigned char load) = 0;
  virtual HRESULT GetLinkedObject(VekBaseUnknown** object) = 0;
  virtual HRESULT GetFeature(const IID& iid, void** feature, unsigned char load) = 0;
  // By VekDrwShowMode: 0 hidden, 1 visible, 2 unmarked, 3 hidden by a client, or not drawn.
  virtual HRESULT GetKind(int* kind) = 0;
  virtual HRESULT SetKind(int kind) = 0;
  // A new transformation.
  virtual HRESULT GetTransformation(VekMathTransformation** transformation) = 0;
  virtual HRESULT IsCut(bool* cut) = 0;
};
VEK_HANDLES(VekIDftGenGeom);

// The 2D geometry of a drawing element, and its change into plain elements.
class VekIDrwGeometry : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGeometry)
  virtual VekListValVekBaseUnknown_var GetGeometries() = 0;
  virtual HRESULT GetIsolatedGeometry(VekBaseUnknown** element) = 0;
};
VEK_HANDLES(VekIDrwGeometry);

// ---- Areas ----

// A filled area: contours, the 3D object that was cut, and its pattern.
class VekIDrawShape : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrawShape)
  // x and y of each point, contour after contour.
  virtual void SetContours(int count, const int* pointCounts, const double* coordinates) = 0;
  virtual VekIProduct_var GetProduct() = 0;
  virtual HRESULT GetLinkableObject(VekIDftLinkableObject** object) = 0;
  virtual VekBaseUnknown_var GetLinkedElement() = 0;
  // Another pattern for the 3D object, wherever the drawing shows it; the old one is deleted. `chosen` tells
  // that somebody chose the pattern, as in the pattern's table.
  virtual void ReplacePattern(const VekIDrwPattern_var& pattern, const int* chosen) = 0;
  // One that no table has yet; without pattern the shape leaves its table.
  virtual void SetPattern(const VekIDrwPattern_var& pattern) = 0;
  virtual void ComputePattern(const VekIView_var& view = nullptr) = 0;
  virtual HRESULT GetLinkOccurrence(VekIDftLinkableObject** occurrence) = 0;
  virtual void SetLinkOccurrence(VekIDftLinkableObject* occurrence) = 0;
  // The arrays stay the shape's, until its contours change.
  virtual void GetContours(int& count, const int*& pointCounts, const double*& coordinates) = 0;
  virtual void SetLinkableObject(VekIDftLinkableObject* object, unsigned char noTableSearch) = 0;
  virtual VekIDrwPattern_var GetPattern() = 0;
  virtual VekMathBox2D GetBox2D() = 0;
  virtual HRESULT GetDrwMaterial(VekIDrwMaterial** material) = 0;
  virtual VekIPatternMappingTable_var GetPatternMappingTable() = 0;
  virtual HRESULT SetPatternMappingTable(const VekBaseUnknown_var& table) = 0;
  // To all other views that show the 3D object.
  virtual HRESULT PropagatePattern() = 0;
  // A pattern with a tag is its own: it takes no part in propagation.
  virtual HRESULT SetHFRTag(int tag) = 0;
  virtual HRESULT GetHFRTag(int& tag) = 0;
  // By its name in the drafting standard.
  virtual HRESULT SetStandardPattern(const VekUnicodeString& name, int propagate) = 0;
};
VEK_HANDLES(VekIDrawShape);

// The same area for client applications.
class VekIDrwGenDrawShape : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGenDrawShape)
  // Appends the number of points of each contour, and for each point a new double[2], which the caller
  // deletes.
  virtual HRESULT GetShapeContours(int* count, VekRawCollint& pointCounts, VekRawCollPV& points) = 0;
  virtual HRESULT GetShapePattern(VekIDftPattern** pattern) = 0;
};
VEK_HANDLES(VekIDrwGenDrawShape);

// ---- Raster results ----

// Holds one raster result: a 2D representation of many primitives.
class VekIDftHRVStabilizer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftHRVStabilizer)
  virtual HRESULT SetRepInstance(VekIDftLinkableObject* instance) = 0;
  virtual HRESULT GetRepInstance(VekIDftLinkableObject** instance) = 0;
  virtual HRESULT SetBodyTag(int tag) = 0;
  virtual HRESULT GetBodyTag(int* tag) = 0;
  virtual HRESULT SetTransformation(VekMathTransformation* transformation) = 0;
  virtual HRESULT SetSecondTransformation(VekMathTransformation* transformation) = 0;
  virtual HRESULT GetTransformation(VekMathTransformation* transformation) = 0;
  virtual HRESULT GetSecondTransformation(VekMathTransformation* transformation) = 0;
  virtual HRESULT SetSectionData(VekBaseUnknown* sectionData, int cut) = 0;
  virtual HRESULT GetSectionData(VekBaseUnknown** sectionData, int* cut) = 0;
  virtual HRESULT AddPrimitive(VekGraphicPrimitive* primitive, const VekGraphicAttributeSet& attributes) = 0;
  virtual HRESULT RemovePrimitiveAt(int index) = 0;
  virtual HRESULT RemovePrimitive(VekGraphicPrimitive* primitive) = 0;
  virtual VekGraphicPrimitive* GetPrimitive(int index) = 0;  // from 0
  virtual HRESULT GetPrimitiveAttributes(int index, VekGraphicAttributeSet* attributes) = 0;
  virtual HRESULT GetNbPrimitives(int* count) = 0;
  virtual Vek2DBagRep* BuildBagRep() = 0;
  virtual Vek2DCustomRep* GetRep() = 0;
  virtual Vek2DCustomRep* GetCustomRep() = 0;
  virtual VekListValVekIDrawItem_var GetDrawItems() = 0;
  virtual VekListValVekIDrawItem_var GetDrawItemsOfTag(int tag) = 0;
  virtual HRESULT CreateGenRep() = 0;
  virtual HRESULT ComputeBox(Vek2DBoundingBox* box) = 0;
  virtual HRESULT CopyRep(VekIDftHRVStabilizer* source) = 0;
  virtual HRESULT SetStoreLock(unsigned char locked) = 0;
  virtual HRESULT StoreRep() = 0;
};
VEK_HANDLES(VekIDftHRVStabilizer);

// Keeps the representation of a raster result in the drawing.
class VekIDftGenRep : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenRep)
  // Also hands out what was stored; the caller deletes it with delete[].
  virtual HRESULT SetGenRep(VekRep* rep, unsigned char** data, unsigned* length) = 0;
  virtual HRESULT GetGenRep(VekRep** rep) = 0;  // a new one
  virtual HRESULT SetGenRepStream(const unsigned char* data, unsigned length) = 0;
};
VEK_HANDLES(VekIDftGenRep);

// ---- Occluded items ----

// Edges wholly hidden by others stay with their view until its update ends. In between client applications
// may look them up, and keep those that they need: component "VekDrwGenOcclusionToolBox".
class VekIDftGenOcclusionServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenOcclusionServices)
  using Items = VekListValVekIDrawItem_var;
  // Without representation instance those of all instances.
  virtual Items SearchListOccludedDrawItem(VekIHlrView* view, VekGeometry* geometry,
                                           const VekIDftLinkableObject_var& repInstance) = 0;
  virtual Items SearchListOccludedDrawItemFromFeature(VekIHlrView* view, const VekISpecObject_var& feature,
                                                      const VekIDftLinkableObject_var& repInstance) = 0;
  virtual Items SearchListOccludedAndVisibleDrawItem(VekIHlrView* view, VekGeometry* geometry,
                                                     const VekIDftLinkableObject_var& repInstance) = 0;
  virtual Items GetOccludedDrawItemList(VekIHlrView* view) = 0;
  virtual VekDftGenOcclusionType GetOcclusionType(VekIDrawItem* item) = 0;
  virtual HRESULT RemoveDrawItemFromView(VekIHlrView* view, VekIDrawItem* item) = 0;
  // The item stays when the update ends.
  virtual HRESULT PersistOccludedDrawItemInView(VekIHlrView* view, VekIDrawItem* item) = 0;
  virtual HRESULT IsHLROcclusionActive(VekIHlrView* view, unsigned char* active) = 0;
};
VEK_HANDLES(VekIDftGenOcclusionServices);

// ---- Informations that applications keep with generated objects ----

class VekIDftGenPersistentApplicativeInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentApplicativeInfo)
  virtual HRESULT SetOwner(const VekUnicodeString& owner) = 0;
  virtual HRESULT GetOwner(VekUnicodeString& owner) = 0;
  // A new list.
  virtual HRESULT GetRelatedObjects(VekListValVekBaseUnknown_var** objects) = 0;
};
VEK_HANDLES(VekIDftGenPersistentApplicativeInfo);

class VekIDftGenPersistentApplicativeInfoInternal : public virtual VekIDftGenPersistentApplicativeInfo {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentApplicativeInfoInternal)
  virtual bool IsLegacy() = 0;
  virtual HRESULT AddRelatedObject(VekBaseUnknown* object) = 0;
  virtual HRESULT RemoveRelatedObject(VekBaseUnknown* object, unsigned char deleteOrphan) = 0;
  virtual bool IsOrphan() = 0;
  virtual HRESULT DeleteIfOrphan() = 0;
};
VEK_HANDLES(VekIDftGenPersistentApplicativeInfoInternal);

// Named values. Each kind has names of its own.
class VekIDftGenPersistentBasicInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentBasicInfo)
  virtual HRESULT SetInteger(const VekUnicodeString& name, int value) = 0;
  virtual HRESULT SetDouble(const VekUnicodeString& name, double value) = 0;
  virtual HRESULT SetBoolean(const VekUnicodeString& name, bool value) = 0;
  virtual HRESULT SetString(const VekUnicodeString& name, const VekUnicodeString& value) = 0;
  virtual HRESULT GetInteger(const VekUnicodeString& name, int& value) = 0;
  virtual HRESULT GetDouble(const VekUnicodeString& name, double& value) = 0;
  virtual HRESULT GetBoolean(const VekUnicodeString& name, bool& value) = 0;
  virtual HRESULT GetString(const VekUnicodeString& name, VekUnicodeString& value) = 0;
  virtual HRESULT RemoveInteger(const VekUnicodeString& name) = 0;
  virtual HRESULT RemoveDouble(const VekUnicodeString& name) = 0;
  virtual HRESULT RemoveBoolean(const VekUnicodeString& name) = 0;
  virtual HRESULT RemoveString(const VekUnicodeString& name) = 0;
  virtual HRESULT RemoveAll() = 0;
};
VEK_HANDLES(VekIDftGenPersistentBasicInfo);

// The informations of a drawing object.
class VekIDftGenPersistentApplicativeInfoAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentApplicativeInfoAccess)
  using Infos = VekListValVekIDftGenPersistentApplicativeInfo_var;
  virtual HRESULT CreatePersistentApplicativeInfo(const VekUnicodeString& owner,
                                                  VekIDftGenPersistentBasicInfo** info) = 0;
  virtual HRESULT AddPersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo* info) = 0;
  virtual HRESULT RemovePersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo* info,
                                                  unsigned char deleteOrphan) = 0;
  virtual HRESULT RemovePersistentApplicativeInfosOfOwner(const VekUnicodeString& owner,
                                                          unsigned char deleteOrphan) = 0;
  virtual HRESULT RemoveAllPersistentApplicativeInfos(unsigned char deleteOrphan) = 0;
  // New lists.
  virtual HRESULT GetPersistentApplicativeInfosOfOwner(const VekUnicodeString& owner, Infos** infos) = 0;
  virtual HRESULT GetAllPersistentApplicativeInfos(Infos** infos) = 0;
};
VEK_HANDLES(VekIDftGenPersistentApplicativeInfoAccess);

// Its name lists the classes that edit them.
class VekIDftGenPersistentApplicativeInfoEdition : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentApplicativeInfoEdition)
};
VEK_HANDLES(VekIDftGenPersistentApplicativeInfoEdition);

// A feature that generated items come from.
class VekIDftGenProvenanceInfoInternal : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenProvenanceInfoInternal)
  virtual HRESULT GetProvenanceObject(VekISpecObject_var& object) = 0;
};
VEK_HANDLES(VekIDftGenProvenanceInfoInternal);

// ---- Placements ----

// A placement kept in a drawing.
class VekIDftGenPersistentTransfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentTransfo)
  virtual void SetTransfo(const VekMathTransformation& transformation) = 0;
  // A new transformation, which the caller deletes; null when it cannot be read.
  virtual VekMathTransformation* GetTransfo() = 0;
  virtual HRESULT GetTransfo(VekMathTransformation* transformation) = 0;
};
VEK_HANDLES(VekIDftGenPersistentTransfo);

// The placement of one instance of a patterned 3D feature, which follows the pattern.
class VekIDftGen3DTransfoStable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGen3DTransfoStable)
  virtual HRESULT SetTransfoFeature(VekIDftLinkableObject* pattern) = 0;
  virtual HRESULT GetTransfoFeature(VekISpecObject** pattern) = 0;
  virtual HRESULT GetTransfoFeatureLink(VekIDftLinkableObject** link) = 0;
  virtual HRESULT SetInstanceName(const VekString& name) = 0;
  virtual HRESULT GetInstanceName(VekString* name) = 0;
  // The stored placement; computed once when nothing is stored.
  virtual HRESULT GetTransfo(VekMathTransformation* transformation) = 0;
  // As the pattern places the instance now; nothing is stored. E_UNEXPECTED when the pattern or the instance
  // is gone.
  virtual HRESULT ComputeTransfo(VekMathTransformation* transformation) = 0;
  virtual HRESULT StoreTransfo(const VekMathTransformation& transformation) = 0;
  virtual HRESULT GetOctetData(VekOctets* data) = 0;
};
VEK_HANDLES(VekIDftGen3DTransfoStable);

// ---- The factory of a view's generated objects ----

// `InView`: the object is registered in the view's lists and displayed; else it is only made. Arguments
// without a name are not used.
class VekIDrwHLREltFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwHLREltFactory)
  virtual VekIDrawItem_var CreateGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                         const VekIView_var&) = 0;
  virtual VekIDrawItem_var CreateGenItemInView(const VekIView_var& = nullptr) = 0;
  virtual VekIDrawShape_var CreateDrawShapeInView(int loops, const int* pointCounts,
                                                  const double* coordinates, int, int,
                                                  VekIDftLinkableObject* object, const VekBaseUnknown_var&,
                                                  unsigned char noTableSearch) = 0;
  virtual VekIDrawShape_var CreateDrawShape(int loops, const int* pointCounts, const double* coordinates,
                                            int = 1, int = 118, const VekBaseUnknown_var& = nullptr) = 0;
  virtual VekIDrawItem_var CreateFreeGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                             const VekIView_var&) = 0;
  virtual VekIDrawItem_var CreateOccludedGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                                 const VekIView_var&) = 0;
  virtual VekISpecObject_var CreateTransfoInView(VekMathTransformation* transformation) = 0;
  virtual VekISpecObject_var CreateTransfo(VekMathTransformation* transformation) = 0;
  virtual VekISpecObject_var CreateExternalLink(VekIDftLinkableObject* object) = 0;
  // The transformation may be null.
  virtual VekISpecObject_var CreateTransfoStable(VekIDftLinkableObject* transformationFeature,
                                                 const VekString& name,
                                                 VekMathTransformation* transformation) = 0;
  virtual VekIDrawItem_var CreateGenPointInView(VekMathPoint2D* point) = 0;
  virtual VekIDrawItem_var CreateGenPoint(VekMathPoint2D* point) = 0;
  // The further element names what places the 3D element; it may be null.
  virtual HRESULT CreateExternalLinkWithTransfo(VekIDftLinkableObject* product, VekBaseUnknown* element,
                                                VekBaseUnknown* furtherElement, const VekString& name,
                                                VekMathTransformation* transformation,
                                                VekIDftGenExternalLink** link) = 0;
  virtual VekISpecObject_var CreatePictureInView(VekPixelImage* image, double x, double y, double scale) = 0;
  virtual VekISpecObject_var CreatePicture(VekPixelImage* image, double x, double y, double scale) = 0;
  virtual HRESULT CreateHRVStabilizerInView(VekIDftLinkableObject* product,
                                            VekMathTransformation* transformation, int bodyTag,
                                            VekIDftHRVStabilizer** stabilizer) = 0;
  virtual HRESULT CreateHRVStabilizer(VekBaseUnknown*, VekBaseUnknown*, int bodyTag,
                                      VekIDftHRVStabilizer** stabilizer) = 0;
  virtual HRESULT CreateEmptyHRVStabilizerInView(VekIDftHRVStabilizer** stabilizer) = 0;
  virtual VekIDrawItem_var CreateHybridItemInView(const VekMathPoint2D* points, int count, int bodyTag,
                                                  int geometryTag) = 0;
  virtual VekIDrawItem_var CreateHybridItem(const VekMathPoint2D* points, int count, int bodyTag,
                                            int geometryTag) = 0;
  virtual VekIDftGenProvenanceInfoInternal_var CreateProvenanceInfo(const VekISpecObject_var& provenance) = 0;
};
VEK_HANDLES(VekIDrwHLREltFactory);

// ---- What users changed of generated items: kept by mapping elements, and given back after each update ----

// Newer elements answer E_NOTIMPL for what they do not keep.
class VekIDftGen2DTo3DStabilizer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGen2DTo3DStabilizer)
  virtual HRESULT SetProduct(VekIDftLinkableObject* product) = 0;
  virtual HRESULT GetProduct(VekIDftLinkableObject** product) = 0;
  virtual HRESULT SetUseSpec(int specification) = 0;
  virtual HRESULT GetUseSpec(int* specification) = 0;
  virtual HRESULT SetCutSpec(int specification) = 0;
  virtual HRESULT GetCutSpec(int* specification) = 0;
  virtual HRESULT SetHiddenSpec(int specification) = 0;
  virtual HRESULT GetHiddenSpec(int* specification) = 0;
  virtual HRESULT SetBackgroundSpec(int specification) = 0;
  virtual HRESULT GetBackgroundSpec(int* specification) = 0;
  virtual HRESULT SetDeleted(int deleted) = 0;
  virtual HRESULT IsDeleted() = 0;                // S_OK when the user deleted the item
  virtual HRESULT GetElementType(int& type) = 0;  // 0 curve, 1 point
  virtual HRESULT IsProductValuated() = 0;
  virtual HRESULT SetGMEOperatorReference(const VekISpecObject_var& viewOperator) = 0;
  virtual HRESULT GetGMEOperatorReference(VekISpecObject_var& viewOperator) = 0;
  virtual HRESULT SetGMEOperSegmentNumber(int number) = 0;
  virtual HRESULT GetGMEOperSegmentNumber(int& number) = 0;
  virtual HRESULT ResetCache() = 0;
};
VEK_HANDLES(VekIDftGen2DTo3DStabilizer);

// The view's table of these elements.
class VekIDftGen2DTo3DStabilizerTable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGen2DTo3DStabilizerTable)
  using Objects = VekListValVekBaseUnknown_var;
  virtual HRESULT GetAllInstanceMgt(const IID& iid, VekIUnknownList** elements) = 0;
  virtual HRESULT GetInstanceMgtForProduct(VekIDftLinkableObject* product, const IID& iid, void** out,
                                           unsigned char useSpecTable) = 0;
  virtual HRESULT AddInstanceMgt(VekIDftGenGeom* item, int mode) = 0;
  virtual HRESULT AddInstanceMgt(VekIDftLinkableObject* product, const IID& iid, void** out,
                                 unsigned char noSpecTable) = 0;
  virtual HRESULT UpdateGraphicProperties(int notify) = 0;
  virtual HRESULT IsImpactedByGME(unsigned char* impacted) = 0;
  virtual HRESULT InternalUpdate(unsigned mode) = 0;
  virtual HRESULT InternalUpdateWOSubset(const Objects& elements, unsigned mode) = 0;
  // New, or null; `count` 1 when the items are points.
  virtual VekListValVekIDrawItem_var* FindDrawItemFromGME(VekISpecObject* element, int& count) = 0;
  virtual HRESULT Discard3DGeometricalElement(VekIDftLinkableObject* object,
                                              VekBaseUnknown* geometricalElement) = 0;
  virtual HRESULT AddInstanceMgtOnHRV(VekVisPropertiesValues& values,
                                      const VekIDftLinkableObject_var& repOccurrence, unsigned bodyTag,
                                      unsigned cellTag, int deleted, int isPoint,
                                      const VekIDrawItem_var& item) = 0;
  // Copies the raster primitives that the element stands for into `rep`, in the coordinates of the sheet.
  virtual HRESULT FindGPFromHrvGME(VekISpecObject* element, int& count, Vek2DCustomRep* rep) = 0;
  virtual HRESULT GetOverloadPropertiesList(Objects* elements) = 0;
  virtual HRESULT GetLocalGraphicLayoutList(Objects* elements) = 0;
  virtual HRESULT IsThereAnyOverloadProperties(unsigned char* any) = 0;
  virtual HRESULT IsThereAnyLocalGraphicLayout(unsigned char* any) = 0;
  virtual HRESULT RemoveHashTables() = 0;
  virtual HRESULT ApplyOverloadGraphicProperties(VekIPrdObject* product, VekVisPropertiesValues& values) = 0;
  virtual HRESULT Disable() = 0;
  virtual HRESULT Enable() = 0;
};
VEK_HANDLES(VekIDftGen2DTo3DStabilizerTable);

// Dimensions that a client application knows for an object.
class VekIDftGenPersistentDimensionInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentDimensionInfo)
  virtual HRESULT CanGiveDimension(VekBaseUnknown* object, void* argument) = 0;
  virtual HRESULT GetDimension(VekBaseUnknown* object, void* argument, VekBaseUnknown** dimension) = 0;
};
VEK_HANDLES(VekIDftGenPersistentDimensionInfo);

// On a generative view: geometry of client applications becomes items of the view. It lies in the plane of
// the view, and in the drawing's factory.
class VekIDftGenGeomFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGeomFactory)
  using Specifications = VekListValVekIDftGenGeomSpecification_var;
  virtual HRESULT GetGeometricFactory(VekGeoFactory_var& factory) = 0;
  virtual HRESULT GetViewPlane(VekMathPlane& plane) = 0;
  // An empty one.
  virtual HRESULT CreateGeomSpecification(VekIDftGenGeomSpecification_var& specification) = 0;
  // One item for each specification. Nothing is made when one of them is not valid.
  virtual HRESULT CreateGeometries(const Specifications& specifications, unsigned char initProperties,
                                   VekListValVekBaseUnknown_var& items) = 0;
};
VEK_HANDLES(VekIDftGenGeomFactory);

// On a generative view: the first dimension that one of them gives for an element of the view.
class VekIDftGenApplicativeDimServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenApplicativeDimServices)
  // `dimension` must be null before.
  virtual HRESULT GetApplicativeDimension(VekBaseUnknown* object, void* argument,
                                          VekBaseUnknown** dimension) = 0;
};
VEK_HANDLES(VekIDftGenApplicativeDimServices);

// Finds technological results: threads and holes. Answers carry a reference; null when nothing is found.
// Arguments without a name are not read.
class VekIDrwTechnoResultServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwTechnoResultServices)
  virtual VekITerTechResBase* GetTechnoResultByName(const VekString& name,
                                                    const VekIDftLinkableObject_var& representation,
                                                    int holes) = 0;
  virtual VekITerTechResBase* GetTechnoResultByNameInProduct(const VekString& name,
                                                             const VekIProduct_var& product, int holes) = 0;
  virtual VekITerTechResBase* GetTechnoResultByFace(VekBaseUnknown*, VekFace* face, const VekIView_var& view,
                                                    const VekIDftLinkableObject_var& representation) = 0;
  virtual VekITerTechResBase* GetTechnoResultByFaceInProduct(VekBaseUnknown*, VekFace* face,
                                                             const VekIView_var& view,
                                                             const VekIProduct_var& product) = 0;
  virtual VekITerTechResBase* GetTechnoResultOfDrawItem(VekBaseUnknown*, const VekIDrawItem_var& item) = 0;
  virtual VekITerTechResBase* GetTechnoResultInView(VekBaseUnknown*, const VekIView_var&,
                                                    const VekIDftLinkableObject_var&) {
    return nullptr;
  }
  virtual VekITerTechResBase* GetTechnoResultInViewFromProduct(VekBaseUnknown*, const VekIView_var&,
                                                               const VekIProduct_var&) {
    return nullptr;
  }
};
VEK_HANDLES(VekIDrwTechnoResultServices);
