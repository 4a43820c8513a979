/*
 * Follows the links between views and the operators that made them, in both directions: from a
 * view to the quick details taken from it, and from a callout to the view that owns its operator.
 */
#include "view_spec/view_reframe.h"

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"

static bool IsQuickDetailOf(const VekIGenerSpec_var& other, VekIView* view) {
  VekIDetail_var detail = other ? other->GetDetail() : VekISpecObject_var();
  // A detail that is not a quick one counts as having no mother, and so never matches.
  VekIView_var mother = detail && detail->IsQuickDetail() ? detail->GetCalloutView() : VekIView_var();
  return mother && mother->IsEqual(view);
}

HRESULT VekDrwViewReframeToolbox::GetLinkedQuickDetailViews(VekIView* view,
                                                            VekListValVekISpecObject_var& details) {
  if (!view) return E_INVALIDARG;
  VekISheet_var own = view->GetSheet();
  VekIDrawing_var drawing = own ? own->GetDrawing() : VekIDrawing_var();
  if (!drawing) return E_FAIL;
  // Stays a failure until the first match. What details already held is neither cleared nor
  // counted.
  HRESULT rc = E_FAIL;
  for (const VekISheet_var sheet : drawing->GetSheets()) {
    if (!sheet) continue;
    for (const VekISpecObject_var& other : sheet->GetViews()) {
      if (!IsQuickDetailOf(other, view)) continue;
      details.Append(other);
      rc = S_OK;
    }
  }
  return rc;
}

HRESULT VekDrwViewReframeToolbox::GetResultingView(VekIDrwCallout_var callout, VekIView** view) {
  if (!callout || !view) return E_INVALIDARG;
  VekISpecObject_var viewOperator = callout->GetFeature();
  // Null if the father of the operator is not a view.
  VekIView_var owner = viewOperator ? viewOperator->GetFather() : VekISpecObject_var();
  return owner ? owner.GiveTo(view) : E_FAIL;
}
