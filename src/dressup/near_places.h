// Which of thousands of elements may lie on a given place: a few, told by where they are.
#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "platform/math/basics.h"

// Of points, or of segments of lines. Elements are known by their position in the owner's list; one that
// moved is added again.
class NearPlaces {
 public:
  void Clear() { *this = {}; }
  void Add(const VekMathPoint2D& point, std::size_t element) { points_.emplace(NumberOf(point), element); }
  void Add(const VekMathLine2D& segment, std::size_t element) {
    const int size = std::ilogb(std::max(segment.GetLength(), 1.0));
    const double cell = std::floor(std::ldexp(Span(segment).low, -size));
    segments_[size][cell].emplace(DistanceOf(segment), element);
  }

  // In rising order.
  std::vector<std::size_t> Find(const VekMathPoint2D& point, double tolerance) const {
    std::vector<std::size_t> found;
    Collect(points_, NumberOf(point), 2 * tolerance, found);
    return Sorted(found);
  }
  // Those on the same endless line that may touch the segment, or begin within the gap behind its end.
  // `tolerance`: also of the angle, in radians.
  std::vector<std::size_t> Find(const VekMathLine2D& segment, double tolerance, double gap) const {
    const Span span(segment);
    const double reach = std::max(segment.GetOrigin().DistanceTo({}), segment.Eval(1).DistanceTo({}));
    std::vector<std::size_t> found;
    for (const auto& [size, cells] : segments_) {
      const double longest = std::ldexp(2.4, size), margin = 2 * (tolerance * (1 + longest) + gap);
      // The farther out two segments lie, the more a small angle between them moves their distance.
      const double slack = tolerance * (2 * (reach + longest) + 3);
      const auto end = cells.upper_bound(std::floor(std::ldexp(span.high + margin, -size)));
      for (auto cell = cells.lower_bound(std::floor(std::ldexp(span.low - longest - margin, -size)));
           cell != end; ++cell)
        Collect(cell->second, DistanceOf(segment), slack, found);
    }
    return Sorted(found);
  }

 private:
  using Elements = std::multimap<double, std::size_t>;
  // Where a segment lies along the slanting direction.
  struct Span {
    explicit Span(const VekMathLine2D& segment)
        : low(NumberOf(segment.GetOrigin())), high(NumberOf(segment.Eval(1))) {
      if (low > high) std::swap(low, high);
    }
    double low, high;
  };

  // A slanting direction tells even the points of a grid apart.
  static double NumberOf(const VekMathPoint2D& point) { return point.GetX() + 0.618034 * point.GetY(); }
  // The same for all that lies on one endless line.
  static double DistanceOf(const VekMathLine2D& segment) { return segment.DistanceTo({}); }
  static void Collect(const Elements& elements, double number, double slack,
                      std::vector<std::size_t>& found) {
    const auto end = elements.upper_bound(number + slack);
    for (auto i = elements.lower_bound(number - slack); i != end; ++i) found.push_back(i->second);
  }
  static std::vector<std::size_t> Sorted(std::vector<std::size_t>& found) {
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return std::move(found);
  }

  Elements points_;  // by their number
  // By length, as a power of two, and in cells as large as that along the slanting direction; there by their
  // distance from the origin.
  std::map<int, std::map<double, Elements>> segments_;
};
