// What the user does to a generated item, written into the element that stands for it.
#include "early_items/gen_item_data.h"
#include "mapping/mapping_table.h"
#include "mapping/outline_side.h"
#include "mapping/raster_items.h"
#include "platform/dialogs/application.h"
#include "platform/dialogs/widgets.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/part/threads.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/system.h"
#include "raster_items/raster_item.h"
#include "startup/drafting_settings.h"
#include "visualisation/hrv_toolbox.h"
#include "visualisation/notifications.h"

// ---- Whether a change may be recorded ----

bool VekGenItemMappingTable::RepositoryAllowsGMECreation() {
  return ReadDraftingSetting("DrwGMECreation", 1) != 0;
}

namespace {

enum Warning { kNone, kLocked, kNotUpToDate, kNotLoaded, kDeleted3D };

bool IsLocked(VekBaseUnknown* view) {
  int locked = 0;
  return SUCCEEDED(VekDfuDSVToolbox::GetLockStatus(view, locked)) && locked;
}
// One of VekDftUpdateStatus.
int StatusOf(VekBaseUnknown* view) {
  int status = VekDftUpToDate;
  return SUCCEEDED(VekDfuDSVToolbox::GetViewUpdateStatus(view, status)) ? status : VekDftUpToDate;
}

}  // namespace

static Warning FindWarning(VekBaseUnknown* view) {
  if (IsLocked(view)) return kLocked;
  switch (StatusOf(view)) {
    case VekDftNotUpToDate:
      return kNotUpToDate;
    case VekDft3DDataDeleted:
      return kDeleted3D;
    case VekDftNo3DDataLoaded:
      return kNotLoaded;
  }
  return kNone;
}

// Tells the user once. Whoever changes a thousand edges at once is neither told a thousand times, nor has the
// state of the view found out as often, which may take a look at the whole model.
bool VekGenItemMappingTable::IsViewReady(bool needsModel) {
  constexpr unsigned kPause = 500;  // milliseconds
  unsigned now = 0, seconds = 0;
  VekGetTimes(timer_, now, seconds);
  auto isReady = [&] { return lastWarning_ == kNone || (lastWarning_ == kDeleted3D && !needsModel); };
  const bool isLockAsBefore = IsLocked(View()) == (lastWarning_ == kLocked);
  if (lastLook_ && now - *lastLook_ <= kPause && isLockAsBefore) return isReady();
  lastLook_ = now;
  lastWarning_ = FindWarning(View());
  if (!isReady()) DisplayWarningMessage(lastWarning_);
  return isReady();
}

void VekGenItemMappingTable::DisplayWarningMessage(int code) {
  constexpr const char* kKeys[] = {"", "ViewIsLocked", "ViewNotUpToDate", "No3DDataLoad", "3DDataDeleted"};
  constexpr int kStyle = 0x4004000;
  VekApplicationFrame* frame = VekApplicationFrame::GetFrame();
  if (!frame) return;
  VekUnicodeString text = VekMsgCatalog::BuildMessage(
      "VekGenItemMappingTable", VekUnicodeString("VekGenItemMappingTable.") + kKeys[code]);
  VekDlgNotify(frame->GetApplicationDocument(), "POPUP", kStyle).DisplayBlocked(text, "Information");
}

// ---- How changes arrive ----

// Whether an item is shown is told by its properties themselves, through AddInstanceMgt.
void VekGenItemMappingTable::OnEventCalled(const VekUnicodeString&, void*, VekNotification* notification,
                                           void*, int) {
  if (!notification || !MayRecord()) return;
  if (auto* modified = dynamic_cast<VekModifyVisProperties*>(notification)) {
    VekVisPropertiesValues values = modified->GetValues();
    if (modified->GetPropertyType() != VekPropertyShow)
      UpdateAssociatedGME(modified->GetObject(), 0, &values);
  } else if (auto* modified = dynamic_cast<VekModifyAttribut*>(notification)) {
    if (modified->GetInterfaceID() == VekILineicGraphicProperties::ClassId())
      UpdateAssociatedGME(modified->GetObject(), 0, nullptr);
  } else if (auto* deleted = dynamic_cast<VekDeleteUser*>(notification)) {
    UpdateAssociatedGME(deleted->GetObject(), 1, nullptr);
  }
}

HRESULT VekGenItemMappingTable::AddInstanceMgt(VekIDftGenGeom* geometry, int mode) {
  if (!geometry) return E_INVALIDARG;
  if (!MayRecord()) return E_FAIL;
  VekIDrawItem_var item = geometry;
  VekIVisProperties_var properties = item;
  if (!item) return E_NOINTERFACE;
  VekVisPropertiesValues shown;
  if (mode == 0) UpdateAssociatedGME(item, 0, nullptr);
  if (mode == 1 && properties &&
      SUCCEEDED(properties->GetPropertiesAtt(shown, VekPropertyShow, VekGeomObject)))
    UpdateAssociatedGME(item, 0, &shown);
  if (mode == 2) RecordName(item);
  return S_OK;
}

// ---- Where an item comes from ----

struct VekGenItemMappingTable::ItemOrigin {
  ItemOrigin(const VekIDrawItem_var& item, VekIView* view);

  bool IsHidden() const { return showMode == VekDrwHidden; }
  bool IsFromSection() const { return sectionData != nullptr; }
  // Items of a quick detail are known by their operator alone.
  bool IsTraceable() const {
    return place || faces.Size() || edges.Size() || vertex ||
           (viewOperator && viewOperator->IsSubTypeOf("QuickDetail"));
  }

  VekIDrawItem_var item;
  char showMode;
  bool isFromFillet, isFromK1 = false;
  VekISpecObject_var sectionData, viewOperator, thread;
  VekIDftLinkableObject_var place;
  VekIProduct_var product;
  VekListPtrVekFace faces;
  VekListPtrVekEdge edges;
  VekVertex_var vertex;
  int isPoint = 0;
  int outlineSide = 0;  // set for an outline, which comes from one face and no edge
};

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

VekGenItemMappingTable::ItemOrigin::ItemOrigin(const VekIDrawItem_var& item, VekIView* view)
    : item(item),
      showMode(item->GetShowMode()),
      isFromFillet(item->IsFromFillet() != 0),
      sectionData(item->GetSectionData()),
      thread(ThreadOf(item)),
      faces(item->GetProvFaces(1, 0)) {
  GetHLROperatorFromGenItem(item, viewOperator);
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
  if (!faces.Size() && !edges.Size()) *vertex.Receive() = item->GetProvVertex(1, 0);
  isPoint = vertex && !thread;
  VekIGenerSpec_var parameters = view;
  if (faces.Size() == 1 && !edges.Size() && !thread && !viewOperator && parameters)
    outlineSide = VekFindOutlineSide(*item, *faces[1], parameters->GetProjectionPlane());
}

// It doesn't tell as exactly which line it stands for as one of today does.
static bool IsOfOlderDrawing(VekGenItemMappingElt2& element, int outlineSide) {
  const std::optional<VekLinePiece> piece = element.GetPiece();
  const bool tellsLess =
      VekTellsOutlinesFromCuts(outlineSide) && !VekTellsOutlinesFromCuts(element.GetOutlineSide());
  return tellsLess || (piece && !piece->IsInRow());
}

// ---- Edges and points of an exact result ----

void VekGenItemMappingTable::UpdateAssociatedGME(const VekIDrawItem_var& item, int deleted,
                                                 VekVisPropertiesValues* values) {
  if (!item) return;
  if (!VekIEarlySpec_var(item)) return RecordHybrid(item, deleted, values);
  if (!View() || item->GetShowMode() == VekDrwNotDrawn || !IsViewReady()) return;
  ItemOrigin origin(item, View());
  if (!origin.IsTraceable() || !GetAttribute(kElements)) return;
  // Each deletion gets an element of its own.
  VekISpecObject_var known = deleted ? VekISpecObject_var() : FindElementOf(origin);
  if (!known) return CreateElement(origin, deleted, values);
  if (values)
    DuplicateProperties(values, known, origin.isPoint);
  else
    DuplicateProperties(item, known, origin.isPoint, 0, 0);
  if (VekGenItemMappingElt2_var light = known; light && IsOfOlderDrawing(*light, origin.outlineSide)) {
    light->SetOutlineSide(origin.outlineSide);
    light->ForgetPiece();
    if (const std::optional<VekLinePiece> piece = MakePiece(*light, item)) light->SetPiece(*piece);
  }
}

// An empty one gives way to that of the model.
void VekGenItemMappingTable::RecordName(const VekIDrawItem_var& point) {
  const VekIAlias_var named = point;
  if (!named || !View() || !GetAttribute(kElements) || !ItemOrigin(point, View()).vertex || !IsViewReady())
    return;
  VekVisPropertiesValues none;
  UpdateAssociatedGME(point, 0, &none);
  if (VekGenItemMappingElt2_var element = FindElementOf(ItemOrigin(point, View())))
    element->SetPointName(named->GetAlias());
}

// ---- The element that stands for the item already ----

namespace {

template <class Element>
bool IsSameVisibility(Element& element, char showMode) {
  return showMode == (SUCCEEDED(element.IsHidden()) ? VekDrwHidden : VekDrwVisible);
}
template <class Element>
bool IsSameSight(Element& element, char showMode, bool isFromSection) {
  return IsSameVisibility(element, showMode) && SUCCEEDED(element.IsFromSection()) == isFromSection;
}

template <class Cell>
bool ShareOne(const VekListPtr<Cell>& a, const VekListPtr<Cell>& b) {
  return std::any_of(a.begin(), a.end(), [&](Cell* cell) { return b.Locate(cell) != 0; });
}
template <class Cell>
bool AreSame(const VekListPtr<Cell>& a, const VekListPtr<Cell>& b) {
  return a.Size() == b.Size() &&
         std::all_of(a.begin(), a.end(), [&](Cell* cell) { return b.Locate(cell) != 0; });
}

}  // namespace

bool VekGenItemMappingTable::IsIndexed() {
  return index_ && indexStamp_ == GetAttribute(kElements)->GetStamp();
}
VekMappingElementIndex& VekGenItemMappingTable::Index() {
  if (IsIndexed()) return *index_;
  index_.emplace();
  indexStamp_ = GetAttribute(kElements)->GetStamp();
  for (const VekISpecObject_var& element : Elements()) index_->Add(element);
  return *index_;
}

void VekGenItemMappingTable::AddToIndex(const VekISpecObject_var& made) {
  if (made) index_->Add(made);
  indexStamp_ = GetAttribute(kElements)->GetStamp();
}

VekISpecObject_var VekGenItemMappingTable::FindElementOf(const ItemOrigin& item) {
  VekMappingElementIndex::Origin origin{{}, item.place, item.thread, item.viewOperator};
  for (VekEdge* edge : item.edges) origin.cells.Append(edge);
  for (VekFace* face : item.faces) origin.cells.Append(face);
  if (item.vertex) origin.cells.Append(item.vertex.Get());
  // An edge may be drawn in hundreds of pieces, each with an element.
  std::optional<VekLinePiece> own;
  auto mayStandForPiece = [&](VekGenItemMappingElt2& element) {
    const std::optional<VekLinePiece> changed = element.GetPiece();
    if (changed && !own) own = MakePiece(element, item.item);
    return !changed || !own || own->MayBe(*changed);
  };
  VekISpecAttribute_var elements = GetAttribute(kElements);
  for (int position : Index().Find(origin)) {
    VekISpecObject_var element = elements->GetSpecObject(position);
    if (VekGenItemMappingElt_var older = element) {
      if (StandsFor(*older, item)) return element;
    } else if (VekGenItemMappingElt2_var light = element) {
      if (StandsFor(*light, item) && mayStandForPiece(*light) && StandsForNoOther(*light, item.item))
        return element;
    }
  }
  return nullptr;
}

// The line may have been parted since: then each piece gets an element of its own.
bool VekGenItemMappingTable::StandsForNoOther(VekGenItemMappingElt2& element, const VekIDrawItem_var& item) {
  int isPoint = 0;
  const std::unique_ptr<Items> found(FindDrawItemFromNewGME(&element, isPoint));
  return !found || !found->Size() || (found->Size() == 1 && (*found)[1] == item);
}

bool VekGenItemMappingTable::StandsFor(VekGenItemMappingElt& element, const ItemOrigin& item) {
  if (SUCCEEDED(element.IsDeleted())) return false;
  VekISpecObject_var thread;  // of one place: each has links of its own
  return SUCCEEDED(element.GetThreadStabilizer(thread.Receive())) && thread == item.thread &&
         IsSameSight(element, item.showMode, item.IsFromSection());
}

bool VekGenItemMappingTable::StandsFor(VekGenItemMappingElt2& element, const ItemOrigin& item) {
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
    return ShareOne(edges, item.edges) && IsSameVisibility(element, item.showMode) && isSameFillet &&
           (FAILED(element.IsFromWireOnly()) || !item.faces.Size());
  if (faces.Size() && !item.viewOperator) {
    const bool isSameSight = IsSameSight(element, item.showMode, item.IsFromSection()) && isSameFillet;
    if (!AreSame(faces, item.faces) || !isSameSight) return false;
    if (!VekIsSameOutlineSide(element.GetOutlineSide(), item.outlineSide)) return false;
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

// ---- New elements ----

void VekGenItemMappingTable::RecordProperties(VekBaseUnknown* element, const ItemOrigin& item,
                                              VekVisPropertiesValues* values) {
  if (values)
    DuplicateProperties(values, element, item.isPoint);
  else
    DuplicateProperties(item.item, element, item.isPoint, 0, 0);
}

void VekGenItemMappingTable::CreateElement(const ItemOrigin& item, int deleted,
                                           VekVisPropertiesValues* values) {
  const bool isIndexed = IsIndexed();
  const VekISpecObject_var made =
      item.thread ? CreateElementOfThread(item, deleted, values) : CreateLightElement(item, deleted, values);
  if (isIndexed) AddToIndex(made);
}

VekISpecObject_var VekGenItemMappingTable::CreateElementOfThread(const ItemOrigin& item, int deleted,
                                                                 VekVisPropertiesValues* values) {
  VekISpecObject_var made = NewElement("GenItemMappingElt");
  VekGenItemMappingElt_var element = made;
  if (!element) return nullptr;
  if (!deleted) RecordProperties(made, item, values);
  element->SetThreadStabilizer(item.thread);
  if (deleted) element->SetDeleted(1);
  element->SetStyle(item.IsHidden() * VekGenItemMappingElt::kHidden +
                    item.IsFromSection() * VekGenItemMappingElt::kFromSection);
  return made;
}

// The body comes first: the names of cells are made with it.
VekISpecObject_var VekGenItemMappingTable::CreateLightElement(const ItemOrigin& item, int deleted,
                                                              VekVisPropertiesValues* values) {
  VekISpecObject_var made = NewElement("LigthGenItemMappingElt");
  VekGenItemMappingElt2_var element = made;
  if (!element) return nullptr;
  if (!deleted) RecordProperties(made, item, values);
  if (item.place) {
    VekBody_var body;
    item.item->GetPersistentProvBody(body, 1, 0);
    element->SetInternalParameter(body, item.place, 0);
  }
  if (item.isFromK1) element->SetFromK1();
  HRESULT recorded = RecordProvenance(*element, item);
  if (deleted) element->SetDeleted(1);
  if (item.IsHidden()) element->SetHidden();
  if (item.IsFromSection()) element->SetFromSection();
  if (item.isFromFillet) element->SetFromFillet();
  if (item.outlineSide) element->SetOutlineSide(item.outlineSide);
  if (!item.isPoint)
    if (const std::optional<VekLinePiece> piece = MakePiece(*element, item.item)) element->SetPiece(*piece);
  if (recorded != E_FAIL) return made;
  VekDibProtectedServices::DeleteSpecAndConnection(made);
  return nullptr;
}

// Cuts, and whatever stands before an edge, part it in several lines.
std::optional<VekLinePiece> VekGenItemMappingTable::MakePiece(VekGenItemMappingElt2& element,
                                                              const VekIDrawItem_var& item) {
  int isPoint = 0;
  const std::unique_ptr<Items> found(FindAllPieces(&element, isPoint));
  const VekIGenerSpec_var parameters = View();
  std::vector<Polyline> others;
  if (found)
    for (const VekIDrawItem_var& other : *found)
      if (!(other == item)) others.push_back(VekReadLine(*other));
  std::erase_if(others, [](const Polyline& line) { return !line.CountSegments(); });
  const Polyline own = VekReadLine(*item);
  if (others.empty() || !parameters || !own.CountSegments()) return std::nullopt;
  return VekLinePiece(own, others, element.GetLineFrame(parameters->GetProjectionPlane()));
}

HRESULT VekGenItemMappingTable::RecordProvenance(VekGenItemMappingElt2& element, const ItemOrigin& item) {
  constexpr unsigned char kPlain = 0;
  VekIView_var view = View();
  if (item.edges.Size()) {
    HRESULT rc = element.SetProvEdges(item.edges, view, kPlain);
    if (!item.faces.Size()) element.SetFromWireOnly();
    return FAILED(rc) && item.faces.Size() ? element.SetProvFaces(item.faces, view, kPlain) : S_OK;
  }
  if (item.faces.Size() && !item.viewOperator) return element.SetProvFaces(item.faces, view, kPlain);
  if (item.vertex) return element.SetProvVertex(item.vertex, view, kPlain);
  if (!item.viewOperator) return E_FAIL;
  HRESULT rc = element.SetGMEOperatorReference(item.viewOperator);
  if (int segment = item.item->GetOperatorSegmentNumber(); segment > 0)
    element.SetGMEOperSegmentNumber(segment);
  element.SetAsHLROperatorGME();
  return rc;
}

// ---- Items made from meshes ----

void VekGenItemMappingTable::RecordHybrid(const VekIDrawItem_var& item, int deleted,
                                          VekVisPropertiesValues* values) {
  VekIDftGenHybridItemData_var data = item;
  if (!data || (!values && !deleted)) return;
  int body = -1, cell = -1;
  data->GetTags(&body, &cell);
  VekIDftLinkableObject_var place;
  item->GetRepInstance(place.Receive());
  VekVisPropertiesValues none;
  AddInstanceMgtOnHRV(values ? *values : none, place, body, cell, !values, item->Get2DType() == Drw2DPoint,
                      item);
}

// Of a mesh or a raster result: an item, and all others that come from the cells of an element.
struct VekGenItemMappingTable::TaggedLines {
  Polyline own;
  std::vector<Polyline> others;
};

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

VekISpecObject_var VekGenItemMappingTable::FindElementOfMesh(const VekIDftLinkableObject_var& place,
                                                             unsigned bodyTag, unsigned cellTag,
                                                             const VekISpecObject_var& viewOperator,
                                                             int outlineSide, const VekIDrawItem_var& item) {
  VekIProduct_var product = place ? place->GetProduct() : VekIProduct_var();
  const VekMappingElementIndex::Tags tags{bodyTag, cellTag};
  const VekIGenerSpec_var parameters = View();
  std::optional<VekLinePiece> own;  // there may be hundreds of pieces, each with an element
  auto standsForIt = [&](VekGenItemMappingElt2& element) {
    const std::optional<VekLinePiece> piece = element.GetPiece();
    if (own && piece && !own->MayBe(*piece)) return false;
    const TaggedLines lines = ReadLinesOf(element, item);
    if (!piece || !parameters) return lines.others.empty();
    if (!own && lines.own.CountSegments())
      own.emplace(lines.own, lines.others, element.GetLineFrame(parameters->GetProjectionPlane()));
    std::vector<Polyline> all{lines.own};
    all.insert(all.end(), lines.others.begin(), lines.others.end());
    const std::vector<bool> continues =
        piece->FindContinuations(all, element.GetLineFrame(parameters->GetProjectionPlane()));
    return continues[0] && std::count(continues.begin(), continues.end(), true) == 1;
  };
  VekISpecAttribute_var elements = GetAttribute(kElements);
  auto comesFromIt = [&](VekGenItemMappingElt2& element) {
    unsigned body = 0, cell = 0;
    const std::vector<unsigned> cells = element.ListCellTags();
    return SUCCEEDED(element.GetProvTags(body, cell)) && body == bodyTag &&
           std::find(cells.begin(), cells.end(), cellTag) != cells.end();
  };
  for (int position : Index().Find({CellsOf(item), place, nullptr, viewOperator, tags})) {
    VekISpecObject_var element = elements->GetSpecObject(position);
    VekGenItemMappingElt2_var light = element;
    if (!light || SUCCEEDED(light->IsDeleted()) || SUCCEEDED(light->IsAHLROperatorGME())) continue;
    VekISpecObject_var known;
    light->GetGMEOperatorReference(known);
    if (SUCCEEDED(light->IsAHRVOperatorGME()) && known) {
      const VekIDftLinkableObject_var own = light->GetRepOccurrence();
      const bool isThere = !place || !own || place->Compare(own) == S_OK;
      if (bodyTag == 0 && viewOperator && viewOperator == known && isThere && standsForIt(*light))
        return element;
      continue;
    }
    if (place && comesFromIt(*light) && VekIsSameOutlineSide(light->GetOutlineSide(), outlineSide) &&
        (!product || product == light->GetProduct()) && standsForIt(*light))
      return element;
  }
  return nullptr;
}

// A round face has two outlines, and both have its tag.
static int FindSideOfRasterLine(const VekIDrawItem_var& item, VekIView* view) {
  const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 1));
  const VekListPtrVekFace faces = item->GetProvFaces(1, 1);
  const VekIGenerSpec_var parameters = view;
  if ((edges && edges->Size()) || faces.Size() != 1 || !parameters) return 0;
  return VekFindOutlineSide(*item, *faces[1], parameters->GetProjectionPlane());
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

// A section has one for each slice.
const VekListValVekIDftHRVStabilizer_var& VekGenItemMappingTable::RasterResultsAt(
    const VekIDftLinkableObject_var& place) {
  if (!rasterResults_) {
    rasterResults_.emplace();
    for (const VekIDftHRVStabilizer_var& result : VekRasterSource::StabilizersOf(ViewFeature())) {
      VekIDftLinkableObject_var shown;
      if (SUCCEEDED(result->GetRepInstance(shown.Receive())) && shown)
        rasterResults_->FindOrAdd(shown).Append(result);
    }
  }
  return rasterResults_->FindOrAdd(place);
}

std::vector<VekIDrawItem_var> VekGenItemMappingTable::FindItemsOfTag(
    const VekIDrawItem_var& item, const VekMappingElementIndex::Tags& tags) {
  VekIDftLinkableObject_var place;
  if (item) item->GetRepInstance(place.Receive());
  if (item && place && tags.cell && item->IsVolatile() != S_OK) return MeshItems().Find(tags, place);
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
  for (const VekIDftHRVStabilizer_var& result : RasterResultsAt(place))
    if (VekRasterSource::GetBodyTagOf(result) == tags.body) append(result);
  return items;
}

// Lines on other sides of a round face are told apart by that alone.
VekGenItemMappingTable::TaggedLines VekGenItemMappingTable::ReadLinesOf(VekGenItemMappingElt2& element,
                                                                        const VekIDrawItem_var& item) {
  unsigned body = 0, cell = 0;
  element.GetProvTags(body, cell);
  Items items;
  for (unsigned tag : element.ListCellTags())
    for (const VekIDrawItem_var& other : FindItemsOfTag(item, {body, tag})) items.Append(other);
  const VekListPtrVekFace faces = element.GetProvFaces();
  const VekIGenerSpec_var parameters = View();
  if (const int side = element.GetOutlineSide(); side && faces.Size() == 1 && parameters)
    VekKeepOutline(items, *faces[1], side, parameters->GetProjectionPlane());

  TaggedLines lines;
  for (const VekIDrawItem_var& other : items) {
    const Polyline line = other->IsVolatile() == S_OK ? ReadRasterLine(other) : VekReadLine(*other);
    if (other == item)
      lines.own = line;
    else if (line.CountSegments())
      lines.others.push_back(line);
  }
  if (!lines.own.CountSegments()) lines.others.clear();  // a point
  return lines;
}

// Which one it is of all that come from the cells of the element.
void VekGenItemMappingTable::RecordRasterLine(VekGenItemMappingElt2& element, int outlineSide,
                                              const VekIDrawItem_var& item) {
  if (outlineSide) element.SetOutlineSide(outlineSide);
  if (item && item->IsVolatile() == S_OK && item->GetSectionData()) element.SetFromSection();
  const TaggedLines lines = ReadLinesOf(element, item);
  const VekIGenerSpec_var parameters = View();
  if (lines.others.empty() || !parameters)
    element.ForgetPiece();
  else
    element.SetPiece({lines.own, lines.others, element.GetLineFrame(parameters->GetProjectionPlane())});
}

HRESULT VekGenItemMappingTable::AddInstanceMgtOnHRV(VekVisPropertiesValues& values,
                                                    const VekIDftLinkableObject_var& place, unsigned bodyTag,
                                                    unsigned cellTag, int deleted, int isPoint,
                                                    const VekIDrawItem_var& item) {
  if (!MayRecord()) return S_FALSE;
  if (!ViewFeature()) return E_FAIL;
  if (!IsViewReady(false)) return S_OK;
  if (!GetAttribute(kElements)) return E_FAIL;
  const bool isOfRaster = item && item->IsVolatile() == S_OK;
  const int outlineSide = isOfRaster ? FindSideOfRasterLine(item, View()) : 0;
  VekISpecObject_var viewOperator;
  GetHRVOperatorFromGenItem(item, viewOperator);
  if (isOfRaster && !bodyTag && (cellTag || !viewOperator)) bodyTag = VekRasterSource::kMesh;
  if (!deleted)
    if (VekISpecObject_var known =
            FindElementOfMesh(place, bodyTag, cellTag, viewOperator, outlineSide, item)) {
      DuplicateProperties(&values, known, isPoint);
      if (VekGenItemMappingElt2_var light = known; IsOfOlderDrawing(*light, outlineSide))
        RecordRasterLine(*light, outlineSide, item);
      return S_OK;
    }

  const bool isIndexed = IsIndexed();
  VekISpecObject_var made = NewElement("LigthGenItemMappingElt");
  VekGenItemMappingElt2_var element = made;
  if (!element) return E_FAIL;
  if (item && !isOfRaster) element->SetFromHybrid();
  if (deleted)
    element->SetDeleted(1);
  else
    DuplicateProperties(&values, made, isPoint);
  if (isPoint) element->SetFromPoint();
  HRESULT rc;
  element->SetInternalParameter(nullptr, place, 1);
  if (viewOperator && bodyTag == 0) {
    element->SetAsHRVOperatorGME();
    element->SetFromSection();
    rc = element->SetGMEOperatorReference(viewOperator);
  } else {
    rc = element->SetProvTags(bodyTag, cellTag);
    if (SUCCEEDED(rc) && isOfRaster) element->NameTags(item, View());
  }
  if (SUCCEEDED(rc)) RecordRasterLine(*element, outlineSide, item);
  if (FAILED(rc))
    VekDibProtectedServices::DeleteSpecAndConnection(made);
  else if (isIndexed)
    AddToIndex(made);
  return rc;
}
