/*
 * Keeps what a generated edge knows about itself: flags for how it is shown, the faces and edges
 * of the 3D model it came from, its placement and its 2D curve. Stored fields hold persistent
 * origins as tags or codes; persistent_ is the list of cells read back from them on demand, while
 * temporary_ lives in memory and takes precedence in CurrentList. Colour and other properties
 * follow from these cells, with one face chosen by how it looks at the eye. Methods that change
 * cells must keep the fields, the lists and the tables of the view in step.
 */
#include "early_items/edge_item.h"

#include <limits>

#include "items/item_style.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/geometry/measures.h"
#include "platform/math/transformations.h"
#include "platform/older_models/older_models.h"
#include "platform/part/features.h"
#include "platform/products/structure.h"
#include "requests/older_models.h"
#include "startup/traces.h"

VEK_EXTENSION(VekEarlyGenItemExt, VekDataExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekEarlyGenItemExt, VekIDrawItem)
VEK_ANSWERS(VekEarlyGenItemExt, VekICoverableEdge)
VEK_ANSWERS(VekEarlyGenItemExt, LifeCycleObject)
VEK_ANSWERS(VekEarlyGenItemExt, VekIDftGenReadFields)
VEK_ANSWERS(VekEarlyGenItemExt, VekIFilletLine)

using Data = VekGenItemData;

namespace {

// The bits that survive a change of show mode. They include 0x800, 0x1000 and 0x2000 from kKinds,
// so an edge keeps its occlusion type when it is hidden: 0x1000 becomes 0x1000 plus the flag of
// the new mode.
constexpr int kKeptByShowMode = 0x3C30;
struct ShowMode {
  char letter;
  int flag;
};
// The order counts when reading: if several of these flags are set, GetShowMode answers with the
// first one in the table.
constexpr ShowMode kShowModes[] = {{VekDrwVisible, Data::kVisible},
                                   {VekDrwHidden, Data::kHidden},
                                   {VekDrwHiddenByClient, Data::kHiddenByClient},
                                   {VekDrwNotDrawn, Data::kNotDrawn},
                                   {VekDrwZigZag, Data::kZigZag},
                                   {VekDrwReplaced, Data::kReplaced}};

}  // namespace

// ---- Flags ----

void VekEarlyGenItemExt::SetFlags(int flags) {
  // Writes the whole word, so callers that want to keep bits must merge them with Flags() first.
  // Without the stored object nothing is written and the caller isn't told.
  VekIEarlySpec_var early = Early();
  if (!early) return;
  EarlyModification modification(early);
  early->SetInteger(flags, Data::kFlags);
}

void VekEarlyGenItemExt::SetShowMode(const char& mode) {
  // Unmarked is the word 0, so this also wipes the bits that other modes keep. A letter that isn't
  // in the table changes nothing.
  if (mode == VekDrwUnmarked) return SetFlags(0);
  for (const ShowMode& known : kShowModes)
    if (known.letter == mode) return SetFlags((Flags() & kKeptByShowMode) | known.flag);
}
char VekEarlyGenItemExt::GetShowMode() {
  if (!Early()) return ' ';
  // Zero must be tested before the table, as no flag would match it. Flags without a show mode
  // among them give a blank.
  if (Flags() == 0) return VekDrwUnmarked;
  for (const ShowMode& known : kShowModes)
    if (Flags() & known.flag) return known.letter;
  return ' ';
}

void VekEarlyGenItemExt::SetProvFromFillet() {
  // Keeps the lowest four bits alone. An occlusion kind set earlier is lost, 0x1001 leaving 0x1
  // plus the fillet flag, so SetGenerationFlag has to come after this call.
  SetFlags((Flags() & 0xF) | Data::kFromFillet);
}
int VekEarlyGenItemExt::IsFromFillet() {
  // Gives the masked bit itself, so test it for non-zero and don't compare it with 1.
  return Flags() & Data::kFromFillet;
}
void VekEarlyGenItemExt::SetFilletFace(const VekFace_var& face) {
  // The tag of the face is stored and not the face, so GetFilletFace must look it up in the part
  // again and gets null if the item has no stored data.
  if (face && Early()) Data(Early()).SetFilletFace(static_cast<int>(face->GetPersistentTag()));
}
VekFace_var VekEarlyGenItemExt::GetFilletFace() {
  return Early() ? FindInPart(VekDrwItemAdpt::GetRepInstance(), Data(Early()).GetFilletFace(), 1)
                 : VekGeometry_var();
}
HRESULT VekEarlyGenItemExt::SetInverted() {
  SetFlags(Flags() | Data::kInverted);
  return S_OK;
}
HRESULT VekEarlyGenItemExt::IsInverted() {
  if (!Early()) return E_FAIL;
  // S_FALSE counts as success for SUCCEEDED, so callers have to compare with S_OK to learn that
  // the edge is inverted.
  return Flags() & Data::kInverted ? S_OK : S_FALSE;
}

// The index is the occlusion type. Type 0 has no bit of its own and is known by the absence of the
// other three.
static constexpr int kKinds[] = {0, 0x800, 0x1000, 0x2000};

HRESULT VekEarlyGenItemExt::SetGenerationFlag(int kind) {
  if (kind < 0 || kind > 3) return E_INVALIDARG;
  if (!Early()) return E_FAIL;
  // Kind 2 adds 0x1000, which GetOcclusionType finds at index 2 again. Once the generation flag is
  // set, OpenTables gives null and cells added later are no longer entered in the tables.
  SetFlags(Flags() | Data::kGeneration | kKinds[kind]);
  return S_OK;
}
VekDftGenOcclusionType VekEarlyGenItemExt::GetOcclusionType() {
  // This test separates "no type was set" from type 0, as neither has a bit in kKinds.
  if (!IsGenerationFlagSet()) return VekDftNoOcclusionType;
  for (int kind = 1; kind <= 3; ++kind)
    if (Flags() & kKinds[kind]) return VekDftGenOcclusionType(kind);
  return VekDftGenOcclusionType(0);
}
bool VekEarlyGenItemExt::IsGenerationFlagSet() {
  return Flags() & Data::kGeneration;
}

HRESULT VekEarlyGenItemExt::HasVisPropPriority() {
  for (VekVisPropertyType type :
       {VekPropertyColor, VekPropertyWidth, VekPropertyLineType, VekPropertyLayer}) {
    // Starts at 0 so that a property whose priority isn't filled in doesn't count. One property
    // with a priority above 0 is enough.
    int priority = 0;
    if (SUCCEEDED(GetVisPropPriority(type, priority)) && priority > 0) return S_OK;
  }
  return E_FAIL;
}

// ---- Removal and caches ----

VekEarlyGenItemExt::~VekEarlyGenItemExt() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekEarlyGenItemExt::~VekEarlyGenItemExt");
}
void VekEarlyGenItemExt::remove(int mode) {
  VekDrwItemAdpt::remove(mode);
  ResetCache();
}
HRESULT VekEarlyGenItemExt::ResetCache() {
  VekDrwItemAdpt::ResetCache();
  // The persistent list can be read again from the stored fields by LoadProvenance. The temporary
  // one has no stored copy there and must be added anew.
  persistent_.reset();
  temporary_.reset();
  return S_OK;
}

void VekEarlyGenItemExt::ForgetReadFields() {
  VekDrwItemAdpt::ForgetReadFields();
  // This list is derived from the stored fields and would be stale once they are read again. The
  // temporary list doesn't come from them and stays.
  persistent_.reset();
}

// ---- Persistent provenance ----

VekIDftGenHlrViewInternal_var VekEarlyGenItemExt::OpenTables() {
  // For adding only. Removal goes through Tables() directly, so that entries made before the
  // generation flag was set are still taken out.
  return IsGenerationFlagSet() ? VekIDftGenHlrViewInternal_var() : Tables();
}

// Cells that are no faces or edges are left out, and not counted. So are cells of an older model that have no
// codes.
HRESULT VekEarlyGenItemExt::AddPersistent(const Objects& cells, bool faces) {
  if (cells.Size() == 0) return E_INVALIDARG;
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  VekIDftGenHlrViewInternal_var tables = OpenTables();
  // A new list is started only while no cells are stored. Otherwise it would hold just the new
  // cells, and LoadProvenance, finding a list, would never read the earlier ones. In that case the
  // cells go to the fields alone and the list is loaded later.
  if (!persistent_ && early->GetInteger(Data::kCellCount) < 1)
    persistent_ = std::make_unique<VekDftGenProvList>();
  // Must come before the loop, which asks for the kind of document to decide between tags and
  // codes. The first cell, at index 1, speaks for them all.
  if (GetTypeDoc() == Data::kUnknown) SetTypeDoc(GetMorvaEntity(cells[1]) ? Data::kOlderModel : Data::kPart);

  int owner = 0;
  VekRawCollint tags;
  for (const VekBaseUnknown_var& object : cells) {
    // Only the class asked for is tried, so an edge handed in among faces leaves both variables
    // null and is skipped.
    VekFace_var face = faces ? object : VekBaseUnknown_var();
    VekEdge_var edge = faces ? VekBaseUnknown_var() : object;
    VekCell_var cell = object;
    if (!face && !edge) continue;
    int tag = static_cast<int>(cell->GetPersistentTag());
    // For an older model the call replaces the tag by a code and tells the owner. One owner is
    // stored for the whole call, the one told last.
    if (DocumentKind() == Data::kOlderModel && FAILED(GetK1ElementNumeles(cell, owner, tag))) continue;
    tags.Append(tag);
    if (persistent_) face ? persistent_->AddFace(face) : persistent_->AddEdge(edge);
    if (tables) tables->StorePersistentGeomProvenanceAssoc(cell, this);
  }
  if (tags.Size() == 0) return E_FAIL;
  // The fields are written once, after the loop, with the tags or codes that were gathered. When
  // none were, the failure above leaves them as they are.
  Data(early).AddCells(DocumentKind(), tags, owner);
  return S_OK;
}
HRESULT VekEarlyGenItemExt::AddPersistentProvFaces(const Objects& faces) {
  return AddPersistent(faces, true);
}
HRESULT VekEarlyGenItemExt::AddPersistentProvEdges(const Objects& edges) {
  return AddPersistent(edges, false);
}

HRESULT VekEarlyGenItemExt::ActivatePersistentProvApplicativeFlag() {
  VekIEarlySpec_var early = Early();
  // Closing is for cells of a part; an item of an older model or of unknown kind is refused.
  if (!early || GetTypeDoc() != Data::kPart || early->GetInteger(Data::kCellCount) < 0) return E_FAIL;
  Data(early).CloseCells();
  return S_OK;
}
HRESULT VekEarlyGenItemExt::IsProvenanceClosed(bool* closed) {
  if (!Early() || !closed) return E_FAIL;
  *closed = Data(Early()).AreCellsClosed();
  return S_OK;
}

HRESULT VekEarlyGenItemExt::SetProvenance(const VekBody_var& body, const Objects& faces, const Objects& edges,
                                          const VekVertex_var& vertex) {
  if (!body || vertex || GetMorvaEntity(body)) return E_INVALIDARG;  // older models add theirs in steps
  // Works on a fresh item only: a body or cells stored before make it fail, so that two origins
  // are never mixed. Closing comes last because it marks the cells as complete.
  VekIEarlySpec_var early = Early();
  if (!early || early->GetInteger(Data::kBodyTag) > 0 || early->GetInteger(Data::kCellCount) > 0)
    return E_FAIL;
  // Every step is tried, whatever became of those before.
  bool done = SUCCEEDED(SetPersistentProvBody(body));
  if (faces.Size()) done &= SUCCEEDED(AddPersistentProvFaces(faces));
  if (edges.Size()) done &= SUCCEEDED(AddPersistentProvEdges(edges));
  done &= SUCCEEDED(ActivatePersistentProvApplicativeFlag());
  return done ? S_OK : E_FAIL;
}

HRESULT VekEarlyGenItemExt::LoadProvenance(unsigned char load) {
  // S_FALSE means the list is there already. A failure further down, such as a missing document,
  // leaves persistent_ null, so the next call tries again.
  if (persistent_) return S_FALSE;
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  if (early->GetInteger(Data::kCellCount) < 1) {
    // An empty list records that there is nothing to read, which spares later calls the search for
    // the document.
    persistent_ = std::make_unique<VekDftGenProvList>();
    return S_OK;
  }
  VekDocument* document =
      VekDftGenViewLinksToolBox::GetPointedDocInCaseOfProduct(VekDrwItemAdpt::GetRepInstance(), load);
  // Older models find their cells by codes in a container, parts and shapes by tags through a
  // factory. Other documents can't be searched.
  if (document && IsOlderModel(*document)) return InitProvFaces(document, GetRootContainerOf(document));
  if (!document || !(document->IsAKindOf("VekPart") || document->IsAKindOf("VekShape"))) return E_FAIL;
  return InitProvFaces(GetFactoryOf(document));
}

static void AddCell(VekDftGenProvList& list, const VekBaseUnknown_var& cell) {
  // A null cell or one of another class matches neither branch and is dropped, so the callers
  // needn't test what they found.
  if (VekFace_var face = cell)
    list.AddFace(face);
  else if (VekEdge_var edge = cell)
    list.AddEdge(edge);
}

HRESULT VekEarlyGenItemExt::InitProvFaces(VekDocument* document, VekIContainer* container) {
  if (!document || !container) return E_INVALIDARG;
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  if (persistent_) return S_FALSE;
  // The list exists before the cells are looked up. One that isn't found is left out and isn't
  // searched again until the list is reset.
  persistent_ = std::make_unique<VekDftGenProvList>();
  const Data data(early);
  for (int code : data.GetCells(Data::kOlderModel)) {
    VekBaseUnknown_var cell;
    // A code has meaning only together with the owner stored beside it; both are needed to find
    // the cell.
    GetK1ElementFromNumeles(data.GetOwner(), code, container, VekBaseUnknown::ClassId(), cell.ReceiveAny());
    AddCell(*persistent_, cell);
  }
  return S_OK;
}

HRESULT VekEarlyGenItemExt::InitProvFaces(VekGeoFactory* factory) {
  if (!factory) return E_INVALIDARG;
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  if (persistent_) return S_FALSE;
  persistent_ = std::make_unique<VekDftGenProvList>();
  // Tags of 0 or less are passed over and not looked up.
  for (int tag : Data(early).GetCells(Data::kPart))
    if (tag > 0) AddCell(*persistent_, factory->FindObject(tag, 1));
  return S_OK;
}

HRESULT VekEarlyGenItemExt::ClearProvenance() {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  // The tables are cleared as well as the fields and lists; otherwise the view would still lead
  // from the old cells to this item.
  if (VekIDftGenHlrViewInternal_var tables = Tables()) {
    tables->RemovePersistentGeomProvenanceAssoc(this);
    tables->RemoveTemporaryGeomProvenanceAssoc(this);
  }
  Data(early).ClearCells();
  persistent_.reset();
  temporary_.reset();
  return S_OK;
}

// ---- Temporary provenance ----

HRESULT VekEarlyGenItemExt::AddTemporary(const Objects& cells, bool faces) {
  if (cells.Size() == 0) return E_INVALIDARG;
  if (!Early()) return E_FAIL;
  // From here on CurrentList answers with the temporary list. Nothing goes to the stored cells,
  // and S_OK is returned even if none of the objects was of the class asked for.
  SetTemporaryProvenance(true);
  if (!temporary_) temporary_ = std::make_unique<VekDftGenProvList>();
  VekIDftGenHlrViewInternal_var tables = OpenTables();
  for (const VekBaseUnknown_var& object : cells) {
    VekFace_var face = faces ? object : VekBaseUnknown_var();
    VekEdge_var edge = faces ? VekBaseUnknown_var() : object;
    if (!face && !edge) continue;
    face ? temporary_->AddFace(face) : temporary_->AddEdge(edge);
    if (tables) tables->StoreTemporaryGeomProvenanceAssoc(VekGeometry_var(object), this);
  }
  return S_OK;
}
HRESULT VekEarlyGenItemExt::AddTemporaryProvFaces(const Objects& faces) {
  return AddTemporary(faces, true);
}
HRESULT VekEarlyGenItemExt::AddTemporaryProvEdges(const Objects& edges) {
  return AddTemporary(edges, false);
}

HRESULT VekEarlyGenItemExt::ResetTempoProv() {
  if (!Early()) return E_FAIL;
  if (VekIDftGenHlrViewInternal_var tables = Tables()) {
    tables->RemoveTemporaryBodyProvenanceAssoc(this);
    tables->RemoveTemporaryGeomProvenanceAssoc(this);
  }
  // Dropping the flag together with the list and the body makes CurrentList go back to the
  // persistent cells. With the flag left set it would go on answering null.
  temporary_.reset();
  temporaryBody_ = nullptr;
  SetTemporaryProvenance(false);
  return S_OK;
}

// ---- Lists for callers ----

VekDftGenProvList* VekEarlyGenItemExt::CurrentList(unsigned char load) {
  // The two origins aren't mixed: temporary cells hide the persistent ones entirely. The result of
  // loading isn't read, since a null list already tells of the failure.
  if (HasTemporaryProvenance()) return temporary_.get();
  LoadProvenance(load);
  return persistent_.get();
}
VekListPtrVekFace VekEarlyGenItemExt::GetProvFaces(unsigned char load, unsigned char) {
  VekListPtrVekFace* faces = nullptr;
  if (VekDftGenProvList* list = CurrentList(load)) list->GetListOfFace(&faces);
  // The list handed out belongs to this method, which copies it into the answer and frees it.
  // Without a list the answer is empty.
  std::unique_ptr<VekListPtrVekFace> owned(faces);
  return owned ? *owned : VekListPtrVekFace();
}
VekListPtrVekEdge* VekEarlyGenItemExt::GetProvEdges(unsigned char load, unsigned char) {
  VekListPtrVekEdge* edges = nullptr;
  if (VekDftGenProvList* list = CurrentList(load)) list->GetListOfEdge(&edges);
  // Unlike GetProvFaces this hands on the list itself, so the caller has to free it, and must
  // expect null.
  return edges;
}

HRESULT VekEarlyGenItemExt::GetTemporaryProvFaceList(Objects** faces) {
  // The caller's pointer must be null on entry; a list it still held would be overwritten and
  // lost.
  if (!faces || *faces) return E_INVALIDARG;
  return temporary_ ? temporary_->GetListOfFaces(faces) : E_FAIL;
}
HRESULT VekEarlyGenItemExt::GetTemporaryProvEdgeList(Objects** edges) {
  if (!edges || *edges) return E_INVALIDARG;
  return temporary_ ? temporary_->GetListOfEdges(edges) : E_FAIL;
}
HRESULT VekEarlyGenItemExt::GetProvFacesList(Objects** faces, unsigned char load) {
  if (!faces || *faces) return E_INVALIDARG;
  // Reads the persistent cells even while temporary ones are in force, which GetProvFaces would
  // prefer.
  LoadProvenance(load);
  return persistent_ ? persistent_->GetListOfFaces(faces) : E_FAIL;
}
HRESULT VekEarlyGenItemExt::GetProvEdgesList(Objects** edges, unsigned char load) {
  if (!edges || *edges) return E_INVALIDARG;
  LoadProvenance(load);
  return persistent_ ? persistent_->GetListOfEdges(edges) : E_FAIL;
}

// ---- Instances of the older generation ----

void VekEarlyGenItemExt::SetDittosStack(VekRawCollint* stack) {
  if (stack && Early()) Data(Early()).SetDittos(DocumentKind(), *stack);
}
VekRawCollint VekEarlyGenItemExt::GetDittosStack() {
  return Early() ? Data(Early()).GetDittos() : VekRawCollint();
}

// ---- Placement ----

VekMathTransformation* VekEarlyGenItemExt::GetTransfo() {
  VekIDftGenPersistentTransfo_var placement =
      Early() ? Early()->GetObject(Data::kTransfo) : VekISpecObject_var();
  // The caller owns the matrix: SetTransfo and GetSightInPart both put it into a unique_ptr. Null
  // stands for an item that wasn't placed.
  return placement ? placement->GetTransfo() : nullptr;
}

// Placements add up: instances lie in instances.
void VekEarlyGenItemExt::SetTransfo(const VekISpecObject_var& transformation) {
  VekIEarlySpec_var early = Early();
  if (!transformation || !early) return;
  EarlyModification modification(early);
  std::unique_ptr<VekMathTransformation> present(GetTransfo());
  // The first placement is stored as it is given, with no need for the view. Later ones need it to
  // make an object for the product.
  if (!present) return early->SetObject(transformation, Data::kTransfo, 0, 0);
  VekIDftGenPersistentTransfo_var added = transformation;
  std::unique_ptr<VekMathTransformation> further(added ? added->GetTransfo() : nullptr);
  VekIHlrView_var view = early->GetOwner();
  if (!further || !view) return;
  // The new placement stands on the right and so acts first. If the present one turns by 90
  // degrees about z and the new one shifts by (1, 0, 0), the origin goes to (1, 0, 0) and then to
  // (0, 1, 0). Swapping the factors would leave it at (1, 0, 0).
  VekMathTransformation both = *present * *further;
  early->SetObject(view->AddTransfo(both), Data::kTransfo, 0, 0);
}

// ---- Properties of the 3D object ----

HRESULT VekEarlyGenItemExt::GetPropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) {
  if (!Early()) return E_FAIL;
  VekIHlrView_var view = Early()->GetOwner();
  if (!view) return E_UNEXPECTED;
  if (HRESULT rc = view->InitColorTable(); FAILED(rc)) return rc;
  // Neither this result nor that of GetPersistentProvBody is read; the tests below look at the
  // list itself, and the body may stay null.
  LoadProvenance(0);
  VekBody_var body;
  GetPersistentProvBody(body, 0, 0);
  VekIDftLinkableObject_var instance = VekDrwItemAdpt::GetRepInstance();
  // Items that were read from a file don't know the kind of their document, but find their cells in it.
  if (GetTypeDoc() == Data::kUnknown &&
      (!persistent_ || !(persistent_->GetNbFaces() + persistent_->GetNbEdges())))
    return view->FindPropertyFrom3DGeom(nullptr, body, instance, type, values);
  if (!persistent_) return E_UNEXPECTED;

  // Colours and, for want of an edge, layers come from the face that looks towards the eye; all else from the
  // edge.
  bool hasFaces = persistent_->GetNbFaces() > 0, hasEdges = persistent_->GetNbEdges() > 0;
  VekCell* cell = nullptr;
  if (hasEdges && (!hasFaces || type != VekPropertyColor)) {
    cell = persistent_->FirstEdge();
  } else if (hasFaces && (type == VekPropertyColor || type == VekPropertyLayer)) {
    VekFace* face = nullptr;
    // ChooseFace answers S_FALSE when it has no reason to prefer a face. That isn't a failure, and
    // its first face is then used.
    if (HRESULT rc = ChooseFace(face); FAILED(rc)) return rc;
    cell = face;
  } else {
    return E_UNEXPECTED;
  }
  return view->FindPropertyFrom3DGeom(cell, body, instance, type, values);
}

namespace {

// Which of an edge's faces gives it its colour: the one that faces the eye most squarely from the front.
class FaceChooser {
 public:
  FaceChooser(const VekMathVector& viewNormal, bool tolerant, VekEdge* edge)
      : viewNormal_(viewNormal), tolerant_(tolerant), edge_(edge) {}

  // E_FAIL when the edge gives no direction to break a tie with.
  HRESULT Offer(const VekMathVector& normal, bool& taken) {
    // For unit vectors the slant is the sine of the angle between normal and sight, 0 when the
    // face is seen squarely. It can't tell front from back, so the sign of `facing` does: at 30
    // degrees the slant is 0.5 and `facing` 0.87.
    double slant = (viewNormal_ ^ normal).Norm(), facing = viewNormal_ * normal;
    taken = false;
    if (tolerant_) {
      if (side_ == 0) {
        // Remains the normal of the first face even after another is taken, so later ties are
        // measured against that one.
        reference_ = normal;
      } else if (std::abs(least_ - slant) <= VekDibTolerances::GetTolerance(3)) {
        VekMathVector tangent;
        if (!edge_) return S_OK;
        if (!GetTangent(tangent)) return E_FAIL;
        // Between equal slants the normal more nearly square to the edge wins: with 0.2 for the
        // reference and 0 for the new face, the new one is taken. The return skips the update of
        // least_ and side_ below. Without an edge the earlier choice stands.
        taken = std::abs(reference_ * tangent) > std::abs(normal * tangent);
        return S_OK;
      }
    }
    least_ = std::min(least_, slant);
    if (side_ == 0) {
      taken = true;
      // The first face is taken whatever its slant, so there is a choice even if all look away.
      // One seen exactly from its rim leaves side_ at 0, and the next face is then treated as the
      // first.
      if (facing != 0) side_ = facing > 0 ? 1 : -1;
    } else if (side_ < 0 && facing > 0) {
      taken = true;
      side_ = 1;
      // A face that looks at the eye beats those that look away, however slanted, and the record
      // restarts with it. After a back face of 0.2 a front face of 0.9 is taken; a later front
      // face of 0.5 then beats 0.9, not 0.2.
      least_ = slant;
    } else {
      // The exact comparison is sound because least_ was just set to the smaller of the two:
      // equality means that this slant is the least so far.
      taken = slant == least_ && facing * side_ > 0;
    }
    return S_OK;
  }

 private:
  bool GetTangent(VekMathVector& tangent) const {
    VekCrvLimits limits;
    edge_->GetLimits(limits);
    VekCurve* curve = edge_->GetCurve();
    if (!curve) return false;
    // The tangent is taken at the start of the edge and stands for its whole course. Offer has
    // made sure that there is an edge.
    curve->Eval(limits.GetStart(), nullptr, &tangent);
    return true;
  }

  VekMathVector viewNormal_, reference_;
  bool tolerant_;
  VekEdge* edge_;
  // The largest double lets the first slant become the least without a case of its own.
  double least_ = std::numeric_limits<double>::max();
  int side_ = 0;  // 1 once a face looks at the eye, -1 while all look away
};

bool BreaksTies(int version) {
  // Two separate ranges: 5030000 and 6421000 break ties, 6100000 doesn't. Moving a limit changes
  // which face gives the colour in views of the versions concerned.
  return version >= 6421000 || (version >= 5029000 && version < 6000000);
}

}  // namespace

// Faces know their normals in the coordinates of their part, wherever that stands. An unfolded section shows
// each piece from a side of its own.
VekMathVector VekEarlyGenItemExt::GetSightInPart(const VekMathPlane& projection) {
  VekMathVector sight = projection.GetNormal();
  VekISpecObject_var piece;
  int isCut = 0;
  VekMathTransformation* unfolded = nullptr;
  if (SUCCEEDED(GetSectionDataCut(piece.Receive(), isCut))) GetDepliTransfo(piece, &unfolded);
  // Both matrices are owned from here on, and either may be null.
  const std::unique_ptr<VekMathTransformation> unfolding(unfolded), placement(VekDrwItemAdpt::GetTransfo());
  // The order matters: the unfolding is undone first and the placement after it. With a placement
  // that turns by 90 degrees about z, a sight of (0, 1, 0) becomes (1, 0, 0) in the part.
  for (const auto& turn : {unfolding.get(), placement.get()})
    if (turn) sight = turn->Inverse() * sight;
  return sight;
}

HRESULT VekEarlyGenItemExt::ChooseFace(VekFace*& chosen) {
  VekListPtrVekFace* found = nullptr;
  if (!persistent_ || FAILED(persistent_->GetListOfFace(&found))) return E_INVALIDARG;
  std::unique_ptr<VekListPtrVekFace> faces(found);
  // The first face, at index 1, is set before anything can go wrong, so that S_FALSE too leaves a
  // usable face. The list must not be empty; GetPropertyFrom3D checks that before it calls.
  chosen = (*faces)[1];
  if (faces->Size() == 1) return S_OK;
  VekBody_var body;
  GetPersistentProvBody(body, 0, 0);
  VekIGenerSpec_var parameters = VekGetViewOfItem(GetImpl(0));
  if (!body || !parameters) return S_FALSE;
  int version = 1;
  if (VekIDftGenVersion_var view = Early()->GetOwner()) view->GetGenVersion(&version);

  FaceChooser chooser(GetSightInPart(parameters->GetProjectionPlane()), BreaksTies(version),
                      persistent_->FirstEdge());
  HRESULT rc = S_FALSE;
  for (VekFace* face : *faces) {
    VekMathVector normal;
    int side = VekPGMTopTools::GetBoundedDomains(face, body, 1);
    // Faces that don't bound the body on one side, or that have no normal, can't be judged and are
    // passed over.
    if (side == 0 || FAILED(face->GetNormalInside(normal))) continue;
    bool taken = false;
    // The sign of `side` orients the normal relative to the body, so that the chooser can tell
    // front from back. A tie that can't be broken for want of a curve fails the whole search.
    if (FAILED(chooser.Offer(normal * -side, taken))) return E_FAIL;
    if (!taken) continue;
    // No early exit: a later face may be better, and the last one taken is the answer.
    chosen = face;
    rc = S_OK;
  }
  return rc;
}

// ---- Dimensions ----

static bool GivesBody(const VekIBasicTool_var& tool, VekBody* body) {
  VekIDftPublicGenRequest_var source = tool;
  VekIDftGenRequestFactory_var factory;
  VekInstantiateComponent("VekDftGenRequestFactoryImpl", VekIDftGenRequestFactory::ClassId(),
                          reinterpret_cast<void**>(factory.Receive()));
  VekIDftGenRequestWithMatrix_var request;
  // A tool that can't act as the source of a request can't have made the body.
  if (!source || !factory || FAILED(factory->CreateGenRequestWithMatrix(request))) return false;
  request->SetGenRequest(source);
  VekDftGenContext_var context = new VekDftGenContext;
  VekListValVekIDftGenResult_var results;
  VekDftGenRequestServices::GetPublicResults(context, factory, request, results);
  for (const VekIDftGenResult_var& result : results) {
    VekBody_var made;
    // Compares identity and not shape: the request is run again, and one of its results must be
    // the very same body object.
    if (SUCCEEDED(result->GetBody(made.Receive())) && made == body) return true;
  }
  return false;
}

// The tool of the 3D model to which a dimension on this edge refers. Of several linked ones it is that whose
// result is the item's body.
VekIBasicTool_var VekEarlyGenItemExt::GetToolForDimension() {
  VekBody_var body;
  GetPersistentProvBody(body, 0, 0);
  const auto generated = VekGetGenerated<VekIDftGenView>(VekGetViewOfItem(GetImpl(0)));
  VekIDftGenViewLinks_var links;
  VekIUnknownList_var tools;
  if (!body || !generated || FAILED(generated->GetViewLinks(links.Receive())) ||
      FAILED(links->GetPositiveLinks(VekIBasicTool::ClassId(), tools.Receive())))
    return nullptr;
  unsigned count = 0;
  tools->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var tool;
    tools->Item(i, tool.Receive());
    // A lone tool is taken without running its request. With several, each is run in turn until
    // one yields the body. An item without a body has already been turned away above, even for a
    // lone tool.
    if (count == 1 || GivesBody(tool, body)) return tool;
  }
  return nullptr;
}

// ---- 2D geometry ----

HRESULT VekEarlyGenItemExt::GetDiscretisation(double start, double end, double sag, int* count,
                                              VekMathPoint2D** points) {
  VekPCurve* curve = GetGeom();
  VekIView_var view = VekGetViewOfItem(GetImpl(0));
  if (!curve || !view || !count || !points) return E_FAIL;
  VekOwned<VekCurveTessellator> tessellator(VekZulCreateCurveTessellator(curve, start, end, sag, VekPI / 4));
  if (!tessellator) return E_FAIL;
  tessellator->Run();
  VekMathPoint* found = nullptr;
  int size = 0;
  tessellator->GetPoints(found, size);
  // Frees the tessellator's points on each way out, also when there are too few.
  std::unique_ptr<VekMathPoint[]> inSpace(found);
  if (size < 1) return E_FAIL;
  VekDftGenCoordConvertor convertor(view);
  // This array passes to the caller, who must free it with delete[]. Both outputs are written only
  // after the points have been converted from space to the view.
  auto* inView = new VekMathPoint2D[size];
  for (int i = 0; i < size; ++i) convertor.SpaceToView(inSpace[i], inView[i]);
  *count = size;
  *points = inView;
  return S_OK;
}

Drw2DType VekEarlyGenItemExt::Get2DType() {
  VekPCurve* curve = GetGeom();
  if (!curve) return Drw2DNone;
  if (dynamic_cast<VekPLine*>(curve)) return Drw2DLine;
  if (dynamic_cast<VekPCircle*>(curve)) return Drw2DCircle;
  if (dynamic_cast<VekPEllipse*>(curve)) return Drw2DEllipse;
  // Both spline classes share one type. Hyperbolas and parabolas give Drw2DNone, as an edge
  // without a curve does.
  return dynamic_cast<VekPSpline*>(curve) || dynamic_cast<VekPNurbs*>(curve) ? Drw2DSpline : Drw2DNone;
}

VekMathBox2D VekEarlyGenItemExt::Get2DBox() {
  VekSurLimits limits;
  if (VekPCurve* curve = GetGeom()) curve->GetSurLimits(limits);
  // No curve and a curve without limits both end in a default box, so the caller gets no separate
  // sign of failure.
  return limits.IsUnset() ? VekMathBox2D() : VekMathBox2D(limits.GetLow(), limits.GetHigh());
}
