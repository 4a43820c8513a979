// Services around generative views: the context with which 3D sources are asked, and what clients ask of
// items.
#pragma once

#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"

struct VekDrwSolStruct;

class VekDrwGenerativeToolBoxImpl : public VekIDrwGenerativeToolBox {
  VEK_COMPONENT(VekDrwGenerativeToolBoxImpl)
 public:
  // ---- Generation contexts

  // For a view, an element of a view, or a feature below one; without object a context with keywords only.
  // E_FAIL when the object leads to no view.
  HRESULT CreateGenContext(VekBaseUnknown* object, VekDftGenContext** context, VekIStringList* keywords,
                           unsigned char withViewProperties) override {
    return NewGenContext(object, context, keywords, withViewProperties);
  }
  static HRESULT NewGenContext(VekBaseUnknown* object, VekDftGenContext** context,
                               VekIStringList* keywords = nullptr, bool withViewProperties = false,
                               bool withRootOccurrence = true);
  // Both arguments behind the context may be null.
  static HRESULT AddRepPolicyToGenContext(VekDftGenContext* context, VekIView* view,
                                          const vekDftGenRepPolicy* otherwise = nullptr);
  static HRESULT AddFilterNamesToGenContext(VekDftGenContext* context, VekIView* view);
  // 2 when the context has none, which is a failure.
  static HRESULT GetRepPolicyFromGenContext(const VekDftGenContext* context, vekDftGenRepPolicy& policy);
  // 0 when the context has none, which is a failure.
  static HRESULT GetTSAlgoFromGenContext(const VekDftGenContext* context, int& algorithm);

  // The name of a linked representation, and the instances that lead to it; empty for anything else.
  static VekUnicodeString GetNodeName(const VekBaseUnknown_var& node);
  // That of what a body was requested from.
  static VekUnicodeString GetBodyName(const VekDrwSolStruct& record);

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
