// What a view keeps of its updates: who took part in the last one, and the informations of applications.
#include <set>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/updates.h"
#include "platform/features/fields.h"

constexpr char kInfos[] = "ListOfGenericInfos";
constexpr char kVersion[] = "LogVersion";
// Parallel lists used by position: 0 is the class of a request, 1 its key, 2 the class that it
// overrides. A new order here must be followed in LogGenRequests and GetLog.
constexpr const char* kRequests[] = {"GenRequestFeatureNames", "GenRequestKeys",
                                     "GenRequestOverridingFeatureNames"};
constexpr const char* kApplications[] = {"GenUpdateTransactionsFeatureNames", "GenUpdateTransactionsKeys"};

class VekEDftGenApplicativeInfoCont : public VekIDftGenApplicativeInfoMgr {
  VEK_COMPONENT(VekEDftGenApplicativeInfoCont)
 public:
  HRESULT SetLogVersion(int version) override;
  HRESULT LogGenRequests(const VekListValVekIDftPublicGenRequest_var& requests) override;
  HRESULT LogUpdateTransactions(const VekListValVekIDftGenViewUpdateTransactions_var& applications) override;
  HRESULT GetLog(int& version, Texts** requests, Texts** requestKeys, Texts** overriding,
                 Texts** applications, Texts** applicationKeys) override;
  HRESULT ClearLog() override;

  HRESULT AddGenericInfo(const VekISpecObject_var& info) override;
  HRESULT RemoveOrphanGenericInfos() override {
    return RemoveInfos(&VekIDftGenPersistentApplicativeInfoInternal::IsOrphan);
  }
  HRESULT RemoveLegacyGenericInfos() override {
    return RemoveInfos(&VekIDftGenPersistentApplicativeInfoInternal::IsLegacy);
  }
  HRESULT GetGenericInfos(VekListValVekIDftGenPersistentApplicativeInfo_var** infos) override;

 private:
  VekISpecAttribute_var Infos() { return VekISpecObject_var(GetImpl(0))->GetAttribute(kInfos); }
  HRESULT RemoveInfos(bool (VekIDftGenPersistentApplicativeInfoInternal::*isToGo)());

  // Lists of the log with one length; empty unless all are there.
  template <std::size_t count>
  std::vector<VekISpecAttribute_var> Lists(const char* const (&names)[count]) {
    // Without this feature each name yields null, so one test covers a missing log and a missing
    // list. A result that is not empty has one entry per name, so callers may index it once they
    // have tested for that.
    VekISpecObject_var log = VekFields(GetImpl(0)).GetFeature("LogOfActorsInTheUpdate");
    std::vector<VekISpecAttribute_var> lists;
    for (const char* name : names) {
      lists.push_back(log ? log->GetAttribute(name) : VekISpecAttribute_var());
      if (!lists.back()) return {};
    }
    return lists;
  }
};
VEK_EXTENSION(VekEDftGenApplicativeInfoCont, VekCodeExtension, "DrwGenApplicativeInfoContainer")
VEK_ANSWERS(VekEDftGenApplicativeInfoCont, VekIDftGenApplicativeInfoMgr)

// ---- Log ----

static VekUnicodeString ClassOf(VekBaseUnknown* object) {
  // The name is that of the implementing object, whichever interface it is passed by. The object
  // must not be null.
  return object->GetImpl(1)->IsA();
}

HRESULT VekEDftGenApplicativeInfoCont::SetLogVersion(int version) {
  // A version of 0 can be stored, but GetLog takes it for a missing log and fails.
  auto log = Lists({kVersion});
  return !log.empty() && SUCCEEDED(log[0]->SetInteger(version)) ? S_OK : E_FAIL;
}

// A request with all that it overrides, each class once.
HRESULT VekEDftGenApplicativeInfoCont::LogGenRequests(const VekListValVekIDftPublicGenRequest_var& requests) {
  auto log = Lists(kRequests);
  if (log.empty()) return E_FAIL;
  // An empty list leaves the log as it is. Earlier entries are not cleared here either; that is
  // left to ClearLog.
  if (!requests.Size()) return S_FALSE;
  std::set<VekUnicodeString> logged;
  for (VekIDftPublicGenRequest_var request : requests) {
    if (!request || !logged.insert(ClassOf(request)).second) continue;
    // Walks down from a request to what it overrides. For the list A, A, C, where A overrides B,
    // the entries are A with B, B with an empty text and C with an empty text. The second A is
    // skipped, as the set knows its class; requests reached by overriding are not looked up in the
    // set.
    while (request) {
      VekUnicodeString key;
      request->GetKeyOfResponsibleApplication(key);
      VekIDftGenRequestOverride_var overriding = request;
      VekIDftPublicGenRequest_var overridden;
      if (overriding) overriding->GetOverriddenRequest(overridden.Receive());
      log[0]->SetString(ClassOf(request));
      log[1]->SetString(key);
      // An empty text is stored rather than nothing, so that the three lists keep one length,
      // without which GetLog fails.
      log[2]->SetString(overridden ? ClassOf(overridden) : VekUnicodeString());
      request = overridden;
    }
  }
  return S_OK;
}

HRESULT VekEDftGenApplicativeInfoCont::LogUpdateTransactions(
    const VekListValVekIDftGenViewUpdateTransactions_var& applications) {
  auto log = Lists(kApplications);
  if (log.empty()) return E_FAIL;
  if (!applications.Size()) return S_FALSE;
  for (const VekIDftGenViewUpdateTransactions_var& application : applications) {
    // Only null entries are skipped: two applications of one class give two entries.
    if (!application) continue;
    VekUnicodeString key;
    application->GetKey(key);
    log[0]->SetString(ClassOf(application));
    log[1]->SetString(key);
  }
  return S_OK;
}

HRESULT VekEDftGenApplicativeInfoCont::GetLog(int& version, Texts** requests, Texts** requestKeys,
                                              Texts** overriding, Texts** applications,
                                              Texts** applicationKeys) {
  if (!requests || !requestKeys || !overriding || !applications || !applicationKeys) return E_INVALIDARG;
  auto log = Lists({kVersion}), ofRequests = Lists(kRequests), ofApplications = Lists(kApplications);
  if (log.empty() || ofRequests.empty() || ofApplications.empty()) return E_FAIL;
  auto haveOneLength = [](const std::vector<VekISpecAttribute_var>& lists) {
    for (const VekISpecAttribute_var& list : lists)
      if (list->GetListSize() != lists[0]->GetListSize()) return false;
    return true;
  };
  int stored = log[0]->GetInteger();
  // All tests come before the first allocation and the first output, so after a failure the caller
  // has nothing to delete. With lists of different lengths, entries at one position could no
  // longer be matched, so nothing is handed out.
  if (!stored || !haveOneLength(ofRequests) || !haveOneLength(ofApplications)) return E_FAIL;

  auto read = [](VekISpecAttribute& list) {
    // The caller gets this list and has to delete it. Positions in the attribute count from 1.
    auto* texts = new Texts;
    for (int i = 1; i <= list.GetListSize(); ++i) texts->Append(list.GetString(i));
    return texts;
  };
  version = stored;
  *requests = read(*ofRequests[0]);
  *requestKeys = read(*ofRequests[1]);
  *overriding = read(*ofRequests[2]);
  *applications = read(*ofApplications[0]);
  *applicationKeys = read(*ofApplications[1]);
  return S_OK;
}

HRESULT VekEDftGenApplicativeInfoCont::ClearLog() {
  auto ofRequests = Lists(kRequests), ofApplications = Lists(kApplications);
  if (ofRequests.empty() || ofApplications.empty()) return E_FAIL;
  // The version is not touched, so if one is stored, GetLog afterwards succeeds with five empty
  // lists.
  for (const auto& lists : {ofRequests, ofApplications})
    for (const VekISpecAttribute_var& list : lists) list->Unset();
  return S_OK;
}

// ---- Informations ----

HRESULT VekEDftGenApplicativeInfoCont::AddGenericInfo(const VekISpecObject_var& info) {
  if (!info) return E_INVALIDARG;
  // An information that has a father is not entered again: S_FALSE if that is this container,
  // E_FAIL if it is another.
  if (VekISpecObject_var father = info->GetFather()) return father == GetImpl(0) ? S_FALSE : E_FAIL;
  VekISpecAttribute_var infos = Infos();
  return infos && SUCCEEDED(infos->SetSpecObject(info)) ? S_OK : E_FAIL;
}

HRESULT VekEDftGenApplicativeInfoCont::RemoveInfos(
    bool (VekIDftGenPersistentApplicativeInfoInternal::*isToGo)()) {
  VekISpecAttribute_var infos = Infos();
  if (!infos) return E_FAIL;
  HRESULT rc = S_OK;
  // Goes from the end because a removal moves the later entries down. With 2 and 3 to go, 3 is
  // removed first and 2 keeps its position; counting up, the old 3 would move to 2 and be passed
  // over.
  for (int position = infos->GetListSize(); position > 0; --position) {
    VekIDftGenPersistentApplicativeInfoInternal_var info = infos->GetSpecObject(position);
    // An entry that is null or lacks the internal interface is removed too, whichever test was
    // asked for.
    if (info && !(info.Get()->*isToGo)()) continue;
    // A failure is remembered for the result, but the remaining entries are still tried.
    if (FAILED(infos->RemoveElement(position))) rc = E_FAIL;
  }
  return rc;
}

HRESULT VekEDftGenApplicativeInfoCont::GetGenericInfos(
    VekListValVekIDftGenPersistentApplicativeInfo_var** infos) {
  // The pointer must come in as null, since a list it already held would be lost. It stays null
  // when S_FALSE tells that there are no informations.
  if (!infos || *infos) return E_INVALIDARG;
  VekISpecAttribute_var held = Infos();
  if (!held) return E_FAIL;
  VekListValVekBaseUnknown_var found = held->ListComponents(VekIDftGenPersistentApplicativeInfo::ClassName());
  if (!found.Size()) return S_FALSE;
  *infos = new VekListValVekIDftGenPersistentApplicativeInfo_var;
  for (const VekBaseUnknown_var& info : found) (*infos)->Append(info);
  return S_OK;
}
