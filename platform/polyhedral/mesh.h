// What the services on meshes share.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/polyhedral/body.h"

namespace vek::mesh {

// One side of a triangle, from its lower to its higher point. `runsUp`: the triangle runs that way.
struct Side {
  int low, high;
  int owner;  // the triangle, or its face
  bool runsUp;
};

inline void AddSides(const VekPolyTriangle& triangle, int owner, std::vector<Side>& sides) {
  for (int i = 0; i < 3; ++i) {
    int a = triangle[i], b = triangle[(i + 1) % 3];
    sides.push_back({std::min(a, b), std::max(a, b), owner, a < b});
  }
}

// Those of a body belong to its faces.
inline std::vector<Side> ListSides(const VekPolyBody& body) {
  std::size_t triangles = 0;
  for (int i = 0; i < body.GetNbFaces(); ++i) triangles += body.GetFace(i)->GetTriangles().size();
  std::vector<Side> sides;
  sides.reserve(3 * triangles);
  for (int i = 0; i < body.GetNbFaces(); ++i)
    for (const VekPolyTriangle& triangle : body.GetFace(i)->GetTriangles()) AddSides(triangle, i, sides);
  return sides;
}

// Calls `act(first, end)` for the sides that lie on each other, in a fixed order.
template <class Act>
void ForEachEdge(std::vector<Side>& sides, Act act) {
  // Points have few sides each: laid out by their lower point, only neighbours are left to compare.
  std::vector<int> begins;
  for (const Side& side : sides) {
    if (side.low + 2 > static_cast<int>(begins.size())) begins.resize(side.low + 2);
    ++begins[side.low + 1];
  }
  std::partial_sum(begins.begin(), begins.end(), begins.begin());
  std::vector<int> next = begins;
  for (int point = 0; point + 1 < static_cast<int>(begins.size()); ++point)
    while (next[point] < begins[point + 1]) {
      Side& side = sides[next[point]];
      if (int home = next[side.low]++; side.low != point) std::swap(side, sides[home]);
    }
  for (std::size_t point = 1; point < begins.size(); ++point) {
    auto first = sides.begin() + begins[point - 1], last = sides.begin() + begins[point];
    std::sort(first, last, [](const Side& a, const Side& b) {
      return a.high != b.high ? a.high < b.high : a.owner < b.owner;
    });
    for (auto end = first; first != last; first = end) {
      while (end != last && end->high == first->high) ++end;
      act(first, end);
    }
  }
}

// Edges where the triangles do not run against each other in pairs.
inline int CountOpenEdges(std::vector<Side>& sides) {
  int open = 0;
  ForEachEdge(sides, [&](auto first, auto end) {
    int balance = 0;
    for (auto side = first; side != end; ++side) balance += side->runsUp ? 1 : -1;
    open += balance != 0;
  });
  return open;
}

inline bool IsDegenerate(const VekPolyTriangle& t) {
  return t[0] == t[1] || t[1] == t[2] || t[2] == t[0];
}
inline VekMathVector AreaVector(const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c) {
  return (b - a) ^ (c - a);
}

// Whether two directions differ so much that triangles with these normals form an edge, and an edge that
// turns so has a corner. Round surfaces come in facets with smaller angles.
inline bool IsBent(const VekMathVector& a, const VekMathVector& b) {
  constexpr double kCosine = 0.906;  // of 25 degrees
  const double size = a.Norm() * b.Norm();
  return size > 0 && a * b < kCosine * size;
}
// The same for the triangles on both sides of an edge.
inline bool IsCrease(const std::vector<VekMathPoint>& points, const VekPolyTriangle& a, bool aRunsUp,
                     const VekPolyTriangle& b, bool bRunsUp) {
  VekMathVector p = AreaVector(points[a[0]], points[a[1]], points[a[2]]),
                q = AreaVector(points[b[0]], points[b[1]], points[b[2]]);
  return IsBent(p, aRunsUp == bRunsUp ? -q : q);
}

// How often a closed mesh winds around a point: 1 inside, 0 outside, and something between for one with gaps.
template <class ForEachTriangle>
double WindingNumber(const VekMathPoint& at, ForEachTriangle forEachTriangle) {
  double twice = 0;
  forEachTriangle([&](const VekMathPoint& first, const VekMathPoint& second, const VekMathPoint& third) {
    VekMathVector a = first - at, b = second - at, c = third - at;
    double la = a.Norm(), lb = b.Norm(), lc = c.Norm();
    twice += std::atan2(a * (b ^ c), la * lb * lc + (a * b) * lc + (b * c) * la + (c * a) * lb);
  });
  return twice / (2 * VekPI);
}

// Finds points by their place. Points of one cell or of neighbouring ones may be close.
class PointGrid {
 public:
  explicit PointGrid(double tolerance) : tolerance_(tolerance), cell_(std::max(4 * tolerance, 1.0e-9)) {}

  // The first point within the tolerance, or `number` itself, which is then known from now on.
  int FindOrAdd(const VekMathPoint& point, int number) {
    int found = -1;
    ForEachNear(point, tolerance_, [&](int known, const VekMathPoint& place) {
      if (found < 0 || known < found)
        if (place.DistanceTo(point) <= tolerance_) found = known;
    });
    if (found >= 0) return found;
    const auto cell =
        cells_.try_emplace(KeyOf(Index(point.GetX()), Index(point.GetY()), Index(point.GetZ())), kNone).first;
    entries_.push_back({number, point, std::exchange(cell->second, static_cast<int>(entries_.size()))});
    return number;
  }

 private:
  static constexpr int kNone = -1;
  struct Entry {
    int number;
    VekMathPoint place;
    int next;  // of the same cell
  };
  template <class Act>
  void ForEachNear(const VekMathPoint& point, double reach, Act act) const {
    std::int64_t low[3], high[3];
    double coordinates[] = {point.GetX(), point.GetY(), point.GetZ()};
    for (int i = 0; i < 3; ++i)
      low[i] = Index(coordinates[i] - reach), high[i] = Index(coordinates[i] + reach);
    for (std::int64_t x = low[0]; x <= high[0]; ++x)
      for (std::int64_t y = low[1]; y <= high[1]; ++y)
        for (std::int64_t z = low[2]; z <= high[2]; ++z) {
          auto cell = cells_.find(KeyOf(x, y, z));
          if (cell == cells_.end()) continue;
          for (int i = cell->second; i != kNone; i = entries_[i].next)
            act(entries_[i].number, entries_[i].place);
        }
  }
  std::int64_t Index(double coordinate) const {
    return static_cast<std::int64_t>(std::floor(coordinate / cell_));
  }
  static std::uint64_t KeyOf(std::int64_t x, std::int64_t y, std::int64_t z) {
    return std::uint64_t(x) * 0x9E3779B97F4A7C15ull ^ std::uint64_t(y) * 0xC2B2AE3D27D4EB4Full ^
           std::uint64_t(z) * 0x165667B19E3779F9ull;
  }
  double tolerance_, cell_;
  std::vector<Entry> entries_;
  std::unordered_map<std::uint64_t, int> cells_;  // the last entry of each
};

}  // namespace vek::mesh
