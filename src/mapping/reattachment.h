// One pass over the elements of a mapping table after an update: each finds the new items that stand for its
// 3D cells, and puts the user's changes on them.
#pragma once

#include "mapping/changed_areas.h"
#include "mapping/mesh_items.h"
#include "mapping/raster_lines.h"

class Reattachment {
 public:
  struct Options {
    unsigned mode;      // a sum of VekMappingMask
    bool looksAtModel;  // again: else elements stand for what they stood for before
  };
  Reattachment(const VekIHlrView_var& view, VekIGenItemMappingTable& table, const PropertyCopier& copier,
               ChangedAreas& areas, const Options& options)
      : view_(view), table_(table), copier_(copier), areas_(areas), options_(options), rasterLines_(view) {}

  // Other than 0 when some element of an exact view is still attached to the model.
  int Update(const VekListValVekISpecObject_var& elements);
  // One that the user chose of an exact view. What the mode leaves out becomes the item's own again, and an
  // element without items goes.
  void UpdateChosen(const VekISpecObject_var& element) { GMEInternalUpdate(element, true); }
  // Elements that stand for nothing any more. They are to be removed once the pass is over.
  const std::vector<VekISpecObject_var>& GetLost() const { return lost_; }

 private:
  int GMEInternalUpdate(const VekISpecObject_var& element, bool isChosen = false);
  void GMEHybridInternalUpdate(const VekISpecObject_var& element);
  void HrvGMEInternalUpdate(const VekISpecObject_var& element);
  void UpdateArea(const VekISpecObject_var& element);
  // An element that stands for nothing any more joins the lost ones.
  int Revalidate(const VekISpecObject_var& element);
  void GiveName(VekIDrawItem& point, const VekGenItemMappingElt2_var& element) const;
  void RemoveItem(VekBaseUnknown* item) const;
  bool AppliesDeletions() const { return !(options_.mode & VekKeepDeleted); }

  VekIHlrView_var view_;
  VekIGenItemMappingTable& table_;
  const PropertyCopier& copier_;
  ChangedAreas& areas_;
  Options options_;
  RasterLines rasterLines_;
  std::optional<VekMeshItems> meshItems_;  // listed when first asked for
  std::vector<VekISpecObject_var> lost_;
};
