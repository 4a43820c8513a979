// Objects together with the way that leads to them.
#include "platform/products/product_model.h"

VEK_EXTENSION(VekOmbObjectInContext, VekStandalone)

namespace {

VekPrdReference* RootOf(VekIPLMComponent* first) {
  VekBaseUnknown* object = first ? first->GetImpl() : nullptr;
  if (auto* instance = dynamic_cast<VekPrdInstance*>(object)) return instance->GetFather();
  if (auto* representation = dynamic_cast<VekPrdRepInstance*>(object)) return representation->GetFather();
  return dynamic_cast<VekPrdReference*>(object);
}

}  // namespace

HRESULT VekOmbObjectInContext::CreateObjectInContext(const VekListPtrVekIPLMComponent& path,
                                                     VekIPLMComponent* component,
                                                     VekOmbObjectInContext** object) {
  if (!component || !object) return E_INVALIDARG;
  VekOmbObjectInContext_var made = new VekOmbObjectInContext;
  made->component_ = component;
  made->object_ = component;

  VekListPtrVekIPLMComponent steps = path;
  if (!steps.Size() || !steps[steps.Size()]->IsEqual(component)) steps.Append(component);
  VekPrdReference* root = RootOf(steps[1]);
  made->root_ = root;
  if (root && root->IsEqual(steps[1])) steps.RemovePosition(1);
  VekIPLMNavOccurrence_var rootOccurrence;
  if (steps.Size() && root && SUCCEEDED(root->GetRootOccurrence(rootOccurrence.Receive())))
    made->occurrence_ = VekPLMOccurrenceWrapper(rootOccurrence, steps).GetOccurrence();
  if (made->occurrence_) made->object_ = made->occurrence_;
  return made.GiveTo(object);
}

HRESULT VekOmbObjectInContext::CreateElementInContext(const VekListPtrVekIPLMComponent& path,
                                                      VekBaseUnknown* element,
                                                      VekOmbObjectInContext** object) {
  if (!element || !path.Size()) return E_INVALIDARG;
  HRESULT answer = CreateObjectInContext(path, path[path.Size()], object);
  if (FAILED(answer)) return answer;
  VekOmbObjectInContext& made = **object;
  made.object_ = element;
  // What the root product itself holds is seen there.
  VekIPLMNavOccurrence_var root;
  if (VekIDftGenRootOccurrenceMgt_var holder = made.occurrence_ ? nullptr : made.root_)
    holder->GetRootOccurrence(root.Receive());
  if (root) made.occurrence_ = root;
  return answer;
}

HRESULT VekOmbObjectInContext::QueryInterface(const IID& iid, void** object) {
  return object_->QueryInterface(iid, object);
}

HRESULT VekOmbObjectInContext::GetPLMComponent(VekIPLMComponent** component) {
  return component_.GiveTo(component);
}

HRESULT VekOmbObjectInContext::GetRootContext(const IID& iid, void** root) {
  if (root_) return root_->QueryInterface(iid, root);
  if (root) *root = nullptr;
  return E_FAIL;
}

HRESULT VekOmbObjectInContext::GetWorkspaceFilter(VekIWSPPVS** filter) {
  if (filter) *filter = nullptr;
  return E_FAIL;
}

// ---- What was picked in 3D ----

class VekPLOInfo : public VekIPLOInfo, public VekILinkableObject {
  VEK_COMPONENT(VekPLOInfo)
 public:
  VekPLOInfo() = default;
  explicit VekPLOInfo(VekOmbObjectInContext* picked) : occurrence_(picked->GetOccurrence()), picked_(picked) {
    picked->QueryInterface(IID_IUnknown, object_.ReceiveAny());
  }

  HRESULT Check() override { return object_ && !object_->IsNull() ? S_OK : E_FAIL; }
  HRESULT GetObject(VekBaseUnknown** object) override { return object_.GiveTo(object); }

  // Of an element or representation the product that holds it.
  HRESULT GetProduct(VekIPrdObject** product) override {
    if (!product) return E_INVALIDARG;
    *product = nullptr;
    VekIPrdObject_var found = occurrence_ ? VekIPrdObject_var(occurrence_) : VekIPrdObject_var(object_);
    if (found && !VekIProduct_var(found)) {
      VekIPrdObject_var father;
      found->GetFatherProduct(VekIPrdObject::ClassId(), father.ReceiveAny());
      found = father;
    }
    return found ? found.GiveTo(product) : E_FAIL;
  }

  HRESULT GetObjectInContext(VekOmbObjectInContext** object) override {
    if (!object) return E_INVALIDARG;
    if (picked_) return picked_.GiveTo(object);
    auto* place = occurrence_ ? dynamic_cast<VekPrdPlace*>(occurrence_->GetImpl()) : nullptr;
    VekIPLMComponent_var component =
        place ? VekIPLMComponent_var(place->GetRelated()) : VekIPLMComponent_var(object_);
    VekListPtrVekIPLMComponent path;
    if (place)
      for (VekPrdComponent* step : place->ListPath()) path.Append(step);
    return VekOmbObjectInContext::CreateObjectInContext(path, component, object);
  }

  HRESULT SetOccurrence(VekILinkableObject* occurrence) override {
    object_ = occurrence_ = occurrence;
    picked_ = nullptr;
    return S_OK;
  }

  VekDocument* GetDocument() override {
    VekILinkableObject_var linkable = object_;
    return linkable ? linkable->GetDocument() : nullptr;
  }
  VekIContainer* GetContainer() override {
    VekILinkableObject_var linkable = object_;
    return linkable ? linkable->GetContainer() : nullptr;
  }

 private:
  VekBaseUnknown_var object_, occurrence_;
  VekOmbObjectInContext_var picked_;
};
VEK_EXTENSION(VekPLOInfo, VekStandalone)
VEK_ANSWERS(VekPLOInfo, VekIPLOInfo)
VEK_ANSWERS(VekPLOInfo, VekILinkableObject)

class VekPLOFactory : public VekIPLOFactory {
  VEK_COMPONENT(VekPLOFactory)
 public:
  HRESULT GetProductPath(VekBaseUnknown* product, VekListValVekIPrdObject_var& path) override {
    if (!VekIPrdObject_var(product)) return E_FAIL;
    VekListValVekBaseUnknown_var steps;
    VekGetOccurrenceServices()->GetPathOfFirstInstances(product, steps);
    for (const VekBaseUnknown_var& step : steps) path.Append(step);
    return S_OK;
  }

  HRESULT GetLinkableOccurrence(VekIPrdObject* root, const VekListValVekIPrdObject_var& path,
                                VekILinkableObject** occurrence) override {
    if (!occurrence) return E_INVALIDARG;
    *occurrence = nullptr;
    VekIPLMNavOccurrence_var top = VekBaseUnknown_var(root);
    if (VekIDftGenRootOccurrenceMgt_var holder = VekBaseUnknown_var(root); holder && !top)
      holder->GetRootOccurrence(top.Receive());
    VekILinkableObject_var found = VekPLMOccurrenceWrapper(top, path).GetOccurrence();
    return found ? found.GiveTo(occurrence) : E_FAIL;
  }

  HRESULT CreatePLOInfo(VekIPLOInfo** info) override { return VekIPLOInfo_var(new VekPLOInfo).GiveTo(info); }
  HRESULT CreatePLOInfo(VekOmbObjectInContext* object, VekIPLOInfo** info) override {
    return object ? VekIPLOInfo_var(new VekPLOInfo(object)).GiveTo(info) : E_INVALIDARG;
  }
};
VEK_EXTENSION(VekPLOFactory, VekStandalone)
VEK_ANSWERS(VekPLOFactory, VekIPLOFactory)

VekIPLOFactory* VekGetPLOFactory() {
  static VekIPLOFactory_var& factory = *new VekIPLOFactory_var(new VekPLOFactory);
  return factory;
}
