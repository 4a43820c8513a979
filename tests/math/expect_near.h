// What tests of vectors and points compare with.
#pragma once

#include <gtest/gtest.h>

#include "platform/math/basics.h"

inline constexpr VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Compares axis by axis, so the tolerance bounds each coordinate and not the distance. Tests that
// multiply or invert Vek4x4Matrix pass a looser one.
inline void ExpectNear(const VekMathCoordinates& actual, const VekMathCoordinates& expected,
                       double tolerance = 1e-9) {
  EXPECT_NEAR(actual.GetX(), expected.GetX(), tolerance);
  EXPECT_NEAR(actual.GetY(), expected.GetY(), tolerance);
  EXPECT_NEAR(actual.GetZ(), expected.GetZ(), tolerance);
}
