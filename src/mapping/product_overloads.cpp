/*
 * Carries the look that was set on mapping elements over to the lines, areas, center lines and
 * axis lines of a view. ApplyOverloads first takes back the looks that products gave to axes
 * earlier. It then gathers the elements' properties in one table by representation, where ranks
 * settle conflicts, and writes each entry onto the objects that come from that representation.
 * Meanwhile raster results are kept from storing, and the view hears of changes only if the caller
 * wants it.
 */
#include "mapping/product_overloads.h"

#include <unordered_map>

#include "links/link_table.h"
#include "mapping/mapping_element.h"
#include "mapping/overload_info.h"
#include "mapping/raster_items.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/events.h"
#include "visualisation/item_properties.h"

using OverloadTable = VekLinkTable<VekGenOverloadPropertiesInfo>;

// The representations whose look an element on this product decides.
static VekListValVekIDftLinkableObject_var ReachedBy(const ElementList& elements,
                                                     const VekIDftLinkableObject_var& product, int& rank) {
  // An element on a representation reaches just that one. One on a product reaches all the
  // representations that the toolbox finds below it.
  if (product->GetRepInstance()) {
    rank = VekGenOverloadPropertiesInfo::kNamed;
    return {product};
  }
  VekListValVekIPrdObject_var path;
  // The rank is the length of the instance path: 3 for a product three instances deep, 2 for one
  // above it, and 0 when the path can't be had.
  rank = SUCCEEDED(product->GetPathOfInstances(path)) ? path.Size() : 0;
  VekListValVekIDftLinkableObject_var representations;
  VekIDftGenViewLinks_var links;
  VekIDrwGenerativeToolBox_var toolBox;
  VekDftGenContext_var context;
  // Each step needs what the one before it has delivered. If one fails, the list stays empty and
  // the element has no effect.
  if (SUCCEEDED(elements.GetViewFeature()->GetViewLinks(links.Receive())) &&
      SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolBox.Receive())) &&
      SUCCEEDED(toolBox->CreateGenContext(elements.GetView(), context.Receive(), nullptr, 1)))
    toolBox->ComputeListOfResultRepresentations(links, context, product, representations);
  return representations;
}

static OverloadTable ReturnOverloadPropertiesList(const ElementList& elements) {
  OverloadTable overloads;
  for (const VekISpecObject_var& element : elements.Read()) {
    VekGenItemMappingElt_var older = element;
    VekIDftLinkableObject_var product;
    VekIVisProperties_var properties = element;
    if (!older || FAILED(older->GetProduct(product.Receive())) || !product || !properties) continue;
    VekVisPropertiesValues values;
    for (int type : {VekPropertyColor, VekPropertyLineType, VekPropertyWidth})
      properties->GetPropertiesAtt(values, type, VekGeomLines);
    // Visibility belongs to the whole object and not to its lines, so it is asked for with another
    // geometry than the three above. The same split returns wherever looks are written or told.
    properties->GetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
    // Elements without a look of their own are left out before the costly search for
    // representations.
    if (values.IsEmpty()) continue;
    int rank = 0;
    // ReachedBy sets the rank before the loop body runs, so Take gets the right one.
    for (const VekIDftLinkableObject_var& representation : ReachedBy(elements, product, rank))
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
  // Without events the writer works silently. It refers to the overload and does not copy it, so
  // it must not outlive the table entry.
  OverloadWriter(VekGenOverloadPropertiesInfo& overload, VekIModelEvents* events)
      : overload_(overload), events_(events) {}

  // Several types lead to one notification: with colour and width overloaded, both are set, and
  // then the view is told once, as toldAs. Types without an overload leave the object as it is.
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
  // What the user chose for the line itself wins.
  void WriteMark(VekBaseUnknown* mark, VekVisPropertyType type) const {
    const VekIVisProperties_var properties = mark;
    if (!properties || !overload_.Has(type) || vek::dress_up::IsChosenByUser(mark, type)) return;
    // It is set as the product's look and not as a plain property, because TakeBackLooks removes
    // only what is known to come from a product.
    vek::dress_up::SetLookOfProduct(mark, type, overload_.GetValues());
    Tell(mark, *properties, type);
  }
  bool HasColorOrShow() const { return overload_.Has(VekPropertyColor) || overload_.Has(VekPropertyShow); }

 private:
  void Tell(VekBaseUnknown* object, VekIVisProperties& properties, int type) const {
    if (!events_) return;
    const VekVisGeomType geometry = type == VekPropertyShow ? VekGeomObject : VekGeomLines;
    // The values are read back after the change, so the view learns what the object has now and
    // not what was asked for.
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
    // A shape without this extension has a null handle and passes through unchanged.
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
      // The lock must be off before storing. Each raster result is then stored once, with all the
      // changes made in the meantime.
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

// The key is the bare implementation pointer, so different handles on one product meet in the same
// entry. Areas without a product are left out.
Areas ListByProduct(const VekIHlrView::Objects& shapes) {
  Areas areas;
  for (const VekIDrawShape_var shape : shapes)
    if (const VekIProduct_var product = shape ? shape->GetProduct() : VekIProduct_var())
      areas[product->GetImpl(0)].push_back(shape);
  return areas;
}

// Threads are center lines, too.
Axes AxesOf(const VekIView_var& view) {
  // A missing view or container leads to an empty table.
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

// They outlast the update, and may stand for another product now.
void TakeBackLooks(Axes& axes) {
  // Looks that the user chose are not touched.
  for (auto& [place, lines] : axes)
    for (const VekIDrwDressUp_var& line : lines)
      for (const VekVisPropertyType type : {VekPropertyShow, VekPropertyColor})
        if (vek::dress_up::IsOfProduct(line, type)) vek::dress_up::TakeBackLookOfProduct(line, type);
}

}  // namespace

void ApplyOverloads(const ElementList& elements, VekIGenItemMappingTable& table, bool tellsView) {
  const VekIHlrView_var view = elements.GetViewFeature();
  Axes axes = AxesOf(elements.GetView());
  // This stands before the early returns, since axes must lose their former look also when the
  // last overload is gone.
  TakeBackLooks(axes);
  if (!elements.Read().Size()) return;
  // It lives until the function ends, by whichever return.
  const StoreLock lock(view);
  OverloadTable overloads = ReturnOverloadPropertiesList(elements);
  if (!overloads.Size()) return;
  Areas areas = ListByProduct(view->GetShapeList());
  VekIModelEvents_var events = tellsView ? VekBaseUnknown_var(view) : VekBaseUnknown_var();
  const VekUnrecordedChange change(&table);
  view->InitSearch(0);
  for (auto& [representation, overload] : overloads) {
    const OverloadWriter writer(overload, events);
    for (const VekIDrawItem_var& item : view->SearchListDrawItem(nullptr, representation))
      if (item->GetShowMode() != VekDrwNotDrawn) {
        // Visibility is written apart from the rest because it is told with the geometry of the
        // object, while these three are told together with that of lines.
        writer.Write(item, {VekPropertyColor, VekPropertyLineType, VekPropertyWidth}, VekPropertyAll);
        writer.Write(item, {VekPropertyShow}, VekPropertyShow);
      }
    // Areas and axes take only colour and visibility, so an overload of width or line type alone
    // ends here.
    if (!writer.HasColorOrShow()) continue;
    VekIProduct_var product = representation->GetProduct();
    // Without a product the null key yields an empty list, as areas without one were not entered.
    for (const VekIDrawShape_var& shape : areas[product ? product->GetImpl(0) : nullptr]) {
      // The permission must be there before the colour is written, and it lasts until the
      // notification has read the colour back.
      ShapeColorAccess access(shape);
      writer.Write(shape, {VekPropertyColor}, VekPropertyAll);
      writer.Write(shape, {VekPropertyShow}, VekPropertyShow);
    }
    for (const VekIDrwDressUp_var& line : axes.FindOrAdd(representation)) {
      writer.WriteMark(line, VekPropertyShow);
      writer.WriteMark(line, VekPropertyColor);
    }
  }
}
