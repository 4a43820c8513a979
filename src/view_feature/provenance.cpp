// Tables from 3D objects back to the items made from them. A search builds the ones that it needs from the
// items that the view holds; from then on each new item enters itself.
#include "early_items/edge_item.h"
#include "links/navigation_services.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/products/occurrences.h"
#include "startup/traces.h"
#include "view_feature/hlr_view.h"

namespace {

constexpr int kFew = 10;

// Entries of the class VekDrawEdgeProv serve for geometry here and for representation instances in
// byRepInstance_. What sets the tables apart is the pair of hash and compare functions, so the two
// pairs must not be mixed.
std::unique_ptr<VekEdgeProvenanceTable> NewGeometryTable(int size) {
  return std::make_unique<VekEdgeProvenanceTable>(VekDrawEdgeProv::HashKeyVekDrawEdgeProv,
                                                  VekDrawEdgeProv::CompareVekDrawEdgeProv, size);
}
std::unique_ptr<VekBodyProvenanceTable> NewBodyTable(int size) {
  return std::make_unique<VekBodyProvenanceTable>(VekDrawBodyProv::HashKeyVekDrawBodyProv,
                                                  VekDrawBodyProv::CompareVekDrawBodyProv, size);
}

// The occurrence that the item's representation instance designates.
VekBaseUnknown_var OccurrenceOf(VekIDrawItem* item) {
  VekIDftLinkableObject_var instance;
  return SUCCEEDED(item->GetRepInstance(instance.Receive())) ? VekOccurrenceOf(instance)
                                                             : VekBaseUnknown_var();
}

// One answer of an item that is a handle, or empty.
VekBody_var PersistentBody(VekIDrawItem* item) {
  VekBody_var body;
  return SUCCEEDED(item->GetPersistentProvBody(body, 0, 0)) ? body : VekBody_var();
}
VekBody_var TemporaryBody(VekIDrawItem* item) {
  VekBody_var body;
  return SUCCEEDED(item->GetTemporaryProvBody(body)) ? body : VekBody_var();
}
VekISpecObject_var Feature3D(VekIDrawItem* item) {
  VekISpecObject_var feature;
  return SUCCEEDED(item->Get3DFeature(feature.Receive(), 0)) ? feature : VekISpecObject_var();
}

// An item without such an object is no failure: nothing is entered and the answer is S_OK. The
// table is dereferenced, so Check has to come first.
template <class Table>
HRESULT Store(const std::unique_ptr<Table>& table, const VekBaseUnknown_var& object, VekIDrawItem* item) {
  if (object) table->Add(object, item);
  return S_OK;
}
template <class Table>
HRESULT Drop(const std::unique_ptr<Table>& table, const VekBaseUnknown_var& object, VekIDrawItem* item) {
  if (object) table->Remove(object, item);
  return S_OK;
}
// A missing table is an ordinary state: it is built when a search needs it and then takes in the
// items that the view holds. Hence E_FAIL for it and E_INVALIDARG for a missing item, the table
// being tested first.
template <class Table>
HRESULT Check(const std::unique_ptr<Table>& table, VekIDrawItem* item) {
  return !table ? E_FAIL : !item ? E_INVALIDARG : S_OK;
}

// Items with the generation flag are kept out of byRepInstance_. Since
// _InitializeZulProvenanceBuffers walks through that table, they do not get into the geometry and
// body tables at that time either.
bool StaysOut(VekIDrawItem* item) {
  auto* edge = VekSysDynamicCast<VekEarlyGenItemExt>(item->GetImpl(1));
  return edge && edge->IsGenerationFlagSet();
}

}  // namespace

// This occurrence is the key of byRepInstance_, both when storing and when searching. A null link
// gives an empty occurrence, which Store and Drop pass over.
VekBaseUnknown_var VekOccurrenceOf(VekIDftLinkableObject* link) {
  VekBaseUnknown_var occurrence;
  if (link) link->GetObjectInContext(VekBaseUnknown::ClassId(), occurrence.ReceiveAny());
  return occurrence;
}

// Faces and edges; of an item that knows no edges the single geometry that it comes from.
template <class Action>
void VekHlrView::ForEachGeometry(VekIDrawItem* item, bool persistent, Action action) {
  using List = VekIDrawItem::Objects;
  // Takes over the list and frees it. The answer says whether a list came at all, so an empty one
  // still counts as an answer.
  auto visit = [&](List* list) {
    std::unique_ptr<List> owned(list);
    if (!owned) return false;
    for (const VekBaseUnknown_var& cell : *owned)
      if (VekGeometry_var geometry = cell) action(geometry);
    return true;
  };
  List *faces = nullptr, *edges = nullptr;
  if (SUCCEEDED(persistent ? item->GetProvFacesList(&faces, 0) : item->GetTemporaryProvFaceList(&faces)))
    visit(faces);
  // The edge list alone decides about the vertex: an item that has faces but no edge list still
  // goes on to it.
  if (SUCCEEDED(persistent ? item->GetProvEdgesList(&edges, 0) : item->GetTemporaryProvEdgeList(&edges)) &&
      visit(edges))
    return;
  VekVertex_var vertex;
  HRESULT rc = persistent ? item->GetPersistentProvVertex(vertex, 0) : item->GetTemporaryProvVertex(vertex);
  if (SUCCEEDED(rc) && vertex) action(VekGeometry_var(vertex));
}

// ---- Storing and removing ----

void VekHlrView::StoreAllProvenance(VekIDrawItem* item) {
  // The results can be ignored, because a table that is not built answers E_FAIL and needs nothing
  // yet.
  StoreRepInstanceProvenanceAssoc(item);
  StorePersistentGeomProvenanceAssoc(item);
  StoreTemporaryGeomProvenanceAssoc(item);
  StorePersistentBodyProvenanceAssoc(item);
  StoreTemporaryBodyProvenanceAssoc(item);
  StoreFeatureProvenanceAssoc(item);
}

HRESULT VekHlrView::StoreRepInstanceProvenanceAssoc(VekIDrawItem* item) {
  if (HRESULT rc = Check(byRepInstance_, item); FAILED(rc)) return rc;
  return StaysOut(item) ? E_FAIL : Store(byRepInstance_, OccurrenceOf(item), item);
}
HRESULT VekHlrView::RemoveRepInstanceProvenanceAssoc(VekIDrawItem* item) {
  if (HRESULT rc = Check(byRepInstance_, item); FAILED(rc)) return rc;
  // Does not ask StaysOut, so an item whose flag was set after it was stored is still taken out.
  return Drop(byRepInstance_, OccurrenceOf(item), item);
}

HRESULT VekHlrView::StorePersistentGeomProvenanceAssoc(VekGeometry* geometry, VekIDrawItem* item) {
  return byPersistentGeometry_ ? byPersistentGeometry_->Add(geometry, item) : E_FAIL;
}
HRESULT VekHlrView::StoreTemporaryGeomProvenanceAssoc(VekGeometry* geometry, VekIDrawItem* item) {
  return byTemporaryGeometry_ ? byTemporaryGeometry_->Add(geometry, item) : E_FAIL;
}
HRESULT VekHlrView::StorePersistentGeomProvenanceAssoc(VekIDrawItem* item) {
  if (HRESULT rc = Check(byPersistentGeometry_, item); FAILED(rc)) return rc;
  ForEachGeometry(item, true, [&](const VekGeometry_var& cell) { byPersistentGeometry_->Add(cell, item); });
  return S_OK;
}
HRESULT VekHlrView::StoreTemporaryGeomProvenanceAssoc(VekIDrawItem* item) {
  if (HRESULT rc = Check(byTemporaryGeometry_, item); FAILED(rc)) return rc;
  ForEachGeometry(item, false, [&](const VekGeometry_var& cell) { byTemporaryGeometry_->Add(cell, item); });
  return S_OK;
}
// Asks the item for its geometry as it is now. It must be called before the item's links to 3D
// change, or entries under the former cells are left behind.
HRESULT VekHlrView::RemovePersistentGeomProvenanceAssoc(VekIDrawItem* item) {
  if (HRESULT rc = Check(byPersistentGeometry_, item); FAILED(rc)) return rc;
  ForEachGeometry(item, true,
                  [&](const VekGeometry_var& cell) { byPersistentGeometry_->Remove(cell, item); });
  return S_OK;
}
HRESULT VekHlrView::RemoveTemporaryGeomProvenanceAssoc(VekIDrawItem* item) {
  if (HRESULT rc = Check(byTemporaryGeometry_, item); FAILED(rc)) return rc;
  ForEachGeometry(item, false,
                  [&](const VekGeometry_var& cell) { byTemporaryGeometry_->Remove(cell, item); });
  return S_OK;
}

// Makes the Store and Remove pair for kinds where an item has a single object, found by the
// function ObjectOf. Geometry needs ForEachGeometry and the representation instance needs
// StaysOut, so these are written out above.
#define ASSOCIATION(Kind, table, ObjectOf)                                \
  HRESULT VekHlrView::Store##Kind##ProvenanceAssoc(VekIDrawItem* item) {  \
    HRESULT rc = Check(table, item);                                      \
    return FAILED(rc) ? rc : Store(table, ObjectOf(item), item);          \
  }                                                                       \
  HRESULT VekHlrView::Remove##Kind##ProvenanceAssoc(VekIDrawItem* item) { \
    HRESULT rc = Check(table, item);                                      \
    return FAILED(rc) ? rc : Drop(table, ObjectOf(item), item);           \
  }
ASSOCIATION(PersistentBody, byPersistentBody_, PersistentBody)
ASSOCIATION(TemporaryBody, byTemporaryBody_, TemporaryBody)
ASSOCIATION(Feature, byFeature_, Feature3D)
#undef ASSOCIATION

// ---- Building ----

HRESULT VekHlrView::_InitializeRepProvenanceBuffer() {
  if (byRepInstance_) return S_FALSE;
  // A view that is a result gets no tables: its items are found through the stabilizers in
  // results_. Tables from before it became one are dropped.
  if (SUCCEEDED(IsAResultHRV())) {
    RemoveHashTable(1);
    return E_FAIL;
  }
  // The table is assigned before the loop because StoreRepInstanceProvenanceAssoc writes to the
  // member. Without generated geometry it stays empty, and the answer is still S_OK.
  byRepInstance_ = std::make_unique<VekEdgeProvenanceTable>(VekDrawEdgeProv::HashKeyVekRepInstanceProv,
                                                            VekDrawEdgeProv::CompareVekRepInstanceProv,
                                                            GetNbSeenRepInstances());
  if (VekISpecAttribute_var geometry = GetAttribute("GeneratedGeometry"))
    for (const VekBaseUnknown_var& item : geometry->ListComponents(VekIDrawItem::ClassName()))
      StoreRepInstanceProvenanceAssoc(VekIDrawItem_var(item));
  return S_OK;
}

// The geometry in which the items of one representation find their faces and edges again; null when it cannot
// be had.
static VekGeoFactory_var LoadedGeometryOf(VekBaseUnknown* occurrence) {
  PLMIOmbVirtualObjectDescriptor_var descriptor = occurrence;
  VekBaseUnknown_var instance, data;
  if (!descriptor || FAILED(descriptor->GetRepInstance(instance.Receive()))) return nullptr;
  // An error of this type is traced and becomes null, so one representation without a document
  // costs its own items their entries, while the rest are still entered.
  try {
    VekDftRepManagementToolbox::GetRepresentationReferenceData(VekIPrdRepInstance_var(instance),
                                                               data.Receive());
    VekILinkableObject_var linkable = data;
    VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
    if (!document || !(document->IsAKindOf("VekPart") || document->IsAKindOf("VekShape"))) return nullptr;
    VekIContainerOfDocument_var containers = document;
    return containers ? VekGeoFactory_var(containers->GetResultContainer()) : nullptr;
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN(
        "GEN_DRW_ERR : VekHlrView::_InitializeZulProvenanceBuffers -----> catch error, there is no document "
        "for the "
        "pointed rep");
    return nullptr;
  }
}

HRESULT VekHlrView::_InitializeZulProvenanceBuffers() {
  if (byPersistentGeometry_ && byTemporaryGeometry_ && byPersistentBody_ && byTemporaryBody_) return S_FALSE;
  if (SUCCEEDED(IsAResultHRV())) {
    RemoveHashTable(1);
    return E_FAIL;
  }
  // Clears a partly present set but keeps byRepInstance_, which the filling goes through.
  // byFeature_ goes too and is built again by the next search from a feature.
  RemoveHashTable(0);
  _InitializeRepProvenanceBuffer();
  if (!byRepInstance_) return E_FAIL;

  VekISpecAttribute_var geometry = GetAttribute("GeneratedGeometry");
  int size = geometry ? geometry->GetListSize() : kFew;
  byPersistentGeometry_ = NewGeometryTable(size);
  byPersistentBody_ = NewBodyTable(size);
  byTemporaryGeometry_ = NewGeometryTable(kFew);
  byTemporaryBody_ = NewBodyTable(kFew);
  buffering_ = true;
  struct Filling {  // half-filled tables must not pass for complete ones
    VekHlrView& view;
    bool complete = false;
    ~Filling() {
      view.buffering_ = false;
      if (!complete) view.RemoveHashTable(0);
    }
  } filling{*this};
  // Goes by representation so that the factory is fetched once and serves its items, rather than
  // once for each item.
  for (int i = 0; i < byRepInstance_->Size(); ++i) {
    VekDrawEdgeProv& representation = *byRepInstance_->Get(i);
    VekGeoFactory_var factory =
        representation.Items().Size() ? LoadedGeometryOf(representation.KeyObject()) : VekGeoFactory_var();
    // Representations without loaded geometry are passed over, and the tables still count as
    // complete. Their items are found through byRepInstance_, but not by cell unless they are
    // stored singly later.
    if (!factory) continue;
    for (const VekIDrawItem_var& item : representation.Items().ToList()) {
      // Has to precede the stores: they ask the item for its geometry, which it finds again
      // through this factory.
      item->InitProvFaces(factory);
      StorePersistentBodyProvenanceAssoc(item);
      StorePersistentGeomProvenanceAssoc(item);
      StoreTemporaryBodyProvenanceAssoc(item);
      StoreTemporaryGeomProvenanceAssoc(item);
    }
  }
  filling.complete = true;
  return S_OK;
}

HRESULT VekHlrView::_InitFeatureProvenanceTable() {
  if (byFeature_) return E_FAIL;
  Items items = GetDrawItemList();
  // The extra kFew leaves room for items that enter themselves later: with 90 items the table is
  // made for 100.
  byFeature_ = NewBodyTable(items.Size() + kFew);
  for (const VekIDrawItem_var& item : items) StoreFeatureProvenanceAssoc(item);
  return S_OK;
}

HRESULT VekHlrView::RemoveHashTable(int all) {
  // Lists sorted from the tables must go with them: their revision was a sum over tables that are
  // about to vanish and says nothing about new ones.
  instanceItems_ = {};
  if (all) byRepInstance_.reset();
  byPersistentGeometry_.reset();
  byTemporaryGeometry_.reset();
  byPersistentBody_.reset();
  byTemporaryBody_.reset();
  byFeature_.reset();
  colorTable_ = kUndecided;
  return S_OK;
}
// On an ordinary view the tables are kept, so that searches in a row share them.
void VekHlrView::InitSearch(int) {
  if (SUCCEEDED(IsAResultHRV())) RemoveHashTable(1);
}

// ---- Provenance informations: one for each feature ----

HRESULT VekHlrView::GetProvenanceBySpecObject(const VekISpecObject_var& feature,
                                              VekIDftGenProvenanceInfoInternal_var& info) {
  if (!feature) return E_INVALIDARG;
  // The features are compared one after another; an information that cannot name its feature is
  // passed over.
  for (const VekIDftGenProvenanceInfoInternal_var& known : provenanceInfos_) {
    VekISpecObject_var object;
    if (FAILED(known->GetProvenanceObject(object)) || !feature->IsEqual(object)) continue;
    info = known;
    return S_OK;
  }
  VekIDrwHLREltFactory_var factory = GetImpl(0);
  VekIDftGenProvenanceInfoInternal_var made =
      factory ? factory->CreateProvenanceInfo(feature) : VekIDftGenProvenanceInfoInternal_var();
  if (!made) return E_FAIL;
  // Kept in the list, so the next call for this feature finds it instead of making a second one.
  provenanceInfos_.Append(made);
  info = made;
  return S_OK;
}
// Adds to what the caller's list already holds, and fails if there is nothing to add.
HRESULT VekHlrView::GetAllProvenanceInfo(VekListValVekIDftGenProvenanceInfoInternal_var& infos) {
  if (!provenanceInfos_.Size()) return E_FAIL;
  infos.Append(provenanceInfos_);
  return S_OK;
}

// ---- Searches ----

namespace {

bool IsInContext(VekIDrawItem* item, VekIDftLinkableObject* context) {
  if (!context) return true;
  VekIDftLinkableObject_var instance;
  return SUCCEEDED(item->GetRepInstance(instance.Receive())) && instance &&
         SUCCEEDED(context->Compare(instance));
}
using ItemList = VekListValVekIDrawItem_var;
ItemList InContext(const ItemList& items, VekIDftLinkableObject* context) {
  ItemList found;
  for (const VekIDrawItem_var& item : items)
    if (IsInContext(item, context)) found.Append(item);
  return found;
}
// Compares with what items held on entry, not with what was added since; Locate gives 0 for an
// absent item. With a, b in items and b, c, c in further, b is found at 1 and left out, while c is
// appended twice: the second c is found at 3, beyond known = 2.
void AppendNew(ItemList& items, const ItemList& further) {
  int known = items.Size();
  for (const VekIDrawItem_var& item : further)
    if (int position = items.Locate(item); position == 0 || position > known) items.Append(item);
}
// The caller owns the list; null stands for nothing found.
ItemList* NewListOrNull(ItemList items) {
  return items.Size() ? new ItemList(std::move(items)) : nullptr;
}

}  // namespace

VekHlrView::Items VekHlrView::FromGeometry(VekGeometry* geometry) {
  _InitializeZulProvenanceBuffers();
  if (!byPersistentGeometry_ || !byTemporaryGeometry_) return {};
  Items items = byPersistentGeometry_->ItemsOf(geometry);
  AppendNew(items, byTemporaryGeometry_->ItemsOf(geometry));
  return items;
}

// Items that come from all of the geometries at once.
static ItemList Common(std::vector<ItemList> candidates) {
  // The shortest list comes first, because a common item must be in it: with lists of 500, 3 and
  // 40 items just 3 are looked for in the others. front() needs at least one list, which the
  // caller sees to.
  std::sort(candidates.begin(), candidates.end(),
            [](const ItemList& a, const ItemList& b) { return a.Size() < b.Size(); });
  ItemList common;
  for (const VekIDrawItem_var& item : candidates.front())
    if (std::all_of(candidates.begin() + 1, candidates.end(),
                    [&](const ItemList& list) { return list.Locate(item); }))
      common.Append(item);
  return common;
}

static ItemList FromStabilizer(VekIDftHRVStabilizer& stabilizer, const std::vector<int>& tags, bool all,
                               VekIDftLinkableObject* context) {
  VekIDftLinkableObject_var instance;
  // With a context, a stabilizer counts if its instance equals the context or compares as S_OK;
  // one without an instance drops out.
  if (context && (FAILED(stabilizer.GetRepInstance(instance.Receive())) || !instance ||
                  !(context->IsEqual(instance) || context->Compare(instance) == S_OK)))
    return {};
  if (all) return stabilizer.GetDrawItems();
  ItemList items;
  for (int tag : tags) items.Append(stabilizer.GetDrawItemsOfTag(tag));
  return items;
}

VekHlrView::Items VekHlrView::SearchListDrawItem(VekListPtrVekGeometry* geometries,
                                                 const VekIDftLinkableObject_var& context) {
  if (!geometries && !context) return {};
  // A result has no tables: the geometries are turned into persistent tags, by which the
  // stabilizers give their items. An item of one tag is enough here, whereas the tables below keep
  // items common to the geometries.
  if (SUCCEEDED(IsAResultHRV())) {
    if (!IsResultUpToDate(GetImpl(0))) return {};
    std::vector<int> tags;
    if (geometries)
      for (VekGeometry* geometry : *geometries)
        if (geometry) tags.push_back(static_cast<int>(geometry->GetPersistentTag()));
    // unique removes neighbours only, so the tags are sorted first: 7, 3, 7 becomes 3, 7, and the
    // items of tag 7 are not appended twice.
    std::sort(tags.begin(), tags.end());
    tags.erase(std::unique(tags.begin(), tags.end()), tags.end());
    Items items;
    // No tags, be it for want of a list or because it holds just null pointers, asks for the items
    // of the whole stabilizer.
    for (const VekBaseUnknown_var& stabilizer : results_.GetOthers(VekIDftHRVStabilizer::ClassName()))
      items.Append(FromStabilizer(*VekIDftHRVStabilizer_var(stabilizer), tags, tags.empty(), context));
    return items;
  }
  // With a context alone the representation table is enough, and the geometry tables need not be
  // built.
  if (!geometries) {
    _InitializeRepProvenanceBuffer();
    return byRepInstance_ ? byRepInstance_->ItemsOf(VekOccurrenceOf(context)) : Items();
  }
  // An empty optional means that the tables shall answer; an empty list inside it is already the
  // answer.
  if (context && geometries->Size() == 1 && (*geometries)[1])
    if (std::optional<Items> items = FromInstance((*geometries)[1], context)) return *items;
  std::vector<Items> candidates;
  for (VekGeometry* geometry : *geometries) candidates.push_back(FromGeometry(geometry));
  return candidates.empty() ? Items() : InContext(Common(std::move(candidates)), context);
}

// Whoever looks for the edges of one face of an instance mostly looks for those of its other faces next. A
// face of a bolt that stands in a view a thousand times has a thousand times its edges, so those of the one
// bolt are sorted by face. Nothing when the tables answer faster.
std::optional<VekHlrView::Items> VekHlrView::FromInstance(VekGeometry* geometry,
                                                          const VekIDftLinkableObject_var& instance) {
  _InitializeZulProvenanceBuffers();
  _InitializeRepProvenanceBuffer();
  if (!byRepInstance_ || !byPersistentGeometry_ || !byTemporaryGeometry_) return std::nullopt;
  const VekBaseUnknown_var occurrence = VekOccurrenceOf(instance);
  const unsigned revision = byRepInstance_->GetRevision() + byPersistentGeometry_->GetRevision() +
                            byTemporaryGeometry_->GetRevision();
  InstanceItems& known = instanceItems_;
  if (!occurrence) return std::nullopt;
  if (known.occurrence != occurrence || known.revision != revision) {
    // Remembered before the test below: if the tables answer this question, the next one about the
    // same instance and revision skips the test and gets the items sorted.
    known = {occurrence, revision, false, {}};
    VekDrawEdgeProv *ofInstance = byRepInstance_->Find(occurrence),
                    *ofFace = byPersistentGeometry_->Find(geometry);
    // Sorting pays when the instance has fewer items than the face: 36 against 2000 goes on, 36
    // against 30 is left to the tables.
    if (!ofInstance || !ofFace || ofInstance->Items().Size() >= ofFace->Items().Size()) return std::nullopt;
  }
  if (!known.isSorted) SortByGeometry(known);
  auto found = known.ofGeometry.find(geometry->GetImpl(0));
  // A cell without a list gives an empty answer, not nullopt: the items of the instance were
  // sorted, and none comes from it.
  return found == known.ofGeometry.end() ? Items() : found->second;
}

void VekHlrView::SortByGeometry(InstanceItems& instance) {
  // Set first, so an instance without an entry is not tried again for the same revision.
  instance.isSorted = true;
  VekDrawEdgeProv* key = byRepInstance_->Find(instance.occurrence);
  if (!key) return;
  for (const VekIDrawItem_var& item : key->Items().ToList())
    for (bool persistent : {true, false})
      ForEachGeometry(item, persistent, [&](const VekGeometry_var& cell) {
        Items& items = instance.ofGeometry[cell->GetImpl(0)];
        // An item can meet the same cell twice, as persistent and as temporary geometry. Since the
        // items are handled one after another, its earlier mention can be just the last in the
        // list, and Size() is the position of that last one.
        if (!items.Size() || items[items.Size()] != item) items.Append(item);
      });
}

VekHlrView::Items VekHlrView::SearchListDrawItemFromBody(const VekBody_var& body,
                                                         const VekIDftLinkableObject_var& context) {
  if (!body || SUCCEEDED(IsAResultHRV())) return {};
  _InitializeZulProvenanceBuffers();
  if (!byPersistentBody_ || !byTemporaryBody_) return {};
  Items items = byPersistentBody_->ItemsOf(body);
  AppendNew(items, byTemporaryBody_->ItemsOf(body));
  return InContext(items, context);
}

VekHlrView::Items VekHlrView::SearchListDrawItemFromFBRep(const VekBaseUnknown_var& element,
                                                          const VekBaseUnknown_var&,
                                                          const VekBaseUnknown_var&) {
  Items items;
  VekListPtrVekFace faces;
  if (SUCCEEDED(IsAResultHRV()) || FAILED(VekCntrTopoUtilities::GetFacesFromElem(element, 0, faces)))
    return items;
  // An item between two of the faces comes up twice and is taken once, as AppendNew finds it in
  // the list. Coming from one of the faces is enough here.
  for (VekFace* face : faces) AppendNew(items, FromGeometry(face));
  return items;
}

// A product may show the cell through several representations.
static ItemList FromCell(VekHlrView& view, VekGeometry* cell, const VekIPrdObject_var& product) {
  ItemList items;
  if (!cell) return items;
  VekListPtrVekGeometry cells = {cell};
  // No product means no context: the items of the cell count whatever instance they belong to.
  if (!product) return view.SearchListDrawItem(&cells, nullptr);
  VekListValVekIDftLinkableObject_var representations;
  VekDftGenNavigationServices::GetFavoriteRepInstancesFromPrdObject(product, representations,
                                                                    vekDftGenRepPolicy(0));
  for (const VekIDftLinkableObject_var& representation : representations)
    items.Append(view.SearchListDrawItem(&cells, representation));
  return items;
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromFace(const VekFace_var& face,
                                                         const VekIProduct_var& product) {
  return FromCell(*this, face, product);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromEdge(const VekEdge_var& edge,
                                                         const VekIProduct_var& product) {
  return FromCell(*this, edge, product);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromVertex(const VekVertex_var& vertex,
                                                           const VekIProduct_var& product) {
  return FromCell(*this, vertex, product);
}

VekHlrView::Items* VekHlrView::SearchListDrawItemFromFeature(const VekISpecObject_var& feature) {
  if (!feature) return nullptr;
  // Built at the first question; after the call the table exists, so it can be dereferenced below.
  if (!byFeature_) _InitFeatureProvenanceTable();
  return NewListOrNull(byFeature_->ItemsOf(feature));
}

// Items point at the stabilizer of the thread that they draw.
VekHlrView::Items* VekHlrView::SearchListDrawItemFromThreadStabilizer(const VekISpecObject_var& stabilizer) {
  VekISpecAttrAccess_var access = stabilizer;
  VekListValVekBaseUnknown_var pointing;
  Items items;
  if (access && SUCCEEDED(access->ListPointingObjects(VekIEarlySpec::ClassName(), pointing)))
    for (const VekBaseUnknown_var& object : pointing)
      if (VekIDrawItem_var item = object) items.Append(item);
  return NewListOrNull(std::move(items));
}

// ---- The same for items that others hide ----

VekHlrView::Items VekHlrView::SearchListOccludedDrawItem(VekGeometry* geometry,
                                                         const VekIDftLinkableObject_var& context) {
  if (!geometry || SUCCEEDED(IsAResultHRV())) return {};
  // Hidden items have tables of their own, which are tested after the call because they may still
  // be missing.
  InitOccludedTables();
  return occludedByGeometry_ ? InContext(occludedByGeometry_->ItemsOf(geometry), context) : Items();
}
VekHlrView::Items VekHlrView::SearchListOccludedDrawItemFromFeature(
    const VekISpecObject_var& feature, const VekIDftLinkableObject_var& context) {
  if (!feature || SUCCEEDED(IsAResultHRV())) return {};
  InitOccludedTables();
  return occludedByFeature_ ? InContext(occludedByFeature_->ItemsOf(feature), context) : Items();
}
VekHlrView::Items VekHlrView::SearchListOccludedAndVisibleDrawItem(VekGeometry* geometry,
                                                                   const VekIDftLinkableObject_var& context) {
  // Hidden items come first, then the visible ones. On a result just the second part can bring
  // something.
  Items items = SearchListOccludedDrawItem(geometry, context);
  VekListPtrVekGeometry geometries = {geometry};
  // The guard keeps a null pointer out of the list that SearchListDrawItem walks.
  if (geometry) items.Append(SearchListDrawItem(&geometries, context));
  return items;
}
