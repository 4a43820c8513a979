// Moves the walls of a tool off the edges and corners of a solid.
//
// Sections run through the middle of round parts, where their seams and the corners of hexagons lie too. An
// edge in a wall, or all but there, is neither on one side of it nor on the other.
#pragma once

#include "platform/geometry/operations.h"

namespace vek::geometry {

// All its faces are plane, and all their edges straight.
bool HasPlaneWalls(const TopoDS_Shape& solid);

// A tool with such walls: each moves outwards, or inwards into the tool, until nothing of the solid lies in
// it. That is less than anybody sees, and most stay where they are unless all must move by the `least`.
Outcome ClearWalls(const TopoDS_Shape& tool, const TopoDS_Shape& solid, bool outwards, double least = 0);

}  // namespace vek::geometry
