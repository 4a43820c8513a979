// A place on a generated edge that lasts: it is kept in the coordinates of the part, so that it is there
// again when whatever hid, broke or turned the edge has gone. Inside this service only.
#pragma once

#include <optional>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"

VEK_HANDLES(VekIView);

namespace vek {

struct PlaceInPart {
  VekMathPoint point;
  VekMathBox cells;  // around those of the edge as they were then
};

// What the view shows at the point; nothing when the cells are not there.
std::optional<PlaceInPart> FindPlaceInPart(const VekIView_var& view, VekBaseUnknown* tie,
                                           const VekMathPoint2D& shown);
// Where the view shows it now, or would if nothing were in the way. It grows and shrinks with the cells.
std::optional<VekMathPoint2D> ShowPlaceInPart(const VekIView_var& view, VekBaseUnknown* tie,
                                              const PlaceInPart& place);

}  // namespace vek
