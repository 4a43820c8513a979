// Bodies and cells as triangles and polylines, for pictures.
#pragma once

#include <utility>
#include <vector>

#include "platform/geometry/topology.h"

// Points are packed x, y, z. Faces and the edges between them share their points.
struct VekTessellation {
  struct Face {
    VekFace* face;
    std::vector<float> vertices;
    std::vector<float> normals;  // out of the material; one for each vertex, or one for a plane face
    std::vector<int> triangles;  // vertex numbers from 0, counter-clockwise seen from outside
    double sag = 0;              // what it was made for: may be finer than wanted
    bool hasExactNormals = false;
  };
  struct Edge {
    VekEdge* edge;
    std::vector<float> points;
    bool isSmooth = false;    // the faces beside it run into each other
    bool isSeamless = false;  // and are curved alike there
  };
  struct Point {
    VekVertex* vertex;
    std::vector<float> place;
  };
  std::vector<Face> faces;
  std::vector<Edge> edges;    // without seams and collapsed ones, which nobody sees
  std::vector<Point> points;  // that stand alone
};

// Points have single precision, which is rough far from where they are counted from. This is a good place to
// count those in the box from: the origin of space, unless that is far away.
VekMathPoint VekChooseOrigin(const VekMathBox& box);

// No chord is farther than `sag` off its curve or surface. Of a body or a cell; a face brings its edges.
// Points count from `origin`.
VekTessellation VekTessellate(VekGeometry* geometry, double sag, const VekMathPoint& origin = {});
// The same faces without any edge, in a third of the time.
std::vector<VekTessellation::Face> VekTessellateFaces(VekGeometry* geometry, double sag,
                                                      const VekMathPoint& origin = {});

// Before that is asked of many faces: all at once take half as long as one after the other.
void VekPrepareTessellation(const std::vector<VekFace*>& faces, double sag);
// The same for whole bodies, each with its sag: different ones are meshed side by side.
void VekPrepareTessellation(const std::vector<std::pair<VekBody*, double>>& bodies);
