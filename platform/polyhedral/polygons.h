// Triangles for areas with holes.
#pragma once

#include <vector>

#include "platform/polyhedral/body.h"

namespace vek::mesh {

// A closed loop of points. The area lies to its left: outer loops run counter-clockwise, holes clockwise.
using Loop = std::vector<int>;

// Uses every point of the loops and no other, so that neighbours on both sides fit. `places` holds the
// points' 2D coordinates.
std::vector<VekPolyTriangle> Triangulate(const std::vector<Loop>& loops,
                                         const std::vector<VekMathPoint2D>& places);

}  // namespace vek::mesh
