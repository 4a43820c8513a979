// The lines that cut a free surface into patches, and what cubics between them need to know where they cross.
#pragma once

#include <Geom_Surface.hxx>
#include <memory>
#include <vector>

#include "platform/hidden_line/numbers.h"

namespace vek::hlr {

class PatchGrid {
 public:
  // Of four patches.
  struct Corner {
    Vec point, alongU, alongV, twist;
  };

  PatchGrid(const Handle(Geom_Surface) & surface, const Box& parameters, double scaleU, double scaleV);
  ~PatchGrid();

  // Scaled parameters of the lines, rising.
  const std::vector<double>& GetUs() const { return us_; }
  const std::vector<double>& GetVs() const { return vs_; }
  Corner GetCorner(int i, int j) const;
  Vec GetPoint(int i, int j) const;  // the corner's

 private:
  class SplineRows;
  std::vector<double> us_, vs_;
  std::vector<Corner> corners_;  // unless the spline knows them
  std::unique_ptr<const SplineRows> spline_;
};

}  // namespace vek::hlr
