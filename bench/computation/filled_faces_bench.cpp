// Updates of views in which sources mark faces. The hundred faces of an assembly take less than three times
// as long to fill as one: their time less that of the same view whose sources mark nothing.
#include <benchmark/benchmark.h>

#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/marking_source.h"

VEK_MODULE()

namespace {

// A hundred brackets, of which some come from a source that may mark their highest face.
void BM_MarkedFaces(benchmark::State& state) {
  const Bracket part;
  VekMathBox box;
  part.GetBody()->GetBoundingBox(box);
  const VekMathVector size = box.GetHigh() - box.GetLow();
  const MarkedProduct product;
  for (int i = 0; i < 100; ++i)
    product.Add(part, i < state.range(0), {i % 10 * size.GetX() * 1.1, i / 10 * size.GetY() * 1.1, 0});
  const MarkingSource::Shown source(part);
  MarkingSource::level = box.GetZMax() + (state.range(1) ? -0.1 : 1);
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(100, 100, "View"), product.root);
  for (auto _ : state) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["areas"] = shown.Feature()->GetShapeList().Size();
}
BENCHMARK(BM_MarkedFaces)
    ->ArgNames({"sources", "marked"})
    ->ArgsProduct({{1, 100}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
