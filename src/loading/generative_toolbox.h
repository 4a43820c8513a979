// What clients ask about generative views and their items.
#pragma once

#include "links/generation_context.h"
#include "loading/opening.h"
#include "loading/operator_queries.h"
#include "platform/drafting/generation_spec.h"

// A thin front over free functions: the methods with a body here hand their arguments to one
// function and pass its answer on, and no field is declared here to carry anything from one call
// to the next. To change what such a method finds, change the function behind it, and bear in mind
// that its other callers will see the change too.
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

  // ---- Opening
  HRESULT OpenViewSpec(Objects& objects, Objects* errors, VekVUDNavOpenParameters* parameters) override {
    return OpenSpecifications(objects, errors, parameters);
  }
  HRESULT OpenOrLoadRootsWithEditor(const VekListPtrVekIPLMComponent& roots, VekIDrawing* drawing,
                                    unsigned char withEditors) override {
    return OpenRoots(roots, drawing, withEditors);
  }

  // ---- Operators, and what they drew
  HRESULT HasReferenceView(VekBaseUnknown* viewOrParameters) override {
    // The leading :: is essential. Without it the name would mean this very method, which would
    // then call itself without end.
    return ::HasReferenceView(viewOrParameters);
  }
  HRESULT GetCompatibilityStatus(VekIView* view, VekDftGenOperatorList viewOperator, int& status) override {
    // The fit is looked up before the view is tested, so status is written even for a null view.
    // The HRESULT only tells whether a view was given: a poor fit with a view still answers S_OK,
    // and callers must read status to learn about it.
    status = static_cast<int>(FindOperatorFit(view, viewOperator));
    return view ? S_OK : E_NOTIMPL;
  }
  bool IsSpecObjectOneOfThisGenOperator(VekDftGenOperatorList mask,
                                        const VekISpecObject_var& feature) override {
    return IsOneOfOperators(mask, feature);
  }
  // The feature is left unnamed because it plays no part here: whichever feature is passed, the
  // items depend on the view and the mask alone. GetGIEWithoutOperator has the same parameters but
  // does hand its feature on.
  HRESULT GetOperatorGIE(const VekIDftView_var& view, VekDftGenOperatorList mask, Items& items,
                         const VekISpecObject_var&) override {
    return ListItemsOfOperators(view, mask, items);
  }
  HRESULT GetGIEWithoutOperator(const VekIDftView_var& view, VekDftGenOperatorList mask, Items& items,
                                const VekISpecObject_var& feature) override {
    return ListItemsWithoutOperators(view, mask, items, feature);
  }
  // Static and not an override, so it can be called without a toolbox object, but not through the
  // interface.
  static HRESULT GetGIEfromSOProvenance(const VekIDftView_var& view, const VekISpecObject_var& feature,
                                        Items& items) {
    return ListItemsOfFeature(view, feature, items);
  }
  HRESULT AddProvenanceInfoToGIE(const VekIDrawItem_var& item, const VekISpecObject_var& feature,
                                 const VekIHlrView_var& view) override {
    return AddProvenance(item, feature, view);
  }
  HRESULT GetWeldingGItemsFromGI(VekIDrawItem* item, const VekMathPoint2D* point, Items& items) override {
    return ListWeldingItems(item, point, items);
  }
};
