// What the last update of a view produced: edges and points, filled areas, raster content and pictures. The
// lists in the drawing last; those in memory are filled from them again after an undo, or when a drawing was
// opened.
#pragma once

#include <unordered_map>

#include "items/ordered_objects.h"
#include "links/link_table.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"

class ResultLists {
 public:
  using Items = VekIHlrView::Items;
  using Objects = VekIHlrView::Objects;
  explicit ResultLists(VekISpecObject& viewFeature) : viewFeature_(viewFeature) {}

  // ---- Edges and points
  void AddItem(const VekIDrawItem_var& item);
  // A hidden one, too.
  void RemoveItem(VekIDrawItem* item);
  // Of a raster result they are new with each call.
  Items GetItems();
  // Hidden ones, too, while the update has not settled them.
  Items GetItemsInDrawing() const;
  int CountInDrawing() const;  // areas included

  // ---- Filled areas, newest first
  void AddShape(const VekIDrawShape_var& shape);
  void RemoveShape(VekBaseUnknown* shape) { shapes_.Remove(shape); }
  Objects GetShapes();
  Objects GetShapesOfTag(int tag);  // 0: all that have a tag

  // ---- Items that others hide. They are set aside until the update ends, and deleted then.
  void AddOccluded(const VekIDrawItem_var& item);
  // Keeps one of them; false when it is not there.
  bool PersistOccluded(VekIDrawItem* item);
  bool IsOccluded(VekIDrawItem* item) const { return item && occludedPlaces_.contains(item->GetImpl(0)); }
  Items GetOccluded() const;
  // Forgets them. From now on all are kept, or only those that somebody asks for.
  void ResetOccluded(bool keepsAll);
  // Deletes them. Those that are kept become items like the others, and are answered.
  Items SettleOccluded();

  // ---- Raster content and pictures
  bool IsRaster() const;
  // Lines in a damaged drawing, or in the format of older ones, are missing until an update draws them anew.
  bool CanReadRaster() const;
  HRESULT AddStabilizer(VekIDftHRVStabilizer* stabilizer);
  // Without product all of them.
  Objects GetStabilizers(VekIProduct* product = nullptr) const;
  // Into the drawing, at the end of an update.
  void SaveRaster() const;
  Objects GetOthers(const char* interfaceName) const;
  // Of these cells, or all when there are none; without context those of all instances. The lines around a
  // face are of the face, too.
  Items FindRasterItems(const VekListPtrVekGeometry& geometries, VekIDftLinkableObject* context);

  // Both lists are there and hold nothing.
  bool IsEmpty() const;
  // Drops the lists in memory. Occluded items stay.
  void Forget();

 private:
  struct OccludedItem {
    VekIDrawItem_var item;
    bool persists;
  };
  using Stabilizers = std::vector<VekIDftHRVStabilizer_var>;

  VekISpecAttribute_var Attribute(const char* name) const;
  const Stabilizers* FindStabilizers(VekIDftLinkableObject* place);
  void Keep(VekBaseUnknown* object);
  void Delete(const VekIDrawItem_var& item);
  void Refresh();

  VekISpecObject& viewFeature_;
  OrderedObjects<VekIDrawItem> items_;
  OrderedObjects<VekBaseUnknown> shapes_;  // oldest first
  std::vector<OccludedItem> occluded_;     // without item where one was taken out
  std::unordered_map<VekBaseUnknown*, std::size_t> occludedPlaces_;
  bool keepsAllOccluded_ = false;
  VekLinkTable<Stabilizers> stabilizersByPlace_;
  int stampByPlace_ = -1;  // of the objects in the drawing when the table was made
};
