// The same views drawn exactly and on a grid of cells, with axis and center lines: of equal bolts, where the
// cells hardly cost more for more of them, and of a plate with rows of holes.
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/drafting/dress_up.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

// Puts many instances of one part into a product, draws them in a single view and times repeated
// updates of that view. Bolts and Holes choose the part, the projection plane and the generation
// mode, and UpdateView does the rest. The product and the view are built once before the loop, so
// each iteration redraws the same input, and the counter of draw items is read after the last one.
static void UpdateView(benchmark::State& state, const ExamplePart& part, int count, const VekMathPlane& plane,
                       int mode) {
  const VekDocument_var document = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Machine"),
                          product = VekProductServices::CreateProduct(document, "Part");
  VekProductServices::AddRepresentation(product, part.document);
  // Rows of 100, 25 apart: i = 250 gives column 50 in row 2, so (1250, 50, 0). Both divisions are
  // of integers, which keeps a row straight.
  for (int i = 0; i < count; ++i)
    VekProductServices::AddInstance(root, product,
                                    VekMathTransformation(VekMathVector(i % 100 * 25, i / 100 * 25, 0)));
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", plane);
  for (const char* type : {VekIDrwAxisLine::ClassName(), VekIDrwCenterLine::ClassName()})
    view->GetGenerSpec()->SetExtractionMode(type, true);
  view->GetGenerSpec()->SetGenerationMode(mode);
  const ChangedView shown(view, root);
  for (auto _ : state) {
    // Without this mark the view would count as up to date after the first pass, and the loop
    // would time next to nothing.
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["lines"] = shown.Feature()->GetDrawItemList().Size();
}

static void Bolts(benchmark::State& state, int mode) {
  // The two directions are perpendicular (-1 + 1 + 0 = 0) and their normal runs along (1, -1, 1),
  // so the bolts are seen at a slant.
  UpdateView(state, Bolt(), static_cast<int>(state.range(0)),
             {VekMathPoint(), VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2)}, mode);
}
BENCHMARK_CAPTURE(Bolts, exact, VekDrwExactMode)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, raster, VekDrwApproximateMode)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

static void Holes(benchmark::State& state, int mode) {
  ExamplePart plate("Plate");
  const int rows = static_cast<int>(state.range(0));
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, rows * 10, rows * 10), 5);
  VekISpecObject_var hole = plate.factory->CreateHole(plate.body, {5, 5, 5}, {0, 0, -1}, 4, 0);
  // The number of holes grows with the square of the argument: 20 stands for 400 holes, 40 for
  // 1600.
  plate.factory->CreatePattern(hole, {{10, 0, 0}, rows}, {{0, 10, 0}, rows});
  plate.Update();
  UpdateView(state, plate, 1, {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)}, mode);
}
BENCHMARK_CAPTURE(Holes, exact, VekDrwExactMode)->Arg(20)->Arg(40)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Holes, raster, VekDrwApproximateMode)->Arg(20)->Arg(40)->Unit(benchmark::kMillisecond);
