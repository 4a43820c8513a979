// What the raster engine draws: a representation as triangles and lines among the cells of its image.
// Inside this service only.
#pragma once

#include <map>
#include <memory>

#include "platform/hidden_line/clipping.h"
#include "platform/hidden_line/raster.h"
#include "platform/hidden_line/triangle_mesh.h"
#include "platform/visualisation/representations.h"

namespace vek::hlr {

// A face, a line or a marker, with what those who hear of it want to know.
struct ShownPrimitive {
  Vek3DRep* rep;
  int solid;       // which one of its representation, from 0: one for each rep
  unsigned group;  // tag of the body that the representation shows; 0 for one that shows none
  VekGraphicPrimitive* primitive;
  VekGraphicAttributeSet attributes;
  Frame place;
};

// Everything of a representation, in its place, and as the frame says. Not from several threads at once: they
// would count the same objects.
std::vector<ShownPrimitive> ListPrimitives(VekRep& rep, const Frame& frame);

// Lengths count in cells, depths too.
struct RasterScene {
  // To be looked at, as points of the mesh.
  struct Line {
    int primitive;
    VekHRVEdgeKind kind;
    int area;
    std::vector<int> points;
    bool isBetweenAreas = false;  // of a cut: where two of them meet, within the solid
    int element = 0;              // which one of the primitive
    // Of each segment the edge of the mesh, or null, and how many looks at the line come before it.
    std::vector<const TriangleMesh::Edge*> edges = {};
    std::vector<int> looks = {};
    Box box = {};
    bool isBehind = false;           // an outline that the body itself hides, or that another one covers
    bool isAlongSmoothEdge = false;  // an outline
    bool isOnEdge = false;           // an outline that an edge covers
  };
  // Triangles that follow each other.
  struct Chunk {
    int first, end;
    Box box;
  };

  // How much a face that is seen edge on may lean, whatever rounding makes of it.
  static constexpr double kSideways = 1e-4;

  int CountSolids() const { return primitives.empty() ? 0 : primitives.back().solid + 1; }
  // Where a line is looked at for that time; between two looks it goes straight on.
  Vec GetPoint(const Line& line, double look) const;

  std::vector<ClippingArea> areas;  // that cut it
  // One for each of them, of the solids and of the skins: these are cut along lines only.
  std::vector<CutFace> cuts, skinCuts;
  TriangleMesh mesh;
  // Which way the surface looks of which each triangle is a part, if that is known better than the triangle
  // tells it.
  enum Side : signed char { kAway = -1, kUnknown, kToEye };
  std::vector<Side> sides;
  // By primitive. Single triangles may tell otherwise: those of a face that is seen from the side all over
  // lean to and fro, and in a narrow cone some are folded.
  enum RoundFace : char { kMayTurnAway, kLooksToEye, kLooksAway, kStandsUpright, kPlane };
  std::vector<RoundFace> roundFaces;
  std::vector<ShownPrimitive> primitives;
  std::vector<Line> lines;
  std::vector<Chunk> chunks;
  std::vector<std::pair<int, Vec>> markers;  // by primitive
  Box box;
};

struct RasterSceneOptions {
  bool points, wires;  // lone ones take part
};
// Leaves out what lies beside the image, and what the areas take.
std::unique_ptr<RasterScene> BuildRasterScene(std::vector<ShownPrimitive> primitives,
                                              std::vector<ClippingArea> areas, const Box& image,
                                              const RasterSceneOptions& options);

}  // namespace vek::hlr
