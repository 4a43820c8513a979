#include "area_fill/turned_body.h"

#include "area_fill/by_vertex.h"

namespace {

using Edges = std::vector<std::array<int, 2>>;  // each between two points

// Lines along all edges, as long as they get. Those that come back to their start are closed: outlines have
// no loose ends that would have to be joined with what lies near them.
class OutlineTracer {
 public:
  OutlineTracer(const Edges& edges, std::size_t points)
      : edges_(edges), points_(points), edgesAt_(points, 2 * edges.size(), [&](const auto& add) {
          for (int edge = 0; edge < static_cast<int>(edges.size()); ++edge)
            for (int point : edges[edge]) add(point, edge);
        }) {}

  std::vector<TurnedBody::Outline> Trace() {
    isTaken_.assign(edges_.size(), 0);
    walk_.reserve(edges_.size() + 1);
    std::vector<TurnedBody::Outline> outlines;
    for (const bool fromLooseEnds : {true, false})
      for (int point = 0; point < static_cast<int>(points_); ++point) {
        if (fromLooseEnds && edgesAt_[point].size() % 2 == 0) continue;
        while (AreaLoad2DLoop(point)) {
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
      const std::span<int> around = edgesAt_[point];
      const auto next = std::find_if(around.begin(), around.end(), [&](int edge) { return !isTaken_[edge]; });
      if (next == around.end()) return walk_.size() > 1;
      isTaken_[*next] = 1;
      const auto& [from, to] = edges_[*next];
      walk_.push_back(point = from == point ? to : from);
    }
  }

  const Edges& edges_;
  const std::size_t points_;
  ByVertex edgesAt_;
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
  const bool isMirrored = view.GetMatrix().Determinant() < 0;
  for (auto corners : body.triangles) {
    if (isMirrored) std::swap(corners[1], corners[2]);  // they still look out of the body
    const auto& [a, b, c] = corners;
    const VekMathVector normal = ((points[b] - points[a]) ^ (points[c] - points[a])).Normalized();
    triangles.push_back({corners, normal, AreaComputeTriangleVisibility(normal)});
  }
  AreaLoad2DStructure(body);
  up = FindMeanDirection(*this);
  floor = -FindHighest(-up);
}

void TurnedBody::AreaLoad2DStructure(const TessellatedBody& body) {
  Edges seen;
  seen.reserve(body.edges.size());
  for (const TessellatedBody::Edge& edge : body.edges)
    if (edge.second < 0 || triangles[edge.first].facing != triangles[edge.second].facing)
      seen.push_back({edge.from, edge.to});
  outlines = OutlineTracer(seen, points.size()).Trace();
  for (Outline& outline : outlines)
    for (int point : outline.points) outline.extent.Add(ToVec(points[point]));
}

double TurnedBody::FindHighest(const VekMathVector& direction) const {
  double highest = -VekMathInfinite;
  for (const VekMathPoint& point : points) highest = std::max(highest, direction * (point - VekMathPoint()));
  return highest;
}
