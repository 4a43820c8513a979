// Zig-zag lines: straight, with a kink every few centimetres, as broken edges are drawn.
#include <cmath>
#include <cstdlib>
#include <vector>

#include "platform/drafting/coordinate_services.h"

namespace {

constexpr double kPitch = 30, kWidth = 4, kHeight = 3;  // of the kinks, in millimetres
constexpr double kShortest = 0.5;  // below this, the points of a kink would fall together

struct Step {
  double along, aside;
};

// The way along a line of that length, from 0 to its end.
std::vector<Step> Walk(double length, double factor) {
  std::vector<Step> steps{{0, 0}};
  if (length >= kShortest) {
    int kinks = std::max(1, static_cast<int>(std::min(std::round(length / (kPitch * factor)), 10000.0)));
    double width = std::min(kWidth * factor, length / kinks / 3), height = width * kHeight / kWidth;
    for (int i = 0; i < kinks; ++i) {
      double middle = length * (i + 0.5) / kinks;
      steps.push_back({middle - width / 2, 0});
      steps.push_back({middle - width / 6, height});
      steps.push_back({middle + width / 6, -height});
      steps.push_back({middle + width / 2, 0});
    }
  }
  steps.push_back({length, 0});
  return steps;
}

HRESULT HandOut(const std::vector<VekMathPoint2D>& run, float** points, int* count) {
  auto* xy = static_cast<float*>(std::malloc(run.size() * 2 * sizeof(float)));
  if (!xy) return E_OUTOFMEMORY;
  *points = xy;
  *count = static_cast<int>(run.size());
  for (const VekMathPoint2D& point : run) {
    *xy++ = static_cast<float>(point.GetX());
    *xy++ = static_cast<float>(point.GetY());
  }
  return S_OK;
}

}  // namespace

HRESULT VekDrwComputingToolbox::ComputeLineicZigzagPoints(double x1, double y1, double x2, double y2,
                                                          double factor, float** points, int* count) {
  if (!points || !count) return E_INVALIDARG;
  VekMathPoint2D start(x1, y1), end(x2, y2);
  double length = start.DistanceTo(end);
  if (!std::isfinite(length) || !(factor > 0)) return E_INVALIDARG;

  VekMathDirection2D along = end - start;
  VekMathVector2D aside(-along.GetY(), along.GetX());
  std::vector<VekMathPoint2D> run;
  for (const Step& step : Walk(length, factor))
    run.push_back(start + along * step.along + aside * step.aside);
  run.back() = end;
  return HandOut(run, points, count);
}

HRESULT VekDrwComputingToolbox::ComputeCircularZigzagPoints(const VekMathPoint2D& center, double radius,
                                                            double start, double end, double factor,
                                                            float** points, int* count) {
  if (!points || !count) return E_INVALIDARG;
  double turn = std::fmod(end - start, 2 * VekPI);
  if (turn <= 0) turn += 2 * VekPI;
  if (!std::isfinite(turn) || !std::isfinite(radius) || !(radius > 0) || !(factor > 0)) return E_INVALIDARG;

  std::vector<VekMathPoint2D> run;
  auto add = [&](double angle, double aside) {
    run.push_back(center + VekMathVector2D(std::cos(angle), std::sin(angle)) * (radius + aside));
  };
  constexpr double kSmooth = 5 * VekPI / 180;  // largest turn between two points of the arc itself
  double before = 0;
  for (const Step& step : Walk(turn * radius, factor)) {
    double angle = step.along / radius;
    int pieces = step.aside == 0 ? static_cast<int>(std::ceil((angle - before) / kSmooth)) : 1;
    for (int i = 1; i < pieces; ++i) add(start + before + (angle - before) * i / pieces, 0);
    add(start + angle, step.aside);
    before = angle;
  }
  return HandOut(run, points, count);
}
