// Boolean operations of a large body with a small tool, as details and breakouts cut: the kernel's time grows
// with all faces of the body, and most of it goes into finding out what lies within what.
//
// Here the kernel only splits the faces that come near to the tool. What lies on which side follows from the
// edges along which the pieces meet, and is sound when those that are kept close up.
#pragma once

#include <optional>

#include "platform/geometry/operations.h"

namespace vek::geometry {

// Nothing where this does not help, or in doubt: then the kernel has to look at the whole bodies.
std::optional<Outcome> CombineNearby(Operation operation, const TopoDS_Shape& object,
                                     const TopoDS_Shape& tool);

// For solids that the kernel can't split, as most modelled threads: their faces are split along the walls of
// the tool (`SplitAtWalls`). Nothing where a wall is not plane, or the solid has gaps.
std::optional<Outcome> CombineAtWalls(Operation operation, const TopoDS_Shape& object,
                                      const TopoDS_Shape& tool);

// What such a solid has in common with a cylinder, or all but: with a prism of so many sides that it looks
// round. They all come from the cylinder's face. Nothing for other tools.
std::optional<Outcome> CombineAtRoundWall(const TopoDS_Shape& object, const TopoDS_Shape& cylinder);

}  // namespace vek::geometry
