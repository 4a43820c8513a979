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

// Other lines end on the border where it is straight. Where one would end beside a kink, there is but one, on
// the longest stretch on which none ends. `near`: how exactly the ends are known.
std::vector<BorderPiece> PlaceKinks(const VekMathPoint2D& from, const VekMathPoint2D& to,
                                    const std::vector<LineEnd>& ends, double near, double scaleOnPaper);
