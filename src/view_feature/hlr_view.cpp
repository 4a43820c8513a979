/*
 * Rebuilds the generated drawing of a view when it is out of date, and answers which drawn items
 * come from which 3D object. BeginUpdate opens an update, Update tests the state and rebuilds
 * through the base class, the Add methods fill the result lists and provenance tables, and
 * EndUpdate closes the update and hands its errors on for keeping. The searches then read those
 * tables, or the raster results when the view is a raster one. Deletions share noUserEvent_, which
 * tells the program's own removals from those of a user. RemovePrivateData drops the caches behind
 * all this.
 */
#include "view_feature/hlr_view.h"

#include "computation/engine_buffer.h"
#include "interfaces/mapping.h"
#include "links/navigation_services.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/views.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"
#include "view_feature/update.h"
#include "view_feature/update_operators.h"
#include "visualisation/notifications.h"

// A conversion such as VekIDrwSubscriber_var from GetImpl(0) asks the component for an interface.
// These lines name the ones this extension answers, so an interface added to the class needs its
// line here too.
VEK_EXTENSION(VekHlrView, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrView, VekIHlrView)
VEK_ANSWERS(VekHlrView, VekIHlrViewLists)
VEK_ANSWERS(VekHlrView, VekIDftGenHlrViewInternal)
VEK_ANSWERS(VekHlrView, VekIDftGenUpdateErrorLog)
VEK_ANSWERS(VekHlrView, VekIDrwSubscriber)
VEK_ANSWERS(VekHlrView, VekIDrwUndoRedo)
VEK_ANSWERS(VekHlrView, VekINavigateObject)
VEK_ANSWERS(VekHlrView, VekISpecObject)
VEK_ANSWERS(VekHlrView, LifeCycleObject)

VekHlrView::VekHlrView() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekHlrView::VekHlrView");
}
VekHlrView::~VekHlrView() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekHlrView::~VekHlrView");
}

// ---- The feature's life ----

// Nothing that is saved changes here, but for hidden items that nobody asked to keep.
void VekHlrView::RemovePrivateData() {
  // Has to come before results_.Forget() below: provenance_ works on results_ by reference and
  // needs the lists while they are still filled.
  provenance_.SettleOccluded();
  extent_.Forget();
  // Listeners hear of the coming change before the tables, links and results are dropped.
  if (VekIModelEvents_var events = GetImpl(0)) {
    VekHlrViewNotifPreUpdate notification(GetImpl(0));
    events->Dispatch(notification);
  }
  RemoveHashTable(1);
  properties_.ForgetProducts();
  links_.Forget();
  results_.Forget();
  placements_.Forget();
  // An empty optional, unlike an empty list, makes ProvenanceInfos() ask the manager again.
  provenanceInfos_.reset();
  style_.Forget();
  // Zero stands for no mark, so GetMarkedIdentifier fails until the view is marked anew.
  markedIdentifier_ = 0;
}

// Accepts an empty handle, so callers can pass a feature that may not exist without testing it
// first.
static void Disconnect(const VekIDrwSubscriber_var& subscriber) {
  if (subscriber) subscriber->RemoveConnection();
}

// Only mode 1 passes false to extent_.Clear; mode 0 or 2, for example, passes true.
void VekHlrView::ClearResult(int mode) {
  const VekFields fields = Fields();
  extent_.Clear(mode != 1);
  // While this is set, RemoveItem sends no VekDeleteUser and leaves the change table alone, so
  // clearing a result is not recorded as the user's work.
  noUserEvent_ = 1;
  // Both tables are disconnected before the geometry goes, so that they no longer follow the items
  // being taken away.
  Disconnect(fields.GetFeature("GMETable"));
  Disconnect(fields.GetFeature("DrwSRMT"));
  if (fields.IsSet("GeneratedGeometry")) {
    UpdateProbe probe("Clean");
    // The caches refer to the generated items, so they are dropped before the attribute that holds
    // the items is unset. A view without geometry skips both steps.
    RemovePrivateData();
    fields.Unset("GeneratedGeometry");
  }
  fields.Unset("OtherGeneratedObjects");
  noUserEvent_ = 0;
}

// Lets go of caches, motor and subscriptions while the feature still exists; the base class
// removes it only after that. Mode 0 alone also deletes the pattern tables.
void VekHlrView::remove(int mode) {
  RemovePrivateData();
  if (mode == 0) DeletePatternTables(GetImpl(0));
  VekDrwHLRBuffer::ReleaseHLRMotorForView(this);
  RemoveConnection();
  VekSpecObjectExt::remove(mode);
  configUpdate_ = -1;
}

// Takes an item out of whatever refers to it: the occluded items first, then with mode 0 every
// provenance table, then the result lists. The change table comes last, and only for a user's
// deletion in an exact view.
void VekHlrView::RemoveItem(const VekIDrawItem_var& item, int mode) {
  provenance_.RemoveOccluded(item);
  if (mode == 0) provenance_.RemoveFromAll(item);
  // The notification goes out while the item is still in the result lists, and only when the
  // deletion is not the program's own.
  if (!noUserEvent_ && !Switch::DRWNoDeleteUser)
    if (VekIModelEvents_var events = item) {
      VekDeleteUser notification(item);
      events->Dispatch(notification);
    }
  results_.RemoveItem(item);
  // During an update or a ClearResult the change table must not lose its connections to an item
  // that is merely being regenerated.
  if (noUserEvent_) return;
  VekIGenerSpec_var spec = View();
  // Stays exact when there is no view or it gives no mode, so the change table is then still
  // cleaned.
  int generationMode = VekDrwExactMode;
  if (spec) spec->GetGenerationMode(&generationMode);
  VekIGenItemMappingTable_var changes = Fields().GetFeature("GMETable");
  if (changes && generationMode == VekDrwExactMode) changes->RemoveConnectionForChild(item);
}

// Sorts a child by the interfaces it answers. The tests are not exclusive: a child that is both an
// item and a subscriber goes through both branches before the base class removes it.
void VekHlrView::Remove(const VekBaseUnknown_var& child, int mode) {
  if (VekIDftDelegatedDelete_var rasterLine = child) {  // no feature of its own
    // Such a child carries out its own deletion, so none of the steps below, the base class's
    // Remove included, runs for it.
    rasterLine->Delete();
    return;
  }
  if (VekIDrawShape_var area = child) {
    const VekIGenItemMappingTable_var changes = Fields().GetFeature("GMETable");
    // The null second argument records that the area is gone with nothing in its place. This
    // happens before the shape leaves the result lists.
    if (changes && !noUserEvent_ && !Switch::DRWNoDeleteUser) changes->RecordChangeOfArea(area, nullptr);
    results_.RemoveShape(child);
  }
  if (VekIDrawItem_var item = child) RemoveItem(item, mode);
  VekIDrwSubscriber_var subscriber = child;
  if (subscriber && subscriber->IsConnected()) subscriber->RemoveConnection();
  VekI2DGeoVisu_var shown = child;
  VekIModelEvents_var events = GetImpl(0);
  // Only a child that has a representation on screen needs the notification that takes it off.
  if (shown && events && shown->GiveRep()) {
    VekDelete notification(child);
    events->Dispatch(notification);
  }
  VekSpecObjectExt::Remove(child, mode);
  // Makes GetConfigUpdate read its attribute again instead of answering from the cached value.
  configUpdate_ = -1;
}

// The stored extent came back with the rest. Storing a new one here would be a change of its own.
void VekHlrView::AfterUndoRedo() {
  // The caches still describe the state before the undo or redo, so they go before anything is
  // read or connected again.
  RemovePrivateData();
  InitSearch(1);
  extent_.Forget();
  VekIDrwSubscriber_var changes = Fields().GetFeature("GMETable");
  if (changes) changes->DoConnection();  // to the items that came back
}

// Ends what DoConnection began and empties the cache of the view links. It answers S_OK even when
// the view has no links feature, since there is then no cache to reset.
HRESULT VekHlrView::RemoveConnection() {
  subscriptions_.End(GetImpl(0));
  VekIDftGenViewLinks_var links;
  if (SUCCEEDED(GetViewLinks(links.Receive()))) links->ResetCache();
  configUpdate_ = -1;
  return S_OK;
}

// ---- Update ----

int VekHlrView::Build() {
  // Gives BuildView the feature together with the objects that hold results, links, provenance,
  // style, properties, status and errors. placements_ and extent_ are not among them.
  return BuildView({GetImpl(0), results_, links_, provenance_, style_, properties_, status_, errors_});
}

// Asks whether the view is up to date, lets the operators follow the model, and rebuilds if either
// step calls for it. A view that tests as current is still rebuilt when UpdateOperators reports a
// change. The answer is 0 when nothing was rebuilt.
int VekHlrView::Update(const VekBaseUnknown_var& context) {
  noUserEvent_ = 1;
  // The destructor lowers the flag on every way out, including the rethrow below. Otherwise later
  // deletions by the user would pass as the program's own.
  struct Reset {
    int& flag;
    ~Reset() { flag = 0; }
  } reset{noUserEvent_};
  // Asked first: an operator that has followed the model no longer knows that it had to.
  bool isUpToDate = IsUpToDate(context);
  std::vector<VekDrwViewUpdateError_var> warnings;
  // The tests stop at the first false one, so in a light update, or where updating is not allowed,
  // the operators are not run at all.
  if (!status_.IsLight() && AllowUpdate() && UpdateOperators(View(), context, warnings)) isUpToDate = false;
  int answer = 0;
  if (!isUpToDate) try {
      MarkForRebuild();
      answer = VekSpecObjectExt::Update(context);
    } catch (const VekErrorPtr<VekError>&) {
      Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekHlrView::Update -----> Erreur, ou en est le model???");
      // The error is only traced here; the caller has to handle it. The collected warnings are not
      // added in that case.
      throw;
    }
  // AddError takes them only between BeginUpdate and EndUpdate; outside of that it answers S_FALSE
  // and they are dropped.
  for (const VekDrwViewUpdateError_var& warning : warnings) AddError(warning);
  return answer;
}

// Marks the view as updated and computes nothing.
HRESULT VekHlrView::UpdateLigth() {
  // With this flag up, Update leaves the operators alone.
  status_.SetLight(true);
  VekIDrwLock_var lock = View();
  bool locked = false;
  // A locked view goes straight to the base class, past the test of its state and past
  // MarkForRebuild. Any other view takes the normal way.
  if (lock && SUCCEEDED(lock->IsLocked("", locked)) && locked)
    VekSpecObjectExt::Update(nullptr);
  else
    Update(nullptr);
  status_.SetLight(false);
  // An answer remembered during the light pass says nothing about the real result, so the next
  // question has to be worked out afresh.
  status_.ForgetAnswer();
  return E_FAIL;
}

// Hands status_ the full test as a callable rather than its outcome, so that status_ can decide
// whether the costly part has to run.
bool VekHlrView::IsUpToDate(const VekBaseUnknown_var& context) {
  auto findOut = [&] {
    // The base class and the stamps of the result are asked first; one negative answer spares the
    // checks below.
    if (!VekSpecObjectExt::IsUpToDate(context) || !IsResultUpToDate(GetImpl(0))) return false;
    // An unreadable raster counts as out of date only where an update is allowed to replace it.
    if (AllowUpdate() && !results_.CanReadRaster()) return false;
    const VekListValVekISpecObject_var operators = Fields().GetFeatures("In_Objects");
    // With no operators at all, all_of is true, so an empty list leaves the view up to date.
    return std::all_of(operators.begin(), operators.end(),
                       [&](const VekISpecObject_var& one) { return one->IsUpToDate(context); });
  };
  return status_.IsUpToDate(findOut, [&] {
    VekIDftComponentWithGVS_var styled = GetImpl(0);
    // A view that is not styled this way gives the constant stamp 0, which therefore never signals
    // a change of style.
    return styled ? styled->GetGVSTimeStamp() : 0;
  });
}

void VekHlrView::SetUpToDate(bool upToDate) {
  VekSpecObjectExt::SetUpToDate(upToDate);
  // True is stored as unknown and not as a positive answer, so the next IsUpToDate has to test.
  // False can be kept as it is.
  status_.SetAnswer(upToDate ? UpdateStatus::kUnknown : UpdateStatus::kOutOfDate);
}

// Opens a period of many status questions, in which stamps are kept and the status buffer is
// active. ReleaseStatusCache must close it. Answers from before are forgotten, and the result code
// is that of KeepStamps alone.
HRESULT VekHlrView::InitStatusCache() {
  HRESULT rc = KeepStamps(GetImpl(0), true);
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ActivateBuffer(VekDrwStatusTestBuffer);
  status_.ForgetAnswer();
  return rc;
}
HRESULT VekHlrView::ReleaseStatusCache() {
  HRESULT rc = KeepStamps(GetImpl(0), false);
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ResetAndReleaseAllBuffer(VekDrwStatusTestBuffer);
  // The data of the links is dropped with the buffer, so that nothing read during the period
  // outlives it.
  links_.ResetData();
  status_.ForgetAnswer();
  return rc;
}

int VekHlrView::GetConfigUpdate() {
  // -1 means not read yet. An attribute value of 0 is kept as 0 and not read again until remove,
  // Remove or RemoveConnection sets -1.
  if (configUpdate_ == -1)
    configUpdate_ = Switch::DRW_NoCIDUpdate ? 1 : Fields().GetInteger("CreationOriginConfig");
  return configUpdate_;
}

HRESULT VekHlrView::BeginUpdate() {
  // From here until EndUpdate, Updating() is true and AddError accepts errors.
  status_.Begin();
  bracket_.Begin(GetImpl(0));
  // The switch decides whether the occluded items of the previous update are kept.
  results_.ResetOccluded(bool(Switch::DRW_KeepOccludedGenItems));
  style_.Refresh();
  Fields().Remove(kFailure);  // a view that failed is computed again; else what kept it from that is over
  return S_OK;
}

// Closes what BeginUpdate opened. The style is refreshed only after status_.End(), when the view
// no longer counts as updating.
HRESULT VekHlrView::EndUpdate() {
  status_.End();
  style_.Refresh();
  bracket_.End(GetImpl(0));
  // Passes the collected errors to the errors manager, from which GetPossibleGenerationErrors
  // reads them after the update.
  if (VekIDftViewErrorsMng_var kept = GetImpl(0)) errors_.KeepIn(*kept);
  return S_OK;
}

// ---- The result ----

void VekHlrView::AddDrawItem(const VekIDrawItem_var& item) {
  if (!item) return;
  results_.AddItem(item);
  // Keeps the provenance tables in step with the list, so that searches find the new item.
  // RemoveItem with mode 0 is the counterpart.
  provenance_.AddToAll(item);
}

// A null item is E_INVALIDARG; E_FAIL means that results_ did not accept the item.
HRESULT VekHlrView::PersistOccludedDrawItem(const VekIDrawItem_var& item) {
  if (!item) return E_INVALIDARG;
  return results_.PersistOccluded(item) ? S_OK : E_FAIL;
}

void VekHlrView::AddDrawShape(const VekIDrawShape_var& shape, VekIDftLinkableObject* object,
                              unsigned char noTableSearch) {
  if (!shape) return;
  results_.AddShape(shape);
  shape->SetLinkableObject(object, noTableSearch);
}

// The source list counts from 1 and the new one from 0: three objects with i from 1 to 3 go to
// positions 0 to 2. The reference to the list passes to the caller.
static HRESULT GiveList(const VekIHlrView::Objects& objects, VekIUnknownList** out) {
  VekIUnknownList_var list = new VekIUnknownListImpl;
  for (int i = 1; i <= objects.Size(); ++i) list->Add(i - 1, objects[i]);
  return list.GiveTo(out);
}
HRESULT VekHlrView::GetHRVStabilizerList(VekIUnknownList** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  const VekIHlrView::Objects stabilizers = results_.GetStabilizers();
  // No stabilizer at all is a failure with a null list here, while the variant for a product hands
  // out an empty list.
  return stabilizers.Size() ? GiveList(stabilizers, out) : E_FAIL;
}
HRESULT VekHlrView::GetHRVStabilizerListFromProduct(VekIUnknownList** out, VekIProduct* product) {
  return out && product ? GiveList(results_.GetStabilizers(product), out) : E_INVALIDARG;
}

HRESULT VekHlrView::GetListOfSeenRepInstances(VekListValVekIDftLinkableObject_var& instances) {
  const ExternalLinks::Links seen = links_.GetInstances();
  instances.Append(seen);
  // Counts what the view has seen and not the caller's list, which may have held entries before
  // and is only appended to.
  return seen.Size() ? S_OK : E_FAIL;
}
HRESULT VekHlrView::GetListOfSeenProduct(VekIHlrView::Objects& products) {
  if (!links_.GetInstances().Size()) return E_FAIL;
  links_.AppendProducts(products);
  return products.Size() ? S_OK : E_FAIL;
}

// ---- Provenance ----

HRESULT VekHlrView::RemoveHashTable(int all) {
  provenance_.Clear(all != 0);
  // properties_ looks things up through provenance_, so its results are dropped whatever the value
  // of all.
  properties_.Forget();
  return S_OK;
}

// The view keeps them among the informations of applications.
VekListValVekIDftGenProvenanceInfoInternal_var& VekHlrView::ProvenanceInfos() {
  if (provenanceInfos_) return *provenanceInfos_;
  // Created before the manager is asked. If there is no manager, the empty list stays and the
  // question is not repeated on each call.
  provenanceInfos_.emplace();
  VekIDftGenApplicativeInfoMgr_var manager;
  VekListValVekIDftGenPersistentApplicativeInfo_var* infos = nullptr;
  if (SUCCEEDED(GetApplicativeInfoMgr(manager.Receive())) && manager) manager->GetGenericInfos(&infos);
  // The list belongs to the caller of GetGenericInfos, and this frees it on every way out.
  const std::unique_ptr<VekListValVekIDftGenPersistentApplicativeInfo_var> owned(infos);
  // The container also holds informations of other kinds; for these the conversion gives an empty
  // handle and they are passed over.
  if (infos)
    for (const VekIDftGenProvenanceInfoInternal_var info : *infos)
      if (info) provenanceInfos_->Append(info);
  return *provenanceInfos_;
}

// Finds the information of a feature or creates it, so a second call with the same feature gets
// the one made by the first.
HRESULT VekHlrView::GetProvenanceBySpecObject(const VekISpecObject_var& feature,
                                              VekIDftGenProvenanceInfoInternal_var& info) {
  if (!feature) return E_INVALIDARG;
  for (const VekIDftGenProvenanceInfoInternal_var& known : ProvenanceInfos()) {
    VekISpecObject_var object;
    // An information whose object can no longer be read cannot match and is skipped; it does not
    // end the search.
    if (FAILED(known->GetProvenanceObject(object)) || !feature->IsEqual(object)) continue;
    info = known;
    return S_OK;
  }
  VekIDrwHLREltFactory_var factory = GetImpl(0);
  VekIDftGenProvenanceInfoInternal_var made =
      factory ? factory->CreateProvenanceInfo(feature) : VekIDftGenProvenanceInfoInternal_var();
  if (!made) return E_FAIL;
  // Without this the next call would not find the new information and would create a second one.
  ProvenanceInfos().Append(made);
  info = made;
  return S_OK;
}
HRESULT VekHlrView::GetAllProvenanceInfo(VekListValVekIDftGenProvenanceInfoInternal_var& infos) {
  // An empty list counts as a failure, and the caller's list then stays as it was.
  if (!ProvenanceInfos().Size()) return E_FAIL;
  infos.Append(ProvenanceInfos());
  return S_OK;
}

// ---- Searches ----

void VekHlrView::InitSearch(int) {
  // Only a raster view drops its tables before a search; those of an exact view stay valid. The
  // argument has no influence.
  if (results_.IsRaster()) RemoveHashTable(1);
}

// Either argument may be missing, but not both. Geometries without a context are searched
// everywhere, a context without geometries gives the items of that instance.
VekHlrView::Items VekHlrView::SearchListDrawItem(VekListPtrVekGeometry* geometries,
                                                 const VekIDftLinkableObject_var& context) {
  if (!geometries && !context) return {};
  if (results_.IsRaster()) {
    // Raster results are read only from a view that is up to date. Post-processing goes past this
    // test, as the view is still being finished then.
    if (!status_.IsPostProcessing() && !IsUpToDate(nullptr)) return {};
    return results_.FindRasterItems(geometries ? *geometries : VekListPtrVekGeometry(), context);
  }
  return geometries ? provenance_.Find(*geometries, context) : provenance_.FindFromInstance(context);
}

// Without a product the cell is searched with no context. With one, each place of the product is
// searched in turn and the finds are joined: three places mean three searches, and no places mean
// an empty list.
static VekHlrView::Items FromCell(VekHlrView& view, VekGeometry* cell, const VekIPrdObject_var& product) {
  VekHlrView::Items items;
  if (!cell) return items;
  VekListPtrVekGeometry cells = {cell};
  if (!product) return view.SearchListDrawItem(&cells, nullptr);
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, VekIProduct_var(product), nullptr, link.Receive());
  for (const VekIDftLinkableObject_var& place : VekDftGenNavigationServices::ListPlacesOfItems(link))
    items.Append(view.SearchListDrawItem(&cells, place));
  return items;
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromFace(const VekFace_var& face,
                                                         const VekIProduct_var& product) {
  return FromCell(*this, face, product);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromEdge(const VekEdge_var& edge,
                                                         const VekIProduct_var& product) {
  return FromCell(*this, edge, product);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromVertex(const VekVertex_var& vertex,
                                                           const VekIProduct_var& product) {
  return FromCell(*this, vertex, product);
}

VekHlrView::Items VekHlrView::SearchListDrawItemFromBody(const VekBody_var& body,
                                                         const VekIDftLinkableObject_var& context) {
  // A raster view has no body table to ask, so it gives an empty list, as it does for faces of an
  // element and for occluded items.
  return !body || results_.IsRaster() ? Items() : provenance_.FindFromBody(body, context);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromFBRep(const VekBaseUnknown_var& element,
                                                          const VekBaseUnknown_var&,
                                                          const VekBaseUnknown_var&) {
  VekListPtrVekFace faces;
  // The element is first broken down into its faces, and the search runs on these. The two unnamed
  // arguments are not used.
  if (results_.IsRaster() || FAILED(VekCntrTopoUtilities::GetFacesFromElem(element, 0, faces))) return {};
  return provenance_.FindFromFaces(faces);
}

// The caller owns the new list and has to delete it. Null means that nothing was found, so a list
// that is returned is not empty.
static VekHlrView::Items* NewListOrNull(VekHlrView::Items items) {
  return items.Size() ? new VekHlrView::Items(std::move(items)) : nullptr;
}
VekHlrView::Items* VekHlrView::SearchListDrawItemFromFeature(const VekISpecObject_var& feature) {
  return feature ? NewListOrNull(provenance_.FindFromFeature(feature)) : nullptr;
}
// Items point at the stabilizer of the thread that they draw.
VekHlrView::Items* VekHlrView::SearchListDrawItemFromThreadStabilizer(const VekISpecObject_var& stabilizer) {
  VekISpecAttrAccess_var access = stabilizer;
  VekListValVekBaseUnknown_var pointing;
  Items items;
  // Any kind of object may point at the stabilizer; only those that are drawn items are taken.
  if (access && SUCCEEDED(access->ListPointingObjects(VekIEarlySpec::ClassName(), pointing)))
    for (const VekBaseUnknown_var& object : pointing)
      if (VekIDrawItem_var item = object) items.Append(item);
  return NewListOrNull(std::move(items));
}

VekHlrView::Items VekHlrView::SearchListOccludedDrawItem(VekGeometry* geometry,
                                                         const VekIDftLinkableObject_var& context) {
  return results_.IsRaster() ? Items() : provenance_.FindOccluded(geometry, context);
}
VekHlrView::Items VekHlrView::SearchListOccludedDrawItemFromFeature(
    const VekISpecObject_var& feature, const VekIDftLinkableObject_var& context) {
  return results_.IsRaster() ? Items() : provenance_.FindOccluded(feature, context);
}
VekHlrView::Items VekHlrView::SearchListOccludedAndVisibleDrawItem(VekGeometry* geometry,
                                                                   const VekIDftLinkableObject_var& context) {
  Items items = SearchListOccludedDrawItem(geometry, context);
  VekListPtrVekGeometry geometries = {geometry};
  // The list holds one null pointer when geometry is null, yet its address is not null, so
  // SearchListDrawItem would not stop it. Occluded items come first in the joined list.
  if (geometry) items.Append(SearchListDrawItem(&geometries, context));
  return items;
}

// ---- What hangs on the feature ----

HRESULT VekHlrView::Get3DMgt(const IID& iid, void** manager) {
  // Every interface but the SR manager is looked for on the change table, and QueryInterface then
  // decides whether it is really there.
  const char* holder = iid == VekIDftGenSRMgr::ClassId() ? "DrwSRMT" : "GMETable";
  VekISpecObject_var table = Fields().GetFeature(holder);
  return table && SUCCEEDED(table->QueryInterface(iid, manager)) ? S_OK : E_FAIL;
}
HRESULT VekHlrView::GetViewLinks(VekIDftGenViewLinks** links) {
  if (!links) return E_INVALIDARG;
  *links = nullptr;
  VekISpecObject_var holder = Fields().GetFeature("ViewLinks");
  return holder ? VekIDftGenViewLinks_var(holder).GiveTo(links) : E_UNEXPECTED;
}
HRESULT VekHlrView::GetApplicativeInfoMgr(VekIDftGenApplicativeInfoMgr** manager) {
  VekIDftGenApplicativeInfoMgr_var container = Fields().GetFeature("ApplicativeInfoContainer");
  return container ? container.GiveTo(manager) : E_FAIL;
}

// ---- Errors ----

HRESULT VekHlrView::AddError(VekDrwViewUpdateError* error) {
  VekDrwViewUpdateError_var held = error;
  if (!held) return E_INVALIDARG;
  // S_FALSE passes a SUCCEEDED test, so a caller outside an update is not disturbed, but the error
  // is not kept.
  if (!status_.IsUpdating()) return S_FALSE;
  errors_.Add(held);
  return S_OK;
}
// Reads what an earlier update left in the attributes, unlike GetNbError, which counts the
// collected errors in errors_.
VekDrwViewError* VekHlrView::GetPossibleGenerationError() {
  VekIDftViewErrorsMng_var kept = GetImpl(0);
  return kept ? kept->GetErrorFromAttributes() : nullptr;
}
HRESULT VekHlrView::GetPossibleGenerationErrors(VekListPtr<VekDrwViewError>& errors, int& lost) {
  VekIDftViewErrorsMng_var kept = GetImpl(0);
  if (!kept) return E_FAIL;
  kept->GetErrors(errors, lost);
  return S_OK;
}

// ---- Boxes ----

// Boxes come as new ones.
template <class Drafting, class Math>
static HRESULT Answer(Drafting* made, Math* out) {
  // Takes ownership before any test, so the new box is also freed when the caller gave no place
  // for the answer.
  std::unique_ptr<Drafting> box(made);
  if (!box || !out) return E_FAIL;
  *out = *box;
  return S_OK;
}
HRESULT VekHlrView::GetBox2D(VekMathBox2D* box) {
  return Answer(GetBox2D(), box);
}
HRESULT VekHlrView::GetBox3D(VekMathBox* box) {
  return Answer(GetBox3D(), box);
}

// ---- Settings ----

HRESULT VekHlrView::GetVersionStreamHpt(int& version) {
  version = Fields().GetInteger("VersionStreamHpt");
  return S_OK;
}
HRESULT VekHlrView::SetVersionStreamHpt(int version) {
  return Fields().SetInteger("VersionStreamHpt", version);
}

HRESULT VekHlrView::GetGenShapeOVPmode(int& mode) {
  mode = Fields().GetInteger("DrwGenShapeOVPK2Mode");
  // The mode is written in either case; only the result code tells a stored value from a missing
  // attribute.
  return Fields().Has("DrwGenShapeOVPK2Mode") ? S_OK : E_FAIL;
}
HRESULT VekHlrView::SetGenShapeOVPmode(int mode) {
  // Under the switch nothing is written, but the answer is still S_OK, so callers carry on as
  // usual.
  return Switch::DRW_GenShapeNOOverloadPropMode ? S_OK : Fields().SetInteger("DrwGenShapeOVPK2Mode", mode);
}

bool VekHlrView::GetGenShapesOnBodiesMode() {
  // Either attribute is enough.
  return Fields().GetBoolean("TechnoFeatureLinksOnBodies") || Fields().GetInteger("PX1ToPX2Imported") != 0;
}

static constexpr char kFrom2DLayout[] = "ViewFrom3DParameter";

HRESULT VekHlrView::GetGenerateGeometryFrom2DLView(unsigned char& generate) {
  // The answer is 1 even when the attribute is missing and E_FAIL comes back.
  generate = 1;
  if (!Fields().Has(kFrom2DLayout)) {
    VekAssertionFailed("BOOL IS FALSE", "Attribut non present sur la HLRView", __FILE__, __LINE__);
    return E_FAIL;
  }
  generate = Fields().GetInteger(kFrom2DLayout, 1) != 0;
  return S_OK;
}
HRESULT VekHlrView::SetGenerateGeometryFrom2DLView(unsigned char generate) {
  bool known = Fields().Has(kFrom2DLayout);
  if (known) {
    VekIGenerSpec_var spec = View();
    bool follows = false;
    // Where the view follows the settings of its style, they are applied first, so that the value
    // written next is the one that stays.
    if (spec && SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(spec, follows)) && follows)
      spec->InitializeFromSettings(1);
    // Stores 0 or 1 only: an argument of 255 becomes 1.
    Fields().SetInteger(kFrom2DLayout, generate ? 1 : 0);
  } else {
    VekAssertionFailed("BOOL IS FALSE", "Attribut non present sur la HLRView", __FILE__, __LINE__);
  }
  // Reached with and without the attribute, so a forced occlusion detection ends in both cases.
  Fields().SetBoolean("DrwForceHLROcclusionDetection", false);
  return known ? S_OK : E_FAIL;
}

HRESULT VekHlrView::GetGPSName(VekUnicodeString* name) {
  // The style is told whether an update is running, since the name may be asked for in the middle
  // of one.
  return name ? style_.GetName(*name, Updating()) : E_INVALIDARG;
}
HRESULT VekHlrView::SetGPSName(const VekUnicodeString* name, unsigned char) {
  return name ? style_.Apply(*name) : E_INVALIDARG;
}

HRESULT VekHlrView::MarkWithIdentifier(int identifier) {
  // Zero is refused because it stands for no mark. After 7 and then 0, the second call fails and
  // the mark is still 7.
  if (identifier) markedIdentifier_ = identifier;
  return identifier ? S_OK : E_FAIL;
}
HRESULT VekHlrView::GetMarkedIdentifier(int& identifier) {
  if (!markedIdentifier_) return E_FAIL;
  identifier = markedIdentifier_;
  return S_OK;
}
