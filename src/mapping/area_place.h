// Which area of a part the user changed. A cut may part its faces in several, and so does what stands before
// them.
#pragma once

#include <optional>

#include "computation/contours.h"
#include "mapping/line_piece.h"

// It is kept as points within the area as it was, with those of the part's other areas that lie next to it.
// An area takes its place when most of it lies nearer to the former: also when the area was parted, or joined
// a smaller one.
class VekAreaPlace {
 public:
  VekAreaPlace(const Contours& own, const std::vector<Contours>& others, const VekLineFrame& frame);
  // As numbers to keep. Nothing when they are none.
  static std::optional<VekAreaPlace> Read(const VekRawColldouble& kept);
  VekRawColldouble Write() const;

  bool IsContinuedBy(const Contours& area, const VekLineFrame& frame) const;
  // In the view: nothing beside it takes the area's place, or matters when an area is kept.
  VekMathBox2D GetSurroundings(const VekLineFrame& frame) const;
  static VekMathBox2D GetSurroundings(const Contours& area);

 private:
  using Points = std::vector<VekMathPoint2D>;

  VekAreaPlace() = default;
  static double GetReach(const Points& points);

  Points own_, others_;
};
