// A surface without a formula of its own, as cubic patches that the engine evaluates itself.
#pragma once

#include "platform/hidden_line/box_tree.h"
#include "platform/hidden_line/surface.h"

namespace vek::hlr {

struct Surface::Grid {
  Grid(const Handle(Geom_Surface) & surface, const Box& parameters, double scaleU, double scaleV);

  const Box& GetSpace() const { return space_; }
  Vec NormalAt(const Vec& parameters) const;
  void FindHits(const Vec& origin, const Vec& direction, std::vector<Hit>& hits) const;
  bool IsSeenFromSide(const Vec& direction, double tolerance) const;
  void FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const;
  Vec NormalBeside(const Vec& parameters, const Vec& step) const;

 private:
  class Tracer;
  struct Point {
    Vec point, normal, alongU, alongV;  // the normal is the product of the derivatives
  };
  // A corner of four patches.
  struct Corner {
    Vec point, alongU, alongV, twist;
  };

  Point Evaluate(const Vec& parameters) const;
  int At(int i, int j) const { return j * static_cast<int>(us_.size()) + i; }
  void IndexPatches();

  Box parameters_, space_;
  std::vector<double> us_, vs_;  // scaled parameters of the corners
  std::vector<Corner> corners_;
  std::vector<Vec> normals_;  // there
  BoxTree patches_;
};

}  // namespace vek::hlr
