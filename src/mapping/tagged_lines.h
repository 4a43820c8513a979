// The lines and points of meshes and raster results that come from the same cells: their tags tell.
#pragma once

#include "links/link_table.h"
#include "mapping/element_list.h"
#include "mapping/light_mapping_element.h"
#include "mapping/mesh_items.h"

class TaggedLines {
 public:
  explicit TaggedLines(const ElementList& elements) : elements_(elements) {}

  // An item, and all others that come from the cells of an element.
  struct Pieces {
    Polyline own;
    std::vector<Polyline> others;
  };
  // Lines on other sides of a round face are told apart by that alone.
  Pieces Read(VekGenItemMappingElt2& element, const VekIDrawItem_var& item);

  // They are listed when first asked for, and change with the view's items.
  void Forget();

 private:
  std::vector<VekIDrawItem_var> Find(const VekIDrawItem_var& item, const VekMeshItems::Tags& tags);
  const VekListValVekIDftHRVStabilizer_var& RasterResultsAt(const VekIDftLinkableObject_var& place);

  const ElementList& elements_;
  std::optional<VekMeshItems> meshItems_;
  std::optional<VekLinkTable<VekListValVekIDftHRVStabilizer_var>> rasterResults_;
};
