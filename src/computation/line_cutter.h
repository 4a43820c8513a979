// Cuts drawn lines at the borders of regions: the profile of a detail, or the bands that a broken view leaves
// out.
#pragma once

#include "area_fill/planar_map.h"
#include "interfaces/view_request.h"
#include "platform/geometry/curves_surfaces.h"

// The same region in the plane of a view.
ViewRegion SeeFrom(const VekMathPlane& view, ViewRegion region);
// Its border, which leads back to the first point. A circle gets that many sides.
std::vector<VekMathPoint2D> TraceRegion(const ViewRegion& region, int sidesOfCircle = 96);

// Where the pieces of a curve begin and end that is cut at these parameters, rising, with both its ends.
// `least` is how long a piece has to be: the parameters of a curve may run a thousand times slower than its
// length.
std::vector<double> ListPiecesOf(VekPCurve& curve, const std::vector<double>& cuts, double least);

class LineCutter {
 public:
  using Points = std::vector<VekMathPoint2D>;

  // Only what all regions keep stays. What runs along a border stays, too, unless it is told otherwise.
  LineCutter(const std::vector<ViewRegion>& regions, const VekMathPlane& view, bool keepsBorders = true);
  ~LineCutter();
  LineCutter(const LineCutter&) = delete;

  // How far polylines may lie off the lines that they stand for. One that comes no deeper in through a side,
  // and leaves through it again, only touches it, and goes.
  void SetSag(double sag) { sag_ = sag; }
  double GetSag() const { return sag_; }

  bool Keeps(const VekMathPoint2D& point) const;
  // Whether some of a straight line lies on one of them.
  bool RunsAlongBorder(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  // Moves the points onto sides that are as near as that, but for those at which the line only passes through
  // one. What runs along a side leaves it at its end.
  void PutOnSides(Points& line, double near) const;
  // As far as a box can tell.
  enum Fate { kStays, kGoes, kMayBeCut };
  Fate Judge(const VekMathBox2D& box) const;

  // The stretches that stay, in order; one that goes on across the start of a closed curve is one.
  std::vector<VekCrvLimits> Cut(VekPCurve& curve);
  // A closed one leads back to its first point; a piece that stays whole ends there, too.
  std::vector<Points> Cut(const Points& polyline, bool isClosed = false) const;
  // What stays of an area with holes, each piece with its outline first.
  std::vector<std::vector<Points>> CutArea(const std::vector<Points>& contours) const;

 private:
  struct Border {
    ViewRegion region;  // in the plane of the view
    VekMathBox2D box;
    std::vector<VekPCurve_var> curves;  // made when a curve has to be cut
  };
  // How far along the segment, from 0 to 1, it crosses a border.
  void AddCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to,
                    std::vector<double>& crossings) const;
  void AddCrossings(VekPCurve& curve, std::vector<double>& crossings);
  std::vector<Points> CutOpen(const Points& polyline) const;
  std::vector<Points> CutClosed(Points ring) const;
  bool OnlyTouchesBorder(const Points& piece) const;

  std::vector<Border> borders_;
  const bool keepsBorders_;
  double sag_ = 0;
};
