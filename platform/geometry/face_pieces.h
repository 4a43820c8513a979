// The pieces of a face that is cut along section edges.
#pragma once

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pnt2d.hxx>
#include <utility>
#include <vector>

namespace vek::geometry {

// In the parameters of a face.
using Outline = std::vector<gp_Pnt2d>;

// A way along the border of a piece, with the piece on its left.
struct Arc {
  // Where others go on: a kind of place, and a number of that kind. A seam has two places for one corner.
  using Place = std::pair<int, int>;

  TopoDS_Edge edge;
  Place from, to;
  Outline line;  // without its end
  bool isSection = false;
};

// `arcs`: all of the old border, and each section edge both ways. Where they meet a section edge, pieces end
// at it. Throws a Standard_Failure where they don't close; a Standard_NoSuchObject when an arc leads to
// none.
std::vector<TopoDS_Face> SplitAlong(const std::vector<Arc>& arcs, const TopoDS_Face& face);

}  // namespace vek::geometry
