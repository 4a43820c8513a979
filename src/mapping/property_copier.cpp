/*
 * Copies colour, line type, width and the other graphic properties onto an item in a view or a
 * primitive of a raster result. For items, one list of properties serves both ways, from a set of
 * values or from a source object, and only the latter can spare some by a mask. For primitives the
 * values go into an attribute set, and the primitive itself is replaced where its shape depends on
 * them. Each way first announces an unrecorded change on the mapping table.
 */
#include "mapping/property_copier.h"

#include "early_items/edge_item.h"
#include "mapping/light_mapping_element.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/representations.h"
#include "visualisation/hrv_toolbox.h"

namespace {

// The bit is the one in the mask that keeps this property from being copied.
struct Property {
  VekVisPropertyType type;
  VekVisGeomType geometry;
  VekMappingMask bit;
};

// In the order in which they are written.
std::vector<Property> PropertiesOf(bool isPoint) {
  // The look of a point is stored under another geometry than that of a line. Show, pick and layer
  // belong to the whole object in both cases.
  const VekVisGeomType geometry = isPoint ? VekGeomPoints : VekGeomLines;
  std::vector<Property> properties = {{VekPropertyColor, geometry, VekKeepColor},
                                      {VekPropertyLineType, geometry, VekKeepLineType},
                                      {VekPropertyWidth, geometry, VekKeepWidth}};
  if (isPoint) properties.push_back({VekPropertySymbol, geometry, VekKeepSymbol});
  properties.insert(properties.end(), {{VekPropertyShow, VekGeomObject, VekKeepShow},
                                       {VekPropertyPick, VekGeomObject, VekKeepPick},
                                       {VekPropertyLayer, VekGeomObject, VekKeepLayer}});
  return properties;
}

bool IsZigZag(const VekVisPropertiesValues& values) {
  // Line type 0 is the zig-zag, so the start value must be another one.
  unsigned lineType = 1;
  return SUCCEEDED(values.GetLineType(lineType)) && lineType == 0;
}

// A line that becomes a zig-zag, or ceases to be one, gets another shape on the screen.
void TellLineType(VekBaseUnknown* target, VekIVisProperties& properties, VekVisGeomType geometry,
                  bool wasZigZag) {
  VekVisPropertiesValues now;
  properties.GetPropertiesAtt(now, VekPropertyLineType, geometry);
  if (wasZigZag || IsZigZag(now))
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(target, geometry, VekPropertyLineType, now);
}

}  // namespace

// An item whose document is not known yet is told what kind it is.
static void ManageInitOnGIE(VekBaseUnknown* element, VekBaseUnknown* item) {
  const VekHandle<VekEarlyGenItemExt> edge = item;
  // A kind that is already known is not overwritten.
  if (!edge || edge->GetTypeDoc() != VekGenItemData::kUnknown) return;
  const VekGenItemMappingElt_var older = element;
  const VekGenItemMappingElt2_var light = element;
  // The answer lies in the return code alone. An element of neither type counts as belonging to a
  // part.
  const bool isOlderModel =
      (older && SUCCEEDED(older->IsFromK1())) || (light && SUCCEEDED(light->IsFromK1()));
  edge->SetTypeDoc(isOlderModel ? VekGenItemData::kOlderModel : VekGenItemData::kPart);
}

HRESULT PropertyCopier::DuplicateProperties(VekVisPropertiesValues* values, VekBaseUnknown* target,
                                            bool isPoint) const {
  if (!values || !target) return E_INVALIDARG;
  const VekUnrecordedChange change(&table_);
  VekIVisProperties_var properties = target;
  if (!properties) return E_FAIL;
  for (const Property& property : PropertiesOf(isPoint))
    properties->SetPropertiesAtt(*values, property.type, property.geometry);
  return S_OK;
}

// A property whose bit is in the mask is not copied: it stays as it is on the target, or goes back
// to its default with reset. With VekKeepColor alone, the colour stays or is reset, and the others
// are copied.
HRESULT PropertyCopier::DuplicateProperties(VekBaseUnknown* source, VekBaseUnknown* target, bool isPoint,
                                            unsigned mask, bool reset) const {
  if (!source || !target) return E_INVALIDARG;
  const VekUnrecordedChange change(&table_);
  VekIVisProperties_var from = source, to = target;
  if (!from || !to) return E_FAIL;
  for (const Property& property : PropertiesOf(isPoint)) {
    VekVisPropertiesValues values;
    // What the source can't deliver is skipped before the mask is looked at, so it is not reset
    // either.
    if (FAILED(from->GetPropertiesAtt(values, property.type, property.geometry))) continue;
    const bool isKept = mask & property.bit;
    if (isKept && !reset) continue;
    if (isKept) {
      ManageInitOnGIE(source, target);
      to->ResetPropertiesAtt(property.type, property.geometry);
    } else {
      to->SetPropertiesAtt(values, property.type, property.geometry);
    }
    if (property.type == VekPropertyLineType && (isKept || IsZigZag(values)))
      TellLineType(target, *to, property.geometry, IsZigZag(values));
  }
  return S_OK;
}

HRESULT PropertyCopier::DuplicateHrvProperties(const VekIVisProperties_var& source,
                                               VekIDftHRVStabilizer* stabilizer,
                                               VekGraphicPrimitive_var& primitive, bool isPoint) const {
  Vek2DCustomRep* rep = stabilizer ? stabilizer->GetRep() : nullptr;
  if (!source || !rep || !primitive) return E_INVALIDARG;
  const VekUnrecordedChange change(&table_);
  const VekVisGeomType geometry = isPoint ? VekGeomPoints : VekGeomLines;
  VekVisPropertiesValues values;
  source->GetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
  for (int type : {VekPropertyColor, VekPropertyWidth, VekPropertyLineType})
    source->GetPropertiesAtt(values, type, geometry);
  if (isPoint) source->GetPropertiesAtt(values, VekPropertySymbol, geometry);

  VekGraphicAttributeSet attributes;
  // Starting from the present attributes lets the primitive keep each value that the source does
  // not give.
  rep->GetAttribut(primitive, attributes);
  VekGraphicPrimitive* other = primitive;
  VekShowAttribut show = VekShown;
  unsigned red = 0, green = 0, blue = 0, number = 0;
  VekSymbolType symbol = 0;
  // Only the lowest bit decides whether the primitive is hidden.
  if (SUCCEEDED(values.GetShowAttr(show))) attributes.SetHidden(show & 1);
  if (SUCCEEDED(values.GetColor(red, green, blue))) attributes.SetColor(red, green, blue);
  if (SUCCEEDED(values.GetWidth(number))) attributes.SetThickness(number);
  if (SUCCEEDED(values.GetLineType(number))) {
    // From 0 to 4 the zig-zag is undone, from 4 to 0 one is made, and from 3 to 5 only the
    // attribute changes.
    const bool wasZigZag = attributes.GetLineType() == 0, isZigZag = number == 0;
    if (isZigZag && !wasZigZag) VekDrwHRVToolbox::CreateZigZagGP(primitive, &other, stabilizer);
    if (wasZigZag && !isZigZag) VekDrwHRVToolbox::CreateUnZigZagGP(primitive, &other);
    attributes.SetLineType(number);
  }
  VekGraphicPrimitive_var changed = other;
  // The symbol is part of the marker and not of the attributes, so a new marker is built from the
  // same points. The tag is carried over, since the new primitive would otherwise lack it.
  auto* marker = dynamic_cast<Vek2DMarkerGP*>(primitive.Get());
  if (marker && SUCCEEDED(values.GetSymbolType(symbol))) {
    const float* xy = nullptr;
    int count = 0;
    marker->GetPoints(xy, count);
    changed = new Vek2DMarkerGP(xy, count, symbol);
    changed->SetTag(primitive->GetTag());
  }
  rep->ModifyGP(primitive, changed, attributes);
  // The handle changes only after ModifyGP, which needs the old primitive to find what it
  // replaces. The caller then goes on with the one that is now in the representation.
  primitive = changed;
  return S_OK;
}
