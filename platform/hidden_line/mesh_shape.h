// Polyhedral bodies made ready for hidden lines.
#pragma once

#include <memory>

#include "platform/hidden_line/shape.h"

class VekPolyBody;

namespace vek::hlr {

// Edges and faces are numbered as those of the body, from 0. The body must stay as long as the shape is used.
std::unique_ptr<const Shape> MakeMeshShape(const VekPolyBody& body);

}  // namespace vek::hlr
