// Copies of graphic properties: between elements and items, and from products onto all that the view shows of
// them.
#include <unordered_map>

#include "mapping/mapping_table.h"
#include "mapping/overload_info.h"
#include "mapping/raster_items.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/representations.h"
#include "visualisation/hrv_toolbox.h"
#include "visualisation/item_properties.h"

// ---- Copies ----

namespace {

struct Property {
  VekVisPropertyType type;
  VekVisGeomType geometry;
  VekMappingMask bit;
};

// In the order in which they are written.
std::vector<Property> PropertiesOf(bool isPoint) {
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

HRESULT VekGenItemMappingTable::DuplicateProperties(VekVisPropertiesValues* values, VekBaseUnknown* target,
                                                    int isPoint) {
  if (!values || !target) return E_INVALIDARG;
  VekUnrecordedChange change(this);
  VekIVisProperties_var properties = target;
  if (!properties) return E_FAIL;
  for (const Property& property : PropertiesOf(isPoint))
    if (property.type != VekPropertyPick)
      properties->SetPropertiesAtt(*values, property.type, property.geometry);
  return S_OK;
}

HRESULT VekGenItemMappingTable::DuplicateProperties(VekBaseUnknown* source, VekBaseUnknown* target,
                                                    int isPoint, unsigned mask, int reset) {
  if (!source || !target) return E_INVALIDARG;
  VekUnrecordedChange change(this);
  VekIVisProperties_var from = source, to = target;
  if (!from || !to) return E_FAIL;
  for (const Property& property : PropertiesOf(isPoint)) {
    VekVisPropertiesValues values;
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

HRESULT VekGenItemMappingTable::DuplicateHrvProperties(const VekIVisProperties_var& source,
                                                       VekIDftHRVStabilizer* stabilizer,
                                                       VekGraphicPrimitive_var& primitive, int isPoint) {
  Vek2DCustomRep* rep = stabilizer ? stabilizer->GetRep() : nullptr;
  if (!source || !rep || !primitive) return E_INVALIDARG;
  VekUnrecordedChange change(this);
  const VekVisGeomType geometry = isPoint ? VekGeomPoints : VekGeomLines;
  VekVisPropertiesValues values;
  source->GetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
  for (int type : {VekPropertyColor, VekPropertyWidth, VekPropertyLineType})
    source->GetPropertiesAtt(values, type, geometry);
  if (isPoint) source->GetPropertiesAtt(values, VekPropertySymbol, geometry);

  VekGraphicAttributeSet attributes;
  rep->GetAttribut(primitive, attributes);
  VekGraphicPrimitive* other = primitive;
  VekShowAttribut show = VekShown;
  unsigned red = 0, green = 0, blue = 0, number = 0;
  VekSymbolType symbol = 0;
  if (SUCCEEDED(values.GetShowAttr(show))) attributes.SetHidden(show & 1);
  if (SUCCEEDED(values.GetColor(red, green, blue))) attributes.SetColor(red, green, blue);
  if (SUCCEEDED(values.GetWidth(number))) attributes.SetThickness(number);
  if (SUCCEEDED(values.GetLineType(number))) {
    const bool wasZigZag = attributes.GetLineType() == 0, isZigZag = number == 0;
    if (isZigZag && !wasZigZag) VekDrwHRVToolbox::CreateZigZagGP(primitive, &other, stabilizer);
    if (wasZigZag && !isZigZag) VekDrwHRVToolbox::CreateUnZigZagGP(primitive, &other);
    attributes.SetLineType(number);
  }
  VekGraphicPrimitive_var changed = other;
  auto* marker = dynamic_cast<Vek2DMarkerGP*>(primitive.Get());
  if (marker && SUCCEEDED(values.GetSymbolType(symbol))) {
    const float* xy = nullptr;
    int count = 0;
    marker->GetPoints(xy, count);
    changed = new Vek2DMarkerGP(xy, count, symbol);
    changed->SetTag(primitive->GetTag());
  }
  rep->ModifyGP(primitive, changed, attributes);
  primitive = changed;
  return S_OK;
}

// ---- What was set on products ----

// The representations whose look an element on this product decides.
VekListValVekIDftLinkableObject_var VekGenItemMappingTable::ReachedBy(
    const VekIDftLinkableObject_var& product, int& rank) {
  if (product->GetRepInstance()) {
    rank = VekGenOverloadPropertiesInfo::kNamed;
    return {product};
  }
  VekListValVekIPrdObject_var path;
  rank = SUCCEEDED(product->GetPathOfInstances(path)) ? path.Size() : 0;
  VekListValVekIDftLinkableObject_var representations;
  VekIDftGenViewLinks_var links;
  VekIDrwGenerativeToolBox_var toolBox;
  VekDftGenContext_var context;
  if (SUCCEEDED(ViewFeature()->GetViewLinks(links.Receive())) &&
      SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolBox.Receive())) &&
      SUCCEEDED(toolBox->CreateGenContext(View(), context.Receive(), nullptr, 1)))
    toolBox->ComputeListOfResultRepresentations(links, context, product, representations);
  return representations;
}

VekGenItemMappingTable::OverloadTable VekGenItemMappingTable::ReturnOverloadPropertiesList(
    const VekListValVekISpecObject_var& elements) {
  OverloadTable overloads;
  for (const VekISpecObject_var& element : elements) {
    VekGenItemMappingElt_var older = element;
    VekIDftLinkableObject_var product;
    VekIVisProperties_var properties = element;
    if (!older || FAILED(older->GetProduct(product.Receive())) || !product || !properties) continue;
    VekVisPropertiesValues values;
    for (int type : {VekPropertyColor, VekPropertyLineType, VekPropertyWidth})
      properties->GetPropertiesAtt(values, type, VekGeomLines);
    properties->GetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
    if (values.IsEmpty()) continue;
    int rank = 0;
    for (const VekIDftLinkableObject_var& representation : ReachedBy(product, rank))
      for (VekVisPropertyType type :
           {VekPropertyColor, VekPropertyLineType, VekPropertyWidth, VekPropertyShow})
        overloads.FindOrAdd(representation).Take(values, type, rank);
  }
  return overloads;
}

namespace {

// Puts the overloads of one representation on the objects that come from it, and tells the view when it is to
// know.
class OverloadWriter {
 public:
  OverloadWriter(VekGenOverloadPropertiesInfo& overload, VekIModelEvents* events)
      : overload_(overload), events_(events) {}

  void Write(VekBaseUnknown* object, std::initializer_list<VekVisPropertyType> types, int toldAs) const {
    VekIVisProperties_var properties = object;
    if (!properties) return;
    bool changed = false;
    for (VekVisPropertyType type : types)
      if (overload_.Has(type)) {
        changed = true;
        properties->SetPropertiesAtt(overload_.GetValues(), type,
                                     type == VekPropertyShow ? VekGeomObject : VekGeomLines);
      }
    if (changed) Tell(object, *properties, toldAs);
  }
  bool HasColorOrShow() const { return overload_.Has(VekPropertyColor) || overload_.Has(VekPropertyShow); }

 private:
  void Tell(VekBaseUnknown* object, VekIVisProperties& properties, int type) const {
    if (!events_) return;
    const VekVisGeomType geometry = type == VekPropertyShow ? VekGeomObject : VekGeomLines;
    VekVisPropertiesValues now;
    properties.GetPropertiesAtt(now, type, geometry);
    VekModifyVisProperties notification(object->GetImpl(0), VekPathElement(), geometry, type, now);
    events_->Dispatch(notification);
  }

  VekGenOverloadPropertiesInfo& overload_;
  VekIModelEvents* events_;
};

// Areas have a colour of their own only as long as this lives.
class ShapeColorAccess {
 public:
  explicit ShapeColorAccess(VekBaseUnknown* shape) : properties_(shape) { Allow(true); }
  ~ShapeColorAccess() { Allow(false); }

 private:
  void Allow(bool allowed) {
    if (properties_) properties_->SetExtendedTypeAllowed(allowed);
  }
  VekHandle<VekEarlyGenShapeExtIVisProperties> properties_;
};

// While raster results are on hold they don't store each change.
class StoreLock {
 public:
  explicit StoreLock(const VekIHlrView_var& view) : stabilizers_(VekRasterSource::StabilizersOf(view)) {
    for (const VekIDftHRVStabilizer_var& stabilizer : stabilizers_) stabilizer->SetStoreLock(1);
  }
  ~StoreLock() {
    for (const VekIDftHRVStabilizer_var& stabilizer : stabilizers_) {
      stabilizer->SetStoreLock(0);
      stabilizer->StoreRep();
    }
  }

 private:
  VekListValVekIDftHRVStabilizer_var stabilizers_;
};

// What stands beside the lines, by what it comes from: there may be thousands of products, each with its own.
using Areas = std::unordered_map<VekBaseUnknown*, std::vector<VekIDrawShape_var>>;
using Axes = VekLinkTable<std::vector<VekIDrwDressUp_var>>;

Areas ListByProduct(const VekIHlrView::Objects& shapes) {
  Areas areas;
  for (const VekIDrawShape_var shape : shapes)
    if (const VekIProduct_var product = shape ? shape->GetProduct() : VekIProduct_var())
      areas[product->GetImpl(0)].push_back(shape);
  return areas;
}

// Threads are center lines, too.
Axes AxesOf(const VekIView_var& view) {
  VekIDrwDressUpContainer_var container = view ? view->GetElementContainer() : VekIDrwDressUpContainer_var();
  VekListValVekBaseUnknown_var centerLines, axisLines;
  if (container) {
    container->ListElements(VekIDrwCenterLine::ClassId(), centerLines);
    container->ListElements(VekIDrwAxisLine::ClassId(), axisLines);
  }
  Axes axes;
  auto add = [&](VekIDrwDressUp& line) {
    if (const VekIDftLinkableObject_var place = line.GetLinkableObject())
      axes.FindOrAdd(place).push_back(&line);
  };
  for (const VekIDrwCenterLine_var line : centerLines) add(*line);
  for (const VekIDrwAxisLine_var line : axisLines) add(*line);
  return axes;
}

}  // namespace

HRESULT VekGenItemMappingTable::UpdateGraphicProperties(int notify) {
  VekIHlrView_var view = ViewFeature();
  if (!GetFather()) return E_FAIL;
  if (!view) return E_NOINTERFACE;
  VekListValVekISpecObject_var elements = Elements();
  if (!elements.Size()) return S_OK;
  const StoreLock lock(view);
  OverloadTable overloads = ReturnOverloadPropertiesList(elements);
  if (!overloads.Size()) return S_OK;
  Areas areas = ListByProduct(view->GetShapeList());
  Axes axes = AxesOf(View());
  VekIModelEvents_var events = notify ? VekBaseUnknown_var(view) : VekBaseUnknown_var();
  VekUnrecordedChange change(this);
  view->InitSearch(0);
  for (auto& [representation, overload] : overloads) {
    const OverloadWriter writer(overload, events);
    for (const VekIDrawItem_var& item : view->SearchListDrawItem(nullptr, representation))
      if (item->GetShowMode() != VekDrwNotDrawn) {
        writer.Write(item, {VekPropertyColor, VekPropertyLineType, VekPropertyWidth}, VekPropertyAll);
        writer.Write(item, {VekPropertyShow}, VekPropertyShow);
      }
    if (!writer.HasColorOrShow()) continue;
    VekIProduct_var product = representation->GetProduct();
    for (const VekIDrawShape_var& shape : areas[product ? product->GetImpl(0) : nullptr]) {
      ShapeColorAccess access(shape);
      writer.Write(shape, {VekPropertyColor}, VekPropertyAll);
      writer.Write(shape, {VekPropertyShow}, VekPropertyShow);
    }
    for (const VekIDrwDressUp_var& line : axes.FindOrAdd(representation)) {
      writer.Write(line, {VekPropertyShow}, VekPropertyShow);
      writer.Write(line, {VekPropertyColor}, VekPropertyColor);
    }
  }
  return S_OK;
}
