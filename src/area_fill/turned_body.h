// A body as it looks against the z axis, wherever in the view it stands: equal bodies that are turned the
// same way share one.
#pragma once

#include "area_fill/tessellated_body.h"
#include "platform/hidden_line/box_tree.h"

struct TurnedBody {
  struct Triangle {
    std::array<int, 3> corners;
    VekMathVector normal;
    int facing;  // 1 up, -1 down, 0 seen from the side
  };
  // Where triangles that are seen meet others.
  struct Outline {
    std::vector<int> points;
    bool isClosed;  // a last segment leads back to the first point
    vek::hlr::Box extent;
  };

  // Of the way into the view only its turn counts.
  TurnedBody(const TessellatedBody& body, const VekMathTransformation& view);
  // How far it reaches that way.
  double FindHighest(const VekMathVector& direction) const;

  const bool isClosed;
  const double sag;
  std::vector<VekMathPoint> points;
  std::vector<Triangle> triangles;
  std::vector<Outline> outlines;
  vek::hlr::Box extent;
  // All of it lies on or above this plane, which looks up. A flat face lies in it.
  VekMathVector up;
  double floor = 0;

 private:
  void AreaLoad2DStructure(const TessellatedBody& body);
};

inline vek::hlr::Vec ToVec(const VekMathPoint& p) {
  return {p.GetX(), p.GetY(), p.GetZ()};
}
