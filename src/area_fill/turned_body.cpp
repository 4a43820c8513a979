#include "area_fill/turned_body.h"

namespace {

// Lines along all edges, as long as they get. Those that come back to their start are closed: outlines have
// no loose ends that would have to be joined with what lies near them.
class OutlineTracer {
 public:
  explicit OutlineTracer(std::size_t mostEdges) { edges_.reserve(mostEdges); }
  void Add(int from, int to) { edges_.push_back({from, to}); }

  std::vector<TurnedBody::Outline> Trace() {
    ends_.reserve(2 * edges_.size());
    for (int edge = 0; edge < static_cast<int>(edges_.size()); ++edge)
      for (int point : edges_[edge]) ends_.emplace_back(point, edge);
    std::sort(ends_.begin(), ends_.end());
    isTaken_.assign(edges_.size(), 0);
    walk_.reserve(edges_.size() + 1);
    std::vector<TurnedBody::Outline> outlines;
    for (const bool fromLooseEnds : {true, false})
      for (std::size_t begin = 0, end = 0; begin < ends_.size(); begin = end) {
        while (end < ends_.size() && ends_[end].first == ends_[begin].first) ++end;
        if (fromLooseEnds && (end - begin) % 2 == 0) continue;
        while (AreaLoad2DLoop(ends_[begin].first)) {
          const bool isClosed = walk_.front() == walk_.back();
          if (isClosed) walk_.pop_back();
          outlines.push_back({walk_, isClosed, {}});
          if (fromLooseEnds) break;
        }
      }
    return outlines;
  }

 private:
  // False when no edge is left there.
  bool AreaLoad2DLoop(int point) {
    walk_.assign(1, point);
    for (;;) {
      auto next = std::lower_bound(ends_.begin(), ends_.end(), std::pair(point, 0));
      while (next != ends_.end() && next->first == point && isTaken_[next->second]) ++next;
      if (next == ends_.end() || next->first != point) return walk_.size() > 1;
      isTaken_[next->second] = 1;
      const auto& [from, to] = edges_[next->second];
      walk_.push_back(point = from == point ? to : from);
    }
  }

  std::vector<std::array<int, 2>> edges_;
  std::vector<std::pair<int, int>> ends_;  // point and edge
  std::vector<char> isTaken_;
  std::vector<int> walk_;
};

// Whether it looks up, down, or is seen from the side.
int AreaComputeTriangleVisibility(const VekMathVector& normal) {
  constexpr double kFromTheSide = 1e-6;
  return (normal.GetZ() > kFromTheSide) - (normal.GetZ() < -kFromTheSide);
}

// What its triangles look along together; the sight itself where they look to all sides.
VekMathVector FindMeanDirection(const TurnedBody& body) {
  constexpr double kSteepest = 0.1;
  VekMathVector sum(0, 0, 0);
  for (const TurnedBody::Triangle& triangle : body.triangles) {
    const VekMathPoint& a = body.points[triangle.corners[0]];
    const VekMathVector area =
        (body.points[triangle.corners[1]] - a) ^ (body.points[triangle.corners[2]] - a);
    sum += area * (triangle.facing < 0 ? -1 : 1);
  }
  const VekMathVector mean = sum.Normalized();
  return mean.GetZ() > kSteepest ? mean : VekMathVector(0, 0, 1);
}

}  // namespace

TurnedBody::TurnedBody(const TessellatedBody& body, const VekMathTransformation& view)
    : isClosed(body.isClosed), sag(body.sag) {
  points.reserve(body.points.size());
  for (const VekMathPoint& point : body.points)
    extent.Add(ToVec(points.emplace_back(VekMathPoint() + view * (point - VekMathPoint()))));
  triangles.reserve(body.triangles.size());
  for (const auto& corners : body.triangles) {
    const auto& [a, b, c] = corners;
    const VekMathVector normal = ((points[b] - points[a]) ^ (points[c] - points[a])).Normalized();
    triangles.push_back({corners, normal, AreaComputeTriangleVisibility(normal)});
  }
  AreaLoad2DStructure(body);
  up = FindMeanDirection(*this);
  floor = -FindHighest(-up);
}

void TurnedBody::AreaLoad2DStructure(const TessellatedBody& body) {
  OutlineTracer tracer(body.edges.size());
  for (const TessellatedBody::Edge& edge : body.edges)
    if (edge.second < 0 || triangles[edge.first].facing != triangles[edge.second].facing)
      tracer.Add(edge.from, edge.to);
  outlines = tracer.Trace();
  for (Outline& outline : outlines)
    for (int point : outline.points) outline.extent.Add(ToVec(points[point]));
}

double TurnedBody::FindHighest(const VekMathVector& direction) const {
  double highest = -VekMathInfinite;
  for (const VekMathPoint& point : points) highest = std::max(highest, direction * (point - VekMathPoint()));
  return highest;
}
