// Elements that stand for a product as the view sees it: how it is used there, and how it looks.
#include "mapping/mapping_table.h"
#include "platform/drafting/link_services.h"
#include "platform/products/occurrences.h"

HRESULT VekGenItemMappingTable::GetInstanceMgtForProduct(VekIDftLinkableObject* product, const IID& iid,
                                                         void** out, unsigned char useSpecTable) {
  if (!product || !out) return E_INVALIDARG;
  if (disabled_) return E_FAIL;
  if (!products_ || !productsWithSpecs_) InitHashTables();
  std::optional<ProductTable>& table = useSpecTable ? productsWithSpecs_ : products_;
  VekISpecObject_var* element = table ? table->Find(product) : nullptr;
  return element ? (*element)->QueryInterface(iid, out) : E_FAIL;
}

HRESULT VekGenItemMappingTable::AddInstanceMgt(VekIDftLinkableObject* product, const IID& iid, void** out,
                                               unsigned char noSpecTable) {
  if (!product || !out) return E_INVALIDARG;
  if (!GetAttribute(kElements)) return E_FAIL;
  VekBaseUnknown_var known;
  if (SUCCEEDED(GetInstanceMgtForProduct(product, IID_IUnknown, known.ReceiveAny(), 0))) {
    if (!noSpecTable) Enter(productsWithSpecs_, known);
    return known->QueryInterface(iid, out);
  }
  VekISpecObject_var made = NewElement("GenItemMappingElt");
  VekIDftGen2DTo3DStabilizer_var element = made;
  if (!element || FAILED(made->QueryInterface(iid, out))) return E_FAIL;
  element->SetProduct(product);
  if (!noSpecTable) Enter(productsWithSpecs_, made);
  Enter(products_, made);
  return S_OK;
}

HRESULT VekGenItemMappingTable::GetAllInstanceMgt(const IID& iid, VekIUnknownList** elements) {
  if (!elements) return E_INVALIDARG;
  if (!GetAttribute(kElements)) return E_FAIL;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const VekISpecObject_var& element : Elements())
    if (element->Supports(iid)) list->Add(count++, element);
  return list.GiveTo(elements);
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
