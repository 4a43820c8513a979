// Which of thousands of elements may lie on a given place: a few, told by one number.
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
  void Add(const VekMathPoint2D& point, std::size_t element) { elements_.emplace(NumberOf(point), element); }
  void Add(const VekMathLine2D& segment, std::size_t element) {
    Reach(segment);
    elements_.emplace(NumberOf(segment), element);
  }

  // In rising order.
  std::vector<std::size_t> Find(const VekMathPoint2D& point, double tolerance) const {
    return FindAt(NumberOf(point), 2 * tolerance);
  }
  // `tolerance`: also of the angle, in radians.
  std::vector<std::size_t> Find(const VekMathLine2D& segment, double tolerance) {
    Reach(segment);
    return FindAt(NumberOf(segment), tolerance * (2 * reach_ + 3));
  }

 private:
  // A slanting direction tells even the points of a grid apart.
  static double NumberOf(const VekMathPoint2D& point) { return point.GetX() + 0.618034 * point.GetY(); }
  // The same for all that lies on one endless line.
  static double NumberOf(const VekMathLine2D& segment) { return segment.DistanceTo({}); }
  // The farther out two segments lie, the more a small angle between them moves their number.
  void Reach(const VekMathLine2D& segment) {
    for (const VekMathPoint2D& end : {segment.GetOrigin(), segment.Eval(1)})
      reach_ = std::max(reach_, end.DistanceTo({}));
  }
  std::vector<std::size_t> FindAt(double number, double slack) const {
    std::vector<std::size_t> found;
    const auto end = elements_.upper_bound(number + slack);
    for (auto i = elements_.lower_bound(number - slack); i != end; ++i) found.push_back(i->second);
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
  }

  std::multimap<double, std::size_t> elements_;
  double reach_ = 0;
};
