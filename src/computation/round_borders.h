// The border of a round detail, where it cuts meshes.
#pragma once

#include <vector>

#include "computation/line_pieces.h"
#include "interfaces/view_request.h"

// Front and rear of a mesh end on chords of their own, side by side: they become arcs, and each stretch of
// the circle is drawn once. `circle`: as the view sees it. `borders`: the lines of one body.
void DrawBorderOnce(const ViewRegion& circle, const std::vector<int>& borders, LinePieces& lines);
