// The part of a surface that a face covers, in the surface's parameters. Inside this service only.
#pragma once

#include <vector>

#include "platform/hidden_line/curve.h"

namespace vek::hlr {

class Region {
 public:
  // Everything, without a border.
  static Region Whole() {
    Region region;
    region.isWhole_ = true;
    return region;
  }
  bool IsWhole() const { return isWhole_; }

  enum Place { kOutside, kInside, kBorder };

  // A part of the boundary, in any order. A seam closes the loop, but is no border: the face goes on behind
  // it.
  void AddBorder(Curve curve, double from, double to, bool isSeam, double tolerance);
  // After the last border: closes the loops, and makes the index of a region with many.
  void Close();

  const Box& GetBox() const { return box_; }
  // Whether the box lies in it, clear of its border. May say no where that would take long to find out.
  bool Surrounds(const Box& box) const;
  // Whether the straight stretch between two points lies in it or on its border, no farther off than the
  // tolerance. May say no where the border comes near.
  bool Holds(const Vec& from, const Vec& to, double tolerance) const;
  // kBorder within the tolerance of the border.
  Place Locate(const Vec& point, double tolerance) const;

 private:
  struct Part {
    Piece piece;
    int curve;
    bool isSeam;
    double tolerance;

    bool MayMeet(const Box& box) const;
  };
  struct Touch {
    bool border = false, seam = false;
  };
  void BridgeGaps();
  // Whether a ray from the point to the right crosses the part. Notes when the point lies on it.
  bool Crosses(const Part& part, const Vec& point, double tolerance, Touch& touch) const;

  std::vector<Curve> curves_;
  std::vector<Part> parts_;
  std::vector<Vec> ends_;  // of the borders, until they are closed
  Box box_;
  bool isWhole_ = false;
  // Parts by rows of equal height: those of row i stand in [rowStart_[i], rowStart_[i + 1]).
  std::vector<int> rowStart_, rowParts_;
  double rowHeight_ = 0;
};

}  // namespace vek::hlr
