/*
 * Prepares the surroundings of a view for its update and puts them back afterwards. Begin lets the
 * view follow its 3D view, marks connectors as out of date, switches the style cache on and starts
 * a probe. The probe, the sheet and that sheet's current view wait in the members until End takes
 * them out, so one bracket serves one update at a time. An error thrown by the first step leaves
 * Begin before the cache and the probe are touched.
 */
#include "view_feature/update_bracket.h"

#include "interfaces/view_feature.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/filters.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"
#include "view_spec/annotation_views.h"

static void SynchronizeWith3DView(const VekIView_var& view) {
  if (VekDftGenModelerTPSToolBox::IsViewTPS(view) && FAILED(VekDftGenModelerTPSToolBox::TPSAction(view, 1)))
    VekHandle<VekDrwError>(new VekDrwError("SynchroDuringUpdate", "VekMessageForViewUpdate", 1))
        ->ThrowOrShow();
}

// A scene that changed its product may have moved what connectors hold.
static void MarkConnectors(VekIHlrView& feature, const VekIView_var& view) {
  VekIDftGenViewLinks_var links;
  int state = 0;
  if (FAILED(feature.GetViewLinks(links.Receive()))) return;
  VekIUnknownList_var scenes;
  VekIPLMState_var scene;
  if (SUCCEEDED(links->GetPositiveLinks(VekIPLMState::ClassId(), scenes.Receive())) && scenes)
    scenes->Item(0, VekIPLMState::ClassId(), scene.ReceiveAny());
  // A state of 0, a failed query or a missing scene or view leaves the connectors as they are.
  if (!scene || FAILED(scene->GetState(&state)) || !state || !view) return;
  VekListValVekISpecObject_var connectors;
  VekListAllBelow(view, VekIDrwConnector::ClassName(), connectors);
  for (const VekISpecObject_var& connector : connectors) connector->SetUpToDate(false);
}

void UpdateBracket::Begin(const VekIHlrView_var& feature) {
  VekIView_var view = VekISpecObject_var(feature)->GetFather();
  SynchronizeWith3DView(view);
  MarkConnectors(*feature, view);
  if (VekIDftGenGVSAccesCacheManager_var styleCache = feature) styleCache->SetCacheActive(true);

  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  if (view) {
    monitor->SetMonitoredObject(view);
    sheet_ = view->GetSheet();
    // Asked before the update runs, because afterwards the sheet may name another view.
    currentView_ = sheet_ ? sheet_->GetCurrentView() : VekIView_var();
  }
  monitor->DumpComputerData();
  monitor->StartProbe("AllUpdate", "Global", &probe_);
}

static void RestoreCurrent(const VekISheet_var& sheet, const VekIView_var& view) {
  if (!sheet) return;
  // Sheet and view are set only where they differ, so an update that moved nothing switches
  // nothing.
  if (!sheet->IsCurrent()) sheet->SetCurrent();
  if (view && !view->IsEqual(sheet->GetCurrentView())) sheet->SetCurrentView(view);
}

void UpdateBracket::End(const VekIHlrView_var& feature) {
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  monitor->StopProbe(std::exchange(probe_, nullptr));
  if (VekIDftGenGVSAccesCacheManager_var styleCache = feature) {
    styleCache->SetCacheActive(false);
    styleCache->ResetCache();
  }
  monitor->ExportData();
  monitor->SetMonitoredObject(nullptr);
  // Taken out before the test below, so the bracket holds neither of them after End, even when
  // nothing is restored.
  const VekISheet_var sheet = std::exchange(sheet_, nullptr);
  const VekIView_var currentView = std::exchange(currentView_, nullptr);
  if (!VekFields(feature).Has("OnCreation")) RestoreCurrent(sheet, currentView);
}
