#include "platform/products/assembly.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "platform/products/product_model.h"

namespace {

template <class Component>
Component* As(VekIPrdObject* object) {
  return object ? dynamic_cast<Component*>(object->GetImpl()) : nullptr;
}

VekPrdContainer* ContainerOf(VekDocument* document) {
  return document ? dynamic_cast<VekPrdContainer*>(document->GetContainer("VekPrdContainer")) : nullptr;
}

VekUnicodeString NumberedName(const VekUnicodeString& base, std::size_t number) {
  return base + "." + VekUnicodeString().BuildFromNum(static_cast<int>(number));
}

}  // namespace

VekDocument_var VekProductServices::CreateDocument() {
  VekDocument_var document = new VekDocument("VekProduct");
  document->AddContainer(new VekPrdContainer);
  return document;
}

// An attribute of references whose last instance was deleted. They stay in their document, and are no roots.
static constexpr char kTakenOut[] = "TakenOut";

static std::set<const VekPrdReference*> ListPlaced(const VekPrdContainer& container) {
  std::set<const VekPrdReference*> placed;
  for (const VekPrdReference_var& reference : container.GetReferences())
    for (const VekPrdInstance_var& instance : reference->GetInstances()) placed.insert(instance->GetPlaced());
  return placed;
}

VekIPrdObject_var VekProductServices::GetRoot(VekDocument* document) {
  enum { kNone, kTakenOutOfOthers, kHoldsNone, kHoldsOthers };
  const auto rate = [](const VekPrdReference& reference) {
    if (reference.GetAttributes().count(kTakenOut)) return kTakenOutOfOthers;
    return reference.GetInstances().empty() ? kHoldsNone : kHoldsOthers;
  };
  VekPrdContainer* container = ContainerOf(document);
  if (!container) return nullptr;
  const std::set<const VekPrdReference*> placed = ListPlaced(*container);
  VekIPrdObject_var root;
  int best = kNone;
  for (const VekPrdReference_var& reference : container->GetReferences()) {
    if (placed.count(reference) || rate(*reference) <= best) continue;
    best = rate(*reference);
    root = reference;
  }
  return root;
}

static void AddMissingParts(VekPrdReference* product, std::set<VekPrdReference*>& met,
                            std::vector<VekUnicodeString>& missing) {
  if (!met.insert(product).second) return;
  for (const VekPrdRepInstance_var& instance : product->GetRepresentations()) {
    VekPrdRepReference* part = instance->GetPlaced();
    if (!part->Is3DRepresentation() || part->GetDocument()) continue;
    const VekUnicodeString path = part->GetSavedContent().path;
    missing.push_back(path.IsEmpty() ? part->GetAlias() : path);
  }
  for (const VekPrdInstance_var& instance : product->GetInstances())
    AddMissingParts(instance->GetPlaced(), met, missing);
}

std::vector<VekUnicodeString> VekProductServices::ListMissingParts(VekIPrdObject* reference) {
  std::vector<VekUnicodeString> missing;
  std::set<VekPrdReference*> met;
  if (auto* product = As<VekPrdReference>(reference)) AddMissingParts(product, met, missing);
  return missing;
}

VekIPrdObject_var VekProductServices::CreateProduct(VekDocument* document, const VekUnicodeString& name) {
  VekPrdContainer* container = ContainerOf(document);
  if (!container) return nullptr;
  VekPrdReference_var reference = new VekPrdReference(container, name);
  container->Keep(reference);
  return reference;
}

static bool IsFinite(const VekMathTransformation& position) {
  double coefficients[12];
  position.GetCoef(coefficients);
  return std::ranges::all_of(coefficients, [](double one) { return std::isfinite(one); });
}

VekIPrdObject_var VekProductServices::AddInstance(VekIPrdObject* father, VekIPrdObject* reference,
                                                  const VekMathTransformation& position,
                                                  const VekUnicodeString& name) {
  auto* holder = As<VekPrdReference>(father);
  auto* placed = As<VekPrdReference>(reference);
  if (!holder || !placed || !holder->GetContainer() || holder->GetContainer() != placed->GetContainer() ||
      placed->Contains(holder) || !IsFinite(position))
    return nullptr;
  VekPrdInstance_var instance = new VekPrdInstance(
      dynamic_cast<VekPrdContainer*>(holder->GetContainer()),
      name.IsEmpty() ? NumberedName(placed->GetAlias(), holder->GetInstances().size() + 1) : name, placed,
      position);
  holder->Add(instance);
  return instance;
}

VekIPrdObject_var VekProductServices::AddRepresentation(VekIPrdObject* reference, VekDocument* content,
                                                        const VekUnicodeString& name) {
  auto* holder = As<VekPrdReference>(reference);
  auto* container = holder ? dynamic_cast<VekPrdContainer*>(holder->GetContainer()) : nullptr;
  if (!container || !content) return nullptr;
  VekUnicodeString ownName = name.IsEmpty() ? holder->GetAlias() : name;
  VekPrdRepReference_var representation = new VekPrdRepReference(container, ownName, content);
  if (representation->Is3DRepresentation()) {
    // What views look for: the definition of the product's shape, and a product that is a part.
    representation->SetAttribute("V_nature", "Definition");
    if (!holder->GetAttributes().count("V_usage")) holder->SetAttribute("V_usage", "3DPart");
  }
  VekPrdRepInstance_var instance = new VekPrdRepInstance(
      container, NumberedName(ownName, holder->GetRepresentations().size() + 1), representation);
  holder->Add(instance);
  return instance;
}

HRESULT VekProductServices::Remove(VekIPrdObject* instance) {
  const VekPrdComponent_var component = As<VekPrdComponent>(instance);  // nobody else may hold it then
  VekIPrdObject_var father;
  if (!component || FAILED(component->GetFatherProduct(VekIPrdObject::ClassId(), father.ReceiveAny())) ||
      !As<VekPrdReference>(father)->Remove(component))
    return E_FAIL;
  auto* removed = As<VekPrdInstance>(instance);
  const VekPrdContainer* container = removed ? ContainerOf(removed->GetDocument()) : nullptr;
  if (container && !ListPlaced(*container).count(removed->GetPlaced()))
    removed->GetPlaced()->SetAttribute(kTakenOut, 1);
  return S_OK;
}

HRESULT VekProductServices::SetPosition(VekIPrdObject* instance, const VekMathTransformation& position) {
  auto* placed = As<VekPrdInstance>(instance);
  if (!placed || !IsFinite(position)) return E_INVALIDARG;
  placed->SetPlacement(position);
  return S_OK;
}

HRESULT VekProductServices::SetLooks(VekIPrdObject* instance, const VekVisPropertiesValues& looks) {
  auto* placed = As<VekPrdInstance>(instance);
  if (!placed) return E_INVALIDARG;
  placed->SetLooks(looks);
  return S_OK;
}

HRESULT VekProductServices::SetAttribute(VekIPrdObject* object, const VekUnicodeString& name,
                                         const CORBAAny& value) {
  auto* component = As<VekPrdComponent>(object);
  if (!component) return E_INVALIDARG;
  component->SetAttribute(name, value);
  // Drawings look at the stamps of what a product holds, not at its own.
  constexpr char kForDrawings[] = "E_Drw", kSupplier[] = "V_SupplierName";  // some of them are never cut
  auto* reference = As<VekPrdReference>(object);
  if (!reference || !(name.ToStdString().starts_with(kForDrawings) || name == kSupplier)) return S_OK;
  auto renewStamp = [](VekPrdComponent* held) {
    if (held) held->Change([] {}, [] {});
  };
  for (const VekPrdInstance_var& instance : reference->GetInstances()) renewStamp(instance);
  for (const VekPrdRepInstance_var& representation : reference->GetRepresentations()) {
    VekIPrdObject_var content;
    representation->GetReference(VekIPrdObject::ClassId(), content.ReceiveAny());
    renewStamp(As<VekPrdRepReference>(content));
  }
  return S_OK;
}
