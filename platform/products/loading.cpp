/*
 * Tells callers that representations are in edition mode, and opens components by making sure that
 * the documents they need can be had. There are two ways in. The open service takes components and
 * answers with a list that has one entry for each. The protected opener first gathers identifiers
 * through its AddElement methods, and CompleteAndOpen then looks them up in the session and fills
 * a VekPLMComponentData, from which the caller fetches them. A failure on one component does not
 * stop the others in either way; it shows in the returned code.
 */
#include "platform/products/loading.h"

#include "platform/products/assembly.h"
#include "platform/products/product_model.h"
#include "platform/runtime/links.h"

class VekPsiRepRefRetrieveMode : public VekIPsiRepRefRetrieveMode {
  VEK_COMPONENT(VekPsiRepRefRetrieveMode)
 public:
  HRESULT GetRetrieveMode(VekIPsiRepresentationReference* representation, int* mode) override {
    if (!representation || !mode) return E_INVALIDARG;
    *mode = VekIPrdWorkMode::EditionMode;
    return S_OK;
  }
};
VEK_EXTENSION(VekPsiRepRefRetrieveMode, VekStandalone)
VEK_ANSWERS(VekPsiRepRefRetrieveMode, VekIPsiRepRefRetrieveMode)
VEK_CREATES(VekPsiRepRefRetrieveMode)

const VekOmbConstants& omb_cst() {
  // Built at the first call and shared from then on, so the returned reference stays good for
  // later calls.
  static const VekOmbConstants constants;
  return constants;
}

// Everything is in its richest mode, so there is never an operation to run.
class VekSwitchEngine : public VekIOmiSwitchEngine {
  VEK_COMPONENT(VekSwitchEngine)
 public:
  HRESULT SetRules(const VekOmbLoadingModeRuleSet&) override { return S_OK; }
  // Keeps nothing of the object: null is refused, and anything else counts as already switched.
  HRESULT AddObject(VekIPsiRepresentationLoadMode* representation) override {
    return representation ? S_OK : E_INVALIDARG;
  }
  // Leaves the list as it came and answers S_OK, not S_FALSE, so a caller has no reason to ask the
  // user.
  HRESULT ComputeOperations(VekListPtrVekOmbSwitchOperation&) override { return S_OK; }
  HRESULT Run(VekListPtrVekOmbSwitchOperation&) override { return S_OK; }
};
VEK_EXTENSION(VekSwitchEngine, VekStandalone)
VEK_ANSWERS(VekSwitchEngine, VekIOmiSwitchEngine)

HRESULT VekOmbSwitchSessionService::CreateSwitchEngine(VekIOmiSwitchEngine** engine) {
  // The engine of the host goes first. Whether there is one is read from the handle, not from the
  // returned code; when it stays empty, the engine above that does nothing takes its place.
  VekIOmiSwitchEngine_var ofHost;
  VekInstantiateComponent("VekOmbSwitchEngine", VekIOmiSwitchEngine::ClassId(), ofHost.ReceiveAny());
  return (ofHost ? ofHost : VekIOmiSwitchEngine_var(new VekSwitchEngine)).GiveTo(engine);
}

HRESULT VekPLMServices::CreatePLMEditorRoots(const VekListPtrVekIPLMComponent& roots,
                                             VekBaseUnknown** editorRoots) {
  VekIUnknownList_var list = new VekIUnknownListImpl;
  for (VekIPLMComponent* root : roots) list->Add(~0u, root);
  return list.GiveTo(editorRoots);
}

// ---- Opening ----

// Opens the files of all parts that the component is, or that stand below it.
static bool OpenContent(VekPrdComponent* component) {
  // A representation instance is replaced by the reference that it places, since the document
  // hangs on the reference. Other components skip this step and are judged by the missing parts
  // below their reference; null ends as false.
  if (auto* instance = dynamic_cast<VekPrdRepInstance*>(component)) component = instance->GetPlaced();
  if (auto* content = dynamic_cast<VekPrdRepReference*>(component)) return content->GetDocument();
  VekIPrdObject_var reference;
  if (component) component->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
  return reference && VekProductServices::ListMissingParts(reference).empty();
}

class VekPrdOpenServices : public VekIPLMOpen {
  VEK_COMPONENT(VekPrdOpenServices)
 public:
  HRESULT Open(const VekListPtrVekIPLMComponent& components, const VekVUDNavOpenParameters&, int, int,
               VekListValVekBaseUnknown_var& loaded) override {
    HRESULT rc = S_OK;
    for (VekIPLMComponent* component : components) {
      // Declared inside the loop, so that a component that is not found cannot inherit the result
      // of the one before.
      VekIPLMComponent_var opened;
      VekQemNavPLMServices::GetCompInTOSFromNavPLMComp(component, opened.Receive());
      if (!opened || !OpenContent(dynamic_cast<VekPrdComponent*>(opened->GetImpl()))) {
        // The null is still appended, which keeps the entries in step with the input. Of three
        // components with the second one failing, the list gets first, null, third, and the call
        // returns E_FAIL.
        opened = nullptr;
        rc = E_FAIL;
      }
      loaded.Append(opened);
    }
    return rc;
  }
  // Without a user interface there is no editor to list.
  HRESULT OpenEditors(VekBaseUnknown* roots, VekListValVekBaseUnknown_var&) override {
    return roots ? S_OK : E_INVALIDARG;
  }
};
VEK_EXTENSION(VekPrdOpenServices, VekStandalone)
VEK_ANSWERS(VekPrdOpenServices, VekIPLMOpen)

VekIPLMOpen* VekPLMServices::GetOpenServices() {
  // The handle is made with new and never deleted, so no destructor releases the service while the
  // process ends.
  static VekIPLMOpen_var& services = *new VekIPLMOpen_var(new VekPrdOpenServices);
  return services;
}

HRESULT VekPLMComponentData::GetComponent(VekIAdpPLMIdentificator* identificator,
                                          VekIPLMComponent** component) const {
  if (!identificator || !component) return E_INVALIDARG;
  *component = nullptr;
  // The first match wins. Components that cannot give an identifier are passed over.
  for (const VekIPLMComponent_var& opened : components_) {
    VekIAdpPLMIdentificator_var own;
    if (SUCCEEDED(opened->GetAdpIdentificator(own.Receive())) && own == identificator)
      return opened.GiveTo(component);
  }
  return E_FAIL;
}

HRESULT VekPLMComponentData::GetComponent(const IID& iid, void** component) const {
  if (!component) return E_INVALIDARG;
  *component = nullptr;
  // These lists count from 1, so the first component is at 1; the size is checked before it is
  // read.
  return components_.Size() ? components_[1]->QueryInterface(iid, component) : E_FAIL;
}

HRESULT VekAdpProtectedOpener::AddElements(const VekListPtrVekIAdpPLMIdentificator& identificators) {
  // Stops at the first one refused. Those before it stay on the list, so a failed call may still
  // have added some.
  for (VekIAdpPLMIdentificator* identificator : identificators)
    if (HRESULT answer = AddElement(identificator); FAILED(answer)) return answer;
  return S_OK;
}
HRESULT VekAdpProtectedOpener::AddElement(VekIAdpPLMIdentificator* identificator) {
  return identificator ? AddElement(VekPLMID(identificator->GetIdentity())) : E_INVALIDARG;
}
HRESULT VekAdpProtectedOpener::AddElement(const VekPLMID& id) {
  if (id.IsNull()) return E_INVALIDARG;
  // Order is kept and duplicates are not removed: an id added twice is delivered twice.
  wanted_.push_back(id);
  return S_OK;
}
// Goes through the identifier, so the component itself is not held; CompleteAndOpen looks it up
// again by id.
HRESULT VekAdpProtectedOpener::AddElement(VekBaseUnknown* component) {
  VekIAdpPLMIdentificator_var identificator;
  HRESULT answer = VekAdpAccessToolbox::GetAdpIdentificatorFromLoaded(component, identificator.Receive());
  return FAILED(answer) ? answer : AddElement(identificator);
}

HRESULT VekAdpProtectedOpener::CompleteAndOpen(VekPLMComponentData& data, VekOmbLifeCycleRootsBag&,
                                               VekOmbLoadingModeRuleSet*) {
  HRESULT rc = S_OK;
  for (const VekPLMID& id : wanted_) {
    const VekIPLMComponent_var component = VekFindLoadedComponent(id);
    auto* content = component ? dynamic_cast<VekPrdRepReference*>(component->GetImpl()) : nullptr;
    // Only a representation reference must have a document. Any other component is taken as soon
    // as it is found in the session. What is missing is left out without a gap, unlike in the open
    // service: of three ids with one missing, two components are appended and the result is
    // E_FAIL.
    if (component && (!content || content->GetDocument()))
      data.components_.Append(component);
    else
      rc = E_FAIL;
  }
  return rc;
}

VEK_EXTENSION(VekPLMUpdateEvent, VekStandalone)
VekPLMUpdateEvent* VekAssemblyUpdateFactory::InstantiatePLMUpdateEvent() {
  VekPLMUpdateEvent* event = new VekPLMUpdateEvent;
  event->AddRef();
  return event;
}
