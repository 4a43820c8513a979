// Points joined by straight lines, with the length along them: the shape of mesh lines and of raster curves.
#pragma once

#include <optional>
#include <vector>

#include "platform/math/basics.h"

class Polyline {
 public:
  enum Kind {
    kSeparate,  // two points each make a segment of their own
    kOpen,
    kClosed  // a last segment leads back to the first point
  };

  Polyline() = default;
  explicit Polyline(std::vector<VekMathPoint2D> points, Kind kind = kOpen);
  // From x and y of each point.
  template <class Number>
  Polyline(const Number* xy, int count, Kind kind = kOpen) : Polyline(MakePoints(xy, count), kind) {}

  const std::vector<VekMathPoint2D>& GetPoints() const { return points_; }
  double GetLength() const { return ends_.empty() ? 0 : ends_.back(); }
  void Move(const VekMathVector2D& way) {
    for (VekMathPoint2D& point : points_) point = point + way;
  }

  // Segments count from 0. `start` and `end` are lengths along the whole.
  struct Segment {
    VekMathPoint2D from, to;
    double start, end;
    VekMathPoint2D FindNearest(const VekMathPoint2D& point) const;
  };
  int CountSegments() const { return static_cast<int>(ends_.size()); }
  Segment GetSegment(int index) const;

  // Lengths below 0 and beyond the end stand for the ends. There must be a segment.
  VekMathPoint2D GetPoint(double length) const;
  VekMathDirection2D GetDirection(double length) const;

  // Where the point stands at a right angle over a segment.
  struct Foot {
    int segment;
    double length, distance;
  };
  // On the first segment that has it, not the nearest one: the search goes round once from segment `first`,
  // so that whoever follows the line stays on it.
  std::optional<Foot> Project(const VekMathPoint2D& point, int first = 0) const;

 private:
  template <class Number>
  static std::vector<VekMathPoint2D> MakePoints(const Number* xy, int count) {
    std::vector<VekMathPoint2D> points;
    for (int i = 0; i < count; ++i) points.emplace_back(xy[2 * i], xy[2 * i + 1]);
    return points;
  }
  struct Ends {
    VekMathPoint2D from, to;
  };
  Ends EndsOf(int segment) const;
  int FindSegment(double length) const;

  std::vector<VekMathPoint2D> points_;
  std::vector<double> ends_;  // the length at the end of each segment
  Kind kind_ = kOpen;
};
