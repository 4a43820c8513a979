// Triangles between lines in a plane. Every decision is exact, so they are found however evenly or densely
// the lines lie.
#pragma once

#include <array>
#include <utility>
#include <vector>

namespace vek::geometry {

struct PlanePoint {
  double x, y;
};
// The lower left and the upper right corner of the box around them.
std::pair<PlanePoint, PlanePoint> FindExtent(const std::vector<PlanePoint>& points);

// From point to point, which are numbered from 0.
struct Border {
  int from, to;
  bool isOutline = true;  // it has the area on one side; otherwise it runs through it
};

// What a border runs into: a line between two points, or a single point, which is both ends then.
struct Obstacle {
  int border, from, to;
};

// The area that the outlines enclose, holes left free. Each triangle counts its corners counter-clockwise,
// and all borders are sides of triangles. Empty when there is no such area: lines cross, or run through
// points of others. `obstacles` then receives them.
std::vector<std::array<int, 3>> Triangulate(const std::vector<PlanePoint>& points,
                                            const std::vector<Border>& borders,
                                            std::vector<Obstacle>* obstacles = nullptr);

}  // namespace vek::geometry
