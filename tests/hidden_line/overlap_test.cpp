#include "platform/hidden_line/overlap.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/hidden_line/engine.h"

using namespace vek::hlr;

namespace {

// What is left of a free curve between two cuts may run back a little before it goes on.
TEST(Supports, OfACircleAreNotFilledByASpeckThatRunsToAndFro) {
  constexpr double kRadius = 11.475, kStart = 3.5602, kEnd = 3.56104;
  auto knot = [](double t, double angle, double speed) -> Curve::Knot {
    const Vec outwards = {std::cos(angle), std::sin(angle), 0}, onwards = {-outwards.y, outwards.x, 0};
    return {t, outwards * kRadius, onwards * (kRadius * speed)};
  };
  std::vector<Curve::Knot> knots;
  for (double angle = 0.5; angle < kStart; angle += 0.05) knots.push_back(knot(angle, angle, 1));
  knots.push_back(knot(kStart, kStart, 1));
  knots.push_back(knot(kStart, kStart, -6));
  knots.push_back(knot(kEnd, kEnd, 6));
  const Curve curve = Curve::Chain(knots);
  Stretch speck = {};
  speck.visibility = kVisible;
  speck.curve = &curve;
  speck.from = kStart;
  speck.to = kEnd;
  std::vector<Stretch> stretches = {speck};
  const std::vector<Support> supports = FindSupports(stretches, false);
  ASSERT_EQ(stretches.size(), 1u);
  ASSERT_TRUE(supports[stretches[0].support].IsCircle());
  EXPECT_NEAR(stretches[0].begin, kStart, 1e-5);
  EXPECT_NEAR(stretches[0].end, kEnd, 1e-5);
}

}  // namespace
