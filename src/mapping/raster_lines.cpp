#include "mapping/raster_lines.h"

#include <algorithm>

#include "mapping/element_index.h"
#include "mapping/outline_side.h"
#include "mapping/raster_items.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "raster_items/raster_item.h"

void RasterLines::List() {
  isListed_ = true;
  for (const VekIDftHRVStabilizer_var& stabilizer : VekRasterSource::StabilizersOf(view_)) {
    int count = 0;
    const unsigned body = VekRasterSource::GetBodyTagOf(stabilizer);
    VekIDftLinkableObject_var place;
    stabilizer->GetRepInstance(place.Receive());
    stabilizer->GetNbPrimitives(&count);
    const VekISpecObject_var drawnBy = VekRasterSource::FindOperatorOf(stabilizer);
    for (int i = 0; i < count; ++i) {
      VekGraphicPrimitive* primitive = stabilizer->GetPrimitive(i);
      if (drawnBy && !primitive->GetTag()) {
        byOperator_.emplace(drawnBy->GetImpl(0), lines_.size());
      } else if (place) {
        const VekMappingElementIndex::Tags tags{body, primitive->GetTag()};
        byTags_.emplace(VekMappingElementIndex::HashOf(tags, place), lines_.size());
      }
      lines_.push_back({stabilizer, place, body, primitive});
    }
  }
}

RasterLines::Lines RasterLines::Find(VekGenItemMappingElt2& element) {
  if (!isListed_) List();
  Lines found;
  if (element.IsOfOperator()) {
    VekISpecObject_var drawnBy;
    element.GetGMEOperatorReference(drawnBy);
    auto [first, end] = byOperator_.equal_range(drawnBy ? drawnBy->GetImpl(0) : nullptr);
    for (; first != end; ++first) {
      Line& line = lines_[first->second];
      if (line.primitive && element.MayStandAt(line.place)) found.push_back(&line);
    }
    return found;
  }
  const VekIDftLinkableObject_var place = element.GetRepOccurrence();
  const unsigned body = element.GetBodyTag();
  if (!place || !body) return found;
  for (unsigned tag : element.ListCellTags())
    for (Line* line : FindByTag({body, tag}, place)) found.push_back(line);
  if (SUCCEEDED(element.IsFromSection())) AddBordersOfCut(found, element);
  return found;
}

RasterLines::Lines RasterLines::FindByTag(const VekMappingElementIndex::Tags& tags,
                                          const VekIDftLinkableObject_var& place) {
  Lines found;
  auto [first, end] = byTags_.equal_range(VekMappingElementIndex::HashOf(tags, place));
  for (; first != end; ++first) {
    Line& line = lines_[first->second];
    if (line.primitive && line.body == tags.body && line.primitive->GetTag() == tags.cell &&
        place->Compare(line.place) == S_OK)
      found.push_back(&line);
  }
  return found;
}

void RasterLines::AddBordersOfCut(Lines& lines, VekGenItemMappingElt2& element) {
  const VekIView_var view = VekISpecObject_var(view_)->GetFather();
  const VekIGenerSpec_var parameters = view;
  const VekIDftLinkableObject_var place = element.GetRepOccurrence();
  const VekBody_var body = element.GetBody();
  VekMathTransformation placement;
  if (!parameters || !body || FAILED(place->GetTransformation(placement))) return;
  const VekMathPlane projection = parameters->GetProjectionPlane();
  for (VekEdge* edge : element.GetProvEdges()) {
    const VekLineFrame frame(*edge, placement, projection);
    VekListPtrVekCell faces;
    body->GetNeighbours(edge, 2, faces);
    for (const VekFace_var face : faces)
      if (face && VekIsSeenFromItsSide(*face, placement, projection))
        for (Line* line : FindByTag({element.GetBodyTag(), face->GetPersistentTag()}, place))
          if (frame.Touches(VekUnbreak(ReadPolyline(line->primitive), view)) &&
              std::find(lines.begin(), lines.end(), line) == lines.end())
            lines.push_back(line);
  }
}

// ---- Which of them the user changed ----

// Of the lines that have the tag of a round face those on the side that the element stands for.
static void KeepOutlines(RasterLines::Lines& lines, VekGenItemMappingElt2& element,
                         const VekMathPlane& projection) {
  const VekListPtrVekFace faces = element.GetProvFaces();
  if (!element.GetOutlineSide() || faces.Size() != 1) return;
  VekListValVekIDrawItem_var items;
  for (const RasterLines::Line* line : lines)
    if (VekIDrawItem_var item = MakeRasterItem(line->primitive, 0, line->stabilizer)) items.Append(item);
  VekKeepOutline(items, *faces[1], element.GetOutlineSide(), projection, element.GetBreaksThen());
  std::erase_if(lines, [&](const RasterLines::Line* line) {
    return std::none_of(items.begin(), items.end(), [&](const VekIDrawItem_var& item) {
      return dynamic_cast<VekDrwItem&>(*item->GetImpl(0)).GetGP() == line->primitive.Get();
    });
  });
}

// Of the border of a breakout the side that the element stands for: it was made for an exact line, which
// knows its number.
static void KeepSide(RasterLines::Lines& lines, VekGenItemMappingElt2& element) {
  VekISpecObject_var drawnBy;
  int number = 0;
  element.GetGMEOperatorReference(drawnBy);
  element.GetGMEOperSegmentNumber(number);
  if (!VekIDftGenBreakOut_var(drawnBy) || !number) return;
  std::erase_if(lines, [&](const RasterLines::Line* line) {
    const VekIDrawItem_var item = MakeRasterItem(line->primitive, 0, line->stabilizer);
    return !item || item->GetOperatorSegmentNumber() != number;
  });
}

void RasterLines::KeepChanged(Lines& lines, VekGenItemMappingElt2& element) const {
  const VekIView_var view = VekISpecObject_var(view_)->GetFather();
  const VekIGenerSpec_var parameters = view;
  if (!parameters || lines.empty()) return;
  const VekMathPlane projection = parameters->GetProjectionPlane();
  KeepOutlines(lines, element, projection);
  KeepSide(lines, element);
  if (const std::optional<VekLinePiece> changed = element.GetPiece(); changed && !lines.empty())
    changed->KeepContinuations(lines, element.GetLineFrame(projection), [&](const Line* line) {
      return element.GetAsShownThen(VekUnbreak(ReadPolyline(line->primitive), view));
    });
}
