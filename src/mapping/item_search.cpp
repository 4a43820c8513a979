#include "mapping/item_search.h"

#include <algorithm>

#include "mapping/item_operators.h"
#include "mapping/outline_side.h"
#include "platform/drafting/fillet_lines.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"
#include "startup/switches.h"
#include "view_spec/point_projection.h"

using Items = VekListValVekIDrawItem_var;

// Older views keep finding their items as they did when the user changed them.
static constexpr int kFindsFaceGroups = 5014005, kTellsWires = 5017006, kShowsBendLines = 5018000;

// ---- Which items an element may stand for ----

namespace {

// Nobody knows whether such a line is a smooth one: its cell alone tells.
bool IsOfRasterLine(VekGenItemMappingElt2& element) {
  unsigned body = 0, cell = 0;
  return SUCCEEDED(element.GetProvTags(body, cell));
}

struct ItemFilter {
  bool isHidden, isFromSection;
  bool ignoresFillets = true, isFromFillet = false;
  bool isWireOnly = false, mayBeInLineWithEdges = false;
  int version = 0, outlineSide = 0;
  VekRawColldouble breaksThen;

  explicit ItemFilter(VekGenItemMappingElt& element)
      : isHidden(SUCCEEDED(element.IsHidden())), isFromSection(SUCCEEDED(element.IsFromSection())) {}
  ItemFilter(VekGenItemMappingElt2& element, int version)
      : isHidden(SUCCEEDED(element.IsHidden())),
        isFromSection(SUCCEEDED(element.IsFromSection())),
        ignoresFillets(SUCCEEDED(element.IsMigrated()) || IsOfRasterLine(element)),
        isFromFillet(SUCCEEDED(element.IsFromFillet())),
        isWireOnly(SUCCEEDED(element.IsFromWireOnly())),
        mayBeInLineWithEdges(isFromSection && (IsOfRasterLine(element) || element.IsKnownByWholeFace())),
        version(version),
        outlineSide(element.GetOutlineSide()),
        breaksThen(element.GetBreaksThen()) {}

  bool IsOfSameFillet(VekIDrawItem& item) const {
    return ignoresFillets || (item.IsFromFillet() != 0) == isFromFillet;
  }
  // Lines that a 3D source gave other looks, such as bend lines, bear no visibility.
  bool IsOfSameVisibility(VekIDrawItem& item) const {
    const bool takesUnmarked = !isHidden && (version >= kShowsBendLines || Switch::DRW_EXHIBIT_GME_BENDLINES);
    const char mode = item.GetShowMode();
    return mode == (isHidden ? VekDrwHidden : VekDrwVisible) || (takesUnmarked && mode == VekDrwUnmarked);
  }
  bool Accepts(VekIDrawItem& item) const {
    return IsOfSameVisibility(item) && (item.GetSectionData() != nullptr) == isFromSection &&
           IsOfSameFillet(item);
  }
  // Of items found by an edge. Where the border of a cut is in line with the edge, one item stands for both.
  bool AcceptsEdge(VekIDrawItem& item) const {
    if (!IsOfSameVisibility(item) || !IsOfSameFillet(item)) return false;
    bool hasFaces = item.GetProvFaces(1, 0).Size() > 0;
    return isWireOnly ? !hasFaces : hasFaces || version < kTellsWires;
  }
  // Of items found by a face: an operator's items are found by the operator.
  bool AcceptsOfFace(VekIDrawItem* item, bool isOfCut) const {
    return IsOfSameVisibility(*item) && isOfCut == isFromSection && IsOfSameFillet(*item) &&
           !GetHLROperatorFromGenItem(item);
  }
};

// The items that come from one cell, seen from one place.
class CellSearch {
 public:
  CellSearch(const VekIHlrView_var& view, const VekIDftLinkableObject_var& place)
      : view_(view), place_(place) {
    view_->InitSearch(0);
  }
  Items Find(VekGeometry* cell) const {
    VekListPtrVekGeometry cells = {cell};
    return view_->SearchListDrawItem(&cells, place_);
  }
  VekMathPlane GetProjection() const {
    VekIGenerSpec_var parameters = VekISpecObject_var(view_)->GetFather();
    return parameters ? parameters->GetProjectionPlane() : VekMathPlane();
  }
  // As the item shows it: an unfolded section turns it.
  bool IsSeenFromItsSide(VekFace& face, VekIDrawItem& item) const {
    VekMathTransformation placement, shownAt;
    if (!place_ || FAILED(place_->GetTransformation(placement))) return false;
    GetUnfoldTransformation(&item, shownAt);
    return VekIsSeenFromItsSide(face, shownAt * placement, GetProjection());
  }
  // Without those that only the edges have in which the border of a cut goes on.
  VekListPtrVekFace GetFacesOfCut(VekIDrawItem& item) const {
    const VekListPtrVekFace faces = item.GetProvFaces(1, 0);
    if (!VekHasEdges(item)) return faces;
    VekListPtrVekFace ofBorder;
    for (VekFace* face : faces)
      if (IsSeenFromItsSide(*face, item)) ofBorder.Append(face);
    return ofBorder.Size() ? ofBorder : faces;
  }
  template <class Test>
  Items Find(VekGeometry* cell, Test passes) const {
    Items found;
    for (const VekIDrawItem_var& item : Find(cell))
      if (passes(item)) found.Append(item);
    return found;
  }

 private:
  VekIHlrView_var view_;
  VekIDftLinkableObject_var place_;
};

void AppendNew(Items& items, const Items& further) {
  if (!items.Size()) {
    items = further;
    return;
  }
  for (const VekIDrawItem_var& item : further)
    if (!items.Locate(item)) items.Append(item);
}
template <class Test>
void Keep(Items& items, Test passes) {
  Items kept;
  for (const VekIDrawItem_var& item : items)
    if (passes(item)) kept.Append(item);
  items = kept;
}

// ---- By faces ----

// An item between two faces must be found by two of the element's faces, one of a single face by that one.
Items FindByFlatFaces(const CellSearch& search, const VekListPtrVekFace& faces, const ItemFilter& filter) {
  struct Candidate {
    VekIDrawItem_var item;
    int mark;
  };
  constexpr int kEnough = 2;
  std::vector<Candidate> candidates;
  for (int i = 1; i <= faces.Size(); ++i)
    for (const VekIDrawItem_var& item :
         search.Find(faces[i], [&](const auto& item) { return filter.Accepts(*item); })) {
      auto known =
          std::find_if(candidates.begin(), candidates.end(), [&](auto& other) { return other.item == item; });
      bool isBetweenFaces = item->GetProvFaces(1, 0).Size() > 1;
      if (known != candidates.end())
        ++known->mark;
      else if (i == 1 || i < faces.Size() || !isBetweenFaces)
        candidates.push_back({item, isBetweenFaces ? 1 : kEnough});
    }
  Items found;
  for (const Candidate& candidate : candidates)
    if (faces.Size() == 1 || candidate.mark >= kEnough) found.Append(candidate.item);
  return found;
}

// Each single face, and one face of each group, and no others.
bool ComesFrom(VekListPtrVekFace faces, const VekListPtrVekFace& singles, const VekFaceGroups& groups) {
  if (faces.Size() < singles.Size() + groups.Size()) return false;
  for (VekFace* face : singles)
    if (!faces.RemoveValue(face)) return false;
  auto isIn = [](const VekListPtrVekFace& list) {
    return [&list](VekFace* face) { return list.Locate(face) != 0; };
  };
  return std::all_of(faces.begin(), faces.end(),
                     [&](VekFace* face) {
                       return std::any_of(groups.begin(), groups.end(),
                                          [&](auto& group) { return isIn(group)(face); });
                     }) &&
         std::all_of(groups.begin(), groups.end(),
                     [&](auto& group) { return std::any_of(faces.begin(), faces.end(), isIn(group)); });
}

Items FindByFaceGroups(const CellSearch& search, const VekListPtrVekFace& singles,
                       const VekFaceGroups& groups, const ItemFilter& filter) {
  auto find = [&](VekFace* face) {
    return search.Find(face, [&](const VekIDrawItem_var& item) {
      // The border of a cut may pass for an edge that it is in line with.
      const bool isOfCut = item->GetSectionData() || (filter.mayBeInLineWithEdges && VekHasEdges(*item) &&
                                                      search.IsSeenFromItsSide(*face, *item));
      return filter.AcceptsOfFace(item, isOfCut);
    });
  };
  Items found;
  if (singles.Size())
    found = find(singles[1]);
  else
    for (VekFace* face : groups[1]) AppendNew(found, find(face));
  if (groups.Size()) {
    Keep(found, [&](const VekIDrawItem_var& item) {
      return ComesFrom(filter.mayBeInLineWithEdges ? search.GetFacesOfCut(*item) : item->GetProvFaces(1, 0),
                       singles, groups);
    });
  } else if (singles.Size() == 1) {
    Keep(found, [&](const VekIDrawItem_var& item) {
      return !VekHasEdges(*item) || VekIsOutlineOnSeam(item->GetProvFaces(1, 0)) ||
             (filter.mayBeInLineWithEdges && search.IsSeenFromItsSide(*singles[1], *item));
    });
    VekKeepOutline(found, *singles[1], filter.outlineSide, search.GetProjection(), filter.breaksThen);
  } else {
    for (int i = 2; i <= singles.Size(); ++i) {
      Items further = find(singles[i]);
      Keep(found, [&](const VekIDrawItem_var& item) { return further.Locate(item) != 0; });
    }
  }
  return found;
}

// Lines that stand for a fillet name no face, so that no search by faces meets them. A slot may part the
// fillet.
Items FindFilletLines(const VekIHlrView_var& view, const VekListPtrVekFace& fillet,
                      const VekIProduct_var& product, const ItemFilter& filter) {
  Items found = view->GetDrawItemList();
  Keep(found, [&](const VekIDrawItem_var& item) {
    const VekIFilletLine_var line = item->IsFromFillet() ? item : VekIDrawItem_var();
    const VekFace_var face = line && filter.Accepts(*item) ? line->GetFilletFace() : VekFace_var();
    return face && fillet.Locate(face) && VekIProduct_var(item->GetProduct()) == product;
  });
  return found;
}

// One side of its profile, or all of them for an element that names none.
Items FindByOperator(const VekIHlrView_var& view, VekGenItemMappingElt2& element) {
  VekISpecObject_var wanted;
  int segment = 0;
  element.GetGMEOperatorReference(wanted);
  element.GetGMEOperSegmentNumber(segment);
  Items found;
  if (!wanted) return found;
  found = view->GetDrawItemList();
  Keep(found, [&](const VekIDrawItem_var& item) {
    const VekISpecObject_var viewOperator = GetHLROperatorFromGenItem(item);
    return viewOperator && viewOperator == wanted &&
           (segment <= 0 || item->GetOperatorSegmentNumber() == segment);
  });
  return found;
}

}  // namespace

// ---- Pieces of one line ----

static void KeepPieces(Items& items, VekGenItemMappingElt2& element, const VekMathPlane& projection) {
  const std::optional<VekLinePiece> changed = element.GetPiece();
  if (!changed || !items.Size()) return;
  std::vector<Polyline> lines;
  for (const VekIDrawItem_var& item : items) lines.push_back(element.GetAsShownThen(VekReadLine(*item)));
  const std::vector<bool> continues = changed->FindContinuations(lines, element.GetLineFrame(projection));
  Items kept;
  for (int i = 1; i <= items.Size(); ++i)
    if (continues[i - 1]) kept.Append(items[i]);
  items = kept;
}

// ---- The searches ----

static std::optional<FoundItems> FindItemsOfThread(const VekIHlrView_var& view,
                                                   VekGenItemMappingElt& element) {
  VekISpecObject_var thread;
  if (!view || FAILED(element.GetThreadStabilizer(thread.Receive()))) return std::nullopt;
  const ItemFilter filter(element);
  view->InitSearch(0);
  const std::unique_ptr<Items> ofThread(view->SearchListDrawItemFromThreadStabilizer(thread));
  FoundItems found;
  if (ofThread)
    for (const VekIDrawItem_var& item : *ofThread)
      if (item && filter.Accepts(*item) && !found.items.Locate(item)) found.items.Append(item);
  return found;
}

std::optional<FoundItems> FindDrawItemFromGME(const VekIHlrView_var& view, VekISpecObject* element) {
  if (VekGenItemMappingElt_var older = element) return FindItemsOfThread(view, *older);
  if (VekGenItemMappingElt2_var light = element) return FindDrawItemFromNewGME(view, *light);
  return std::nullopt;
}

std::optional<FoundItems> FindDrawItemFromNewGME(const VekIHlrView_var& view,
                                                 VekGenItemMappingElt2& element) {
  std::optional<FoundItems> found = FindAllPieces(view, element);
  if (!found) return std::nullopt;
  const VekIGenerSpec_var parameters = VekISpecObject_var(view)->GetFather();
  if (parameters) KeepPieces(found->items, element, parameters->GetProjectionPlane());
  return found;
}

std::optional<FoundItems> FindAllPieces(const VekIHlrView_var& view, VekGenItemMappingElt2& element) {
  VekIDftGenVersion_var versioned = view;
  int version = 0;
  if (SUCCEEDED(element.IsFromArea()) || SUCCEEDED(element.IsABodyFilter()) || !view ||
      SUCCEEDED(view->IsAResultHRV()) || !versioned || FAILED(versioned->GetGenVersion(&version)))
    return std::nullopt;
  const bool isOfOperator = element.IsOfOperator();
  const VekIDftLinkableObject_var place =
      isOfOperator ? VekIDftLinkableObject_var() : element.GetRepOccurrence();
  if (!isOfOperator && !place) return std::nullopt;

  const ItemFilter filter(element, version);
  const CellSearch search(view, place);
  const VekListPtrVekEdge edges = element.GetProvEdges();
  const VekListPtrVekFace faces =
      version < kFindsFaceGroups ? element.GetProvFaces() : element.GetProvSingleFaces();
  const VekFaceGroups groups = version < kFindsFaceGroups ? VekFaceGroups() : element.GetProvFacesGroup();
  FoundItems found;
  if (edges.Size()) {
    for (VekEdge* edge : edges)
      AppendNew(found.items, search.Find(edge, [&](const auto& item) { return filter.AcceptsEdge(*item); }));
  } else if (version < kFindsFaceGroups && faces.Size()) {
    found.items = FindByFlatFaces(search, faces, filter);
  } else if (!isOfOperator && (faces.Size() || groups.Size())) {
    found.items = FindByFaceGroups(search, faces, groups, filter);
    if (!found.items.Size() && filter.isFromFillet && faces.Size() + groups.Size() == 1)
      found.items = FindFilletLines(view, element.GetProvFaces(), element.GetProduct(), filter);
  } else if (VekVertex* vertex = element.GetProvVertex()) {
    found.isPoint = true;
    found.items = search.Find(vertex);
  } else if (isOfOperator) {
    found.items = FindByOperator(view, element);
  } else {
    return std::nullopt;
  }
  return found;
}
