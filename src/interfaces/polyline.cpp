/*
 * Keeps a running sum of segment lengths beside the points, so that a length along the line leads
 * to a point or direction, and a point back to a length. The constructor fills the sums, one for
 * each segment, and later queries count and measure segments by them. Moving all points by the
 * same vector leaves them valid.
 */
#include "interfaces/polyline.h"

#include <algorithm>

#include "platform/math/polygons.h"

Polyline::Polyline(std::vector<VekMathPoint2D> points, Kind kind) : points_(std::move(points)), kind_(kind) {
  const int count = static_cast<int>(points_.size());
  // Five points make 4 open segments, 5 closed ones, or 2 separate ones with the last point
  // unused.
  int segments = count - 1;
  if (kind == kSeparate) segments = count / 2;
  if (kind == kClosed && count > 1) segments = count;
  double length = 0;
  for (int i = 0; i < segments; ++i) {
    const auto [from, to] = EndsOf(i);
    ends_.push_back(length += from.DistanceTo(to));
  }
}

Polyline::Ends Polyline::EndsOf(int segment) const {
  const std::size_t from = kind_ == kSeparate ? 2 * segment : segment;
  return {points_[from], points_[(from + 1) % points_.size()]};
}

Polyline::Segment Polyline::GetSegment(int index) const {
  const auto [from, to] = EndsOf(index);
  return {from, to, index ? ends_[index - 1] : 0, ends_[index]};
}

int Polyline::FindSegment(double length) const {
  // With ends at 3 and 7, length 3 still belongs to segment 0, 5 to segment 1, and 9 is cut to 7.
  const auto found = std::lower_bound(ends_.begin(), ends_.end(), std::min(length, GetLength()));
  return std::min(static_cast<int>(found - ends_.begin()), CountSegments() - 1);
}

VekMathPoint2D Polyline::GetPoint(double length) const {
  const Segment segment = GetSegment(FindSegment(length));
  if (length >= segment.end) return segment.to;
  if (length <= segment.start) return segment.from;
  const double part = (length - segment.start) / (segment.end - segment.start);
  return segment.from + (segment.to - segment.from) * part;
}

VekMathDirection2D Polyline::GetDirection(double length) const {
  int index = FindSegment(length);
  // Points that come twice have no direction between them.
  while (index + 1 < CountSegments() && GetSegment(index).from == GetSegment(index).to) ++index;
  const Segment segment = GetSegment(index);
  return segment.to - segment.from;
}

VekMathPoint2D Polyline::Segment::FindNearest(const VekMathPoint2D& point) const {
  return VekFindNearestOnSegment(point, from, to);
}

std::optional<Polyline::Foot> Polyline::Project(const VekMathPoint2D& point, int first) const {
  for (int i = 0; i < CountSegments(); ++i) {
    const int index = (first + i) % CountSegments();
    const Segment segment = GetSegment(index);
    const VekMathVector2D along = segment.to - segment.from;
    const double square = along.SquareNorm();
    // From (0, 0) to (4, 0), the point (1, 3) gives 4 / 16 = 0.25 and distance 3. A segment
    // without length gets -1 and is passed over.
    const double part = square > 0 ? (point - segment.from) * along / square : -1;
    if (part < 0 || part > 1) continue;
    return Foot{index, segment.start + part * (segment.end - segment.start),
                point.DistanceTo(segment.from + along * part)};
  }
  return std::nullopt;
}
