// The same view of equal bolts, drawn exactly and on a grid of cells: what the cells cost hardly grows.
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/drafting/dress_up.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

static void Bolts(benchmark::State& state, int mode, bool dressedUp) {
  const Bolt bolt;
  const VekDocument_var document = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Machine"),
                          product = VekProductServices::CreateProduct(document, "Bolt");
  VekProductServices::AddRepresentation(product, bolt.document);
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(root, product,
                                    VekMathTransformation(VekMathVector(i % 100 * 25, i / 100 * 25, 0)));
  const DrawingFixture drawing;
  const VekIView_var view =
      drawing.AddView(100, 100, "View", {VekMathPoint(), VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2)});
  for (const char* type : {VekIDrwAxisLine::ClassName(), VekIDrwCenterLine::ClassName()})
    view->GetGenerSpec()->SetExtractionMode(type, dressedUp);
  view->GetGenerSpec()->SetGenerationMode(mode);
  const ChangedView shown(view, root);
  for (auto _ : state) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["lines"] = shown.Feature()->GetDrawItemList().Size();
}
BENCHMARK_CAPTURE(Bolts, exact, VekDrwExactMode, true)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, raster, VekDrwApproximateMode, true)
    ->Arg(1000)
    ->Arg(10000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, exact_bare, VekDrwExactMode, false)
    ->Arg(1000)
    ->Arg(10000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, raster_bare, VekDrwApproximateMode, false)
    ->Arg(1000)
    ->Arg(10000)
    ->Unit(benchmark::kMillisecond);
