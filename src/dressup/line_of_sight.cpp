/*
 * Tests, in space and in the view, what lies in line with a given point. MeetsCuboid follows a
 * line of sight through a box in space. ListShownCuts projects the segments of a section profile
 * into the view, and IsInLineWithCut takes that list to judge a point of the view.
 */
#include "dressup/line_of_sight.h"

#include <algorithm>
#include <cmath>

#include "platform/drafting/coordinate_services.h"

bool MeetsCuboid(const Cuboid& cuboid, const VekMathPoint& point, const VekMathVector& sight) {
  constexpr double kOnSide = 1e-6, kAlongSide = 1e-12;
  double from = -VekMathInfinite, to = VekMathInfinite;
  // Measured along edge i the cuboid reaches from 0 to 1, and each pass narrows the stretch of the
  // sight that is inside. In a unit cube at the origin, point (0.5, 0.5, -3) with sight (0, 0, 1)
  // keeps about 3 to 4, so it meets.
  for (int i = 0; i < 3; ++i) {
    const VekMathVector across = cuboid.edges[(i + 1) % 3] ^ cuboid.edges[(i + 2) % 3];
    const double depth = cuboid.edges[i] * across;
    // Flat edges span no volume to divide by; such a cuboid counts as met.
    if (depth == 0) return true;
    const double start = (point - cuboid.corner) * across / depth, slope = sight * across / depth;
    if (std::abs(slope) < kAlongSide) {
      if (start < -kOnSide || start > 1 + kOnSide) return false;
      continue;
    }
    const double first = (-kOnSide - start) / slope, last = (1 + kOnSide - start) / slope;
    from = std::max(from, std::min(first, last));
    to = std::min(to, std::max(first, last));
  }
  return from <= to;
}

std::vector<VekMathLine2D> ListShownCuts(const SectionProfile& section, const VekBaseUnknown_var& line,
                                         const VekDftGenCoordConvertor& convertor) {
  // When Find knows no segment for `line`, own is null and the loop takes all segments.
  const SectionSegment* own = line && section.IsUnfolded() ? section.Find(line) : nullptr;
  std::vector<VekMathLine2D> cuts;
  for (const SectionSegment& segment : section.segments) {
    if (own && own != &segment) continue;
    VekMathPoint2D start, end;
    VekMathLine2D cut;
    if (SUCCEEDED(convertor.SpaceToView(segment.unfolding * segment.start, start)) &&
        SUCCEEDED(convertor.SpaceToView(segment.unfolding * segment.end, end)) &&
        SUCCEEDED(cut.Set(start, end)))
      cuts.push_back(cut);
  }
  return cuts;
}

bool IsInLineWithCut(const std::vector<VekMathLine2D>& cuts, const VekMathPoint2D& point) {
  constexpr double kOnEnd = 1e-3;
  return cuts.empty() || std::any_of(cuts.begin(), cuts.end(), [&](const VekMathLine2D& cut) {
           // Only the place along the cut counts, not the distance from it: for a cut from (0, 0)
           // to (50, 0), point (20, 300) is in line and (60, 0) is not.
           const double at = (point - cut.GetOrigin()) * cut.GetDirection();
           return at >= -kOnEnd && at <= cut.GetLength() + kOnEnd;
         });
}
