// What items answer when they have nothing to say. Each kind overrides what it supports.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/geometry/topology.h"

// Answers for items that support little, so that a kind of items overrides only what it can do.
// Methods with an HRESULT mostly return E_NOTIMPL and leave their out parameters as they were, so
// callers must test the result before they read them. Other getters return null, zero or something
// empty, and void setters drop what they get. Only the look is really handled: colour, line type,
// width and layer all pass through the virtual SetVisualProperty.
class VekDrawItemBase : public VekIDrawItem {
 public:
  // ---- What it comes from
  VekListPtrVekFace GetProvFaces(unsigned char, unsigned char) override { return {}; }
  // Null, not an empty list as for the faces: test it before going through the edges.
  VekListPtrVekEdge* GetProvEdges(unsigned char, unsigned char) override { return nullptr; }
  VekVertex* GetProvVertex(unsigned char, unsigned char) override { return nullptr; }
  HRESULT SetTemporaryProvBody(const VekBody_var&) override { return E_NOTIMPL; }
  HRESULT GetTemporaryProvBody(VekBody_var&) override { return E_NOTIMPL; }
  HRESULT AddTemporaryProvFaces(const Objects&) override { return E_NOTIMPL; }
  // The pointer is not set to null here, so a caller that skips the result must have initialised
  // it.
  HRESULT GetTemporaryProvFaceList(Objects**) override { return E_NOTIMPL; }
  HRESULT AddTemporaryProvEdges(const Objects&) override { return E_NOTIMPL; }
  HRESULT GetTemporaryProvEdgeList(Objects**) override { return E_NOTIMPL; }
  HRESULT SetTemporaryProvVertex(VekBaseUnknown*) override { return E_NOTIMPL; }
  HRESULT GetTemporaryProvVertex(VekVertex_var&) override { return E_NOTIMPL; }
  HRESULT SetPersistentProvBody(const VekBody_var&) override { return E_NOTIMPL; }
  HRESULT AddPersistentProvFaces(const Objects&) override { return E_NOTIMPL; }
  HRESULT GetProvFacesList(Objects**, unsigned char) override { return E_NOTIMPL; }
  HRESULT AddPersistentProvEdges(const Objects&) override { return E_NOTIMPL; }
  HRESULT GetProvEdgesList(Objects**, unsigned char) override { return E_NOTIMPL; }
  HRESULT SetPersistentProvVertex(const VekVertex_var&) override { return E_NOTIMPL; }
  HRESULT GetPersistentProvVertex(VekVertex_var&, unsigned char) override { return E_NOTIMPL; }
  HRESULT ActivatePersistentProvApplicativeFlag() override { return E_NOTIMPL; }
  // E_NOTIMPL is no "false": the bool keeps the value that the caller gave it.
  HRESULT IsProvenanceClosed(bool*) override { return E_NOTIMPL; }
  HRESULT InitProvFaces(VekDocument*, VekIContainer*) override { return E_NOTIMPL; }
  HRESULT InitProvFaces(VekGeoFactory*) override { return E_NOTIMPL; }
  HRESULT ResetTempoProv() override { return E_NOTIMPL; }
  HRESULT ClearProvenance() override { return E_NOTIMPL; }
  HRESULT SetProvenance(const VekBody_var&, const Objects&, const Objects&, const VekVertex_var&) override {
    return E_NOTIMPL;
  }
  // Two overloads share this name. A class that overrides just one hides the other from calls
  // through its own type, and still answers E_NOTIMPL for it through the interface. The same goes
  // for Get3DSpec and InitProvFaces.
  HRESULT Get3DFeature(VekIDftLinkableObject**, unsigned char) override { return E_NOTIMPL; }
  HRESULT Get3DFeature(VekISpecObject**, unsigned char) override { return E_NOTIMPL; }
  HRESULT Set3DFeature(VekIDftLinkableObject*) override { return E_NOTIMPL; }
  HRESULT Get3DSpec(VekIDftLinkableObject**, VekIDftLinkableObject**, VekString*,
                    VekMathTransformation*) override {
    return E_NOTIMPL;
  }
  HRESULT Get3DSpec(VekISpecObject**, VekISpecObject**, VekString*, VekMathTransformation*) override {
    return E_NOTIMPL;
  }
  HRESULT Set3DSpec(VekIDftLinkableObject*, VekIDftLinkableObject*, const VekString&,
                    VekMathTransformation*) override {
    return E_NOTIMPL;
  }
  HRESULT Get3DGeometryState(VekDrwGeomState&) override { return E_NOTIMPL; }
  void SetTypeDoc(int) override {}
  // Stays 0 even after SetTypeDoc(3), as the setter keeps nothing; override both together.
  int GetTypeDoc() override { return 0; }
  void SetTransfo(const VekISpecObject_var&) override {}
  // Null stands for no transformation, and not for the identity.
  VekMathTransformation* GetTransfo() override { return nullptr; }
  void SetDittosStack(VekRawCollint*) override {}
  VekRawCollint GetDittosStack() override { return {}; }

  // ---- 2D geometry
  VekPCurve* GetGeom() override { return nullptr; }
  // The curve is dropped without a sign to the caller, and GetGeom goes on returning null.
  void SetGeom(VekCurve*) override {}
  VekGeometry_var GetGeometry() override { return nullptr; }
  void SetGeometry(VekGeometry*) override {}
  VekMathBox2D Get2DBox() override { return {}; }
  Drw2DType Get2DType() override { return Drw2DNone; }
  // E_NOTIMPL is not zero, so a plain truth test would take it for a yes. Compare with S_OK
  // instead.
  HRESULT IsInverted() override { return E_NOTIMPL; }
  HRESULT SetInverted() override { return E_NOTIMPL; }
  HRESULT GetDiscretisation(double, double, double, int*, VekMathPoint2D**) override { return E_NOTIMPL; }
  HRESULT GetMathPoint(VekMathPoint2D**) override { return E_NOTIMPL; }
  HRESULT SetMathPoint(VekMathPoint2D*) override { return E_NOTIMPL; }
  HRESULT Get3DMathPointInView(VekMathPoint*) override { return E_NOTIMPL; }

  // ---- How it shows
  void SetShowMode(const char&) override {}
  // Visible whatever SetShowMode was given: a kind that can be hidden needs both methods.
  char GetShowMode() override { return VekDrwVisible; }
  void SetProvFromFillet() override {}
  int IsFromFillet() override { return 0; }
  HRESULT GetPropertyFrom3D(VekVisPropertyType, VekVisPropertiesValues&) override { return E_NOTIMPL; }
  HRESULT SetColor(VekLookOwner owner, unsigned red, unsigned green, unsigned blue) override;
  HRESULT SetLineType(VekLookOwner owner, unsigned lineType) override;
  HRESULT SetWidth(VekLookOwner owner, unsigned thickness) override;
  HRESULT SetLayer(VekLookOwner owner, unsigned layer) override;
  HRESULT CopyGraphicPropertiesDef(const VekIDrawItem_var& source) override;
  HRESULT GetTypeFrom3D(int&) override { return E_NOTIMPL; }
  VekIBasicTool_var GetToolForDimension() override;
  HRESULT IsVolatile() override { return E_NOTIMPL; }
  HRESULT SetDataNoCut() override { return E_NOTIMPL; }
  HRESULT SetOperatorSegmentNumber(int) override { return E_NOTIMPL; }

 protected:
  // Whoever it is: a kind of items that remembers him has a look first.
  virtual HRESULT SetVisualProperty(VekLookOwner owner, VekVisPropertyType type, VekVisGeomType geometry,
                                    VekVisPropertiesValues& values);
};
