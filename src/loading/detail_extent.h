// What a detail leaves out: most of a large assembly, which need not be looked at any closer.
#pragma once

#include <optional>
#include <unordered_map>

#include "interfaces/view_request.h"

class DetailExtent {
 public:
  // The plane is that of the view, the region must not be empty.
  DetailExtent(const ViewRegion& region, const VekMathPlane& plane);

  // Where the representation lies, when that is outside. Empty as well for one whose bodies cannot
  // be measured. The placement leads from the representation to the view's model.
  std::optional<VekMathBox> FindBeyond(const VekBaseUnknown_var& representation,
                                       const VekMathTransformation& placement);

 private:
  const VekMathBox& Measure(const VekBaseUnknown_var& representation);

  VekMathPlane plane_;
  VekMathBox2D shown_;
  std::unordered_map<const void*, VekMathBox> boxes_;  // by content, which many representations may share
};
