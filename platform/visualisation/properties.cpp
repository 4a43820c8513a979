#include "platform/visualisation/properties.h"

#include <algorithm>
#include <sstream>

#include "platform/features/feature.h"
#include "platform/visualisation/events.h"

VEK_EXTENSION(VekExtIVisProperties, VekDataExtension)
VEK_EXTENSION(VekElementGraphicProperties, VekCodeExtension)
VEK_EXTENSION(VekExtILineicGraphicProperties, VekCodeExtension)

double VekGetMMThickness(int thicknessIndex, int) {
  // The usual row of pen widths, each 1.4 times the one before; from index 2 on, which is that of visible
  // edges.
  constexpr double kWidths[] = {0.13, 0.18, 0.35, 0.5, 0.7, 1.0, 1.4, 2.0};
  constexpr int kLast = static_cast<int>(std::size(kWidths)) - 1;
  return kWidths[std::clamp(thicknessIndex, 0, kLast)];
}

// ---- Sets of values ----

void VekVisPropertiesValues::SetColor(unsigned red, unsigned green, unsigned blue, int inheritance) {
  Set(kColor, (red & 255) << 16 | (green & 255) << 8 | (blue & 255), inheritance);
}

HRESULT VekVisPropertiesValues::GetColor(unsigned& red, unsigned& green, unsigned& blue,
                                         int* inheritance) const {
  unsigned color = 0;
  if (FAILED(Get(kColor, color, inheritance))) return E_FAIL;
  red = color >> 16;
  green = color >> 8 & 255;
  blue = color & 255;
  return S_OK;
}

unsigned VekVisPropertiesValues::MaskOf(int propertyType) {
  switch (propertyType) {
    case VekPropertyColor:
      return 1u << kColor;
    case VekPropertyOpacity:
      return 1u << kOpacity;
    case VekPropertySymbol:
      return 1u << kSymbol;
    case VekPropertyLineType:
      return 1u << kLineType;
    case VekPropertyWidth:
      return 1u << kWidth;
    case VekPropertyLayer:
      return 1u << kLayer;
    case VekPropertyShow:
      return 1u << kShow;
    case VekPropertyPick:
      return 1u << kPick;
    case VekPropertyAll:
      return (1u << kCount) - 1;
    default:
      return 0;
  }
}

bool VekVisPropertiesValues::Take(const VekVisPropertiesValues& other, int propertyType) {
  unsigned taken = other.set_ & MaskOf(propertyType);
  for (int i = 0; i < kCount; ++i)
    if (taken >> i & 1) values_[i] = other.values_[i];
  set_ |= taken;
  inherited_ = (inherited_ & ~taken) | (other.inherited_ & taken);
  return taken;
}

void VekVisPropertiesValues::Forget(int propertyType) {
  set_ &= ~MaskOf(propertyType);
}

bool VekVisPropertiesValues::operator==(const VekVisPropertiesValues& other) const {
  if (set_ != other.set_ || (inherited_ & set_) != (other.inherited_ & set_)) return false;
  for (int i = 0; i < kCount; ++i)
    if (set_ >> i & 1 && values_[i] != other.values_[i]) return false;
  return true;
}

std::string VekVisPropertiesValues::ToText() const {
  std::string text;
  for (unsigned i = 0; i < kCount; ++i)
    if (set_ >> i & 1)
      text += std::to_string(i) + (inherited_ >> i & 1 ? "^" : "=") + std::to_string(values_[i]) + " ";
  return text;
}

VekVisPropertiesValues VekVisPropertiesValues::FromText(const std::string& text) {
  VekVisPropertiesValues result;
  std::istringstream in(text);
  unsigned value = 0;
  char sign = 0;
  std::uint32_t content = 0;
  while (in >> value >> sign >> content)
    if (value < kCount) result.Set(static_cast<Value>(value), content, sign == '^');
  return result;
}

void DecodeRGB(unsigned packed, int& red, int& green, int& blue, int& fourth) {
  red = packed >> 24;
  green = packed >> 16 & 255;
  blue = packed >> 8 & 255;
  fourth = packed & 255;
}

// ---- Properties of an object ----

// The properties that belong to a geometry type.
static std::vector<int> ListProperties(int geomType) {
  switch (geomType) {
    case VekGeomObject:
      return {VekPropertyLayer, VekPropertyShow, VekPropertyPick};
    case VekGeomFaces:
      return {VekPropertyColor, VekPropertyOpacity};
    case VekGeomPoints:
      return {VekPropertyColor, VekPropertySymbol};
    default:
      return {VekPropertyColor, VekPropertyOpacity, VekPropertyLineType, VekPropertyWidth};
  }
}

// A feature keeps its properties as texts, so that they are saved, copied and undone with it.
static const VekUnicodeString& AttributeName(int geomType) {
  static const VekUnicodeString names[] = {"GraphicProperties0", "GraphicProperties1", "GraphicProperties2",
                                           "GraphicProperties3", "GraphicProperties4", "GraphicProperties5"};
  return names[geomType];
}

VekVisPropertiesValues VekExtIVisProperties::Stored(int geomType) {
  for (const auto& [type, values] : stored_)
    if (type == geomType) return values;
  VekISpecAttrAccess_var feature = GetImpl(0);
  VekISpecAttrKey_var key = feature ? feature->GetAttrKey(AttributeName(geomType)) : nullptr;
  return key ? VekVisPropertiesValues::FromText(feature->GetString(key).ToStdString())
             : VekVisPropertiesValues();
}

void VekExtIVisProperties::Store(int geomType, const VekVisPropertiesValues& values) {
  VekISpecObject_var feature = GetImpl(0);
  VekISpecAttribute_var attribute =
      feature ? feature->AddAttribute(AttributeName(geomType), VekStringAttribute) : nullptr;
  if (attribute && SUCCEEDED(attribute->SetString(values.ToText()))) return;
  std::erase_if(stored_, [&](const auto& entry) { return entry.first == geomType; });
  if (!values.IsEmpty()) stored_.emplace_back(geomType, values);
}

HRESULT VekExtIVisProperties::SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                               unsigned, int) {
  if (FAILED(IsGeomTypeDefined(geomType))) return E_FAIL;
  VekVisPropertiesValues stored = Stored(geomType);
  if (!stored.Take(values, propertyType)) return propertyType == VekPropertyAll ? S_OK : E_FAIL;
  Store(geomType, stored);
  return S_OK;
}

HRESULT VekExtIVisProperties::GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                               unsigned, int) {
  if (FAILED(IsGeomTypeDefined(geomType))) return E_FAIL;
  VekVisPropertiesValues stored = Stored(geomType);
  if (propertyType != VekPropertyAll)
    return values.Take(stored, propertyType) ? S_OK : GetOneStandardProperty(values, propertyType, geomType);
  for (int type : ListProperties(geomType)) GetOneStandardProperty(values, type, geomType);
  values += stored;
  return S_OK;
}

HRESULT VekExtIVisProperties::GetStandardProperties(VekVisPropertiesValues& values, int propertyType,
                                                    int geomType) {
  if (FAILED(IsGeomTypeDefined(geomType))) return E_FAIL;
  if (propertyType != VekPropertyAll) return GetOneStandardProperty(values, propertyType, geomType);
  for (int type : ListProperties(geomType)) GetOneStandardProperty(values, type, geomType);
  return S_OK;
}

HRESULT VekExtIVisProperties::GetSubTypeFromPath(VekPathElement&, int, int& geomType, int& subType) {
  geomType = VekGeomObject;
  subType = 0;
  return S_OK;
}

HRESULT VekExtIVisProperties::IsGeomTypeDefined(int geomType) {
  return geomType >= VekGeomObject && geomType <= VekGeomDittos ? S_OK : E_FAIL;
}

HRESULT VekExtIVisProperties::ResetPropertiesAtt(int propertyType, int geomType) {
  if (FAILED(IsGeomTypeDefined(geomType))) return E_FAIL;
  VekVisPropertiesValues stored = Stored(geomType);
  stored.Forget(propertyType);
  Store(geomType, stored);
  return S_OK;
}

HRESULT VekExtIVisProperties::GetGraphicAttributSet(VekGraphicAttributeSet& set, int geomType, int) {
  VekVisPropertiesValues values, whole;
  HRESULT rc = GetPropertiesAtt(values, VekPropertyAll, geomType);
  if (FAILED(rc)) return rc;
  unsigned red = 0, green = 0, blue = 0, opacity = 255, type = 0, width = 0;
  values.GetOpacity(opacity);
  if (SUCCEEDED(values.GetColor(red, green, blue))) set.SetColor(red, green, blue, opacity);
  if (SUCCEEDED(values.GetLineType(type))) set.SetLineType(type);
  if (SUCCEEDED(values.GetWidth(width))) set.SetThickness(width);
  VekShowAttribut show = VekShown;
  if (SUCCEEDED(GetPropertiesAtt(whole, VekPropertyShow, VekGeomObject)) &&
      SUCCEEDED(whole.GetShowAttr(show)))
    set.SetHidden(show == VekHidden);
  return S_OK;
}

int VekExtIVisProperties::GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int) {
  switch (propertyType) {
    case VekPropertyColor:
      values.SetColor(0, 0, 0);
      return 0;
    case VekPropertyOpacity:
      values.SetOpacity(255);
      return 0;
    case VekPropertySymbol:
      values.SetSymbolType(1);
      return 0;
    case VekPropertyLineType:
      values.SetLineType(1);
      return 0;
    case VekPropertyWidth:
      values.SetWidth(1);
      return 0;
    case VekPropertyLayer:
      values.SetLayer(VekLayerNumber::GetNoneLayerNumber());
      return 0;
    case VekPropertyShow:
      values.SetShowAttr(VekShown);
      return 0;
    case VekPropertyPick:
      values.SetPickAttr(1);
      return 0;
    default:
      return E_FAIL;
  }
}

// What features and geometry answer that have no properties of their own.
class VekStandardProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekStandardProperties, VekExtIVisProperties)
};
VEK_EXTENSION(VekStandardProperties, VekDataExtension, "VekFeature", "VekGeometry")
VEK_ANSWERS(VekStandardProperties, VekIVisProperties)

// ---- The older interfaces, and short cuts ----

static HRESULT Read(VekBaseUnknown* object, VekVisPropertiesValues& values, int propertyType, int geomType) {
  VekIVisProperties_var properties = object;
  return properties ? properties->GetPropertiesAtt(values, propertyType, geomType) : E_NOINTERFACE;
}

static HRESULT Write(VekBaseUnknown* object, VekVisPropertiesValues& values, int propertyType, int geomType) {
  VekIVisProperties_var properties = object;
  return properties ? properties->SetPropertiesAtt(values, propertyType, geomType) : E_NOINTERFACE;
}

int VekElementGraphicProperties::GetShowMode() {
  int hidden = 0;
  VekDftVisPropertiesToolbox::GetShowMode(this, hidden);
  return !hidden;
}

int VekElementGraphicProperties::GetPickMode() {
  VekVisPropertiesValues values;
  int pick = 1;
  if (SUCCEEDED(Read(this, values, VekPropertyPick, VekGeomObject))) values.GetPickAttr(pick);
  return pick;
}

HRESULT VekExtILineicGraphicProperties::SetColor(int red, int green, int blue) {
  VekVisPropertiesValues values;
  values.SetColor(red, green, blue);
  return Write(this, values, VekPropertyColor, VekGeomLines);
}

HRESULT VekExtILineicGraphicProperties::SetThickness(int thickness) {
  VekVisPropertiesValues values;
  values.SetWidth(thickness);
  return Write(this, values, VekPropertyWidth, VekGeomLines);
}

HRESULT VekExtILineicGraphicProperties::GetThickness(int& thickness) {
  VekVisPropertiesValues values;
  unsigned width = 0;
  HRESULT rc = Read(this, values, VekPropertyWidth, VekGeomLines);
  if (FAILED(rc)) return rc;
  if (FAILED(values.GetWidth(width))) return E_FAIL;
  thickness = static_cast<int>(width);
  return S_OK;
}

HRESULT VekExtILineicGraphicProperties::SetLineType(int type) {
  VekVisPropertiesValues values;
  values.SetLineType(type);
  return Write(this, values, VekPropertyLineType, VekGeomLines);
}

HRESULT VekExtILineicGraphicProperties::GetLineType(int& type) {
  return VekDftVisPropertiesToolbox::GetLineType(this, type);
}

HRESULT VekDftVisPropertiesToolbox::GetColor(VekBaseUnknown* object, int& red, int& green, int& blue) {
  VekVisPropertiesValues values;
  unsigned r = 0, g = 0, b = 0;
  HRESULT rc = Read(object, values, VekPropertyColor, VekGeomLines);
  if (FAILED(rc)) return rc;
  if (FAILED(values.GetColor(r, g, b))) return E_FAIL;
  red = r;
  green = g;
  blue = b;
  return S_OK;
}

HRESULT VekDftVisPropertiesToolbox::GetLineType(VekBaseUnknown* object, int& type) {
  VekVisPropertiesValues values;
  unsigned lineType = 0;
  HRESULT rc = Read(object, values, VekPropertyLineType, VekGeomLines);
  if (FAILED(rc)) return rc;
  if (FAILED(values.GetLineType(lineType))) return E_FAIL;
  type = static_cast<int>(lineType);
  return S_OK;
}

HRESULT VekDftVisPropertiesToolbox::GetShowMode(VekBaseUnknown* object, int& mode) {
  VekVisPropertiesValues values;
  VekShowAttribut show = VekShown;
  HRESULT rc = Read(object, values, VekPropertyShow, VekGeomObject);
  if (FAILED(rc)) return rc;
  if (FAILED(values.GetShowAttr(show))) return E_FAIL;
  mode = show == VekHidden;
  return S_OK;
}

HRESULT VekDftVisPropertiesToolbox::SetShowMode(VekBaseUnknown* object, int mode, int) {
  VekVisPropertiesValues values;
  values.SetShowAttr(mode ? VekHidden : VekShown);
  HRESULT rc = Write(object, values, VekPropertyShow, VekGeomObject);
  if (SUCCEEDED(rc))
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(object, VekGeomObject, VekPropertyShow, values);
  return rc;
}

HRESULT VekDftVisPropertiesToolbox::SetLayer(VekBaseUnknown* object, int, int layer, int) {
  VekVisPropertiesValues values;
  values.SetLayer(layer);
  return Write(object, values, VekPropertyLayer, VekGeomObject);
}

HRESULT VekDftVisPropertiesToolbox::GetCurrentLayer(VekBaseUnknown* item, unsigned& layer) {
  if (!item) return E_INVALIDARG;
  layer = 0;  // drawings have one layer to draw on
  return S_OK;
}

HRESULT ApplyVisPropertiesFromObjectToObject(VekBaseUnknown* source, VekBaseUnknown* target, int geomType,
                                             VekVisPropertiesValues* applied) {
  VekVisPropertiesValues values;
  HRESULT rc = Read(source, values, VekPropertyAll, geomType);
  if (SUCCEEDED(rc)) rc = Write(target, values, VekPropertyAll, geomType);
  if (SUCCEEDED(rc) && applied) *applied = values;
  return rc;
}
