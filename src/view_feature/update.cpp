#include "view_feature/update.h"

#include "computation/shown_meshes.h"
#include "dressup/marks_out_of_sight.h"
#include "interfaces/early_objects.h"
#include "interfaces/mapping.h"
#include "interfaces/view_feature.h"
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
#include "platform/features/fields.h"
#include "platform/geometry/objects.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/events.h"
#include "preprocessing/cutting_tool.h"
#include "startup/drafting_settings.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"
#include "view_feature/external_links.h"
#include "view_feature/followed_style.h"
#include "view_feature/gen_version.h"
#include "view_feature/gener_spec.h"
#include "view_feature/pattern_tables.h"
#include "view_feature/properties_from_3d.h"
#include "view_feature/provenance_index.h"
#include "view_feature/result_lists.h"
#include "view_feature/up_to_date.h"
#include "view_feature/update_errors.h"
#include "view_feature/update_operators.h"
#include "view_feature/update_status.h"
#include "view_spec/drawn_lines.h"
#include "view_spec/style_services.h"
#include "visualisation/item_properties.h"

// What one update needs from its first step to its last. However the update ends, it leaves nothing behind
// that is shared by the whole process: the next view would work with it.
class ViewUpdate {
 public:
  ViewUpdate(const UpdatedView& view, VekIGenerSpec& parameters)
      : view_(view),
        drawn_(&parameters),
        parameters_(parameters),
        changes_(VekFields(view.feature).GetFeature("GMETable")) {}
  ~ViewUpdate() {
    if (hasBuffer_ && !ended_) try {
        CallEnd();
      } catch (const VekErrorPtr<VekError>&) {  // the error on its way tells more
      }
    view_.status.SetPostProcessing(false);
    buffers_.End();
    ClearUpdateBuffer();
  }

  void Prepare();
  void CreateContext();
  void Begin();
  void EmptyResult();
  int ComputeResult();
  void End();
  void SettleOccluded();

 private:
  void CallEnd();
  void ClearUpdateBuffer() {
    if (std::exchange(hasBuffer_, false)) VekDftGenUpdateBuffer::ClearBuffer();
  }
  void CacheItemProperties();
  void ApplyChangesOfUser();
  void KeepStamp();
  void KeepError(const VekErrorPtr<VekError>& error);
  void RecordParticipants();
  VekIDftGenSRMgr_var SymbolicRepresentations();

  const UpdatedView& view_;
  const VekIView_var drawn_;
  VekIGenerSpec& parameters_;
  VekIGenItemMappingTable_var changes_;  // by the user
  VekDftGenContext_var context_;
  VekDrwGenBufferSpan buffers_{VekDrwViewUpdateBuffer};
  const ShownMeshes meshes_;
  bool hasBuffer_ = false, ended_ = false;
};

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

static void TakeColorsFromSettings(VekIGenerSpec& spec) {
  int inherited = 0;
  if (SUCCEEDED(spec.Get3DColorInheritance(&inherited))) return;
  spec.Set3DColorInheritance(ReadDraftingSetting("Gen3DColors", 0));
  spec.Set3DPointsSymbol(static_cast<unsigned char>(ReadDraftingSetting("DrwProject3DSymbol", 1)));
}

// Leftovers of older drawings and of changed models go first.
void ViewUpdate::Prepare() {
  RemoveLostReferences(parameters_, GenVersionOf(view_.feature, 1));
  view_.links.Migrate();
  if (changes_) {
    changes_->RemoveHashTables();
    changes_->KeepBreaksOfOlderChanges();
  }
  OrientView(parameters_);
  FollowSourceOfLines(parameters_);
  if (!view_.style.IsFollowed()) TakeColorsFromSettings(parameters_);
}

void ViewUpdate::CreateContext() {
  if (FAILED(NewGenContext(drawn_, context_.Receive(), nullptr, true))) return;
  context_->AddProjectionPlane(parameters_.GetProjectionPlane());
  context_->AddDescription("DrwViewUpdate");
  VekListValVekISpecObject_var operators = parameters_.Get3DOperators();
  if (operators.Size()) {
    VekIUnknownList_var list = new VekIUnknownListImpl;
    for (int i = 1; i <= operators.Size(); ++i) list->Add(i - 1, operators[i]);
    context_->Set3DOperatorList(list);
  }
  if (int version = GenVersionOf(view_.feature, 0)) context_->SetCurrentViewVersion(version);
  VekIDftGenViewLinks_var links;
  view_.feature->GetViewLinks(links.Receive());
  context_->SetMonoRepContext(
      VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(VekIDftLinkableObject_var(links)));
  VekDftGVSToolbox::TransformContextForGVSAccess(view_.feature, context_);
}

void ViewUpdate::Begin() {
  if (VekIHlrViewLists_var(view_.feature)->GetConfigUpdate() != 0) return;
  VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::InitializeBuffer();
  hasBuffer_ = true;
  buffer->CallClientApplicationsOnBeginUpdate(context_);
}

// ---- The old result ----

VekIDftGenSRMgr_var ViewUpdate::SymbolicRepresentations() {
  VekIDftGenSRMgr_var manager;
  view_.feature->Get3DMgt(VekIDftGenSRMgr::ClassId(), manager.ReceiveAny());
  return manager;
}

// Each result names its sources anew. What applications keep about old lines goes once they had their turn.
static void DeleteOldProvenance(const VekIDftGenApplicativeInfoMgr_var& manager) {
  VekListValVekIDftGenPersistentApplicativeInfo_var* infos = nullptr;
  if (manager) manager->GetGenericInfos(&infos);
  const std::unique_ptr<VekListValVekIDftGenPersistentApplicativeInfo_var> owned(infos);
  if (!infos) return;
  for (const VekIDftGenPersistentApplicativeInfoInternal_var info : *infos)
    if (VekIDftGenProvenanceInfoInternal_var(info)) info->DeleteIfOrphan();
}

// An error leaves the rest of the old result where it is; the new one is computed all the same.
void ViewUpdate::EmptyResult() {
  const VekFields fields(view_.feature);
  try {
    if (VekIEarlyBox2D_var box = fields.GetFeature("DrwBox2D")) box->SetUndefined();
    if (VekIEarlyBox_var box = fields.GetFeature("DrwBox")) box->SetUndefined();
    VekIDftGenApplicativeInfoMgr_var infos;
    if (SUCCEEDED(view_.feature->GetApplicativeInfoMgr(infos.Receive()))) {
      infos->ClearLog();
      infos->RemoveLegacyGenericInfos();
    }
    view_.feature->RemovePrivateData();
    view_.properties.BeginComputation();
    fields.Unset("GeneratedGeometry");
    DeleteOldProvenance(infos);
    VekIDrwSubscriber_var changes = changes_;
    if (changes && changes->IsConnected()) changes->RemoveConnection();
    fields.Unset("TransfoList");
    fields.Unset("OtherGeneratedObjects");
    view_.links.RemoveUnused();
    if (VekIDftGenSRMgr_var representations = SymbolicRepresentations()) {
      DismissTemporaryLines(drawn_, *representations);
      representations->PrepareSRMappingForUpdate();
    }
    if (const VekGeoFactory_var geometry = GetDrawingFactory(drawn_)) geometry->DropReleased();
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekHlrView::Build -----> Pb pendant 'vidage' : on continue");
  }
}

// ---- The new result ----

// One view's visual properties are cached for all its items, until whoever runs the update switches that off.
void ViewUpdate::CacheItemProperties() {
  if (!view_.status.IsUpdating())
    return;  // a feature that is updated with its whole drawing: nobody would switch it off again
  if (VekIVisProperties_var first = VekFields(view_.feature).GetFeature("GeneratedGeometry", 1))
    VekEarlyGenItemExtIVisProperties::BeginPropertyCache(first);
}

// While a picture stands for the lines, their changes wait.
void ViewUpdate::ApplyChangesOfUser() {
  if (!changes_) return;
  view_.status.SetPostProcessing(true);  // the result is new: nobody has to ask the model with each search
  changes_->UpdateGraphicProperties(0);
  if (view_.results.IsRaster() || view_.feature->GetDrawItemList().Size()) changes_->InternalUpdate(0);
  view_.status.SetPostProcessing(false);
}

// By this stamp the view knows later whether what it shows has changed.
void ViewUpdate::KeepStamp() {
  VekIDftGenViewLinks_var links;
  if (SUCCEEDED(view_.feature->GetViewLinks(links.Receive()))) links->ValuateDocStamp(0);
}

// The error is shown with the view, which counts as up to date until the bracket ends. Then it is out of
// date, also when the model has not changed: it shows nothing of what the stored stamp stands for.
void ViewUpdate::KeepError(const VekErrorPtr<VekError>& error) {
  VekHandle<VekDrwViewError> viewError = error.Get();
  if (!viewError)
    viewError = new VekDrwViewError(drawn_.Get(), "UnspecifiedViewError", "VekMessageForViewUpdate");
  if (VekIDftViewErrorsMng_var kept = view_.feature) kept->SetErrorAttributes(viewError);
  Trace::GEN_DRW_ERR.TraPutLN(
      "GEN_DRW_ERR : VekHlrView::Build -----> Erreur: on marque la HlrView en erreur");
  view_.status.Fail();
  view_.feature->SetUpdateStatus(1);
  constexpr int kNoModel = -1;
  VekIDftGenViewLinks_var links;
  if (SUCCEEDED(view_.feature->GetViewLinks(links.Receive()))) links->ValuateDocStamp(kNoModel);
}

int ViewUpdate::ComputeResult() {
  VekIDrwResult_var result = view_.feature;
  if (!result) return 0;
  VekUnrecordedChange computation(changes_);
  try {
    view_.errors.Clear();
    if (VekIDftViewErrorsMng_var kept = view_.feature; kept && view_.status.IsUpdating())
      kept->RemoveErrors();
    VekBaseUnknown_var computed = result->Build();
    if (VekDrwViewError* critical = view_.errors.NewCriticalError(drawn_)) VekThrow(critical);
    computation.End();
    CacheItemProperties();
    view_.feature->SetUpdateStatus(0);
    KeepStamp();
    if (computed) {
      ApplyChangesOfUser();
      // Whoever draws the view asks for its extent. To keep it only then would end undo.
      VekIHlrViewLists_var(view_.feature)->ComputeEncombrancy2D();
      VekDibVisuEventsToolbox::DispatchModify(drawn_);  // drawn anew, now as the user wants it
    }
    return 0;
  } catch (const VekErrorPtr<VekError>& error) {
    KeepError(error);
    return error->GetMsgId() == "Boolean" ? 0 : 1;
  }
}

// ---- After the computation ----

void ViewUpdate::CallEnd() {
  ended_ = true;
  view_.status.SetPostProcessing(true);
  if (VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::GetBuffer())
    buffer->CallClientApplicationsOnEndUpdate(context_);
  view_.status.SetPostProcessing(false);
}

void ViewUpdate::RecordParticipants() {
  VekDftGenUpdateBuffer* buffer = VekDftGenUpdateBuffer::GetBuffer();
  VekIDftGenApplicativeInfoMgr_var infos;
  if (!buffer || FAILED(view_.feature->GetApplicativeInfoMgr(infos.Receive()))) return;
  VekListValVekIDftGenViewUpdateTransactions_var applications;
  VekListValVekIDftPublicGenRequest_var requests;
  buffer->GetClientApplicationsToRegister(context_, applications);
  buffer->GetGenRequestFeaturesToRegister(requests);
  infos->SetLogVersion(1);
  infos->LogGenRequests(requests);
  infos->LogUpdateTransactions(applications);
  infos->RemoveOrphanGenericInfos();
}

static void ForgetGenerationInfos(const VekIHlrView_var& feature) {
  VekISpecAttribute_var geometry = VekISpecObject_var(feature)->GetAttribute("GeneratedGeometry");
  if (!geometry) return;
  for (const VekBaseUnknown_var& item :
       geometry->ListComponents(VekIDftGenGeomInfoAccessInternal::ClassName()))
    VekIDftGenGeomInfoAccessInternal_var(item)->ResetGenerationInfo();
}

void ViewUpdate::End() {
  if (hasBuffer_) CallEnd();
  buffers_.End();
  if (hasBuffer_) RecordParticipants();
  ForgetGenerationInfos(view_.feature);
  ClearUpdateBuffer();
  if (VekIDftGenSRMgr_var representations = SymbolicRepresentations())
    representations->CleanSRMappingAfterUpdate();
}

// Those that clients kept are lines like the others now, with the user's changes.
void ViewUpdate::SettleOccluded() {
  if (view_.provenance.SettleOccluded()) ApplyChangesOfUser();
  view_.results.ResetOccluded(false);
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

// ---- The whole ----

static void UpdateFilters(const VekIHlrView_var& feature) {
  VekIDftInternalGenMultiFilteredView_var filters = feature;
  if (!filters || filters->UpdateFilters() != S_OK) return;
  if (SUCCEEDED(KeepStamps(feature, false))) KeepStamps(feature, true);  // they were taken with the old ones
}

int BuildView(const UpdatedView& view) {
  const VekIHlrView_var& feature = view.feature;
  const VekFields fields(feature);
  view.status.ForgetAnswer();
  if (view.status.IsLight() || !IsUpdateAllowed(feature)) return 0;
  if (view.status.CountBuild() > 1) VekSysLogAbend("Generative View Update : double update!");
  fields.SetBoolean("WeldExtractionInfo", false);
  fields.Remove("SimplifiedView");
  UpdateFilters(feature);
  SetAlgorithmFlags(feature, GenVersionOf(feature, 1));

  VekIGenerSpec_var parameters = VekISpecObject_var(feature)->GetFather();
  if (!parameters) return 1;
  VekDftGVSModelerServices::Migrate(VekIDftGenView_var(feature));
  view.style.Refresh();
  if (!IsModeAllowedAtScale(feature, *parameters)) return 1;
  if (VekISpecObject_var changes = fields.GetFeature("GMETable"))
    VekDftUpdateMonitor::GetUpdateMonitor()->DumpGMT(changes);

  ViewUpdate update(view, *parameters);
  update.Prepare();
  VekISection_var section = parameters->GetSection();
  const bool fitsBox = section && section->IsBoundingBoxDependent();
  if (fitsBox) section->SetBoundingBoxDependent(true);  // across all that the model may have grown to
  update.CreateContext();
  update.Begin();
  update.EmptyResult();
  CleanPatternTablesBeforeUpdate(feature);
  const int answer = update.ComputeResult();

  MarkOperatorsAsUsed(*parameters);
  VekMathBox box;
  if (fitsBox && SUCCEEDED(feature->GetBox3D(&box))) section->FitProfileToBox(box);
  KeepOperators(VekISpecObject_var(feature)->GetFather());
  KeepLinesAsDrawn(*parameters);
  KeepPlaceBesideReference(VekISpecObject_var(feature)->GetFather());
  if (feature->GetUpdateStatus() != 0) VekDibVisuEventsToolbox::DispatchModify(feature);
  CleanPatternTablesAfterUpdate(feature);
  update.End();
  CleanDetails(feature);
  view.results.SaveRaster();
  update.SettleOccluded();
  view.status.ForgetAnswer();  // whoever asked meanwhile was told that the view is out of date
  return answer;
}
