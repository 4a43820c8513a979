/*
 * Calls client applications at the start of a view's update, after the retrieval of its objects
 * and at its end. One buffer, held in a static pointer, serves nested updates together: the first
 * InitializeBuffer creates it and finds the applications, and the ClearBuffer that brings the
 * count back to 0 destroys it. The notifications and the query for affected applications go
 * through CallEach, which follows the order of the list and times each call when traces are on.
 * The requests to register are kept beside the list.
 */
#include "links/update_buffer.h"

#include <memory>

#include "interfaces/view_feature.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/runtime/system.h"
#include "startup/switches.h"
#include "startup/traces.h"

namespace {

// Counts the InitializeBuffer calls not yet cleared. An update inside another raises it from 1 to
// 2, and the inner ClearBuffer brings it back to 1, so the outer update still has its buffer.
int users = 0;
std::unique_ptr<VekDftGenUpdateBuffer> theBuffer;

bool Traces() {
  return VekDevelopmentStage() && Trace::GEN_DRW_GETRESULT.IsActive();
}

VekDftGenContext* ContextBehind(const VekIDftGenContext_var& context) {
  // Null for a context of another class; the applications are then called with that null.
  return context ? VekSysDynamicCast<VekDftGenContext>(context->GetImpl(0)) : nullptr;
}

bool AsksToBeLast(VekIDftGenViewUpdateTransactionsPrivate& application) {
  bool last = false;
  return SUCCEEDED(application.IsCalledLast(last)) && last;
}

void SetOverrideMode(VekIDftGenViewUpdateTransactions& application, VekDftGenContext* context) {
  VekIDftGenViewUpdateTransactionsPrivate_var details = &application;
  bool needed = false;
  VekIDftGenView_var view;
  // Only an application with the private interface can ask for this mode. It is set on the
  // generation spec of the view and not taken back here.
  if (!details || FAILED(details->NeedsRequestOverrideMode(context, needed)) || !needed ||
      FAILED(VekDftGenContextToolbox::GetGenerativeView(context, view.Receive())))
    return;
  if (VekIDftInternalGenerSpec_var spec = view) spec->SetGenRequestOverrideMode(true);
}

}  // namespace

VekDftGenUpdateBuffer* VekDftGenUpdateBuffer::InitializeBuffer() {
  if (!theBuffer) theBuffer.reset(new VekDftGenUpdateBuffer);
  ++users;
  return theBuffer.get();
}
VekDftGenUpdateBuffer* VekDftGenUpdateBuffer::GetBuffer() {
  return theBuffer.get();
}
void VekDftGenUpdateBuffer::ClearBuffer() {
  if (users > 0 && --users == 0) theBuffer.reset();
}

// The order of the calls: what was found last comes first, then those that ask to be last, then applications
// that know the public interface only.
HRESULT VekDftGenUpdateBuffer::BuildListOfClientApplications() {
  applications_.RemoveAll();
  const bool all = bool(Switch::DRW_UPD_TRA_EXT);
  if (Traces())
    Trace::GEN_DRW_GETRESULT.TraPutLN(all ? " ===== > DRW_UPD_TRA_EXT Activated"
                                          : " ===== > DRW_UPD_TRA_EXT NOT Activated");
  std::unique_ptr<VekListValVekUnicodeString> classes(VekMetaClass::ListOfSupportingClasses(
      all ? "VekIDftGenViewUpdateTransactions" : "VekIDftGenViewUpdateTransactionsInternal"));
  // Records that supporting classes were listed, not that one could be created. If every creation
  // fails, this method returns E_FAIL, while CallEach returns S_OK and calls nobody.
  found_ = classes != nullptr;
  if (!found_) return E_FAIL;

  Applications plain;
  for (const VekUnicodeString& name : *classes) {
    if (Traces())
      Trace::GEN_DRW_GETRESULT.TraPutLN(VekUnicodeString("=====> Supporting Class found:") + name);
    VekIDftGenViewUpdateTransactions_var application;
    if (FAILED(VekInstantiateComponent(name.ConvertToChar(), VekIDftGenViewUpdateTransactions::ClassId(),
                                       application.ReceiveAny())) ||
        !application) {
      if (Traces())
        Trace::GEN_DRW_GETRESULT.TraPutLN(
            " --> VekIDftGenViewUpdateTransactions NOT implemented or VekIInstance NOT created.");
      continue;
    }
    if (Traces())
      Trace::GEN_DRW_GETRESULT.TraPutLN(
          " --> VekIDftGenViewUpdateTransactions implemented & VekIInstance created");
    VekIDftGenViewUpdateTransactionsPrivate_var details = application;
    // Positions start at 1. If A and B implement the internal interface, L asks to be last and P
    // is public only, then finding A, L, B, P gives B, A, L, followed by P when the switch is on.
    if (details && AsksToBeLast(*details))
      applications_.Append(application);
    else if (details || VekIDftGenViewUpdateTransactionsInternal_var(application))
      applications_.Insert(application, 1);
    else
      plain.Append(application);
  }
  if (all) applications_.Append(plain);
  return applications_.Size() ? S_OK : E_FAIL;
}

template <class Step>
HRESULT VekDftGenUpdateBuffer::CallEach(const char* name, Step step) {
  if (!found_) return E_FAIL;
  // Walks a copy, so a change to the list during a call does not disturb the loop.
  for (const VekIDftGenViewUpdateTransactions_var& application : Applications(applications_)) {
    if (!Traces()) {
      step(*application);
      continue;
    }
    VekDrwTimer timer;
    timer.Start();
    Trace::GEN_DRW_GETRESULT.TraPut(VekUnicodeString("=====> VekIDftGenViewUpdateTransactions::") + name +
                                    " for class " + application->GetImpl(1)->IsA());
    step(*application);
    timer.Stop();
    char text[80];
    // Both times are divided by 1000: 250 is printed as 0.250s.
    std::snprintf(text, sizeof text, " - cpu: %.3fs, ell: %.3fs", timer.GetCPU() / 1000.0,
                  timer.GetElapsed() / 1000.0);
    Trace::GEN_DRW_GETRESULT.TraPutLN(text);
  }
  return S_OK;
}

HRESULT VekDftGenUpdateBuffer::CallClientApplicationsOnBeginUpdate(const VekIDftGenContext_var& context) {
  if (!context) return E_INVALIDARG;
  VekDftGenContext* real = ContextBehind(context);
  return CallEach("BeginUpdate", [&](VekIDftGenViewUpdateTransactions& application) {
    application.BeginUpdate(real);
    // Asked after BeginUpdate, so the application has seen the context before it says whether it
    // needs the mode.
    SetOverrideMode(application, real);
  });
}

HRESULT VekDftGenUpdateBuffer::CallClientApplicationsOnAfterObjectsRetrieval(
    const VekIDftGenContext_var& context, const VekIDftGenRequestFactory_var& factory, Requests& first,
    Requests& second, Requests& third) {
  if (!context || !factory) return E_INVALIDARG;
  VekDftGenContext* real = ContextBehind(context);
  return CallEach("AfterObjectsRetrieval", [&](VekIDftGenViewUpdateTransactions& application) {
    // The applications get the same three lists in turn, so each finds there what those before it
    // left.
    application.AfterObjectsRetrieval(real, factory, first, second, third);
  });
}

HRESULT VekDftGenUpdateBuffer::CallClientApplicationsOnEndUpdate(const VekIDftGenContext_var& context) {
  if (!context) return E_INVALIDARG;
  VekDftGenContext* real = ContextBehind(context);
  return CallEach("EndUpdate",
                  [&](VekIDftGenViewUpdateTransactions& application) { application.EndUpdate(real); });
}

HRESULT VekDftGenUpdateBuffer::GetClientApplicationsToRegister(const VekIDftGenContext_var& context,
                                                               Applications& applications) {
  if (!context) return E_INVALIDARG;
  VekDftGenContext* real = ContextBehind(context);
  return CallEach("HasAffectedTheUpdate", [&](VekIDftGenViewUpdateTransactions& application) {
    bool affected = false;
    // A failed answer counts as not affected.
    if (SUCCEEDED(application.HasAffectedTheUpdate(real, affected)) && affected)
      applications.Append(&application);
  });
}

HRESULT VekDftGenUpdateBuffer::SetGenRequestFeaturesToRegister(const Requests& requests) {
  requests_.RemoveAll();
  // Set even for an empty list, so that the getter can tell "no requests", which is S_OK, from
  // "never set", which is E_FAIL.
  requestsSet_ = true;
  for (const VekIDftGenRequestWithMatrix_var& request : requests) {
    VekBaseUnknown_var object;
    if (request && SUCCEEDED(request->GetGenRequest(object)))
      if (VekIDftPublicGenRequest_var source = object) requests_.Append(source);
  }
  return S_OK;
}
HRESULT VekDftGenUpdateBuffer::GetGenRequestFeaturesToRegister(
    VekListValVekIDftPublicGenRequest_var& requests) {
  if (!requestsSet_) return E_FAIL;
  // Replaces the caller's list, whereas GetClientApplicationsToRegister adds to it.
  requests = requests_;
  return S_OK;
}
