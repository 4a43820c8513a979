#include "items/draw_item_base.h"

#include "interfaces/early_objects.h"
#include "platform/part/features.h"

VekIBasicTool_var VekDrawItemBase::GetToolForDimension() {
  return nullptr;
}

HRESULT VekDrawItemBase::SetVisualProperty(int, VekVisPropertyType type, VekVisGeomType geometry,
                                           VekVisPropertiesValues& values) {
  VekIVisProperties_var properties = GetImpl(0);
  return properties && SUCCEEDED(properties->SetPropertiesAtt(values, type, geometry, 0, 0)) ? S_OK : E_FAIL;
}

HRESULT VekDrawItemBase::SetColor(int priority, unsigned red, unsigned green, unsigned blue) {
  VekVisPropertiesValues values;
  values.SetColor(red, green, blue, 0);
  return SetVisualProperty(priority, VekPropertyColor, VekGeomLines, values);
}
HRESULT VekDrawItemBase::SetLineType(int priority, unsigned lineType) {
  VekVisPropertiesValues values;
  values.SetLineType(lineType, 0);
  return SetVisualProperty(priority, VekPropertyLineType, VekGeomLines, values);
}
HRESULT VekDrawItemBase::SetWidth(int priority, unsigned thickness) {
  VekVisPropertiesValues values;
  values.SetWidth(thickness, 0);
  return SetVisualProperty(priority, VekPropertyWidth, VekGeomLines, values);
}
HRESULT VekDrawItemBase::SetLayer(int priority, unsigned layer) {
  VekVisPropertiesValues values;
  values.SetLayer(layer);
  return SetVisualProperty(priority, VekPropertyLayer, VekGeomObject, values);
}

HRESULT VekDrawItemBase::CopyGraphicPropertiesDef(const VekIDrawItem_var& source) {
  if (!source) return E_INVALIDARG;
  VekVisGeomType own = VekIEarlyGenPoint_var(source) ? VekGeomPoints : VekGeomLines;
  VekIVisProperties_var from = source, to = GetImpl(0);
  for (VekVisGeomType geometry : {own, VekGeomObject}) {
    VekVisPropertiesValues values;
    if (from && to && SUCCEEDED(from->GetPropertiesAtt(values, VekPropertyAll, geometry, 0, 0)))
      to->SetPropertiesAtt(values, VekPropertyAll, geometry, 0, 0);
  }
  return S_OK;
}
