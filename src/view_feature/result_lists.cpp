/*
 * Holds what a view has drawn in two places: list attributes of the view feature, and lists in
 * memory that Refresh compares with the attribute by count and fills again when they differ. New
 * items and areas go through both, while items that others hide are set aside in memory, although
 * the drawing lists them already. SettleOccluded then deletes them or moves them over to the
 * ordinary items. A raster result is read through its stabilizers instead, which are found by
 * place and searched by the tags of cells.
 */
#include "view_feature/result_lists.h"

#include <map>
#include <set>

#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"

// Items and areas share the first attribute, stabilizers and other objects are in the second.
// ViewUpdate::EmptyResult clears both by the same names, so a change here has to be made there,
// too.
static constexpr char kItems[] = "GeneratedGeometry", kOthers[] = "OtherGeneratedObjects";

VekISpecAttribute_var ResultLists::Attribute(const char* name) const {
  return viewFeature_.GetAttribute(name);
}

// In the drawing, and shown with the view.
void ResultLists::Keep(VekBaseUnknown* object) {
  VekFields(&viewFeature_).AddFeature(kItems, object);
}
// An object that is no feature has no father to ask for and counts as kept. A feature counts as
// kept once it has a father, so that AddItem and AddOccluded do not enter it again.
static bool IsKept(VekBaseUnknown* object) {
  VekISpecObject_var feature = object;
  return !feature || feature->GetFather();
}

// An undo, or a reopened drawing, leaves the attribute alone with what it holds.
void ResultLists::Refresh() {
  VekISpecAttribute_var geometry = Attribute(kItems);
  if (!geometry) return;
  // Hidden items are in the attribute as well, so they belong to the sum. They are counted by
  // their places, as occluded_ still has slots of items that were taken out. With 5 items, 2 areas
  // and 1 hidden item the sum is 8; if an undo leaves 6 in the attribute, both lists are filled
  // again.
  const int known = items_.Size() + shapes_.Size() + static_cast<int>(occludedPlaces_.size());
  if (known == geometry->GetListSize()) return;
  items_.RemoveAll();
  shapes_.RemoveAll();
  for (const VekBaseUnknown_var& object : geometry->ListComponents(VekISpecObject::ClassName())) {
    if (VekIDrawItem_var item = object) {
      // A hidden item must stay out of items_. Otherwise GetItems would answer it, and it would be
      // counted twice above, so that the lists would be filled again with each call.
      if (!IsOccluded(item)) items_.Append(item);
    } else if (VekIDrawShape_var(object)) {
      shapes_.Append(object);
    }
  }
}

void ResultLists::Forget() {
  items_.RemoveAll();
  shapes_.RemoveAll();
}

// ---- Edges and points, areas ----

void ResultLists::AddItem(const VekIDrawItem_var& item) {
  items_.Append(item);
  if (!IsKept(item)) Keep(item);
}
// Changes the memory alone. As long as the attribute still lists the item, the next Refresh brings
// it back as an ordinary one.
void ResultLists::RemoveItem(VekIDrawItem* item) {
  if (!IsOccluded(item)) {
    items_.Remove(item);
    return;
  }
  const auto place = occludedPlaces_.find(item->GetImpl(0));
  // The slot is emptied, not erased, because occludedPlaces_ holds positions in this vector. If
  // the second of three is taken out, the third is still found at position 2.
  occluded_[place->second].item = nullptr;
  occludedPlaces_.erase(place);
}
ResultLists::Items ResultLists::GetItems() {
  if (!IsRaster()) {
    Refresh();
    return items_.ToList();
  }
  Items items;
  for (const VekBaseUnknown_var& stabilizer : GetStabilizers())
    items.Append(VekIDftHRVStabilizer_var(stabilizer)->GetDrawItems());
  return items;
}

// Reads the attribute itself and does without Refresh, so the lists in memory stay as they are.
ResultLists::Items ResultLists::GetItemsInDrawing() const {
  Items items;
  if (VekISpecAttribute_var geometry = Attribute(kItems))
    for (const VekBaseUnknown_var& item : geometry->ListComponents(VekIDrawItem::ClassName()))
      items.Append(VekIDrawItem_var(item));
  return items;
}

int ResultLists::CountInDrawing() const {
  VekISpecAttribute_var geometry = Attribute(kItems);
  return geometry ? geometry->GetListSize() : 0;
}

void ResultLists::AddShape(const VekIDrawShape_var& shape) {
  shapes_.Append(shape);
  Keep(shape);
}
ResultLists::Objects ResultLists::GetShapes() {
  Refresh();
  // The order is turned in a copy, as shapes_ has to stay oldest first for the areas that are
  // appended later.
  Objects shapes = shapes_.ToList();
  std::reverse(shapes.begin(), shapes.end());
  return shapes;
}

ResultLists::Objects ResultLists::GetShapesOfTag(int tag) {
  Objects shapes;
  for (const VekBaseUnknown_var& object : GetShapes()) {
    int own = 0;
    // An area whose tag cannot be read drops out, even for tag 0. Of areas with the tags 4 and 7
    // and one without, 0 gives the first two and 7 just the second.
    if (SUCCEEDED(VekIDrawShape_var(object)->GetHFRTag(own)) && (tag == 0 || own == tag))
      shapes.Append(object);
  }
  return shapes;
}

// ---- Items that others hide ----

void ResultLists::AddOccluded(const VekIDrawItem_var& item) {
  // The size before push_back is the position that the item is about to get, 0 for the first one.
  // The two lines cannot change places.
  occludedPlaces_.emplace(item->GetImpl(0), occluded_.size());
  occluded_.push_back({item, false});
  if (!IsKept(item)) Keep(item);
}
bool ResultLists::PersistOccluded(VekIDrawItem* item) {
  if (!IsOccluded(item)) return false;
  return occluded_[occludedPlaces_.at(item->GetImpl(0))].persists = true;
}
ResultLists::Items ResultLists::GetOccluded() const {
  Items items;
  for (const OccludedItem& occluded : occluded_)
    if (occluded.item) items.Append(occluded.item);
  return items;
}

// Nothing is deleted here. Called before SettleOccluded, it would leave the hidden items in the
// drawing, and the next Refresh would take them for ordinary ones.
void ResultLists::ResetOccluded(bool keepsAll) {
  occluded_.clear();
  occludedPlaces_.clear();
  keepsAllOccluded_ = keepsAll;
}

void ResultLists::Delete(const VekIDrawItem_var& item) {
  VekI2DGeoVisu_var shown = item;
  VekIModelEvents_var events = viewFeature_.GetImpl(0);
  // The display is told first, while the item and its representation still exist. Without a
  // representation there is no event.
  if (shown && events && shown->GiveRep()) {
    VekDelete notification(item);
    events->Dispatch(notification);
  }
  VekISpecObject_var feature = item;
  // An item that has another father, or none, is not removed.
  if (feature && feature->GetFather() == &viewFeature_) LifeCycleObject_var(item)->remove(0);
}

ResultLists::Items ResultLists::SettleOccluded() {
  Items kept;
  occludedPlaces_.clear();
  // The list is taken out before the first deletion. Should a deletion lead back to RemoveItem, it
  // finds neither an old place nor a vector that this loop is walking through.
  for (const OccludedItem& occluded : std::exchange(occluded_, {})) {
    if (!occluded.item) continue;
    if (!keepsAllOccluded_ && !occluded.persists) {
      Delete(occluded.item);
      continue;
    }
    // There is no call of Keep, since AddOccluded has seen to the drawing already. The item just
    // changes from one list in memory to the other, and the sum in Refresh stays right.
    items_.Append(occluded.item);
    kept.Append(occluded.item);
  }
  return kept;
}

// ---- Raster content and pictures ----

bool ResultLists::IsRaster() const {
  // The first object in the list decides, counted from 1. If there is none, or it is no
  // stabilizer, the handle is null and the answer is false.
  return VekIDftHRVStabilizer_var(VekFields(&viewFeature_).GetFeature(kOthers, 1));
}
bool ResultLists::CanReadRaster() const {
  const Objects stabilizers = GetStabilizers();
  return std::all_of(stabilizers.begin(), stabilizers.end(), [](const VekIDftHRVStabilizer_var& stabilizer) {
    // The count serves as a trial of whether the content can be read; the number itself is not
    // used. Without stabilizers the answer is true.
    int lines = 0;
    return SUCCEEDED(stabilizer->GetNbPrimitives(&lines));
  });
}
HRESULT ResultLists::AddStabilizer(VekIDftHRVStabilizer* stabilizer) {
  if (!stabilizer) return E_INVALIDARG;
  VekISpecAttribute_var others = Attribute(kOthers);
  if (!others || !VekISpecObject_var(stabilizer)) return E_FAIL;
  return others->SetSpecObject(stabilizer);
}
ResultLists::Objects ResultLists::GetOthers(const char* interfaceName) const {
  VekISpecAttribute_var others = Attribute(kOthers);
  return others ? others->ListComponents(interfaceName) : Objects();
}

ResultLists::Objects ResultLists::GetStabilizers(VekIProduct* product) const {
  Objects stabilizers = GetOthers(VekIDftHRVStabilizer::ClassName());
  if (!product) return stabilizers;
  Objects ofProduct;
  for (const VekBaseUnknown_var& stabilizer : stabilizers) {
    VekIDftLinkableObject_var link;
    // A stabilizer without a link cannot be assigned to a product, so it is answered only when no
    // product is given.
    if (SUCCEEDED(VekIDftHRVStabilizer_var(stabilizer)->GetRepInstance(link.Receive())) && link &&
        product->IsEqual(link->GetProduct()))
      ofProduct.Append(stabilizer);
  }
  return ofProduct;
}

void ResultLists::SaveRaster() const {
  if (!IsRaster()) return;
  for (const VekBaseUnknown_var& stabilizer : GetStabilizers())
    VekIDftHRVStabilizer_var(stabilizer)->StoreRep();
}

// Whoever asks for the items of one part after the other does not go through those of all others each time.
const ResultLists::Stabilizers* ResultLists::FindStabilizers(VekIDftLinkableObject* place) {
  const VekISpecAttribute_var others = Attribute(kOthers);
  // The table is valid as long as the attribute has the same stamp. Without attribute the stamp is
  // 0, which differs from the initial -1, so the first call fills the table in that case, too.
  if (const int stamp = others ? others->GetStamp() : 0; stamp != stampByPlace_) {
    stabilizersByPlace_.RemoveAll();
    for (const VekIDftHRVStabilizer_var stabilizer : GetStabilizers()) {
      VekIDftLinkableObject_var own;
      if (SUCCEEDED(stabilizer->GetRepInstance(own.Receive())) && own)
        stabilizersByPlace_.FindOrAdd(own).push_back(stabilizer);
    }
    // Set after the table is full: if an error breaks off the loop, the next call starts again.
    stampByPlace_ = stamp;
  }
  return stabilizersByPlace_.Find(place);
}

// Tags of cells by their document, outside of which they say nothing. It is null where nobody knows it.
using CellTags = std::map<VekDocument*, std::set<int>>;

static CellTags ListTags(const VekListPtrVekGeometry& geometries) {
  CellTags tags;
  for (VekGeometry* geometry : geometries) {
    if (!geometry) continue;
    const VekILinkableObject_var stored = geometry;
    std::set<int>& ofDocument = tags[stored ? stored->GetDocument() : nullptr];
    ofDocument.insert(static_cast<int>(geometry->GetPersistentTag()));
    VekListPtrVekEdge edges;
    // For a face with the tag 12 and edges with the tags 31 and 32, the set of its document gets
    // 12, 31 and 32.
    if (VekFace_var face = geometry) face->GetEdges(edges);
    for (VekEdge* edge : edges) ofDocument.insert(static_cast<int>(edge->GetPersistentTag()));
  }
  return tags;
}

// Those that may be cells of what the stabilizer shows.
static std::set<int> SelectTags(const CellTags& tags, VekIDftHRVStabilizer& stabilizer) {
  VekIDftLinkableObject_var place;
  stabilizer.GetRepInstance(place.Receive());
  const VekIPLMNavRepOccurrence_var shown = place ? place->GetRepOccurrence() : nullptr;
  VekDocument* own = shown ? VekDftRepManagementToolbox::GetDocument(shown) : nullptr;
  std::set<int> selected;
  // An unknown document on either side lets the tags pass, as nothing speaks against them. With A
  // for 12, B for 40 and null for 7, a stabilizer of document A gets 7 and 12, and one whose
  // document is unknown gets all three. The set keeps a tag from being asked for twice.
  for (const auto& [document, ofDocument] : tags)
    if (!document || !own || document == own) selected.insert(ofDocument.begin(), ofDocument.end());
  return selected;
}

ResultLists::Items ResultLists::FindRasterItems(const VekListPtrVekGeometry& geometries,
                                                VekIDftLinkableObject* context) {
  const CellTags tags = ListTags(geometries);
  Items items;
  auto add = [&](const VekIDftHRVStabilizer_var& stabilizer) {
    // Without tags the whole content is taken, and the loop below has nothing to go through, so no
    // item comes twice.
    if (tags.empty()) items.Append(stabilizer->GetDrawItems());
    for (int tag : SelectTags(tags, *stabilizer)) items.Append(stabilizer->GetDrawItemsOfTag(tag));
  };
  if (!context) {
    for (const VekIDftHRVStabilizer_var stabilizer : GetStabilizers()) add(stabilizer);
  } else if (const Stabilizers* ofPlace = FindStabilizers(context)) {
    std::for_each(ofPlace->begin(), ofPlace->end(), add);
  }
  return items;
}

bool ResultLists::IsEmpty() const {
  VekISpecAttribute_var items = Attribute(kItems), others = Attribute(kOthers);
  return items && others && items->GetListSize() == 0 && others->GetListSize() == 0;
}
