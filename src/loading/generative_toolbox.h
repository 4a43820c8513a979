// What clients ask about generative views and their items.
#pragma once

#include "links/generation_context.h"
#include "platform/drafting/generation_spec.h"

class VekDrwGenerativeToolBoxImpl : public VekIDrwGenerativeToolBox {
  VEK_COMPONENT(VekDrwGenerativeToolBoxImpl)
 public:
  // As NewGenContext makes it.
  HRESULT CreateGenContext(VekBaseUnknown* object, VekDftGenContext** context, VekIStringList* keywords,
                           unsigned char withViewProperties) override {
    return NewGenContext(object, context, keywords, withViewProperties);
  }

  // What the view would show of one link.
  HRESULT ComputeListOfResultRepresentations(VekIDftGenViewLinks* links, VekDftGenContext* context,
                                             VekIDftLinkableObject* link,
                                             VekListValVekIDftLinkableObject_var& representations) override;

  // ---- Places in the space of a view. Of a product object or a link.
  HRESULT GetTransfoFromGenItem(VekIDrawItem* item, VekMathTransformation& transformation) override;
  HRESULT GetTransfoAccordingToView(const VekDftGenContext* context, VekBaseUnknown* element,
                                    VekMathTransformation& transformation) override;
  HRESULT GetTransfoFromElemAccordingToView(VekIView* view, VekBaseUnknown* element,
                                            VekMathTransformation& transformation) override;
  HRESULT GetOccurrenceFromPrdObject(VekIPrdObject* object, VekIPLMNavOccurrence** occurrence) override;
  HRESULT IsPlanarFacePerpendicularToGenView(VekOmbObjectInContext* face, VekIDftView* view,
                                             unsigned char* perpendicular, VekMathDirection* normal) override;
  VekMathBox2D Get2DBoundingBoxRender(Vek3DRep* rep, const VekMathPlane& plane, double limit) override;
  HRESULT GetGenVersionDebug(VekISpecObject* feature, int& version) override;

  // ---- Opening, operators and items: not there yet
  HRESULT OpenViewSpec(VekListValVekBaseUnknown_var&, VekListValVekBaseUnknown_var*,
                       VekVUDNavOpenParameters*) override {
    return E_NOTIMPL;
  }
  HRESULT HasReferenceView(VekBaseUnknown*) override { return E_NOTIMPL; }
  HRESULT GetCompatibilityStatus(VekIView*, VekDftGenOperatorList, int&) override { return E_NOTIMPL; }
  HRESULT GetWeldingGItemsFromGI(VekIDrawItem*, const VekMathPoint2D*, Items&) override { return E_NOTIMPL; }
  HRESULT OpenOrLoadRootsWithEditor(const VekListPtrVekIPLMComponent&, VekIDrawing*, unsigned char) override {
    return E_NOTIMPL;
  }
  bool IsSpecObjectOneOfThisGenOperator(VekDftGenOperatorList, const VekISpecObject_var&) override {
    return false;
  }
  HRESULT GetGIEWithoutOperator(const VekIDftView_var&, VekDftGenOperatorList, Items&,
                                const VekISpecObject_var&) override {
    return E_NOTIMPL;
  }
  HRESULT GetOperatorGIE(const VekIDftView_var&, VekDftGenOperatorList, Items&,
                         const VekISpecObject_var&) override {
    return E_NOTIMPL;
  }
  HRESULT AddProvenanceInfoToGIE(const VekIDrawItem_var&, const VekISpecObject_var&,
                                 const VekIHlrView_var&) override {
    return E_NOTIMPL;
  }
};
