/*
 * Measures the bodies that a cut leaves whole, and tells how far to move them towards the eye so
 * that they are drawn before the cut. The constructor gathers box, middle and depth; StepBefore
 * works from these and changes nothing.
 */
#include "preprocessing/uncut_parts.h"

#include <algorithm>
#include <vector>

#include "preprocessing/body_cutter.h"

UncutParts::UncutParts(const VekDocumentInstance& instance, unsigned flags, const VekMathDirection& sight,
                       const VekMathDirection& up)
    : toView_(instance.GetTransformation()), sight_(sight) {
  constexpr double kRounding = 1e-6;
  std::vector<VekMathPoint> corners;
  for (const auto& solid : instance.GetSolids()) {
    if (!solid || !(solid->Flags & flags)) continue;
    const VekMathBox box = GetBoxOf(*solid);
    const VekMathTransformation placement = instance.GetPlacementOf(*solid);
    for (int i = 0; i < 8 && !box.IsEmpty(); ++i) corners.push_back(placement * box.GetCorner(i));
  }
  if (corners.empty()) return;
  middle_ = corners.front();
  auto measure = [&](const VekMathDirection& direction) {
    // The first corner projects to 0, so starting there is exact. A range from -2 to 6 gives a
    // depth of 8 and moves the middle by 2.
    double low = 0, high = 0;
    for (const VekMathPoint& corner : corners) {
      low = std::min(low, (corner - corners.front()) * direction);
      high = std::max(high, (corner - corners.front()) * direction);
    }
    middle_ += direction * ((low + high) / 2);
    return high - low;
  };
  for (const VekMathPoint& corner : corners) box_.AddPoint(corner);
  depth_ = measure(sight);
  // Each call also centers the middle along its own direction, so all three are needed.
  const double height = measure(up), width = measure(up ^ sight);
  pointAtEye_ = depth_ > std::max(width, height) + kRounding;
}

std::optional<VekMathTransformation> UncutParts::StepBefore(double behind) const {
  // Outlines of threads do not lie in one plane. Farther off the middle, the cut shows what is there.
  constexpr double kOutline = 0.1, kBesideMiddle = 0.25;  // of how deep they are
  const double step = behind + kOutline * depth_;
  // With a depth of 20 the outline adds 2: a middle 3 behind steps by 5, one 6 behind exceeds the
  // limit of 5 and stays, and one 2 before the cut needs no step. With nothing measured the depth
  // is 0, and there is no step either.
  if (pointAtEye_ || step <= 0 || behind > kBesideMiddle * depth_) return std::nullopt;
  // Read from the right: into the view, against the sight, and back into the document.
  return toView_.Inverse() * VekMathTransformation(sight_ * -step) * toView_;
}
