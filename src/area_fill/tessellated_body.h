// Bodies as triangles.
#pragma once

#include <array>
#include <vector>

#include "platform/visualisation/representations.h"

struct TessellatedBody {
  struct Edge {
    int from, to;
    // On both sides. The second one is -1 where there is none, or more than one.
    int first, second;
  };

  // Nothing is open: what is behind a triangle lies inside. An open body is seen from both sides.
  bool isClosed = true;
  double sag = 0;  // how far the triangles may lie off the true surface, by their normals
  std::vector<VekMathPoint> points;
  std::vector<std::array<int, 3>> triangles;  // counter-clockwise, seen from outside
  std::vector<Edge> edges;
};

// Fails when their triangles make no sense.
HRESULT MakeBody(const std::vector<VekFaceMesh>& faces, const Vek4x4Matrix& matrix, TessellatedBody& body);

// Adds a body for each leaf with faces, placed by the matrix. Fails, and adds none, when a primitive is
// missing or its triangles make no sense.
HRESULT AreaLoad3DStructure(const Vek3DRep* representation, const Vek4x4Matrix& matrix,
                            std::vector<TessellatedBody>& bodies);
