// Faces on surfaces that close around, while a STEP file is read. Inside this service only.
#pragma once

class Geom2d_Curve;
class Geom_Surface;
class TopoDS_Edge;
class TopoDS_Face;

namespace vek::step {

// Lays the loops of a face on a ball, a ring, a turned profile or a free-form surface that closes around, or
// around the tip of a cone, out anew in the parameters of its surface, edge after edge as they follow each
// other in space. The kernel may take an edge to the wrong side of the seam, and then mend the face into the
// rest of the ball. Any other face stays as it is, and one whose loops don't close so.
void LayOutRoundFace(const TopoDS_Face& face);

// Whether a curve in the parameters of the surface runs along the edge in space.
bool FollowsEdge(const TopoDS_Edge& edge, const Geom_Surface& surface, const Geom2d_Curve& curve,
                 double first, double last);

}  // namespace vek::step
