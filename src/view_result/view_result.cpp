/*
 * Answers for the result of a drawing view, on the view and on its generation feature. The view
 * side looks up the feature and passes questions on to it; the feature side computes. There, Build
 * makes one ViewRun, which lives for that call, and either draws the simplified picture or
 * computes the whole view. Old geometry must be gone before Build is called, since two or more
 * geometry features make it return without computing. Pictures and dimensions are served by
 * separate calls that make no ViewRun.
 */
#include "view_result/view_result.h"

#include "dressup/part_postprocessor.h"
#include "platform/annotation/dimensions.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/objects.h"
#include "startup/drafting_settings.h"
#include "startup/traces.h"
#include "view_result/pictures.h"

VEK_EXTENSION(VekDrwResult, VekDataExtension, "View")
VEK_ANSWERS(VekDrwResult, VekIDrwResult)
VEK_EXTENSION(VekDrwViewResult, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekDrwViewResult, VekIDrwResult)
VEK_ANSWERS(VekDrwViewResult, VekIDrwPrintedPictures)

// ---- Of a drawing view ----

VekDrwResult::VekDrwResult() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekDrwResult::VekDrwResult");
}
VekDrwResult::~VekDrwResult() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekDrwResult::~VekDrwResult");
}

// Empty when the view has no such feature or the feature does not answer VekIDrwResult, which is
// why callers test it before use.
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
  // Lives on the stack, so its destructor runs on each return below and also when an error is
  // thrown.
  ViewRun run(GetViewFeature());
  if (!run.CanStart()) return nullptr;
  // Asked before the geometry is counted, so a simplified view gets its picture whatever geometry
  // is there, and no lines are computed.
  if (VekFields(GetImpl(0)).Has("SimplifiedView")) {
    DrawSimplifiedPicture(run);
    return GetImpl(0);
  }
  // The caller empties the old result first: what is there now is up to date.
  if (VekFields(GetImpl(0)).GetFeatures("GeneratedGeometry").Size() >= 2) return GetImpl(0);
  // Reached with no geometry feature or with one: a single one does not count as a finished
  // result.
  try {
    ComputeView(run);
  } catch (const VekErrorPtr<VekError>&) {
    // Needs the run, so it happens before the rethrow unwinds it. The plain throw passes on the
    // same error object to the caller.
    RemoveMarksOfOldResult(run);
    throw;
  }
  return GetImpl(0);
}

// Freshly captured pictures go first. The images kept by the feature are used only when the
// capture gave none, so the two are not mixed. With neither, an empty bag is returned, not null.
Vek2DRep* VekDrwViewResult::BuildPictures() {
  Vek2DBagRep* shown = Vek2DBagRep::CreateRep();
  const VekIHlrView_var feature = GetImpl(0);
  const std::vector<VekDrwCapturedImage> finer = CapturePicturesForPrint(GetImpl(0));
  for (const VekDrwCapturedImage& picture : finer)
    shown->AddChild(
        VekShowImage(picture.image, picture.x, picture.y, picture.GetWidth(), picture.GetHeight()));
  if (finer.empty())
    for (const VekBaseUnknown_var& picture : feature->GetImageList())
      VekDftVisuToolbox::RetrieveAndAddRep(shown, picture, 2);
  return shown;
}

// A view whose user changed something has a result too, even when it is empty now.
bool VekDrwViewResult::HasGeneratedResult() {
  const VekFields fields(GetImpl(0));
  if (fields.Has("UpdateStatus") || fields.GetFeatures("GeneratedGeometry").Size()) return true;
  VekISpecObject_var changes = fields.GetFeature("GMETable");
  // The table alone is not enough: it must list at least one change.
  return changes && VekFields(changes).GetFeatures("ListOfGME").Size();
}

// The user may want to see which dimensions hang on hidden edges, and none outside of an enlarged detail.
HRESULT VekDrwViewResult::UpdateViewDimensions() {
  const VekIView_var view = GetViewFeature()->GetFather();
  if (!view) return E_FAIL;
  if (ReadDraftingSetting("DrwDimOnNonVisGeom", 0)) {
    VekListValVekBaseUnknown_var dimensions;
    view->ListElements(VekIDrwDimDimension::ClassId(), dimensions);
    for (const VekIDrwDimDimension_var dimension : dimensions) {
      VekRawCollint types;
      VekDrwDimServices::GetAnalysisType(dimension, types, true);
    }
  }
  // Read anew from the view, as no ViewRun exists here. The rest is only for details in exact mode
  // that are not clipping.
  const ViewRequest request = ReadViewRequest(view);
  if (request.mode == VekDrwExactMode && request.detail && !request.detail->isClipping &&
      ReadDraftingSetting("VekDrwDimClipNoShow", 1)) {
    // Marks that lost their lines go first, so the mediator runs on what is left.
    RemoveMarksWithoutLines(view);
    VekDrwPartPostprocessor(view, request).RunDressUpMediator();
  }
  return S_OK;
}
