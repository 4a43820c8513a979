// Small bodies, made through the operators themselves.
#pragma once

#include <gtest/gtest.h>

#include "platform/geometry/measures.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"

struct Shapes {
  VekGeoFactory_var factory = VekCreateGeoFactory();

  // A closed contour of lines through the points.
  VekListPtrVekGeometry Polygon(const std::vector<VekMathPoint>& points) {
    VekListPtrVekGeometry contour;
    for (std::size_t i = 0; i < points.size(); ++i)
      contour.Append(factory->CreateLine(points[i], points[(i + 1) % points.size()]));
    return contour;
  }
  VekPlane* Level(double z) {
    return factory->CreatePlane({0, 0, z}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  }
  VekBody* Sweep(const VekListPtrVekGeometry& contour, double from, double to,
                 VekZulJournalList* journal = nullptr) {
    VekTopData data(nullptr, journal);
    VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(factory, &data, {0, 0, 1}, contour, Level(0)));
    prism->SetLimit(0, from);
    prism->SetLimit(1, to);
    prism->Run();
    return prism->GetResult();
  }
  VekBody* Box(const VekMathPoint& low, const VekMathPoint& high, VekZulJournalList* journal = nullptr) {
    double x = low.GetX(), y = low.GetY(), X = high.GetX(), Y = high.GetY();
    return Sweep(Polygon({{x, y, 0}, {X, y, 0}, {X, Y, 0}, {x, Y, 0}}), low.GetZ(), high.GetZ(), journal);
  }
  VekBody* Cylinder(const VekMathPoint& foot, double radius, double height,
                    VekZulJournalList* journal = nullptr) {
    VekListPtrVekGeometry contour;
    VekMathPoint center(foot.GetX(), foot.GetY(), 0);
    contour.Append(
        factory->CreateCircle(VekMathPlane(center, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), radius));
    return Sweep(contour, foot.GetZ(), foot.GetZ() + height, journal);
  }
  // One face on a plane, bounded by lines through points of the plane.
  VekBody* Skin(VekPlane* plane, const std::vector<VekMathPoint2D>& points,
                VekZulJournalList* journal = nullptr) {
    std::vector<VekPCurve*> curves;
    for (std::size_t i = 0; i < points.size(); ++i)
      curves.push_back(factory->CreatePLine(points[i], points[(i + 1) % points.size()], plane));
    VekTopData data(nullptr, journal);
    VekOwned<VekPGMSkin> skin(
        VekPGMCreateTopOldSkin(factory, &data, plane, int(curves.size()), curves.data()));
    skin->Run();
    return skin->GetResult();
  }
};

inline VekBody* RunOperator(VekPGMOperator* made) {
  VekOwned<VekPGMOperator> owned(made);
  owned->Run();
  return owned->GetResult();
}
inline int Count(VekBody* body, int dimension) {
  VekListPtrVekCell cells;
  if (body) body->GetCells(dimension, cells);
  return cells.Size();
}
inline VekMathBox BoxOf(VekBody* body) {
  VekMathBox box;
  body->GetBoundingBox(box);
  return box;
}
inline VekMathBox BoxOf(VekCell* cell) {
  VekMathBox box;
  cell->GetBoundingBox(box);
  return box;
}
// 100 by 60, its four upright edges rounded.
VekBody* RoundedBox(VekGeoFactory* factory, double height, double radius);
// Around the origin; the ring's axis is Z.
VekBody* Ball(VekGeoFactory* factory, double radius);
VekBody* Ring(VekGeoFactory* factory, double radius, double thickness);
void MarkRoundFaces(VekBody* body);
// 0 for null.
double AreaOf(VekBody* body);
double VolumeOf(VekBody* body);
inline void ExpectNear(const VekMathCoordinates& actual, const VekMathCoordinates& expected,
                       double tolerance = 1e-6) {
  EXPECT_NEAR(actual.GetX(), expected.GetX(), tolerance);
  EXPECT_NEAR(actual.GetY(), expected.GetY(), tolerance);
  EXPECT_NEAR(actual.GetZ(), expected.GetZ(), tolerance);
}
inline void ExpectNear(const VekMathCoordinates2D& actual, const VekMathCoordinates2D& expected) {
  EXPECT_NEAR(actual.GetX(), expected.GetX(), 1e-6);
  EXPECT_NEAR(actual.GetY(), expected.GetY(), 1e-6);
}
