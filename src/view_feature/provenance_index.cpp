/*
 * Answers which drawing items come from a given instance, face, edge, body or feature, by way of
 * hash tables that are filled on the first search that needs them. The geometry and body tables
 * are filled by walking the instance table, so that one has to stand first. Items that enter or
 * leave later touch only tables that already exist, since a later build collects the rest by
 * itself. Hidden items are kept apart in their own index until they are settled, and the last
 * searched instance has its items remembered by face and edge for as long as the table revisions
 * stay the same.
 */
#include "view_feature/provenance_index.h"

#include <functional>
#include <unordered_set>

#include "early_items/edge_item.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/products/occurrences.h"
#include "startup/traces.h"
#include "view_feature/result_lists.h"

using Items = ProvenanceIndex::Items;

// Gives an empty handle for a null link or when the link yields no object in context, so callers
// test the result instead of a return code.
VekBaseUnknown_var VekOccurrenceOf(VekIDftLinkableObject* link) {
  VekBaseUnknown_var occurrence;
  if (link) link->GetObjectInContext(VekBaseUnknown::ClassId(), occurrence.ReceiveAny());
  return occurrence;
}

// ---- What an item comes from ----

namespace {

// Faces and edges; of an item that knows no edges the single geometry that it comes from.
template <class Action>
void ForEachGeometry(VekIDrawItem* item, bool persistent, Action action) {
  using List = VekIDrawItem::Objects;
  auto visit = [&](List* list) {
    // The item hands over a list that the caller must delete; taking it here frees it on each way
    // out, also when `action` throws.
    std::unique_ptr<List> owned(list);
    if (!owned) return false;
    for (const VekBaseUnknown_var& cell : *owned)
      if (VekGeometry_var geometry = cell) action(geometry);
    // True means that a list came back, even an empty one, and that alone keeps the vertex below
    // from being asked for.
    return true;
  };
  List *faces = nullptr, *edges = nullptr;
  if (SUCCEEDED(persistent ? item->GetProvFacesList(&faces, 0) : item->GetTemporaryProvFaceList(&faces)))
    visit(faces);
  if (SUCCEEDED(persistent ? item->GetProvEdgesList(&edges, 0) : item->GetTemporaryProvEdgeList(&edges)) &&
      visit(edges))
    return;
  // Reached only when no edge list was had. Faces may have been visited by then, so an item can
  // report both its faces and a vertex.
  VekVertex_var vertex;
  HRESULT rc = persistent ? item->GetPersistentProvVertex(vertex, 0) : item->GetTemporaryProvVertex(vertex);
  if (SUCCEEDED(rc) && vertex) action(VekGeometry_var(vertex));
}

VekBaseUnknown_var InstanceOf(VekIDrawItem* item) {
  VekIDftLinkableObject_var instance;
  return SUCCEEDED(item->GetRepInstance(instance.Receive())) ? VekOccurrenceOf(instance)
                                                             : VekBaseUnknown_var();
}
VekBody_var BodyOf(VekIDrawItem* item, bool persistent) {
  VekBody_var body;
  HRESULT rc = persistent ? item->GetPersistentProvBody(body, 0, 0) : item->GetTemporaryProvBody(body);
  return SUCCEEDED(rc) ? body : VekBody_var();
}
VekISpecObject_var FeatureOf(VekIDrawItem* item) {
  VekISpecObject_var feature;
  return SUCCEEDED(item->Get3DFeature(feature.Receive(), 0)) ? feature : VekISpecObject_var();
}

template <class Action>
void ForEachObject(Source source, VekIDrawItem* item, Action action) {
  // Sources with a single object skip an empty one here, so no table gets an entry for a null key
  // by this way.
  auto actOn = [&](const auto& object) {
    if (object) action(object);
  };
  switch (source) {
    case Source::kInstance:
      return actOn(InstanceOf(item));
    case Source::kPersistentGeometry:
      return ForEachGeometry(item, true, action);
    case Source::kTemporaryGeometry:
      return ForEachGeometry(item, false, action);
    case Source::kPersistentBody:
      return actOn(BodyOf(item, true));
    case Source::kTemporaryBody:
      return actOn(BodyOf(item, false));
    case Source::kFeature:
      return actOn(FeatureOf(item));
  }
}

// Adding to and removing from all tables walk this list. A new source has to be entered here as
// well as in the switches of ForEachObject and GetTable.
constexpr Source kAll[] = {Source::kInstance,       Source::kPersistentGeometry, Source::kTemporaryGeometry,
                           Source::kPersistentBody, Source::kTemporaryBody,      Source::kFeature};

// Whether it was made as an item that others hide.
bool IsCovered(VekIDrawItem* item) {
  // An item whose implementation is of another kind gives null in the cast and counts as not
  // covered.
  auto* edge = VekSysDynamicCast<VekEarlyGenItemExt>(item->GetImpl(1));
  return edge && edge->IsGenerationFlagSet();
}

}  // namespace

// ---- Items enter and leave ----

ItemsByObject* ProvenanceIndex::GetTable(Source source) const {
  // Null stands for a table that is not built yet. Add and Remove turn that into E_FAIL, while
  // AddToAll passes over it.
  switch (source) {
    case Source::kInstance:
      return instances_.get();
    case Source::kPersistentGeometry:
      return persistentGeometry_.get();
    case Source::kTemporaryGeometry:
      return temporaryGeometry_.get();
    case Source::kPersistentBody:
      return persistentBodies_.get();
    case Source::kTemporaryBody:
      return temporaryBodies_.get();
    case Source::kFeature:
      return features_.get();
  }
  return nullptr;
}

HRESULT ProvenanceIndex::Add(Source source, VekIDrawItem* item) {
  ItemsByObject* table = GetTable(source);
  if (!table) return E_FAIL;
  if (!item) return E_INVALIDARG;
  if (source == Source::kInstance && IsCovered(item)) return E_FAIL;  // it enters when it is kept
  Enter(*table, source, item);
  return S_OK;
}
// One item may be entered under many objects: an item with two faces and one edge gets three
// entries in a geometry table. Unlike Add, this does not ask whether the item is covered.
void ProvenanceIndex::Enter(ItemsByObject& table, Source source, VekIDrawItem* item) {
  ForEachObject(source, item, [&](VekBaseUnknown* object) { table.Add(object, item); });
}
HRESULT ProvenanceIndex::Remove(Source source, VekIDrawItem* item) {
  ItemsByObject* table = GetTable(source);
  if (!table) return E_FAIL;
  if (!item) return E_INVALIDARG;
  // The item is asked again for its objects, so it must still report the ones it was entered
  // under; entries under other objects would stay behind.
  ForEachObject(source, item, [&](VekBaseUnknown* object) { table->Remove(object, item); });
  return S_OK;
}
HRESULT ProvenanceIndex::Add(Source source, VekGeometry* geometry, VekIDrawItem* item) {
  ItemsByObject* table = GetTable(source);
  if (!table) return E_FAIL;
  if (!geometry || !item) return E_INVALIDARG;
  // Enters the pair as given, for a caller that knows the geometry already; the item is not asked
  // for its own.
  table->Add(geometry, item);
  return S_OK;
}

void ProvenanceIndex::AddToAll(VekIDrawItem* item) {
  // Goes through Enter and not Add, because Add would turn away from the instance table an item
  // that was made as covered, even after it has been kept.
  for (Source source : kAll)
    if (ItemsByObject* table = GetTable(source)) Enter(*table, source, item);
}
void ProvenanceIndex::RemoveFromAll(VekIDrawItem* item) {
  for (Source source : kAll) Remove(source, item);
}

// ---- Tables ----

static constexpr int kFew = 10;

static std::unique_ptr<VekEdgeProvenanceTable> NewGeometryTable(int size) {
  return std::make_unique<VekEdgeProvenanceTable>(VekDrawEdgeProv::HashKeyVekDrawEdgeProv,
                                                  VekDrawEdgeProv::CompareVekDrawEdgeProv, size);
}
static std::unique_ptr<VekBodyProvenanceTable> NewBodyTable(int size) {
  return std::make_unique<VekBodyProvenanceTable>(VekDrawBodyProv::HashKeyVekDrawBodyProv,
                                                  VekDrawBodyProv::CompareVekDrawBodyProv, size);
}

// A raster result has no provenance tables: those that exist are dropped, and the searches that
// need them then find a null table and return nothing.
bool ProvenanceIndex::RefuseRaster() {
  if (!results_.IsRaster()) return false;
  Clear(true);
  return true;
}

HRESULT ProvenanceIndex::BuildInstances() {
  if (instances_) return S_FALSE;
  if (RefuseRaster()) return E_FAIL;
  // Same table class as for faces and edges, but with the hash and comparison for instances; the
  // two kinds of keys must not be mixed in one table.
  instances_ = std::make_unique<VekEdgeProvenanceTable>(VekDrawEdgeProv::HashKeyVekRepInstanceProv,
                                                        VekDrawEdgeProv::CompareVekRepInstanceProv, kFew);
  // What counts is whether the item is occluded now, not how it was made, so a covered item that
  // has since been kept gets in.
  for (const VekIDrawItem_var& item : results_.GetItemsInDrawing())
    if (!results_.IsOccluded(item)) Enter(*instances_, Source::kInstance, item);
  return S_OK;
}

// In which the items of one representation find their faces and edges again; null when it cannot be had.
static VekDocument* LoadedDocumentOf(VekBaseUnknown* occurrence) {
  PLMIOmbVirtualObjectDescriptor_var descriptor = occurrence;
  VekBaseUnknown_var instance, data;
  if (!descriptor || FAILED(descriptor->GetRepInstance(instance.Receive()))) return nullptr;
  // A failure to reach the representation counts as having no document. The build then passes over
  // this instance and goes on with the others.
  try {
    VekDftRepManagementToolbox::GetRepresentationReferenceData(VekIPrdRepInstance_var(instance),
                                                               data.Receive());
    VekILinkableObject_var linkable = data;
    return linkable ? linkable->GetDocument() : nullptr;
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN(
        "GEN_DRW_ERR : VekHlrView::_InitializeZulProvenanceBuffers -----> catch error, there is no document "
        "for the pointed rep");
    return nullptr;
  }
}

// How items read their cells from the document of their part. Nothing when it holds none.
static std::function<void(VekIDrawItem&)> ReaderOfCells(VekDocument* document) {
  if (!document) return {};
  // Older models are read through their root container and need no factory, so they are sorted out
  // before the document type is looked at.
  if (IsOlderModel(*document))
    return [document, container = GetRootContainerOf(document)](VekIDrawItem& item) {
      item.InitProvFaces(document, container);
    };
  // Other document types leave the factory empty, and the empty function returned below tells the
  // caller to skip the instance.
  const VekGeoFactory_var factory = document->IsAKindOf("VekPart") || document->IsAKindOf("VekShape")
                                        ? GetFactoryOf(document)
                                        : VekGeoFactory_var();
  if (!factory) return {};
  return [factory](VekIDrawItem& item) { item.InitProvFaces(factory); };
}

HRESULT ProvenanceIndex::BuildGeometry() {
  if (persistentGeometry_) return S_FALSE;
  if (RefuseRaster()) return E_FAIL;
  // Instances are kept because the loop below walks them. Raster has been refused above, so
  // BuildInstances either finds its table or makes it, and `instances_` is not null from here on.
  Clear(false);
  BuildInstances();

  const int size = results_.CountInDrawing();
  // All four tables must exist before the loop, as Add looks each up and would fail on a missing
  // one.
  persistentGeometry_ = NewGeometryTable(size);
  persistentBodies_ = NewBodyTable(size);
  temporaryGeometry_ = NewGeometryTable(kFew);
  temporaryBodies_ = NewBodyTable(kFew);
  isBuilding_ = true;
  struct Filling {  // half-filled tables must not pass for complete ones
    ProvenanceIndex& index;
    bool isComplete = false;
    // Runs also when an exception leaves the loop. Dropping the tables makes `persistentGeometry_`
    // null again, so the next search builds anew instead of taking S_FALSE for an answer.
    ~Filling() {
      index.isBuilding_ = false;
      if (!isComplete) index.Clear(false);
    }
  } filling{*this};
  for (int i = 0; i < instances_->Size(); ++i) {
    VekDrawEdgeProv& instance = *instances_->Get(i);
    // An entry can be left without items; skipping it saves looking up its document.
    if (!instance.Items().Size()) continue;
    const auto readCells = ReaderOfCells(LoadedDocumentOf(instance.KeyObject()));
    if (!readCells) continue;
    for (const VekIDrawItem_var& item : instance.Items().ToList()) {
      // Cells have to be read first, since Add asks the item for the faces, edges and bodies that
      // this makes known.
      readCells(*item);
      for (Source source : {Source::kPersistentBody, Source::kPersistentGeometry, Source::kTemporaryBody,
                            Source::kTemporaryGeometry})
        Add(source, item);
    }
  }
  filling.isComplete = true;
  return S_OK;
}

HRESULT ProvenanceIndex::BuildFeatures() {
  if (features_) return S_FALSE;
  const Items items = results_.GetItems();
  // The extra room keeps the size above zero for an empty result: no items give 10, 200 items give
  // 210.
  features_ = NewBodyTable(items.Size() + kFew);
  for (const VekIDrawItem_var& item : items) Add(Source::kFeature, item);
  return S_OK;
}

void ProvenanceIndex::Clear(bool alsoInstances) {
  // The remembered sorting goes with the tables it was made from; its revision is a mere sum and
  // could not tell new tables from old ones.
  lastInstance_ = {};
  if (alsoInstances) instances_.reset();
  persistentGeometry_.reset();
  temporaryGeometry_.reset();
  persistentBodies_.reset();
  temporaryBodies_.reset();
  features_.reset();
}

// ---- Searches ----

namespace {

// Asks quickly whether an item is in a list.
class ItemSet {
 public:
  // Compares implementation pointers, so two handles on the same item count as equal. The pointers
  // are not held, so the items must outlive the set.
  explicit ItemSet(const Items& items) {
    for (const VekIDrawItem_var& item : items) objects_.push_back(item->GetImpl(0));
    std::sort(objects_.begin(), objects_.end());
  }
  bool Has(const VekIDrawItem_var& item) const {
    return std::binary_search(objects_.begin(), objects_.end(), item->GetImpl(0));
  }

 private:
  std::vector<VekBaseUnknown*> objects_;
};

void AppendNew(Items& items, const Items& further) {
  if (!further.Size()) return;
  // Taken once, before anything is appended: an item that `further` holds twice would be appended
  // twice.
  const ItemSet known(items);
  for (const VekIDrawItem_var& item : further)
    if (!known.Has(item)) items.Append(item);
}

// Items that are in all of the lists, in the order of the shortest.
Items Common(std::vector<Items> candidates) {
  // Starting from the shortest list keeps the work small: of lists with 40, 3 and 900 items, the 3
  // are tested against the 40, and what is left against the 900. There must be at least one list,
  // which Find sees to.
  std::sort(candidates.begin(), candidates.end(),
            [](const Items& a, const Items& b) { return a.Size() < b.Size(); });
  Items common = std::move(candidates.front());
  for (auto further = candidates.begin() + 1; further != candidates.end() && common.Size(); ++further) {
    const ItemSet others(*further);
    Items both;
    for (const VekIDrawItem_var& item : common)
      if (others.Has(item)) both.Append(item);
    common = std::move(both);
  }
  return common;
}

Items InContext(Items items, VekIDftLinkableObject* context) {
  // Without a context nothing is filtered. With one, items that name no instance are dropped.
  if (!context) return items;
  Items found;
  for (const VekIDrawItem_var& item : items) {
    VekIDftLinkableObject_var instance;
    if (SUCCEEDED(item->GetRepInstance(instance.Receive())) && instance &&
        SUCCEEDED(context->Compare(instance)))
      found.Append(item);
  }
  return found;
}

}  // namespace

Items ProvenanceIndex::FromGeometry(VekGeometry* geometry) {
  BuildGeometry();
  // The temporary table is made and cleared together with this one, so a single test covers both.
  if (!persistentGeometry_) return {};
  Items items = persistentGeometry_->ItemsOf(geometry);
  AppendNew(items, temporaryGeometry_->ItemsOf(geometry));
  return items;
}

Items ProvenanceIndex::Find(const VekListPtrVekGeometry& geometries,
                            const VekIDftLinkableObject_var& context) {
  // Also guards Common, which takes the first list without asking whether there is one.
  if (!geometries.Size()) return {};
  // These lists count from 1. An empty optional means that the short way does not apply and the
  // full search follows, whereas an empty list is already the answer.
  if (context && geometries.Size() == 1 && geometries[1])
    if (std::optional<Items> items = FromInstance(geometries[1], context)) return *items;
  std::vector<Items> candidates;
  for (VekGeometry* geometry : geometries) candidates.push_back(FromGeometry(geometry));
  return InContext(Common(std::move(candidates)), context);
}

// Whoever looks for the edges of one face of an instance mostly looks for those of its other faces next. A
// face of a bolt that stands in a view a thousand times has a thousand times its edges, so those of the one
// bolt are sorted by face, once the tables have gone through as many: whoever deletes edges one by one would
// have them sorted anew for each. Nothing until then.
std::optional<Items> ProvenanceIndex::FromInstance(VekGeometry* geometry,
                                                   const VekIDftLinkableObject_var& instance) {
  BuildGeometry();
  BuildInstances();
  if (!instances_ || !persistentGeometry_) return std::nullopt;
  const VekBaseUnknown_var occurrence = VekOccurrenceOf(instance);
  const unsigned revision =
      instances_->GetRevision() + persistentGeometry_->GetRevision() + temporaryGeometry_->GetRevision();
  if (!occurrence) return std::nullopt;
  InstanceItems& known = lastInstance_;
  // Another instance or any counted change to the tables starts afresh, with nothing passed and
  // nothing sorted.
  if (known.occurrence != occurrence || known.revision != revision)
    known = {occurrence, revision, 0, false, {}};
  if (!known.isSorted) {
    VekDrawEdgeProv *ofInstance = instances_->Find(occurrence), *ofFace = persistentGeometry_->Find(geometry);
    if (!ofInstance) return Items();  // a product: items know its representations only
    if (ofFace) known.passed += ofFace->Items().Size();
    // With 12 items in the instance, a face with 5000 items has them sorted at once. A face with 5
    // gives 5, 10 and 15 over three searches, so the first two go the full way and the third
    // sorts.
    if (known.passed <= ofInstance->Items().Size()) return std::nullopt;
    SortByGeometry(known);
  }
  auto found = known.ofGeometry.find(geometry->GetImpl(0));
  return found == known.ofGeometry.end() ? Items() : found->second;
}

void ProvenanceIndex::SortByGeometry(InstanceItems& instance) {
  instance.isSorted = true;
  for (const VekIDrawItem_var& item : instances_->ItemsOf(instance.occurrence))
    for (bool persistent : {true, false})
      ForEachGeometry(item, persistent, [&](const VekGeometry_var& cell) {
        Items& items = instance.ofGeometry[cell->GetImpl(0)];
        // All cells of one item are handled in a row, so if the item is in the list already it is
        // the last one. A face that is both persistent and temporary source of an item thus lists
        // it once.
        if (!items.Size() || items[items.Size()] != item) items.Append(item);
      });
}

Items ProvenanceIndex::FindFromInstance(const VekIDftLinkableObject_var& instance) {
  // Needs the instance table alone, so no documents are looked up and no cells are read.
  BuildInstances();
  return instances_ ? instances_->ItemsOf(VekOccurrenceOf(instance)) : Items();
}

Items ProvenanceIndex::FindFromBody(const VekBody_var& body, const VekIDftLinkableObject_var& context) {
  BuildGeometry();
  if (!persistentBodies_) return {};
  Items items = persistentBodies_->ItemsOf(body);
  AppendNew(items, temporaryBodies_->ItemsOf(body));
  return InContext(std::move(items), context);
}

// Gathers items that come from at least one of the faces, where Find wants them to come from all.
// Each item is listed once, at the place where it was first met.
Items ProvenanceIndex::FindFromFaces(const VekListPtrVekFace& faces) {
  Items items;
  std::unordered_set<VekBaseUnknown*> known;
  for (VekFace* face : faces)
    for (const VekIDrawItem_var& item : FromGeometry(face))
      if (known.insert(item->GetImpl(0)).second) items.Append(item);
  return items;
}

Items ProvenanceIndex::FindFromFeature(const VekISpecObject_var& feature) {
  // This build has no refusal, not even for raster, so the table is there afterwards and needs no
  // test.
  BuildFeatures();
  return features_->ItemsOf(feature);
}

// ---- Items that others hide ----

// Calls `action` with each list that the item belongs to.
template <class Action>
void ProvenanceIndex::ForEachListOfOccluded(VekIDrawItem* item, Action action) {
  const VekISpecObject_var feature = FeatureOf(item);
  // The null key stands for any source: each hidden item is listed under it, which lets
  // FindOccluded give all those of an instance.
  std::vector<VekBaseUnknown*> sources = {nullptr};
  if (feature) sources.push_back(feature->GetImpl(0));
  for (VekFace* face : item->GetProvFaces(0, 0)) sources.push_back(face->GetImpl(0));
  std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(0, 0));
  if (edges)
    for (VekEdge* edge : *edges) sources.push_back(edge->GetImpl(0));

  VekIDftLinkableObject_var instance;
  item->GetRepInstance(instance.Receive());
  // `occluded_` must exist by now. An item with a feature, two faces and one edge has five
  // sources, so with an instance it belongs to ten lists, without one to five.
  ItemsBySource* ofInstance = instance ? &occluded_->ofInstances.FindOrAdd(instance) : nullptr;
  for (VekBaseUnknown* source : sources) {
    action(occluded_->all[source]);
    if (ofInstance) action((*ofInstance)[source]);
  }
}

void ProvenanceIndex::ForgetOccluded() {
  occluded_.reset();
}
void ProvenanceIndex::RemoveOccluded(VekIDrawItem* item) {
  // Without an index there is nothing to take out, as the next FindOccluded collects the hidden
  // items anew.
  if (occluded_ && results_.IsOccluded(item))
    ForEachListOfOccluded(item, [&](auto& items) { items.Remove(item); });
}
bool ProvenanceIndex::SettleOccluded() {
  // The index goes first because it describes the hidden items as they were before settling. Those
  // that are kept then enter the tables that are built, and the result tells whether there were
  // any.
  ForgetOccluded();
  const Items kept = results_.SettleOccluded();
  for (const VekIDrawItem_var& item : kept) AddToAll(item);
  return kept.Size() > 0;
}

Items ProvenanceIndex::FindOccluded(VekBaseUnknown* source, const VekIDftLinkableObject_var& context) {
  // At least one of the two must narrow the search. A source alone looks through all instances, a
  // context alone gives every hidden item of that instance.
  if (!source && !context) return {};
  if (!occluded_) {
    occluded_ = std::make_unique<Occluded>();
    for (const VekIDrawItem_var& item : results_.GetOccluded())
      ForEachListOfOccluded(item, [&](auto& items) { items.Append(item); });
  }
  const ItemsBySource* items = context ? occluded_->ofInstances.Find(context) : &occluded_->all;
  if (!items) return {};
  // Looked up by implementation pointer, the same key under which ForEachListOfOccluded files the
  // items.
  const auto found = items->find(source ? source->GetImpl(0) : nullptr);
  return found == items->end() ? Items() : found->second.ToList();
}
