#include "view_result/view_result.h"

#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "startup/traces.h"
#include "view_result/view_run.h"

VEK_EXTENSION(VekDrwResult, VekDataExtension, "View")
VEK_ANSWERS(VekDrwResult, VekIDrwResult)
VEK_EXTENSION(VekDrwViewResult, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekDrwViewResult, VekIDrwResult)

// ---- Of a drawing view ----

static VekIDrwResult_var ResultOfFeature(VekBaseUnknown* view) {
  return VekFields(view).GetFeature("HlrViewattr");
}

VekISpecObject_var VekDrwResult::GetViewFeature() {
  VekIDrwResult_var result = ResultOfFeature(GetImpl(0));
  return result ? result->GetViewFeature() : VekISpecObject_var();
}
bool VekDrwResult::HasGeneratedResult() {
  VekIDrwResult_var result = ResultOfFeature(GetImpl(0));
  return result && result->HasGeneratedResult();
}
HRESULT VekDrwResult::UpdateViewDimensions() {
  VekAssertionFailed("BOOL IS FALSE", "not implemented", __FILE__, __LINE__);
  return E_FAIL;
}

// ---- Of its generation feature ----

VekBaseUnknown_var VekDrwViewResult::Build() {
  ViewRun run(GetViewFeature());
  if (!run.CanStart()) return nullptr;
  // The caller empties the old result first: what is there now is up to date.
  if (VekFields(GetImpl(0)).GetFeatures("GeneratedGeometry").Size() < 2) ComputeView(run);
  return GetImpl(0);
}

// A view whose user changed something has a result too, even when it is empty now.
bool VekDrwViewResult::HasGeneratedResult() {
  const VekFields fields(GetImpl(0));
  if (fields.Has("UpdateStatus") || fields.GetFeatures("GeneratedGeometry").Size()) return true;
  VekISpecObject_var changes = fields.GetFeature("GMETable");
  return changes && VekFields(changes).GetFeatures("ListOfGME").Size();
}

HRESULT VekDrwViewResult::UpdateViewDimensions() {
  return E_NOTIMPL;  // dimensions do not follow what was clipped yet
}
