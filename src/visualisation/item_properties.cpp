/*
 * Answers the standard look of a view's generated items: layer, colour, line type, width and
 * symbol. GetOneStandardProperty sends each question to a helper for layers, points or edges,
 * which draws on the view's style, the drafting standard or the 3D geometry. Answers are shared at
 * several levels: in fields of the item, in buffers of the update or redraw, and in a static cache
 * that BeginPropertyCache fills for one view and EndPropertyCache empties. The SetPropertiesAtt
 * methods also record changes of the user in tables got from the view.
 */
#include "visualisation/item_properties.h"

#include <cstdlib>
#include <cstring>

#include "interfaces/early_objects.h"
#include "interfaces/mapping.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/objects.h"
#include "startup/switches.h"

VEK_EXTENSION(VekEarlyGenItemExtIVisProperties, VekDataExtension, "VekEarlyGenItem", "VekEarlyGenPoint",
              "DrwGenHybridItem")
VEK_ANSWERS(VekEarlyGenItemExtIVisProperties, VekIVisProperties)

namespace {

// What holds for every item of a view while it is updated. Others may be looked at meanwhile.
struct UpdateCache {
  VekBaseUnknown_var viewFeature;
  StyleVisualValues style;
  int version;
};
// Holds one view at a time. While it is set, items of that view take style and version from here.
std::optional<UpdateCache> theCache;
std::optional<unsigned> theLayer;  // on which new geometry lies

// The none layer is set again after a failure, in case the call wrote to `layer` before it failed.
unsigned FindCurrentLayer(VekBaseUnknown* item) {
  unsigned layer = VekLayerNumber::GetNoneLayerNumber();
  if (FAILED(VekDftVisPropertiesToolbox::GetCurrentLayer(item, layer)))
    layer = VekLayerNumber::GetNoneLayerNumber();
  return layer;
}

// A value of this update or redraw, found once for each key.
template <int count, class Key, class Find>
std::array<int, count> Buffered(int life, const char* buffer, const Key& key, Find find) {
  // Keys are texts or objects, and the type of `key` decides which. Without a buffer the result is
  // the same, but `find` runs on each call. Its first answer serves later callers with the same
  // key, so it must hold for them as well.
  constexpr int kText = 3, kObject = 4;
  const int keyType = std::is_same_v<Key, VekUnicodeString> ? kText : kObject;
  std::array<int, count> values{};
  VekDrwGenBuffer* known = VekDrwGenBufferMgr::GetDrwGenBuffer(life, buffer, keyType, 1, count);
  if (known && SUCCEEDED(known->GetInfo(key, count, values.data()))) return values;
  values = find();
  if (known) known->AddInfo(key, count, 1, values.data());
  return values;
}

// Of visible edges.
int ReadStandardThickness(VekBaseUnknown* object) {
  int thickness = 2;
  VekIDftStandard_var standard;
  if (SUCCEEDED(VekDftStandardToolbox::GetCurrentStandard(object, VekIDftStandard::ClassId(),
                                                          standard.ReceiveAny())) &&
      standard)
    standard->GetInteger("View.Generation.ThicknessIndex", thickness);
  return thickness;
}

// What a style does not name looks as it would without one.
StyleVisualValues ReadStyle(VekBaseUnknown* viewFeature) {
  constexpr int kSolidLine = 1, kDashed = 3, kThin = 1;
  const int thickness = ReadStandardThickness(viewFeature);
  // Flags start at 0 and colours at black. A view through which no style can be reached is
  // answered with just these values and the looks set below.
  StyleVisualValues values{};
  values.hidden = {kThin, kDashed, {}};
  values.wireframe = values.visible = {thickness, kSolidLine, {}};
  values.fillet = {kThin, kSolidLine, {}};
  VekIDftGenParamAccess_var access = viewFeature;
  if (!access || FAILED(access->SetViewForGVSAccess(VekIDftGenView_var(viewFeature)))) return values;
  // An entry that is missing or has another text counts as no. The answer is an int because
  // GetStyle copies the whole struct as a row of ints.
  auto says = [&](const char* key, const char* answer) {
    VekUnicodeString text;
    return int(SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(access, key, text)) && text == answer);
  };
  auto inherits = [&](const char* property) {
    const VekUnicodeString group = "ViewDressup.3DInheritance.";
    return StyleVisualValues::Inherited{says((group + "Solid." + property).ConvertToChar(), "Yes"),
                                        says((group + "Wireframe." + property).ConvertToChar(), "Yes")};
  };
  auto read = [&](const char* name, StyleVisualValues::Line& look) {
    const VekUnicodeString group = VekUnicodeString("ViewDressup.GeneratedGeometry.") + name;
    // A failed read may have changed its output, so the former thickness and line type are put
    // back.
    const StyleVisualValues::Line otherwise = look;
    if (FAILED(VekDftGVSToolbox::GetGVSAttribute(access, group + ".Thickness", look.thickness)))
      look.thickness = otherwise.thickness;
    if (FAILED(VekDftGVSToolbox::GetGVSAttribute(access, group + ".Linetype", look.lineType)))
      look.lineType = otherwise.lineType;
    VekDftGVSToolbox::GetGVSAttribute(access, group + ".Color", look.color);
  };
  values.filletsAreBoundaries = says("Generate.Fillets", "Boundaries");
  values.uses3DColors = says("Generate.Using3DColors", "Yes");
  values.thickness = inherits("Thickness");
  values.lineType = inherits("Linetype");
  values.color = inherits("Color");
  values.layer = inherits("Layer");
  read("HiddenEdges", values.hidden);
  read("Wireframe", values.wireframe);
  read("VividEdges", values.visible);
  read("Fillets", values.fillet);
  return values;
}

}  // namespace

// ---- What is known of the item ----

VekBaseUnknown_var VekEarlyGenItemExtIVisProperties::ViewFeature() {
  VekISpecObject_var object = GetImpl(0);
  return object ? object->GetFather() : VekISpecObject_var();
}

// The view is compared, too, so that items of another view asked during an update don't get this
// one's style.
bool VekEarlyGenItemExtIVisProperties::IsViewCached() {
  return theCache && theCache->viewFeature == ViewFeature();
}

// The field spares the item a second search, and the buffer lets the items of one view share a
// single answer.
bool VekEarlyGenItemExtIVisProperties::IsStyleDriven() {
  if (!isStyleDriven_)
    isStyleDriven_ =
        Buffered<1>(VekDrwViewUpdateBuffer, "GVSSetting", ViewFeature(), [&] {
          bool uses = false;
          return std::array<int, 1>{SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(GetImpl(0), uses)) && uses};
        })[0] != 0;
  return *isStyleDriven_;
}

// Faces decide before edges, so an item with both counts as solid. The list of edges passes to the
// unique_ptr, which deletes it. Item() must not be null here; GetOneStandardProperty tests it
// before it calls the helpers that lead here.
VekEarlyGenItemExtIVisProperties::Provenance VekEarlyGenItemExtIVisProperties::GetProvenance() {
  if (provenance_) return *provenance_;
  VekIDrawItem_var item = Item();
  std::unique_ptr<VekListPtrVekEdge> edges;
  if (item->GetProvFaces(0, 0).Size())
    provenance_ = kSolid;
  else if (edges.reset(item->GetProvEdges(0, 0)); edges && edges->Size())
    provenance_ = kWireframe;
  else
    provenance_ = kNothing;
  return *provenance_;
}

int VekEarlyGenItemExtIVisProperties::GetViewVersion() {
  return IsViewCached() ? theCache->version : VekGetViewVersion(ViewFeature());
}

StyleVisualValues VekEarlyGenItemExtIVisProperties::GetStyle() {
  if (IsViewCached()) return theCache->style;
  const VekBaseUnknown_var view = ViewFeature();
  // The buffer holds ints, so the struct is copied to and from a row of them. It must stay
  // trivially copyable, hold no pointers, and have a size that is a multiple of an int's.
  constexpr int kCount = sizeof(StyleVisualValues) / sizeof(int);
  const auto numbers = Buffered<kCount>(VekDrwViewUpdateBuffer, "GVSAttrVisProp", view, [&] {
    const StyleVisualValues style = ReadStyle(view);
    std::array<int, kCount> flat;
    std::memcpy(flat.data(), &style, sizeof style);
    return flat;
  });
  StyleVisualValues style;
  std::memcpy(&style, numbers.data(), sizeof style);
  return style;
}

void VekEarlyGenItemExtIVisProperties::BeginPropertyCache(const VekIVisProperties_var& item) {
  auto* properties = item ? VekSysDynamicCast<VekEarlyGenItemExtIVisProperties>(item->GetImpl(1)) : nullptr;
  if (!properties) return;
  // The old cache goes first, since GetViewVersion would otherwise answer from it when the view is
  // the same. The new one is set last, once its parts are read. The style comes straight from
  // ReadStyle, so no buffered one is reused.
  theCache.reset();
  const VekBaseUnknown_var view = properties->ViewFeature();
  const UpdateCache cache{view, ReadStyle(view), properties->GetViewVersion()};
  theLayer = FindCurrentLayer(properties->GetImpl(0));
  theCache = cache;
}
// Must follow the update: until then, items of the view go on answering with the style and version
// read at its start.
void VekEarlyGenItemExtIVisProperties::EndPropertyCache() {
  theCache.reset();
}

// ---- Kinds of geometry ----

HRESULT VekEarlyGenItemExtIVisProperties::GetSubTypeFromPath(VekPathElement&, int, int& geomType,
                                                             int& subType) {
  geomType = GetImpl(0)->IsAKindOf("VekEarlyGenPoint") ? VekGeomPoints : VekGeomLines;
  subType = 0;
  return S_OK;
}

// The whole object is defined for each item, but lines or points only where they fit. A hybrid
// item can be either, so its 2D type decides.
HRESULT VekEarlyGenItemExtIVisProperties::IsGeomTypeDefined(int geomType) {
  if (geomType == VekGeomObject) return S_OK;
  VekBaseUnknown* item = GetImpl(0);
  const bool isPoint = item->IsAKindOf("VekEarlyGenPoint") ||
                       (item->IsAKindOf("DrwGenHybridItem") && Item() && Item()->Get2DType() == Drw2DPoint);
  const int own = isPoint ? VekGeomPoints : VekGeomLines;
  return geomType == own ? S_OK : E_FAIL;
}

// ---- Standard values ----

static unsigned GetStandardLineType(char showMode) {
  switch (showMode) {
    case VekDrwHidden:
      return 3;
    case VekDrwHiddenByClient:
      return 4;
    case VekDrwZigZag:
      return 0;
    default:
      return 1;
  }
}

// A negative answer from a helper passes the question to the base class. Otherwise 1 lets the
// value be kept, and 0 means that it holds just for now. An edge's colour thus answers 1 while its
// view is cached, and 0 outside of an update unless the switch is on.
int VekEarlyGenItemExtIVisProperties::GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType,
                                                             int geomType) {
  int answer = E_FAIL;
  VekIDrawItem_var item = Item();
  if (item && geomType == VekGeomObject && propertyType == VekPropertyLayer) answer = GetLayer(values);
  if (item && geomType == VekGeomPoints) answer = GetOfPoint(values, propertyType);
  if (item && geomType == VekGeomLines) answer = GetOfEdge(values, propertyType);
  if (answer < 0) answer = VekExtIVisProperties::GetOneStandardProperty(values, propertyType, geomType);
  // This comes after the sources, so that a colour from 3D, from a style or from the base class is
  // checked alike.
  if (propertyType == VekPropertyColor) KeepVisibleOnSheet(values);
  // Outside of an update the value may change, and is not to be kept.
  return answer == 1 && !IsViewCached() && !Switch::DRW_grantGRAttrStore ? 0 : answer;
}

// Items from solids inherit only on boundary edges, those from wireframe regardless of that. An
// item with neither origin inherits nothing.
bool VekEarlyGenItemExtIVisProperties::Inherit(const StyleVisualValues::Inherited& inherited,
                                               bool isBoundary) {
  return (inherited.solid && isBoundary && GetProvenance() == kSolid) ||
         (inherited.wireframe && GetProvenance() == kWireframe);
}

int VekEarlyGenItemExtIVisProperties::GetLayer(VekVisPropertiesValues& values) {
  if (!theLayer) theLayer = FindCurrentLayer(GetImpl(0));
  // The current layer is set first and stands unless 3D gives another. A layer from 3D answers 1;
  // the current one answers 0, as it can change.
  values.SetLayer(*theLayer);
  VekIDrawItem_var item = Item();
  if (GetImpl(0)->IsAKindOf("VekEarlyGenPoint"))
    return SUCCEEDED(item->GetPropertyFrom3D(VekPropertyLayer, values)) ? 1 : 0;
  const char showMode = item->GetShowMode();
  if (!IsStyleDriven() || !VekDrwIsDrawn(showMode)) return 0;
  const StyleVisualValues style = GetStyle();
  // A hidden line counts as a boundary even when it comes from a fillet, so the style's setting
  // for fillets matters only for the other lines.
  const bool isBoundary = VekDrwIsHiddenLine(showMode) || !item->IsFromFillet() || style.filletsAreBoundaries;
  return Inherit(style.layer, isBoundary) && SUCCEEDED(item->GetPropertyFrom3D(VekPropertyLayer, values)) ? 1
                                                                                                          : 0;
}

int VekEarlyGenItemExtIVisProperties::GetOfPoint(VekVisPropertiesValues& values, int propertyType) {
  if (propertyType == VekPropertyColor) {
    if (FAILED(Item()->GetPropertyFrom3D(VekPropertyColor, values))) values.SetColor(0, 0, 0);
    return 1;
  }
  if (propertyType != VekPropertySymbol) return E_FAIL;
  int symbol = 0;
  if (SUCCEEDED(Item()->GetTypeFrom3D(symbol))) values.SetSymbolType(symbol);
  return 1;
}

int VekEarlyGenItemExtIVisProperties::GetOfEdge(VekVisPropertiesValues& values, int propertyType) {
  const char showMode = Item()->GetShowMode();
  const bool isAnswered = propertyType == VekPropertyColor || propertyType == VekPropertyLineType ||
                          propertyType == VekPropertyWidth;
  // E_FAIL is negative, so for other properties, and for edges that are not drawn, the base class
  // is asked.
  if (!isAnswered || !VekDrwIsDrawn(showMode)) return E_FAIL;
  return IsStyleDriven() ? GetOfStyle(values, propertyType, showMode)
                         : GetOfStandard(values, propertyType, showMode);
}

int VekEarlyGenItemExtIVisProperties::GetOfStandard(VekVisPropertiesValues& values, int propertyType,
                                                    char showMode) {
  const bool isHidden = VekDrwIsHiddenLine(showMode);
  if (propertyType == VekPropertyLineType) {
    values.SetLineType(GetStandardLineType(showMode));
  } else if (propertyType == VekPropertyWidth) {
    const int index = Buffered<1>(VekDrwSheetRedrawBuffer, "DftStandardParam",
                                  VekUnicodeString("View.Generation.ThicknessIndex"),
                                  [&] { return std::array<int, 1>{ReadStandardThickness(GetImpl(0))}; })[0];
    // Hidden lines and fillets get 1. A zig-zag keeps the standard index even when it comes from a
    // fillet, unless it counts as hidden: with an index of 3 it gets 3, where a visible fillet
    // edge gets 1.
    values.SetWidth(isHidden || (showMode != VekDrwZigZag && Item()->IsFromFillet()) ? 1 : index);
  } else {
    VekIDrwEltInView_var element = GetImpl(0);
    VekIView_var view = element ? element->GetView() : VekIView_var();
    VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
    int inherited = 0;
    // The colour is black unless the view inherits 3D colours and the item can supply one. A
    // missing view or missing parameters count as no inheritance.
    if (!parameters || FAILED(parameters->Get3DColorInheritance(&inherited)) || !inherited ||
        FAILED(Item()->GetPropertyFrom3D(VekPropertyColor, values)))
      values.SetColor(0, 0, 0);
  }
  return 1;
}

// Hidden edges take width and line type from the style at once, but their colour from 3D when solids do.
int VekEarlyGenItemExtIVisProperties::GetOfStyle(VekVisPropertiesValues& values, int propertyType,
                                                 char showMode) {
  // Styles write a zig-zag as 8, while the property values need 0.
  constexpr int kZigZag = 8;
  const StyleVisualValues style = GetStyle();
  VekIDrawItem_var item = Item();
  EdgeClass edge = kVisible;
  if (VekDrwIsHiddenLine(showMode))
    edge = kHidden;
  else if (item->IsFromFillet())
    edge = kFillet;
  const bool isBoundary = edge != kFillet || style.filletsAreBoundaries;
  // Hidden wins over wireframe, and wireframe over fillet. A fillet edge from wireframe thus takes
  // the wireframe look, though `edge` stays kFillet for the boundary test above.
  const StyleVisualValues::Line& look = edge == kHidden                 ? style.hidden
                                        : GetProvenance() == kWireframe ? style.wireframe
                                        : edge == kFillet               ? style.fillet
                                                                        : style.visible;
  // Take a visible fillet edge of a solid, in a style where solids inherit thickness. If
  // filletsAreBoundaries is 0, it is no boundary and gets the fillet thickness. If it is 1, the
  // width comes from 3D, or is 2 when 3D gives none.
  auto from3D = [&](const StyleVisualValues::Inherited& inherited) {
    return edge != kHidden && Inherit(inherited, isBoundary);
  };

  if (propertyType == VekPropertyWidth) {
    if (!from3D(style.thickness))
      values.SetWidth(look.thickness);
    else if (FAILED(item->GetPropertyFrom3D(VekPropertyWidth, values)))
      values.SetWidth(2);
  } else if (propertyType == VekPropertyLineType) {
    if (!from3D(style.lineType))
      values.SetLineType(look.lineType == kZigZag ? 0 : look.lineType);
    else if (FAILED(item->GetPropertyFrom3D(VekPropertyLineType, values)))
      values.SetLineType(1);
  } else if (Inherit(style.color, isBoundary) ||
             (style.uses3DColors && isBoundary && GetProvenance() == kSolid)) {
    item->GetPropertyFrom3D(VekPropertyColor, values);
  } else {
    values.SetColor(look.color[0], look.color[1], look.color[2]);
  }
  return 1;
}

// Nothing is drawn in the colour of its sheet.
void VekEarlyGenItemExtIVisProperties::KeepVisibleOnSheet(VekVisPropertiesValues& values) {
  constexpr int kAvoidsSheetColor = 5019000;
  unsigned color[3];
  // Views of an older version keep their colours, and values without a colour have nothing to
  // compare.
  if (GetViewVersion() < kAvoidsSheetColor || FAILED(values.GetColor(color[0], color[1], color[2]))) return;
  const std::array<int, 3> sheet =
      Buffered<3>(VekDrwSheetRedrawBuffer, "SheetVisProp", VekUnicodeString("Sheet.Color"), [&] {
        VekISpecObject_var feature = ViewFeature();
        VekIView_var view = feature ? feature->GetFather() : VekISpecObject_var();
        // White stands in when no view is found. A sheet without a colour becomes -1 in each
        // channel, which equals no channel from 0 to 255, so the item's colour then stays.
        float rgb[3] = {1, 1, 1};
        int noColor = 0;
        if (view) VekDftVisuToolbox::GetSheetBackgroundColor(view->GetSheet(), rgb, noColor);
        if (noColor) return std::array<int, 3>{-1, -1, -1};
        return std::array<int, 3>{int(rgb[0] * 255), int(rgb[1] * 255), int(rgb[2] * 255)};
      });
  auto is = [&](int i) { return int(color[i]) == sheet[i]; };
  auto opposite = [&](int i) { return unsigned(std::abs(int(color[i]) - 255)); };
  // All three channels must match. On a white sheet a white item turns black, each 255 becoming 0,
  // while 255, 255, 254 is left alone.
  if (is(0) && is(1) && is(2)) values.SetColor(opposite(0), opposite(1), opposite(2));
}

// ---- Changes of the user ----

HRESULT VekEarlyGenItemExtIVisProperties::SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType,
                                                           int geomType, unsigned option, int flag) {
  // The base class sets the value first, so that a refused change is not recorded. Of the
  // properties only show is recorded, and only for the whole object or the item's own kind of
  // geometry.
  const HRESULT answer = VekExtIVisProperties::SetPropertiesAtt(values, propertyType, geomType, option, flag);
  if (SUCCEEDED(answer) && propertyType == VekPropertyShow && SUCCEEDED(IsGeomTypeDefined(geomType)))
    RecordShowChange(values);
  return answer;
}

void VekEarlyGenItemExtIVisProperties::RecordShowChange(VekVisPropertiesValues& values) {
  VekIHlrView_var view = ViewFeature();
  VekIDftGen2DTo3DStabilizerTable_var table;
  if (!view || FAILED(view->Get3DMgt(VekIDftGen2DTo3DStabilizerTable::ClassId(), table.ReceiveAny())) ||
      !table)
    return;
  // Hybrid items are recorded by body and cell tag together with their representation, other items
  // by the geometry object itself.
  VekIDftGenHybridItemData_var hybrid = GetImpl(0);
  if (!hybrid) {
    if (VekIDftGenGeom_var geometry = GetImpl(0)) table->AddInstanceMgt(geometry, 1);
    return;
  }
  int bodyTag = -1, cellTag = -1;
  hybrid->GetTags(&bodyTag, &cellTag);
  VekIDrawItem_var item = Item();
  VekIDftLinkableObject_var representation;
  item->GetRepInstance(representation.Receive());
  table->AddInstanceMgtOnHRV(values, representation, bodyTag, cellTag, 0, item->Get2DType() == Drw2DPoint,
                             item);
}

HRESULT VekEarlyGenShapeExtIVisProperties::SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType,
                                                            int geomType, unsigned option, int flag) {
  // Unlike items, an area has each property that was set recorded, whatever the kind of geometry.
  // Without a view or its table the change is still made, but not recorded.
  const HRESULT answer = VekExtIVisProperties::SetPropertiesAtt(values, propertyType, geomType, option, flag);
  const VekISpecObject_var area = GetImpl(0);
  const VekIHlrView_var view = area ? area->GetFather() : VekISpecObject_var();
  VekIGenItemMappingTable_var changes;
  if (SUCCEEDED(answer) && view &&
      SUCCEEDED(view->Get3DMgt(VekIGenItemMappingTable::ClassId(), changes.ReceiveAny())) && changes)
    changes->RecordChangeOfArea(area, &values);
  return answer;
}
