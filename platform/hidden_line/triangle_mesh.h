// Triangles with their neighbours. Inside this service only.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/hidden_line/numbers.h"

namespace vek::hlr {

class TriangleMesh {
 public:
  struct Triangle {
    int corners[3];  // counter-clockwise seen from outside
    int face;        // given by whoever added it
  };
  struct Edge {
    int from, to;
    int left, right;  // triangles on both sides; -1: none
  };

  // Answers its number; equal points are one.
  int AddPoint(const Vec& point);
  // `normal`: of length 1, out of the material; 0 when nobody can tell.
  void AddTriangle(int a, int b, int c, int face, const Vec& normal);
  // After the last triangle.
  void FindEdges();

  const std::vector<Vec>& GetPoints() const { return points_; }
  const std::vector<Triangle>& GetTriangles() const { return triangles_; }
  const std::vector<Edge>& GetEdges() const { return edges_; }
  // Null when no triangle has it.
  const Edge* FindEdge(int a, int b) const;
  const Vec& GetNormal(int triangle) const { return normals_[triangle]; }

 private:
  void Grow();

  // Numbers of points, each at the first free place behind that of its hash; -1 where there is none. A map
  // that asks for memory for every point takes thrice the time.
  std::vector<int> numbers_;
  std::vector<Vec> points_, normals_;
  std::vector<Triangle> triangles_;
  std::vector<Edge> edges_;     // by their lower point
  std::vector<int> firstEdge_;  // of each point
};

// Joins edges, given as pairs of points, to lines that are as long as possible. A ring ends where it begins.
std::vector<std::vector<int>> JoinEdges(const std::vector<std::pair<int, int>>& edges);

}  // namespace vek::hlr
