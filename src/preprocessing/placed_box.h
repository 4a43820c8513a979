// The box of a body where the view shows it, and how the surfaces that cut lie to it.
#pragma once

#include <array>
#include <vector>

#include "platform/math/transformations.h"

struct PlacedBox {
  // Bodies that come this near are cut: the modeler says what touches.
  static constexpr double kNear = 0.01;

  // In the coordinates of the body, and the way from there to the view.
  PlacedBox(const VekMathBox& box, const VekMathTransformation& toView);

  // From its middle, to either side.
  double Reach(const VekMathDirection& direction) const;
  // Whether it stays away from the stretch between two points, seen along a line of this direction only.
  bool IsApart(const VekMathDirection& along, const VekMathPoint& a, const VekMathPoint& b) const;
  bool IsApart(const VekMathDirection& normal, const VekMathPoint& ofPlane) const {
    return IsApart(normal, ofPlane, ofPlane);
  }
  // Whether the strip may touch it that leads through both points, endless in this direction. Beside a corner
  // it may be apart all the same: then the modeler finds nothing to cut.
  bool IsTouchedByStrip(const VekMathPoint& start, const VekMathPoint& end,
                        const VekMathDirection& direction) const;
  // Appends a surface as the body sees it: its number, its plane, or its axis and radius. What equal bodies
  // see alike cuts them alike.
  void Describe(int number, const VekMathPoint& point, const VekMathDirection& direction, double radius,
                std::vector<double>& surfaces) const;

  VekMathPoint center;
  VekMathVector halves[3];  // of its edges

 private:
  VekMathPoint ownCenter_;
  VekMathTransformation toBody_;
};

// From where to where a tool must reach to cut all of the box, and never less than a little around the
// origin.
std::array<double, 2> GetDepth(const VekMathBox& box, const VekMathPoint& origin,
                               const VekMathVector& direction);
