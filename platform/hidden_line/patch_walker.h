// Points of a surface that is kept as patches, mostly many of them within a few neighbouring ones.
#pragma once

#include "platform/hidden_line/patch_grid.h"

namespace vek::hlr {

class PatchWalker {
 public:
  struct Point {
    Vec point, normal, alongU, alongV;  // the normal is the product of the derivatives

    // How the parameters change on a small step beside the surface; not at all where they mean nothing.
    Vec Follow(const Vec& step) const;
  };

  // A normal that is no longer tells no direction.
  static constexpr double kNoNormal = 1e-10;

  // Both are borrowed. The surface lies within the parameters.
  PatchWalker(const PatchGrid& grid, const Box& parameters) : grid_(grid), parameters_(parameters) {}

  Point At(const Vec& parameters) {
    Evaluate(parameters);
    return at_;
  }
  Vec NormalAt(const Vec& parameters);
  // As the grid answers it.
  const PatchGrid::Corner& GetCorner(int i, int j);

 private:
  // Two numbers that go through the same steps at once.
  using Pair = double __attribute__((vector_size(16)));
  struct KnownCorner {
    int i = -1, j = -1;
    PatchGrid::Corner corner;
  };
  struct Patch {
    int i = -1, j = -1;
    Pair corners[4][3][4];  // of each corner and axis point, alongU, alongV and twist, both numbers alike
  };

  void Evaluate(const Vec& parameters);
  const Patch& GetPatch(int i, int j);

  const PatchGrid& grid_;
  const Box& parameters_;
  KnownCorner corners_[4][4];
  Patch patches_[2][2];
  int i_ = -1, j_ = -1;
  Vec place_{1e300, 1e300, 0};
  Point at_;  // there
};

// A line of the grid between two neighbouring corners: far less work than the surface on both sides.
class PatchBorder {
 public:
  // From the first to the second one, whose positions differ in one direction.
  PatchBorder(const PatchGrid& grid, PatchWalker& walker, int i, int j, int k, int l);

  Vec PointAt(const Vec& parameters) const;
  // The product of the derivatives.
  Vec NormalAt(const Vec& parameters) const;

 private:
  struct End {
    Vec point, along, across, twist;
  };
  static End Turned(const PatchGrid::Corner& corner, bool runsAlongU);

  bool runsAlongU_;
  double from_, to_;
  End ends_[2];
};

}  // namespace vek::hlr
