// The regions that lines cut out of a plane.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "platform/math/basics.h"

struct AreaTraces;

// Lines may cross, touch, and run over each other. Any number of them may have the same label.
struct PlanarLine {
  std::vector<VekMathPoint2D> points;
  int label = 0;
  bool isClosed = false;  // a last segment leads back to the first point
};

struct PlanarRegion {
  // Counter-clockwise, without the first point again.
  std::vector<VekMathPoint2D> outline;
  // Clockwise. A hole may touch the outline or another one in single points.
  std::vector<std::vector<VekMathPoint2D>> holes;
  // Of the lines that the region borders on, rising, each once. A line that ends in the region is none.
  std::vector<int> labels;
  int kind = 0;  // a number of its own, unless kinds were asked for
};

// All regions but the endless one around them; what lies in a hole is a region of its own, if lines bound it.
// The same lines in another order give the same regions.
//
// Whatever is closer than the tolerance is taken for one: an end joins the lines next to it, lines that run
// side by side are one border with the labels of both, and what is thinner than that is no region. Outlines
// keep the given points, less those that do not bend them.
std::vector<PlanarRegion> FindRegions(const std::vector<PlanarLine>& lines, double tolerance);

// One that is known already, as a flat face which nothing comes near: these loops bound it, in any order and
// direction, and touch nowhere. Null unless they make one region of this area, no thinner than the tolerance.
std::optional<PlanarRegion> MakeRegion(std::vector<std::vector<VekMathPoint2D>> loops, double area,
                                       double tolerance);

// The same as above, with neighbours of one kind joined. Each region is asked for its kind at a point inside.
using FindKind = std::function<int(const VekMathPoint2D& inside)>;
std::vector<PlanarRegion> FindRegions(const std::vector<PlanarLine>& lines, double tolerance,
                                      const FindKind& findKind, const AreaTraces* traces = nullptr);

// Somewhere inside, well away from the border, as far as there is room.
VekMathPoint2D AreaPositionPointFace(const PlanarRegion& region);

// Whether the point lies in the face that the loops bound: in its outline, but in none of its holes.
bool AreaTestInternalToFace(const VekMathPoint2D& point, std::span<const std::vector<VekMathPoint2D>> loops);
