// Which outline of a round face an edge is. No 3D edge tells its outlines apart; the way in which the face
// turns away from the eye there does, also when the face was changed or is partly covered.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

// A number to keep. 0 when it cannot be told.
int VekFindOutlineSide(VekIDrawItem& outline, VekFace& face, const VekMathPlane& projection);
// How far two of them differ: 0 to 180. Nothing is known to differ from 0.
int VekCompareOutlineSides(int a, int b);
