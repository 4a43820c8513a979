/*
 * Gives an item its look by writing to the visual properties of the object that it belongs to. The
 * four setters each pack one value and pass it to SetVisualProperty, which a derived class can
 * override; CopyGraphicPropertiesDef goes round it and writes directly.
 */
#include "items/draw_item_base.h"

#include "interfaces/early_objects.h"
#include "platform/part/features.h"

VekIBasicTool_var VekDrawItemBase::GetToolForDimension() {
  return nullptr;
}

HRESULT VekDrawItemBase::SetVisualProperty(VekLookOwner, VekVisPropertyType type, VekVisGeomType geometry,
                                           VekVisPropertiesValues& values) {
  // The owner is ignored here. Any success code comes back as S_OK, and an object without visual
  // properties gives E_FAIL.
  VekIVisProperties_var properties = GetImpl(0);
  return properties && SUCCEEDED(properties->SetPropertiesAtt(values, type, geometry, 0, 0)) ? S_OK : E_FAIL;
}

HRESULT VekDrawItemBase::SetColor(VekLookOwner owner, unsigned red, unsigned green, unsigned blue) {
  VekVisPropertiesValues values;
  values.SetColor(red, green, blue, 0);
  return SetVisualProperty(owner, VekPropertyColor, VekGeomLines, values);
}
HRESULT VekDrawItemBase::SetLineType(VekLookOwner owner, unsigned lineType) {
  VekVisPropertiesValues values;
  values.SetLineType(lineType, 0);
  return SetVisualProperty(owner, VekPropertyLineType, VekGeomLines, values);
}
HRESULT VekDrawItemBase::SetWidth(VekLookOwner owner, unsigned thickness) {
  VekVisPropertiesValues values;
  values.SetWidth(thickness, 0);
  return SetVisualProperty(owner, VekPropertyWidth, VekGeomLines, values);
}
HRESULT VekDrawItemBase::SetLayer(VekLookOwner owner, unsigned layer) {
  VekVisPropertiesValues values;
  values.SetLayer(layer);
  return SetVisualProperty(owner, VekPropertyLayer, VekGeomObject, values);
}

HRESULT VekDrawItemBase::CopyGraphicPropertiesDef(const VekIDrawItem_var& source) {
  if (!source) return E_INVALIDARG;
  // The source decides, not the target: a point hands on its point properties, anything else those
  // of its lines.
  VekVisGeomType own = VekIEarlyGenPoint_var(source) ? VekGeomPoints : VekGeomLines;
  VekIVisProperties_var from = source, to = GetImpl(0);
  for (VekVisGeomType geometry : {own, VekGeomObject}) {
    // Fresh values for each pass, so that nothing read for the first geometry type reaches the
    // second.
    VekVisPropertiesValues values;
    if (from && to && SUCCEEDED(from->GetPropertiesAtt(values, VekPropertyAll, geometry, 0, 0)))
      to->SetPropertiesAtt(values, VekPropertyAll, geometry, 0, 0);
  }
  return S_OK;
}
