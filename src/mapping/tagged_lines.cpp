/*
 * Finds the drawn lines that share their cell tags with an item, and turns them into polylines as
 * they ran before breaks. Read is the way in: it asks Find for the items of each cell tag of an
 * element, has them narrowed to one side of a round face, and parts the item's own line from the
 * rest. Find looks either among mesh items or among raster results. Both are kept after the first
 * search and stay until Forget, so it has to be called when the view's items change.
 */
#include "mapping/tagged_lines.h"

#include "mapping/outline_side.h"
#include "mapping/raster_items.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "raster_items/raster_item.h"
#include "visualisation/hrv_toolbox.h"

void TaggedLines::Forget() {
  meshItems_.reset();
  rasterResults_.reset();
}

// A section has one for each slice.
const VekListValVekIDftHRVStabilizer_var& TaggedLines::RasterResultsAt(
    const VekIDftLinkableObject_var& place) {
  if (!rasterResults_) {
    rasterResults_.emplace();
    for (const VekIDftHRVStabilizer_var& result :
         VekRasterSource::StabilizersOf(elements_.GetViewFeature())) {
      VekIDftLinkableObject_var shown;
      if (SUCCEEDED(result->GetRepInstance(shown.Receive())) && shown)
        rasterResults_->FindOrAdd(shown).Append(result);
    }
  }
  // A place that shows no raster result gets an empty list here, so Find can loop over it without
  // a check.
  return rasterResults_->FindOrAdd(place);
}

std::vector<VekIDrawItem_var> TaggedLines::Find(const VekIDrawItem_var& item,
                                                const VekMeshItems::Tags& tags) {
  VekIDftLinkableObject_var place;
  if (item) item->GetRepInstance(place.Receive());
  // Only items that are not volatile, have a place and carry a cell tag are looked up as mesh
  // lines. The rest are taken for raster lines below.
  if (item && place && tags.cell && item->IsVolatile() != S_OK) {
    if (!meshItems_) meshItems_.emplace(*elements_.GetViewFeature());
    return meshItems_->Find(tags, place);
  }
  std::vector<VekIDrawItem_var> items;
  auto append = [&](const VekIDftHRVStabilizer_var& result) {
    for (const VekIDrawItem_var& line : result->GetDrawItemsOfTag(static_cast<int>(tags.cell)))
      items.push_back(line);
  };
  auto* raster = item ? dynamic_cast<VekDrwItem*>(item->GetImpl(0)) : nullptr;
  if (!raster || !raster->GetFather()) return items;
  if (!place || !tags.cell) {  // drawn by an operator
    append(raster->GetFather());
    return items;
  }
  // A cell tag counts only within its body. For body 7 and cell 12, a result of body 8 at the same
  // place is passed over, though it may have a cell 12 too.
  for (const VekIDftHRVStabilizer_var& result : RasterResultsAt(place))
    if (VekRasterSource::GetBodyTagOf(result) == tags.body) append(result);
  return items;
}

// As it runs without zig-zags; empty for points.
static Polyline ReadRasterLine(const VekIDrawItem_var& item) {
  auto* raster = dynamic_cast<VekDrwItem*>(item->GetImpl(0));
  if (!raster) return {};
  VekGraphicPrimitive* form = raster->GetGP();
  VekGraphicAttributeSet attributes;
  raster->GetAttribut(attributes);
  if (attributes.GetLineType() == 0) VekDrwHRVToolbox::CreateUnZigZagGP(raster->GetGP(), &form);
  const VekGraphicPrimitive_var owned = form;
  return ReadPolyline(form);
}

TaggedLines::Pieces TaggedLines::Read(VekGenItemMappingElt2& element, const VekIDrawItem_var& item) {
  unsigned body = 0, cell = 0;
  element.GetProvTags(body, cell);
  VekListValVekIDrawItem_var items;
  for (unsigned tag : element.ListCellTags())
    for (const VekIDrawItem_var& other : Find(item, {body, tag})) items.Append(other);
  const VekListPtrVekFace faces = element.GetProvFaces();
  const VekIGenerSpec_var parameters = elements_.GetView();
  // The side tells lines apart only when the element comes from exactly one face, and the
  // projection plane is needed to judge it.
  if (const int side = element.GetOutlineSide(); side && faces.Size() == 1 && parameters)
    VekKeepOutline(items, *faces[1], side, parameters->GetProjectionPlane(), element.GetBreaksThen());

  Pieces pieces;
  for (const VekIDrawItem_var& other : items) {
    const Polyline line = element.GetAsShownThen(other->IsVolatile() == S_OK
                                                     ? VekUnbreak(ReadRasterLine(other), elements_.GetView())
                                                     : VekReadLine(*other));
    if (other == item)
      pieces.own = line;
    else if (line.CountSegments())
      pieces.others.push_back(line);
  }
  // The own line also stays empty when the item was not found by the element's tags.
  if (!pieces.own.CountSegments()) pieces.others.clear();  // a point
  return pieces;
}
