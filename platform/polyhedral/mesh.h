// What the services on meshes share.
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <memory>
#include <numeric>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/polyhedral/body.h"

namespace vek::mesh {

using Side = VekPolySide;

// The sides of triangles, by their points. Eight bytes each: large meshes have millions of them.
class Sides {
 public:
  // `forEachTriangle(add)` calls `add(triangle, number)` for all of them. It does so twice.
  template <class ForEachTriangle>
  explicit Sides(const ForEachTriangle& forEachTriangle) {
    forEachTriangle([&](const VekPolyTriangle& triangle, int) {
      for (int i = 0; i < 3; ++i) {
        const std::size_t low = std::min(triangle[i], triangle[(i + 1) % 3]);
        if (low + 3 > begins_.size()) begins_.resize(low + 3);
        ++begins_[low + 2];
      }
    });
    std::partial_sum(begins_.begin(), begins_.end(), begins_.begin());
    sides_ = std::make_unique_for_overwrite<Compact[]>(begins_.empty() ? 0 : begins_.back());
    // Filling moves each of the begins to the next one.
    forEachTriangle([&](const VekPolyTriangle& triangle, int number) {
      for (int i = 0; i < 3; ++i) {
        const int a = triangle[i], b = triangle[(i + 1) % 3];
        sides_[begins_[std::min(a, b) + 1]++] = {std::max(a, b),
                                                 std::uint32_t(number) << 1 | std::uint32_t(a < b)};
      }
    });
    if (!begins_.empty()) begins_.pop_back();
    for (std::size_t point = 1; point < begins_.size(); ++point)
      std::sort(&sides_[begins_[point - 1]], &sides_[begins_[point]]);
  }

  // Their numbers are their positions.
  explicit Sides(const std::vector<VekPolyTriangle>& triangles)
      : Sides([&](auto add) {
          for (int i = 0; i < static_cast<int>(triangles.size()); ++i) add(triangles[i], i);
        }) {}

  // Calls `act(first, end)` for the sides that lie on each other, in a fixed order.
  template <class Act>
  void ForEachEdge(Act act) const {
    std::vector<Side> edge;
    for (int low = 0; low + 1 < static_cast<int>(begins_.size()); ++low)
      for (int i = begins_[low]; i < begins_[low + 1];) {
        edge.clear();
        for (const int high = sides_[i].high; i < begins_[low + 1] && sides_[i].high == high; ++i)
          edge.push_back(Expand(low, sides_[i]));
        act(edge.cbegin(), edge.cend());
      }
  }

  // Calls `act(side)` for those between two points.
  template <class Act>
  void ForEachBetween(int a, int b, Act act) const {
    const auto [low, high] = std::pair(std::min(a, b), std::max(a, b));
    if (low + 1 >= static_cast<int>(begins_.size())) return;
    for (int i = begins_[low]; i < begins_[low + 1]; ++i)
      if (sides_[i].high == high) act(Expand(low, sides_[i]));
  }

 private:
  struct Compact {
    int high;
    std::uint32_t triangle;  // twice its number, and 1 more when it runs up
    auto operator<=>(const Compact&) const = default;
  };
  static Side Expand(int low, const Compact& side) {
    return {low, side.high, static_cast<int>(side.triangle >> 1), (side.triangle & 1) != 0};
  }

  std::vector<int> begins_;  // of the sides of each lower point
  std::unique_ptr<Compact[]> sides_;
};

// The same for a list that is sorted by points.
template <class Act>
void ForEachEdge(const std::vector<Side>& sides, Act act) {
  for (auto first = sides.begin(), end = first; first != sides.end(); first = end) {
    while (end != sides.end() && end->low == first->low && end->high == first->high) ++end;
    act(first, end);
  }
}

// Calls `act(triangle, face)` for every triangle of a body.
template <class Act>
void ForEachTriangle(const VekPolyBody& body, Act act) {
  for (int i = 0; i < body.GetNbFaces(); ++i)
    for (const VekPolyTriangle& triangle : body.GetFace(i)->GetTriangles()) act(triangle, i);
}

// The triangles of all faces by their numbers, one after the other.
class TriangleNumbers {
 public:
  explicit TriangleNumbers(const VekPolyBody& body) : body_(body) {
    for (int i = 0; i < body.GetNbFaces(); ++i)
      firsts_.push_back(firsts_.back() + static_cast<int>(body.GetFace(i)->GetTriangles().size()));
  }
  int Size() const { return firsts_.back(); }
  int GetFirst(int face) const { return firsts_[face]; }
  int GetFace(int triangle) const {
    return static_cast<int>(std::upper_bound(firsts_.begin(), firsts_.end(), triangle) - firsts_.begin()) - 1;
  }
  bool IsIn(int triangle, int face) const {
    return triangle >= firsts_[face] && triangle < firsts_[face + 1];
  }
  const VekPolyTriangle& operator[](int triangle) const {
    const int face = GetFace(triangle);
    return body_.GetFace(face)->GetTriangles()[triangle - firsts_[face]];
  }

 private:
  const VekPolyBody& body_;
  std::vector<int> firsts_{0};  // of each face, and the end
};

// Whether the triangles at an edge do not run against each other in pairs.
template <class Iterator>
bool IsOpen(Iterator first, Iterator end) {
  int balance = 0;
  for (; first != end; ++first) balance += first->runsUp ? 1 : -1;
  return balance != 0;
}
inline int CountOpenEdges(const Sides& sides) {
  int open = 0;
  sides.ForEachEdge([&](auto first, auto end) { open += IsOpen(first, end); });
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

// Finds points by their place.
class PointGrid {
 public:
  // The list may grow, and move.
  PointGrid(const std::vector<VekMathPoint>& points, double tolerance)
      : points_(points), tolerance_(tolerance), cell_(std::max(32 * tolerance, 1.0e-9)) {}

  // Makes room.
  void Reserve(std::size_t points) {
    next_.reserve(points);
    Resize(std::bit_ceil(2 * points + 1));
  }

  // Fetches what a later call will look at, so that it need not wait for the memory.
  void Prepare(const VekMathPoint& point) const {
    if (!slots_.empty()) __builtin_prefetch(&slots_[HashOf(point) / kCellsOfSlot], 1);
  }

  // The first point within the tolerance. When there is none, `number` itself: that is where the point stands
  // in the list, or will before the next call.
  int FindOrAdd(const VekMathPoint& point, int number) {
    int found = kNone;
    ForEachNear(point, [&](int known) {
      if (found == kNone || known < found)
        if (points_[known].DistanceTo(point) <= tolerance_) found = known;
    });
    if (found != kNone) return found;
    if (++count_ > slots_.size()) Resize(std::max<std::size_t>(64, 4 * slots_.size()));
    if (number >= static_cast<int>(next_.size())) next_.resize(number + 1);
    Link(number, point);
    return number;
  }

 private:
  static constexpr int kNone = -1, kCellsOfSlot = 4;

  template <class Act>
  void ForEachNear(const VekMathPoint& point, Act act) const {
    if (slots_.empty()) return;
    std::int64_t low[3], high[3];
    const double coordinates[] = {point.GetX(), point.GetY(), point.GetZ()};
    for (int i = 0; i < 3; ++i) {
      low[i] = Index(coordinates[i] - tolerance_);
      high[i] = Index(coordinates[i] + tolerance_);
    }
    for (std::int64_t x = low[0]; x <= high[0]; ++x)
      for (std::int64_t y = low[1]; y <= high[1]; ++y)
        for (std::int64_t z = low[2]; z <= high[2]; ++z) {
          const std::size_t cell = Hash(x, y, z);
          if (!isUsed_[cell]) continue;
          for (int i = slots_[cell / kCellsOfSlot]; i != kNone; i = next_[i]) act(i);
        }
  }
  // Cells share numbers: what is there by chance is not near.
  std::size_t Hash(std::int64_t x, std::int64_t y, std::int64_t z) const {
    std::uint64_t hash = std::uint64_t(x) * 0x9E3779B97F4A7C15ull ^ std::uint64_t(y) * 0xC2B2AE3D27D4EB4Full ^
                         std::uint64_t(z) * 0x165667B19E3779F9ull;
    return (hash ^ hash >> 32) & (isUsed_.size() - 1);
  }
  std::size_t HashOf(const VekMathPoint& point) const {
    return Hash(Index(point.GetX()), Index(point.GetY()), Index(point.GetZ()));
  }
  void Link(int number, const VekMathPoint& point) {
    const std::size_t cell = HashOf(point);
    isUsed_[cell] = true;
    next_[number] = std::exchange(slots_[cell / kCellsOfSlot], number);
  }
  void Resize(std::size_t slots) {
    const std::vector<int> before = std::exchange(slots_, std::vector<int>(slots, kNone));
    isUsed_.assign(kCellsOfSlot * slots, false);
    for (int first : before)
      for (int number = first, next; number != kNone; number = next) {
        next = next_[number];
        Link(number, points_[number]);
      }
  }
  std::int64_t Index(double coordinate) const {
    return static_cast<std::int64_t>(std::floor(coordinate / cell_));
  }

  const std::vector<VekMathPoint>& points_;
  double tolerance_, cell_;
  std::size_t count_ = 0;
  std::vector<int> slots_, next_;  // the last point of each slot, and the one that came before each point
  std::vector<bool> isUsed_;       // the cells: so few bits that they stay at hand, where slots do not
};

}  // namespace vek::mesh
