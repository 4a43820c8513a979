// Makes every persistent object of a view computation.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/runtime/documents.h"

// A view answers to this interface itself: CreateGeometries in the geometry factory gets it from
// GetImpl(0), then sets the geometry, show mode, looks and links on the item that it receives. An
// item from here is thus still to be completed by the caller, who also has to test it for null
// first. Apart from what VEK_COMPONENT adds, the class declares no fields.
class VekDrwHLRFactory : public VekIDrwHLREltFactory {
  VEK_COMPONENT(VekDrwHLRFactory)
 public:
  VekDrwHLRFactory();
  ~VekDrwHLRFactory() override;

  VekIDrawItem_var CreateGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                 const VekIView_var&) override;
  // MakeItem calls this through the interface with no argument, so the default for the view stands
  // there. Default arguments follow the static type: a call through this class has to name the
  // view.
  VekIDrawItem_var CreateGenItemInView(const VekIView_var&) override;
  VekIDrawShape_var CreateDrawShapeInView(int loops, const int* pointCounts, const double* coordinates, int,
                                          int, VekIDftLinkableObject* object, const VekBaseUnknown_var&,
                                          unsigned char noTableSearch) override;
  VekIDrawShape_var CreateDrawShape(int loops, const int* pointCounts, const double* coordinates, int, int,
                                    const VekBaseUnknown_var&) override;
  VekIDrawItem_var CreateFreeGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                     const VekIView_var&) override;
  VekIDrawItem_var CreateOccludedGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                         const VekIView_var&) override;
  VekISpecObject_var CreateTransfoInView(VekMathTransformation* transformation) override;
  VekISpecObject_var CreateTransfo(VekMathTransformation* transformation) override;
  VekISpecObject_var CreateExternalLink(VekIDftLinkableObject* object) override;
  VekISpecObject_var CreateTransfoStable(VekIDftLinkableObject* transformationFeature, const VekString& name,
                                         VekMathTransformation* transformation) override;
  // MakeItem passes the address of a local variable, so the pointer is good for the length of the
  // call and must not be kept.
  VekIDrawItem_var CreateGenPointInView(VekMathPoint2D* point) override;
  VekIDrawItem_var CreateGenPoint(VekMathPoint2D* point) override;
  HRESULT CreateExternalLinkWithTransfo(VekIDftLinkableObject* product, VekBaseUnknown* element,
                                        VekBaseUnknown* furtherElement, const VekString& name,
                                        VekMathTransformation* transformation,
                                        VekIDftGenExternalLink** link) override;
  VekISpecObject_var CreatePictureInView(VekPixelImage* image, double x, double y, double scale) override;
  VekISpecObject_var CreatePicture(VekPixelImage* image, double x, double y, double scale) override;
  HRESULT CreateHRVStabilizerInView(VekIDftLinkableObject* product, VekMathTransformation* transformation,
                                    int bodyTag, VekIDftHRVStabilizer** stabilizer) override;
  HRESULT CreateHRVStabilizer(VekBaseUnknown*, VekBaseUnknown*, int bodyTag,
                              VekIDftHRVStabilizer** stabilizer) override;
  HRESULT CreateEmptyHRVStabilizerInView(VekIDftHRVStabilizer** stabilizer) override;
  // The pointer carries no length, so count has to match the array. Hybrid items keep their points
  // as a flat run of doubles: (1, 2) and (3, 4) become 1, 2, 3, 4. Their lookup by tag refuses
  // values below 1.
  VekIDrawItem_var CreateHybridItemInView(const VekMathPoint2D* points, int count, int bodyTag,
                                          int geometryTag) override;
  VekIDrawItem_var CreateHybridItem(const VekMathPoint2D* points, int count, int bodyTag,
                                    int geometryTag) override;
  VekIDftGenProvenanceInfoInternal_var CreateProvenanceInfo(const VekISpecObject_var& provenance) override;

 private:
  VekISpecObject_var Make(const char* earlyType) const;
  // Appends to a list of the view feature.
  void List(const char* attribute, const VekBaseUnknown_var& object) const;
  // Asked for each time: a handle would keep the whole drawing in memory, which holds this factory.
  VekIContainer_var Container() const;
};
