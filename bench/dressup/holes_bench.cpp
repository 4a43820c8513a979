// A plate with rows of holes, updated again: with a center line in each hole, without, and watched by the
// update monitor. Then as many bolts, seen from below with their threads: twice as many take twice as long.
// And a shaft with many rings, with its axis and without.
#include <benchmark/benchmark.h>

#include "startup/update_monitor.h"
#include "tests/dressup/shown_part.h"

// Times updates of views that draw symbols on round shapes: center lines in holes, threads of
// bolts and axis lines of rings. Each benchmark builds its model, shows it through a ShownPart and
// updates that in the loop. An extraction mode set on the view beforehand switches the symbols on
// or off, so that marked and bare runs differ in nothing else. The counters tell how many symbols
// the view holds at the end.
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
  // The mode was changed after the view had been shown. This update takes it in, so that the loop
  // times only updates that change nothing.
  shown.Update();
  VekDftUpdateMonitor::GetUpdateMonitor()->SetActivation(monitored);
  for (auto _ : state) shown.Update();
  // The monitor is one object for the whole process and has to be switched off again, or the
  // benchmarks that follow would be watched too.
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
  // Rows of 32, 25 apart: i = 100 is column 4 in row 3, so (100, 75, 0).
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(machine, product,
                                    VekMathTransformation(VekMathVector(i % 32 * 25, i / 32 * 25, 0)));
  // The directions x and -y have the normal -z, which makes this the view from below.
  ShownPart shown(machine, Look({1, 0, 0}, {0, -1, 0}));
  for (auto _ : state) shown.Update();
  state.counters["threads"] = shown.List<VekIDrwThread>().Size();
}
BENCHMARK(UpdateThreads)->Arg(400)->Arg(800)->Arg(1600)->Unit(benchmark::kMillisecond);

static void UpdateRings(benchmark::State& state, bool marked) {
  const int count = static_cast<int>(state.range(0));
  ExamplePart shaft("Shaft");
  // The shaft has radius 8, the rings have radius 10. Each ring is 1 high and they follow at steps
  // of 2, so a gap of 1 keeps them apart; 100 rings need a shaft of length 200.
  shaft.factory->CreatePad(ExampleSketch(shaft, 0).AddCircle(0, 0, 8), 2 * count);
  const VekISpecObject_var ring = shaft.factory->CreatePad(ExampleSketch(shaft, 0).AddCircle(0, 0, 10), 1);
  shaft.factory->CreatePattern(ring, {{0, 0, 2}, count});
  shaft.Update();
  ShownPart shown(shaft, FromTheFront());
  // No update comes between this and the loop, so the first timed one also takes in the new mode.
  shown.view->GetGenerSpec()->SetExtractionMode(VekIDrwAxisLine::ClassName(), marked);
  for (auto _ : state) shown.Update();
  state.counters["axes"] = shown.List<VekIDrwAxisLine>().Size();
}
BENCHMARK_CAPTURE(UpdateRings, marked, true)->Arg(100)->Arg(200)->Arg(400)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UpdateRings, bare, false)->Arg(100)->Arg(200)->Arg(400)->Unit(benchmark::kMillisecond);
