#include "api/view_update.h"

#include "interfaces/view_feature.h"
#include "links/process_manager.h"
#include "links/view_links_toolbox.h"
#include "operators/operator_feature.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/part/features.h"
#include "platform/visualisation/events.h"
#include "preprocessing/software_configuration.h"
#include "startup/drafting_settings.h"
#include "startup/switches.h"
#include "startup/view_errors.h"
#include "view_feature/up_to_date.h"
#include "view_result/synchro_monitor.h"
#include "view_spec/annotation_views.h"
#include "visualisation/item_properties.h"

VEK_EXTENSION(VekEDftGenViewUpdate, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenViewUpdate, VekIDftGenViewUpdate)

enum UpdateMode { kInitProperties = 1, kSimplified = 2 };
enum { kUpdated = 0, kNotUpdated = 1 };

VekIView_var VekEDftGenViewUpdate::View() {
  VekIDftGenerSpec_var spec = Feature();
  VekIView_var view;
  if (spec) spec->GetDrawingViewAs(VekIView::ClassId(), view.ReceiveAny());
  return view;
}

// Neither isolated or locked by the user, nor without the 3D data that it shows.
static bool MayBeUpdated(const VekIView_var& view, int& status) {
  int locked = 0;
  if (view->GetViewKind() != 0) return false;
  VekDfuDSVToolbox::GetLockStatus(view, locked, 0);
  VekDfuDSVToolbox::GetViewUpdateStatus(view, status);
  return !locked && status != VekDft3DDataDeleted && status != VekDftNo3DDataLoaded;
}

// A view of the 3D that is gone would go on showing old notes as if they held.
static void TellOfLostSource(const VekIView_var& view, int status) {
  if (status == VekDft3DDataDeleted && VekDftGenModelerTPSToolBox::IsViewTPS(view))
    VekHandle<VekDrwError>(new VekDrwError("SynchroDuringUpdate", "VekMessageForViewUpdate", 1))
        ->ThrowOrShow();
}

HRESULT VekEDftGenViewUpdate::IsViewUpToDate(bool* upToDate) {
  if (!upToDate) return E_INVALIDARG;
  *upToDate = true;
  VekIHlrView_var feature = Feature();
  if (!feature) return E_FAIL;
  feature->InitStatusCache();  // it remembers its last answer, but the model may have changed since
  *upToDate = Feature()->IsUpToDate(nullptr);
  feature->ReleaseStatusCache();
  return S_OK;
}

// ---- After a change of the view ----

int UpdateChangedView(const VekIDftGenViewUpdate_var& view) {
  constexpr int kInFull = kInitProperties;
  if (!view) return E_FAIL;
  const int rc = view->UpdateView(kInFull);
  const auto* update = VekSysDynamicCast<VekEDftGenViewUpdate>(view->GetImpl(1));
  // Not before: the items of a view that is out of date lose what the user changed of their looks.
  if (update && !update->WasComputed()) MarkOutOfDate(view);
  return rc;
}

int VekEDftGenViewUpdate::UpdateView(int mode) {
  wasComputed_ = false;
  VekIView_var view = View();
  int status = VekDftNotUpToDate;
  if (!view || !MayBeUpdated(view, status)) {
    TellOfLostSource(view, status);
    return kNotUpdated;
  }
  bool locked = false;
  if (VekIDftGenLockUpdate_var lock = Feature()) lock->IsLocked(&locked);
  if (locked || KeepOldPicture()) return kNotUpdated;

  stepAnnounced_ = true;
  if (StartUpdateStep() == S_FALSE) {
    stepAnnounced_ = false;
    return kUpdated;
  }
  if (VekIDrwResult_var result = view) {
    if (result->HasGeneratedResult())
      ForgetResult();
    else if (!view->KeepsAnnouncedStep())
      stepAnnounced_ = false;
  }
  return RunUpdate(mode);
}

// True when what the view shows is all that is left: of objects that are gone, of a file that is missing, or
// of what a filter chose that fails now.
bool VekEDftGenViewUpdate::KeepOldPicture() {
  const VekIDrwResult_var result = View();
  const VekIHlrView_var feature = Feature();
  if (!result || !feature || !result->HasGeneratedResult() || IsUpdateAllowed(feature)) return false;
  if (VekIDftViewErrorsMng_var errors = feature; errors && HasUnusableFilter(feature))
    errors->SetErrorAttributes(
        VekDrwViewError_var(new VekDrwViewError(VekBaseUnknown_var(View()), "Load3DSpecPVSLinkError")));
  return true;
}

// S_FALSE when the user wants to stop.
int VekEDftGenViewUpdate::StartUpdateStep() {
  VekIView_var view = View();
  int status = VekDftNotUpToDate;
  if (!view || !VekDrwIsGeneratedView(view->GetViewType())) return S_OK;
  VekDfuDSVToolbox::GetViewUpdateStatus(view, status);
  if (!stepAnnounced_ && status == VekDftUpToDate) return S_OK;
  return VekDftGenProcessMgrServices::SetNextTask(view, "Geo3D", "Step 1/5");
}

void VekEDftGenViewUpdate::ForgetResult() {
  positions_ = new VekDrwViewPosComputer(Feature());
  positions_->StorePositions(0);
  try {
    VekIHlrView_var(Feature())->ClearResult(0);
    Feature()->SetUpToDate(false);
  } catch (const VekErrorPtr<VekError>&) {  // what is left over goes with the next result
  }
}

// ---- The update ----

// A detail of a section shows what that one cuts now, and its frame lies there.
static void FollowSection(const VekIView_var& view) {
  const VekIGenerSpec_var parameters = view;
  const VekIDetail_var detail = parameters ? parameters->GetDetail() : VekISpecObject_var();
  if (!detail || view->GetViewType() != VekDrwDetailView || !parameters->GetSection()) return;
  const VekHandle<VekDrwMonitorSynchro> monitor = new VekDrwMonitorSynchro;
  VekDrwMonitorSynchroCheck check = VekSynchroNotDiagnosed;
  if (SUCCEEDED(monitor->InitData(view)) && monitor->SynchronizeSupportPlanesWithRef(check) == S_OK)
    RebuildCallout(VekISpecObject_var(detail), detail->GetCalloutView());
}

int VekEDftGenViewUpdate::RunUpdate(int mode) {
  wasComputed_ = false;
  // What belongs to this update ends with it, also when it fails: the user may move views before the next
  // one.
  struct Finish {
    VekEDftGenViewUpdate& self;
    ~Finish() {
      self.positions_ = nullptr;
      self.stepAnnounced_ = false;
      VekEarlyGenItemExtIVisProperties::EndPropertyCache();
    }
  } finish{*this};
  VekIView_var view = View();
  int status = VekDftNotUpToDate;
  if (!view || !MayBeUpdated(view, status)) return kNotUpdated;
  if (!stepAnnounced_ && KeepOldPicture()) return kNotUpdated;
  if (!stepAnnounced_ && StartUpdateStep() == S_FALSE) return kUpdated;
  VekDbiSynchronizeToolbox::Synchronize(view);
  FollowSection(view);
  VekIHlrView_var feature = Feature();
  if (!feature) return kUpdated;
  VekIDrwResult_var result = view;
  const bool hadResult = positions_ || (result && result->HasGeneratedResult());  // forgotten, or still there

  wasComputed_ = true;
  feature->BeginUpdate();
  struct End {
    VekIHlrView_var& feature;
    ~End() { feature->EndUpdate(); }
  } end{feature};
  // Where nobody can make a simplified result, the view is updated in full: it must not stay empty.
  VekIDftGenViewSimplifiedUpdate_var simplified = mode == kSimplified ? Feature() : VekISpecObject_var();
  if (simplified) {
    ComputeSimplified(simplified);
  } else {
    if (int rc = Compute(); FAILED(rc)) return rc;
    PutBreakCallouts();
    RedrawTree();
    if (positions_) positions_->RestorePositions();
    RefreshPosition(view);
    if (mode == kInitProperties && status == VekDftNotUpToDate) InitGraphicProperties();
    // Marks that were made before did not know what they would stand on.
    if (!hadResult) VekMakeRoomForLetters(view, view->GetCallouts());
  }
  SynchronizeLinkedSketches();
  return kUpdated;
}

void VekEDftGenViewUpdate::ComputeSimplified(const VekIDftGenViewSimplifiedUpdate_var& simplified) {
  VekFields fields(Feature());
  if (!fields.Has("SimplifiedView")) fields.SetBoolean("SimplifiedView", true);
  simplified->Compute();
}

// One version of the modeler's algorithms for all that the view computes: the one that it was made with.
// False when there is none, or when an update around this one has set its own, which then serves both.
static bool SetSoftwareConfiguration(const VekISpecObject_var& feature) {
  if (!VekFields(feature).IsSet("_AlgorithmConfiguration")) return false;
  VekSoftwareConfiguration* configuration = nullptr;
  int isNew = 0;
  VekMfAlgoConfigServices::GetConfiguration(feature, &configuration, &isNew);
  if (!configuration) return false;
  if (SUCCEEDED(
          VekDrwGenSoftConfigBuffer::GetDrwGenSoftConfigBuffer()->SetSoftwareConfiguration(configuration)))
    return true;
  configuration->Release();
  return false;
}

int VekEDftGenViewUpdate::Compute() {
  if (!stepAnnounced_ && !positions_) {
    positions_ = new VekDrwViewPosComputer(Feature());
    positions_->StorePositions(0);
  }
  struct Configuration {
    bool isOurs = false;
    ~Configuration() {
      if (isOurs) VekDrwGenSoftConfigBuffer::DeleteDrwGenSoftConfigBuffer();
    }
  } configuration;
  try {
    configuration.isOurs = SetSoftwareConfiguration(Feature());
    VekISpecObject_var(View())->Update();
  } catch (const VekErrorPtr<VekError>&) {  // the view keeps its errors, and shows them
    return E_FAIL;
  }
  return kUpdated;
}

// ---- What follows a new result ----

void VekEDftGenViewUpdate::PutBreakCallouts() {
  VekIView_var view = View();
  VekIGenerSpec_var spec = view->GetGenerSpec();
  VekIDrwBreakView_var breakView = spec ? spec->GetBreakView() : VekISpecObject_var();
  VekIUnknownList_var lines;
  if (!breakView || FAILED(breakView->GetBreakLines(1, lines.Receive())) || !lines) return;
  unsigned count = 0;
  lines->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekISpecObject_var line;
    if (SUCCEEDED(lines->Item(i, VekISpecObject::ClassId(), line.ReceiveAny()))) view->CreateCallout(line, 1);
  }
}

void VekEDftGenViewUpdate::RedrawTree() {
  VekIView_var view = View();
  VekISheet_var sheet = view->GetSheet();
  if (SUCCEEDED(VekDfuSpecsTreeToolbox::RedrawSpecsTreeItem(view)) && sheet &&
      SUCCEEDED(VekDfuSpecsTreeToolbox::RedrawSpecsTreeItem(sheet)))
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeItem(sheet->GetDrawing());
}

void VekEDftGenViewUpdate::InitGraphicProperties() {
  VekListValVekISpecObject_var items = VekFields(Feature()).GetFeatures("GeneratedGeometry");
  if (Switch::DRW_NO_GRAttrAtUpdate || !items.Size()) return;
  VekDrwGenBufferSpan buffers(VekDrwViewUpdateBuffer);
  for (const VekIDrawItem_var item : items)
    if (item) VekDftGenModelToolbox::InitGraphicProperties(item);
}

// Copies of other views that lie in this one, and those of this one elsewhere, where the user wants them to
// follow.
void VekEDftGenViewUpdate::SynchronizeLinkedSketches() {
  if (!ReadDraftingSetting("DrwCopyViewWithLinks", 0)) return;
  VekListValVekBaseUnknown_var sketches;
  View()->ListElements(VekIDrwSubSketchWithLink::ClassId(), sketches);
  VekISpecAttrAccess_var(View())->ListPointingObjects(VekIDrwSubSketchWithLink::ClassName(), sketches);
  for (const VekIDrwSubSketchWithLink_var sketch : sketches)
    if (!sketch->IsUpToDate()) sketch->Synchronize();
}
