#include "mapping/item_origin.h"

#include <algorithm>

#include "early_items/gen_item_data.h"
#include "mapping/item_operators.h"
#include "mapping/outline_side.h"
#include "platform/drafting/fillet_lines.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/geometry/topology.h"
#include "platform/part/threads.h"
#include "platform/products/occurrences.h"
#include "view_spec/point_projection.h"

static bool IsOfOlderModel(VekIDftLinkableObject& place) {
  VekDocument* document = VekDftRepManagementToolbox::GetDocument(place.GetRepOccurrence());
  return document && (document->IsAKindOf("model") || document->IsAKindOf("DIVAvoved"));
}

// Any edge may lead to the 3D feature that it shows. A thread's edges are found again by that link alone;
// those of others share it with their whole body.
static VekISpecObject_var ThreadOf(const VekIDrawItem_var& item) {
  VekIEarlySpec_var early = item;
  VekISpecObject_var link = early ? early->GetObject(VekGenItemData::kFeature3D) : VekISpecObject_var();
  VekISpecObject_var feature;
  if (!link || VekIDftGen3DTransfoStable_var(link)) return link;
  return SUCCEEDED(item->Get3DFeature(feature.Receive(), 1)) && VekIPrtTechResThread_var(feature) ? link
                                                                                                  : nullptr;
}

ItemOrigin::ItemOrigin(const VekIDrawItem_var& item, const VekIView_var& view)
    : item(item),
      isHidden(item->GetShowMode() == VekDrwHidden),
      isFromFillet(item->IsFromFillet() != 0),
      isFromSection(item->GetSectionData() != nullptr),
      viewOperator(GetHLROperatorFromGenItem(item)),
      thread(ThreadOf(item)),
      faces(item->GetProvFaces(1, 0)) {
  item->GetRepInstance(place.Receive());
  if (place) {
    product = place->GetProduct();
    isFromK1 = IsOfOlderModel(*place);
  }
  if (std::unique_ptr<VekListPtrVekEdge> own(item->GetProvEdges(1, 0)); own) edges = *own;
  if (VekIsOutlineOnSeam(faces)) {
    faces = {faces[1]};
    edges.RemoveAll();
  }
  const VekIFilletLine_var line = item;
  const VekFace_var fillet = line && !faces.Size() && !edges.Size() ? line->GetFilletFace() : VekFace_var();
  if (fillet) faces.Append(fillet.Get());
  if (!faces.Size() && !edges.Size()) *vertex.Receive() = item->GetProvVertex(1, 0);
  isPoint = vertex && !thread;
  VekIGenerSpec_var parameters = view;
  if (faces.Size() == 1 && !fillet && !edges.Size() && !thread && !viewOperator && parameters)
    outlineSide = VekFindOutlineSide(*item, *faces[1], parameters->GetProjectionPlane());
}

bool ItemOrigin::IsTraceable() const {
  return place || faces.Size() || edges.Size() || vertex ||
         (viewOperator && viewOperator->IsSubTypeOf("QuickDetail"));
}

VekMappingElementIndex::Origin ItemOrigin::GetIndexed() const {
  VekMappingElementIndex::Origin origin{{}, place, thread, viewOperator};
  for (VekEdge* edge : edges) origin.cells.Append(edge);
  for (VekFace* face : faces) origin.cells.Append(face);
  if (vertex) origin.cells.Append(vertex.Get());
  return origin;
}

// Whether it goes on beyond its edges.
static bool IsLongerThanEdges(VekIDrawItem& item, const VekListPtrVekEdge& edges,
                              const VekMathTransformation& placement, const VekMathPlane& projection) {
  constexpr int kSamples = 20;
  const Polyline line = VekReadLine(item);
  std::vector<VekLineFrame> frames;
  for (VekEdge* edge : edges) frames.emplace_back(*edge, placement, projection);
  for (int i = 0; line.CountSegments() && i <= kSamples; ++i) {
    const VekMathPoint2D point = line.GetPoint(line.GetLength() * i / kSamples);
    if (std::none_of(frames.begin(), frames.end(), [&](const auto& frame) { return frame.IsOnEdge(point); }))
      return true;
  }
  return false;
}

std::optional<ItemOrigin> ItemOrigin::FindBorderOfCut(const VekIView_var& view) const {
  const VekIGenerSpec_var parameters = view;
  VekMathTransformation placement, shownAt;
  if (!edges.Size() || isFromFillet || thread || viewOperator || !place || !parameters ||
      !parameters->GetSection() || FAILED(place->GetTransformation(placement)))
    return std::nullopt;
  const VekMathPlane projection = parameters->GetProjectionPlane();
  GetUnfoldTransformation(item, shownAt);
  if (!IsLongerThanEdges(*item, edges, shownAt * placement, projection)) return std::nullopt;
  ItemOrigin border = *this;
  border.isFromSection = true;
  border.edges.RemoveAll();
  border.faces.RemoveAll();
  for (VekFace* face : faces)
    if (VekIsSeenFromItsSide(*face, shownAt * placement, projection)) border.faces.Append(face);
  if (!border.faces.Size()) return std::nullopt;
  if (border.faces.Size() == 1) border.outlineSide = VekFindOutlineSide(*item, *border.faces[1], projection);
  return border;
}

// ---- Elements that stand for an item ----

namespace {

template <class Element>
bool IsSameVisibility(Element& element, const ItemOrigin& item) {
  return SUCCEEDED(element.IsHidden()) == item.isHidden;
}
template <class Element>
bool IsSameSight(Element& element, const ItemOrigin& item) {
  return IsSameVisibility(element, item) && SUCCEEDED(element.IsFromSection()) == item.isFromSection;
}

template <class Cell>
bool ShareOne(const VekListPtr<Cell>& a, const VekListPtr<Cell>& b) {
  return std::any_of(a.begin(), a.end(), [&](Cell* cell) { return b.Locate(cell) != 0; });
}
template <class Cell>
bool HasAll(const VekListPtr<Cell>& cells, const VekListPtr<Cell>& some) {
  return std::all_of(some.begin(), some.end(), [&](Cell* cell) { return cells.Locate(cell) != 0; });
}

}  // namespace

bool StandsFor(VekGenItemMappingElt& element, const ItemOrigin& item) {
  if (SUCCEEDED(element.IsDeleted())) return false;
  VekISpecObject_var thread;  // of one place: each has links of its own
  return SUCCEEDED(element.GetThreadStabilizer(thread.Receive())) && thread == item.thread &&
         IsSameSight(element, item);
}

bool StandsFor(VekGenItemMappingElt2& element, const ItemOrigin& item) {
  bool isOfOperator = SUCCEEDED(element.IsAHLROperatorGME());
  if (item.thread || SUCCEEDED(element.IsDeleted()) || SUCCEEDED(element.IsFromArea()) ||
      SUCCEEDED(element.IsAHRVOperatorGME()))
    return false;
  if (item.product && !isOfOperator && !(item.product == element.GetProduct())) return false;
  if (SUCCEEDED(element.IsFromK1()) != item.isFromK1) return false;

  const VekListPtrVekFace faces = element.GetProvFaces();
  const VekListPtrVekEdge edges = element.GetProvEdges();
  const bool isSameFillet =
      FAILED(element.IsMigrated()) || SUCCEEDED(element.IsFromFillet()) == item.isFromFillet;
  if (item.edges.Size())  // also where the border of a cut is in line with them
    return ShareOne(edges, item.edges) && IsSameVisibility(element, item) && isSameFillet &&
           (FAILED(element.IsFromWireOnly()) || !item.faces.Size());
  if (faces.Size() && !item.viewOperator) {
    const bool isSameSight = IsSameSight(element, item) && isSameFillet;
    // An element stands for all pieces of a face that others part.
    if (!item.faces.Size() || !HasAll(faces, item.faces) || !isSameSight) return false;
    if (!element.IsOfSide(item.item, item.outlineSide)) return false;
    if (edges.Size()) element.ResetProvFaces();
    return !edges.Size();
  }
  if (item.vertex) return item.vertex == element.GetProvVertex();
  VekISpecObject_var viewOperator;
  int segment = 0;
  element.GetGMEOperatorReference(viewOperator);
  element.GetGMEOperSegmentNumber(segment);
  return isOfOperator && viewOperator == item.viewOperator &&
         segment == std::max(item.item->GetOperatorSegmentNumber(), 0);
}
