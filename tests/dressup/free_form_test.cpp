// Cylinders that came as free-form surfaces.
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>

#include "platform/geometry/kernel.h"
#include "tests/dressup/shown_part.h"

TEST(FreeFormCylinders, HaveAxisAndCenterLinesToo) {
  constexpr double kRadius = 5, kHeight = 20;
  const Handle(Geom_Surface) cylinder = new Geom_RectangularTrimmedSurface(
      new Geom_CylindricalSurface(gp_Ax3(gp_Pnt(10, 30, 0), gp::DZ()), kRadius), 0, VekPI, 0, kHeight);
  for (const bool turnsAlongV : {false, true})
    for (const double dent : {0.0, 0.004, 0.1}) {  // many files have them no rounder than the second one
      SCOPED_TRACE(testing::Message() << "along v: " << turnsAlongV << ", dent: " << dent);
      const bool isRound = dent < 0.1;
      const Handle(Geom_BSplineSurface) surface = GeomConvert::SurfaceToBSplineSurface(cylinder);
      for (const int end : {1, 2})
        surface->SetPole(2, end, surface->Pole(2, end).Translated(gp_Vec(0, dent, 0)));
      if (turnsAlongV) surface->ExchangeUV();
      const ExamplePart part("Part"), source("Source");
      const VekGeoFactory_var geometry = source.document->GetResultContainer();
      part.factory->CreateImport(
          part.body, vek::kernel::CreateBody(geometry, BRepBuilderAPI_MakeFace(surface, 1e-6).Shape()));
      part.part->Update();
      EXPECT_EQ(ShownPart(part, FromTheFront()).Dump(), isRound ? "axis 10,0 10,20\n" : "");
      EXPECT_EQ(ShownPart(part, FromAbove()).Dump(), isRound ? "center 10,30 5\n" : "");
    }
}
