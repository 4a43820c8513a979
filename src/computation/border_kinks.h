// Where a border of a breakout or a 3D box has its kinks.
#pragma once

#include <vector>

#include "platform/math/basics.h"

// Of another line of the view, with a point on it that lies nearby.
struct LineEnd {
  VekMathPoint2D point, onLine;
};

struct BorderPiece {
  VekMathPoint2D from, to;
  bool isZigZag;
};

// The points along something that is seen.
using SeenLine = std::vector<VekMathPoint2D>;

// Other lines end on the border where it is straight. Where one would end beside a kink, there is but one, on
// the longest stretch on which none ends. Kinks reach beyond the border, too: where they would cross `lines`,
// there is but one, in the place where it crosses the fewest, and a smaller one if need be. The piece with
// the kinks comes first. `near`: how exactly the ends are known.
std::vector<BorderPiece> PlaceKinks(const VekMathPoint2D& from, const VekMathPoint2D& to,
                                    const std::vector<LineEnd>& ends, const std::vector<SeenLine>& lines,
                                    double near, double scaleOnPaper);
