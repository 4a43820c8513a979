/*
 * Checks in which order transformations and placements act when multiplied, how a transformation
 * is read, inverted and built from two frames, and what sets of points tell about polygons, lines
 * and circles. Two shared constants, a shift by 10 along x and a quarter turn about z, give
 * different points when their order is swapped, so a wrong order shows at once. Set2D builds the
 * flat sets from a list of points. Each test makes its own sets and results, and none relies on
 * another having run.
 */
#include "platform/math/transformations.h"

#include <gtest/gtest.h>

#include "tests/math/expect_near.h"

namespace {

const VekMathTransformation kMove(VekMathVector(10, 0, 0));
const VekMathTransformation kTurn(VekPIBY2, VekMathPoint(), kZ);  // x onto y

}  // namespace

// kMove * kTurn takes (1, 0, 0) to (0, 1, 0) and then to (10, 1, 0); kTurn * kMove takes it to
// (11, 0, 0) and then to (0, 11, 0).
TEST(Transformations, TheRightOneIsAppliedFirst) {
  ExpectNear(kTurn * VekMathPoint(1, 0, 0), {0, 1, 0});
  ExpectNear(kMove * kTurn * VekMathPoint(1, 0, 0), {10, 1, 0});
  ExpectNear(kTurn * kMove * VekMathPoint(1, 0, 0), {0, 11, 0});
  ExpectNear(kMove * kX, kX);  // vectors do not move

  VekMathTransformation2D move(VekMathVector2D(10, 0)), turn(VekPIBY2, VekMathPoint2D(0, 0));
  VekMathPoint2D moved = move * turn * VekMathPoint2D(1, 0);
  EXPECT_NEAR(moved.GetX(), 10, 1e-12);
  EXPECT_NEAR(moved.GetY(), 1, 1e-12);
}

TEST(Transformations, PlacementsApplyTheLeftOneFirst) {
  auto placement = [](const VekMathTransformation& t) {
    // The columns become the axes and the translation the origin, so the matrix holds the same
    // motion as t and differs just in how products are ordered.
    return Vek4x4Matrix(t.GetColumn(1), t.GetColumn(2), t.GetColumn(3), VekMathPoint() + t.GetVector());
  };
  Vek4x4Matrix move = placement(kMove), turn = placement(kTurn);
  ExpectNear(move * VekMathPoint(1, 0, 0), {11, 0, 0});
  // Here the left factor acts first: the point is turned to (0, 1, 0) and then moved to (10, 1,
  // 0), whereas kTurn * kMove gave (0, 11, 0).
  ExpectNear((turn * move) * VekMathPoint(1, 0, 0), {10, 1, 0}, 1e-6);
  ExpectNear((move * turn) * VekMathPoint(1, 0, 0), {0, 11, 0}, 1e-6);
  ExpectNear((move * turn).Inverse() * VekMathPoint(0, 11, 0), {1, 0, 0}, 1e-5);
}

TEST(Transformations, CoefficientsAreTheMatrixRowByRowThenTheTranslation) {
  // The constructor takes columns, so the rows read 1 2 3, 4 5 6 and 7 8 9, and the translation
  // follows as 10 to 12.
  VekMathTransformation t({{1, 4, 7}, {2, 5, 8}, {3, 6, 9}}, {10, 11, 12});
  double coefficients[12];
  t.GetCoef(coefficients);
  for (int i = 0; i < 12; ++i) EXPECT_EQ(coefficients[i], i + 1);
  VekMathTransformation copy;
  copy.SetCoef(coefficients);
  EXPECT_EQ(copy.GetColumn(3), VekMathVector(3, 6, 9));
  EXPECT_EQ(copy.GetVector(), VekMathVector(10, 11, 12));
}

TEST(Transformations, InverseOfOneWithoutIsRefused) {
  VekMathTransformation inverse;
  VekMathTransformation tilted =
      VekMathTransformation(0.3, VekMathPoint(4, 5, 6), VekMathVector(1, 2, 3)) * kMove;
  ASSERT_EQ(tilted.Invert(inverse), 1);
  EXPECT_TRUE((tilted * inverse).IsIdentity());
  EXPECT_FALSE(tilted.IsIdentity());
  // A tiny scale can be undone, a flat matrix cannot.
  ASSERT_EQ(VekMathTransformation({kX * 1e-6, kY * 1e-6, kZ * 1e-6}, {}).Invert(inverse), 1);
  ExpectNear(inverse * kX, kX * 1e6);
  // The third column is the sum of the other two, so the determinant is zero. The result found
  // before must survive the refusal, as the next line shows.
  EXPECT_EQ(VekMathTransformation({kX, kY, kX + kY}, {}).Invert(inverse), 0);
  ExpectNear(inverse * kX, kX * 1e6);
}

TEST(Transformations, CarryOneFrameOntoAnother) {
  VekMathAxis from, to;
  ASSERT_EQ(from.Set({1, 2, 3}, kY, kZ, kX), S_OK);
  ASSERT_EQ(to.Set({-4, 0, 9}, kX, -kZ, kY), S_OK);
  // Origin goes to origin, and each axis of the first frame to the axis at the same place in the
  // second: kY to kX, kZ to -kZ.
  VekMathTransformation carry(from, to);
  ExpectNear(carry * VekMathPoint(1, 2, 3), {-4, 0, 9});
  ExpectNear(carry * kY, kX);
  ExpectNear(carry * kZ, -kZ);
  // kX + kY lies in the plane of the other two axes, so the three make no frame.
  EXPECT_TRUE(FAILED(to.Set({}, kX, kY, kX + kY)));

  VekMathPlane plane({1, 0, 0}, kX, kY);
  plane.Rotate(VekMathLine(VekMathPoint(), kX), VekPIBY2);
  ExpectNear(plane.GetSecondDirection(), kZ);
}

// ---- Sets of points ----

static VekMathSetOfPointsND Set2D(std::initializer_list<VekMathPoint2D> points) {
  VekMathSetOfPointsND set(2);
  for (const VekMathPoint2D& p : points) {
    double coordinates[] = {p.GetX(), p.GetY()};
    set.AddPoint(coordinates);
  }
  return set;
}

TEST(PointSets, WhereAPointIsToAPolygon) {
  // An L, with an edge on the height of the points that are asked for.
  VekMathSetOfPointsND polygon = Set2D({{0, 0}, {10, 0}, {10, 5}, {5, 5}, {5, 10}, {0, 10}});
  const struct {
    double x, y;
    // -1 is inside, 0 on the outline within the tolerance, 1 outside: (10.0005, 2) is 0.0005 off
    // the edge at 10 and still counts as on it.
    int expected;
  } cases[] = {{2, 5, -1}, {7, 5, 0},  {5, 7, 0},   {0, 0, 0},  {10.0005, 2, 0}, {7, 7, 1},
               {12, 5, 1}, {-1, 5, 1}, {-1, 10, 1}, {2, 10, 0}, {4.9, 7, -1},    {0, 3, 0}};
  double tolerances[] = {0.001, 0.001};
  for (const auto& c : cases) {
    double point[] = {c.x, c.y};
    EXPECT_EQ(polygon.PointPosition(point, tolerances), c.expected) << c.x << ", " << c.y;
  }
  double origin[] = {0, 0};
  EXPECT_EQ(VekMathSetOfPointsND(2).PointPosition(origin, tolerances), 1);
}

TEST(PointSets, StraightnessAndNeighbours) {
  int both[] = {0, 1};
  EXPECT_EQ(Set2D({{0, 0}, {5, 0.0005}, {10, 0}}).IsLinear(2, both, 0.001), 1);
  EXPECT_EQ(Set2D({{0, 0}, {5, 0.01}, {10, 0}}).IsLinear(2, both, 0.001), 0);
  // The line comes back to where it began.
  EXPECT_EQ(Set2D({{0, 0}, {10, 0}, {0, 0}}).IsLinear(2, both, 0.001), 1);
  EXPECT_EQ(Set2D({{0, 0}, {10, 0}, {10, 10}, {0, 0}}).IsLinear(2, both, 0.001), 0);

  // The first two points are 0.0001 apart, so one of them goes. The last equals the first but does
  // not stand next to it, and stays.
  VekMathSetOfPointsND set = Set2D({{0, 0}, {0, 0.0001}, {1, 0}, {0, 0}});
  set.RemoveCoincidentPoints(0.001);
  EXPECT_EQ(set.GetNbPoints(), 3) << "only neighbours are compared";
  double point[] = {7, 8};
  // Indices start at 0: the new point follows the first one and pushes (1, 0) to index 2.
  set.InsertAfter(0, point);
  EXPECT_EQ(set.GetPoint(1)[1], 8);
  EXPECT_EQ(set.GetPoint(2)[0], 1);
}

TEST(PointSets, CircleThroughThreePoints) {
  VekMathSetOfPointsND set(3);
  for (double angle : {0.1, 1.0, 4.0}) {
    double point[] = {3, 5 + 2 * std::cos(angle), 7 + 2 * std::sin(angle)};
    set.AddPoint(point);
  }
  int all[] = {0, 1, 2}, twice[] = {0, 1, 1};
  VekMathPoint center;
  double radius = 0;
  ASSERT_EQ(set.FindCircle(all, 0.01, 0, VekGetDefaultTolerance(), center, radius), S_OK);
  ExpectNear(center, {3, 5, 7});
  EXPECT_NEAR(radius, 2, 1e-9);
  // Two equal indices leave two different points, which fix no circle. The radius keeps its value
  // on failure.
  EXPECT_TRUE(FAILED(set.FindCircle(twice, 0.01, 0, VekGetDefaultTolerance(), center, radius)));
  EXPECT_NEAR(radius, 2, 1e-9);
}
