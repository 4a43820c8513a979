#include "mapping/light_mapping_element.h"

#include <algorithm>

#include "mapping/outline_side.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "platform/part/naming.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/errors.h"

VEK_EXTENSION(VekGenItemMappingElt2, VekDataExtension, "LigthGenItemMappingElt")
VEK_ANSWERS(VekGenItemMappingElt2, VekIDrwUndoRedo)
VEK_ANSWERS(VekGenItemMappingElt2, VekIDftGen2DTo3DStabilizer)
VEK_ANSWERS(VekGenItemMappingElt2, VekIDftGenMappingProvenance)

static constexpr char kFlags[] = "DeletedByUser";  // all of them, in spite of its name
static constexpr char kGeometry[] = "Link3DGeometry";
static constexpr char kBreaksThen[] = "BreaksOfLine";

// ---- Flags ----

void VekGenItemMappingElt2::GetInfoSpec() {
  if (flags_ == kUnread && Fields().Has(kFlags)) flags_ = Fields().GetInteger(kFlags);
}
HRESULT VekGenItemMappingElt2::SetInfoSpec() {
  if (flags_ == kUnread) flags_ = 0;
  return Fields().Has(kFlags) ? Fields().SetInteger(kFlags, flags_) : E_FAIL;
}
HRESULT VekGenItemMappingElt2::Has(Flag flag) {
  GetInfoSpec();
  return VekYesNo(flags_ != kUnread && flags_ & flag);
}
HRESULT VekGenItemMappingElt2::Add(Flag flag) {
  GetInfoSpec();
  return Begin(flag);
}
HRESULT VekGenItemMappingElt2::Begin(Flag flag) {
  flags_ = flags_ == kUnread ? flag : flags_ | flag;
  return SetInfoSpec();
}
HRESULT VekGenItemMappingElt2::Remove(Flag flag) {
  GetInfoSpec();
  if (flags_ != kUnread) flags_ &= ~flag;
  return SetInfoSpec();
}
HRESULT VekGenItemMappingElt2::SetDeleted(int deleted) {
  return deleted ? Add(kDeleted) : Remove(kDeleted);
}

// ---- From the links to the cells ----

void VekGenItemMappingElt2::ForgetCells() {
  faceGroups_.RemoveAll();
  edgeGroups_.RemoveAll();
  vertex_ = nullptr;
  held_.clear();
  lostCells_ = 0;
  isFirstLost_ = isMakerLost_ = isFileMissing_ = false;
}
HRESULT VekGenItemMappingElt2::ResetCache() {
  ForgetCells();
  body_ = nullptr;
  repOccurrence_ = nullptr;
  product_ = nullptr;
  computed_ = false;
  return S_OK;
}

// Cells of a part that went back to an older state are gone, too.
void VekGenItemMappingElt2::EnsureProvenance() {
  if (std::any_of(held_.begin(), held_.end(), [](const VekBaseUnknown_var& cell) { return cell->IsNull(); }))
    ResetCache();
  if (!computed_) ComputeProvenance();
}

bool VekGenItemMappingElt2::AddCell(VekBaseUnknown* cell) {
  VekFace_var face = cell;
  VekEdge_var edge = cell;
  VekVertex_var vertex = cell;
  if (face)
    faceGroups_[faceGroups_.Size()].Append(face);
  else if (edge)
    edgeGroups_[edgeGroups_.Size()].Append(edge);
  else if (vertex && !vertex_)
    vertex_ = vertex;
  else
    return false;
  held_.emplace_back(cell);
  return true;
}

bool VekGenItemMappingElt2::AddCellsOf(VekIDftLinkableObject& link) {
  if (!repOccurrence_) {
    product_ = link.GetProduct();
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, product_, link.GetRepOccurrence(), repOccurrence_.Receive());
  }
  VekBaseUnknown_var geometry = link.GetLinkedObject(1);
  if (!geometry) return true;
  faceGroups_.Append(VekListPtrVekFace());
  edgeGroups_.Append(VekListPtrVekEdge());
  bool found = false;
  if (SUCCEEDED(IsFromK1())) {
    found = AddCell(geometry);
  } else if (VekIBRepAccess_var name = geometry) {
    VekListPtrVekCell cells;
    name->GetCells(cells);
    body_ = name->GetBody();
    for (VekCell* cell : cells) AddCell(cell);
    found = cells.Size() > 0;
    isMakerLost_ |= !found && !name->GetFeature();
  }
  if (!faceGroups_[faceGroups_.Size()].Size()) faceGroups_.RemovePosition(faceGroups_.Size());
  if (!edgeGroups_[edgeGroups_.Size()].Size()) edgeGroups_.RemovePosition(edgeGroups_.Size());
  return found;
}

bool VekGenItemMappingElt2::FindProductOfRaster() {
  if (!Fields().GetFeature("RefProduct")) return true;
  VekIDftGenExternalLink_var link = ProductLink();
  if (!link) return false;
  link->GetProductLink(repOccurrence_.Receive());
  if (repOccurrence_) product_ = repOccurrence_->GetProduct();
  return true;
}

VekGenItemMappingElt2::Links VekGenItemMappingElt2::ComputeProvenance() {
  computed_ = true;
  ForgetCells();
  if (IsOfOperator()) {
    FindProductOfRaster();
    return Links::kComplete;
  }
  VekISpecAttribute_var links = GetAttribute(kGeometry);
  int count = links ? links->GetListSize() : 0;
  if (count == 0) {
    unsigned body = 0, cell = 0;
    if (FAILED(IsFromArea()) && FAILED(GetProvTags(body, cell)))
      VekSysLogAbend("A generated line doesn't tell which face or edge it stands for.");
    return FindProductOfRaster() ? Links::kComplete : Links::kBroken;
  }
  Links found = Links::kComplete;
  for (int i = 1; i <= count; ++i) {
    int status = VekDfsLinkStatus::kOther;
    VekIDftLinkableObject_var link = Resolve(kGeometry, i, &status);
    if (link && AddCellsOf(*link)) continue;
    if (!link && status == VekDfsLinkStatus::kComponentMissing) {
      isFileMissing_ = true;
      return Links::kFileMissing;
    }
    found = Links::kBroken;
    ++lostCells_;
    isFirstLost_ |= i == 1;
    isMakerLost_ |= !link;
  }
  // An area stays what it is when one of the faces around it goes.
  return SUCCEEDED(IsFromArea()) && (faceGroups_.Size() || !isMakerLost_) ? Links::kComplete : found;
}

// ---- What it comes from ----

template <class Cell>
static VekListPtr<Cell> Join(const VekListVal<VekListPtr<Cell>>& groups) {
  VekListPtr<Cell> all;
  for (const VekListPtr<Cell>& group : groups) all.Append(group);
  all.RemoveDuplicates();
  return all;
}
VekListPtrVekFace VekGenItemMappingElt2::GetProvFaces() {
  EnsureProvenance();
  return Join(faceGroups_);
}
VekListPtrVekEdge VekGenItemMappingElt2::GetProvEdges() {
  EnsureProvenance();
  return Join(edgeGroups_);
}
VekFaceGroups VekGenItemMappingElt2::ArrangeProvFacesInGroup() {
  EnsureProvenance();
  return faceGroups_;
}
VekFaceGroups VekGenItemMappingElt2::GetProvFacesGroup() {
  VekFaceGroups groups;
  for (const VekListPtrVekFace& group : ArrangeProvFacesInGroup())
    if (group.Size() > 1) groups.Append(group);
  return groups;
}
VekListPtrVekFace VekGenItemMappingElt2::GetProvSingleFaces() {
  VekFaceGroups groups;
  for (const VekListPtrVekFace& group : ArrangeProvFacesInGroup())
    if (group.Size() == 1) groups.Append(group);
  return Join(groups);
}

bool VekGenItemMappingElt2::IsFileMissing() {
  EnsureProvenance();
  return isFileMissing_;
}
int VekGenItemMappingElt2::CountLostCells() {
  EnsureProvenance();
  return lostCells_;
}
bool VekGenItemMappingElt2::MayLostCellsReturn() {
  EnsureProvenance();
  return !isMakerLost_;
}
// A hole may have parted it since.
bool VekGenItemMappingElt2::MayShow(unsigned faceTag) {
  if (!faceTag || FAILED(Has(kFromShownFace))) return true;
  EnsureProvenance();
  if (isFirstLost_ || !faceGroups_.Size()) return false;
  const VekListPtrVekFace& shown = faceGroups_[1];
  return std::any_of(shown.begin(), shown.end(),
                     [&](VekFace* face) { return face->GetPersistentTag() == faceTag; });
}
VekBody_var VekGenItemMappingElt2::GetBody() {
  EnsureProvenance();
  return body_;
}
VekIDftLinkableObject_var VekGenItemMappingElt2::GetRepOccurrence() {
  EnsureProvenance();
  return repOccurrence_;
}
VekIProduct_var VekGenItemMappingElt2::GetProduct() {
  EnsureProvenance();
  if (!product_ && repOccurrence_) product_ = repOccurrence_->GetProduct();
  if (!product_) VekSysLogAbend("A generated line belongs to no product.");
  return product_;
}

bool VekGenItemMappingElt2::MayStandAt(const VekIDftLinkableObject_var& place) {
  const VekIDftLinkableObject_var own = GetRepOccurrence();
  return own ? !place || own->Compare(place) == S_OK : FAILED(Has(kOfOnePart));
}

VekLineFrame VekGenItemMappingElt2::GetLineFrame(const VekMathPlane& projection) {
  VekCell* cell = GetNamedCell();
  VekMathTransformation placement;
  if (!cell || !repOccurrence_ || FAILED(repOccurrence_->GetTransformation(placement))) return {};
  const VekFace_var face = cell;
  VekLineFrame frame = face && SUCCEEDED(Has(kKnownByWholeFace))
                           ? VekLineFrame(GetBoundingBox(faceGroups_[1]), placement, projection)
                           : VekLineFrame(*cell, placement, projection);
  if (FAILED(IsFromSection()) || (face && VekIsSeenFromItsSide(*face, placement, projection)))
    frame.ExpectOneLine();
  return frame;
}

bool VekGenItemMappingElt2::HasSameLines(VekGenItemMappingElt2& other) {
  const VekListPtrVekEdge own = GetProvEdges(), others = other.GetProvEdges();
  return GetOutlineSide() == other.GetOutlineSide() && IsFromFillet() == other.IsFromFillet() &&
         Has(kKnownByWholeFace) == other.Has(kKnownByWholeFace) &&
         std::equal(own.begin(), own.end(), others.begin(), others.end());
}

VekLineFrame VekGenItemMappingElt2::GetAreaFrame(const VekMathPlane& projection) {
  VekMathTransformation placement;
  if (!GetRepOccurrence() || FAILED(repOccurrence_->GetTransformation(placement))) return {};
  VekMathBox around = GetBoundingBox(GetProvFaces());
  if (around.IsEmpty()) around.AddPoint({});  // of a mesh: it moves with its part
  return {around, placement, projection};
}

VekRawColldouble VekGenItemMappingElt2::GetBreaksThen() {
  if (SUCCEEDED(Has(kKnownWithoutBreaks)) || (!GetOutlineSide() && !GetPiece())) return {};
  if (Fields().IsSet(kBreaksThen)) return Fields().GetDoubles(kBreaksThen);
  const VekISpecObject_var table = GetFather(), feature = table ? table->GetFather() : VekISpecObject_var();
  return VekWriteBreaks(feature ? feature->GetFather() : VekISpecObject_var());
}
bool VekGenItemMappingElt2::IsOfSide(const VekIDrawItem_var& line, int side) {
  const VekRawColldouble breaks = GetBreaksThen();
  const VekListPtrVekFace faces = GetProvFaces();
  const VekIDrwEltInView_var element = line;
  const VekIGenerSpec_var parameters = element ? element->GetView() : VekIView_var();
  if (side && breaks.Size() && faces.Size() == 1 && parameters)
    side = VekFindOutlineSide(*line, *faces[1], parameters->GetProjectionPlane(), breaks);
  return VekIsSameOutlineSide(GetOutlineSide(), side);
}
Polyline VekGenItemMappingElt2::GetAsShownThen(Polyline unbroken) {
  if (const VekRawColldouble breaks = GetBreaksThen(); breaks.Size() && unbroken.CountSegments())
    unbroken.Move(VekGetMoveByBreaks(breaks, unbroken.GetPoint(unbroken.GetLength() / 2)));
  return unbroken;
}

bool VekGenItemMappingElt2::IsOfOlderDrawing(int outlineSide) {
  const std::optional<VekLinePiece> piece = GetPiece();
  const bool tellsLess = VekTellsOutlinesFromCuts(outlineSide) && !VekTellsOutlinesFromCuts(GetOutlineSide());
  return tellsLess || (piece && !piece->IsInRow()) || GetBreaksThen().Size();
}

HRESULT VekGenItemMappingElt2::GetProvTags(unsigned& body, unsigned& cell) {
  VekFields fields = Fields();
  bool hasBody = fields.Has("HrvBodyId"), hasCell = fields.Has("HrvCellId");
  if (hasBody) body = fields.GetInteger("HrvBodyId");
  if (hasCell) cell = fields.GetInteger("HrvCellId");
  return VekYesNo(hasBody && hasCell);
}
HRESULT VekGenItemMappingElt2::GetGMEOperatorReference(VekISpecObject_var& viewOperator) {
  viewOperator = Fields().GetFeature("OperatorReference");
  return S_OK;
}
HRESULT VekGenItemMappingElt2::GetGMEOperSegmentNumber(int& number) {
  number = Fields().GetInteger("SegmentNo");
  return S_OK;
}

// ---- Recording ----

void VekGenItemMappingElt2::SetKnownWithoutBreaks() {
  Add(kKnownWithoutBreaks);
  Add(kKnownByWholeFace);
  Fields().Remove(kBreaksThen);
}
void VekGenItemMappingElt2::KeepBreaksThen() {
  if (FAILED(Has(kKnownWithoutBreaks)) && !Fields().IsSet(kBreaksThen))
    if (const VekRawColldouble breaks = GetBreaksThen(); breaks.Size())
      Fields().SetDoubles(kBreaksThen, breaks);
}

HRESULT VekGenItemMappingElt2::SetInternalParameter(const VekBody_var& body,
                                                    VekIDftLinkableObject* repOccurrence, int raster) {
  if (!repOccurrence) return S_OK;
  if (!raster) body_ = body;
  repOccurrence_ = repOccurrence;
  product_ = repOccurrence->GetProduct();
  return raster ? KeepProductLink(repOccurrence) : S_OK;
}

HRESULT VekGenItemMappingElt2::LinkTo(VekBaseUnknown* element) {
  if (!repOccurrence_) return E_FAIL;
  if (!product_) product_ = repOccurrence_->GetProduct();
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(element), product_,
                                      repOccurrence_->GetRepOccurrence(), link.Receive());
  return VekDfsLinksToolbox::SetExternalObject(link, this, GetAttrKey(kGeometry));
}
HRESULT VekGenItemMappingElt2::LinkToName(VekCell* cell, const VekIView_var& view, unsigned char flag) {
  VekIBRepAccess_var name;
  HRESULT rc = VekCntrTopoUtilities::CreateBRepAccess(cell, body_, view, flag, name.Receive());
  return SUCCEEDED(rc) ? LinkTo(name) : rc;
}

template <class Cell>
HRESULT VekGenItemMappingElt2::SetCells(const VekListPtr<Cell>& cells, const VekIView_var& view,
                                        unsigned char flag) {
  if (!view) return E_INVALIDARG;
  computed_ = true;
  if (!GetAttrKey(kGeometry) || !repOccurrence_) return E_FAIL;
  bool isCellItself = SUCCEEDED(IsFromK1());
  HRESULT rc = E_FAIL;
  // Items of older drawings may come from cells of other bodies too. These have no name in this one.
  for (Cell* cell : cells)
    if (cell && SUCCEEDED(isCellItself ? LinkTo(cell) : LinkToName(cell, view, flag))) rc = S_OK;
  return SUCCEEDED(rc) && ComputeProvenance() != Links::kComplete ? E_UNEXPECTED : rc;
}
HRESULT VekGenItemMappingElt2::SetProvFaces(const VekListPtrVekFace& faces, const VekIView_var& view,
                                            unsigned char flag) {
  return SetCells(faces, view, flag);
}
HRESULT VekGenItemMappingElt2::SetProvEdges(const VekListPtrVekEdge& edges, const VekIView_var& view,
                                            unsigned char flag) {
  return SetCells(edges, view, flag);
}
HRESULT VekGenItemMappingElt2::SetProvVertex(VekVertex* vertex, const VekIView_var& view,
                                             unsigned char flag) {
  if (!view) return E_INVALIDARG;
  if (!vertex) return E_FAIL;
  computed_ = true;
  ForgetCells();
  AddCell(vertex);
  return LinkToName(vertex, view, flag);
}

// The name of any of its cells leads to the body, also when the cell is gone.
HRESULT VekGenItemMappingElt2::SetProvBody(const VekBody_var& body, VekIDftLinkableObject* place,
                                           const VekIView_var& view) {
  constexpr unsigned char kPlain = 0;
  SetInternalParameter(body, place, 0);
  VekListPtrVekCell cells;
  for (int dimension = 2; dimension >= 0 && !cells.Size(); --dimension) body->GetCells(dimension, cells);
  return cells.Size() ? LinkToName(cells[1], view, kPlain) : E_FAIL;
}

HRESULT VekGenItemMappingElt2::SetProvTags(unsigned body, unsigned cell) {
  if (body == 0) return E_INVALIDARG;
  Fields().SetInteger("HrvBodyId", static_cast<int>(body));
  return Fields().SetInteger("HrvCellId", static_cast<int>(cell));
}
HRESULT VekGenItemMappingElt2::NameTags(const VekIDrawItem_var& item, const VekIView_var& view) {
  constexpr unsigned char kPlain = 0;
  body_ = item->GetBody(1, 1);
  if (!body_) return E_FAIL;
  const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 1));
  if (edges && edges->Size()) return SetProvEdges(*edges, view, kPlain);
  VekVertex_var vertex;
  *vertex.Receive() = item->GetProvVertex(1, 1);
  return vertex ? SetProvVertex(vertex, view, kPlain) : SetProvFaces(item->GetProvFaces(1, 1), view, kPlain);
}
VekCell* VekGenItemMappingElt2::GetNamedCell() {
  EnsureProvenance();
  if (edgeGroups_.Size()) return edgeGroups_[1][1];
  if (faceGroups_.Size()) return faceGroups_[1][1];
  return vertex_;
}
std::vector<unsigned> VekGenItemMappingElt2::ListCellTags() {
  std::vector<unsigned> tags;
  for (VekEdge* edge : GetProvEdges()) tags.push_back(edge->GetPersistentTag());
  if (tags.empty())
    for (VekFace* face : GetProvFaces()) tags.push_back(face->GetPersistentTag());
  unsigned body = 0, cell = 0;
  if (tags.empty() && (SUCCEEDED(GetProvTags(body, cell)) || IsOfOperator())) tags.push_back(cell);
  return tags;
}
unsigned VekGenItemMappingElt2::GetBodyTag() {
  unsigned body = 0, cell = 0;
  if (SUCCEEDED(GetProvTags(body, cell))) return body;
  const VekBody_var named = GetBody();
  return named ? named->GetPersistentTag() : 0;
}
void VekGenItemMappingElt2::RenewTags() {
  unsigned body = 0, cell = 0;
  if (FAILED(GetProvTags(body, cell)) || !GetBody()) return;
  if (VekCell* named = GetNamedCell()) SetProvTags(body_->GetPersistentTag(), named->GetPersistentTag());
}

HRESULT VekGenItemMappingElt2::SetGMEOperatorReference(const VekISpecObject_var& viewOperator) {
  return viewOperator ? Fields().SetLink("OperatorReference", viewOperator) : E_INVALIDARG;
}
HRESULT VekGenItemMappingElt2::SetGMEOperSegmentNumber(int number) {
  return number >= 1 ? Fields().SetInteger("SegmentNo", number) : E_INVALIDARG;
}

static bool LeadsToFacesOnly(VekIDftLinkableObject& link) {
  VekListPtrVekCell cells;
  if (VekIBRepAccess_var name = link.GetLinkedObject(1)) name->GetCells(cells);
  return std::all_of(cells.begin(), cells.end(), [](VekCell* cell) { return VekFace_var(cell) != nullptr; });
}
HRESULT VekGenItemMappingElt2::ResetProvFaces() {
  ResetCache();
  VekISpecAttribute_var links = GetAttribute(kGeometry);
  HRESULT rc = E_FAIL;
  if (links && FAILED(IsFromK1()))
    for (int i = links->GetListSize(); i >= 2; --i)
      if (VekIDftLinkableObject_var link = Resolve(kGeometry, i); link && LeadsToFacesOnly(*link))
        rc = links->RemoveElement(i);
  ComputeProvenance();
  return rc;
}

// ---- State ----

HRESULT VekGenItemMappingElt2::IsProductValuated() {
  unsigned body = 0, cell = 0;
  if (IsOfOperator() || SUCCEEDED(IsFromArea()) || SUCCEEDED(GetProvTags(body, cell))) return E_UNEXPECTED;
  return VekYesNo(Fields().GetFeature("RefProduct") != nullptr);
}

HRESULT VekGenItemMappingElt2::GetElementType(int& type) {
  enum { kNone = -1, kCurve, kPoint };
  type = kNone;
  if (!computed_ && ComputeProvenance() != Links::kComplete) return E_FAIL;
  unsigned body = 0, cell = 0;
  if (SUCCEEDED(IsFromPoint()))
    type = kPoint;
  else if (faceGroups_.Size() || edgeGroups_.Size())
    type = kCurve;
  else if (vertex_)
    type = kPoint;
  else if (SUCCEEDED(GetProvTags(body, cell)) && (body || cell))
    type = kCurve;
  return VekYesNo(type != kNone);
}

int VekGenItemMappingElt2::InternalUpdate() {
  enum { kLost = -1, kAttached = 1, kToBeRemoved = 2 };
  ResetCache();
  const Links links = ComputeProvenance();
  if (IsOfOperator()) return Fields().GetFeature("OperatorReference") ? kAttached : kToBeRemoved;
  if (links == Links::kFileMissing) return kAttached;
  if (SUCCEEDED(IsABodyFilter())) return body_ ? kAttached : kToBeRemoved;
  // A line drawn along several edges stays what it is while one of them is there.
  if (links == Links::kBroken && !edgeGroups_.Size()) return kToBeRemoved;
  if (SUCCEEDED(IsFromArea())) return repOccurrence_ ? kAttached : kToBeRemoved;
  unsigned body = 0, cell = 0;
  if (!faceGroups_.Size() && !edgeGroups_.Size() && !vertex_ && FAILED(GetProvTags(body, cell))) return kLost;
  if (IsProductValuated() != S_OK) return kAttached;
  return GetProduct() ? kAttached : kLost;
}
