// Holds all that a raster view shows of one body: a representation of many primitives, and what it comes
// from.
//
// The primitives lie in memory. The drawing keeps them as bytes, once StoreRep was called, and they are read
// again when somebody asks for them.
#pragma once

#include "interfaces/early_objects.h"
#include "platform/drafting/generated_items.h"
#include "visualisation/raster_rep.h"

class VekEarlyHRVStabilizerExt : public VekIDftHRVStabilizer, public VekIDftGenResetData {
  VEK_COMPONENT(VekEarlyHRVStabilizerExt)
 public:
  ~VekEarlyHRVStabilizerExt() override;

  // ---- What it comes from
  HRESULT SetRepInstance(VekIDftLinkableObject* instance) override;
  HRESULT GetRepInstance(VekIDftLinkableObject** instance) override;
  HRESULT ResetData() override;
  HRESULT SetBodyTag(int tag) override;
  HRESULT GetBodyTag(int* tag) override;
  HRESULT SetTransformation(VekMathTransformation* transformation) override;
  HRESULT SetSecondTransformation(VekMathTransformation* transformation) override;
  HRESULT GetTransformation(VekMathTransformation* transformation) override;
  HRESULT GetSecondTransformation(VekMathTransformation* transformation) override;
  HRESULT SetSectionData(VekBaseUnknown* sectionData, int cut) override;
  HRESULT GetSectionData(VekBaseUnknown** sectionData, int* cut) override;

  // ---- Primitives
  // One of line type 0 is kept in its zig-zag form.
  HRESULT AddPrimitive(VekGraphicPrimitive* primitive, const VekGraphicAttributeSet& attributes) override;
  HRESULT RemovePrimitiveAt(int index) override;
  HRESULT RemovePrimitive(VekGraphicPrimitive* primitive) override;
  VekGraphicPrimitive* GetPrimitive(int index) override;
  HRESULT GetPrimitiveAttributes(int index, VekGraphicAttributeSet* attributes) override;
  HRESULT GetNbPrimitives(int* count) override;
  HRESULT ComputeBox(Vek2DBoundingBox* box) override;
  VekListValVekIDrawItem_var GetDrawItems() override;
  // Of lines only.
  VekListValVekIDrawItem_var GetDrawItemsOfTag(int tag) override;

  // ---- Their representation
  // A new group around it, which the caller destroys.
  Vek2DBagRep* BuildBagRep() override;
  Vek2DCustomRep* GetRep() override;
  Vek2DCustomRep* GetCustomRep() override { return GetRep(); }
  HRESULT CopyRep(VekIDftHRVStabilizer* source) override;

  // ---- In the drawing
  HRESULT CreateGenRep() override;
  HRESULT SetStoreLock(unsigned char locked) override;
  HRESULT StoreRep() override;

 private:
  VekIEarlySpec_var Early() { return GetImpl(0); }
  VekISpecObject_var Stored();
  void Take(VekDrw2DCustomRep* rep);
  HRESULT Place(VekMathTransformation* transformation, int field);
  HRESULT ReadPlacement(int field, VekMathTransformation* transformation);
  VekIDftLinkableObject_var instance_;
  VekDrw2DCustomRep* rep_ = nullptr;
  int stamp_ = -1;  // of the stored bytes that the representation goes with: an undo brings back others
  bool isLocked_ = false;
};
