// Sorts the edges of a view by the side of a profile on which they lie. Those that it crosses are cut there:
// each piece is an edge of its own, and comes from the same place in 3D.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"

class VekDftGenItemsSplitProcessor {
 public:
  using Items = VekListValVekIDrawItem_var;
  explicit VekDftGenItemsSplitProcessor(const VekIView_var& view) : view_(view) {}

  // x and y of each point, in the view; at least two points. The array must live until the end of `Process`.
  HRESULT SetSplitProfile(const double* coordinates, int pointCount);
  // These edges stay as they are, and come in neither list.
  HRESULT SetListDrawItemToExclude(const Items& items);
  // The profile is one smooth curve through the points.
  HRESULT SetSplineMode();
  HRESULT Process();

  // The left side is the one away from the lower border of the view.
  HRESULT GetListLeft(Items& items) const;
  HRESULT GetListRight(Items& items) const;

 private:
  VekIView_var view_;
  const double* coordinates_ = nullptr;
  int pointCount_ = 0;
  bool isSpline_ = false;
  Items excluded_, left_, right_;
};
