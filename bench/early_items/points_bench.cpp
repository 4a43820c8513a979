// Dimensions ask each point of a view for its 2D geometry. Twice as many must take twice as long.
#include <benchmark/benchmark.h>

#include "tests/support/generated.h"

// Fills a view with generated points, gives each a 3D point on one common plane as its geometry,
// and times how long it takes to ask all of them for their 2D equivalent. Everything is made
// before the loop, which only asks and checks that an answer came.
static void GetEquivalents(benchmark::State& state) {
  DrawingFixture drawing;
  VekIHlrView_var generation = GenerationOf(drawing.AddView(100, 100, "View"));
  VekIDrwHLREltFactory_var items = generation;
  VekGeoFactory_var geometry = VekIContainerOfDocument_var(drawing.document)->GetResultContainer();
  VekPlane* plane = geometry->CreatePlane(VekMathPlane());
  std::vector<VekI2DEquivalentGeometry_var> points;
  for (int i = 0; i < state.range(0); ++i) {
    VekMathPoint2D position(i, 0);
    VekIDrawItem_var point = items->CreateGenPointInView(&position);
    point->SetGeometry(geometry->CreatePointOnSurface(plane, VekSurParam(position)));
    points.emplace_back(point);
  }
  for (auto _ : state)
    for (const VekI2DEquivalentGeometry_var& point : points) {
      // New for each point, so that the check below cannot be met by an earlier answer.
      VekGeometry_var made;
      point->Get2DEquivalentGeometry(geometry, made.Receive(), nullptr);
      if (!made) state.SkipWithError("no geometry");
    }
}
// A single pass, so that each point is timed when asked for the first time.
BENCHMARK(GetEquivalents)->Unit(benchmark::kMillisecond)->Arg(2'000)->Arg(4'000)->Arg(8'000)->Iterations(1);
