/*
 * Gathers what a 3D source contributes to a generative view, as generation requests and as load
 * dependencies, both from the source and from outside providers. The two public methods run alike:
 * they list the providers, ask them in turn, then call the protected method that derived classes
 * override, unless a provider has claimed the answer. Results collect in local lists and reach the
 * caller at the end. For requests, the update monitor decides which groups of providers take part,
 * and a marker in the description of the context keeps all of them out in both methods.
 */
#include "requests/private_request.h"

#include "links/data_toolbox.h"
#include "links/navigation_services.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"
#include "startup/alias.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"

VEK_EXTENSION(VekDftGenRequestPrivateAdpt, VekStandalone, VekNull)

namespace {

using Objects = VekListValVekBaseUnknown_var;
using Requests = std::vector<VekDftGenRequestWithMatrix>;

void Say(const VekUnicodeString& what, const VekUnicodeString& text) {
  // The condition guards only the output; callers build their text in any case.
  if (VekDevelopmentStage() && Trace::GEN_DRW_GETRESULT.IsActive())
    Trace::GEN_DRW_GETRESULT.TraPutLN(VekUnicodeString("VekDftGenRequestPrivateAdpt::GetGenRequest : ==> ") +
                                      what + text);
}

// Only the contribution of the source itself counts.
bool AsksNobodyElse(const VekDftGenContext* context) {
  // The comparison asks for S_OK itself, because SUCCEEDED would let S_FALSE through. A null
  // context counts as no.
  return context && context->IsStringContainedInDescription("NoConfigCIDUpdate") == S_OK;
}

// Appends what a contributor answers, whose array ends here.
template <class Ask>
void Collect(Requests& all, Ask ask) {
  VekDftGenRequestWithMatrix* requests = nullptr;
  int count = 0;
  HRESULT answer = ask(&requests, &count);
  // Takes the array over before the answer is looked at, so it is freed even if the contributor
  // failed after allocating it. It has to come from new[].
  std::unique_ptr<VekDftGenRequestWithMatrix[]> owned(requests);
  // A negative count becomes 0, so nothing outside the array is read. The elements are copied,
  // since the array goes away at the end of this call.
  if (SUCCEEDED(answer) && requests) all.insert(all.end(), requests, requests + std::max(count, 0));
}

Objects ListGenericProviders(VekBaseUnknown* source, const IID& iid) {
  Objects* found = nullptr;
  VekDrwGenDataToolBox::GetGenericProviders(source, iid, &found);
  // The list that the toolbox hands out is deleted on return; null turns into an empty list.
  std::unique_ptr<Objects> owned(found);
  return found ? *found : Objects();
}

Objects ListRequestProviders(VekBaseUnknown* source, VekDftGenContext* context) {
  Objects providers;
  const VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  // The order of the groups is the order in which they are asked, and so the order of their
  // requests: discipline, generic providers, registered applications. Each inhibitor silences one
  // group.
  if (!monitor->GetInhibitorState(VekDftUpdateInhibitor::DisciplineProvider)) {
    VekUnicodeString discipline;
    VekIDftGenRequestProvider_var provider;
    VekDrwGenDataToolBox::GetDiscipline(source, discipline, provider.Receive());
    if (provider) providers.Append(provider);
  }
  if (!monitor->GetInhibitorState(VekDftUpdateInhibitor::GenericProviders))
    providers.Append(ListGenericProviders(source, VekIDftGenRequestProvider::ClassId()));
  if (!monitor->GetInhibitorState(VekDftUpdateInhibitor::ClientProviders))
    VekDrwGenDataToolBox::GetRegisteredApplications(context, providers);
  return providers;
}

// True when one of them replaces the source's own requests.
bool AskProviders(VekBaseUnknown* source, VekDftGenContext* context, Requests& all) {
  bool replaced = false;
  for (const VekIDftGenRequestProvider_var provider : ListRequestProviders(source, context)) {
    if (!provider) continue;
    Say("Found provider : ", GetAliasOf(provider) + " [IsA : " + provider->GetImpl()->IsA() + "]");
    // A provider is asked with a context made for it, whereas the source later gets the one from
    // the caller.
    VekDftGenContext_var styled = VekDftGVSToolbox::CreateContextForGVSAccess(provider, context);
    bool overload = false;
    Collect(all, [&](auto** requests, int* count) {
      return provider->GetGenRequest(source, styled, requests, count, &overload);
    });
    // One overload is enough, and a later provider cannot take it back. The loop goes on all the
    // same: if two providers give 2 and 3 requests and only the first overloads, all 5 are kept
    // and the source is not asked.
    replaced |= overload && !VekDftUpdateMonitor::GetUpdateMonitor()->GetInhibitorState(
                                VekDftUpdateInhibitor::ProviderOverload);
    Say("Overload status of provider : ", overload ? "TRUE" : "FALSE");
  }
  return replaced;
}

void AddExtensions(VekBaseUnknown* source, Requests& all) {
  Objects extensions;
  VekDrwGenDataToolBox::QueryPLMExtensions(source, VekIDftGenRequest::ClassId(), extensions);
  for (const VekBaseUnknown_var& extension : extensions) all.emplace_back().SetGenRequest(extension);
}

void RecordProvider(VekBaseUnknown& provider) {
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  VekDftFolderToken* folder = nullptr;
  // Recording is a side matter: without an active monitor or a folder it is skipped, and the
  // provider is still used for loading.
  if (!monitor->IsActivated() || FAILED(monitor->GetJsonFolder("Providers", "Scan", &folder))) return;
  std::unique_ptr<VekDftFolderToken> owned(folder);
  VekUnicodeString alias = GetAliasOf(&provider);
  if (!alias.IsEmpty()) monitor->AddString("alias", alias, folder);
  monitor->AddString("DiscplineImpl0", provider.GetImpl(0)->IsA(), folder);
  monitor->AddString("DiscplineImpl1", provider.GetImpl(1)->IsA(), folder);
}

Objects ListLoadProviders(VekBaseUnknown* source) {
  Objects providers;
  VekUnicodeString discipline;
  VekIDftGenRequestProvider_var provider;
  // Unlike ListRequestProviders, this looks at no inhibitor and does not ask the registered
  // applications.
  VekDrwGenDataToolBox::GetDiscipline(source, discipline, provider.Receive());
  if (provider) {
    RecordProvider(*provider);
    providers.Append(provider);
  }
  providers.Append(ListGenericProviders(source, VekIDftGenRequestProviderLoad::ClassId()));
  return providers;
}

}  // namespace

// ---- Requests ----

HRESULT VekDftGenRequestPrivateAdpt::GetGenRequest(VekDftGenContext* context,
                                                   VekDftGenRequestWithMatrix** requests, int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  VekBaseUnknown* source = GetImpl();
  if (!VekDftGenNavigationServices::IsShow(source, context, 0)) return E_FAIL;

  Requests all;
  const bool alone = AsksNobodyElse(context);
  // With the marker set, the providers are not even listed.
  const bool replaced = !alone && AskProviders(source, context, all);
  // Passes the two output pointers of Collect on to the source, so its array is owned and freed
  // like that of a provider. An answer of E_NOTIMPL adds nothing.
  if (!replaced) Collect(all, [&](auto... out) { return GetGenRequest_internal(context, out...); });
  if (!replaced && !alone) AddExtensions(source, all);

  *count = static_cast<int>(all.size());
  // At this point *count is 0 for an empty result, while *requests has not been touched.
  if (all.empty()) return E_FAIL;
  *requests = new VekDftGenRequestWithMatrix[all.size()];
  // The caller owns the array and has to free it with delete[].
  std::move(all.begin(), all.end(), *requests);
  return S_OK;
}

HRESULT VekDftGenRequestPrivateAdpt::GetGenRequest_internal(VekDftGenContext*, VekDftGenRequestWithMatrix**,
                                                            int*) {
  // A derived class without requests of its own can leave this as it is; GetGenRequest then relies
  // on providers and extensions.
  return E_NOTIMPL;
}

// ---- Load dependencies ----

HRESULT VekDftGenRequestPrivateAdpt::GetPublicLoadDependencies(const Context& context, const Info& info,
                                                               const Factory& factory,
                                                               Dependencies& dependencies) {
  if (!context || !info || !factory) return E_INVALIDARG;
  VekBaseUnknown* source = GetImpl();
  Dependencies all;
  bool stop = false;
  // The cast may give null. AsksNobodyElse then says no and the providers are asked as usual.
  if (!AsksNobodyElse(VekSysDynamicCast<VekDftGenContext>(context->GetImpl())))
    for (const VekIDftGenRequestProviderLoad_var provider : ListLoadProviders(source)) {
      Dependencies some;
      bool last = false;
      // Both variables are new for each provider, so whatever a failing one left in them is
      // dropped.
      if (!provider || FAILED(provider->GetPublicLoadDependencies(context, info, factory, some, last)))
        continue;
      all.Append(some);
      // This keeps only the source from being asked; the providers that follow still are.
      stop |= last;
    }
  Dependencies own;
  if (!stop && SUCCEEDED(GetPublicLoadDependencies_internal(context, info, factory, own))) all.Append(own);

  // Appends, so dependencies that the caller already had stay. The result tells only whether this
  // call found something.
  dependencies.Append(all);
  return all.Size() ? S_OK : E_FAIL;
}

HRESULT VekDftGenRequestPrivateAdpt::GetPublicLoadDependencies_internal(const Context&, const Info&,
                                                                        const Factory&, Dependencies&) {
  return E_NOTIMPL;
}

// ---- Owners ----

HRESULT VekDftGenSRServices::IsGenerative(VekBaseUnknown* element, unsigned char* generative) {
  if (!element || !generative) return E_INVALIDARG;
  VekIOwner_var owned = element;
  VekUnicodeString owner;
  // The text may stand anywhere in the name. A missing owner, an unreadable name and another owner
  // all give E_FAIL, so the caller has to preset *generative.
  if (!owned || FAILED(owned->GetOwnerName(&owner)) ||
      owner.ToStdString().find("GenDrw") == std::string::npos)
    return E_FAIL;
  *generative = 1;
  return S_OK;
}
