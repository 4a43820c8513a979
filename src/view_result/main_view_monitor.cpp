/*
 * Turns a main view to a new plane and takes its dependent views along. Initialize accepts one
 * view and must succeed before the rest works. ApplyMV2P works out the motion from the old plane
 * to the new one, turns the views by it and remembers the dependent ones, which
 * UpdateModifiedViews computes later.
 */
#include "view_result/main_view_monitor.h"

#include "loading/operator_queries.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/fields.h"
#include "startup/drafting_settings.h"
#include "view_spec/plane_motion.h"

VEK_EXTENSION(VekMonitorMV2P, VekStandalone, VekNull)

static constexpr char kAxisSystem[] = "AxisSysteme";

HRESULT VekMonitorMV2P::Initialize(VekIDrawing* drawing, VekIGenerSpec* mainView) {
  if (!drawing || !mainView) return E_INVALIDARG;
  VekIView_var view = mainView;
  VekISheet_var sheet = view ? view->GetSheet() : VekISheet_var();
  bool mayTurn = false;
  // The main view is set only when all these tests pass; once it is, a second call fails and the
  // first view stays.
  if (mainView_ || !sheet || view->GetViewKind() != 0 || !sheet->GetDrawing()->IsEqual(drawing) ||
      FAILED(VekDftGenModelToolbox::ChangeProjectionPlaneEnabled(mainView, mayTurn)) || !mayTurn ||
      HasReferenceView(mainView) == S_OK)  // it looks where that one's profile says
    return E_FAIL;
  mainView_ = view;
  return S_OK;
}

HRESULT VekMonitorMV2P::ApplyMV2P(const VekMathPlane* plane, bool callerUpdates, bool keepsOrigin) {
  if (!mainView_) return E_FAIL;
  if (!plane || !IsSound(*plane)) return E_INVALIDARG;
  const VekMathPlane own = VekIGenerSpec_var(mainView_)->GetProjectionPlane();
  const bool movesOrigin =
      keepsOrigin || (!callerUpdates && ReadDraftingSetting("VekDrwPlanePositioning", 0));
  VekMathPlane next = *plane;
  // When the origin is not to move, that of the given plane is discarded: the present one is kept
  // with an axis system, else the default point is taken.
  if (!movesOrigin)
    next.SetOrigin(VekFields(mainView_).GetFeature(kAxisSystem) ? own.GetOrigin() : VekMathPoint());
  else if (!callerUpdates)
    next.SetOrigin(plane->Project(VekMathPoint()));
  const VekMathTransformation motion = ComputePlaneMotion(own, next);
  // The first change to a view comes after this test, so a refused motion leaves no view half
  // turned.
  if (motion.IsIdentity()) return E_FAIL;
  if (movesOrigin) MoveOrigin(mainView_, next.GetOrigin(), ListDependentViews(mainView_));
  TurnView(mainView_, motion);
  if (!callerUpdates && !ReadDraftingSetting("VekDrwPreventAutoUpdate", 0))
    if (const auto update = VekGetGenerated<VekIDftGenViewUpdate>(mainView_)) update->UpdateView(0);
  modified_ = {};  // it may turn again before they are updated
  VisitDependentViews(mainView_, [&](const VekIView_var& view) {
    TurnView(view, motion);
    modified_.Append(view);
  });
  return S_OK;
}

HRESULT VekMonitorMV2P::GetAllImpactedViews(VekListValVekISpecObject_var& views) {
  if (!mainView_) return E_FAIL;
  views.Append(mainView_);
  for (const VekIView_var& view : ListDependentViews(mainView_)) views.Append(view);
  return S_OK;
}

HRESULT VekMonitorMV2P::UpdateModifiedViews(VekMV2PUpdateMode) {
  if (!modified_.Size()) return E_FAIL;
  // The list is emptied before the updates, so a second call finds nothing and returns E_FAIL.
  for (const VekIDftView_var view : std::exchange(modified_, {}))
    if (const auto update = VekGetGenerated<VekIDftGenViewUpdate>(view)) update->UpdateView(0);
  return S_OK;
}
