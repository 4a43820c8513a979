// Passes around an update: what older drawings or changed models left behind, hidden items, removal and undo.
#include "computation/engine_buffer.h"
#include "interfaces/early_objects.h"
#include "links/link_listeners.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"
#include "view_feature/hlr_view.h"
#include "visualisation/notifications.h"

// ---- The whole result ----

static void Disconnect(const VekIDrwSubscriber_var& subscriber) {
  if (subscriber) subscriber->RemoveConnection();
}

// Mode 1 leaves the stored 3D boxes defined, so that they can be read again; other modes undefine
// them, too. RemovePrivateData drops the cached boxes in either case, but it runs only when there
// is generated geometry.
void VekHlrView::ClearResult(int mode) {
  VekFields fields = Fields();
  // The box is undefined rather than deleted: ReadBox then reports it as unknown, and GetBox2D
  // computes a new one once its cache is empty.
  if (VekIEarlyBox2D_var box = fields.GetFeature("DrwBox2D")) box->SetUndefined();
  if (mode != 1) {
    box3DResult_.reset();
    box3D_.reset();
    for (const char* attribute : {"DrwBox", "DrwBox2"})
      if (VekIEarlyBox_var box = fields.GetFeature(attribute)) box->SetUndefined();
  }
  // While this is 1, Remove sends no VekDeleteUser and does not touch the connections of the
  // mapping table, so a cleared result does not pass for deletions by the user. It has to be 0
  // again at the end.
  noUserEvent_ = 1;
  Disconnect(fields.GetFeature("GMETable"));
  Disconnect(fields.GetFeature("DrwSRMT"));
  if (fields.IsSet("GeneratedGeometry")) {
    VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
    VekDftProbeToken* probe = nullptr;
    monitor->StartProbe("Clean", "Global", &probe);
    // Comes before the geometry is unset, since it settles the occluded items and notifies
    // listeners while the result is still there.
    RemovePrivateData();
    fields.Unset("GeneratedGeometry");
    monitor->StopProbe(probe);
  }
  fields.Unset("OtherGeneratedObjects");
  noUserEvent_ = 0;
}

// Nothing that is saved changes here, but for hidden items that nobody asked to keep.
void VekHlrView::RemovePrivateData() {
  // Works on provenance_ and results_, so it has to run before results_ is forgotten below.
  RemoveOccludedGenItems();
  box2D_.reset();
  box3D_.reset();
  box3DResult_.reset();
  if (VekIModelEvents_var events = GetImpl(0)) {
    VekHlrViewNotifPreUpdate notification(GetImpl(0));
    events->Dispatch(notification);
  }
  RemoveHashTable(1);
  links_.Forget();
  results_.Forget();
  placements_.Forget();
  styleName_ = "";
  markedIdentifier_ = 0;
}

// ---- Pattern tables ----

static int CountUsers(const VekIPatternMappingTable_var& table) {
  // A count that fails reads as 0, and the callers take that as unused.
  int count = 0;
  return SUCCEEDED(table->GetNbPointingElements(&count)) ? count : 0;
}

void VekHlrView::DeletePatternTable(const VekISpecObject_var& table, const char* prefix) {
  if (Trace::GEN_DRW_PMT.IsActive())
    Trace::GEN_DRW_PMT.TraPutLN(prefix + table->GetDisplayName().ToStdString());
  VekDibProtectedServices::DeleteSpecAndConnection(table);
}

// The list is empty when the owner does not offer VekIDrwTechnoSpec.
static VekListValVekBaseUnknown_var ListPatternTables(VekBaseUnknown* owner, int mode) {
  VekListValVekBaseUnknown_var tables;
  if (VekIDrwTechnoSpec_var specifications = owner)
    specifications->ListTechnoSpecs(VekIPatternMappingTable::ClassName(), mode, tables);
  return tables;
}

// Mode 0 before the computation: tables that follow a material and that nothing uses. Mode 1 after it: those
// of this view that its new result does not use.
void VekHlrView::CleanPMT(int mode) {
  constexpr char kBefore[] = "GEN_DRW_PMT : VekHlrView::CleanPMT -----> SUPPRESSION DE ";
  constexpr char kAfter[] = "GEN_DRW_RSLT : VekHlrView::CleanPMT -----> SUPPRESSION DE ";
  if (mode == 0) {
    VekListValVekBaseUnknown_var tables = ListPatternTables(View(), 0);
    if (!tables.Size()) tables = ListPatternTables(View(), 2);
    for (const VekBaseUnknown_var& object : tables) {
      VekIPatternMappingTable_var table = object;
      table->MigrateImportedPart();
      // Both conditions must hold: a table that follows a material but has one user stays, and so
      // does an unused one that does not come from a material.
      if (!table->IsPatternNotFromMaterial() && CountUsers(table) == 0) DeletePatternTable(table, kBefore);
    }
    // The tables of this feature itself are only migrated before the computation; none of them is
    // deleted here.
    for (const VekBaseUnknown_var& table : ListPatternTables(GetImpl(0), 0))
      VekIPatternMappingTable_var(table)->MigrateImportedPart();
    return;
  }

  VekIHlrView::Objects used;
  // No pattern table is recorded as used, so the tables of this feature are judged by their users
  // alone.
  if (FAILED(GetInternally_used_objects_ToDetroy(used))) {
    for (const VekBaseUnknown_var& table : ListPatternTables(GetImpl(0), 0))
      if (CountUsers(table) == 0) DeletePatternTable(table, kAfter);
    return;
  }
  VekISpecAttribute_var list = GetAttribute("Internally_used_objects");
  for (int i = used.Size(); i >= 1; --i) {
    // Goes from the last position to the first: removing entry 3 leaves entries 2 and 1, which are
    // still to be compared, where they were.
    for (int position = list->GetListSize(); position >= 1; --position)
      if (used[i]->IsEqual(list->GetSpecObject(position))) list->RemoveElement(position);
    // One pointing element is tolerated here, where the other passes ask for none: a count of 1
    // deletes the table, a count of 2 keeps it.
    if (CountUsers(used[i]) <= 1) DeletePatternTable(used[i], kAfter);
  }
}

// Appends the pattern tables of the list, last first. When there is none, E_UNEXPECTED tells that
// the attribute is set and E_FAIL that it is not. Pass an empty list, since entries already in it
// would count as success.
HRESULT VekHlrView::GetInternally_used_objects_ToDetroy(VekIHlrView::Objects& objects) {
  VekListValVekISpecObject_var used = Fields().GetFeatures("Internally_used_objects");
  for (int i = used.Size(); i >= 1; --i)
    if (VekIPatternMappingTable_var(used[i])) objects.Append(used[i]);
  if (objects.Size()) return S_OK;
  return Fields().IsSet("Internally_used_objects") ? E_UNEXPECTED : E_FAIL;
}

HRESULT VekHlrView::AddInternally_used_objects(VekISpecObject* feature, unsigned char replace) {
  if (!feature) return E_INVALIDARG;
  VekISpecAttribute_var list = GetAttribute("Internally_used_objects");
  if (!list) return E_UNEXPECTED;
  if (replace) {
    // CleanPMT finds the tables to delete through this same list, so it has to run before the list
    // is unset.
    CleanPMT(1);
    list->Unset();
  }
  // A feature is listed once; adding it again gives S_FALSE and changes nothing.
  for (int i = list->GetListSize(); i >= 1; --i)
    if (feature->IsEqual(list->GetSpecObject(i))) return S_FALSE;
  return list->SetSpecObject(feature);
}

// ---- Links to 3D ----

// What an operator took from a 3D element that is gone goes, too.
static void RemoveLostGeometry(const VekISpecObject_var& viewOperator, bool update) {
  for (const VekISpecObject_var& element : VekFields(viewOperator).GetFeatures("ImportedGeomList")) {
    VekIDrwImportedGeometry_var imported = element;
    VekISpecObject_var connector = imported ? imported->GetConnector() : VekIConnector_var();
    // Without a connector nothing can tell whether the 3D element is gone, so the imported element
    // stays.
    if (!connector) continue;
    if (update && connector->Update() >= 0) connector->SetUpToDate(true);
    VekListPtrVekCell cells;
    VekCntrTopoUtilities::GetTopology(connector, cells);
    // No cells means that the connector no longer leads to any topology.
    if (!cells.Size()) VekDibProtectedServices::DeleteSpecAndConnection(element);
  }
}

void VekHlrView::CheckOperatorAssociativity(const VekISpecObject_var& view) {
  constexpr int kUpdatesReferences = 6420000;
  VekIGenerSpec_var spec = view;
  if (!spec) return;
  if (VekISpecObject_var section = spec->GetSection()) {
    // The references of a section are updated first from version 6420000 on. Those of a projection
    // are examined as they are.
    RemoveLostGeometry(section, GenVersion(1) >= kUpdatesReferences);
    VekFields fields(section);
    VekIDftLinkableObject_var sketch;
    if (fields.IsSet("NewLink3DSketch") &&
        FAILED(VekISection_var(section)->Get3DSketch(VekIDftLinkableObject::ClassId(), sketch.ReceiveAny())))
      fields.Unset("NewLink3DSketch");
  }
  if (VekISpecObject_var projection = spec->GetProjection()) RemoveLostGeometry(projection, false);
}

// States 1 and 3 become 2 and 4, so a second run returns S_FALSE. The state advances even when the
// list held no external link, and the result is then E_FAIL.
HRESULT VekHlrView::RunProductListMigrationProcess() {
  constexpr char kState[] = "PX1ToPX2Imported";  // odd: to be migrated
  int state = Fields().GetInteger(kState);
  if (state != 1 && state != 3) return S_FALSE;
  VekListValVekISpecObject_var links = Fields().GetFeatures("ProductList");
  HRESULT rc = E_FAIL;
  for (int i = links.Size(); i >= 1; --i)
    if (VekIDftGenExternalLink_var link = links[i]) {
      link->MigrateProductLink();
      rc = S_OK;
    }
  Fields().SetInteger(kState, state + 1);
  return rc;
}

// ---- Occluded items: deleted at the end of an update unless somebody asked to keep them ----

void VekHlrView::RemoveOccludedGenItems() {
  // SettleOccluded returns the items that stay. They are entered in provenance_ again, after its
  // record of occluded items has been cleared.
  provenance_.ClearOccluded();
  for (const VekIDrawItem_var& kept : results_.SettleOccluded()) provenance_.AddToAll(kept);
}

// Does nothing unless the view has the kind of result that IsAResultHRV accepts; the stabilizers
// then store their representation.
void VekHlrView::SaveApproximateResult() {
  if (FAILED(IsAResultHRV())) return;
  for (const VekBaseUnknown_var& stabilizer : results_.GetOthers(VekIDftHRVStabilizer::ClassName()))
    VekIDftHRVStabilizer_var(stabilizer)->StoreRep();
}

// ---- Removal ----

void VekHlrView::remove(int mode) {
  RemovePrivateData();
  VekIHlrView::Objects used;
  // The tables are collected while the feature can still be read, and they are deleted only in
  // mode 0.
  if (mode == 0 && SUCCEEDED(GetInternally_used_objects_ToDetroy(used)))
    for (const VekBaseUnknown_var& table : used)
      DeletePatternTable(table, "GEN_DRW_PMT : VekHlrView::remove -----> SUPPRESSION DE ");
  VekDrwHLRBuffer::ReleaseHLRMotorForView(this);
  // Disconnecting looks up the view, its make-up and its links, so it has to happen before the
  // base class removes the feature.
  RemoveConnection();
  VekSpecObjectExt::remove(mode);
  configUpdate_ = -1;
}

// Takes the child out of the view's own records and connections first and leaves the removal
// itself to the base class. Shapes and items are recorded separately in results_, hence the two
// tests.
void VekHlrView::Remove(const VekBaseUnknown_var& child, int mode) {
  VekIDrawItem_var item = child;
  if (VekIDrawShape_var(child)) results_.RemoveShape(child);
  if (item) {
    if (mode == 0) provenance_.RemoveFromAll(item);
    // This notification goes to the child itself, and only outside ClearResult. VekDelete further
    // down goes to the view instead and does not depend on noUserEvent_.
    if (!noUserEvent_ && !Switch::DRWNoDeleteUser)
      if (VekIModelEvents_var events = child) {
        VekDeleteUser notification(child);
        events->Dispatch(notification);
      }
    results_.RemoveItem(item);
    if (!noUserEvent_) {
      VekIGenerSpec_var spec = View();
      // Without a generation specification the mode counts as exact. In any other mode the mapping
      // table is left alone.
      int generationMode = VekDrwExactMode;
      if (spec) spec->GetGenerationMode(&generationMode);
      VekIGenItemMappingTable_var table =
          generationMode == VekDrwExactMode ? MappingTable() : VekIGenItemMappingTable_var();
      if (table) table->RemoveConnectionForChild(child);
    }
  }
  VekIDrwSubscriber_var subscriber = child;
  if (subscriber && subscriber->IsConnected()) subscriber->RemoveConnection();
  VekI2DGeoVisu_var shown = child;
  VekIModelEvents_var events = GetImpl(0);
  // Only a child that has a representation is announced, and this happens before the base class
  // removes it.
  if (shown && events && shown->GiveRep()) {
    VekDelete notification(child);
    events->Dispatch(notification);
  }
  VekSpecObjectExt::Remove(child, mode);
  configUpdate_ = -1;
}

// The stored extent came back with the rest. Storing a new one here would be a change of its own.
void VekHlrView::AfterUndoRedo() {
  RemovePrivateData();
  InitSearch(1);
  // Emptied once more after InitSearch, so that the next GetBox2D starts from the stored box.
  box2D_.reset();
  if (VekIDrwSubscriber_var changes = MappingTable()) changes->DoConnection();  // to the items that came back
}

// ---- Whom the view listens to ----

HRESULT VekHlrView::DoConnection() {
  // Repeated calls are allowed: the listeners are fetched only while they are missing, and the
  // make-up is observed once. When no make-up is found, observesMakeUp_ stays false and the next
  // call tries again.
  if (!repModeListener_)
    VekDftGenListenerServices::VekGetDftGenRepModeSwitchListener(repModeListener_.Receive());
  if (!linksListener_) VekDftGenListenerServices::VekGetDftGenViewLinksListener(linksListener_.Receive());
  for (const VekIDftGenListener_var& listener : {repModeListener_, linksListener_})
    if (listener) listener->AddObserver(GetImpl(0));
  if (observesMakeUp_) return S_OK;
  VekIDftVMUObservable_var makeUp = VekFindViewMakeUp(View());
  VekIDftVMUObserver_var observer = GetImpl(0);
  if (makeUp && observer) {
    makeUp->AddObserver(observer);
    observesMakeUp_ = true;
  }
  return S_OK;
}

HRESULT VekHlrView::RemoveConnection() {
  // The loop takes pointers because it empties the members themselves. Each one is null before
  // RemoveObserver is called, so a nested call finds nothing left to release, and DoConnection
  // fetches the listener anew.
  for (VekIDftGenListener_var* listener : {&repModeListener_, &linksListener_})
    if (VekIDftGenListener_var held = std::exchange(*listener, nullptr)) held->RemoveObserver(GetImpl(0));
  if (std::exchange(observesMakeUp_, false)) {
    VekIDftVMUObservable_var makeUp = VekFindViewMakeUp(View());
    if (makeUp) makeUp->RemoveObserver(VekIDftVMUObserver_var(GetImpl(0)));
  }
  VekIDftGenViewLinks_var links;
  if (SUCCEEDED(GetViewLinks(links.Receive()))) links->ResetCache();
  configUpdate_ = -1;
  return S_OK;
}
