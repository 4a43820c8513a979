#include "interfaces/polyline.h"

#include <gtest/gtest.h>

namespace {

// Two sides of a square of 10, or what each kind makes of its corners.
constexpr float kCorners[] = {0, 0, 10, 0, 10, 10, 0, 10};

TEST(Polyline, IsMeasuredAsItsKindJoinsThePoints) {
  const struct {
    const char* name;
    Polyline::Kind kind;
    int points, segments;
    double length, at;
    VekMathPoint2D point;
    VekMathVector2D direction;
  } cases[] = {
      {"open", Polyline::kOpen, 3, 2, 20, 15, {10, 5}, {0, 1}},
      {"before its start", Polyline::kOpen, 3, 2, 20, -1, {0, 0}, {1, 0}},
      {"beyond its end", Polyline::kOpen, 3, 2, 20, 25, {10, 10}, {0, 1}},
      {"on the side that closes it", Polyline::kClosed, 4, 4, 40, 35, {0, 5}, {0, -1}},
      {"separate segments leave the gap out", Polyline::kSeparate, 4, 2, 20, 15, {5, 10}, {-1, 0}},
      {"a separate point makes no segment", Polyline::kSeparate, 3, 1, 10, 5, {5, 0}, {1, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Polyline line(kCorners, c.points, c.kind);
    EXPECT_EQ(line.CountSegments(), c.segments);
    EXPECT_DOUBLE_EQ(line.GetLength(), c.length);
    EXPECT_NEAR(line.GetPoint(c.at).DistanceTo(c.point), 0, 1e-12);
    EXPECT_NEAR((line.GetDirection(c.at) - c.direction).Norm(), 0, 1e-12);
  }
  EXPECT_EQ(Polyline(kCorners, 1).CountSegments(), 0);
  EXPECT_EQ(Polyline().GetLength(), 0);
}

TEST(Polyline, IsWellDefinedWherePointsComeTwice) {
  const double points[] = {0, 0, 0, 0, 0, 5, 0, 5};
  const Polyline line(points, 4);
  for (double at : {-1.0, 0.0, 2.0, 5.0, 9.0}) {
    EXPECT_EQ(line.GetDirection(at), VekMathVector2D(0, 1)) << at;
    EXPECT_EQ(line.GetPoint(at), VekMathPoint2D(0, std::clamp(at, 0.0, 5.0))) << at;
  }
  EXPECT_EQ(line.Project({3, 4})->length, 4);
}

TEST(Polyline, ProjectsOnTheFirstSegmentThatHasAFoot) {
  const Polyline line(kCorners, 3);
  const struct {
    VekMathPoint2D point;
    int first, segment;
    double length, distance;
  } cases[] = {{{4, 3}, 0, 0, 4, 3}, {{12, 5}, 0, 1, 15, 2}, {{4, 3}, 1, 1, 13, 6}, {{12, 12}, 0, -1, 0, 0}};
  for (const auto& c : cases) {
    const auto foot = line.Project(c.point, c.first);
    ASSERT_EQ(foot.has_value(), c.segment >= 0);
    if (!foot) continue;
    EXPECT_EQ(foot->segment, c.segment);
    EXPECT_DOUBLE_EQ(foot->length, c.length);
    EXPECT_DOUBLE_EQ(foot->distance, c.distance);
  }
}

}  // namespace
