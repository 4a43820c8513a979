#include "platform/images/depth_buffer.h"

#include <gtest/gtest.h>

#include <random>

TEST(DepthBuffer, TheNearestTriangleStays) {
  VekDepthBuffer buffer(10, 10);
  buffer.DrawTriangle({0, 0, 5}, {10, 0, 5}, {0, 10, 5}, 1, 1);
  buffer.DrawTriangle({0, 0, 0}, {0, 10, 0}, {10, 0, 10}, 2,
                      7);  // leans through the first one; runs the other way
  EXPECT_EQ(buffer.At(2, 2).body, 1);
  EXPECT_EQ(buffer.At(7, 1).body, 2);
  EXPECT_EQ(buffer.At(7, 1).face, 7);
  EXPECT_FLOAT_EQ(buffer.At(7, 1).depth, 7.5f);
  EXPECT_TRUE(buffer.At(8, 8).IsEmpty());
  buffer.Clear();
  EXPECT_TRUE(buffer.At(2, 2).IsEmpty());
}

TEST(DepthBuffer, OfTrianglesAsNearTheFirstByNumberStaysInWhateverOrderTheyAreDrawn) {
  const std::pair<int, int> inOrder[] = {{0, 4}, {0, 5}, {0, -2}, {0, -3}, {1, 1}, {3, 0}};
  for (const auto& first : inOrder)
    for (const auto& second : inOrder) {
      VekDepthBuffer buffer(10, 10);
      for (const auto& [body, face] : {first, second})
        buffer.DrawTriangle({0, 0, 5}, {10, 0, 5}, {0, 10, 5}, body, face);
      const auto& expected = &first < &second ? first : second;
      EXPECT_EQ(std::pair(buffer.At(2, 2).body, buffer.At(2, 2).face), expected);
    }
}

// A fan around random points covers a square: each cell once, whatever the slant of the shared edges.
TEST(DepthBuffer, NeighboursLeaveNoGapAndDoNotOverlap) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> place(0, 64);
  for (int round = 0; round < 200; ++round) {
    VekDepthBuffer::Point middle{place(random), place(random), 0};
    if (round % 4 == 0) {
      middle.x = std::floor(middle.x) + 0.5;
      middle.y = std::floor(middle.y) + 0.5;
    }
    const VekDepthBuffer::Point corners[] = {{0, 0, 0}, {64, 0, 0}, {64, 64, 0}, {0, 64, 0}};
    std::vector<int> covered(64 * 64);
    for (int i = 0; i < 4; ++i) {
      VekDepthBuffer buffer(64, 64);
      buffer.DrawTriangle(corners[i], corners[(i + 1) % 4], middle, 0, i);
      for (int cell = 0; cell < 64 * 64; ++cell) covered[cell] += !buffer.At(cell % 64, cell / 64).IsEmpty();
    }
    ASSERT_EQ(std::count(covered.begin(), covered.end(), 1), 64 * 64) << round;
  }
}

TEST(DepthBuffer, WhatIsNoTriangleDrawsNothing) {
  constexpr double kFar = 1e30, kNaN = std::numeric_limits<double>::quiet_NaN();
  VekDepthBuffer buffer(4, 4);
  buffer.DrawTriangle({0, 0, 0}, {4, 4, 0}, {2, 2, 0}, 1, 1);
  buffer.DrawTriangle({0, 0, kNaN}, {4, 0, 0}, {0, 4, 0}, 1, 1);
  buffer.DrawTriangle({0, kNaN, 0}, {4, 0, 0}, {0, 4, 0}, 1, 1);
  buffer.DrawTriangle({-9, -9, 0}, {-5, -9, 0}, {-9, -5, 0}, 1, 1);
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column) EXPECT_TRUE(buffer.At(column, row).IsEmpty());
  buffer.DrawTriangle({-kFar, -kFar, 1}, {kFar, -kFar, 1}, {0, kFar, 1}, 2, 1);  // much larger than the grid
  EXPECT_EQ(buffer.At(2, 2).body, 2);
}
