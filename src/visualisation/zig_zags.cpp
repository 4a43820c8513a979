#include "visualisation/zig_zags.h"

#include <cstdlib>
#include <memory>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generated_items.h"
#include "platform/visualisation/properties.h"

bool IsZigZag(const VekIDrawItem_var& item) {
  int lineType = 1;
  return VekDrwIsDrawn(item->GetShowMode()) &&
         SUCCEEDED(VekDftVisPropertiesToolbox::GetLineType(item, lineType)) && lineType == kZigZagLine;
}

// `compute` hands out x and y of points on paper.
template <class Compute>
static std::vector<VekMathPoint2D> Trace(double scale, Compute compute) {
  float* xy = nullptr;
  int count = 0;
  std::vector<VekMathPoint2D> run;
  if (FAILED(compute(&xy, &count))) return run;
  const std::unique_ptr<float, decltype(&std::free)> owned(xy, &std::free);
  for (int i = 0; i < count; ++i) run.emplace_back(xy[2 * i] / scale, xy[2 * i + 1] / scale);
  return run;
}

std::vector<VekMathPoint2D> TraceZigZag(const VekMathPoint2D& from, const VekMathPoint2D& to, double scale) {
  return Trace(scale, [&](float** xy, int* count) {
    return VekDrwComputingToolbox::ComputeLineicZigzagPoints(
        from.GetX() * scale, from.GetY() * scale, to.GetX() * scale, to.GetY() * scale, 1, xy, count);
  });
}

std::vector<VekMathPoint2D> TraceZigZag(const VekMathPoint2D& center, double radius, double start, double end,
                                        double scale) {
  return Trace(scale, [&](float** xy, int* count) {
    return VekDrwComputingToolbox::ComputeCircularZigzagPoints({center.GetX() * scale, center.GetY() * scale},
                                                               radius * scale, start, end, 1, xy, count);
  });
}

std::vector<VekMathPoint2D> TraceZigZag(const std::vector<VekMathPoint2D>& points, double scale) {
  std::vector<VekMathPoint2D> all;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const std::vector<VekMathPoint2D> run = TraceZigZag(points[i - 1], points[i], scale);
    all.insert(all.end(), run.begin(), run.end());
  }
  return all;
}

std::vector<VekMathPoint2D> TraceZigZag(VekPCurve* curve, double scale) {
  if (VekPLine_var line = curve) return TraceZigZag(line->GetStart(), line->GetEnd(), scale);
  VekPCircle_var circle = curve;
  if (!circle) return {};
  return TraceZigZag(circle->GetCenter(), circle->GetRadius(), circle->GetStartAngle(), circle->GetEndAngle(),
                     scale);
}
