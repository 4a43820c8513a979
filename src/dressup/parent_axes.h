// The axis lines that a view shows in the spot that a detail enlarges. The outlines of a detail end at its
// border: alone they would tell of half an axis, or of none.
#pragma once

#include <unordered_map>
#include <vector>

#include "interfaces/view_request.h"
#include "platform/drafting/dress_up.h"
#include "platform/geometry/topology.h"

class ParentAxes {
 public:
  struct Axis {
    VekMathLine2D line;  // in the detail
    VekCell_var face;    // that it stands for
    VekBody_var body;
    VekIDftLinkableObject_var link;
  };
  // None for views that are no details, or broken ones, or whose parent is out of date.
  ParentAxes(const VekIView_var& view, const ViewRequest& request);

  const std::vector<Axis>& List() const { return axes_; }
  // The one that an axis line of the detail stands for. Null when the parent shows none.
  const Axis* Find(VekIDrwAxisLine& element) const;

 private:
  std::vector<Axis> axes_;
  std::unordered_multimap<const void*, std::size_t> byFace_;
};
