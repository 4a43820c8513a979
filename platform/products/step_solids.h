// Which solids of a STEP file can be drawn, and how others are mended. Inside this service only.
#pragma once

#include <TopoDS_Shape.hxx>
#include <vector>

namespace vek::step {

// What can be drawn of a solid.
struct Verdict {
  // Too far is where no drawing can show it: only damaged files lead there.
  enum State { kSound, kMended, kOpen, kTooFar, kDamaged } state;
  std::vector<TopoDS_Shape> solids;  // itself, what could be mended of it, or none
  bool isFaulty = false;             // some lines may be missing, or wrong
};
Verdict Judge(const TopoDS_Shape& solid);

// The same for faces that belong to no solid, but may enclose one.
Verdict JudgeSurfaces(const TopoDS_Shape& shape);

}  // namespace vek::step
