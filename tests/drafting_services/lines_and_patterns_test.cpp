// Tolerances, zig-zag lines, area patterns, boxes.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/tolerances.h"
#include "platform/styles/pattern_descriptions.h"

TEST(Tolerances, OnlyGeneralOnesFollowTheCaller) {
  auto tolerance = [](int context, int type, double proposed) {
    return VekDftGenEScaleServices::GetNewDftGenTolerance(context, type, proposed);
  };
  EXPECT_EQ(tolerance(1, 1, 8.0), 0.001) << "an 8.0 is proposed where points are compared";
  EXPECT_EQ(tolerance(0, 10, 1e-7), 1e-7);
  EXPECT_EQ(tolerance(0, 10, 0.0), 0.01) << "callers divide by it";
  for (int type = -1; type < 20; ++type)
    EXPECT_GT(VekDftGenEScaleServices::GetNewDftGenTolerance(4, type, nullptr), 0) << type;
}

// ---- Zig-zag lines ----

using Points = std::vector<VekMathPoint2D>;

static Points Take(HRESULT rc, float* xy, int count) {
  Points points;
  for (int i = 0; SUCCEEDED(rc) && i < count; ++i) points.push_back({xy[2 * i], xy[2 * i + 1]});
  std::free(xy);
  return points;
}

static Points Line(double x1, double y1, double x2, double y2, double factor = 1) {
  float* xy = nullptr;
  int count = 0;
  HRESULT rc = VekDrwComputingToolbox::ComputeLineicZigzagPoints(x1, y1, x2, y2, factor, &xy, &count);
  return Take(rc, xy, count);
}

// The plain form is found again by its corners, the points that fall together: a kink must not look like one.
TEST(ZigZag, LeadsFromEndToEndWithoutRepeatingAPoint) {
  struct {
    const char* name;
    double x2, y2, factor;
    std::size_t points;
  } cases[] = {{"no length", 1, 2, 1, 2},
               {"too short for a kink", 1.1, 2, 1, 2},
               {"one kink", 11, 2, 1, 6},
               {"a kink every 30 mm", 1, 92, 1, 14},
               {"wider kinks", 1, 92, 3, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Points points = Line(1, 2, c.x2, c.y2, c.factor);
    ASSERT_EQ(points.size(), c.points);
    EXPECT_LT(points.front().DistanceTo({1, 2}), 1e-6);
    EXPECT_LT(points.back().DistanceTo({c.x2, c.y2}), 1e-5);
    for (std::size_t i = 1; i < points.size() && c.points > 2; ++i)
      EXPECT_GT(points[i].DistanceTo(points[i - 1]), 0.01) << i;
  }
  EXPECT_TRUE(Line(0, 0, NAN, 1).empty());
  EXPECT_TRUE(Line(0, 0, 10, 0, 0).empty());
}

TEST(ZigZag, AnArcStaysOnItsSideOfTheEnds) {
  float* xy = nullptr;
  int count = 0;
  HRESULT rc = VekDrwComputingToolbox::ComputeCircularZigzagPoints({10, 0}, 20, VekPI / 2, 0, 1, &xy, &count);
  Points points = Take(rc, xy, count);  // three quarters of a turn
  ASSERT_GT(points.size(), 20u);
  EXPECT_LT(points.front().DistanceTo({10, 20}), 1e-5);
  EXPECT_LT(points.back().DistanceTo({30, 0}), 1e-5);
  double kinks = 0;
  for (const VekMathPoint2D& p : points) {
    double aside = p.DistanceTo({10, 0}) - 20;
    EXPECT_LE(std::abs(aside), 3.001);
    kinks += aside > 1;
  }
  EXPECT_EQ(kinks, 3) << "on an arc of 94 mm";
}

// ---- Patterns ----

TEST(Patterns, AreEqualByWhatTheyDraw) {
  VekHatchingPattern steel("Steel", 2), copy("Copy", 2);
  for (VekHatchingPattern* one : {&steel, &copy}) {
    EXPECT_EQ(one->SetHatch(0, 0, 45, 5, 1, 1, 0xFF000000), S_OK);
    EXPECT_EQ(one->SetHatch(1, 0, 45, 7.5, 2, 4, 6), S_OK);
  }
  EXPECT_TRUE(steel.IsEqual(copy));
  copy.SetHatch(1, 0, 45, 7.5 + 1e-9, 2, 4, 6);
  EXPECT_TRUE(steel.IsEqual(copy)) << "kept in single precision";
  copy.SetHatch(1, 0, 46, 7.5, 2, 4, 6);
  EXPECT_FALSE(steel.IsEqual(copy));
  EXPECT_FALSE(VekPatternVisu(0).IsEqual(VekColoringPattern(0)));
  EXPECT_EQ(steel.SetHatch(2, 0, 45, 5, 1, 1, 0), E_INVALIDARG);
  EXPECT_EQ(VekHatchingPattern(-3).GetNbHatches(), 0);
}

// A square of 10 with a hole of 4 in its middle.
static const int kLoops[] = {4, 4};
static const double kSquareWithHole[] = {0, 0, 10, 0, 10, 10, 0, 10, 3, 3, 7, 3, 7, 7, 3, 7};

template <class Rep, class... Arguments>
static std::vector<VekMathPoint2D> PointsOf(Arguments... arguments) {
  auto* rep = new Rep(2, kLoops, kSquareWithHole, VekGraphicAttributeSet(), arguments...);
  std::vector<VekMathPoint2D> points;
  const float* xy = nullptr;
  int count = 0;
  if (auto* lines = dynamic_cast<Vek2DLineGP*>(rep->GetGP(0))) lines->GetPoints(xy, count);
  if (auto* dots = dynamic_cast<Vek2DMarkerGP*>(rep->GetGP(0))) dots->GetPoints(xy, count);
  for (int i = 0; i < count; ++i) points.push_back({xy[2 * i], xy[2 * i + 1]});
  rep->Destroy();
  return points;
}

TEST(Patterns, LeaveHolesOpen) {
  std::vector<VekMathPoint2D> ends = PointsOf<Vek2DHatchingRep>(1, 0.0, 2.0, 1.0);
  ASSERT_EQ(ends.size(), 14u) << "lines at 1, 3, 5, 7 and 9, two of them in two pieces";
  double length = 0;
  for (std::size_t i = 0; i < ends.size(); i += 2) length += ends[i].DistanceTo(ends[i + 1]);
  EXPECT_NEAR(length, 42, 1e-4);

  for (const VekMathPoint2D& dot : PointsOf<Vek2DDottingRep>(0.0, 1.5, 0))
    EXPECT_FALSE(VekMathBox2D({3.01, 3.01}, {6.99, 6.99}).Contains(dot));
  EXPECT_TRUE(PointsOf<Vek2DHatchingRep>(1, 45.0, 1e-9, 0.0).empty()) << "no pen is that fine";
}

TEST(Patterns, LeaveNoSmallAreaWithoutLine) {
  const double nut[] = {0, 1, 5, 1, 5, 3, 0, 3};
  const int points = 4;
  auto* rep = new Vek2DHatchingRep(1, &points, nut, VekGraphicAttributeSet(), 1, 0, 4, 0);
  const float* xy = nullptr;
  int count = 0;
  if (auto* lines = dynamic_cast<Vek2DLineGP*>(rep->GetGP(0))) lines->GetPoints(xy, count);
  EXPECT_EQ(std::vector<float>(xy, xy + 2 * count), (std::vector<float>{0, 2, 5, 2}))
      << "it lies between the lines at 0 and 4";
  rep->Destroy();
}

// ---- Boxes ----

TEST(Boxes, ContradictingCornersAreEmpty) {
  VekDraftingBox2D empty(5, 0, 1, 1);
  EXPECT_TRUE(empty.IsEmpty());
  VekDraftingBox2D box(VekDraftingBox2D().GetLow(), VekDraftingBox2D().GetHigh());
  EXPECT_TRUE(box.IsEmpty()) << "an empty box that went through its corners";
  box.Add(VekMathPoint2D(1, 2));
  box.Add(VekDraftingBox2D(3, 3, 4, 4));
  EXPECT_EQ(box.GetHigh(), VekMathPoint2D(4, 4));
  EXPECT_TRUE(VekDraftingBox3D(VekMathPoint(1, 1, 1), VekMathPoint(2, 0, 2)).IsEmpty());

  std::unique_ptr<VekDraftingBox2D> seen(
      VekDraftingBox3D(VekMathPoint(0, 0, 0), VekMathPoint(2, 3, 4))
          .ProjectOnPlane(VekMathPlane({1, 0, 0}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1))));
  EXPECT_EQ(seen->GetHigh(), VekMathPoint2D(3, 4));
}
