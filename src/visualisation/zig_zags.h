// How edges run whose line type is the zig-zag.
#pragma once

#include <vector>

#include "platform/geometry/curves_surfaces.h"

VEK_HANDLES(VekIDrawItem);

// Line types.
inline constexpr int kZigZagLine = 0, kSolidLine = 1, kDashedLine = 2;
// Styles may give it another number.
inline int GetLineTypeOfStyle(int number) {
  constexpr int kZigZagOfStyles = 8;
  return number == kZigZagOfStyles ? kZigZagLine : number;
}

// Whether an edge is drawn as one.
bool IsZigZag(const VekIDrawItem_var& item);

// In the view, which has that scale on paper: kinks keep their size there.
std::vector<VekMathPoint2D> TraceZigZag(const VekMathPoint2D& from, const VekMathPoint2D& to, double scale);
std::vector<VekMathPoint2D> TraceZigZag(const VekMathPoint2D& center, double radius, double start, double end,
                                        double scale);
// Along each of the segments between the points.
std::vector<VekMathPoint2D> TraceZigZag(const std::vector<VekMathPoint2D>& points, double scale);
// Of a line or an arc; empty for other curves.
std::vector<VekMathPoint2D> TraceZigZag(VekPCurve* curve, double scale);
