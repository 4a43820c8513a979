// Which outline of a round face an edge is, or which of the lines in which an operator cuts the face. No 3D
// edge tells them apart; the way in which the face is turned there does, also when it was changed or is
// partly covered.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

// An exact one may run along the edge at which a round face closes. Nobody sees that edge anywhere else, and
// raster lines don't know it.
bool VekIsOutlineOnSeam(const VekListPtrVekFace& facesOfItem);
// Then the border of a cut runs in line with the face's edges. An exact line stands for both, raster lines
// for one cell each.
bool VekIsSeenFromItsSide(VekFace& face, const VekMathTransformation& placement,
                          const VekMathPlane& projection);
// Neither outlines have any, nor what operators of the view draw by themselves.
bool VekHasEdges(VekIDrawItem& item);
// A number to keep. 0 when it cannot be told. With `breaksThen` it is that which an older drawing told when
// its view had these breaks.
int VekFindOutlineSide(VekIDrawItem& outline, VekFace& face, const VekMathPlane& projection,
                       const VekRawColldouble& breaksThen = {});
bool VekIsSameOutlineSide(int a, int b);
// Not in older drawings.
bool VekTellsOutlinesFromCuts(int side);
// Keeps the outline of the face that lay on this side when its number was found; it may be in pieces now.
// Side 0 keeps all.
void VekKeepOutline(VekListValVekIDrawItem_var& outlines, VekFace& face, int side,
                    const VekMathPlane& projection, const VekRawColldouble& breaksThen);
