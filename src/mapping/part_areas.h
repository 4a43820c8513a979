// The areas of one part in a view, and the lines around them, by where they would lie without breaks.
#pragma once

#include <optional>

#include "computation/contours.h"
#include "interfaces/polyline.h"
#include "platform/geometry/topology.h"
#include "platform/hidden_line/box_tree.h"

class VekPartAreas {
 public:
  struct Area {
    VekIDrawShape_var shape;
    Contours contours;
  };

  void Add(Area area) { areas_.push_back(std::move(area)); }
  // Those that are still there, after the last one was added.
  std::vector<const Area*> FindNear(const VekMathBox2D& box);

  // All of the part's. Needed before faces are asked for.
  void SetLines(const VekListValVekIDrawItem_var& lines);
  bool HasLines() const { return lineTree_.has_value(); }
  // The faces whose lines bound an area, and their body. A few are enough to know when it is gone.
  VekListPtrVekFace FindFacesAround(const std::vector<VekMathPoint2D>& outline, VekBody_var& body) const;

 private:
  struct Line {
    VekIDrawItem_var item;
    Polyline points;
  };

  std::vector<Area> areas_;
  std::vector<Line> lines_;
  std::optional<vek::hlr::BoxTree> areaTree_, lineTree_;
};
