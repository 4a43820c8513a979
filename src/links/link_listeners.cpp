/*
 * Passes events of the session on to the views that observe them, so that they drop cached data
 * which no longer holds. Observers register with a listener, which starts listening for the first
 * of them and stops after the last has gone. One listener reacts to solved and rerouted view
 * links, the other to changes of the loading mode. Both hand a small function to TellObservers,
 * which runs it for each observer, and that function decides whether the observer is concerned.
 * One shared instance of each is handed out by the services at the end.
 */
#include "links/link_listeners.h"

#include <cstring>

#include "interfaces/early_objects.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/services.h"
#include "platform/products/structure.h"
#include "platform/runtime/object_services.h"

VEK_EXTENSION(VekDftGenListenerAdpt, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenRepRefModeSwitchListener, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenRepRefModeSwitchListener, VekIDftGenListener)
VEK_EXTENSION(VekDftGenViewLinksListener, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenViewLinksListenerExt, VekDataExtension, "VekDftGenViewLinksListener")
VEK_ANSWERS(VekDftGenViewLinksListenerExt, VekIDftGenListener)

// ---- Observers ----

HRESULT VekDftGenListenerAdpt::AddObserver(VekBaseUnknown* observer) {
  if (!observer) return E_INVALIDARG;
  // The observable outlives its last observer, so its existence alone does not show that listening
  // is on. Both cases, none yet and one that is empty, have to start it.
  if (!observable_ || !observable_->HasListeners()) StartListening();
  if (!observable_) observable_ = new VekDbiObservable(GetMetaObject()->GetName());
  observable_->AddListener(observer);
  return S_OK;
}
HRESULT VekDftGenListenerAdpt::RemoveObserver(VekBaseUnknown* observer) {
  if (!observer) return E_INVALIDARG;
  if (!observable_) return E_FAIL;
  HRESULT rc = observable_->RemoveListener(observer);
  // Must come after the removal, as only then does the count show whether anybody is left.
  if (!observable_->HasListeners()) StopListening();
  return rc;
}
HRESULT VekDftGenListenerAdpt::GetObservableServices(VekDbiObservable*& observable) {
  // Fails when nobody observes, which lets TellObservers return before it sets up a call.
  return observable_ && observable_->HasListeners() ? observable_.GiveTo(&observable) : E_FAIL;
}

// Calls the function for each observer.
template <class Function>
class ForEachObserver : public VekDbiInvokeOperation {
 public:
  explicit ForEachObserver(Function function) : function_(std::move(function)) {}
  // The return value of the passed function is not used, so an observer cannot report a failure
  // through it.
  HRESULT Invoke(VekBaseUnknown* client) override {
    if (!client) return E_INVALIDARG;
    function_(client);
    return S_OK;
  }

 private:
  Function function_;
};
template <class Function>
static void TellObservers(const VekIDftGenListener_var& listener, Function function) {
  VekDbiObservable* found = nullptr;
  if (!listener || FAILED(listener->GetObservableServices(found))) return;
  // The handle takes over the reference that came with the pointer and holds the observable until
  // all observers have been called.
  VekDbiObservable_var observable;
  *observable.Receive() = found;
  ForEachObserver<Function> call(std::move(function));
  observable->InvokeClients(&call);
}

// ---- References of views ----

static constexpr char kReference[] = "RefElt", kLinksType[] = "DrwGenViewLinks";

HRESULT VekDftGenViewLinksListenerExt::StartListening() {
  // The extension only registers; the object it extends is the one that receives the link events,
  // so that object must be a VekOsmLinkListener.
  VekOsmSession::RegisterExternalLinkListener(VekSysDynamicCast<VekOsmLinkListener>(GetImpl(0)), "",
                                              kLinksType, kReference);
  return S_OK;
}
HRESULT VekDftGenViewLinksListenerExt::StopListening() {
  // Takes the same object, type and attribute as the registration above. A change to one of the
  // two calls has to be made in the other as well.
  VekOsmSession::UnregisterExternalLinkListener(VekSysDynamicCast<VekOsmLinkListener>(GetImpl(0)), "",
                                                kLinksType, kReference);
  return S_OK;
}

// The view that owns the links, when it is the observer.
static VekISpecObject_var OwnerAmong(VekBaseUnknown* observer, const VekISpecObject_var& links) {
  VekISpecObject_var owner = links ? links->GetFather() : VekISpecObject_var();
  // An event reaches all observers, and this comparison picks out the one whose links are
  // affected. For the rest the null result ends the handling.
  return owner && owner->IsEqual(observer) ? owner : VekISpecObject_var();
}
static void ForgetResolvedLinks(const VekISpecObject_var& links) {
  if (VekIDftGenViewLinks_var viewLinks = links) viewLinks->ResetCache();
}

void VekDftGenViewLinksListener::OnLinkSolved(VekOsmLinkEvent& event) {
  TellObservers(this, [links = event.GetFeature()](VekBaseUnknown* observer) {
    VekISpecObject_var owner = OwnerAmong(observer, links);
    if (!owner) return;
    // The cached links are dropped before the tree is redrawn, so the redraw cannot be served from
    // the old ones.
    ForgetResolvedLinks(links);
    // Only an owner with this interface has its state forced; the cache and the tree are dealt
    // with for any owner.
    if (VekIHlrView_var view = owner) view->ForceUTDSt(-1);
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(owner->GetFather());
  });
}

void VekDftGenViewLinksListener::OnLinkRerouted(VekOsmLinkEvent& event) {
  TellObservers(this, [links = event.GetFeature()](VekBaseUnknown* observer) {
    VekISpecObject_var owner = OwnerAmong(observer, links);
    if (!owner) return;
    ForgetResolvedLinks(links);
    VekISpecObject_var view = owner->GetFather();
    VekListValVekISpecObject_var cached;
    // A new target touches more than a solved link does: everything below the father of the owner
    // that can reset its data does so, not just the owner.
    VekListAllBelow(view, VekIDftGenResetData::ClassName(), cached);
    for (const VekISpecObject_var& child : cached)
      if (VekIDftGenResetData_var data = child) data->ResetData();
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(view);
  });
}

// ---- Loading modes ----

HRESULT VekDftGenRepRefModeSwitchListener::StartListening() {
  VekSession* session = VekSession::GetCurrent();
  if (!session) return E_FAIL;
  // The callback captures this, so it must be removed before the listener goes away. The returned
  // number is the only means to do that.
  callback_ = session->AddCallback(
      VekOmbAfterSwitchEvent::ClassName(),
      [this](const VekUnicodeString& event, void* publisher, VekNotification* notification, void* data,
             int id) { AfterRepRefModeSwitchCallback(event, publisher, notification, data, id); });
  return S_OK;
}
HRESULT VekDftGenRepRefModeSwitchListener::StopListening() {
  if (callback_) VekSession::GetCurrent()->RemoveCallback(callback_);
  // Cleared so that a second stop does nothing. RemoveObserver can cause one when it is called
  // while no observers are left.
  callback_ = 0;
  return S_OK;
}

// The mode is taken by reference on purpose: callers fill the string in the first argument of the
// same call, and it is read only here, after both arguments are evaluated. Taken by value, it
// might be copied while still empty.
static bool IsAuthoringMode(HRESULT known, const VekUnicodeString& mode) {
  if (FAILED(known)) return false;
  for (const char* authoring : {"Authoring_Mode", "AuthoringFullEdit_Mode", "PartEdit_Mode", "PartBRep_Mode"})
    if (mode == authoring) return true;
  return false;
}

// Whether the geometry behind the items of a view is being replaced.
static bool ReplacesGeometry(const VekOmbSwitchOperation& operation) {
  VekUnicodeString initial, target;
  // Only a change into an authoring mode from some other mode counts. Going from "Authoring_Mode"
  // to "PartEdit_Mode" gives false. An initial mode that cannot be read counts as not authoring,
  // so the switch still passes.
  if (!IsAuthoringMode(operation.GetTargetLoadingMode(target), target) ||
      IsAuthoringMode(operation.GetInitialLoadingMode(initial), initial))
    return false;
  VekIPsiRepresentationReference_var representation = operation.GetComponent();
  VekUnicodeString type;
  return representation && SUCCEEDED(representation->GetType(type)) && (type == "model" || type == "VekPart");
}

void VekDftGenRepRefModeSwitchListener::AfterRepRefModeSwitchCallback(const VekUnicodeString&, void*,
                                                                      VekNotification* notification, void*,
                                                                      int) {
  auto* event = VekSysDynamicCast<VekOmbSwitchEvent>(notification);
  if (!event) return;
  // Observers are told once for each operation that qualifies, so one event with two such parts
  // clears their tables twice.
  for (const VekOmbSwitchOperation* operation : event->GetSwitchOperations())
    if (ReplacesGeometry(*operation))
      TellObservers(this, [](VekBaseUnknown* observer) {
        // The observer is not matched against the switched component: each observing view with
        // this interface drops its table.
        if (VekIHlrViewLists_var view = observer) view->RemoveHashTable(0);
      });
}

// ---- The two listeners ----

HRESULT VekDftGenListenerServices::VekGetDftGenRepModeSwitchListener(VekIDftGenListener** listener) {
  // Created at the first call and shared by all callers, so their observers gather in one place
  // and a single session callback serves them all.
  static const VekBaseUnknown_var theListener = new VekDftGenRepRefModeSwitchListener;
  return VekIDftGenListener_var(theListener).GiveTo(listener);
}
HRESULT VekDftGenListenerServices::VekGetDftGenViewLinksListener(VekIDftGenListener** listener) {
  static const VekBaseUnknown_var theListener = new VekDftGenViewLinksListener;
  return VekIDftGenListener_var(theListener).GiveTo(listener);
}
