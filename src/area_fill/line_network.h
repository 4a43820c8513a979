// Lines cut wherever they meet: they share their ends and nothing else.
#pragma once

#include <span>

#include "area_fill/area_traces.h"
#include "area_fill/planar_map.h"
#include "platform/hidden_line/box_tree.h"

// Holds sums and products of grid coordinates without rounding.
__extension__ using Wide = __int128;

struct LineNetwork {
  struct Vertex {
    // On a grid that is much finer than the tolerance. What is decided on it is exact.
    int x, y;
    VekMathPoint2D place;  // as it was given
  };
  struct Edge {
    int from, to;  // the first vertex comes before the second one
    int firstLabel;
  };

  std::span<const int> GetLabels(int edge) const {
    const std::size_t first = edges[edge].firstLabel;
    const std::size_t end =
        edge + 1 < static_cast<int>(edges.size()) ? edges[edge + 1].firstLabel : labels.size();
    return {labels.data() + first, end - first};
  }

  double cell = 0;               // of the grid
  std::vector<Vertex> vertices;  // from left to right, and upwards
  std::vector<Edge> edges;       // in the order of their vertices
  std::vector<int> labels;
};

// Cuts the lines. Ends that come within the tolerance of other lines are joined to them, by edges without
// label.
LineNetwork AreaDisconnectAllFaces(const std::vector<PlanarLine>& lines, double tolerance,
                                   const AreaTraces& traces);

// Without points that bend the line by less than the limit, in sum. The first and the last one stay.
std::vector<VekMathPoint2D> FindBends(const std::vector<VekMathPoint2D>& points, double limit);

// The grid's cells for a tolerance; larger ones where lines reach too far for them.
inline constexpr double kCellsInTolerance = 8;

// Above 0 when c lies to the left of the way from a to b, 0 when on it.
inline std::int64_t FindSide(const LineNetwork::Vertex& a, const LineNetwork::Vertex& b,
                             const LineNetwork::Vertex& c) {
  return std::int64_t{b.x - a.x} * (c.y - a.y) - std::int64_t{b.y - a.y} * (c.x - a.x);
}

// Twice the area of the triangle that the two make with the grid's origin, counter-clockwise.
inline std::int64_t FindSwept(const LineNetwork::Vertex& a, const LineNetwork::Vertex& b) {
  return std::int64_t{a.x} * b.y - std::int64_t{a.y} * b.x;
}

// Around two points, in the plane.
inline vek::hlr::Box MakeBox(double x1, double y1, double x2, double y2) {
  vek::hlr::Box box;
  box.Add(vek::hlr::Vec{x1, y1, 0});
  box.Add(vek::hlr::Vec{x2, y2, 0});
  return box;
}
inline vek::hlr::Box MakeBox(const VekMathPoint2D& a, const VekMathPoint2D& b) {
  return MakeBox(a.GetX(), a.GetY(), b.GetX(), b.GetY());
}
