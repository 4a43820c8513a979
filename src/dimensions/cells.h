// How each constraint can be shown in each view.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/annotation/dimensions.h"
#include "platform/drafting/generated_items.h"

struct VekGenDimCell {
  int state = VekDimHidden;  // a VekDrwDimStatus
  int visibility = 0;        // of the constrained elements, 0 to 5
  VekIDimRepresentation_var representation;
  VekISpecObject_var feature;  // that the representation comes from
  VekIDrawItem_var item;       // shows one of the elements
  int mathIndex = 0;
  VekDrwDimType kind = VekDimDistance;
  bool endsAtNothing = false;  // of its size: the view draws nothing there

  // Of the constrained elements.
  int CountDrawn() const { return std::min((visibility + 1) / 2, 2); }
};

// Positions count from 1.
class ConstraintCells {
 public:
  void Reset(int constraints = 0, int views = 0) {
    views_ = views;
    cells_.assign(static_cast<std::size_t>(constraints) * views, VekGenDimCell());
  }
  VekGenDimCell& At(int constraint, int view) { return cells_[Place(constraint, view)]; }
  const VekGenDimCell& At(int constraint, int view) const { return cells_[Place(constraint, view)]; }

 private:
  std::size_t Place(int constraint, int view) const {
    return static_cast<std::size_t>(constraint - 1) * views_ + (view - 1);
  }
  std::vector<VekGenDimCell> cells_;
  int views_ = 0;
};
