// Which solids of a STEP file can be drawn, and how others are mended. Inside this service only.
#pragma once

#include <TopoDS_Shape.hxx>
#include <vector>

namespace vek::step {

// Every edge lies between two faces: cheap, and what broken files fail in.
bool IsClosed(const TopoDS_Shape& solid);

// Where records are wrong, the kernel makes ends meet by tolerances as wide as the gaps between them, and
// faces reach far beyond their edges. What is left has no shape that could be drawn.
bool IsInShape(const TopoDS_Shape& solid);

// It may be drawn all the same, but some lines may be missing, or wrong.
bool IsFaulty(const TopoDS_Shape& solid);

// Sews faces whose borders nearly meet. What is closed then is a solid; nothing when holes remain.
std::vector<TopoDS_Shape> Mend(const TopoDS_Shape& shape);

}  // namespace vek::step
