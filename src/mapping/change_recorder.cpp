#include "mapping/change_recorder.h"

#include <algorithm>

#include "mapping/item_search.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"

void ChangeRecorder::Record(const VekIDrawItem_var& item, bool isDeleted, VekVisPropertiesValues* values) {
  const VekIView_var view = elements_.GetView();
  if (!view || item->GetShowMode() == VekDrwNotDrawn || !readiness_.TakesChanges(view)) return;
  const ItemOrigin origin(item, view);
  if (!origin.IsTraceable() || !elements_.IsThere()) return;
  Record(origin, isDeleted, values);
  if (const std::optional<ItemOrigin> border = origin.FindBorderOfCut(view))
    Record(*border, isDeleted, values);
}

void ChangeRecorder::Record(const ItemOrigin& origin, bool isDeleted, VekVisPropertiesValues* values) {
  // Each deletion gets an element of its own.
  const VekISpecObject_var known = isDeleted ? VekISpecObject_var() : FindElementOf(origin);
  if (!known)
    return origin.thread ? CreateElementOfThread(origin, isDeleted, values)
                         : CreateLightElement(origin, isDeleted, values);
  RecordProperties(known, origin, values);
  if (VekGenItemMappingElt2_var light = known; light && light->IsOfOlderDrawing(origin.outlineSide)) {
    light->SetKnownWithoutBreaks();
    light->SetOutlineSide(origin.outlineSide);
    light->ForgetPiece();
    if (const std::optional<VekLinePiece> piece = MakePiece(*light, origin.item)) light->SetPiece(*piece);
  }
}

void ChangeRecorder::RecordName(const VekIDrawItem_var& point) {
  const VekIAlias_var named = point;
  const VekIView_var view = elements_.GetView();
  if (!named || !view || !elements_.IsThere() || !ItemOrigin(point, view).vertex ||
      !readiness_.TakesChanges(view))
    return;
  VekVisPropertiesValues none;
  Record(point, false, &none);
  if (VekGenItemMappingElt2_var element = FindElementOf(ItemOrigin(point, view)))
    element->SetPointName(named->GetAlias());
}

void ChangeRecorder::RecordProperties(VekBaseUnknown* element, const ItemOrigin& item,
                                      VekVisPropertiesValues* values) const {
  if (values)
    copier_.DuplicateProperties(values, element, item.isPoint);
  else
    copier_.DuplicateProperties(item.item, element, item.isPoint);
}

// ---- The element that stands for the item already ----

// The line may have been parted since, or have joined others: then it gets an element of its own.
VekISpecObject_var ChangeRecorder::FindElementOf(const ItemOrigin& item) {
  std::optional<VekLinePiece> own;  // an edge may be drawn in hundreds of pieces, each with an element
  VekGenItemMappingElt2_var ownOf;  // whose lines it was told from
  bool isSameLine = true;
  auto leadsToItem = [&](VekGenItemMappingElt2& element) {
    const std::optional<VekLinePiece> changed = element.GetPiece();
    if (changed && !(ownOf && ownOf->HasSameLines(element))) {
      own = MakePiece(element, item.item);
      ownOf = &element;
    }
    if (changed && own && !own->MayBe(*changed)) return false;
    const std::optional<FoundItems> found = FindDrawItemFromNewGME(elements_.GetViewFeature(), element);
    const bool isAlone = !found || std::all_of(found->items.begin(), found->items.end(),
                                               [&](const auto& other) { return other == item.item; });
    isSameLine = changed ? (isAlone || changed->IsUnchanged(own)) && changed->IsSameLine(own) : isAlone;
    return !found || !found->items.Size() || found->items.Locate(item.item);
  };
  const VekISpecObject_var last =
      elements_.FindLast(item.GetIndexed(), [&](const VekISpecObject_var& element) {
        if (VekGenItemMappingElt_var older = element) return StandsFor(*older, item);
        VekGenItemMappingElt2_var light = element;
        return light && StandsFor(*light, item) && leadsToItem(*light);
      });
  return isSameLine ? last : nullptr;
}

// ---- New elements ----

void ChangeRecorder::CreateElementOfThread(const ItemOrigin& item, bool isDeleted,
                                           VekVisPropertiesValues* values) {
  const VekISpecObject_var made = elements_.Make("GenItemMappingElt");
  const VekGenItemMappingElt_var element = made;
  if (!element) return;
  if (!isDeleted) RecordProperties(made, item, values);
  element->SetThreadStabilizer(item.thread);
  if (isDeleted) element->SetDeleted(1);
  element->SetStyle(item.isHidden * VekGenItemMappingElt::kHidden +
                    item.isFromSection * VekGenItemMappingElt::kFromSection);
  elements_.Enter(made);
}

// The body comes first: the names of cells are made with it.
void ChangeRecorder::CreateLightElement(const ItemOrigin& item, bool isDeleted,
                                        VekVisPropertiesValues* values) {
  const VekISpecObject_var made = elements_.Make("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return;
  if (!isDeleted) RecordProperties(made, item, values);
  if (item.place) {
    VekBody_var body;
    item.item->GetPersistentProvBody(body, 1, 0);
    element->SetInternalParameter(body, item.place, 0);
  }
  if (item.isFromK1) element->SetFromK1();
  if (RecordProvenance(*element, item) == E_FAIL) return elements_.TakeBack(made);
  if (isDeleted) element->SetDeleted(1);
  if (item.isHidden) element->SetHidden();
  if (item.isFromSection) element->SetFromSection();
  if (item.isFromFillet) element->SetFromFillet();
  element->SetKnownWithoutBreaks();
  if (item.outlineSide) element->SetOutlineSide(item.outlineSide);
  if (!item.isPoint)
    if (const std::optional<VekLinePiece> piece = MakePiece(*element, item.item)) element->SetPiece(*piece);
  elements_.Enter(made);
}

HRESULT ChangeRecorder::RecordProvenance(VekGenItemMappingElt2& element, const ItemOrigin& item) const {
  constexpr unsigned char kPlain = 0;
  const VekIView_var view = elements_.GetView();
  if (item.edges.Size()) {
    const HRESULT rc = element.SetProvEdges(item.edges, view, kPlain);
    if (!item.faces.Size()) element.SetFromWireOnly();
    return FAILED(rc) && item.faces.Size() ? element.SetProvFaces(item.faces, view, kPlain) : S_OK;
  }
  if (item.faces.Size() && !item.viewOperator) return element.SetProvFaces(item.faces, view, kPlain);
  if (item.vertex) return element.SetProvVertex(item.vertex, view, kPlain);
  if (!item.viewOperator) return E_FAIL;
  const HRESULT rc = element.SetGMEOperatorReference(item.viewOperator);
  if (const int segment = item.item->GetOperatorSegmentNumber(); segment > 0)
    element.SetGMEOperSegmentNumber(segment);
  element.SetAsHLROperatorGME();
  return rc;
}

// Cuts, and whatever stands before an edge, part it in several lines.
std::optional<VekLinePiece> ChangeRecorder::MakePiece(VekGenItemMappingElt2& element,
                                                      const VekIDrawItem_var& item) const {
  const std::optional<FoundItems> found = FindAllPieces(elements_.GetViewFeature(), element);
  const VekIGenerSpec_var parameters = elements_.GetView();
  std::vector<Polyline> others;
  if (found)
    for (const VekIDrawItem_var& other : found->items)
      if (!(other == item)) others.push_back(element.GetAsShownThen(VekReadLine(*other)));
  std::erase_if(others, [](const Polyline& line) { return !line.CountSegments(); });
  const Polyline own = element.GetAsShownThen(VekReadLine(*item));
  if (others.empty() || !parameters || !own.CountSegments()) return std::nullopt;
  return VekLinePiece(own, others, element.GetLineFrame(parameters->GetProjectionPlane()));
}
