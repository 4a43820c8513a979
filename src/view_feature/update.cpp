// The update of a view: the old result goes, the new one is computed, and the user's changes are put on it
// again.
#include "interfaces/early_objects.h"
#include "interfaces/view_filters.h"
#include "links/generation_context.h"
#include "links/update_buffer.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/events.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"
#include "view_feature/hlr_view.h"
#include "view_spec/style_services.h"
#include "visualisation/item_properties.h"

// What one update needs from its first step to its last. However the update ends, it leaves nothing behind
// that is shared by the whole process: the next view would work with it.
class ViewUpdate {
 public:
  ViewUpdate(VekHlrView& feature, UpdateStatus& status)
      : feature_(feature), status_(status), table_(feature.MappingTable()) {}
  ~ViewUpdate() {
    if (hasBuffer_ && !ended_) try {
        CallEnd();
      } catch (const VekErrorPtr<VekError>&) {  // the error on its way tells more
      }
    status_.SetPostProcessing(false);
    buffers_.End();
    ClearUpdateBuffer();
  }

  void CreateContext(VekIGenerSpec& spec);
  void Begin();
  void EmptyResult();
  int ComputeResult();
  void End();

 private:
  void CallEnd();
  void ClearUpdateBuffer() {
    if (std::exchange(hasBuffer_, false)) VekDftGenUpdateBuffer::ClearBuffer();
  }
  void CleanProductLinks();
  void ApplyChangesOfUser();
  void KeepStamp();
  void KeepError(const VekErrorPtr<VekError>& error);
  void RecordParticipants();
  VekIDrwSubscriber_var SymbolicRepresentations();

  VekHlrView& feature_;
  UpdateStatus& status_;
  VekIGenItemMappingTable_var table_;
  VekDftGenContext_var context_;
  VekDrwGenBufferSpan buffers_{VekDrwViewUpdateBuffer};
  bool hasBuffer_ = false, ended_ = false;
};

// ---- What the view follows ----

namespace {

using Warnings = std::vector<VekDrwViewUpdateError_var>;

// One that cannot follow the model stays as it is, and the view says so. True when it changed.
bool UpdateOperator(const VekISpecObject_var& feature, const VekBaseUnknown_var& context,
                    Warnings& warnings) {
  const int stamp = feature->GetUpdateStamp();
  try {
    feature->Update(context);
  } catch (const VekErrorPtr<VekError>& error) {
    VekDrwViewUpdateError_var warning =
        new VekDrwViewUpdateError(error->GetMsgId().ConvertToChar(), error->GetNLSCatalog().ConvertToChar());
    std::vector<VekUnicodeString> parameters;
    for (int i = 1; i <= error->GetNbNLSParameters(); ++i) parameters.push_back(error->GetNLSParameter(i));
    warning->SetNLSParameterList(parameters);
    warning->SetInformationOnErrorType(VekErrorWarning);
    warnings.push_back(warning);
  }
  return feature->GetUpdateStamp() != stamp;
}

// The axis system comes first: the operators' profiles stand on it. True when the view looks elsewhere now,
// or an operator changed.
bool UpdateOperators(const VekISpecObject_var& view, const VekBaseUnknown_var& context, Warnings& warnings) {
  VekIGenerSpec_var spec = view;
  if (!spec) return false;
  const VekFields fields(view);
  const VekMathPoint origin = spec->GetProjectionPlane().GetOrigin();
  if (VekISpecObject_var axisSystem = fields.GetFeature("AxisSysteme"))
    UpdateOperator(axisSystem, context, warnings);
  bool changed = !(spec->GetProjectionPlane().GetOrigin() == origin);
  for (const VekISpecObject_var& viewOperator : fields.GetFeatures("Operator"))
    changed |= UpdateOperator(viewOperator, context, warnings);
  return changed;
}

}  // namespace

int VekHlrView::Update(const VekBaseUnknown_var& context) {
  noUserEvent_ = 1;
  struct Reset {
    int& flag;
    ~Reset() { flag = 0; }
  } reset{noUserEvent_};
  // Asked first: an operator that has followed the model no longer knows that it had to.
  bool isUpToDate = IsUpToDate(context);
  Warnings warnings;
  if (!status_.IsLight() && AllowUpdate() && UpdateOperators(View(), context, warnings)) isUpToDate = false;
  int answer = 0;
  if (!isUpToDate) try {
      MarkForRebuild();
      answer = VekSpecObjectExt::Update(context);
    } catch (const VekErrorPtr<VekError>&) {
      Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekHlrView::Update -----> Erreur, ou en est le model???");
      throw;
    }
  for (const VekDrwViewUpdateError_var& warning : warnings) AddError(warning);
  return answer;
}

// ---- Before the computation ----

static void SetAlgorithmFlags(VekBaseUnknown* feature, int version) {
  constexpr int kNewToolStamps = 6000000;
  VekFields fields(feature);
  if (version < kNewToolStamps) {
    fields.Remove("DrwOldToolTS");
    if (!fields.Has("DrwNewToolTS")) fields.SetBoolean("DrwNewToolTS", true);
  }
  VekIDftGenViewVersioning_var versioning = feature;
  if (!versioning) return;
  versioning->UpgradeTSAlgoComputation();
  if (Switch::DRW_HIDDENBYSLIDE) versioning->SetNewHiddenBySlideAlgo();
  versioning->SetUpdateVersion();
  if (Switch::DRW_FIX_PGP_NOSHOW_APPLICATIVEPRODUCT) versioning->SetFixPGPNoShowApplicativeProduct();
  if (Switch::DRW_FIX_SLIDE_GRAPHICPROPS_EXTRACTION) versioning->SetFixSlideGraphicPropsExtraction();
}

static bool IsModeAllowedAtScale(VekBaseUnknown* feature, VekIGenerSpec& spec) {
  int mode = VekDrwExactMode;
  if (VekDftGenEScaleServices::IsNormalScaleMode(feature) || FAILED(spec.GetGenerationMode(&mode)) ||
      mode == VekDrwExactMode)
    return true;
  VekHandle<VekDrwError>(new VekDrwError("EScaleIncompatibleView", "VekMessageForViewUpdate", 1))
      ->ThrowOrShow();
  return false;
}

// The view looks where its operator says. A section that was made from a body keeps the view's own plane.
static void OrientView(VekIGenerSpec& spec) {
  if (VekIDrwProjectionDriver_var projection = spec.GetProjection())
    spec.SetProjectionPlane(projection->GetProjectionPlane());
  VekISpecObject_var section = spec.GetSection();
  VekIDrwProjectionDriver_var driver = section;
  if (driver && VekFields(section).GetInteger("BridgeView") == 0)
    spec.SetProjectionPlane(driver->GetProjectionPlane());
}

static void TakeColorsFromSettings(VekIGenerSpec& spec) {
  int inherited = 0, colors = 0, symbol = 1;
  if (SUCCEEDED(spec.Get3DColorInheritance(&inherited))) return;
  if (auto* settings = VekSettingRepository::GetRepository("DraftingOptions")) {
    settings->ReadSetting("Gen3DColors", &colors);
    settings->ReadSetting("DrwProject3DSymbol", &symbol);
  }
  spec.Set3DColorInheritance(colors);
  spec.Set3DPointsSymbol(static_cast<unsigned char>(symbol));
}

void ViewUpdate::CreateContext(VekIGenerSpec& spec) {
  if (FAILED(NewGenContext(feature_.View(), context_.Receive(), nullptr, true))) return;
  context_->AddProjectionPlane(spec.GetProjectionPlane());
  context_->AddDescription("DrwViewUpdate");
  VekListValVekISpecObject_var operators = spec.Get3DOperators();
  if (operators.Size()) {
    VekIUnknownList_var list = new VekIUnknownListImpl;
    for (int i = 1; i <= operators.Size(); ++i) list->Add(i - 1, operators[i]);
    context_->Set3DOperatorList(list);
  }
  if (int version = feature_.GenVersion(0)) context_->SetCurrentViewVersion(version);
  VekIDftGenViewLinks_var links;
  feature_.GetViewLinks(links.Receive());
  context_->SetMonoRepContext(
      VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(VekIDftLinkableObject_var(links)));
  VekDftGVSToolbox::TransformContextForGVSAccess(feature_.GetImpl(0), context_);
}

void ViewUpdate::Begin() {
  if (feature_.GetConfigUpdate() != 0) return;
  VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::InitializeBuffer();
  hasBuffer_ = true;
  buffer->CallClientApplicationsOnBeginUpdate(context_);
}

// ---- The old result ----

// Links that nobody uses any more, or that lead nowhere. Records of the user's changes keep theirs.
void ViewUpdate::CleanProductLinks() {
  VekListValVekISpecObject_var links = feature_.Fields().GetFeatures("ProductList");
  for (int i = links.Size(); i >= 1; --i) {
    VekIDftGenExternalLink_var link = links[i];
    if (!link) continue;
    link->ResetData();
    if (FAILED(link->IsShared()) || (!Switch::DRWNOCleanPRDLinks && FAILED(link->CheckLinks())))
      feature_.Remove(links[i], 0);
  }
}

VekIDrwSubscriber_var ViewUpdate::SymbolicRepresentations() {
  VekIDftGenSRMgr_var manager;
  feature_.Get3DMgt(VekIDftGenSRMgr::ClassId(), manager.ReceiveAny());
  return manager;
}

// An error leaves the rest of the old result where it is; the new one is computed all the same.
void ViewUpdate::EmptyResult() {
  VekFields fields = feature_.Fields();
  try {
    if (VekIEarlyBox2D_var box = fields.GetFeature("DrwBox2D")) box->SetUndefined();
    if (VekIEarlyBox_var box = fields.GetFeature("DrwBox")) box->SetUndefined();
    VekIDftGenApplicativeInfoMgr_var infos;
    if (SUCCEEDED(feature_.GetApplicativeInfoMgr(infos.Receive()))) {
      infos->ClearLog();
      infos->RemoveLegacyGenericInfos();
    }
    feature_.RemovePrivateData();
    fields.Unset("GeneratedGeometry");
    VekIDrwSubscriber_var changes = table_;
    if (changes && changes->IsConnected()) changes->RemoveConnection();
    fields.Unset("TransfoList");
    fields.Unset("OtherGeneratedObjects");
    CleanProductLinks();
    if (VekIDrwSubscriber_var representations = SymbolicRepresentations()) {
      representations->RemoveConnection();
      VekIDftGenSRMgr_var(representations)->PrepareSRMappingForUpdate();
    }
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekHlrView::Build -----> Pb pendant 'vidage' : on continue");
  }
}

// ---- The new result ----

void ViewUpdate::ApplyChangesOfUser() {
  if (!table_) return;
  table_->UpdateGraphicProperties(0);
  VekIGenerSpec_var spec = feature_.View();
  int mode = VekDrwExactMode;
  if (spec) spec->GetGenerationMode(&mode);
  if (mode == VekDrwExactMode || SUCCEEDED(feature_.IsAResultHRV())) table_->InternalUpdate(0);
}

// By this stamp the view knows later whether what it shows has changed.
void ViewUpdate::KeepStamp() {
  VekIDftGenViewLinks_var links;
  if (SUCCEEDED(feature_.GetViewLinks(links.Receive()))) links->ValuateDocStamp(0);
}

// The error is shown with the view, which counts as up to date until the bracket ends.
void ViewUpdate::KeepError(const VekErrorPtr<VekError>& error) {
  VekHandle<VekDrwViewError> viewError = error.Get();
  if (!viewError)
    viewError = new VekDrwViewError(feature_.View().Get(), "UnspecifiedViewError", "VekMessageForViewUpdate");
  if (VekIDftViewErrorsMng_var kept = feature_.GetImpl(0)) kept->SetErrorAttributes(viewError);
  Trace::GEN_DRW_ERR.TraPutLN(
      "GEN_DRW_ERR : VekHlrView::Build -----> Erreur: on marque la HlrView en erreur");
  status_.Fail();
  feature_.SetUpdateStatus(1);
}

int ViewUpdate::ComputeResult() {
  VekIDrwResult_var result = feature_.GetImpl(0);
  if (!result) return 0;
  // Nothing that happens meanwhile is the user's doing; afterwards everything is again, however it went.
  struct Forbidden {
    VekIGenItemMappingTable* table;
    explicit Forbidden(VekIGenItemMappingTable* table) : table(table) {
      if (table) table->AllowGMECreation(0);
    }
    ~Forbidden() { Allow(); }
    void Allow() {
      if (auto* allowed = std::exchange(table, nullptr)) allowed->AllowGMECreation(1);
    }
  } forbidden(table_);
  try {
    feature_.errors_.Clear();
    VekBaseUnknown_var computed = result->Build();
    if (VekDrwViewError* critical = feature_.errors_.NewCriticalError(VekIView_var(feature_.View())))
      VekThrow(critical);
    forbidden.Allow();
    feature_.InitGIEVPoptim();
    feature_.SetUpdateStatus(0);
    KeepStamp();
    if (computed) {
      ApplyChangesOfUser();
      VekDibVisuEventsToolbox::DispatchModify(feature_.View());  // drawn anew, now as the user wants it
    }
    return 0;
  } catch (const VekErrorPtr<VekError>& error) {
    KeepError(error);
    return error->GetMsgId() == "Boolean" ? 0 : 1;
  }
}

// ---- After the computation ----

static void MarkAsUsed(const VekBaseUnknown_var& viewOperator) {
  if (VekAssert(viewOperator)) VekFields(viewOperator).Remove("UpdateNeeded");
}
static void MarkOperatorsAsUsed(VekIGenerSpec& spec) {
  for (const VekISpecObject_var& viewOperator : {spec.GetDetail(), spec.GetSection(), spec.GetProjection()})
    if (viewOperator) MarkAsUsed(viewOperator);
  if (VekISpecObject_var broken = spec.GetBreakView())
    for (const VekISpecObject_var& lines : VekFields(broken).GetFeatures("BrokenLn")) MarkAsUsed(lines);
  for (const VekISpecObject_var& breakout : spec.GetBreakouts()) MarkAsUsed(breakout);
  for (const VekISpecObject_var& viewOperator : spec.Get3DOperators()) MarkAsUsed(viewOperator);
}

void ViewUpdate::CallEnd() {
  ended_ = true;
  status_.SetPostProcessing(true);
  if (VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::GetBuffer())
    buffer->CallClientApplicationsOnEndUpdate(context_);
  status_.SetPostProcessing(false);
}

void ViewUpdate::RecordParticipants() {
  VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::GetBuffer();
  VekIDftGenApplicativeInfoMgr_var infos;
  if (!buffer || FAILED(feature_.GetApplicativeInfoMgr(infos.Receive()))) return;
  VekListValVekIDftGenViewUpdateTransactions_var applications;
  VekListValVekIDftPublicGenRequest_var requests;
  buffer->GetClientApplicationsToRegister(context_, applications);
  buffer->GetGenRequestFeaturesToRegister(requests);
  infos->SetLogVersion(1);
  infos->LogGenRequests(requests);
  infos->LogUpdateTransactions(applications);
}

static void ForgetGenerationInfos(VekHlrView& feature) {
  VekISpecAttribute_var geometry = feature.GetAttribute("GeneratedGeometry");
  if (!geometry) return;
  for (const VekBaseUnknown_var& item :
       geometry->ListComponents(VekIDftGenGeomInfoAccessInternal::ClassName()))
    VekIDftGenGeomInfoAccessInternal_var(item)->ResetGenerationInfo();
}

void ViewUpdate::End() {
  if (hasBuffer_) CallEnd();
  buffers_.End();
  if (hasBuffer_) RecordParticipants();
  ForgetGenerationInfos(feature_);
  ClearUpdateBuffer();
  if (VekIDftGenSRMgr_var representations = SymbolicRepresentations())
    representations->CleanSRMappingAfterUpdate();
}

static void CleanDetails(VekBaseUnknown* feature) {
  if (!Switch::VEK_2DCLW_GEN_LA) return;
  try {
    VekDfsDetailServices::CleanForLightWeightMode(feature);
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN(
        "GEN_DRW_ERR : VekHlrView::Build -----> Pb pendant 'CleanForLightWeightMode' : on continue");
  }
}

void VekHlrView::InitGIEVPoptim() {
  if (!Updating())
    return;  // a feature that is updated with its whole drawing: nobody would switch it off again
  VekISpecAttribute_var geometry = GetAttribute("GeneratedGeometry");
  if (geometry && geometry->GetListSize() > 0)
    if (VekIVisProperties_var first = geometry->GetSpecObject(1))
      VekEarlyGenItemExtIVisProperties::BeginPropertyCache(first);
}

// ---- The whole ----

int VekHlrView::Build() {
  status_.ForgetAnswer();
  if (status_.IsLight() || !AllowUpdate()) return 0;
  if (status_.CountBuild() > 1) VekSysLogAbend("Generative View Update : double update!");
  Fields().SetBoolean("WeldExtractionInfo", false);
  Fields().Remove("SimplifiedView");
  VekIDftInternalGenMultiFilteredView_var filters = GetImpl(0);
  if (filters && filters->UpdateFilters() == S_OK) {  // the stamps were taken with the old ones
    KeepStamps(GetImpl(0), false);
    KeepStamps(GetImpl(0), true);
  }
  SetAlgorithmFlags(GetImpl(0), GenVersion(1));

  VekIView_var view = View();
  VekIGenerSpec_var spec = view;
  if (!spec) return 1;
  VekDftGVSModelerServices::Migrate(VekIDftGenView_var(GetImpl(0)));
  RefreshStyle();
  if (!IsModeAllowedAtScale(GetImpl(0), *spec)) return 1;
  if (VekISpecObject_var table = Fields().GetFeature("GMETable"))
    VekDftUpdateMonitor::GetUpdateMonitor()->DumpGMT(table);

  ViewUpdate update(*this, status_);
  CheckOperatorAssociativity(view);
  RunProductListMigrationProcess();
  if (VekIGenItemMappingTable_var table = MappingTable()) table->RemoveHashTables();
  OrientView(*spec);
  VekISection_var section = spec->GetSection();
  bool fitsBox = section && section->IsBoundingBoxDependent();
  if (!followsStyle_) TakeColorsFromSettings(*spec);
  update.CreateContext(*spec);
  update.Begin();
  update.EmptyResult();
  CleanPMT(0);
  int answer = update.ComputeResult();

  MarkOperatorsAsUsed(*spec);
  VekMathBox box;
  if (fitsBox && SUCCEEDED(GetBox3D(&box))) section->FitProfileToBox(box);
  if (GetUpdateStatus() != 0) VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
  CleanPMT(1);
  update.End();
  CleanDetails(GetImpl(0));
  SaveApproximateResult();
  RemoveOccludedGenItems();
  results_.ResetOccluded(false);
  status_.ForgetAnswer();  // whoever asked meanwhile was told that the view is out of date
  return answer;
}

// Marks the view as updated and computes nothing.
HRESULT VekHlrView::UpdateLigth() {
  status_.SetLight(true);
  VekIDrwLock_var lock = View();
  bool locked = false;
  if (lock && SUCCEEDED(lock->IsLocked("", locked)) && locked)
    VekSpecObjectExt::Update(nullptr);
  else
    Update(nullptr);
  status_.SetLight(false);
  status_.ForgetAnswer();
  return E_FAIL;
}
