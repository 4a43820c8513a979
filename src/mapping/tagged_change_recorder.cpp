#include "mapping/tagged_change_recorder.h"

#include <algorithm>

#include "interfaces/early_objects.h"
#include "mapping/item_operators.h"
#include "mapping/outline_side.h"
#include "mapping/raster_items.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"

// Nothing but its operator leads to a line that one drew by itself.
struct TaggedChangeRecorder::Origin {
  bool isOfRaster;
  VekISpecObject_var viewOperator;
  int outlineSide;
};

// A round face has two outlines, and both have its tag.
static int FindSideOfRasterLine(const VekIDrawItem_var& item, const VekIGenerSpec_var& parameters) {
  const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 1));
  const VekListPtrVekFace faces = item->GetProvFaces(1, 1);
  if ((edges && edges->Size()) || faces.Size() != 1 || !parameters) return 0;
  return VekFindOutlineSide(*item, *faces[1], parameters->GetProjectionPlane());
}

HRESULT TaggedChangeRecorder::Record(Line line, bool isDeleted, VekVisPropertiesValues& values) {
  if (!elements_.GetViewFeature()) return E_FAIL;
  if (!readiness_.TakesChanges(elements_.GetView(), false)) return S_OK;
  if (!elements_.IsThere()) return E_FAIL;
  const bool isOfRaster = line.item && line.item->IsVolatile() == S_OK;
  const Origin origin{isOfRaster, GetHRVOperatorFromGenItem(line.item),
                      isOfRaster ? FindSideOfRasterLine(line.item, elements_.GetView()) : 0};
  if (isOfRaster && !line.body && (line.cell || !origin.viewOperator)) line.body = VekRasterSource::kMesh;
  // Each deletion gets an element of its own.
  const VekISpecObject_var known = isDeleted ? VekISpecObject_var() : FindElementOf(line, origin);
  if (!known) return CreateElement(line, origin, isDeleted, values);
  copier_.DuplicateProperties(&values, known, line.isPoint);
  if (VekGenItemMappingElt2_var light = known; light->IsOfOlderDrawing(origin.outlineSide))
    RecordPiece(*light, line, origin);
  return S_OK;
}

void TaggedChangeRecorder::RecordHybrid(const VekIDrawItem_var& item, VekVisPropertiesValues* values) {
  const VekIDftGenHybridItemData_var data = item;
  if (!data) return;
  int body = -1, cell = -1;
  data->GetTags(&body, &cell);
  VekIDftLinkableObject_var place;
  item->GetRepInstance(place.Receive());
  VekVisPropertiesValues none;
  const Line line{place, unsigned(body), unsigned(cell), item->Get2DType() == Drw2DPoint, item};
  Record(line, !values, values ? *values : none);
}

// ---- The element that stands for the line already ----

static VekListPtrVekCell CellsOf(const VekIDrawItem_var& item) {
  VekListPtrVekCell cells;
  if (!item) return cells;
  const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 1));
  if (edges)
    for (VekEdge* edge : *edges) cells.Append(edge);
  if (!cells.Size())
    for (VekFace* face : item->GetProvFaces(1, 1)) cells.Append(face);
  return cells;
}

static bool StandsForCell(VekGenItemMappingElt2& element, unsigned bodyTag, unsigned cellTag) {
  unsigned body = 0, cell = 0;
  const std::vector<unsigned> cells = element.ListCellTags();
  return SUCCEEDED(element.GetProvTags(body, cell)) && body == bodyTag &&
         std::find(cells.begin(), cells.end(), cellTag) != cells.end();
}

VekISpecObject_var TaggedChangeRecorder::FindElementOf(const Line& line, const Origin& origin) {
  const VekIProduct_var product = line.place ? line.place->GetProduct() : VekIProduct_var();
  const VekIGenerSpec_var parameters = elements_.GetView();
  std::optional<VekLinePiece> own;  // there may be hundreds of pieces, each with an element
  VekGenItemMappingElt2_var ownOf;  // whose lines it was told from
  bool isSameLine = true;           // not parted since, nor joined with others
  auto leadsToPiece = [&](VekGenItemMappingElt2& element) {
    const std::optional<VekLinePiece> piece = element.GetPiece();
    if (ownOf && !ownOf->HasSameLines(element)) own.reset();
    if (own && piece && !own->MayBe(*piece)) return false;
    const TaggedLines::Pieces lines = lines_.Read(element, line.item);
    isSameLine = lines.others.empty();
    if (!piece || !parameters) return true;
    const VekLineFrame frame = element.GetLineFrame(parameters->GetProjectionPlane());
    if (!own && lines.own.CountSegments()) own.emplace(lines.own, lines.others, frame);
    ownOf = &element;
    std::vector<Polyline> all{lines.own};
    all.insert(all.end(), lines.others.begin(), lines.others.end());
    const std::vector<bool> continues = piece->FindContinuations(all, frame);
    const bool isAlone = std::count(continues.begin(), continues.end(), true) == 1;
    isSameLine = (isAlone || piece->IsUnchanged(own)) && piece->IsSameLine(own);
    return bool(continues[0]);
  };
  auto standsForIt = [&](const VekISpecObject_var& element) {
    const VekGenItemMappingElt2_var light = element;
    if (!light || SUCCEEDED(light->IsDeleted()) || SUCCEEDED(light->IsAHLROperatorGME())) return false;
    VekISpecObject_var drawnBy;
    light->GetGMEOperatorReference(drawnBy);
    if (SUCCEEDED(light->IsAHRVOperatorGME()) && drawnBy)
      return line.body == 0 && origin.viewOperator == drawnBy && light->MayStandAt(line.place) &&
             leadsToPiece(*light);
    return line.place && StandsForCell(*light, line.body, line.cell) &&
           light->IsOfSide(line.item, origin.outlineSide) && (!product || product == light->GetProduct()) &&
           leadsToPiece(*light);
  };
  const VekMappingElementIndex::Tags tags{line.body, line.cell};
  const VekISpecObject_var last =
      elements_.FindLast({CellsOf(line.item), line.place, nullptr, origin.viewOperator, tags}, standsForIt);
  return isSameLine ? last : nullptr;
}

// ---- New elements ----

HRESULT TaggedChangeRecorder::CreateElement(const Line& line, const Origin& origin, bool isDeleted,
                                            VekVisPropertiesValues& values) {
  const VekISpecObject_var made = elements_.Make("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return E_FAIL;
  if (line.item && !origin.isOfRaster) element->SetFromHybrid();
  if (isDeleted)
    element->SetDeleted(1);
  else
    copier_.DuplicateProperties(&values, made, line.isPoint);
  if (line.isPoint) element->SetFromPoint();
  const HRESULT rc = RecordProvenance(*element, line, origin);
  if (SUCCEEDED(rc)) {
    RecordPiece(*element, line, origin);
    elements_.Enter(made);
  } else {
    elements_.TakeBack(made);
  }
  return rc;
}

HRESULT TaggedChangeRecorder::RecordProvenance(VekGenItemMappingElt2& element, const Line& line,
                                               const Origin& origin) const {
  element.SetInternalParameter(nullptr, line.place, 1);
  if (origin.viewOperator && line.body == 0) {
    element.SetAsHRVOperatorGME();
    if (line.place) element.SetOfOnePart();
    element.SetFromSection();
    return element.SetGMEOperatorReference(origin.viewOperator);
  }
  const HRESULT rc = element.SetProvTags(line.body, line.cell);
  if (SUCCEEDED(rc) && origin.isOfRaster) element.NameTags(line.item, elements_.GetView());
  return rc;
}

// Which one it is of all that come from the cells of the element.
void TaggedChangeRecorder::RecordPiece(VekGenItemMappingElt2& element, const Line& line,
                                       const Origin& origin) {
  element.SetKnownWithoutBreaks();
  if (origin.outlineSide) element.SetOutlineSide(origin.outlineSide);
  if (origin.isOfRaster && line.item->GetSectionData()) element.SetFromSection();
  const TaggedLines::Pieces lines = lines_.Read(element, line.item);
  const VekIGenerSpec_var parameters = elements_.GetView();
  if (lines.others.empty() || !parameters)
    element.ForgetPiece();
  else
    element.SetPiece({lines.own, lines.others, element.GetLineFrame(parameters->GetProjectionPlane())});
}
