#include "dressup/axis_segments.h"

#include <gtest/gtest.h>

#include <optional>
#include <random>

#include "dressup/near_places.h"

static constexpr double kTolerance = 0.001;
static constexpr int kNewest = 6500000;

static VekMathLine2D Along(double from, double to) {
  return {VekMathPoint2D(from, 5), VekMathPoint2D(to, 5)};
}

TEST(AxisSegments, UniteWhereTheyMeet) {
  struct {
    const char* name;
    double second[2];
    int version;
    std::optional<std::pair<double, double>> united;
  } cases[] = {
      {"the second goes on at the end", {8, 15}, kNewest, {{0, 15}}},
      {"at the start", {-4, 1}, kNewest, {{-4, 10}}},
      {"it runs the other way", {15, 8}, kNewest, {{0, 15}}},
      {"inside", {3, 6}, kNewest, {{0, 10}}},
      {"covers the first, and gives its own direction", {12, -2}, kNewest, {{12, -2}}},
      {"a gap", {11, 15}, kNewest, {}},
      {"a gap within the tolerance", {10.0005, 15}, kNewest, {{0, 15}}},
      {"which older views see", {10.0005, 15}, 5018001, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekMathLine2D line = Along(0, 10);
    EXPECT_EQ(UniteSegments(line, Along(c.second[0], c.second[1]), kTolerance, kTolerance, c.version),
              c.united.has_value());
    const auto expected = c.united.value_or(std::pair(0.0, 10.0));
    EXPECT_DOUBLE_EQ(line.GetOrigin().GetX(), expected.first);
    EXPECT_DOUBLE_EQ(line.Eval(1).GetX(), expected.second);
  }
}

TEST(AxisSegments, NearlyUprightOnesBecomeUpright) {
  VekMathLine2D line(VekMathPoint2D(5, 0), VekMathPoint2D(5.0004, 10));
  ASSERT_TRUE(
      UniteSegments(line, {VekMathPoint2D(5, 5), VekMathPoint2D(5, 20)}, kTolerance, kTolerance, kNewest));
  EXPECT_EQ(line.GetDirection().GetX(), 0);
  EXPECT_EQ(line.GetLength(), 20);
}

TEST(AxisSegments, OneAxisWhateverTheOrientation) {
  EXPECT_TRUE(LieOnOneAxis(Along(0, 10), Along(30, 20), kTolerance));
  EXPECT_FALSE(LieOnOneAxis(Along(0, 10), {VekMathPoint2D(0, 5.01), VekMathPoint2D(10, 5.01)}, kTolerance));
  EXPECT_FALSE(LieOnOneAxis(Along(0, 10), {VekMathPoint2D(0, 5), VekMathPoint2D(10, 5.1)}, kTolerance));
}

// Of any length, near the origin and far out: whatever can be united with a segment is found beside it.
TEST(AxisSegments, AreFoundAgainByTheirPlace) {
  constexpr double kGap = 2;  // of raster views; most ends lie farther apart, or touch
  std::mt19937 random(1);
  auto pick = [&](int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); };
  auto makeSegment = [&] {
    const double shift = pick(-1, 1) * 0.0004, length = std::ldexp(pick(3, 5), pick(0, 9)) - pick(0, 1);
    const VekMathVector2D directions[] = {{1, 0}, {0, 1}, {1, 1}, {0.618034, -1}};
    const VekMathPoint2D from(pick(0, 3) * 500.0 + pick(0, 2) * 1e5, pick(0, 3) * 500 + shift);
    return VekMathLine2D(from, from + directions[pick(0, 3)] * (pick(0, 1) ? length : -length));
  };
  std::vector<VekMathLine2D> segments;
  NearPlaces places;
  int united = 0;
  for (std::size_t i = 0; i < 3000; ++i) {
    const VekMathLine2D segment = makeSegment();
    const std::vector<std::size_t> found = places.Find(segment, kTolerance, kGap);
    EXPECT_LT(found.size(), 100 + i / 4) << "only a few are near";
    for (std::size_t k = 0; k < segments.size(); ++k) {
      VekMathLine2D line = segments[k];
      if (!LieOnOneAxis(line, segment, kTolerance) ||
          !UniteSegments(line, segment, kTolerance, kGap, kNewest))
        continue;
      ++united;
      ASSERT_TRUE(std::binary_search(found.begin(), found.end(), k)) << k << " and " << i;
    }
    places.Add(segment, i);
    segments.push_back(segment);
  }
  EXPECT_GT(united, 10000);
}
