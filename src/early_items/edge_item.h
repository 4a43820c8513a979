// A generated edge: one 2D curve of a view that stands for a 3D edge, a silhouette or the contour of a
// section.
#pragma once

#include <memory>

#include "early_items/gen_item_data.h"
#include "interfaces/early_objects.h"
#include "items/item_adapter.h"
#include "items/provenance_list.h"
#include "platform/drafting/fillet_lines.h"

// Keeps identifiers and flags in its early object and fetches all else on demand. Provenance is persistent,
// stored as tags of faces and edges, or temporary, in memory only.
class VekEarlyGenItemExt : public VekDrwItemAdpt, public VekICoverableEdge, public VekIFilletLine {
  VEK_COMPONENT(VekEarlyGenItemExt, VekDrwItemAdpt)
 public:
  ~VekEarlyGenItemExt() override;
  void remove(int mode = 0) override;
  HRESULT ResetCache() override;
  void ForgetReadFields() override;

  VekListPtrVekFace GetProvFaces(unsigned char load, unsigned char compute) override;
  VekListPtrVekEdge* GetProvEdges(unsigned char load, unsigned char compute) override;
  HRESULT AddTemporaryProvFaces(const Objects& faces) override;
  HRESULT GetTemporaryProvFaceList(Objects** faces) override;
  HRESULT AddTemporaryProvEdges(const Objects& edges) override;
  HRESULT GetTemporaryProvEdgeList(Objects** edges) override;
  HRESULT AddPersistentProvFaces(const Objects& faces) override;
  HRESULT GetProvFacesList(Objects** faces, unsigned char load) override;
  HRESULT AddPersistentProvEdges(const Objects& edges) override;
  HRESULT GetProvEdgesList(Objects** edges, unsigned char load) override;
  HRESULT ActivatePersistentProvApplicativeFlag() override;
  HRESULT IsProvenanceClosed(bool* closed) override;
  HRESULT InitProvFaces(VekDocument* document, VekIContainer* container) override;
  HRESULT InitProvFaces(VekGeoFactory* factory) override;
  HRESULT ResetTempoProv() override;
  HRESULT ClearProvenance() override;
  HRESULT SetProvenance(const VekBody_var& body, const Objects& faces, const Objects& edges,
                        const VekVertex_var& vertex) override;

  void SetShowMode(const char& mode) override;
  char GetShowMode() override;
  void SetProvFromFillet() override;
  int IsFromFillet() override;
  void SetFilletFace(const VekFace_var& face) override;
  VekFace_var GetFilletFace() override;
  HRESULT IsInverted() override;
  HRESULT SetInverted() override;
  HRESULT IsVolatile() override { return E_FAIL; }
  void SetDittosStack(VekRawCollint* stack) override;
  VekRawCollint GetDittosStack() override;
  void SetTransfo(const VekISpecObject_var& transformation) override;
  VekMathTransformation* GetTransfo() override;

  HRESULT GetPropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) override;
  VekIBasicTool_var GetToolForDimension() override;
  HRESULT GetDiscretisation(double start, double end, double sag, int* count,
                            VekMathPoint2D** points) override;
  VekMathBox2D Get2DBox() override;
  Drw2DType Get2DType() override;

  HRESULT SetGenerationFlag(int kind) override;
  VekDftGenOcclusionType GetOcclusionType() override;
  bool IsGenerationFlagSet();
  // S_OK when a visual property was set with a priority.
  HRESULT HasVisPropPriority();

 protected:
  int GetBodyTagIdx() override { return VekGenItemData::kBodyTag; }
  int GetGeomTagIdx() override { return VekGenItemData::kGeometryTag; }
  int GetRepInstanceIdx() override { return VekGenItemData::kRepInstance; }
  int GetSketchDataIdx() override { return VekGenItemData::kSectionFlags; }
  int GetSectionDataIdx() override { return VekGenItemData::kSectionData; }
  int GetFeature3DIdx() override { return VekGenItemData::kFeature3D; }

 private:
  VekGenItemData::DocumentKind DocumentKind() {
    return static_cast<VekGenItemData::DocumentKind>(GetTypeDoc());
  }
  int Flags() { return Early() ? Early()->GetInteger(VekGenItemData::kFlags) : 0; }
  void SetFlags(int flags);
  // The tables, unless the edge stays out of them.
  VekIDftGenHlrViewInternal_var OpenTables();

  HRESULT AddPersistent(const Objects& cells, bool faces);
  HRESULT AddTemporary(const Objects& cells, bool faces);
  HRESULT LoadProvenance(unsigned char load);
  // The list that getters answer from; may be null.
  VekDftGenProvList* CurrentList(unsigned char load);
  VekMathVector GetSightInPart(const VekMathPlane& projection);
  HRESULT ChooseFace(VekFace*& face);

  std::unique_ptr<VekDftGenProvList> persistent_, temporary_;
};
