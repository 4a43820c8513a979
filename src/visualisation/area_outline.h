// Generated areas as they are drawn.
#pragma once

#include <memory>
#include <vector>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"

class VekPatternVisu;

// What fills the area: its pattern, in the color that the user gave the area where the view lets areas have
// one. Null without a pattern.
std::unique_ptr<VekPatternVisu> DescribeFilling(const VekIDrawShape_var& area, const VekIView_var& view);

// Its loops: a side on the straight line between the ends of a break line follows its zig-zags.
struct AreaOutline {
  AreaOutline(VekIDrawShape& shape, const VekIView_var& view);
  AreaOutline(const AreaOutline&) = delete;

  std::vector<int> counts;     // of the points in each loop
  const double* xy = nullptr;  // the shape's own, unless it was led along a break

 private:
  void EndAt(const std::vector<VekMathPoint2D>& line);
  std::vector<double> ended_;
};
