#include "platform/products/components.h"

#include <functional>

#include "platform/features/feature.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/products/filters.h"
#include "platform/products/product_model.h"
#include "platform/runtime/scripting.h"

// ---- Identity ----

class VekAdpPLMIdentificator : public VekIAdpPLMIdentificator {
  VEK_COMPONENT(VekAdpPLMIdentificator)
 public:
  VekAdpPLMIdentificator() = default;
  explicit VekAdpPLMIdentificator(const GUID& identity) : identity_(identity) {}
  GUID GetIdentity() override { return identity_; }
  int IsEqual(const VekBaseUnknown* other) const override {
    auto* same = dynamic_cast<const VekAdpPLMIdentificator*>(other);
    return same && same->identity_ == identity_;
  }

 private:
  GUID identity_;
};
VEK_EXTENSION(VekAdpPLMIdentificator, VekStandalone)
VEK_ANSWERS(VekAdpPLMIdentificator, VekIAdpPLMIdentificator)

VekIAdpPLMIdentificator_var VekMakeIdentificator(const GUID& identity) {
  return new VekAdpPLMIdentificator(identity);
}
HRESULT VekPrdComponent::GetAdpIdentificator(VekIAdpPLMIdentificator** identificator) {
  return VekMakeIdentificator(GetIdentity()).GiveTo(identificator);
}

HRESULT VekPLMID::GetPLMIDFromAdpIdentificator(VekIAdpPLMIdentificator* identificator, VekPLMID& id) {
  if (!identificator) return E_INVALIDARG;
  id = VekPLMID(identificator->GetIdentity());
  return S_OK;
}

HRESULT VekAdpAccessToolbox::GetAdpIdentificatorFromLoaded(VekBaseUnknown* component,
                                                           VekIAdpPLMIdentificator** identificator) {
  VekIPLMComponent_var loaded = component;
  return loaded ? loaded->GetAdpIdentificator(identificator) : E_INVALIDARG;
}

HRESULT VekPLMComponentInterfacesServices::GetPLMComponentsInSession(VekListPtrVekIPLMComponent& components) {
  for (VekPrdContainer* container : VekPrdContainer::ListAll()) {
    for (const auto& [number, component] : container->GetComponents()) {
      component->AddRef();
      components.Append(component);
    }
  }
  return S_OK;
}

class VekPLMLinkable : public VekIPLMLinkable {
  VEK_COMPONENT(VekPLMLinkable)
 public:
  HRESULT GetPLMComponent(VekBaseUnknown* object, VekIPLMComponent** component) override {
    if (!component) return E_INVALIDARG;
    *component = nullptr;
    if (VekIPLMComponent_var self = object) return self.GiveTo(component);
    if (auto* place = object ? dynamic_cast<VekPrdPlace*>(object->GetImpl()) : nullptr)
      return VekIPLMComponent_var(place->GetRelated()).GiveTo(component);

    // An element of a document belongs to the representation that holds the document.
    VekILinkableObject_var linkable = object;
    VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
    for (VekPrdContainer* container : VekPrdContainer::ListAll())
      for (const auto& [number, candidate] : container->GetComponents())
        if (auto* content = dynamic_cast<VekPrdRepReference*>(candidate);
            document && content && content->GetDocument() == document)
          return VekIPLMComponent_var(content).GiveTo(component);
    return E_FAIL;
  }
};
VEK_EXTENSION(VekPLMLinkable, VekStandalone)
VEK_ANSWERS(VekPLMLinkable, VekIPLMLinkable)
VEK_CREATES(VekPLMLinkable)

VEK_EXTENSION(VekQemNavComplexObj, VekStandalone)
VEK_ANSWERS(VekQemNavComplexObj, VekIPLMComponent)

VekQemNavComplexObj::VekQemNavComplexObj(const VekPLMID& id, const VekListPtrVekIPLMComponent& path)
    : id_(id) {
  for (VekIPLMComponent* component : path) path_.Append(component);
}
HRESULT VekQemNavComplexObj::GetAdpIdentificator(VekIAdpPLMIdentificator** identificator) {
  return VekMakeIdentificator(id_.GetIdentity()).GiveTo(identificator);
}

int VekQemNavComplexObj::IsEqual(const VekBaseUnknown* other) const {
  const auto* same = dynamic_cast<const VekQemNavComplexObj*>(other);
  return same && same->id_ == id_;
}

HRESULT VekQemNavPLMServices::CreateSimpleObj(const VekPLMID& id, VekIPLMComponent** object) {
  if (id.IsNull()) return E_INVALIDARG;
  return VekIPLMComponent_var(new VekQemNavComplexObj(id, {})).GiveTo(object);
}

HRESULT VekQemNavPLMServices::GetCompInTOSFromNavPLMComp(VekIPLMComponent* object,
                                                         VekIPLMComponent** component) {
  if (!object || !component) return E_INVALIDARG;
  *component = nullptr;
  VekIAdpPLMIdentificator_var identificator;
  object->GetAdpIdentificator(identificator.Receive());
  const VekIPLMComponent_var loaded = VekFindLoadedComponent(VekPLMID(identificator->GetIdentity()));
  return loaded ? loaded.GiveTo(component) : E_FAIL;
}

HRESULT VekPLMClientCoreProtectedServices::GetCompUpdateStampAsInt(
    VekIPLMClientCoreSpecializedEntity* component, int* stamp) {
  if (!component || !stamp) return E_INVALIDARG;
  *stamp = component->GetUpdateStamp();
  return S_OK;
}

// ---- How instances look ----

class VekPrdLooks : public PLMIPersistentGraphicalPropertiesServices {
  VEK_COMPONENT(VekPrdLooks)
 public:
  HRESULT GetProperties(const VekListPtrVekIPLMComponent& path, int kind, int mode,
                        VekListPtr<VekVisPropertiesValues>& properties) override {
    for (VekIPLMComponent* component : path) GetProperties(component, kind, mode, properties);
    return S_OK;
  }
  HRESULT GetProperties(VekIPLMComponent* component, int kind, int,
                        VekListPtr<VekVisPropertiesValues>& properties) override {
    const auto* known = component ? dynamic_cast<VekPrdComponent*>(component->GetImpl()) : nullptr;
    VekVisPropertiesValues asked;
    if (known && asked.Take(known->GetLooks(), kind)) properties.Append(new VekVisPropertiesValues(asked));
    return S_OK;
  }
};
VEK_EXTENSION(VekPrdLooks, VekStandalone)
VEK_ANSWERS(VekPrdLooks, PLMIPersistentGraphicalPropertiesServices)
// An application that keeps them itself has a component of this name, too, which comes later and counts.
VEK_REGISTRATION(RegisterCreationOfLooks,
                 VekFillDictionary::RegisterFunctionCreation("PLMPersistentGraphicalPropertiesServices",
                                                             []() -> VekBaseUnknown* {
                                                               return new VekPrdLooks;
                                                             }))

// ---- Scripting ----

// Products, representations, bodies and features: each leads to what it holds.
class VekPrdScripting : public VekBaseObject, public VekIBaseAccess {
  VEK_COMPONENT(VekPrdScripting, VekBaseObject)
 public:
  HRESULT GetScriptingObject(VekIABase** object) override { return VekIABase_var(this).GiveTo(object); }
  HRESULT GetObject(VekBaseUnknown** object) override { return VekBaseUnknown_var(GetImpl()).GiveTo(object); }
  // By its name, or by its number from 1 on.
  HRESULT GetItem(const VARIANT& id, VekIABase** item) override;
};
VEK_EXTENSION(VekPrdScripting, VekCodeExtension, "VekPrdComponent", "VekPrdPlace", "VekFeature")
VEK_ANSWERS(VekPrdScripting, VekIBaseAccess)

// What an object holds, by its position from 1 on. Only the one that is wanted is made: a product may place
// thousands.
struct ScriptedItems {
  int count;
  std::function<VekBaseUnknown_var(int)> getNamed;  // answers the name
  std::function<VekBaseUnknown_var(int)> get;
};

// Occurrences know their whole way from the root, which a reference does not.
static ScriptedItems ListScriptedItems(const VekHandle<VekPrdOccurrence>& product) {
  const auto& representations = product->GetPlaced()->GetRepresentations();
  const auto& instances = product->GetPlaced()->GetInstances();
  const int first = static_cast<int>(representations.size());
  auto find = [&representations, &instances, first](int position) -> VekPrdComponent* {
    if (position <= first) return representations[position - 1];
    return instances[position - first - 1];
  };
  return {first + static_cast<int>(instances.size()), find,
          [=](int position) { return product->FindChild(find(position)); }};
}

// Of a representation the bodies of its part.
static ScriptedItems ListScriptedItems(const VekBaseUnknown_var& object) {
  VekINavigateObject_var holder = object;
  VekIPLMNavOccurrence_var root;
  if (const VekIDftGenRootOccurrenceMgt_var reference = object) reference->GetRootOccurrence(root.Receive());
  if (VekHandle<VekPrdOccurrence> product = root ? VekBaseUnknown_var(root) : object)
    return ListScriptedItems(product);
  if (VekIPLMNavRepOccurrence_var(object) || VekIPrdRepInstance_var(object) ||
      VekIPsiRepresentationReference_var(object)) {
    VekIContainerOfDocument_var content;
    VekIPrdObject_var(object)->GetReference(VekIContainerOfDocument::ClassId(), content.ReceiveAny());
    const VekIPrtContainer_var part = content ? content->GetSpecContainer() : VekIContainer_var();
    holder = part ? part->GetPart() : VekISpecObject_var();
  }
  const std::shared_ptr<VekListValVekBaseUnknown_var> items(holder ? holder->GetChildren() : nullptr);
  auto get = [items](int position) { return (*items)[position]; };
  return {items ? items->Size() : 0, get, get};
}

HRESULT VekPrdScripting::GetItem(const VARIANT& id, VekIABase** item) {
  if (!item) return E_INVALIDARG;
  *item = nullptr;
  VekUnicodeString name;
  int position = 0;
  const bool isNamed = SUCCEEDED(id.GetString(name));
  if (!isNamed && FAILED(id.GetLong(position))) return E_INVALIDARG;
  const ScriptedItems items = ListScriptedItems(VekBaseUnknown_var(GetImpl(0)));
  if (isNamed)
    for (position = 1; position <= items.count; ++position)
      if (const VekIAlias_var named = items.getNamed(position); named && named->GetAlias() == name) break;
  if (position < 1 || position > items.count) {
    const std::string last = "the number of the last item is " + std::to_string(items.count);
    VekExplainRefusal(isNamed ? "there is no item of this name" : last.c_str());
    return E_INVALIDARG;
  }
  return VekIABase_var(items.get(position)).GiveTo(item);
}

// ---- Extensions ----

VEK_EXTENSION(VekPrdExtension, VekStandalone)

namespace {
VekPrdRepReference* AsRepReference(VekIPsiRepresentationReference* representation) {
  return representation ? dynamic_cast<VekPrdRepReference*>(representation->GetImpl()) : nullptr;
}
}  // namespace

HRESULT VekDbiPLMExtensionServices::GetExtension(VekIPsiRepresentationReference* representation,
                                                 VekBaseUnknown** extension) {
  VekPrdRepReference* reference = AsRepReference(representation);
  if (!reference || !extension) return E_INVALIDARG;
  *extension = nullptr;
  return reference->extension ? reference->extension.GiveTo(extension) : S_OK;
}

HRESULT VekDbiPLMExtensionServices::CreateExtension(VekIPsiRepresentationReference* representation,
                                                    VekBaseUnknown** extension) {
  VekPrdRepReference* reference = AsRepReference(representation);
  if (!reference) return E_INVALIDARG;
  if (!reference->extension) reference->extension = new VekPrdExtension;
  return reference->extension.GiveTo(extension);
}

VekDbiPLMExtensionAttrAccess* VekDbiPLMExtensionAttrAccess::CreatePLMExtensionAttrAccessor(
    VekIPsiRepresentationReference* representation) {
  VekPrdRepReference* reference = AsRepReference(representation);
  return reference && reference->extension ? new VekDbiPLMExtensionAttrAccess(reference->extension) : nullptr;
}

namespace {
template <class Value>
HRESULT Read(const std::map<VekUnicodeString, Value>& values, const VekUnicodeString& name, Value& value) {
  auto found = values.find(name);
  if (found == values.end()) return E_FAIL;
  value = found->second;
  return S_OK;
}
VekPrdExtension& Values(const VekBaseUnknown_var& extension) {
  return dynamic_cast<VekPrdExtension&>(*extension);
}
}  // namespace

HRESULT VekDbiPLMExtensionAttrAccess::GetString(const VekUnicodeString& name, VekUnicodeString& value) const {
  return Read(Values(extension_).texts, name, value);
}
HRESULT VekDbiPLMExtensionAttrAccess::GetDate(const VekUnicodeString& name, VekTime& value) const {
  return Read(Values(extension_).dates, name, value);
}
HRESULT VekDbiPLMExtensionAttrAccess::SetString(const VekUnicodeString& name, const VekUnicodeString& value) {
  Values(extension_).texts[name] = value;
  return S_OK;
}
HRESULT VekDbiPLMExtensionAttrAccess::SetDate(const VekUnicodeString& name, const VekTime& value) {
  Values(extension_).dates[name] = value;
  return S_OK;
}

// ---- Types ----

class VekPrdType : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekPrdType)
 public:
  explicit VekPrdType(const VekUnicodeString& name = {}) : name(name) {}
  int IsEqual(const VekBaseUnknown* other) const override {
    auto* type = dynamic_cast<const VekPrdType*>(other);
    return type && type->name == name;
  }
  const VekUnicodeString name;
};
VEK_EXTENSION(VekPrdType, VekStandalone)

HRESULT VekPLMTypeH::GetIAdpType(VekBaseUnknown** type) const {
  return VekBaseUnknown_var(new VekPrdType(name_)).GiveTo(type);
}
HRESULT VekPLMTypeServices::GetAdpTypeOfComponent(VekIPLMComponent* component, VekBaseUnknown** type) {
  if (!component) return E_INVALIDARG;
  const VekISpecObject_var feature = component;
  return VekPLMTypeH(feature ? feature->GetType() : VekUnicodeString(component->IsA())).GetIAdpType(type);
}
// One type serves both: PLM and knowledge name it alike.
HRESULT VekPLMTypeServices::GetKweTypeFromAdpType(VekBaseUnknown* type, VekBaseUnknown** knowledgeType) {
  return VekBaseUnknown_var(type).GiveTo(knowledgeType);
}
HRESULT VekCkeTypeProtectedServices::RetrieveKnowledgeType(const VekUnicodeString& name,
                                                           VekBaseUnknown** knowledgeType) {
  return VekBaseUnknown_var(new VekPrdType(name)).GiveTo(knowledgeType);
}

// ---- As the knowledge language sees them ----

class VekCkePrdComponent : public VekICkeObject {
  VEK_COMPONENT(VekCkePrdComponent)
 public:
  VekIValue_var GetAttributeValue(const VekUnicodeString& name) override {
    VekIPsiPLMProperties_var properties = this;
    VekIValue_var value;
    if (properties) properties->GetValue(name, value.Receive());
    return value;
  }
};
VEK_EXTENSION(VekCkePrdComponent, VekCodeExtension, "VekPrdComponent")
VEK_ANSWERS(VekCkePrdComponent, VekICkeObject)
