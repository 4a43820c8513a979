#include "platform/hidden_line/patch_grid.h"

#include <gtest/gtest.h>

#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "platform/hidden_line/free_surface.h"
#include "tests/hidden_line/bodies.h"

using vek::hlr::Box;
using vek::hlr::Hit;
using vek::hlr::PatchGrid;
using vek::hlr::Vec;

namespace {

Handle(Geom_BSplineSurface) WavySurface() {
  TColgp_Array2OfPnt points(1, 30, 1, 20);
  for (int i = 1; i <= 30; ++i)
    for (int j = 1; j <= 20; ++j) points(i, j) = gp_Pnt(10 * i, 10 * j, 8 * std::sin(i) * std::cos(0.7 * j));
  return GeomAPI_PointsToBSplineSurface(points).Surface();
}

// Closed around its axis, and without weights: lofts through round outlines are like this.
Handle(Geom_BSplineSurface) RoundLoft() {
  constexpr int kAround = 24, kUpwards = 30, kDegree = 3;
  TColgp_Array2OfPnt poles(1, kAround, 1, kUpwards);
  for (int i = 1; i <= kAround; ++i) {
    const double angle = 2 * std::numbers::pi * i / kAround;
    for (int j = 1; j <= kUpwards; ++j) {
      const double radius = 50 + 20 * std::sin(2 * j) + 5 * std::cos(3 * angle);
      poles(i, j) = gp_Pnt(radius * std::cos(angle), radius * std::sin(angle), 20 * j);
    }
  }
  TColStd_Array1OfReal around(0, kAround), upwards(0, kUpwards - kDegree);
  TColStd_Array1OfInteger onceAround(0, kAround), onceUpwards(0, kUpwards - kDegree);
  for (int i = 0; i <= around.Upper(); ++i) around(i) = i;
  for (int i = 0; i <= upwards.Upper(); ++i) upwards(i) = i;
  onceAround.Init(1);
  onceUpwards.Init(1);
  onceUpwards(0) = onceUpwards(upwards.Upper()) = kDegree + 1;
  return new Geom_BSplineSurface(poles, around, upwards, onceAround, onceUpwards, kDegree, kDegree, true,
                                 false);
}

// Large grids of splines work out their corners anew each time.
TEST(PatchGrid, KnowsCornersOfSplinesAsExactlyAsTheKernel) {
  struct {
    const char* name;
    Handle(Geom_BSplineSurface) surface;
    double beyond;  // how far the face runs over the ends of a ring, in turns
  } cases[] = {
      {"waves", WavySurface(), 0},
      {"torus", GeomConvert::SurfaceToBSplineSurface(new Geom_ToroidalSurface(gp_Ax3(), 100, 40)), 0.3},
      {"round loft", RoundLoft(), 0},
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
    int wrong = 0;
    for (std::size_t i = 0; i < us.size(); ++i) {
      for (std::size_t j = 0; j < vs.size(); ++j) {
        const PatchGrid::Corner corner = grid.GetCorner(static_cast<int>(i), static_cast<int>(j));
        gp_Pnt point;
        gp_Vec alongU, alongV, uu, vv, twist;
        c.surface->D2(us[i] / kScaleU, vs[j] / kScaleV, point, alongU, alongV, uu, vv, twist);
        auto compare = [&](const Vec& own, const gp_XYZ& kernel, double scale) {
          const double apart = (own * scale - Vec{kernel.X(), kernel.Y(), kernel.Z()}).Length();
          if (!(apart < 1e-8 * (1 + kernel.Modulus()))) ++wrong;  // also what is no number
        };
        compare(corner.point, point.XYZ(), 1);
        compare(corner.alongU, alongU.XYZ(), kScaleU);
        compare(corner.alongV, alongV.XYZ(), kScaleV);
        compare(corner.twist, twist.XYZ(), kScaleU * kScaleV);
      }
    }
    EXPECT_EQ(wrong, 0);
  }
}

Box ParametersOf(const Handle(Geom_Surface) & surface) {
  Box all;
  surface->Bounds(all.low.x, all.high.x, all.low.y, all.high.y);
  all.low.z = all.high.z = 0;
  return all;
}

TEST(PatchGrid, IsAsGoodAsTheSurfaceOnEachTurnOfAThread) {
  const Handle(Geom_BSplineSurface) flank = bodies::Flank(40);
  const Box all = ParametersOf(flank);
  const PatchGrid grid(flank, all, 1, 1);
  vek::hlr::PatchWalker walker(grid, all);
  double farthest = 0;
  for (double v = all.low.y; v < all.high.y; v += 0.37) {
    const Vec own = walker.At({0.3, v, 0}).point;
    farthest = std::max(farthest, flank->Value(0.3, v).Distance(gp_Pnt(own.x, own.y, own.z)));
  }
  EXPECT_LT(farthest, 1e-5);
}

// It rises from a few spans of a plate that is flat all around.
TEST(PatchGrid, KnowsASmallBumpOnALargeFace) {
  constexpr double kSize = 30;
  const Handle(Geom_BSplineSurface) plate = GeomConvert::SurfaceToBSplineSurface(
      new Geom_RectangularTrimmedSurface(new Geom_Plane(gp_Ax3()), 0.0, kSize, 0.0, kSize));
  plate->IncreaseDegree(3, 3);
  for (int i = 1; i < kSize; ++i) {
    plate->InsertUKnot(i, 1, 1e-9);
    plate->InsertVKnot(i, 1, 1e-9);
  }
  plate->SetPole(8, 20, plate->Pole(8, 20).Translated(gp_Vec(0, 0, 2)));
  const Box all = ParametersOf(plate);
  const PatchGrid grid(plate, all, 1, 1);
  vek::hlr::PatchWalker walker(grid, all);
  double farthest = 0;
  for (double u = all.low.x; u < all.high.x; u += 0.37)
    for (double v = all.low.y; v < all.high.y; v += 0.37) {
      const Vec own = walker.At({u, v, 0}).point;
      farthest = std::max(farthest, plate->Value(u, v).Distance(gp_Pnt(own.x, own.y, own.z)));
    }
  EXPECT_LT(farthest, 1e-3);
}

// Outlines are found on the borders, and followed through the patches.
TEST(PatchBorder, IsExactlyWhereItsPatchesEnd) {
  const Handle(Geom_BSplineSurface) waves = WavySurface();
  const Box all = ParametersOf(waves);
  const PatchGrid grid(waves, all, 1, 1);
  vek::hlr::PatchWalker walker(grid, all);
  const int i = static_cast<int>(grid.GetUs().size()) / 2, j = static_cast<int>(grid.GetVs().size()) / 3;
  for (int alongU : {0, 1}) {
    const int k = i + alongU, l = j + 1 - alongU;
    const vek::hlr::PatchBorder border(grid, walker, i, j, k, l);
    for (double ratio : {0.0, 0.3, 0.9}) {
      const Vec from = {grid.GetUs()[i], grid.GetVs()[j], 0}, to = {grid.GetUs()[k], grid.GetVs()[l], 0};
      const Vec place = from + (to - from) * ratio;
      const vek::hlr::PatchWalker::Point expected = walker.At(place);
      EXPECT_EQ((border.PointAt(place) - expected.point).Length(), 0);
      EXPECT_EQ((border.NormalAt(place) - expected.normal).Length(), 0);
    }
  }
}

// Whoever asks what covers a point need not hear of what lies behind it, or looks away.
TEST(Patches, FindWhatCoversAPoint) {
  const Handle(Geom_BSplineSurface) torus =
      GeomConvert::SurfaceToBSplineSurface(new Geom_ToroidalSurface(gp_Ax3(), 100, 40));
  const vek::hlr::Patches surface(torus, ParametersOf(torus), 1, 1);
  std::size_t found = 0, expected = 0;
  for (int i = 0; i < 300; ++i) {
    const Vec origin = {130 * std::sin(i), 130 * std::cos(1.7 * i), 40 * std::sin(2.3 * i)};
    const Vec direction = Vec{std::sin(3.1 * i), std::cos(0.9 * i), std::sin(0.4 * i) + 0.1}.Unit();
    std::vector<double> covers;
    auto isCover = [&](const Hit& hit) { return hit.distance > 0 && hit.normal * direction > 0; };
    auto keep = [&](const Hit& hit) {
      if (isCover(hit)) covers.push_back(hit.distance);
      return false;
    };
    std::vector<Hit> all, hits;
    surface.FindHits(origin, direction, vek::hlr::kEndless, all);
    std::erase_if(all, std::not_fn(isCover));
    EXPECT_FALSE(surface.FindCover(origin, direction, 1, keep, hits));
    found += hits.size();
    expected += all.size();
    ASSERT_EQ(covers.size(), all.size()) << i;
    std::ranges::sort(covers);
    std::ranges::sort(all, {}, &Hit::distance);
    for (std::size_t k = 0; k < all.size(); ++k) EXPECT_NEAR(covers[k], all[k].distance, 1e-7);
    hits.clear();
    EXPECT_EQ(surface.FindCover(origin, direction, 1, isCover, hits), !all.empty());
  }
  EXPECT_GT(expected, 50u);
  EXPECT_LT(found, 2 * expected) << "most of the rest was not looked at";
}

}  // namespace
