/*
 * Executes filters, keeps what came out on the filter itself, and opens the components that the
 * result names. GetPVSResult is the way to a result: it executes only while the buffer is empty
 * and then reads from the buffer. LoadPVSSpec builds on it and hands the elements to the opener,
 * and ReloadPVSSpec empties the buffer first to force a new run. Several platform lists carry
 * plain pointers with a reference, which handles take over so that it is released.
 */
#include "links/pvs_services.h"

#include <functional>

#include "links/multi_filter.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/links.h"
#include "platform/hidden_line/exact.h"
#include "platform/products/loading.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"
#include "startup/alias.h"
#include "startup/switches.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDftGenPVSBufferExt, VekDataExtension, "PLMWspSpecPVS", "PCCMemPLMWspSpecPVS",
              "OSM_PLMWspSpecPVS", "PCCMemPLMWspPVS")
VEK_ANSWERS(VekDftGenPVSBufferExt, VekIDftGenPVSBuffer)

// ---- What a filter keeps ----

HRESULT VekDftGenPVSBufferExt::SetResult(VekIWSPPVSResult* result, HRESULT code) {
  // A null result is refused and leaves what is held unchanged. Result and error share one code,
  // so whichever is set last determines it.
  if (!result) return E_INVALIDARG;
  result_ = result;
  code_ = code;
  return S_OK;
}
HRESULT VekDftGenPVSBufferExt::GetResult(VekIWSPPVSResult_var& result) {
  result = result_;
  return code_;
}
HRESULT VekDftGenPVSBufferExt::SetExecutionError(VekError* error, HRESULT code) {
  if (!error) return E_INVALIDARG;
  error_ = error;
  code_ = code;
  return S_OK;
}
HRESULT VekDftGenPVSBufferExt::GetExecutionError(VekError** error) {
  // The caller's pointer has to be null, since an error it already held would be overwritten
  // without being released.
  if (!error || *error) return E_INVALIDARG;
  return error_ ? error_.GiveTo(error) : E_FAIL;
}
HRESULT VekDftGenPVSBufferExt::ReleaseBuffer() {
  result_ = nullptr;
  error_ = nullptr;
  code_ = kNothingHeld;
  return S_OK;
}

// ---- Traces ----

namespace {

std::string NameOf(const VekBaseUnknown_var& object, const char* nameless) {
  const VekUnicodeString name = GetAliasOf(object);
  return name == VekUnicodeString() ? nameless : name.ToStdString();
}

void Write(const std::string& text) {
  if (Trace::DRW_PVS.IsActive()) Trace::DRW_PVS.TraPutLN("DRW_PVS: " + text);
}

// Answers what the work does; only an active channel pays for the clock.
template <class Work>
auto Timed(const char* what, const Work& work) {
  // The work runs exactly once on either path. Both returns need the same type, because the return
  // type is deduced from them.
  if (!Trace::DRW_PVS.IsActive()) return work();
  VekTimer timer;
  timer.Start();
  auto answer = work();
  timer.Stop();
  Write(std::string(what) + " Time CPU = " + std::to_string(static_cast<int>(timer.GetCPUTime())) +
        " , Elapsed = " + std::to_string(timer.GetElapsedTime()));
  return answer;
}

void WritePaths(VekIWSPPVSResult& result) {
  // The paths are fetched for the trace alone, so an inactive channel has to leave before that
  // work starts.
  if (!Trace::DRW_PVS.IsActive()) return;
  VekListPtr<VekListPtrVekIPLMComponent> paths;
  Timed("PVS GetResults", [&] { return result.GetComponentPaths(paths); });
  for (VekListPtrVekIPLMComponent* received : paths) {
    // The lists inside belong to the receiver, too, and each is deleted at the end of its turn.
    std::unique_ptr<VekListPtrVekIPLMComponent> path(received);
    std::string names;
    for (VekIPLMComponent* one : *path) {
      VekIPLMComponent_var component;
      *component.Receive() = one;  // with the reference that the list brings
      names += NameOf(component, "Unknown") + " | ";
    }
    Write("Result component path = " + names);
  }
}

}  // namespace

// ---- Execution ----

namespace {

bool MakesUseless(const VekError* error) {
  // No error counts as unrated and so does not make a result useless.
  const int severity = error ? error->GetInformationOnErrorType() : VekErrorUnrated;
  return severity == VekErrorCritical || severity == VekErrorFatal;
}

// What the judges of filters say, each asked by the function.
std::vector<VekError_var> AskJudges(
    const std::function<void(VekIDibPLMFilterSpecialization&, VekError**)>& ask) {
  // Judges without the interface are passed over, and only real errors are collected, so callers
  // can use the entries without testing for null.
  VekListValVekBaseUnknown_var judges;
  VekDibPLMFilterSpecializationServices::GetPLMFilterSpecializations(judges);
  std::vector<VekError_var> errors;
  for (const VekIDibPLMFilterSpecialization_var judge : judges) {
    VekError_var error;
    if (judge) ask(*judge, error.Receive());
    if (error) errors.push_back(error);
  }
  return errors;
}

VekError_var FindExecutionError(HRESULT code) {
  VekError_var error = VekError::VekGetLastError(code);
  // A failed run gets an error in any case, so that there is something to show and to keep. A
  // successful run may still have one, with the severity it came with.
  if (!error && FAILED(code))
    error = new VekDrwError("Load3DSpecPVSLinkInternalError", "VekMessageForViewUpdate", 1);
  // Whatever severity it had, the error of a failed run is raised to critical, which lets Execute
  // discard the result.
  if (error && FAILED(code)) error->SetInformationOnErrorType(VekErrorCritical);
  return error;
}

// The first one, unless it is harmless and a later one is worse.
VekError_var Select(VekError_var selected, const std::vector<VekError_var>& errors) {
  // The lower number is the worse severity. Of equal ones the earlier stays, and once a critical
  // or fatal error is selected nothing replaces it.
  for (const VekError_var& error : errors)
    if (!selected || (!MakesUseless(selected) &&
                      error->GetInformationOnErrorType() < selected->GetInformationOnErrorType()))
      selected = error;
  return selected;
}

// The judges are asked about the filter before it runs, and a critical or fatal answer prevents
// the run. If the run leaves an error, they are asked again about that one. One error is then
// selected from both rounds and kept with the result, or instead of it.
HRESULT Execute(VekIWSPPVS* filter, VekIDftGenPVSBuffer& buffer) {
  // With the switch on, the judges are still asked, but their errors neither prevent the run nor
  // reach the buffer.
  const bool heedsErrors = !Switch::DRW_GEN_NO_ERROR_MGT_FROM_PVS;
  std::vector<VekError_var> errors =
      AskJudges([&](auto& judge, VekError** error) { judge.GetError(filter, error); });
  const bool isBlocked =
      heedsErrors && std::any_of(errors.begin(), errors.end(),
                                 [](const VekError_var& error) { return MakesUseless(error); });
  // The code for a filter that is blocked and does not run at all.
  HRESULT code = E_FAIL;
  VekIWSPPVSResult_var result;
  VekError_var ofExecution;
  if (!isBlocked) {
    Write("WARNING !!! REPLAYING PVS : " + NameOf(filter, "UNKNOWN_PVS_ID"));
    code = Timed("PVS Execute", [&] { return filter->Execute(result.Receive()); });
    ofExecution = FindExecutionError(code);
  }
  if (ofExecution) Write("EXECUTE ERROR PVS : " + NameOf(filter, "UNKNOWN_PVS_ID"));
  if (ofExecution)
    for (const VekError_var& error :
         AskJudges([&](auto& judge, VekError** answer) { judge.GetError(filter, ofExecution, answer); }))
      errors.push_back(error);
  // The error of the run goes in first, so one of a judge replaces it only when it is worse.
  if (VekError_var selected = heedsErrors ? Select(ofExecution, errors) : VekError_var()) {
    // A critical or fatal error outweighs a run that succeeded: the result is dropped and the code
    // becomes a failure, so that just the error is kept.
    if (MakesUseless(selected)) {
      code = E_FAIL;
      result = nullptr;
    }
    buffer.SetExecutionError(selected, code);
  }
  // A harmless error and a result can be held side by side; both were stored with the same code.
  if (SUCCEEDED(code) && result) buffer.SetResult(result, code);
  return code;
}

}  // namespace

HRESULT VekDftGenPVSServices::GetPVSResult(VekIWSPPVS* filter, VekIWSPPVSResult_var& result) {
  if (!filter) return E_INVALIDARG;
  VekIDftGenPVSBuffer_var buffer = filter;
  if (!buffer || VekOmyOnlineOfflineSwitch::IsOffline()) return E_FAIL;
  HRESULT code = buffer->IsFilled() ? S_OK : Execute(filter, *buffer);
  // The answer is read back from the buffer after a fresh run as well, so the first caller gets
  // the same code and result as later ones.
  if (buffer->IsFilled()) code = buffer->GetResult(result);
  if (SUCCEEDED(code) && result) WritePaths(*result);
  return code;
}

HRESULT VekDftGenPVSServices::GetPVSExecutionError(VekIWSPPVS* filter, VekError** error) {
  if (!filter || !error || *error) return E_INVALIDARG;
  VekIDftGenPVSBuffer_var buffer = filter;
  return buffer ? buffer->GetExecutionError(error) : E_FAIL;
}

HRESULT VekDftGenPVSServices::ReleasePVSBuffer(VekIWSPPVS* filter) {
  if (!filter) return E_INVALIDARG;
  VekIDftGenPVSBuffer_var buffer = filter;
  return buffer ? buffer->ReleaseBuffer() : E_FAIL;
}

HRESULT VekDftGenPVSServices::GetPVSFilteredRoot(VekIWSPPVS* filter, VekIPrdObject_var& root) {
  if (!filter) return E_INVALIDARG;
  // Cleared before the search, since the loop below takes an empty root as "not found yet".
  root = nullptr;
  VekHandle<VekIWSPRootIdentification> identification;
  if (VekOmyOnlineOfflineSwitch::IsOffline() ||
      FAILED(filter->GetRootIdentification(identification.Receive())) || !identification)
    return E_FAIL;
  // Usually the filter has it at hand: a session holds many components.
  VekIPrdObject_var known;
  VekIAdpPLMIdentificator_var own;
  // The product that the filter has at hand is accepted only if its identification matches the one
  // the filter names. Otherwise the session is searched.
  if (SUCCEEDED(filter->GetRootProduct(known.Receive())) && known &&
      SUCCEEDED(VekAdpAccessToolbox::GetAdpIdentificatorFromLoaded(known, own.Receive())) &&
      identification->IsSame(own)) {
    root = known;
    return S_OK;
  }
  VekListPtrVekIPLMComponent loaded;
  VekPLMComponentInterfacesServices::GetPLMComponentsInSession(loaded);
  // The loop does not stop at the match, because the references of the remaining entries have to
  // be taken over and released, too. Once a root is set, the rest is no longer compared. A match
  // that is no product leaves the root empty, and the search goes on.
  for (VekIPLMComponent* one : loaded) {
    VekIPLMComponent_var component;
    *component.Receive() = one;  // with the reference that the list brings
    VekIAdpPLMIdentificator_var identificator;
    if (!root && SUCCEEDED(component->GetAdpIdentificator(identificator.Receive())) && identificator &&
        identification->IsSame(identificator))
      root = component;
  }
  return root ? S_OK : E_FAIL;
}

HRESULT VekDftGenPVSServices::GetPVSFilteredRoot(VekIWSPContextReference* reference,
                                                 VekIPrdObject_var& root) {
  if (!reference) return E_INVALIDARG;
  VekIWSPPVS_var filter = reference;
  return filter ? GetPVSFilteredRoot(filter, root) : E_FAIL;
}

HRESULT VekDftGenPVSServices::RequestFilteredRoot(VekIWSPPVS* filter, VekDftGenRequestWithMatrix** requests,
                                                  int* count) {
  VekIPrdObject_var root;
  // The root must be able to answer requests itself. Until this has passed, the outputs stay
  // untouched; afterwards the caller has an array of one element made with new[].
  if (!filter || FAILED(GetPVSFilteredRoot(filter, root)) || !VekIDftGenRequest_var(root)) return E_FAIL;
  const VekListValVekIPrdObject_var none;
  *count = 1;
  *requests = new VekDftGenRequestWithMatrix[1];
  (*requests)->SetGenRequest(VekIDftGenRequest_var(root));
  (*requests)->SetAbsolutePathOfInstances(&none);
  return S_OK;
}

bool VekDftGenPVSServices::IsAValidPVS(VekIWSPPVS* filter, VekIPLMComponent* component) {
  VekHandle<VekIWSPRootIdentification> root;
  VekIAdpPLMIdentificator_var identificator;
  // True only when the component is the very root that the filter names. An identification that
  // cannot be had counts as no.
  return filter && component && SUCCEEDED(filter->GetRootIdentification(root.Receive())) && root &&
         SUCCEEDED(component->GetAdpIdentificator(identificator.Receive())) && identificator &&
         root->IsSame(identificator);
}

HRESULT VekDftGenPVSServices::GetPVSFromWSCtxRef(VekBaseUnknown* object, VekIWSPPVS** filter) {
  if (!object || !filter) return E_INVALIDARG;
  VekIWSPContextReference_var reference = object;
  VekIWSPPVS_var found = reference;
  return found ? found.GiveTo(filter) : E_FAIL;
}

HRESULT VekDftGenPVSServices::GetMultiPVSManager(const VekListValVekBaseUnknown_var& filters,
                                                 VekBaseUnknown_var& manager) {
  if (manager) return E_INVALIDARG;
  auto isFilter = [](const VekBaseUnknown_var& object) { return VekIWSPPVS_var(object) != nullptr; };
  // A single filter needs no manager and fails like an empty list. One object of another kind
  // refuses the whole list, since the manager expects filters only.
  if (filters.Size() < 2 || !std::all_of(filters.begin(), filters.end(), isFilter)) return E_FAIL;
  manager = new VekDftGenMultiPVSMgr(filters);
  return S_OK;
}

// ---- Opening what they select ----

HRESULT VekDftGenPVSServices::LoadPVSSpec(VekIWSPPVS* filter, VekIPrdObject** root) {
  if (!filter) return E_INVALIDARG;
  VekIWSPPVSResult_var result;
  VekListPtrVekIAdpPLMIdentificator received;
  if (FAILED(GetPVSResult(filter, result)) || !result || FAILED(result->GetElementsToOpen(received)))
    return E_FAIL;
  std::vector<VekIAdpPLMIdentificator_var> wanted;
  // The handles take over the references, but the opener below still gets the plain pointers of
  // the received list, so they have to live until it is done.
  for (VekIAdpPLMIdentificator* one : received) *wanted.emplace_back().Receive() = one;  // brings a reference
  Write("PVS GetResults number of elements to open = " + std::to_string(wanted.size()));

  VekOmbLoadingModeRuleSet rules;
  rules.ApplyPredefinedRules(VekOmbLoadingModeRuleSet::Mode0);
  VekAdpProtectedOpener opener(VekAdpProtectedCompletionParametersFactory::Integrity());
  VekPLMComponentData opened;
  VekOmbLifeCycleRootsBag roots;
  Timed("PVS Opener", [&] {
    opener.AddElements(received);
    return opener.CompleteAndOpen(opened, roots, &rules);
  });
  // Counted one by one: the opener fails when anything is missing.
  const auto found = Timed("PVS Get opened components", [&] {
    return std::count_if(wanted.begin(), wanted.end(), [&](const VekIAdpPLMIdentificator_var& one) {
      VekIPLMComponent_var component;
      if (FAILED(opened.GetComponent(one, component.Receive())) || !component) return false;
      Write("Loaded component : " + NameOf(component, "UNKNOWN ID"));
      return true;
    });
  });
  // Nothing opened out of something wanted is a failure. A filter that selects nothing goes on and
  // ends in S_OK, as 0 of 0 were found.
  if (!found && !wanted.empty()) return E_FAIL;
  VekIPrdObject_var filteredRoot;
  // A root that cannot be found leaves the caller's pointer as it was and does not change the
  // code.
  if (root && SUCCEEDED(GetPVSFilteredRoot(filter, filteredRoot))) filteredRoot.GiveTo(root);
  // Of 5 wanted elements, 5 opened give S_OK, 3 give S_FALSE, and 0 have already failed above.
  return found == static_cast<std::ptrdiff_t>(wanted.size()) ? S_OK : S_FALSE;
}

HRESULT VekDftGenPVSServices::ReloadPVSSpec(const VekBaseUnknown_var& object) {
  if (VekIDftAdvancedFilterInfo_var advanced = object) {
    // Asking for the objects right after the reset makes the filter select anew. The list itself
    // is dropped; only the code matters.
    advanced->Reset();
    VekListValVekIDftLinkableObject selected;
    return advanced->GetLinkableObjects(selected);
  }
  VekIWSPPVS_var filter = object;
  if (!filter) return E_FAIL;
  // Without this, LoadPVSSpec would open the result that is still held instead of executing the
  // filter again.
  ReleasePVSBuffer(filter);
  return LoadPVSSpec(filter, nullptr);
}

// Copies have the plain type, the user's filters one that derives from it.
static const VekUnicodeString& TypeOfCopies() {
  static const VekUnicodeString type = "PLMWspSpecPVS";
  return type;
}

bool VekDftGenPVSServices::IsCopyForDrawings(VekBaseUnknown* filter) {
  VekBaseUnknown_var type, own, ofCopies;
  // The types must be the same; a derived one is not a copy. Each lookup that fails also answers
  // true, so a filter of unknown type is treated as a copy and not as the user's.
  return FAILED(VekPLMTypeServices::GetAdpTypeOfComponent(VekIPLMComponent_var(filter), type.Receive())) ||
         FAILED(VekPLMTypeServices::GetKweTypeFromAdpType(type, own.Receive())) ||
         FAILED(VekCkeTypeProtectedServices::RetrieveKnowledgeType(TypeOfCopies(), ofCopies.Receive())) ||
         own == ofCopies;
}

HRESULT VekDftGenPVSServices::IsNotADuplicatedFilter(VekBaseUnknown* object, bool* isOfUser) {
  if (!object || !isOfUser) return E_INVALIDARG;
  *isOfUser = false;
  const VekIWSPPVS_var filter = object;
  if (!filter) {
    *isOfUser = VekIDftAdvancedFilterInfo_var(object) != nullptr;
    // An advanced filter is the user's in any case. An object of neither kind fails, with the
    // output set to false.
    return *isOfUser ? S_OK : E_FAIL;
  }
  if (IsCopyForDrawings(filter)) return S_OK;
  // A filter of the user is opened on the way. The outcome is ignored, since the answer depends on
  // the type alone.
  LoadPVSSpec(filter, nullptr);
  *isOfUser = true;
  return S_OK;
}

bool VekDftGenPVSServices::IsFilter(const VekBaseUnknown_var& object) {
  return VekIWSPPVS_var(object) || VekIDftAdvancedFilterInfo_var(object);
}

HRESULT VekDftGenPVSServices::GetNameOfPLMFilter(VekBaseUnknown* object, VekUnicodeString& name) {
  if (!object) return E_INVALIDARG;
  if (VekIWSPPVS_var(object)) {
    VekIAlias_var named = object;
    // A filter without alias interface gets a substitute name together with E_FAIL, so the output
    // is overwritten in that case, too.
    name = named ? named->GetAlias() : "NoName";
    return named ? S_OK : E_FAIL;
  }
  VekIDftAdvancedFilterInfo_var advanced = object;
  return advanced ? advanced->GetFilterName(name) : E_FAIL;
}
