// Which piece of an edge a raster line is. Cuts, and whatever stands before it, leave several, which all have
// the tag of the edge.
#pragma once

#include <optional>

#include "interfaces/polyline.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

// Where the cell of a line lies in a view. Seen from there, pieces stay where they are while the part grows.
struct VekLineFrame {
  VekLineFrame() = default;  // the view's own, for lines whose cell is not known
  VekLineFrame(VekCell& cell, const VekMathTransformation& placement, const VekMathPlane& projection);

  VekMathPoint2D origin;
  double size = 1;
};

class VekLinePiece {
 public:
  VekLinePiece(const Polyline& line, const VekLineFrame& frame);
  // As numbers to keep. Nothing when they are none.
  static std::optional<VekLinePiece> Read(const VekRawColldouble& kept);
  VekRawColldouble Write() const;

  bool IsSame(const VekLinePiece& other) const;
  // Positions of the pieces that this one has become: more than one when it was cut again, none when it is
  // covered.
  std::vector<int> FindIn(const std::vector<VekLinePiece>& pieces) const;

 private:
  using Points = std::vector<VekMathPoint2D>;
  explicit VekLinePiece(Points points) : points_(std::move(points)) {}
  double DistanceTo(const VekMathPoint2D& point) const;
  const VekMathPoint2D& Middle() const { return points_[1]; }

  Points points_;  // start, middle and end
};
