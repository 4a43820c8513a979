// How edges run whose line type is the zig-zag.
#pragma once

#include <vector>

#include "platform/geometry/curves_surfaces.h"

// Line types.
inline constexpr int kZigZagLine = 0, kSolidLine = 1;
// Styles may give it another number.
inline int GetLineTypeOfStyle(int number) {
  constexpr int kZigZagOfStyles = 8;
  return number == kZigZagOfStyles ? kZigZagLine : number;
}

// In the view, which has that scale on paper: kinks keep their size there.
std::vector<VekMathPoint2D> TraceZigZag(const VekMathPoint2D& from, const VekMathPoint2D& to, double scale);
std::vector<VekMathPoint2D> TraceZigZag(const VekMathPoint2D& center, double radius, double start, double end,
                                        double scale);
// Of a line or an arc; empty for other curves.
std::vector<VekMathPoint2D> TraceZigZag(VekPCurve* curve, double scale);
