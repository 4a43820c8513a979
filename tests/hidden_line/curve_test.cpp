#include "platform/hidden_line/curve.h"

#include <gtest/gtest.h>

#include <cmath>

using vek::hlr::Curve;
using vek::hlr::Vec;

namespace {

// Seen along its axis a coil comes back to the same places turn by turn.
TEST(Curve, OfACoilHasItsNearestPointWithinTheArcThatIsAsked) {
  auto helix = [](double t) -> Curve::Knot {
    return {t, {10 * std::cos(t), 10 * std::sin(t), t}, {-10 * std::sin(t), 10 * std::cos(t), 1}};
  };
  const Curve coil = Curve::Fit(helix, {0, vek::hlr::kTurn, 2 * vek::hlr::kTurn, 3 * vek::hlr::kTurn}, 1e-6);
  const std::vector<vek::hlr::Box> boxes = vek::hlr::BoxChords(coil);
  ASSERT_GT(boxes.size(), 3u);
  for (int i = 0; i < 200; ++i) {
    const double from = 0.03 * i, to = from + vek::hlr::kTurn, t = to - 0.02;
    const vek::hlr::Nearest found = vek::hlr::FindNearest(coil, from, to, coil.At(t), true);
    EXPECT_NEAR(found.t, t, 1e-6) << from;
    EXPECT_EQ(vek::hlr::FindNearest(coil, from, to, coil.At(t), true, boxes).t, found.t) << from;
  }
}

TEST(Curve, FindsItsPiecesHoweverUnevenTheyAre) {
  std::vector<Curve::Knot> knots;
  for (double t : {-5.0, -4.999, 0.0, 0.0, 0.5, 3.0, 1000.0, 1000.0, 1000.25, 1e6, 1e6 + 1})
    knots.push_back({t, {t * t, 0, 0}, {2 * t, 0, 0}});
  const Curve parabola = Curve::Chain(knots);
  for (double t :
       {-5.0005, -5.0, -4.9995, -1.0, 0.0, 0.1, 0.5, 2.9, 3.0, 999.0, 1000.0, 1000.1, 5e5, 1e6, 1e6 + 2})
    EXPECT_NEAR(parabola.At(t).x, t * t, 1e-9 * (1 + t * t)) << t;
}

}  // namespace
