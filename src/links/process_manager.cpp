/*
 * Announces a step of a view update twice: as an event to the listeners of the update engine, then
 * as a task to the process manager, whose answer tells whether to go on. The manager is the
 * caller's or is found from the view through its document and drawing.
 */
#include "links/process_manager.h"

#include <cstdio>

#include "platform/drafting/sheets.h"
#include "platform/products/loading.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/errors.h"

HRESULT VekDftGenUpdateTaskData::GetObject(VekBaseUnknown_var& object) const {
  object = object_;
  return object ? S_OK : E_UNEXPECTED;
}

HRESULT VekDftGenProcessMgrServices::RetrieveProcessManager(const VekIView_var& view,
                                                            VekIProcessManager** manager) {
  if (!view || !manager) return E_INVALIDARG;
  VekILinkableObject_var linkable = view;
  VekIDftDocumentServices_var document = linkable ? linkable->GetDocument() : nullptr;
  VekIProcessManager_var found;
  if (!document || FAILED(document->GetDrawing(VekIProcessManager::ClassId(), found.ReceiveAny())) || !found)
    return E_FAIL;
  return found.GiveTo(manager);
}

static void TellListeners(VekDftGenUpdateTaskData& data) {
  constexpr int kTaskOfView = 8;
  VekPLMUpdateDispatcher* dispatcher =
      VekPLMUpdateEventManager::RetrieveDispatcherFromEngine(VekPLMUpdateEventManager::GetEngine());
  // Listeners are optional: without a dispatcher the step still goes to the process manager.
  if (!dispatcher) return;
  VekPLMUpdateEvent_var event;
  *event.Receive() = VekAssemblyUpdateFactory::InstantiatePLMUpdateEvent();
  event->SetKind(kTaskOfView);
  // The event gets the address of a local of SetNextTask, so listeners must not keep it beyond
  // that call.
  event->SetData(&data);
  dispatcher->Dispatch(event);
}

HRESULT VekDftGenProcessMgrServices::SetNextTask(const VekIView_var& view, const char* step,
                                                 const char* defaultText, VekIProcessManager* manager,
                                                 int pass) {
  VekIProcessManager_var watcher = manager;
  if (!watcher && FAILED(RetrieveProcessManager(view, watcher.Receive()))) return E_FAIL;
  VekUnicodeString name;
  if (VekINavigateObject_var navigated = view) {
    std::unique_ptr<VekListValVekUnicodeString> names(navigated->GetIdentificators());
    if (names && names->Size()) name = (*names)[1];
  }
  // Sixteen hexadecimal digits and the closing zero.
  char address[17];
  std::snprintf(address, sizeof address, "%016zx", reinterpret_cast<std::size_t>(view->GetImpl(0)));
  // The address keeps equal steps of different views apart, and the pass equal steps of one view.
  // Address 7f10, step "Cut" and pass 2 give "0000000000007f10Cut#2".
  VekUnicodeString key = VekUnicodeString(address) + step;
  if (pass) key = key + "#" + VekUnicodeString().BuildFromNum(pass);
  const VekUnicodeString text =
      VekMsgCatalog::BuildMessage("VekMessageForViewUpdate", step, nullptr, 0, defaultText);

  VekDftGenUpdateTaskData data;
  data.texts = {name, text};
  TellListeners(data);
  return watcher->GoToTask(key, name, text, 2, 0) == 1 ? S_FALSE : S_OK;
}
