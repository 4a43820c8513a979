// Updates of views whose bodies are cut, beside the same views uncut.
#include <benchmark/benchmark.h>

#include <cmath>

#include "host/examples.h"
#include "platform/products/assembly.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

struct Plate : ExamplePart {
  explicit Plate(int side) : ExamplePart("Plate") {
    ExampleSketch sketch(*this, 0);
    sketch.AddRectangle(0, 0, side * 10, side * 10);
    for (int i = 0; i < side * side; ++i) sketch.AddCircle(i % side * 10 + 5, i / side * 10 + 5, 3);
    factory->CreatePad(sketch, 10);
    Update();
  }
};

// `rows` of equal parts, 25 mm apart.
VekIPrdObject_var Repeat(VekDocument* products, const ExamplePart& part, int rows, int columns) {
  VekIPrdObject_var one = VekProductServices::CreateProduct(products, "Part"),
                    root = VekProductServices::CreateProduct(products, "Product");
  VekProductServices::AddRepresentation(one, part.document);
  for (int i = 0; i < rows * columns; ++i)
    VekProductServices::AddInstance(
        root, one, VekMathTransformation(VekMathVector(i % columns * 25, i / columns * 25, 0)));
  return root;
}

// From above, cut down to the height of 5 in the front: up to the middle of the first row, or nowhere.
void UpdateView(benchmark::State& state, const ExamplePart& part, int rows, int columns, double reach) {
  VekDocument_var products = VekProductServices::CreateDocument();
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  if (reach) AddBreakout(view, NewRectangle(drawing.document, -100, -100, 1e5, reach), -5, 100);
  const ChangedView shown(view, Repeat(products, part, rows, columns));
  for (auto _ : state) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["edges"] = shown.Feature()->GetDrawItemList().Size();
}

// All in one row, or the same number in many of which the cut meets one.
void Bolts(benchmark::State& state, int rows, double reach) {
  UpdateView(state, Bolt(), rows, 1000 / rows, reach);
}
void PlateWithHoles(benchmark::State& state, double reach) {
  UpdateView(state, Plate(static_cast<int>(state.range(0))), 1, 1, reach);
}
BENCHMARK_CAPTURE(Bolts, whole, 1, 0.0)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, all_cut, 1, 0.5)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, one_row_of_40_cut, 40, 0.5)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PlateWithHoles, whole, 0.0)->Arg(20)->Arg(40)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PlateWithHoles, cut, 5.5)->Arg(20)->Arg(40)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

VEK_MODULE()
