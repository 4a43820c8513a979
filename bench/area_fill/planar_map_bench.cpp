// Regions of cut faces: a plate with holes, as one face and as everything that a view draws there.
#include <benchmark/benchmark.h>

#include "area_fill/planar_map.h"

namespace {

PlanarLine Circle(double x, double y, double radius, int label) {
  constexpr int kCorners = 32;
  PlanarLine circle{{}, label, true};
  for (int i = 0; i < kCorners; ++i) {
    const double angle = 2 * VekPI * i / kCorners;
    circle.points.emplace_back(x + radius * std::cos(angle), y + radius * std::sin(angle));
  }
  return circle;
}

std::vector<PlanarLine> Plate(int side) {
  const double size = 10.0 * side;
  std::vector<PlanarLine> lines = {{{{0, 0}, {size, 0}, {size, size}, {0, size}}, 0, true}};
  for (int i = 0; i < side * side; ++i)
    lines.push_back(Circle(i % side * 10 + 5, i / side * 10 + 5, 3, i + 1));
  return lines;
}

// Edges of parts beyond, which slant across the whole plate.
void AddSlantingLines(std::vector<PlanarLine>& lines, int side) {
  const double size = 10.0 * side;
  for (int i = 0; i < side; ++i) lines.push_back({{{i * 10.0, -1}, {size - i * 10.0, size + 1}}, -1 - i});
}

void BM_Plate(benchmark::State& state) {
  const int side = static_cast<int>(state.range(0));
  std::vector<PlanarLine> lines = Plate(side);
  if (state.range(1)) AddSlantingLines(lines, side);
  std::size_t regions = 0;
  for (auto _ : state) regions = FindRegions(lines, 0.01).size();
  state.counters["holes"] = side * side;
  state.counters["regions"] = static_cast<double>(regions);
}

}  // namespace

BENCHMARK(BM_Plate)
    ->ArgNames({"side", "slanting"})
    ->ArgsProduct({{20, 40, 80}, {0, 1}})
    ->Unit(benchmark::kMillisecond);
