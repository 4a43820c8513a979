// The generated point as an item of its view.
#pragma once

#include "interfaces/early_objects.h"
#include "items/item_adapter.h"

// Its provenance is one 3D vertex or edge.
class VekDftGenPointItem : public VekDrwItemAdpt {
  VEK_COMPONENT(VekDftGenPointItem, VekDrwItemAdpt)
 public:
  // GetGeomTagIdx answers this same constant, so the public name and the index that the base class
  // asks for cannot drift apart.
  static constexpr int kGeometryTag = 3;

  void ForgetReadFields() override;
  int GetTypeDoc() override { return 2; }
  // The item itself hands out no section data; a caller that needs the cut as well asks
  // GetSectionDataCut, which reports by HRESULT.
  VekISpecObject_var GetSectionData() override { return nullptr; }
  HRESULT GetSectionDataCut(VekISpecObject** sectionData, int& cut) override;
  // A caller must test the result with FAILED: E_FAIL is an error code and not the S_FALSE of a
  // plain no.
  HRESULT IsVolatile() override { return E_FAIL; }

  VekVertex* GetProvVertex(unsigned char load, unsigned char compute) override;
  VekListPtrVekEdge* GetProvEdges(unsigned char load, unsigned char compute) override;
  HRESULT AddTemporaryProvEdges(const Objects& edges) override;
  HRESULT GetTemporaryProvEdgeList(Objects** edges) override;
  HRESULT SetTemporaryProvVertex(VekBaseUnknown* vertex) override;
  HRESULT GetTemporaryProvVertex(VekVertex_var& vertex) override;
  HRESULT AddPersistentProvEdges(const Objects& edges) override;
  HRESULT GetProvEdgesList(Objects** edges, unsigned char load) override;
  HRESULT SetPersistentProvVertex(const VekVertex_var& vertex) override;
  HRESULT GetPersistentProvVertex(VekVertex_var& vertex, unsigned char load) override;
  HRESULT ActivatePersistentProvApplicativeFlag() override;
  HRESULT IsProvenanceClosed(bool* closed) override;
  HRESULT SetProvenance(const VekBody_var& body, const Objects& faces, const Objects& edges,
                        const VekVertex_var& vertex) override;
  HRESULT ResetTempoProv() override;

  HRESULT GetMathPoint(VekMathPoint2D** point) override;
  HRESULT SetMathPoint(VekMathPoint2D* point) override;
  HRESULT Get3DMathPointInView(VekMathPoint* point) override;
  VekMathBox2D Get2DBox() override;
  Drw2DType Get2DType() override { return Drw2DPoint; }
  void SetTransfo(const VekISpecObject_var& transformation) override;
  HRESULT GetTypeFrom3D(int& symbol) override;
  HRESULT GetPropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) override;

 protected:
  // These indices are not unique across the overrides. Body tag and representation instance both
  // answer 2, and geometry tag, section data and 3D feature all answer 3, so a bare number does
  // not tell which of them is meant. Changing one leaves the others as they are.
  int GetBodyTagIdx() override { return 2; }
  int GetGeomTagIdx() override { return kGeometryTag; }
  int GetRepInstanceIdx() override { return 2; }
  int GetSectionDataIdx() override { return 3; }
  int GetFeature3DIdx() override { return 3; }

 private:
  // Asks the extended object for the interface at each call and keeps nothing, so the handle has
  // to be tested before use where the object may not answer it.
  VekIEarlyGenPoint_var Point() { return GetImpl(0); }
  // The vertex or edge that it comes from now.
  VekBaseUnknown_var Provenance(unsigned char load);
  VekBaseUnknown_var Persistent(unsigned char load);
  bool ComesFromVertex();
  bool ComesFromOneEdge();
  HRESULT ComputePropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values);
};
