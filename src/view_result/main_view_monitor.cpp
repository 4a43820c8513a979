#include "view_result/main_view_monitor.h"

#include "links/view_links_toolbox.h"
#include "loading/operator_queries.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "view_spec/axis_system.h"
#include "view_spec/plane_motion.h"

VEK_EXTENSION(VekMonitorMV2P, VekStandalone, VekNull)

static constexpr char kAxisSystem[] = "AxisSysteme";

static int Setting(const char* name) {
  int value = 0;
  if (auto* settings = VekSettingRepository::GetRepository("DraftingOptions"))
    settings->ReadSetting(name, &value);
  return value;
}

HRESULT VekMonitorMV2P::Initialize(VekIDrawing* drawing, VekIGenerSpec* mainView) {
  if (!drawing || !mainView) return E_INVALIDARG;
  VekIView_var view = mainView;
  VekISheet_var sheet = view ? view->GetSheet() : VekISheet_var();
  bool mayTurn = false;
  if (mainView_ || !sheet || !sheet->GetDrawing()->IsEqual(drawing) ||
      FAILED(VekDftGenModelToolbox::ChangeProjectionPlaneEnabled(mainView, mayTurn)) || !mayTurn ||
      HasReferenceView(mainView) == S_OK)  // it looks where that one's profile says
    return E_FAIL;
  mainView_ = view;
  return S_OK;
}

HRESULT VekMonitorMV2P::ApplyMV2P(const VekMathPlane* plane, bool callerUpdates, bool keepsOrigin) {
  if (!mainView_) return E_FAIL;
  if (!plane) return E_INVALIDARG;
  const VekMathPlane own = VekIGenerSpec_var(mainView_)->GetProjectionPlane();
  const bool movesOrigin = keepsOrigin || (!callerUpdates && Setting("VekDrwPlanePositioning"));
  VekMathPlane next = *plane;
  if (!movesOrigin)
    next.SetOrigin(VekFields(mainView_).GetFeature(kAxisSystem) ? own.GetOrigin() : VekMathPoint());
  else if (!callerUpdates)
    next.SetOrigin(plane->Project(VekMathPoint()));
  motion_ = ComputePlaneMotion(own, next);
  if (motion_.IsIdentity()) return E_FAIL;
  const std::vector<VekIView_var> dependents = ListDependentViews(mainView_);
  if (movesOrigin) GiveAxisSystem(next.GetOrigin(), dependents);
  Turn(mainView_);
  VekIDftGenViewUpdate_var update;
  if (!callerUpdates && !Setting("VekDrwPreventAutoUpdate"))
    VekIDftView_var(mainView_)->GetGenView(VekIDftGenViewUpdate::ClassId(), update.ReceiveAny());
  if (update) update->UpdateView(0);
  for (const VekIView_var& view : dependents) {
    Turn(view);
    modified_.Append(view);
  }
  return S_OK;
}

void VekMonitorMV2P::Turn(const VekIView_var& view) {
  MoveView(view, motion_);
  VekIDftGenView_var generative;
  if (SUCCEEDED(VekIDftView_var(view)->GetGenView(VekIDftGenView::ClassId(), generative.ReceiveAny())))
    MarkOutOfDate(generative);
  VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(view);
}

// Without one, none is made for the origin of the model.
void VekMonitorMV2P::GiveAxisSystem(const VekMathPoint& origin, const std::vector<VekIView_var>& dependents) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 1, mainView_);
  const bool isAway =
      std::max({std::abs(origin.GetX()), std::abs(origin.GetY()), std::abs(origin.GetZ())}) > tolerance;
  if (!isAway && !VekFields(mainView_).GetFeature(kAxisSystem)) return;
  const VekISpecObject_var axes = SetAxisSystemOrigin(mainView_, origin);
  for (const VekIGenerSpec_var other : dependents)
    if (other) other->CopyAxisSystem(axes);
}

HRESULT VekMonitorMV2P::GetAllImpactedViews(VekListValVekISpecObject_var& views) {
  if (!mainView_) return E_FAIL;
  views.Append(mainView_);
  for (const VekIView_var& view : ListDependentViews(mainView_)) views.Append(view);
  return S_OK;
}

HRESULT VekMonitorMV2P::UpdateModifiedViews(VekMV2PUpdateMode) {
  if (!modified_.Size()) return E_FAIL;
  for (const VekIDftView_var view : std::exchange(modified_, {})) {
    VekIDftGenViewUpdate_var update;
    if (SUCCEEDED(view->GetGenView(VekIDftGenViewUpdate::ClassId(), update.ReceiveAny())))
      update->UpdateView(0);
  }
  return S_OK;
}
