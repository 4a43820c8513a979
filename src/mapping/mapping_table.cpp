#include "mapping/mapping_table.h"

#include "early_items/edge_item.h"
#include "mapping/overload_info.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/runtime/system.h"

VEK_EXTENSION(VekGenItemMappingTable, VekDataExtension, "GenItemMappingTable")
VEK_ANSWERS(VekGenItemMappingTable, VekIGenItemMappingTable)
VEK_ANSWERS(VekGenItemMappingTable, VekIDftGen2DTo3DStabilizerTable)
VEK_ANSWERS(VekGenItemMappingTable, VekIDftGenResetData)
VEK_ANSWERS(VekGenItemMappingTable, VekIDrwSubscriber)

VekGenItemMappingTable::VekGenItemMappingTable() : timer_(VekResetTimes()) {}

VekIView_var VekGenItemMappingTable::View() {
  VekISpecObject_var feature = GetFather();
  return feature ? feature->GetFather() : VekISpecObject_var();
}

VekISpecObject_var VekGenItemMappingTable::NewElement(const char* type) {
  VekISpecObject_var element;
  if (SUCCEEDED(VekOsmSUHandler(type, "", "DraftCatalog.feat").Instanciate(element, GetFeatContainer())))
    Fields().AddFeature(kElements, element);
  return element;
}

const VekMeshItems& VekGenItemMappingTable::MeshItems() {
  if (!meshItems_) meshItems_.emplace(*ViewFeature());
  return *meshItems_;
}

// ---- The view's events ----

HRESULT VekGenItemMappingTable::DoConnection() {
  RemoveConnection();
  index_.reset();
  meshItems_.reset();
  rasterResults_.reset();
  ForgetAreas();
  lastLook_.reset();
  VekIHlrView_var view = ViewFeature();
  if (!view) return E_FAIL;
  connectionCount_ = FAILED(view->IsAResultHRV()) ? view->GetDrawItemList().Size() : 0;
  VekIModelEvents_var events = view;
  if (!connectionCount_ || !events) return S_OK;
  VekNotificationDispatcher* dispatcher = events->GetDispatcher();
  callback_ =
      AddCallback(this, dispatcher, dispatcher->GetConnexion(), &VekGenItemMappingTable::OnEventCalled);
  return S_OK;
}

void VekGenItemMappingTable::Unsubscribe(VekIHlrView* view) {
  if (VekIModelEvents_var events = view) RemoveCallback(this, events->GetDispatcher(), callback_);
  callback_ = 0;
}

HRESULT VekGenItemMappingTable::RemoveConnection() {
  if (!callback_) return E_FAIL;
  if (VekIHlrView_var view = ViewFeature()) {
    Unsubscribe(view);
    connectionCount_ = 0;
  }
  return S_OK;
}

HRESULT VekGenItemMappingTable::RemoveConnectionForChild(const VekBaseUnknown_var&) {
  if (!connectionCount_) return E_FAIL;
  if (--connectionCount_ || !callback_) return S_OK;
  VekIHlrView_var view = ViewFeature();
  if (!view) return E_FAIL;
  Unsubscribe(view);
  return S_OK;
}

// ---- Switches ----

HRESULT VekGenItemMappingTable::Enable() {
  disabled_ = false;
  return S_OK;
}
HRESULT VekGenItemMappingTable::Disable() {
  disabled_ = true;
  return S_OK;
}
HRESULT VekGenItemMappingTable::ResetData() {
  elementsNeedUpdate_ = true;
  return RemoveHashTables();
}

// ---- Elements by the product that they stand for ----

HRESULT VekGenItemMappingTable::RemoveHashTables() {
  products_.reset();
  productsWithSpecs_.reset();
  return S_OK;
}

static VekIDftLinkableObject_var ProductOf(VekBaseUnknown* element) {
  VekIDftGen2DTo3DStabilizer_var stabilizer = element;
  VekIDftLinkableObject_var product;
  return stabilizer && SUCCEEDED(stabilizer->GetProduct(product.Receive())) ? product
                                                                            : VekIDftLinkableObject_var();
}

void VekGenItemMappingTable::Enter(std::optional<ProductTable>& table, const VekISpecObject_var& element) {
  VekIDftLinkableObject_var product = table ? ProductOf(element) : VekIDftLinkableObject_var();
  if (!product) return;
  VekISpecObject_var& entry = table->FindOrAdd(product);
  if (!entry) entry = element;
}

static bool HasSpecs(VekIDftGen2DTo3DStabilizer& element) {
  int specs[4] = {-1, -1, -1, -1};
  element.GetCutSpec(&specs[0]);
  element.GetUseSpec(&specs[1]);
  element.GetHiddenSpec(&specs[2]);
  element.GetBackgroundSpec(&specs[3]);
  return std::any_of(std::begin(specs), std::end(specs), [](int spec) { return spec != -1; });
}

void VekGenItemMappingTable::InitHashTables() {
  if (!GetAttribute(kElements)) return;
  products_.emplace();
  productsWithSpecs_.emplace();
  for (const VekISpecObject_var& element : Elements()) {
    Enter(products_, element);
    if (VekIDftGen2DTo3DStabilizer_var stabilizer = element; stabilizer && HasSpecs(*stabilizer))
      Enter(productsWithSpecs_, element);
  }
}

// ---- Kinds of elements ----

VekGenItemMappingTable::ElementKind VekGenItemMappingTable::GetGMEType(VekBaseUnknown* element) {
  VekIDftGen2DTo3DStabilizer_var stabilizer = element;
  if (!stabilizer) return kNoElement;
  VekGenItemMappingElt_var older = element;
  return older && SUCCEEDED(older->IsProductValuated()) ? kOfProduct : kOfItem;
}

HRESULT VekGenItemMappingTable::SplitGMEList(int flag, Objects* selected) {
  if (!selected) return E_INVALIDARG;
  selected->RemoveAll();
  VekListValVekISpecObject_var elements = Elements();
  for (const VekISpecObject_var& element : elements)
    if (VekIDftGen2DTo3DStabilizer_var stabilizer = element)
      if (SUCCEEDED(stabilizer->IsProductValuated()) == (flag == 0)) selected->Append(element);
  if (!elements.Size()) return E_FAIL;
  return selected->Size() ? S_OK : S_FALSE;
}

HRESULT VekGenItemMappingTable::IsThereAnyOPorGO(unsigned char mode, unsigned char* overloads,
                                                 unsigned char* localChanges) {
  if (!overloads || !localChanges) return E_INVALIDARG;
  *overloads = *localChanges = 0;
  VekListValVekISpecObject_var elements = Elements();
  for (const VekISpecObject_var& element : elements) {
    ElementKind kind = GetGMEType(element);
    if (kind == kOfProduct) *overloads = 1;
    if (kind == kOfItem) *localChanges = 1;
    if (mode ? *localChanges : *overloads) break;
  }
  return elements.Size() > 0;
}
HRESULT VekGenItemMappingTable::IsThereAnyOverloadProperties(unsigned char* any) {
  unsigned char other;
  return IsThereAnyOPorGO(0, any, &other);
}
HRESULT VekGenItemMappingTable::IsThereAnyLocalGraphicLayout(unsigned char* any) {
  unsigned char other;
  return IsThereAnyOPorGO(1, &other, any);
}

// An item whose document is not known yet is told what kind it is.
void VekGenItemMappingTable::ManageInitOnGIE(VekBaseUnknown* element, VekBaseUnknown* item) {
  VekHandle<VekEarlyGenItemExt> edge = item;
  if (!element || !edge || edge->GetTypeDoc() != VekGenItemData::kUnknown) return;
  VekGenItemMappingElt_var older = element;
  VekGenItemMappingElt2_var light = element;
  bool isOlderModel = (older && SUCCEEDED(older->IsFromK1())) || (light && SUCCEEDED(light->IsFromK1()));
  edge->SetTypeDoc(isOlderModel ? VekGenItemData::kOlderModel : VekGenItemData::kPart);
}
