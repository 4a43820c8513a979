// Filling some of a hundred bodies, which hide each other.
#include <benchmark/benchmark.h>

#include "area_fill/area_fill_operator.h"
#include "platform/visualisation/representations.h"

namespace {

// A tube along the view's x axis.
Vek3DRep* MakeTube(double y, double z) {
  constexpr int kFacets = 64;
  VekFaceMesh mesh;
  // The last step repeats the position of the first and so closes the tube: 65 steps of two
  // vertices make the 130 of the single strip, 2 * 64 + 2.
  for (int i = 0; i <= kFacets; ++i)
    for (double x : {0.0, 1000.0}) {
      const double angle = 2 * VekPI * i / kFacets;
      // Taken before the coordinates are added, so it is the offset of the vertex's x among them:
      // 0, 3, 6 and so on.
      mesh.strips.push_back(static_cast<int>(mesh.vertices.size()));
      for (double at : {x, y + 10 * std::cos(angle), z + 10 * std::sin(angle)})
        mesh.vertices.push_back(static_cast<float>(at));
    }
  mesh.stripSizes = {2 * kFacets + 2};
  VekSurfacicRep* tube = VekSurfacicRep::CreateRep();
  tube->AddGP(new Vek3DFaceGP(mesh), {});
  return tube;
}

void BM_Tubes(benchmark::State& state) {
  VekDftZulAreaFillOperator engine;
  engine.AreaSetInterferenceCompute(1);
  for (int i = 0; i < 100; ++i) {
    int index = 0;
    // Tubes of radius 10 lie 15 apart and overlap by 5 in y; every second one is raised by 5, so
    // neighbours hide parts of each other.
    Vek3DRep* tube = MakeTube(15 * i, i % 2 * 5);
    engine.AreaSetHpt(tube, {}, i >= state.range(0), index);
    tube->Destroy();
  }
  VekRawCollint kinds, sizes;
  VekListValVekMathPoint2D points;
  for (auto _ : state) {
    engine.AreaComputeAreaFill({}, 0, 1);
    engine.AreaGetResult(kinds, sizes, points);
    engine.AreaReset2DData(1);
  }
  state.counters["areas"] = kinds.Size();
}
BENCHMARK(BM_Tubes)->ArgName("filled")->Arg(1)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
