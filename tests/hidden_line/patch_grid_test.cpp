#include "platform/hidden_line/patch_grid.h"

#include <gtest/gtest.h>

#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <cmath>

using vek::hlr::PatchGrid;
using vek::hlr::Vec;

namespace {

Handle(Geom_BSplineSurface) WavySurface() {
  TColgp_Array2OfPnt points(1, 30, 1, 20);
  for (int i = 1; i <= 30; ++i)
    for (int j = 1; j <= 20; ++j) points(i, j) = gp_Pnt(10 * i, 10 * j, 8 * std::sin(i) * std::cos(0.7 * j));
  return GeomAPI_PointsToBSplineSurface(points).Surface();
}

// Large grids of splines work out their corners anew each time.
TEST(PatchGrid, KnowsCornersOfSplinesAsExactlyAsTheKernel) {
  struct {
    const char* name;
    Handle(Geom_BSplineSurface) surface;
    double beyond;  // how far the face runs over the end of a closed surface, in turns
  } cases[] = {
      {"waves", WavySurface(), 0},
      {"torus", GeomConvert::SurfaceToBSplineSurface(new Geom_ToroidalSurface(gp_Ax3(), 100, 40)), 0.3},
  };
  constexpr double kScaleU = 3, kScaleV = 0.5;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    double lowU, highU, lowV, highV;
    c.surface->Bounds(lowU, highU, lowV, highV);
    const double shiftU = c.beyond * (highU - lowU), shiftV = c.beyond * (highV - lowV);
    const PatchGrid grid(c.surface,
                         {{(lowU + shiftU) * kScaleU, (lowV - shiftV) * kScaleV, 0},
                          {(highU + shiftU) * kScaleU, (highV - shiftV) * kScaleV, 0}},
                         kScaleU, kScaleV);
    const std::vector<double>&us = grid.GetUs(), &vs = grid.GetVs();
    ASSERT_GT(us.size() * vs.size(), 4096u);
    double worst = 0;
    for (std::size_t i = 0; i < us.size(); ++i) {
      for (std::size_t j = 0; j < vs.size(); ++j) {
        const PatchGrid::Corner corner = grid.GetCorner(static_cast<int>(i), static_cast<int>(j));
        gp_Pnt point;
        gp_Vec alongU, alongV, uu, vv, twist;
        c.surface->D2(us[i] / kScaleU, vs[j] / kScaleV, point, alongU, alongV, uu, vv, twist);
        auto compare = [&](const Vec& own, const gp_XYZ& kernel, double scale) {
          worst = std::max(worst, (own * scale - Vec{kernel.X(), kernel.Y(), kernel.Z()}).Length() /
                                      (1 + kernel.Modulus()));
        };
        compare(corner.point, point.XYZ(), 1);
        compare(corner.alongU, alongU.XYZ(), kScaleU);
        compare(corner.alongV, alongV.XYZ(), kScaleV);
        compare(corner.twist, twist.XYZ(), kScaleU * kScaleV);
      }
    }
    EXPECT_LT(worst, 1e-8);
  }
}

}  // namespace
