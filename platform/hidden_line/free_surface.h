// A surface without a formula of its own, as cubic patches that the engine evaluates itself.
#pragma once

#include "platform/hidden_line/surface.h"

namespace vek::hlr {

class Patches : public FreeForm {
 public:
  Patches(const Handle(Geom_Surface) & surface, const Box& parameters, double scaleU, double scaleV);

  Vec NormalAt(const Vec& parameters) const override;
  Vec NormalBeside(const Vec& parameters, const Vec& step) const override;
  void FindHits(const Vec& origin, const Vec& direction, std::vector<Hit>& hits) const override;
  bool IsSeenFromSide(const Vec& direction, double tolerance) const override;
  void FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const override;

 private:
  class Tracer;
  struct Point {
    Vec point, normal, alongU, alongV;  // the normal is the product of the derivatives
  };
  // A corner of four patches.
  struct Corner {
    Vec point, alongU, alongV, twist;
  };

  // A side of the grid: its points are `first`, `first` + `step` ….
  struct Side {
    int first, step, count;
    bool isSeam = false;  // the surface goes on at the opposite side
    bool isPole = false;  // all of it is one point
  };

  Point Evaluate(const Vec& parameters) const;
  int At(int i, int j) const { return j * static_cast<int>(us_.size()) + i; }
  void FindSides();
  void UnitePole(const Side& side);
  void IndexPatches();

  Box parameters_;
  std::vector<double> us_, vs_;  // scaled parameters of the corners
  std::vector<Corner> corners_;
  std::vector<Vec> normals_;  // there
  std::vector<Side> sides_;   // least and greatest u, least and greatest v
};

}  // namespace vek::hlr
