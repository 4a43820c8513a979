// Whether a view is up to date, and the bracket around its update.
#include "interfaces/view_filters.h"
#include "links/generation_context.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/filters.h"
#include "platform/styles/style_services.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "view_feature/hlr_view.h"
#include "view_spec/annotation_views.h"

// ---- The answer ----

bool VekHlrView::IsUpToDate(const VekBaseUnknown_var& context) {
  if (updateFailed_) return true;  // else whoever asks again would compute a failing view without end
  // A stored yes holds only while the style stamp is the one noted with it. If that was 7 and is
  // now 8, the answer is no, although status_ stays as it was.
  if (status_ == kUpToDate) return ComputeGVSTS() == styleStamp_;
  // A stored no is repeated without a new test until something sets status_ back to kUnknown, as
  // BeginUpdate and the status cache calls do.
  if (status_ != kUnknown) return false;

  bool upToDate = VekSpecObjectExt::IsUpToDate(context) && InternalIsUpToDate();
  if (upToDate)
    for (const VekISpecObject_var& viewOperator : Fields().GetFeatures("In_Objects"))
      if (!viewOperator->IsUpToDate(context)) {
        upToDate = false;
        break;
      }
  status_ = upToDate ? kUpToDate : kOutOfDate;
  // Has to be noted together with the status, since the shortcut above compares against it the
  // next time.
  styleStamp_ = ComputeGVSTS();
  return upToDate;
}

// Without a style component the stamp is 0 each time, so style never makes such a view out of
// date.
int VekHlrView::ComputeGVSTS() {
  VekIDftComponentWithGVS_var component = GetImpl(0);
  return component ? component->GetGVSTimeStamp() : 0;
}

bool VekHlrView::InternalIsUpToDate() {
  constexpr int kSectionsAnswer = 6420000;
  // Comes before the other tests: a view that may not be updated counts as up to date, whatever
  // has changed in its model.
  if (!AllowUpdate()) return true;
  if (Fields().Has("SimplifiedView")) return false;
  if (!AreTSEqual()) {
    // Asking has a side effect here: a stamp that differs also initializes the mapping table.
    if (VekIGenItemMappingTable_var table = MappingTable()) table->Init(1);
    return false;
  }
  VekIDftInternalGenMultiFilteredView_var filters = GetImpl(0);
  bool filtersUpToDate = true;
  // Filters that fail to answer do not make the view out of date; only a clear no does.
  if (filters && SUCCEEDED(filters->AreFiltersUpToDate(&filtersUpToDate)) && !filtersUpToDate) return false;
  VekIDrwResult_var result = GetImpl(0);
  if (result && !result->HasGeneratedResult()) return false;
  if (!ArePatternsUpToDate()) return false;
  // Views of an earlier generation version are not asked about their section profile, so a changed
  // profile does not show in this answer.
  if (GenVersion(1) < kSectionsAnswer) return true;
  VekIGenerSpec_var spec = View();
  VekISection_var section = spec ? spec->GetSection() : VekISpecObject_var();
  return !section || section->IsProfileUpToDate();
}

bool VekHlrView::ArePatternsUpToDate() {
  for (const VekBaseUnknown_var& object : GetShapeList()) {
    VekIDrawShape_var shape = object;
    VekISpecObject_var pattern = shape ? VekISpecObject_var(shape->GetPattern()) : VekISpecObject_var();
    VekIPatternMappingTable_var table = pattern ? pattern->GetFather() : VekISpecObject_var();
    // Only a 0 counts as out of date. Shapes without a pattern, and patterns whose father is no
    // mapping table, are passed over.
    if (table && table->IsPatternUpToDate() == 0) return false;
  }
  return true;
}

static VekDftGenContext_var StatusContext(VekBaseUnknown* feature) {
  VekDftGenContext_var context;
  NewGenContext(feature, context.Receive());
  if (context) context->AddDescription("DrwUpdateStatus");
  return context;
}

bool VekHlrView::AreTSEqual() {
  VekIDftGenViewLinks_var links;
  // What cannot be compared is not treated alike: without links, analyzer or context the stamps
  // count as equal, but a stored stamp that cannot be read, or a failed computation, counts as a
  // difference.
  if (FAILED(GetViewLinks(links.Receive()))) return true;
  int stored = 0;
  if (FAILED(links->GetStoredDocStamp(&stored))) return false;
  if (VekDevelopmentStage() && Trace::DRW_GEN_UPDATE_STATUS.IsActive()) {
    VekIAlias_var view = View();
    Trace::DRW_GEN_UPDATE_STATUS.TraPutLN(
        "DRW_GEN_UPDATE_STATUS:" + (view ? view->GetAlias() : "").ToStdString() +
        ",Stored TS = " + std::to_string(stored));
  }
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  VekDftGenContext_var context = analyzer ? StatusContext(GetImpl(0)) : VekDftGenContext_var();
  if (!context) return true;
  int stamp = 0, second = 0;
  // InitUse and EndUse enclose the query. Its result is judged only after EndUse, so a failure
  // closes the analyzer, too. The second stamp is required by the call but not compared.
  analyzer->InitUse(context);
  HRESULT rc = analyzer->GetCumulatedTS(context, stamp, second);
  analyzer->EndUse(context);
  return SUCCEEDED(rc) && stamp == stored;
}

bool VekHlrView::AllowUpdate() {
  bool locked = false;
  VekIDftGenLockUpdate_var updateLock = GetImpl(0);
  if (updateLock && SUCCEEDED(updateLock->IsLocked(&locked)) && locked) return false;
  VekIDrwLock_var viewLock = View();
  // A view without this lock interface may be updated at once; the extraction status is asked only
  // for the others.
  if (!viewLock) return true;
  if (SUCCEEDED(viewLock->IsLocked("", locked)) && locked) return false;
  VekIDftExtractableViewInfo_var extraction = GetImpl(0);
  if (!extraction) return false;
  // Both start at 1, which means no: if the context cannot be made, or the call writes nothing,
  // the update is refused.
  int first = 1, second = 1;
  VekDftGenContext_var context;
  if (SUCCEEDED(NewGenContext(View(), context.Receive(), nullptr, true)))
    extraction->GetExtractionStatus(context, &first, &second);
  return first == 0 && second == 0;
}

void VekHlrView::SetUpToDate(bool upToDate) {
  VekSpecObjectExt::SetUpToDate(upToDate);
  // True leads to kUnknown, not to kUpToDate, so the next question is really tested and notes a
  // fresh style stamp. False is taken over directly.
  status_ = upToDate ? kUnknown : kOutOfDate;
}
HRESULT VekHlrView::ForceUTDSt(int status) {
  // The style stamp is not renewed here, so a forced kUpToDate is still measured against the stamp
  // noted last.
  status_ = status;
  return S_OK;
}

// ---- Caches around a series of questions ----

HRESULT VekHlrView::InternalInitCache(bool open) {
  VekIDftGenViewLinks_var links;
  if (FAILED(GetViewLinks(links.Receive()))) return E_UNEXPECTED;
  // The links drop their cache on opening as well as on closing, so a series of questions neither
  // starts with old entries nor leaves its own behind.
  links->ResetCache();
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  VekDftGenContext_var context = StatusContext(GetImpl(0));
  if (!analyzer || !context) return E_FAIL;
  return open ? analyzer->InitUse(context) : analyzer->EndUse(context);
}
HRESULT VekHlrView::InitStatusCache() {
  // The result is only passed back at the end: buffer and status are set even when the links could
  // not be prepared. ReleaseStatusCache is the counterpart and must follow.
  HRESULT rc = InternalInitCache(true);
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ActivateBuffer(VekDrwStatusTestBuffer);
  status_ = kUnknown;
  return rc;
}
HRESULT VekHlrView::ReleaseStatusCache() {
  HRESULT rc = InternalInitCache(false);
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ResetAndReleaseAllBuffer(VekDrwStatusTestBuffer);
  ResetProductListData();
  // Answers given during the series end with it; the next question is tested anew.
  status_ = kUnknown;
  return rc;
}

int VekHlrView::GetConfigUpdate() {
  // -1 stands for not read yet. Once read, the value stays, and a later change of the switch or
  // the field is not seen here. The switch wins over the field and gives 1.
  if (configUpdate_ == -1)
    configUpdate_ = Switch::DRW_NoCIDUpdate ? 1 : Fields().GetInteger("CreationOriginConfig");
  return configUpdate_;
}

// ---- The bracket ----

static void SynchronizeWith3DView(const VekIView_var& view) {
  if (VekDftGenModelerTPSToolBox::IsViewTPS(view) && FAILED(VekDftGenModelerTPSToolBox::TPSAction(view, 1)))
    VekHandle<VekDrwError>(new VekDrwError("SynchroDuringUpdate", "VekMessageForViewUpdate", 1))
        ->ThrowOrShow();
}

// A scene that changed its product may have moved what connectors hold.
static void MarkConnectors(VekHlrView& feature, const VekISpecObject_var& view) {
  VekIDftGenViewLinks_var links;
  int state = 0;
  if (FAILED(feature.GetViewLinks(links.Receive()))) return;
  // The links object itself is asked for the scene's state. If it has none, or the state is 0, the
  // connectors keep their marks.
  VekIPLMState_var scene = links;
  VekIDescendants_var descendants = view;
  if (!scene || FAILED(scene->GetState(&state)) || !state || !descendants) return;
  VekListValVekISpecObject_var connectors;
  descendants->GetAllChildren(VekIDrwConnector::ClassName(), connectors);
  for (const VekISpecObject_var& connector : connectors) connector->SetUpToDate(false);
}

HRESULT VekHlrView::BeginUpdate() {
  // Must be cleared before the work starts, because IsUpToDate answers yes for as long as it is
  // set.
  updateFailed_ = false;
  status_ = kUnknown;  // the model may have changed since somebody asked
  builds_ = 0;
  updating_ = true;
  VekIView_var view = View();
  SynchronizeWith3DView(view);
  MarkConnectors(*this, view);
  // What the last update gathered about occluded items and provenance is emptied, so this one
  // starts without leftovers.
  occluded_.clear();
  keepsOccluded_ = bool(Switch::DRW_KeepOccludedGenItems);
  if (VekIDftGenGVSAccesCacheManager_var styleCache = GetImpl(0)) styleCache->SetCacheActive(true);
  provenanceInfos_.RemoveAll();
  RefreshStyle();

  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  if (view) {
    monitor->SetMonitoredObject(view);
    VekISheet_var sheet = view->GetSheet();
    sheet_ = sheet;
    // Remembered for EndUpdate. A feature without a view skips this, and the restoring then finds
    // no sheet and does nothing.
    currentView_ = sheet ? VekBaseUnknown_var(sheet->GetCurrentView()) : VekBaseUnknown_var();
  }
  if (VekIDftViewErrorsMng_var kept = GetImpl(0)) kept->RemoveErrors();
  monitor->DumpComputerData();
  monitor->StartProbe("AllUpdate", "Global", &probe_);
  return S_OK;
}

// Loading 3D documents may have made another sheet or view the current one.
static void RestoreCurrent(const VekISheet_var& sheet, const VekIView_var& view) {
  if (!sheet) return;
  // The sheet is made current before its view is compared and set. Nothing is called for what is
  // already right.
  if (!sheet->IsCurrent()) sheet->SetCurrent();
  if (view && !view->IsEqual(sheet->GetCurrentView())) sheet->SetCurrentView(view);
}

HRESULT VekHlrView::EndUpdate() {
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  // The exchange leaves null in the member, so the same token cannot be stopped twice.
  monitor->StopProbe(std::exchange(probe_, nullptr));
  // With the flag gone, a view that failed is judged by its real state again; the yes given for a
  // failure lasts no longer than the update.
  updateFailed_ = updating_ = false;
  builds_ = 0;
  RefreshStyle();
  if (VekIDftGenGVSAccesCacheManager_var styleCache = GetImpl(0)) {
    // Switched off and emptied, so that styles read for this update do not serve a later one.
    styleCache->SetCacheActive(false);
    styleCache->ResetCache();
  }
  monitor->ExportData();
  monitor->SetMonitoredObject(nullptr);
  // While the feature still has OnCreation, the sheet and view that are current now stay so.
  if (!Fields().Has("OnCreation")) RestoreCurrent(sheet_, currentView_);
  // Released in either case, so that the feature does not hold on to a sheet or view between
  // updates.
  sheet_ = currentView_ = nullptr;

  if (VekIDftViewErrorsMng_var kept = GetImpl(0)) errors_.KeepIn(*kept);
  return S_OK;
}

HRESULT VekHlrView::StartPostProcessing() {
  // A plain flag and no counter: a single EndPostProcessing ends it, however many starts came
  // before.
  postProcessing_ = true;
  return S_OK;
}
HRESULT VekHlrView::EndPostProcessing() {
  postProcessing_ = false;
  return S_OK;
}
