// From an element of the table to the items that stand for its 3D cells now.
#include "mapping/mapping_table.h"
#include "mapping/outline_side.h"
#include "mapping/raster_items.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "platform/visualisation/representations.h"
#include "startup/switches.h"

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
  bool isWireOnly = false;
  int version = 0, outlineSide = 0;

  explicit ItemFilter(VekGenItemMappingElt& element)
      : isHidden(SUCCEEDED(element.IsHidden())), isFromSection(SUCCEEDED(element.IsFromSection())) {}
  ItemFilter(VekGenItemMappingElt2& element, int version)
      : isHidden(SUCCEEDED(element.IsHidden())),
        isFromSection(SUCCEEDED(element.IsFromSection())),
        ignoresFillets(SUCCEEDED(element.IsMigrated()) || IsOfRasterLine(element)),
        isFromFillet(SUCCEEDED(element.IsFromFillet())),
        isWireOnly(SUCCEEDED(element.IsFromWireOnly())),
        version(version),
        outlineSide(element.GetOutlineSide()) {}

  bool IsOfSameFillet(VekIDrawItem& item) const {
    return ignoresFillets || (item.IsFromFillet() != 0) == isFromFillet;
  }
  bool Accepts(VekIDrawItem& item) const {
    return item.GetShowMode() == (isHidden ? VekDrwHidden : VekDrwVisible) &&
           (item.GetSectionData() != nullptr) == isFromSection && IsOfSameFillet(item);
  }
  // Of items found by an edge. Where the border of a cut is in line with the edge, one item stands for both.
  // Bend lines bear no visibility.
  bool AcceptsEdge(VekIDrawItem& item) const {
    bool takesBendLines = !isHidden && (version >= kShowsBendLines || Switch::DRW_EXHIBIT_GME_BENDLINES);
    char mode = item.GetShowMode();
    if (mode != (isHidden ? VekDrwHidden : VekDrwVisible) && !(takesBendLines && mode == VekDrwUnmarked))
      return false;
    if (!IsOfSameFillet(item)) return false;
    bool hasFaces = item.GetProvFaces(1, 0).Size() > 0;
    return isWireOnly ? !hasFaces : hasFaces || version < kTellsWires;
  }
  // Of items found by a face: an operator's items are found by the operator.
  bool AcceptsOfFace(VekIDrawItem* item) const {
    VekISpecObject_var viewOperator;
    VekGenItemMappingTable::GetHLROperatorFromGenItem(item, viewOperator);
    return Accepts(*item) && !viewOperator;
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
bool ComesFrom(VekIDrawItem& item, const VekListPtrVekFace& singles, const VekFaceGroups& groups) {
  VekListPtrVekFace faces = item.GetProvFaces(1, 0);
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

bool HasEdges(VekIDrawItem& item) {
  std::unique_ptr<VekListPtrVekEdge> edges(item.GetProvEdges(1, 0));
  return edges && edges->Size();
}

Items FindByFaceGroups(const CellSearch& search, const VekListPtrVekFace& singles,
                       const VekFaceGroups& groups, const ItemFilter& filter) {
  auto find = [&](VekFace* face) {
    return search.Find(face, [&](const VekIDrawItem_var& item) { return filter.AcceptsOfFace(item); });
  };
  Items found;
  if (singles.Size())
    found = find(singles[1]);
  else
    for (VekFace* face : groups[1]) AppendNew(found, find(face));
  if (groups.Size()) {
    Keep(found, [&](const VekIDrawItem_var& item) { return ComesFrom(*item, singles, groups); });
  } else if (singles.Size() == 1) {
    Keep(found, [](const VekIDrawItem_var& item) {
      return !HasEdges(*item) || VekIsOutlineOnSeam(item->GetProvFaces(1, 0));
    });
    VekKeepOutline(found, *singles[1], filter.outlineSide, search.GetProjection());
  } else {
    for (int i = 2; i <= singles.Size(); ++i) {
      Items further = find(singles[i]);
      Keep(found, [&](const VekIDrawItem_var& item) { return further.Locate(item) != 0; });
    }
  }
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
    VekISpecObject_var viewOperator;
    VekGenItemMappingTable::GetHLROperatorFromGenItem(item, viewOperator);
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
  for (const VekIDrawItem_var& item : items) lines.push_back(VekReadLine(*item));
  const std::vector<bool> continues = changed->FindContinuations(lines, element.GetLineFrame(projection));
  Items kept;
  for (int i = 1; i <= items.Size(); ++i)
    if (continues[i - 1]) kept.Append(items[i]);
  items = kept;
}

// ---- The searches ----

Items* VekGenItemMappingTable::FindDrawItemFromGME(VekISpecObject* element, int& isPoint) {
  if (VekGenItemMappingElt_var older = element) return FindDrawItemFromGME(older.Get(), isPoint);
  if (VekGenItemMappingElt2_var light = element) return FindDrawItemFromNewGME(light, isPoint);
  return nullptr;
}

Items* VekGenItemMappingTable::FindDrawItemFromGME(VekGenItemMappingElt* element, int& isPoint) {
  VekIHlrView_var view = ViewFeature();
  if (!view || !element) return nullptr;
  isPoint = 0;
  VekISpecObject_var thread;
  if (FAILED(element->GetThreadStabilizer(thread.Receive()))) return nullptr;
  const ItemFilter filter(*element);
  view->InitSearch(0);
  std::unique_ptr<Items> ofThread(view->SearchListDrawItemFromThreadStabilizer(thread));
  auto found = std::make_unique<Items>();
  if (ofThread)
    for (const VekIDrawItem_var& item : *ofThread)
      if (item && filter.Accepts(*item) && !found->Locate(item)) found->Append(item);
  return found.release();
}

Items* VekGenItemMappingTable::FindDrawItemFromNewGME(VekGenItemMappingElt2* element, int& isPoint) {
  std::unique_ptr<Items> found(FindAllPieces(element, isPoint));
  const VekIGenerSpec_var parameters = View();
  if (found && parameters) KeepPieces(*found, *element, parameters->GetProjectionPlane());
  return found.release();
}

Items* VekGenItemMappingTable::FindAllPieces(VekGenItemMappingElt2* element, int& isPoint) {
  VekIHlrView_var view = ViewFeature();
  VekIDftGenVersion_var versioned = view;
  int version = 0;
  if (!element || SUCCEEDED(element->IsFromArea()) || SUCCEEDED(element->IsABodyFilter()) || !view ||
      SUCCEEDED(view->IsAResultHRV()) || !versioned || FAILED(versioned->GetGenVersion(&version)))
    return nullptr;
  const bool isOfOperator = element->IsOfOperator();
  VekIDftLinkableObject_var place = isOfOperator ? VekIDftLinkableObject_var() : element->GetRepOccurrence();
  if (!isOfOperator && !place) return nullptr;

  const ItemFilter filter(*element, version);
  const CellSearch search(view, place);
  const VekListPtrVekEdge edges = element->GetProvEdges();
  const VekListPtrVekFace faces =
      version < kFindsFaceGroups ? element->GetProvFaces() : element->GetProvSingleFaces();
  const VekFaceGroups groups = version < kFindsFaceGroups ? VekFaceGroups() : element->GetProvFacesGroup();
  isPoint = 0;
  Items found;
  if (edges.Size()) {
    for (VekEdge* edge : edges)
      AppendNew(found, search.Find(edge, [&](const auto& item) { return filter.AcceptsEdge(*item); }));
  } else if (version < kFindsFaceGroups && faces.Size()) {
    found = FindByFlatFaces(search, faces, filter);
  } else if (!isOfOperator && (faces.Size() || groups.Size())) {
    found = FindByFaceGroups(search, faces, groups, filter);
  } else if (VekVertex* vertex = element->GetProvVertex()) {
    isPoint = 1;
    found = search.Find(vertex);
  } else if (isOfOperator) {
    found = FindByOperator(view, *element);
  } else {
    return nullptr;
  }
  return new Items(found);
}

// ---- Operators ----

HRESULT VekGenItemMappingTable::GetHLROperatorFromGenItem(VekIDrawItem* item,
                                                          VekISpecObject_var& viewOperator) {
  viewOperator = nullptr;
  VekISpecObject_var data = item ? item->GetSectionData() : VekISpecObject_var();
  if (!data) return E_FAIL;
  // The data of a breakout are the lines of its profile.
  VekISpecObject_var profile = data->GetFather();
  VekISpecObject_var owner = profile ? profile->GetFather() : VekISpecObject_var();
  if (VekIDetail_var(data))
    viewOperator = data;
  else if (VekIDftGenBreakOut_var(owner))
    viewOperator = owner;
  else if (VekI2DLine_var(data) && item->GetOperatorSegmentNumber() > 0)
    viewOperator = data;  // a section's step
  else if (VekIDftGenBox3D_var(data) && !item->GetProvFaces(1, 0).Size() && !HasEdges(*item))
    viewOperator = data;  // where two of its sides meet
  return VekYesNo(viewOperator != nullptr);
}

// The steps of a section are drawn by the lines of its profile.
static HRESULT FindOperator(const VekISpecObject_var& data, int isCut, VekISpecObject_var& viewOperator) {
  const bool draws = VekIDetail_var(data) || VekIDftGenBreakOut_var(data) || VekI2DLine_var(data) ||
                     (isCut && VekIDftGenBox3D_var(data));
  viewOperator = draws ? data : VekISpecObject_var();
  return VekYesNo(draws);
}
HRESULT VekGenItemMappingTable::GetHRVOperatorFromGenItem(VekIDrawItem* item,
                                                          VekISpecObject_var& viewOperator) {
  VekISpecObject_var data;
  int cut = 0;
  if (item) item->GetSectionDataCut(data.Receive(), cut);
  return FindOperator(data, cut, viewOperator);
}
HRESULT VekGenItemMappingTable::GetHRVOperatorFromHRVStabilizer(VekIDftHRVStabilizer* stabilizer,
                                                                VekISpecObject_var& viewOperator) {
  VekBaseUnknown_var data;
  int cut = 0;
  if (stabilizer) stabilizer->GetSectionData(data.Receive(), &cut);
  return FindOperator(data, cut, viewOperator);
}

// ---- Raster primitives, to be displayed on the sheet ----

namespace {

class SheetCopier {
 public:
  explicit SheetCopier(VekBaseUnknown* view) : convertor_(view) {}

  // Null for a kind that is not copied.
  VekGraphicPrimitive_var Copy(VekGraphicPrimitive& primitive) const {
    const float* xy = nullptr;
    int count = 0;
    float center[2];
    if (auto* marker = dynamic_cast<Vek2DMarkerGP*>(&primitive)) {
      marker->GetPoints(xy, count);
      return new Vek2DMarkerGP(OnSheet(xy, count).data(), count, marker->GetSymbolType());
    }
    if (auto* line = dynamic_cast<Vek2DLineGP*>(&primitive)) {
      line->GetPoints(xy, count);
      return new Vek2DLineGP(OnSheet(xy, count).data(), count, 1, line->GetLineKind());
    }
    if (auto* arc = dynamic_cast<Vek2DArcCircleGP*>(&primitive)) {
      arc->GetCenter(center);
      return new Vek2DArcCircleGP(OnSheet(center, 1).data(), arc->GetRadius() * scale_,
                                  arc->GetStartAngle() + angle_, arc->GetEndAngle() + angle_,
                                  arc->GetFirstInteger());
    }
    if (auto* arc = dynamic_cast<Vek2DArcEllipseGP*>(&primitive)) {
      arc->GetCenter(center);
      return new Vek2DArcEllipseGP(OnSheet(center, 1).data(), arc->GetFirstRadius() * scale_,
                                   arc->GetSecondRadius() * scale_, arc->GetStartAngle(), arc->GetEndAngle(),
                                   arc->GetAxisAngle() + angle_);
    }
    return nullptr;
  }

 private:
  std::vector<float> OnSheet(const float* xy, int count) const {
    std::vector<float> points(xy, xy + 2 * count);
    for (int i = 0; i < 2 * count; i += 2) {
      double x = xy[i], y = xy[i + 1];
      convertor_.ViewToSheet(x, y, x, y);
      points[i] = static_cast<float>(x);
      points[i + 1] = static_cast<float>(y);
    }
    return points;
  }
  // How the view's first axis lies on the sheet.
  VekMathVector2D Axis() const {
    const float ends[] = {0, 0, 1, 0};
    std::vector<float> axis = OnSheet(ends, 2);
    return {axis[2] - axis[0], axis[3] - axis[1]};
  }

  VekDftGenCoordConvertor convertor_;
  float scale_ = static_cast<float>(Axis().Norm());
  float angle_ = static_cast<float>(std::atan2(Axis().GetY(), Axis().GetX()));
};

}  // namespace

HRESULT VekGenItemMappingTable::FindGPFromHrvGME(VekISpecObject* element, int&, Vek2DCustomRep* rep) {
  VekGenItemMappingElt2_var record = element;
  if (!record || !rep) return E_INVALIDARG;
  VekIHlrView_var view = ViewFeature();
  VekRasterSource source(*record);
  if (!view || SUCCEEDED(record->IsDeleted()) || !source.IsKnown()) return E_FAIL;
  const SheetCopier copier(View());
  bool copied = false;
  for (const VekIDftHRVStabilizer_var& stabilizer : VekRasterSource::StabilizersOf(view)) {
    if (!source.IsShownBy(stabilizer, true)) continue;
    int count = 0;
    stabilizer->GetNbPrimitives(&count);
    for (int i = count - 1; i >= 0; --i) {
      VekGraphicPrimitive* primitive = stabilizer->GetPrimitive(i);
      VekGraphicPrimitive_var copy =
          primitive && source.Matches(*primitive) ? copier.Copy(*primitive) : VekGraphicPrimitive_var();
      if (!copy) continue;
      VekGraphicAttributeSet attributes;
      stabilizer->GetPrimitiveAttributes(i, &attributes);
      rep->AddGP(copy, attributes);
      copied = true;
    }
    break;
  }
  return VekYesNo(copied);
}

// ---- Whether the changes touch one another ----

HRESULT VekGenItemMappingTable::IsImpactedByGME(unsigned char* impacted) {
  if (!impacted) return E_INVALIDARG;
  *impacted = 0;
  if (!GetFather() || !GetAttribute(kElements)) return E_FAIL;
  if (!ViewFeature()) return E_NOINTERFACE;
  VekListValVekISpecObject_var elements = Elements();
  if (elements.Size() < 2) return S_OK;
  Objects ofProducts, ofItems;
  for (const VekISpecObject_var& element : elements) {
    VekIDftLinkableObject_var link;
    if (VekGenItemMappingElt_var older = element) {
      if (SUCCEEDED(older->GetProduct(link.Receive())) && link) ofProducts.Append(link->GetProduct());
      continue;
    }
    VekGenItemMappingElt2_var light = element;
    if (!light) continue;
    VekISpecObject_var viewOperator;
    light->GetGMEOperatorReference(viewOperator);
    if (SUCCEEDED(light->IsAHRVOperatorGME()) ||
        (SUCCEEDED(light->IsAHLROperatorGME()) && viewOperator && viewOperator->IsSubTypeOf("QuickDetail"))) {
      *impacted = 1;
      return S_OK;
    }
    if (FAILED(light->IsAHLROperatorGME())) ofItems.Append(light->GetProduct());
  }
  *impacted = std::any_of(ofProducts.begin(), ofProducts.end(), [&](const VekBaseUnknown_var& product) {
    return product && ofItems.Locate(product);
  });
  return S_OK;
}
