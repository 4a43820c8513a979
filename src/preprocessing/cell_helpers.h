// Small questions on cells and polyhedral bodies.
#pragma once

#include <vector>

#include "platform/polyhedral/body.h"
#include "platform/runtime/components.h"

class VekRep;
VEK_HANDLES(VekPolyBody);

struct PlacedPolyBody {
  VekPolyBody_var body;  // null for a damaged mesh
  VekMathTransformation placement;
};
// One for each visible node that shows something, in the order of the tree. `answer` is that of the last
// conversion; S_FALSE for a hidden representation.
std::vector<PlacedPolyBody> GetPolyBodiesFromRep(VekRep* rep, HRESULT* answer = nullptr);

// Whether some vertex, or edge, of the body belongs to no face. False for null.
bool HasIsolatedPolyVertices(const VekPolyBody* body);
bool HasWirePolyEdges(const VekPolyBody* body);
