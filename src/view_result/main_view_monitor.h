// Turns a main view, and all views that follow it.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/math/transformations.h"

class VekMonitorMV2P : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekMonitorMV2P)
 public:
  // Comes first, and once. The view must lie in the drawing, and be taken from no other one.
  HRESULT Initialize(VekIDrawing* drawing, VekIGenerSpec* mainView);
  // E_FAIL, with nothing changed, when the view looks there already. All that turn count as out of date; the
  // main view is computed again at once unless the caller updates it. With `keepsOrigin` an axis system
  // holds the origin of the plane; else the origin of the view stays where it is.
  HRESULT ApplyMV2P(const VekMathPlane* plane, bool callerUpdates, bool keepsOrigin);
  // The main view comes first.
  HRESULT GetAllImpactedViews(VekListValVekISpecObject_var& views);
  // Computes those that turned along. E_FAIL when there are none (left).
  HRESULT UpdateModifiedViews(VekMV2PUpdateMode = {});

 private:
  VekIView_var mainView_;
  VekListValVekISpecObject_var modified_;
};
