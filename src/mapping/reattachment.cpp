// After an update: each element finds the new items that stand for its 3D cells, and puts the user's changes
// on them.
#include <algorithm>

#include "computation/shown_meshes.h"
#include "interfaces/operator_place.h"
#include "interfaces/view_request.h"
#include "mapping/mapping_table.h"
#include "mapping/outline_side.h"
#include "mapping/raster_items.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/errors.h"
#include "raster_items/raster_item.h"
#include "startup/view_errors.h"

// The primitives of a raster result, by what they come from. Listed when the first element asks.
class VekGenItemMappingTable::RasterLines {
 public:
  struct Line {
    VekIDftHRVStabilizer_var stabilizer;
    VekIDftLinkableObject_var place;
    unsigned body;
    VekGraphicPrimitive_var primitive;  // null after it was removed
  };
  using Lines = std::vector<Line*>;
  explicit RasterLines(const VekIHlrView_var& view) : view_(view) {}

  Lines Find(VekGenItemMappingElt2& record) {
    if (!isListed_) List();
    Lines found;
    const VekIDftLinkableObject_var place = record.GetRepOccurrence();
    if (record.IsOfOperator()) {
      VekISpecObject_var drawnBy;
      record.GetGMEOperatorReference(drawnBy);
      auto [first, end] = byOperator_.equal_range(drawnBy ? drawnBy->GetImpl(0) : nullptr);
      for (; first != end; ++first) {
        Line& line = lines_[first->second];
        const bool isThere = !place || !line.place || place->Compare(line.place) == S_OK;
        if (line.primitive && isThere) found.push_back(&line);
      }
      return found;
    }
    const unsigned body = record.GetBodyTag();
    if (!place || !body) return found;
    for (unsigned tag : record.ListCellTags()) {
      auto [first, end] = byTags_.equal_range(VekMappingElementIndex::HashOf({body, tag}, place));
      for (; first != end; ++first) {
        Line& line = lines_[first->second];
        if (line.primitive && line.body == body && line.primitive->GetTag() == tag &&
            place->Compare(line.place) == S_OK)
          found.push_back(&line);
      }
    }
    return found;
  }

 private:
  void List() {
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

  VekIHlrView_var view_;
  bool isListed_ = false;
  std::vector<Line> lines_;
  std::unordered_multimap<std::size_t, std::size_t> byTags_;
  std::unordered_multimap<const void*, std::size_t> byOperator_;  // that drew them by itself
};

static bool IsOfArea(VekBaseUnknown* element) {
  VekGenItemMappingElt2_var light = element;
  return light && SUCCEEDED(light->IsFromArea());
}
// Such a body was left out before anything was drawn.
static bool IsOfWholeBody(VekBaseUnknown* element) {
  VekGenItemMappingElt2_var light = element;
  return light && SUCCEEDED(light->IsABodyFilter());
}

HRESULT VekGenItemMappingTable::InternalUpdate(unsigned mode) {
  VekIHlrView_var view = ViewFeature();
  if (!view || !GetAttribute(kElements)) return S_OK;
  int answers = 0;
  Removals lost;
  VekListValVekISpecObject_var elements = Elements();
  if (mode != VekKeepAll && elements.Size()) {
    bool isRaster = SUCCEEDED(view->IsAResultHRV());
    meshItems_.reset();
    ForgetAreas();
    RasterLines rasterLines(view);
    for (const VekISpecObject_var& element : elements)
      if (IsOfArea(element)) {
        UpdateArea(element, lost, view, mode);
      } else if (IsOfWholeBody(element)) {
        Revalidate(element, view, lost);
      } else if (isRaster) {
        HrvGMEInternalUpdate(element, lost, view, rasterLines, mode);
      } else {
        answers += GMEInternalUpdate(element, lost, view, mode);
        GMEHybridInternalUpdate(element, lost, view, mode);
      }
    elementsNeedUpdate_ = false;
  }
  RemoveElements(lost);
  DoConnection();
  return answers ? S_OK : E_FAIL;
}

HRESULT VekGenItemMappingTable::InternalUpdateWOSubset(const Objects& elements, unsigned mode) {
  VekIHlrView_var view = ViewFeature();
  if (!view) return E_FAIL;
  Removals lost;
  for (const VekISpecObject_var element : elements) GMEInternalUpdate(element, lost, view, mode, true);
  RemoveElements(lost);
  DoConnection();
  UpdateGraphicProperties(0);
  return InternalUpdate(mode);
}

// Only now, so that the walk over the elements is not disturbed.
void VekGenItemMappingTable::RemoveElements(const Removals& lost) {
  for (const VekISpecObject_var& element : lost) VekSpecObjectExt::Remove(element, 0);
}

// The user deleted the item before; it is not a deletion of its own.
void VekGenItemMappingTable::RemoveItem(const VekIHlrView_var& view, VekBaseUnknown* item) {
  VekUnrecordedChange change(this);
  VekISpecObject_var(view)->Remove(item, 0);
}

// ---- Edges and points of an exact result ----

static int AskAnew(const VekISpecObject_var& element, const VekIHlrView_var& view) {
  try {
    if (VekGenItemMappingElt_var older = element) return older->InternalUpdate();
    return VekGenItemMappingElt2_var(element)->InternalUpdate();
  } catch (const VekErrorPtr<VekError>&) {
    VekThrow(new VekDrwViewError(VekISpecObject_var(view)->GetFather().Get(), "UnspecifiedViewError"));
    return 0;
  }
}
int VekGenItemMappingTable::Revalidate(const VekISpecObject_var& element, const VekIHlrView_var& view,
                                       Removals& lost) {
  const int answer = elementsNeedUpdate_ ? AskAnew(element, view) : 0;
  if (IsLost(answer)) lost.push_back(element);
  return answer;
}

void VekGenItemMappingTable::GiveName(VekIDrawItem& point, const VekGenItemMappingElt2_var& element) {
  const VekUnicodeString name = element ? element->GetPointName() : "";
  const VekIAlias_var named = &point;
  if (!named || name.IsEmpty()) return;
  VekUnrecordedChange change(this);
  named->SetAlias(name);
}

int VekGenItemMappingTable::GMEInternalUpdate(const VekISpecObject_var& element, Removals& lost,
                                              const VekIHlrView_var& view, unsigned mode, bool isChosen) {
  VekIDftGen2DTo3DStabilizer_var record = element;
  if (!VekGenItemMappingElt_var(element) && !VekGenItemMappingElt2_var(element)) {
    VekSysLogAbend("Among the lines that the user changed is something else.");
    return 0;
  }
  const int answer = Revalidate(element, view, lost);
  if (IsLost(answer)) return answer;
  int isPoint = 0;
  std::unique_ptr<Items> items(FindDrawItemFromGME(element, isPoint));
  if (!items) return answer;
  if (SUCCEEDED(record->IsDeleted())) {
    if (!(mode & VekKeepDeleted))
      for (const VekIDrawItem_var& item : *items) RemoveItem(view, item);
    return answer;
  }
  if (isChosen && !items->Size()) lost.push_back(element);
  for (const VekIDrawItem_var& item : *items) {
    if (!item || item->GetShowMode() == VekDrwNotDrawn) break;
    DuplicateProperties(element, item, isPoint, mode, isChosen);
    if (isPoint) GiveName(*item, element);
  }
  return answer;
}

template <class Item, class Read>
static void KeepContinuations(std::vector<Item>& items, const VekLinePiece& changed,
                              const VekLineFrame& frame, Read read) {
  std::vector<Polyline> lines;
  for (const Item& item : items) lines.push_back(read(item));
  const std::vector<bool> continues = changed.FindContinuations(lines, frame);
  auto next = continues.begin();
  std::erase_if(items, [&](const Item&) { return !*next++; });
}

// ---- Items made from meshes within an exact result ----

static bool HasTags(VekGenItemMappingElt2& element, unsigned& body, unsigned& cell) {
  return SUCCEEDED(element.GetProvTags(body, cell)) && body != 0;
}

// A line of a mesh that something hides or takes away keeps its changes until it is seen again.
static bool IsGoneFromMesh(unsigned cell, const VekIDftLinkableObject_var& place) {
  return !place || (!VekDftRepManagementToolbox::IsFileMissing(place) && ShownMeshes::HaveLost(cell, place));
}

void VekGenItemMappingTable::GMEHybridInternalUpdate(const VekISpecObject_var& element, Removals& lost,
                                                     const VekIHlrView_var& view, unsigned mode) {
  VekGenItemMappingElt2_var record = element;
  unsigned body = 0, cell = 0;
  if (!record || SUCCEEDED(record->IsAHLROperatorGME()) || SUCCEEDED(record->IsAHRVOperatorGME()) ||
      !HasTags(*record, body, cell))
    return;
  VekIDftLinkableObject_var source = record->GetRepOccurrence();
  const auto items = source ? MeshItems().Find({body, cell}, source) : std::vector<VekIDrawItem_var>();
  std::vector<VekIDrawItem_var> own = items;
  if (const std::optional<VekLinePiece> changed = record->GetPiece())
    KeepContinuations(own, *changed, {}, [](const VekIDrawItem_var& item) { return VekReadLine(*item); });
  for (const VekIDrawItem_var& item : own)
    if (FAILED(record->IsDeleted()))
      DuplicateProperties(element, item, item->Get2DType() == Drw2DPoint, mode, 0);
    else if (!(mode & VekKeepDeleted))
      RemoveItem(view, item);
  if (items.empty() && SUCCEEDED(record->IsFromHybrid()) && IsGoneFromMesh(cell, source))
    lost.push_back(element);
}

// ---- Primitives of a raster result ----

// Of the lines that have the tag of a round face those on the side that the record stands for.
template <class Lines>
static void KeepOutlines(Lines& lines, VekGenItemMappingElt2& record, const VekMathPlane& projection) {
  const VekListPtrVekFace faces = record.GetProvFaces();
  if (!record.GetOutlineSide() || faces.Size() != 1) return;
  VekListValVekIDrawItem_var items;
  for (auto* line : lines)
    if (VekIDrawItem_var item = MakeRasterItem(line->primitive, 0, line->stabilizer)) items.Append(item);
  VekKeepOutline(items, *faces[1], record.GetOutlineSide(), projection);
  std::erase_if(lines, [&](auto* line) {
    return std::none_of(items.begin(), items.end(), [&](const VekIDrawItem_var& item) {
      return dynamic_cast<VekDrwItem&>(*item->GetImpl(0)).GetGP() == line->primitive.Get();
    });
  });
}

// Of a breakout, in the view; none when a circle opens it.
static std::vector<Polyline::Segment> ListSides(VekIDftGenBreakOut& breakout,
                                                const VekMathPlane& projection) {
  const ViewRegion region = ReadRegion(FindProfile(&breakout), ViewRegion::kOutside);
  std::vector<VekMathPoint2D> corners;
  for (const VekMathPoint2D& corner : region.corners) {
    double x = 0, y = 0;
    projection.Project(region.plane.Eval(corner.GetX(), corner.GetY()), x, y);
    corners.emplace_back(x, y);
  }
  std::vector<Polyline::Segment> sides;
  for (std::size_t i = 0; i < corners.size(); ++i)
    sides.push_back({corners[i], corners[(i + 1) % corners.size()], 0, 0});
  return sides;
}

// Of the border of a breakout the side that the record stands for: it was made for an exact line, which knows
// its number.
template <class Lines>
static void KeepSide(Lines& lines, VekGenItemMappingElt2& record, const VekIView_var& view) {
  VekISpecObject_var drawnBy;
  int number = 0;
  record.GetGMEOperatorReference(drawnBy);
  record.GetGMEOperSegmentNumber(number);
  const VekIDftGenBreakOut_var breakout = drawnBy;
  if (!breakout || !number || lines.empty()) return;
  const std::vector<Polyline::Segment> sides =
      ListSides(*breakout, view->GetGenerSpec()->GetProjectionPlane());
  std::erase_if(lines, [&](auto* line) {
    const std::vector<VekMathPoint2D> points = ReadPolyline(line->primitive).GetPoints();
    if (points.empty() || sides.empty()) return points.empty();
    VekMathPoint2D start, end;
    GetPointInUnbreakView(view, points.front(), start);
    GetPointInUnbreakView(view, points.back(), end);
    auto measure = [&](const Polyline::Segment& side) {
      return start.DistanceTo(side.FindNearest(start)) + end.DistanceTo(side.FindNearest(end));
    };
    const auto nearest = std::min_element(
        sides.begin(), sides.end(),
        [&](const Polyline::Segment& a, const Polyline::Segment& b) { return measure(a) < measure(b); });
    return nearest - sides.begin() + 1 != number;
  });
}

// Of the pieces of an edge those that the record stands for.
template <class Lines>
static void KeepPieces(Lines& lines, VekGenItemMappingElt2& record, const VekMathPlane& projection) {
  const std::optional<VekLinePiece> changed = record.GetPiece();
  if (!changed || lines.empty()) return;
  KeepContinuations(lines, *changed, record.GetLineFrame(projection),
                    [](auto* line) { return ReadPolyline(line->primitive); });
}

void VekGenItemMappingTable::HrvGMEInternalUpdate(const VekISpecObject_var& element, Removals& lost,
                                                  const VekIHlrView_var& view, RasterLines& lines,
                                                  unsigned mode) {
  VekGenItemMappingElt2_var record = element;
  const VekIGenerSpec_var parameters = View();
  if (!record) return;
  if (IsLost(Revalidate(element, view, lost))) return;
  record->RenewTags();
  RasterLines::Lines found = lines.Find(*record);
  // What the model or the view still has may be seen again later.
  const bool mayComeBack = record->GetNamedCell() || record->IsOfOperator() || record->IsFileMissing();
  const VekIDftLinkableObject_var place = record->GetRepOccurrence();
  unsigned body = 0, cell = 0;
  if (found.empty() && !mayComeBack && HasTags(*record, body, cell) &&
      (body == VekRasterSource::kMesh ? IsGoneFromMesh(cell, place)
                                      : !VekDftRepManagementToolbox::IsFileMissing(place)))
    lost.push_back(element);
  if (parameters) {
    KeepOutlines(found, *record, parameters->GetProjectionPlane());
    KeepSide(found, *record, View());
    KeepPieces(found, *record, parameters->GetProjectionPlane());
  }
  for (RasterLines::Line* line : found)
    if (FAILED(record->IsDeleted()))
      DuplicateHrvProperties(element, line->stabilizer, line->primitive, SUCCEEDED(record->IsFromPoint()));
    else if (!(mode & VekKeepDeleted))
      line->stabilizer->RemovePrimitive(std::exchange(line->primitive, nullptr));
}
