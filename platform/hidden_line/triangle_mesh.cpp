#include "platform/hidden_line/triangle_mesh.h"

#include <bit>
#include <unordered_map>

namespace vek::hlr {

static std::size_t HashOf(const Vec& p) {
  std::uint64_t hash = 0;
  for (double value : {p.x, p.y, p.z}) {
    hash = (hash ^ std::bit_cast<std::uint64_t>(value)) * 0x9E3779B97F4A7C15ull;
    hash ^= hash >> 32;
  }
  return hash;
}

int TriangleMesh::AddPoint(const Vec& point) {
  const Vec p = {point.x + 0.0, point.y + 0.0, point.z + 0.0};  // there is but one zero
  if (2 * points_.size() >= numbers_.size()) Grow();
  const std::size_t last = numbers_.size() - 1;
  std::size_t place = HashOf(p) & last;
  for (; numbers_[place] >= 0; place = (place + 1) & last)
    if (const Vec& known = points_[numbers_[place]]; known.x == p.x && known.y == p.y && known.z == p.z)
      return numbers_[place];
  numbers_[place] = static_cast<int>(points_.size());
  points_.push_back(p);
  return numbers_[place];
}

void TriangleMesh::Grow() {
  numbers_.assign(std::max<std::size_t>(64, 2 * numbers_.size()), -1);
  const std::size_t last = numbers_.size() - 1;
  for (int number = 0; number < static_cast<int>(points_.size()); ++number) {
    std::size_t place = HashOf(points_[number]) & last;
    while (numbers_[place] >= 0) place = (place + 1) & last;
    numbers_[place] = number;
  }
}

void TriangleMesh::AddTriangle(int a, int b, int c, int face, const Vec& normal) {
  if (a == b || b == c || c == a) return;
  triangles_.push_back({{a, b, c}, face});
  normals_.push_back(normal);
}

void TriangleMesh::FindEdges() {
  // Sides of triangles, sorted by their lower point.
  struct Side {
    int to, triangle;
    bool isUpwards;
  };
  std::vector<int> first(points_.size() + 1);
  auto eachSide = [&](auto act) {
    for (int t = 0; t < static_cast<int>(triangles_.size()); ++t) {
      const int* corners = triangles_[t].corners;
      for (int i = 0; i < 3; ++i) {
        int a = corners[i], b = corners[(i + 1) % 3];
        act(std::min(a, b), Side{std::max(a, b), t, a < b});
      }
    }
  };
  eachSide([&](int from, const Side&) { ++first[from + 1]; });
  for (std::size_t i = 1; i < first.size(); ++i) first[i] += first[i - 1];
  std::vector<Side> sides(first.back());
  std::vector<int> next(first.begin(), first.end() - 1);
  eachSide([&](int from, const Side& side) { sides[next[from]++] = side; });

  edges_.clear();
  firstEdge_.assign(points_.size() + 1, 0);
  for (int from = 0; from < static_cast<int>(points_.size()); ++from) {
    int begin = static_cast<int>(edges_.size());
    firstEdge_[from] = begin;
    for (int i = first[from]; i < first[from + 1]; ++i) {
      const Side& side = sides[i];
      auto place = [&](Edge& edge) -> int& { return side.isUpwards ? edge.left : edge.right; };
      auto isMine = [&](Edge& edge) { return edge.to == side.to && place(edge) < 0; };
      auto edge = std::find_if(edges_.begin() + begin, edges_.end(), isMine);
      if (edge == edges_.end()) edge = edges_.insert(edges_.end(), {from, side.to, -1, -1});
      place(*edge) = side.triangle;
    }
  }
  firstEdge_.back() = static_cast<int>(edges_.size());
}

const TriangleMesh::Edge* TriangleMesh::FindEdge(int a, int b) const {
  if (a < 0 || b < 0) return nullptr;
  if (a > b) std::swap(a, b);
  for (int i = firstEdge_[a]; i < firstEdge_[a + 1]; ++i)
    if (edges_[i].to == b) return &edges_[i];
  return nullptr;
}

std::vector<std::vector<int>> JoinEdges(const std::vector<std::pair<int, int>>& edges) {
  std::unordered_map<int, std::vector<int>> at;  // edges of each point
  for (int i = 0; i < static_cast<int>(edges.size()); ++i) {
    at[edges[i].first].push_back(i);
    at[edges[i].second].push_back(i);
  }
  std::vector<char> isUsed(edges.size());
  std::vector<std::vector<int>> lines;
  auto follow = [&](int edge, int point) {
    lines.push_back({point});
    while (edge >= 0) {
      isUsed[edge] = true;
      point = edges[edge].first == point ? edges[edge].second : edges[edge].first;
      lines.back().push_back(point);
      const std::vector<int>& next = at[point];
      edge = next.size() != 2 ? -1 : next[0] == edge ? next[1] : next[0];
      if (edge >= 0 && isUsed[edge]) edge = -1;
    }
  };
  // From ends and forks first; what is left runs in rings.
  for (int i = 0; i < static_cast<int>(edges.size()); ++i)
    for (int point : {edges[i].first, edges[i].second})
      if (!isUsed[i] && at[point].size() != 2) follow(i, point);
  for (int i = 0; i < static_cast<int>(edges.size()); ++i)
    if (!isUsed[i]) follow(i, edges[i].first);
  return lines;
}

}  // namespace vek::hlr
