// Views along faces and axes, though the direction is off by a rounding error.
#pragma once

#include "platform/hidden_line/shape.h"

namespace vek::hlr {

struct PlacedShape {
  const Shape* shape;
  Frame place;
};

// The view turned so little that no line moves by more than anybody could see, so that it runs exactly along
// the faces and axes that it nearly runs along. Else some faces would be slivers, and others not: where one
// looks along a step, its line would be missing.
Frame Straighten(const Frame& view, const std::vector<PlacedShape>& shapes);

}  // namespace vek::hlr
