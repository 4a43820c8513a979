// The kernel may overlook that faces run through each other, or take the wrong piece of one, and say nothing:
// then something of what a Boolean leaves lies on the wrong side of the tool.
#pragma once

#include <TopoDS_Shape.hxx>

#include "platform/geometry/operations.h"

namespace vek::geometry {

// `fuzz`: what lay closer was taken for one. True for tools that are no solids.
bool StaysOnSide(const TopoDS_Shape& left, Operation operation, const TopoDS_Shape& tool, double fuzz);

}  // namespace vek::geometry
