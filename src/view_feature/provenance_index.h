// Leads from 3D objects back to the items of a view that were made from them. A search builds the tables that
// it needs from the items that the view holds; from then on each new item enters itself.
#pragma once

#include <optional>

#include "items/ordered_objects.h"
#include "links/link_table.h"
#include "platform/geometry/topology.h"
#include "view_feature/provenance_table.h"

class ResultLists;
VEK_HANDLES(VekIDftLinkableObject);

// What items come from. Persistent provenance is saved with them, temporary provenance is of the model as it
// is loaded.
enum class Source {
  kInstance,  // the representation, in its place
  kPersistentGeometry,
  kTemporaryGeometry,
  kPersistentBody,
  kTemporaryBody,
  kFeature
};

class ProvenanceIndex {
 public:
  using Items = VekListValVekIDrawItem_var;
  explicit ProvenanceIndex(ResultLists& results) : results_(results) {}

  // ---- Items enter and leave. E_FAIL while there is no such table: whoever builds it finds them.
  HRESULT Add(Source source, VekIDrawItem* item);
  HRESULT Remove(Source source, VekIDrawItem* item);
  // Under this geometry alone.
  HRESULT Add(Source source, VekGeometry* geometry, VekIDrawItem* item);
  void AddToAll(VekIDrawItem* item);
  void RemoveFromAll(VekIDrawItem* item);

  // ---- Tables. S_FALSE when they are there already; E_FAIL for a raster result, which needs none.
  HRESULT BuildInstances();
  HRESULT BuildGeometry();  // and bodies
  HRESULT BuildFeatures();
  bool IsBuilding() const { return isBuilding_; }
  void Clear(bool alsoInstances);
  // Their entries also hold what items inherit from 3D. Null while there are none.
  VekEdgeProvenanceTable* GetInstances() const { return instances_.get(); }
  VekEdgeProvenanceTable* GetGeometry() const { return persistentGeometry_.get(); }
  VekBodyProvenanceTable* GetBodies() const { return persistentBodies_.get(); }

  // ---- Searches. Without context they answer the items of all instances.
  // Items that come from all of the geometries at once.
  Items Find(const VekListPtrVekGeometry& geometries, const VekIDftLinkableObject_var& context);
  Items FindFromInstance(const VekIDftLinkableObject_var& instance);
  Items FindFromBody(const VekBody_var& body, const VekIDftLinkableObject_var& context);
  Items FindFromFaces(const VekListPtrVekFace& faces);
  Items FindFromFeature(const VekISpecObject_var& feature);

  // ---- Items that others hide
  // Of a face, an edge or a feature; without one all of the instance.
  Items FindOccluded(VekBaseUnknown* source, const VekIDftLinkableObject_var& context);
  // Call it when there are new ones.
  void ForgetOccluded();
  // While it is still among them.
  void RemoveOccluded(VekIDrawItem* item);
  // At the end of an update: those that are kept enter like the others. False when there are none.
  bool SettleOccluded();

 private:
  // The items of the instance that was asked for last, by geometry.
  struct InstanceItems {
    VekBaseUnknown_var occurrence;
    unsigned revision = 0;  // of the tables
    int passed = 0;         // items of all instances that were looked through for it
    bool isSorted = false;
    std::unordered_map<VekBaseUnknown*, Items> ofGeometry;
  };
  // By what they come from; under null all of them.
  using ItemsBySource = std::unordered_map<VekBaseUnknown*, OrderedObjects<VekIDrawItem>>;
  struct Occluded {
    ItemsBySource all;
    VekLinkTable<ItemsBySource> ofInstances;
  };
  ItemsByObject* GetTable(Source source) const;
  static void Enter(ItemsByObject& table, Source source, VekIDrawItem* item);
  bool RefuseRaster();
  Items FromGeometry(VekGeometry* geometry);
  std::optional<Items> FromInstance(VekGeometry* geometry, const VekIDftLinkableObject_var& instance);
  void SortByGeometry(InstanceItems& instance);
  template <class Action>
  void ForEachListOfOccluded(VekIDrawItem* item, Action action);

  ResultLists& results_;
  std::unique_ptr<VekEdgeProvenanceTable> instances_, persistentGeometry_, temporaryGeometry_;
  std::unique_ptr<VekBodyProvenanceTable> persistentBodies_, temporaryBodies_, features_;
  std::unique_ptr<Occluded> occluded_;  // made by the first search
  InstanceItems lastInstance_;
  bool isBuilding_ = false;
};

// The occurrence that a link designates, by which instances are found; null without link.
VekBaseUnknown_var VekOccurrenceOf(VekIDftLinkableObject* link);
