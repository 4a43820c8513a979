// A generated line or point of a mesh, kept as plain coordinates.
#pragma once

#include <vector>

#include "interfaces/early_objects.h"
#include "items/draw_item_base.h"
#include "platform/features/fields.h"

// Points of the item in the view, in order: one for a point, two for a segment. None when the stored list is
// missing or damaged.
std::vector<VekMathPoint2D> VekGetHybridPoints(VekBaseUnknown* item);

// Tags tell what the item comes from: cells of exact geometry where the representation is a part, cells of
// the mesh elsewhere. Only the first are looked up here.
class VekDrwHybridItemExt : public VekDrawItemBase, public VekIDftGenHybridItemData {
  VEK_COMPONENT(VekDrwHybridItemExt)
 public:
  HRESULT SetCoordinates(const double* coordinates, int pointCount) override;
  HRESULT GetCoordinates(double** coordinates, int* pointCount) override;
  HRESULT Translate(double dx, double dy) override;
  HRESULT GetTags(int* bodyTag, int* cellTag) override;

  VekBody_var GetBody(unsigned char load, unsigned char compute, unsigned char* temporary = nullptr) override;
  HRESULT GetPersistentProvBody(VekBody_var& body, unsigned char load, unsigned char compute) override;
  VekListPtrVekFace GetProvFaces(unsigned char load, unsigned char compute) override;
  HRESULT GetProvFacesList(Objects** faces, unsigned char load) override;
  VekListPtrVekEdge* GetProvEdges(unsigned char load, unsigned char compute) override;
  HRESULT GetProvEdgesList(Objects** edges, unsigned char load) override;
  VekVertex* GetProvVertex(unsigned char load, unsigned char compute) override;
  HRESULT GetPersistentProvVertex(VekVertex_var& vertex, unsigned char load) override;
  VekIPrdObject_var GetProduct() override;
  HRESULT SetRepInstance(VekIDftLinkableObject* instance) override;
  HRESULT GetRepInstance(VekIDftLinkableObject** instance) override;

  void SetShowMode(const char& mode) override;
  char GetShowMode() override;
  void SetSectionData(const VekISpecObject_var& sectionData) override;
  VekISpecObject_var GetSectionData() override { return Fields().GetFeature("SketchElem"); }
  HRESULT GetSectionDataCut(VekISpecObject** sectionData, int& cut) override;
  int GetOperatorSegmentNumber() override { return -1; }

  VekMathBox2D Get2DBox() override;
  Drw2DType Get2DType() override;
  HRESULT GetMathPoint(VekMathPoint2D** point) override;
  HRESULT SetMathPoint(VekMathPoint2D* point) override;
  HRESULT GetTypeFrom3D(int& symbol) override;
  HRESULT GetPropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) override;

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  VekIDftLinkableObject_var RepInstance();
  VekGeometry_var FindByTag(const char* tag, unsigned char load);

  VekBody_var body_;
};
