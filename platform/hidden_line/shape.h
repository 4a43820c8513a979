// Bodies made ready for hidden lines, once for all their placements and views.
#pragma once

#include <TopTools_IndexedMapOfShape.hxx>
#include <stdexcept>

#include "platform/hidden_line/region.h"
#include "platform/hidden_line/surface.h"

namespace vek::hlr {

Frame ToFrame(const gp_Trsf& placement);

// What the engine cannot compute: the text says why.
struct NotComputable : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// A face at an edge.
struct Use {
  int face;
  Curve normal;     // along the edge; points out of the material, of length 1
  Curve onSurface;  // the edge in the parameters of a free surface
  bool isToLeft;    // of the edge, as it runs, when one looks against the normal
};

struct Edge {
  Curve curve;
  double from = 0, to = 0, tolerance = 0;
  int firstUse = 0, useCount = 0;
  bool isDrawn = true;      // no seam, and no mere point
  bool isSmooth = false;    // between faces that touch each other there
  bool isDoubtful = false;  // a longer stretch of it may tell otherwise
  bool isSolid = false;     // the faces on both sides bound material
  bool isClosed = false;
};

struct Face {
  Surface surface;
  Frame place;  // of the surface's coordinates in those of the shape
  Region region;
  double outwards = 1;  // times the surface's normal points out of the material
  bool isSolid = false;
  std::vector<int> edges;

  // Where a place of the surface lies. A sloppy file may end the region a little beside the seam.
  Region::Place Locate(Vec parameters, double tolerance) const {
    const Region::Place place = region.Locate(parameters, tolerance);
    return place == Region::kOutside && surface.MoveAcrossSeam(parameters)
               ? region.Locate(parameters, tolerance)
               : place;
  }
};

class Shape {
 public:
  Shape() = default;
  // Throws NotComputable when the shape has no bounds.
  explicit Shape(const TopoDS_Shape& shape);

  // Their positions, from 0, are those of TopExp::MapShapes less 1.
  const std::vector<Edge>& GetEdges() const { return edges_; }
  const std::vector<Face>& GetFaces() const { return faces_; }
  const Use* GetUses(const Edge& edge) const { return uses_.data() + edge.firstUse; }
  // Whether its edges may go into faces of its own.
  bool CrossesItself() const { return crossesItself_; }
  // Of shapes that come from the kernel, as they stand in them.
  TopoDS_Shape GetEdgeCell(int position) const { return edgeCells_(position + 1).Moved(way_); }
  TopoDS_Shape GetFaceCell(int position) const { return faceCells_(position + 1).Moved(way_); }
  // What all coordinates here count from: somewhere near a shape that lies far from its own origin.
  Vec GetOrigin() const { return ToFrame(way_.Transformation()).o; }

 private:
  friend class ShapeReader;
  friend class MeshReader;
  std::vector<Edge> edges_;
  std::vector<Use> uses_;
  std::vector<Face> faces_;
  TopTools_IndexedMapOfShape edgeCells_, faceCells_;
  TopLoc_Location way_;
  bool crossesItself_ = false;
};

}  // namespace vek::hlr
