// The loops of a generated area as they are drawn: a side on the straight line between the ends of a break
// line follows its zig-zags.
#pragma once

#include <vector>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"

struct AreaOutline {
  AreaOutline(VekIDrawShape& shape, const VekIView_var& view);
  AreaOutline(const AreaOutline&) = delete;

  std::vector<int> counts;     // of the points in each loop
  const double* xy = nullptr;  // the shape's own, unless it was led along a break

 private:
  void EndAt(const std::vector<VekMathPoint2D>& line);
  std::vector<double> ended_;
};
