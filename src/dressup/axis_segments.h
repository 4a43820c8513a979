// Axes in a view as segments: a line's origin, direction and length.
#pragma once

#include "platform/math/basics.h"

// On one straight line, in either orientation. One tolerance serves the distance and the angle in radians.
bool LieOnOneAxis(const VekMathLine2D& a, const VekMathLine2D& b, double tolerance);

// Stretches the first segment over the second one, which lies on the same axis. False when there is a wider
// gap between them: the first one then stays as it is. Older views tolerate none at all.
bool UniteSegments(VekMathLine2D& first, const VekMathLine2D& second, double tolerance, double gap,
                   int generationVersion);
