// Parts that lie kilometres from their own origin, while a STEP file is read. Inside this service only.
#pragma once

#include <TopLoc_Location.hxx>
#include <gp_Pnt.hxx>

#include "platform/math/transformations.h"

class XSControl_WorkSession;

namespace vek::step {

// Around the corners of all parts that the session has read, as they stand in the file. Damaged ones don't
// count.
VekMathBox MeasureParts(const XSControl_WorkSession& session);

// Moves all parts of the file near the origin, before the kernel builds them: far away rounding is as large
// as its tolerances, and it would lose faces. Answers the way back for the solids that come out; nothing when
// the parts lie near enough, or apart. `extent` is that of the whole file, however much of it the session
// reads.
TopLoc_Location BringPartsNear(XSControl_WorkSession& session, const VekMathBox& extent);

// Beyond what a drawing can show, in millimetres. Only damaged files lead there.
constexpr double kFarthest = 1e12;
inline bool IsTooFar(const gp_Pnt& place) {
  return !(place.XYZ().Modulus() < kFarthest);
}

}  // namespace vek::step
