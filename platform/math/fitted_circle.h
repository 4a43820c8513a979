// The circle that runs nearest to some points: by least squares.
#pragma once

#include <vector>

#include "platform/math/basics.h"

struct VekFittedCircle {
  explicit VekFittedCircle(const std::vector<VekMathPoint2D>& points);
  VekMathPoint2D center;
  double radius;
};
