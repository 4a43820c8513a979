/*
 * Gives drawing objects default answers to the interfaces for versions, owners, copies of views,
 * deletion and updates. Many methods only pass the call on to a more specific one of the same
 * class, which holds the actual answer. State is kept in two ways: the version in a field of the
 * feature, the update lists and the global status in the adapters themselves. The callouts'
 * function at the end announces a feature to its father again.
 */
#include "platform/drafting/adapters.h"

#include "platform/drafting/display_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/visualisation/events.h"

VEK_EXTENSION(VekDftGenVersionAdpt, VekCodeExtension)
VEK_EXTENSION(VekEDftAggrObjectAdapter, VekCodeExtension)
VEK_EXTENSION(VekDrwElement, VekCodeExtension)
VEK_EXTENSION(VekEDrwCopyViewProtocolAdapter, VekCodeExtension)
VEK_EXTENSION(VekEDrwCopyViewProtocolForLeafAdapter, VekCodeExtension)
VEK_EXTENSION(VekDibUseEntityAdapter, VekCodeExtension)
VEK_EXTENSION(VekCompLeafDrwUpdateAdapter, VekDataExtension)
VEK_EXTENSION(VekAssemblyUpdateActorADP, VekCodeExtension)
VEK_EXTENSION(VekPLMUpdateGlobalCacheADP, VekDataExtension)

// ---- Versions ----

static constexpr char kVersion[] = "GenVersion";

HRESULT VekDftGenVersionAdpt::GetCurrentSoftwareVersion(int* version) {
  if (!version) return E_INVALIDARG;
  *version = 6425003;
  return S_OK;
}
HRESULT VekDftGenVersionAdpt::GetGenVersion(int* version) {
  VekFields fields(GetImpl(0));
  if (!version) return E_INVALIDARG;
  // A feature that was never stamped has no version, which is reported as a failure rather than as
  // 0.
  if (!fields.IsSet(kVersion)) return E_FAIL;
  *version = fields.GetInteger(kVersion);
  return S_OK;
}
// Stamps the feature with the current version, after which GetVersionStatus answers 0.
HRESULT VekDftGenVersionAdpt::Upgrade() {
  int current = 0;
  GetCurrentSoftwareVersion(&current);
  return VekFields(GetImpl(0)).SetInteger(kVersion, current);
}
HRESULT VekDftGenVersionAdpt::GetVersionStatus(int* status) {
  int own = 0, current = 0;
  if (!status) return E_INVALIDARG;
  // Without a version of its own, the feature gets no status and `status` stays as it was.
  if (HRESULT rc = GetGenVersion(&own); FAILED(rc)) return rc;
  GetCurrentSoftwareVersion(&current);
  *status = own < current;
  return S_OK;
}

// ---- Owners ----

// Both owners' interfaces begin with what takes an object in.
HRESULT VekEDftAggrObjectAdapter::AddToOwner(const VekBaseUnknown_var& owner) {
  VekISpecObject_var feature = GetImpl(0);
  if (!owner) return E_INVALIDARG;
  // The adapter's own owner type decides which interface is asked for; whatever isn't a callout
  // owner is treated as an owner of specs.
  if (GetOwnerIID() == VekIDftGenCalloutOwner::ClassId()) {
    VekIDftGenCalloutOwner_var callouts = owner;
    return callouts ? callouts->AddCallout(feature) : E_NOINTERFACE;
  }
  VekIDftGenSpecsOwner_var operators = owner;
  return operators ? operators->AddSpec(feature) : E_NOINTERFACE;
}

// ---- Copies of views ----

HRESULT VekEDrwCopyViewProtocolAdapter::GetCopyViewChildrens(const VekBaseUnknown_var&, int& flag,
                                                             VekListValVekBaseUnknown_var& children) {
  // The list is only added to by GetDirectDescendant, which here adds nothing and succeeds: by
  // default a view element has no children to copy.
  flag = 0;
  return GetDirectDescendant(VekBaseUnknown::ClassName(), children);
}
HRESULT VekEDrwCopyViewProtocolAdapter::IsInClipping(const VekBaseUnknown_var&, int& inside, int& cut) {
  float xmin = 0, ymin = 0, xmax = 0, ymax = 0;
  // The box is fetched first and then judged. With the defaults below it is all zeros, and
  // IsInBoundingBox answers "inside, not cut" without looking at it.
  GetElementBoundingBox(xmin, ymin, xmax, ymax);
  return IsInBoundingBox(0, xmin, ymin, xmax, ymax, inside, cut);
}
HRESULT VekEDrwCopyViewProtocolAdapter::CopyInTarget(const VekBaseUnknown_var&, int& flag,
                                                     VekListValVekBaseUnknown_var&) {
  // Reports success without adding a copy to the list.
  flag = 0;
  return S_OK;
}
HRESULT VekEDrwCopyViewProtocolAdapter::GetResultOfClipping(const VekBaseUnknown_var&,
                                                            const VekBaseUnknown_var&,
                                                            VekListValVekBaseUnknown_var&) {
  return S_OK;
}
HRESULT VekEDrwCopyViewProtocolAdapter::IsClippingAuthorize(int& authorized) {
  authorized = 1;
  return S_OK;
}
HRESULT VekEDrwCopyViewProtocolAdapter::GetAmICopied(int& copied) {
  copied = 1;
  return S_OK;
}
HRESULT VekEDrwCopyViewProtocolAdapter::GetChildrenToAnalyse(VekListValVekBaseUnknown_var& children) {
  return GetDirectDescendant(VekBaseUnknown::ClassName(), children);
}
HRESULT VekEDrwCopyViewProtocolAdapter::GetDirectDescendant(const char*, VekListValVekBaseUnknown_var&) {
  return S_OK;
}
HRESULT VekEDrwCopyViewProtocolAdapter::IsInBoundingBox(int, float, float, float, float, int& inside,
                                                        int& cut) {
  inside = 1;
  cut = 0;
  return S_OK;
}
HRESULT VekEDrwCopyViewProtocolAdapter::GetElementBoundingBox(float& xmin, float& ymin, float& xmax,
                                                              float& ymax) {
  // A box without extent at the origin, for elements that don't know their size.
  xmin = ymin = xmax = ymax = 0;
  return S_OK;
}

// ---- Elements that the drawing manages: as features ----

HRESULT VekDibUseEntityAdapter::IsUpToDate(bool& upToDate) {
  return IsDibUpToDate(upToDate);
}
HRESULT VekDibUseEntityAdapter::Update() {
  return UpdateDibComponent();
}
HRESULT VekDibUseEntityAdapter::CanDelete(bool& allowed) {
  return IsUseEntity(allowed);
}
HRESULT VekDibUseEntityAdapter::Delete() {
  // Starts as forbidden: if CanDelete fails without setting it, nothing is deleted.
  bool allowed = false;
  CanDelete(allowed);
  return allowed ? DeleteDibComponent() : E_FAIL;
}
HRESULT VekDibUseEntityAdapter::ForbidCCPServices(bool& asSource, bool& asTarget) {
  // The Allow methods answer what is permitted, while the caller wants what is forbidden, hence
  // the negation. Both start as permitted, so a method that sets nothing forbids nothing; with the
  // defaults below, both results are false.
  bool source = true, target = true;
  AllowDibCCPAsSource(source);
  AllowDibCCPAsTarget(target);
  asSource = !source;
  asTarget = !target;
  return S_OK;
}
HRESULT VekDibUseEntityAdapter::DeleteDibComponent() {
  return VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(GetImpl(0)));
}
HRESULT VekDibUseEntityAdapter::IsDibUpToDate(bool& upToDate) {
  VekISpecObject_var feature = GetImpl(0);
  // What isn't a feature has nothing to update and counts as up to date.
  upToDate = !feature || feature->IsUpToDate();
  return S_OK;
}
HRESULT VekDibUseEntityAdapter::UpdateDibComponent() {
  // Succeeds without a feature too, in line with IsDibUpToDate.
  if (VekISpecObject_var feature = GetImpl(0)) feature->Update();
  return S_OK;
}
HRESULT VekDibUseEntityAdapter::AllowDibCCPAsTarget(bool& allowed) {
  allowed = true;
  return S_OK;
}
HRESULT VekDibUseEntityAdapter::AllowDibCCPAsSource(bool& allowed) {
  allowed = true;
  return S_OK;
}

// ---- Updates ----

static HRESULT Add(std::vector<VekBaseUnknown_WR>& objects, VekBaseUnknown* object) {
  if (!object) return E_INVALIDARG;
  // An object is listed once. Adding it again answers S_FALSE, which still passes SUCCEEDED, so a
  // caller who needs the difference must compare with S_OK.
  for (const VekBaseUnknown_WR& known : objects)
    if (known.Get() == object) return S_FALSE;
  objects.emplace_back(object);
  return S_OK;
}
static HRESULT Remove(std::vector<VekBaseUnknown_WR>& objects, VekBaseUnknown* object) {
  // Those that died meanwhile go along.
  bool found = false;
  // One pass drops the object and the dead references. With a null `object` it only tidies up and
  // `found` stays false, so the answer is E_FAIL.
  std::erase_if(objects, [&](const VekBaseUnknown_WR& known) {
    found |= object && known.Get() == object;
    return !known.Get() || known.Get() == object;
  });
  return found ? S_OK : E_FAIL;
}

bool VekCompLeafDrwUpdateAdapter::IsDrwUpToDate() {
  return IsObservedUpToDate();
}
// Impacts and listeners are separate lists under the same rules: an object may stand in both, and
// must be removed from each.
HRESULT VekCompLeafDrwUpdateAdapter::AddUpdateImpact(VekBaseUnknown* object) {
  return Add(impacts_, object);
}
HRESULT VekCompLeafDrwUpdateAdapter::RemoveUpdateImpact(VekBaseUnknown* object) {
  return Remove(impacts_, object);
}
HRESULT VekCompLeafDrwUpdateAdapter::AddApplicativeUpdateListener(VekBaseUnknown* listener) {
  return Add(listeners_, listener);
}
HRESULT VekCompLeafDrwUpdateAdapter::RemoveApplicativeUpdateListener(VekBaseUnknown* listener) {
  return Remove(listeners_, listener);
}

HRESULT VekPLMUpdateGlobalCacheADP::GetGlobalStatus(int& status) {
  // Since any number may be a status, a flag tells whether one was set. Before that, `status` is
  // left untouched.
  if (!initialized_) return E_FAIL;
  status = status_;
  return S_OK;
}
HRESULT VekPLMUpdateGlobalCacheADP::SetGlobalStatus(int status) {
  initialized_ = true;
  status_ = status;
  return S_OK;
}

// ---- Callouts after a paste ----

// Their father hears of them again.
HRESULT VekDoVisuConnections(VekBaseUnknown* callout) {
  VekISpecObject_var feature = callout;
  // The father must take model events, or there is nobody to tell. A callout that is no feature or
  // has no father ends in E_FAIL as well.
  VekIModelEvents_var events = feature ? feature->GetFather() : VekISpecObject_var();
  if (!events) return E_FAIL;
  // Sent as a creation, although the callout exists already.
  VekDibVisuEventsToolbox::DispatchCreate(feature, feature->GetFather());
  return S_OK;
}
