/*
 * Checks the geometry classes against small cases whose answers can be worked out by hand. The
 * tests go from vectors to lines, circles, planes and boxes, and each builds its own objects, so
 * their order does not matter. Within a test the order can matter: several calls reuse an object
 * or output variable to show what an earlier call left behind. Exact comparison is used where the
 * result should come out without rounding, a tolerance elsewhere. Much of the weight is on
 * degenerate input: zero vectors, parallel directions, coincident points and empty boxes.
 */
#include "platform/math/basics.h"

#include <gtest/gtest.h>

#include "tests/math/expect_near.h"

TEST(Vectors, AUnitVectorIsAlwaysThere) {
  EXPECT_EQ(VekMathVector(0, 0, 0).Normalized(), kX);
  EXPECT_EQ(VekMathVector2D(0, 0).Normalized(), VekMathVector2D(1, 0));
  EXPECT_EQ(VekMathVector(0, 0, -7).Normalized(), VekMathVector(0, 0, -1));
  EXPECT_EQ(VekMathDirection(VekMathVector(0.6, 0.8, 0)), VekMathVector(0.6, 0.8, 0));
}

TEST(Vectors, AnglesCountFromThisVectorToTheOther) {
  EXPECT_NEAR(kX.GetAngleTo(kY), VekPIBY2, 1e-12);
  // The second argument is the axis that gives the angle its sign: a turn from X to Y is positive
  // seen along Z, and reversing either the order or the axis negates it.
  EXPECT_NEAR(kX.GetAngleTo(kY, kZ), VekPIBY2, 1e-12);
  EXPECT_NEAR(kY.GetAngleTo(kX, kZ), -VekPIBY2, 1e-12);
  EXPECT_NEAR(kX.GetAngleTo(kY, -kZ), -VekPIBY2, 1e-12);
  EXPECT_NEAR(VekMathVector2D(1, 0).GetAngleTo({0, 1}), VekPIBY2, 1e-12);
  EXPECT_NEAR(VekMathVector2D(0, 1).GetAngleTo({1, 0}), -VekPIBY2, 1e-12);
  // Half a turn is never negative, however the zeros are signed.
  EXPECT_EQ(kX.GetAngleTo(-kX, kZ), VekPI);
  // The signed zero matters because atan2(-0.0, -1) is minus pi, while the expected result is plus
  // pi.
  EXPECT_EQ(VekMathVector2D(1, 0).GetAngleTo({-1, -0.0}), VekPI);
  EXPECT_EQ(VekMathVector2D(-1, 0).GetAngleTo({1, 0}), VekPI);
}

// The limit is relative to length: 0.0005 / 1000 is 5e-7 and passes, 0.002 / 1000 is 2e-6 and does
// not. Opposite directions count as parallel.
TEST(Vectors, ParallelAndOrthogonalAllowOneMillionth) {
  EXPECT_TRUE(kX.IsParallel(VekMathVector(-1000, 0.0005, 0)));
  EXPECT_FALSE(kX.IsParallel(VekMathVector(1000, 0.002, 0)));
  EXPECT_TRUE(kX.IsOrthogonal(VekMathVector(0.0005, 1000, 0)));
  EXPECT_FALSE(kX.IsOrthogonal(VekMathVector(0.002, 1000, 0)));
}

TEST(Lines, ParametersFollowTheDirectionAsGiven) {
  VekMathLine line(VekMathPoint(1, 0, 0), VekMathPoint(5, 0, 0));
  ExpectNear(line.Eval(1), {5, 0, 0});
  // Parameters are fractions of the span between the two defining points, so x = 3 gives (3 - 1) /
  // (5 - 1) = 0.5; the offset of 9 in y only affects the distance.
  EXPECT_DOUBLE_EQ(line.GetParam({3, 9, 0}), 0.5);
  EXPECT_DOUBLE_EQ(line.DistanceTo({3, 9, 0}), 9);

  VekMathLine2D flat(VekMathPoint2D(1, 1), VekMathPoint2D(1, 5));
  EXPECT_EQ(flat.Eval(0.5), VekMathPoint2D(1, 3));
  EXPECT_DOUBLE_EQ(flat.GetLength(), 4);
  EXPECT_EQ(flat.GetDirection(), VekMathVector2D(0, 1));
  EXPECT_DOUBLE_EQ(flat.GetParam({7, 5}), 1);
  EXPECT_EQ(flat.Symmetric({3, 2}), VekMathPoint2D(-1, 2));
  EXPECT_TRUE(FAILED(flat.Set(VekMathPoint2D(2, 2), VekMathPoint2D(2, 2))));
  EXPECT_DOUBLE_EQ(flat.GetLength(), 4) << "a refused change leaves the line alone";
}

TEST(Lines, IntersectionTellsOneParallelAndTheSame) {
  VekMathLine2D line(VekMathPoint2D(0, 0), VekMathPoint2D(10, 0));
  double t = -1, u = -1;
  EXPECT_EQ(line.Intersect({VekMathPoint2D(5, -1), VekMathPoint2D(5, 3)}, t, u), 1);
  EXPECT_DOUBLE_EQ(t, 0.5);
  EXPECT_DOUBLE_EQ(u, 0.25);
  EXPECT_EQ(line.Intersect({VekMathPoint2D(0, 1), VekMathPoint2D(3, 1)}, t, u), 0);
  // The result 2 means the same infinite line: the defining points cover x from 0 to 10 and from
  // 30 to 40, without overlap, and run in opposite directions.
  EXPECT_EQ(line.Intersect({VekMathPoint2D(40, 0), VekMathPoint2D(30, 0)}, t, u), 2);
  // Still the value from the crossing found first; the parallel and coincident calls have not
  // changed it.
  EXPECT_DOUBLE_EQ(t, 0.5);
}

TEST(Circles, MeetALine) {
  // The circle crosses the X axis at x = 5 and x = 15. On a line running from x = 0 to x = 20
  // these are parameters 0.25 and 0.75.
  VekMathCircle circle({10, 0, 0}, kX, kY, 5);
  auto along = [](double y) { return VekMathLine(VekMathPoint(0, y, 0), VekMathPoint(20, y, 0)); };
  const struct {
    const char* name;
    VekMathLine line;
    // Limits on the line parameter and on the arc angle, which counts from kX towards kY, so the
    // left crossing lies at pi. An upper limit of 7 exceeds a full turn and admits the whole
    // circle.
    double tmin, tmax, amin, amax;
    std::vector<double> expected;
  } cases[] = {
      {"through the centre", along(0), 0, 1, 0, 2 * VekPI, {0.25, 0.75}},
      {"touches", along(5), 0, 1, 0, 2 * VekPI, {0.5}},
      {"touches within the tolerance", along(5.0005), 0, 1, 0, 2 * VekPI, {0.5}},
      {"passes by", along(5.01), 0, 1, 0, 2 * VekPI, {}},
      {"half of the line", along(0), 0.5, 1, 0, 2 * VekPI, {0.75}},
      {"only the arc on the left", along(0), 0, 1, VekPIBY2, 1.5 * VekPI, {0.25}},
      {"an arc given with negative angles", along(0), 0, 1, -VekPIBY2, VekPIBY2, {0.75}},
      {"pierces the plane on the circle",
       {VekMathPoint(15, 0, -1), VekMathPoint(15, 0, 1)},
       0,
       1,
       0,
       7,
       {0.5}},
      {"pierces the plane inside", {VekMathPoint(12, 0, -1), VekMathPoint(12, 0, 1)}, 0, 1, 0, 7, {}},
      {"above the plane", {VekMathPoint(0, 0, 1), VekMathPoint(20, 0, 1)}, 0, 1, 0, 7, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    double t[2];
    int count = circle.Intersect(c.line, c.tmin, c.tmax, c.amin, c.amax, 0.001, t);
    // Must stop the test on a mismatch, since the loop below indexes expected by count.
    ASSERT_EQ(count, static_cast<int>(c.expected.size()));
    for (int i = 0; i < count; ++i) EXPECT_NEAR(t[i], c.expected[i], 1e-6);
  }
}

TEST(Planes, KeepTheirDirectionsAsGiven) {
  VekMathPlane plane({0, 0, 5}, VekMathVector(2, 0, 0), VekMathVector(1, 1, 0));
  // The second direction is scaled to unit length but not made perpendicular to the first.
  ExpectNear(plane.GetSecondDirection(), {std::sqrt(0.5), std::sqrt(0.5), 0});
  ExpectNear(plane.GetNormal(), kZ);
  double u = 0, v = 0;
  plane.Project({3, 0, 9}, u, v);
  EXPECT_NEAR(u, 3, 1e-12);
  // With skewed directions v is the dot product with the second one, not the coefficient that
  // would rebuild the point, which would be 0 here.
  EXPECT_NEAR(v, 3 * std::sqrt(0.5), 1e-12);
  ExpectNear(plane.Project({3, 0, 9}), {3, 0, 5});
  EXPECT_DOUBLE_EQ(plane.DistanceTo({3, 0, 1}), 4);

  EXPECT_TRUE(FAILED(plane.Set({}, kX, -kX)));
  ExpectNear(plane.GetOrigin(), {0, 0, 5});

  VekMathPlane throughPoints(VekMathPoint(1, 1, 1), VekMathPoint(3, 1, 1), VekMathPoint(2, 4, 1));
  ExpectNear(throughPoints.GetFirstDirection(), kX);
  // Built from points, the plane does get perpendicular directions: (1, 3, 0) loses its part along
  // X and becomes Y.
  ExpectNear(throughPoints.GetSecondDirection(), kY);
}

TEST(Planes, MeetPlanesAndLines) {
  VekMathPlane floor, wall({7, 3, 2}, kY, kZ);
  VekMathLine line;
  ASSERT_TRUE(floor.Intersect(wall, line));
  EXPECT_TRUE(line.GetDirection().IsParallel(kY));
  EXPECT_NEAR(line.GetOrigin().GetX(), 7, 1e-12);
  EXPECT_NEAR(line.GetOrigin().GetZ(), 0, 1e-12);
  // Swapping the two directions flips the normal, and the planes still count as parallel.
  EXPECT_FALSE(floor.Intersect(VekMathPlane({0, 0, 4}, kY, kX), line));

  double u = -1, v = -1;
  ASSERT_TRUE(floor.Intersect(VekMathLine(VekMathPoint(1, 2, 10), VekMathPoint(2, 2, 9)), u, v, 1e-6));
  // The line drops one unit per unit of x, from z = 10 at x = 1 to z = 0 at x = 11, well beyond
  // its second defining point.
  EXPECT_NEAR(u, 11, 1e-12);
  EXPECT_NEAR(v, 2, 1e-12);
  EXPECT_FALSE(floor.Intersect(VekMathLine(VekMathPoint(0, 0, 1), kX), u, v, 1e-6));
}

TEST(Boxes, AnEmptyBoxStaysEmptyAndMeetsNothing) {
  VekMathBox box;
  // Growing an empty box must not turn its corners into a real extent.
  box.Inflate(100);
  box.AddBox(VekMathBox());
  EXPECT_TRUE(box.IsEmpty());
  EXPECT_FALSE(box.Intersects(VekMathBox({-1, -1, -1}, {1, 1, 1}), 1e9));
  EXPECT_FALSE(box.Intersects(VekMathPlane()));
  EXPECT_TRUE(box.ProjectOnPlane(VekMathPlane()).IsEmpty());
  EXPECT_EQ(box.GetVolume(), 0);
  box.AddPoint({3, 4, 5});
  EXPECT_FALSE(box.IsEmpty());
  EXPECT_EQ(box.GetLow(), box.GetHigh());

  VekMathBox2D flat({0, 0}, {2, 2});
  // The y ranges overlap but the x ranges, 0 to 2 and 3 to 4, do not; one separated axis is enough
  // to empty the box.
  flat.SetToIntersection({{3, 0}, {4, 1}});
  EXPECT_TRUE(flat.IsEmpty());
  flat.AddPoint({9, 9});
  EXPECT_EQ(flat.GetLow(), VekMathPoint2D(9, 9)) << "nothing is left of the old corners";
}

TEST(Boxes, CornersAndProjections) {
  VekMathBox box({0, 0, 0}, {1, 2, 4});
  // The corner index is a bit mask: 1 picks the high x, 2 the high y and 4 the high z.
  EXPECT_EQ(box.GetCorner(1), VekMathPoint(1, 0, 0));
  EXPECT_EQ(box.GetCorner(2), VekMathPoint(0, 2, 0));
  EXPECT_EQ(box.GetCorner(4), VekMathPoint(0, 0, 4));
  EXPECT_EQ(box.GetCenter(), VekMathPoint(0.5, 1, 2));
  EXPECT_TRUE(box.Intersects(VekMathBox({1, 2, 4}, {5, 5, 5}))) << "boxes that touch meet";
  EXPECT_FALSE(box.Intersects(VekMathBox({1.5, 0, 0}, {5, 5, 5})));
  EXPECT_TRUE(box.Intersects(VekMathBox({1.5, 0, 0}, {5, 5, 5}), 0.5));
  double min = 0, max = 0;
  box.ProjectOnLine(VekMathLine(VekMathPoint(0, 0, 8), VekMathPoint(0, 0, 6)), min, max);
  // The line runs downwards two units per parameter step, so the top at z = 4 gives 2 and the
  // bottom at z = 0 gives 4; the results are ordered by parameter, not by height.
  EXPECT_DOUBLE_EQ(min, 2);
  EXPECT_DOUBLE_EQ(max, 4);
  VekMathBox2D side = box.ProjectOnPlane(VekMathPlane({0, 0, 1}, kY, kZ));
  // Coordinates are relative to the plane's origin at z = 1, so z from 0 to 4 becomes -1 to 3.
  EXPECT_EQ(side.GetLow(), VekMathPoint2D(0, -1));
  EXPECT_EQ(side.GetHigh(), VekMathPoint2D(2, 3));
}

TEST(Boxes, SegmentsThatCrossACorner) {
  VekMathBox2D box({0, 0}, {10, 10});
  EXPECT_TRUE(box.IntersectsSegment({-5, 5}, {5, -5})) << "touches the corner";
  // The segment lies on x + y = -1, just outside the corner at the origin, so comparing bounding
  // boxes alone would wrongly accept it.
  EXPECT_FALSE(box.IntersectsSegment({-5, 4}, {4, -5})) << "its box meets, the segment does not";
  EXPECT_TRUE(box.IntersectsSegment({4, 4}, {5, 5})) << "lies inside";
}
