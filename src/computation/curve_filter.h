// The regions that curves cut out of a part of a view. What lies closer together than a cell is taken for
// one: drawn curves meet only nearly.
#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "area_fill/planar_map.h"

// Say which part and how fine, draw, then ask for the regions.
class VekGenCurveFilter {
 public:
  void SetBox(const VekMathBox2D& box) { box_ = box; }
  void SetMaxCells(int cells) { maxCells_ = cells; }  // along the longer side of the box
  double GetCellSize() const {
    return std::max(box_.GetXMax() - box_.GetXMin(), box_.GetYMax() - box_.GetYMin()) / maxCells_;
  }

  // The value is the label that regions at this curve have.
  void DrawPolyline(std::vector<VekMathPoint2D> points, int value, bool isClosed = false) {
    lines_.push_back({std::move(points), value, isClosed});
  }
  std::vector<PlanarRegion> ExtractRegionContours() const { return FindRegions(lines_, GetCellSize()); }

 private:
  VekMathBox2D box_;
  int maxCells_ = 1000;
  std::vector<PlanarLine> lines_;
};
