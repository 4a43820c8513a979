// A plate with rows of holes, updated again: with a center line in each hole, without, and watched by the
// update monitor. Then as many bolts, seen from below with their threads: twice as many take twice as long.
#include <benchmark/benchmark.h>

#include "startup/update_monitor.h"
#include "tests/dressup/shown_part.h"

struct Plate : ExamplePart {
  explicit Plate(int rows) : ExamplePart("Plate") {
    factory->CreatePad(ExampleSketch(*this, 0).AddRectangle(0, 0, rows * 10, rows * 10), 5);
    VekISpecObject_var hole = factory->CreateHole(body, {5, 5, 5}, {0, 0, -1}, 4, 0);
    factory->CreatePattern(hole, {{10, 0, 0}, rows}, {{0, 10, 0}, rows});
    Update();
  }
};

static void UpdatePlate(benchmark::State& state, bool marked, bool monitored = false) {
  Plate plate(static_cast<int>(state.range(0)));
  ShownPart shown(plate, FromAbove());
  shown.view->GetGenerSpec()->SetExtractionMode(VekIDrwCenterLine::ClassName(), marked);
  shown.Update();
  VekDftUpdateMonitor::GetUpdateMonitor()->SetActivation(monitored);
  for (auto _ : state) shown.Update();
  VekDftUpdateMonitor::GetUpdateMonitor()->SetActivation(false);
  state.counters["center lines"] = shown.List<VekIDrwCenterLine>().Size();
}
BENCHMARK_CAPTURE(UpdatePlate, marked, true)->Arg(10)->Arg(20)->Arg(30)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UpdatePlate, bare, false)->Arg(10)->Arg(20)->Arg(30)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UpdatePlate, monitored, true, true)
    ->Arg(10)
    ->Arg(20)
    ->Arg(30)
    ->Unit(benchmark::kMillisecond);

static void UpdateThreads(benchmark::State& state) {
  const Bolt bolt;
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var machine = VekProductServices::CreateProduct(document, "Machine");
  VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Bolt");
  VekProductServices::AddRepresentation(product, bolt.document);
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(machine, product,
                                    VekMathTransformation(VekMathVector(i % 32 * 25, i / 32 * 25, 0)));
  ShownPart shown(machine, Look({1, 0, 0}, {0, -1, 0}));
  for (auto _ : state) shown.Update();
  state.counters["threads"] = shown.List<VekIDrwThread>().Size();
}
BENCHMARK(UpdateThreads)->Arg(400)->Arg(800)->Arg(1600)->Unit(benchmark::kMillisecond);
