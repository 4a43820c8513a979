// Updates of cut views with and without hatching. Hatching takes less time than the lines of the view, and
// for twice the parts at most 2.3 times as long.
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/drafting/patterns.h"
#include "platform/products/assembly.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

// Times updates of cut views with patterns switched on and off, so that the difference between a
// pair of runs is what hatching costs. Bolts cuts a row of parts with a section line;
// PlateWithHoles cuts one part with a breakout. Both finish the cut before they call this
// function, which sets the extraction of patterns, gives the view its product, and then marks the
// feature as out of date before each timed update, so that no pass finds its work already done.
void Update(benchmark::State& state, const VekIView_var& view, const VekIPrdObject_var& root, bool hatched) {
  VekIGenerSpec_var(view)->SetExtractionMode(VekIDrwPattern::ClassName(), hatched);
  const ChangedView shown(view, root);
  for (auto _ : state) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["areas"] = shown.Feature()->GetShapeList().Size();
}

// A row of them, cut along their axes.
void Bolts(benchmark::State& state, bool hatched) {
  const Bolt bolt;
  const VekDocument_var products = VekProductServices::CreateDocument();
  const VekIPrdObject_var reference = VekProductServices::CreateProduct(products, "Bolt"),
                          root = VekProductServices::CreateProduct(products, "Row");
  VekProductServices::AddRepresentation(reference, bolt.document);
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(root, reference, VekMathTransformation(VekMathVector(25 * i, 0, 0)));
  const DrawingFixture drawing;
  const VekISketch_var line = NewProfile(drawing.document);
  // The bolts stand 25 apart from x = 0, so the last of 2000 is at 49975 and the line passes them
  // all. Beyond some 4000 bolts it would have to be longer.
  const double start[] = {-100, 0}, end[] = {1e5, 0};
  VekI2DWFFactory_var(line)->CreateLine(start, end);
  const VekIView_var view = drawing.AddView(100, 100, "View");
  // The section is derived from a mother view, which is made just for this call and is given no
  // product here.
  VekIGenerSpec_var(view)->CreateSection(line, 0, 0, {0, 1, 0}, drawing.AddView(0, 0, "Mother"), 0, nullptr,
                                         nullptr);
  Update(state, view, root, hatched);
}

// From above, with the upper half taken away.
void PlateWithHoles(benchmark::State& state, bool hatched) {
  // Twice the side makes four times as many holes: 40 gives 1600 and 80 gives 6400.
  const int side = static_cast<int>(state.range(0));
  ExamplePart plate("Plate");
  ExampleSketch sketch(plate, 0);
  sketch.AddRectangle(0, 0, side * 10, side * 10);
  for (int i = 0; i < side * side; ++i) sketch.AddCircle(i % side * 10 + 5, i / side * 10 + 5, 3);
  plate.factory->CreatePad(sketch, 10);
  plate.Update();
  const VekDocument_var products = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Plate");
  VekProductServices::AddRepresentation(root, plate.document);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  // The rectangle reaches far beyond the plate, which is at most 800 wide, so the cut meets every
  // hole. The height 5 is the middle of the 10 mm plate, and 100 lies well above its top.
  AddBreakout(view, NewRectangle(drawing.document, -100, -100, 1e4, 1e4), 5, 100);
  Update(state, view, root, hatched);
}

// Wall time decides how many iterations are run, while the CPU time is that of the whole process,
// so work on other threads is counted too. All four registrations need the same settings to be
// comparable.
BENCHMARK_CAPTURE(Bolts, blank, false)
    ->Arg(1000)
    ->Arg(2000)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, hatched, true)
    ->Arg(1000)
    ->Arg(2000)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PlateWithHoles, blank, false)
    ->Arg(40)
    ->Arg(80)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PlateWithHoles, hatched, true)
    ->Arg(40)
    ->Arg(80)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
