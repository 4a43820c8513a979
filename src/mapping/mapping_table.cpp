#include "mapping/mapping_table.h"

#include <algorithm>

#include "mapping/discarded_bodies.h"
#include "mapping/item_search.h"
#include "mapping/product_overloads.h"
#include "mapping/reattachment.h"
#include "mapping/sheet_copies.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"
#include "startup/drafting_settings.h"
#include "visualisation/notifications.h"

VEK_EXTENSION(VekGenItemMappingTable, VekDataExtension, "GenItemMappingTable")
VEK_ANSWERS(VekGenItemMappingTable, VekIGenItemMappingTable)
VEK_ANSWERS(VekGenItemMappingTable, VekIDftGen2DTo3DStabilizerTable)
VEK_ANSWERS(VekGenItemMappingTable, VekIDftGenResetData)
VEK_ANSWERS(VekGenItemMappingTable, VekIDrwSubscriber)

// ---- The view's events ----

HRESULT VekGenItemMappingTable::DoConnection() {
  RemoveConnection();
  elements_.ForgetOrigins();
  taggedChanges_.Forget();
  areas_.Forget();
  readiness_.LookAgain();
  const VekIHlrView_var view = elements_.GetViewFeature();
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
  if (VekIHlrView_var view = elements_.GetViewFeature()) {
    Unsubscribe(view);
    connectionCount_ = 0;
  }
  return S_OK;
}

HRESULT VekGenItemMappingTable::RemoveConnectionForChild(const VekBaseUnknown_var&) {
  if (!connectionCount_) return E_FAIL;
  if (--connectionCount_ || !callback_) return S_OK;
  VekIHlrView_var view = elements_.GetViewFeature();
  if (!view) return E_FAIL;
  Unsubscribe(view);
  return S_OK;
}

// ---- Switches ----

HRESULT VekGenItemMappingTable::Enable() {
  isDisabled_ = false;
  return S_OK;
}
HRESULT VekGenItemMappingTable::Disable() {
  isDisabled_ = true;
  return S_OK;
}
HRESULT VekGenItemMappingTable::RemoveHashTables() {
  products_.Forget();
  return S_OK;
}
void VekGenItemMappingTable::KeepBreaksOfOlderChanges() {
  const VekReadBreaksOnce breaks(elements_.GetView());
  for (const VekISpecObject_var& element : elements_.Read())
    if (const VekGenItemMappingElt2_var light = element) light->KeepBreaksThen();
}
HRESULT VekGenItemMappingTable::ResetData() {
  elementsNeedUpdate_ = true;
  return RemoveHashTables();
}

// ---- Recording what the user does ----

bool VekGenItemMappingTable::MayRecord() const {
  return creationAllowed_ && ReadDraftingSetting("DrwGMECreation", 1) != 0;
}

// Whether an item is shown is told by its properties themselves, through AddInstanceMgt.
void VekGenItemMappingTable::OnEventCalled(const VekUnicodeString&, void*, VekNotification* notification,
                                           void*, int) {
  if (!notification || !MayRecord()) return;
  if (auto* modified = dynamic_cast<VekModifyVisProperties*>(notification)) {
    VekVisPropertiesValues values = modified->GetValues();
    if (modified->GetPropertyType() != VekPropertyShow)
      UpdateAssociatedGME(modified->GetObject(), 0, &values);
  } else if (auto* modified = dynamic_cast<VekModifyAttribut*>(notification)) {
    if (modified->GetInterfaceID() == VekILineicGraphicProperties::ClassId())
      UpdateAssociatedGME(modified->GetObject(), 0, nullptr);
  } else if (auto* deleted = dynamic_cast<VekDeleteUser*>(notification)) {
    UpdateAssociatedGME(deleted->GetObject(), 1, nullptr);
  }
}

void VekGenItemMappingTable::UpdateAssociatedGME(const VekIDrawItem_var& item, int deleted,
                                                 VekVisPropertiesValues* values) {
  if (!item) return;
  if (VekIEarlySpec_var(item))
    changes_.Record(item, deleted != 0, values);
  else if (values || deleted)
    taggedChanges_.RecordHybrid(item, values);
}

HRESULT VekGenItemMappingTable::AddInstanceMgt(VekIDftGenGeom* geometry, int mode) {
  if (!geometry) return E_INVALIDARG;
  if (!MayRecord()) return E_FAIL;
  VekIDrawItem_var item = geometry;
  VekIVisProperties_var properties = item;
  if (!item) return E_NOINTERFACE;
  VekVisPropertiesValues shown;
  if (mode == 0) UpdateAssociatedGME(item, 0, nullptr);
  if (mode == 1 && properties &&
      SUCCEEDED(properties->GetPropertiesAtt(shown, VekPropertyShow, VekGeomObject)))
    UpdateAssociatedGME(item, 0, &shown);
  if (mode == 2) changes_.RecordName(item);
  return S_OK;
}

HRESULT VekGenItemMappingTable::AddInstanceMgtOnHRV(VekVisPropertiesValues& values,
                                                    const VekIDftLinkableObject_var& place, unsigned bodyTag,
                                                    unsigned cellTag, int deleted, int isPoint,
                                                    const VekIDrawItem_var& item) {
  if (!MayRecord()) return S_FALSE;
  return taggedChanges_.Record({place, bodyTag, cellTag, isPoint != 0, item}, deleted != 0, values);
}

void VekGenItemMappingTable::RecordChangeOfArea(const VekIDrawShape_var& area,
                                                VekVisPropertiesValues* values) {
  if (MayRecord()) areas_.Record(area, values);
}

HRESULT VekGenItemMappingTable::Discard3DGeometricalElement(VekIDftLinkableObject* object,
                                                            VekBaseUnknown* geometricalElement) {
  if (!object || !geometricalElement) return E_INVALIDARG;
  const VekIGeometricalElement_var element = geometricalElement;
  const VekBody_var body = element ? element->GetBody() : VekBody_var();
  return body ? AddOrModifyGME_DiscardBody(elements_, object, body) : S_FALSE;
}

std::vector<DiscardedBody> VekGenItemMappingTable::ListDiscardedBodies() {
  return ::ListDiscardedBodies(elements_);
}

// ---- Onto the new items ----

HRESULT VekGenItemMappingTable::InternalUpdate(unsigned mode) {
  const VekIHlrView_var view = elements_.GetViewFeature();
  if (!view || !elements_.IsThere()) return S_OK;
  int answers = 0;
  const VekListValVekISpecObject_var elements = elements_.Read();
  if (mode != VekKeepAll && elements.Size()) {
    areas_.Forget();
    Reattachment pass(view, *this, copier_, areas_, {mode, elementsNeedUpdate_});
    answers = pass.Update(elements);
    elementsNeedUpdate_ = false;
    RemoveElements(pass.GetLost());
  }
  DoConnection();
  return answers ? S_OK : E_FAIL;
}

HRESULT VekGenItemMappingTable::InternalUpdateWOSubset(const Objects& elements, unsigned mode) {
  const VekIHlrView_var view = elements_.GetViewFeature();
  if (!view) return E_FAIL;
  Reattachment pass(view, *this, copier_, areas_, {mode, elementsNeedUpdate_});
  for (const VekISpecObject_var element : elements) pass.UpdateChosen(element);
  RemoveElements(pass.GetLost());
  DoConnection();
  UpdateGraphicProperties(0);
  return InternalUpdate(mode);
}

void VekGenItemMappingTable::RemoveElements(const std::vector<VekISpecObject_var>& lost) {
  for (const VekISpecObject_var& element : lost) VekSpecObjectExt::Remove(element, 0);
}

HRESULT VekGenItemMappingTable::UpdateGraphicProperties(int notify) {
  if (!GetFather()) return E_FAIL;
  if (!elements_.GetViewFeature()) return E_NOINTERFACE;
  ApplyOverloads(elements_, *this, notify != 0);
  return S_OK;
}

// ---- From an element to its items ----

VekGenItemMappingTable::Items* VekGenItemMappingTable::FindDrawItemFromGME(VekISpecObject* element,
                                                                           int& isPoint) {
  const std::optional<FoundItems> found = ::FindDrawItemFromGME(elements_.GetViewFeature(), element);
  isPoint = found && found->isPoint;
  return found ? new Items(found->items) : nullptr;
}

HRESULT VekGenItemMappingTable::FindGPFromHrvGME(VekISpecObject* element, int&, Vek2DCustomRep* rep) {
  const VekGenItemMappingElt2_var record = element;
  if (!record || !rep) return E_INVALIDARG;
  const VekIHlrView_var view = elements_.GetViewFeature();
  return VekYesNo(view && CopyToSheet(view, *record, *rep));
}

// ---- Elements that stand for products ----

HRESULT VekGenItemMappingTable::GetInstanceMgtForProduct(VekIDftLinkableObject* product, const IID& iid,
                                                         void** out, unsigned char useSpecTable) {
  if (!product || !out) return E_INVALIDARG;
  if (isDisabled_) return E_FAIL;
  const VekISpecObject_var element = products_.Find(product, useSpecTable != 0);
  return element ? element->QueryInterface(iid, out) : E_FAIL;
}

HRESULT VekGenItemMappingTable::AddInstanceMgt(VekIDftLinkableObject* product, const IID& iid, void** out,
                                               unsigned char noSpecTable) {
  if (!product || !out) return E_INVALIDARG;
  if (!elements_.IsThere()) return E_FAIL;
  const VekISpecObject_var element = products_.FindOrMake(product, !noSpecTable);
  return element ? element->QueryInterface(iid, out) : E_FAIL;
}

HRESULT VekGenItemMappingTable::ApplyOverloadGraphicProperties(VekIPrdObject* product,
                                                               VekVisPropertiesValues& values) {
  VekIDftLinkableObject_var link;
  if (VekIPLMNavOccurrence_var occurrence = product)
    VekDfsLinksToolbox::BuildDftLinkOcc(occurrence, link.Receive());
  else if (VekILinkableObject_var linkable = product)
    VekDfsLinksToolbox::BuildDftLinkOcc(linkable, static_cast<VekIProduct*>(nullptr), nullptr,
                                        link.Receive());
  VekIVisProperties_var properties;
  if (!link || FAILED(AddInstanceMgt(link, VekIVisProperties::ClassId(), properties.ReceiveAny(), 1)))
    return E_INVALIDARG;
  for (int type : {VekPropertyColor, VekPropertyLineType, VekPropertyWidth})
    properties->SetPropertiesAtt(values, type, VekGeomLines);
  properties->SetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
  return S_OK;
}

// ---- What there is ----

HRESULT VekGenItemMappingTable::GetAllInstanceMgt(const IID& iid, VekIUnknownList** elements) {
  if (!elements) return E_INVALIDARG;
  if (!elements_.IsThere()) return E_FAIL;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const VekISpecObject_var& element : elements_.Read())
    if (element->Supports(iid)) list->Add(count++, element);
  return list.GiveTo(elements);
}

enum ElementKind { kNoElement, kOfItem, kOfProduct };
static ElementKind GetGMEType(VekBaseUnknown* element) {
  VekIDftGen2DTo3DStabilizer_var stabilizer = element;
  if (!stabilizer) return kNoElement;
  VekGenItemMappingElt_var older = element;
  return older && SUCCEEDED(older->IsProductValuated()) ? kOfProduct : kOfItem;
}

HRESULT VekGenItemMappingTable::SplitGMEList(int flag, Objects* selected) {
  if (!selected) return E_INVALIDARG;
  selected->RemoveAll();
  VekListValVekISpecObject_var elements = elements_.Read();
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
  VekListValVekISpecObject_var elements = elements_.Read();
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

HRESULT VekGenItemMappingTable::IsImpactedByGME(unsigned char* impacted) {
  if (!impacted) return E_INVALIDARG;
  *impacted = 0;
  if (!GetFather() || !elements_.IsThere()) return E_FAIL;
  if (!elements_.GetViewFeature()) return E_NOINTERFACE;
  VekListValVekISpecObject_var elements = elements_.Read();
  if (elements.Size() < 2) return S_OK;
  Objects ofProducts, ofItems;
  for (const VekISpecObject_var& element : elements) {
    VekIDftLinkableObject_var link;
    if (VekGenItemMappingElt_var older = element) {
      if (SUCCEEDED(older->GetProduct(link.Receive())) && link) ofProducts.Append(link->GetProduct());
      continue;
    }
    VekGenItemMappingElt2_var light = element;
    if (!light) continue;
    VekISpecObject_var viewOperator;
    light->GetGMEOperatorReference(viewOperator);
    if (SUCCEEDED(light->IsAHRVOperatorGME()) ||
        (SUCCEEDED(light->IsAHLROperatorGME()) && viewOperator && viewOperator->IsSubTypeOf("QuickDetail"))) {
      *impacted = 1;
      return S_OK;
    }
    if (FAILED(light->IsAHLROperatorGME())) ofItems.Append(light->GetProduct());
  }
  *impacted = std::any_of(ofProducts.begin(), ofProducts.end(), [&](const VekBaseUnknown_var& product) {
    return product && ofItems.Locate(product);
  });
  return S_OK;
}
