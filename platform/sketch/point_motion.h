// Elements of a view whose points can be moved one by one, as the breaks of the view do it.
#pragma once

#include <functional>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

using VekPointMotion = std::function<VekMathPoint2D(const VekMathPoint2D&)>;

class VekIMovePoints2D : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMovePoints2D)
  // What has a shape of its own keeps it: circles go with their centre, texts with the point where they
  // stand.
  virtual HRESULT MovePoints(const VekPointMotion& move) = 0;
};
VEK_HANDLES(VekIMovePoints2D);

// Of numbers that start with x and y of so many points.
inline VekRawColldouble VekMovePoints(VekRawColldouble xy, int points, const VekPointMotion& move) {
  for (int i = 1; i < std::min(2 * points, xy.Size()); i += 2) {
    const VekMathPoint2D moved = move({xy[i], xy[i + 1]});
    xy[i] = moved.GetX();
    xy[i + 1] = moved.GetY();
  }
  return xy;
}
