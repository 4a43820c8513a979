// The meshes that an update has loaded, uncut. Until it ends they tell of a line that the view does not show
// whether the model still has it, and may show it again.
#pragma once

#include <memory>
#include <unordered_set>
#include <vector>

#include "links/link_table.h"
#include "preprocessing/document_instance.h"

class ShownMeshes {
 public:
  // All that is loaded from now on, until it goes.
  ShownMeshes() : outer_(current_) { current_ = this; }
  ~ShownMeshes() { current_ = outer_; }
  ShownMeshes(const ShownMeshes&) = delete;

  static void Take(const DocumentInstances& instances);
  // Whether the line is known to be gone: its mesh was loaded, and has it no more.
  static bool HaveLost(unsigned cell, VekIDftLinkableObject* place);

 private:
  struct Mesh {
    VekDrwPolyBody_var body;                 // null in raster views
    std::shared_ptr<VekDrwSolStruct> solid;  // with the representation that those draw
    std::unordered_set<unsigned> tags = {};  // listed when somebody asks
  };
  static void ListTags(Mesh& mesh);

  static inline ShownMeshes* current_ = nullptr;
  ShownMeshes* outer_;
  VekLinkTable<std::vector<Mesh>> meshes_;  // by the place that shows them
};
