// Updates of views in which sources mark faces. With a hundred marked faces of an assembly instead of one, an
// update must take less than three times as long. The filling alone does not always: where every part of a
// small assembly is marked, almost all of it is reading their triangles and storing their areas.
#include <benchmark/benchmark.h>

#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/marking_source.h"

VEK_MODULE()

namespace {

void UpdateView(const MarkedProduct& product, benchmark::State& state) {
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(100, 100, "View"), product.root);
  for (auto _ : state) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["areas"] = shown.Feature()->GetShapeList().Size();
}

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
  UpdateView(product, state);
}
BENCHMARK(BM_MarkedFaces)
    ->ArgNames({"sources", "marked"})
    ->ArgsProduct({{1, 100}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

// Parts that differ share nothing.
void DifferentParts(benchmark::State& state) {
  const int across = static_cast<int>(state.range(0)), marked = static_cast<int>(state.range(1));
  std::vector<std::unique_ptr<ExamplePart>> parts;
  std::vector<VekBody_var> bodies;
  for (int i = 0; i < across * across; ++i) {
    parts.push_back(std::make_unique<ExamplePart>("Plate"));
    ExamplePart& part = *parts.back();
    const double x = i % across * 60, y = i / across * 60;
    part.factory->CreatePad(
        ExampleSketch(part, 0).AddRectangle(x, y, x + 30 + i * 20.0 / (across * across), y + 50),
        i < marked ? 10 : 9);
    part.Update();
    bodies.push_back(part.GetBody());
  }
  const MarkedProduct product;
  product.Add(*parts[0], true);
  const MarkingSource::Shown source(*parts[0]);
  MarkingSource::bodies = bodies;
  MarkingSource::level = 9.5;
  UpdateView(product, state);
}
BENCHMARK(DifferentParts)
    ->ArgNames({"across", "marked"})
    ->ArgsProduct({{10, 32}, {0, 1, 100}})
    ->Unit(benchmark::kMillisecond);

// A plate, and the studs on it, all of them marked or none.
void StuddedPlate(benchmark::State& state) {
  const int across = static_cast<int>(state.range(0));
  ExamplePart part("Plate");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 10 * across, 10 * across), 10);
  ExampleSketch studs(part, 10);
  for (int i = 0; i < across * across; ++i) studs.AddCircle(10 * (i % across) + 5, 10 * (i / across) + 5, 3);
  part.factory->CreatePad(studs, 5);
  part.Update();
  const MarkedProduct product;
  product.Add(part, true);
  const MarkingSource::Shown source(part);
  MarkingSource::level = state.range(1) ? 9.5 : 50;
  UpdateView(product, state);
}
BENCHMARK(StuddedPlate)
    ->ArgNames({"across", "marked"})
    ->ArgsProduct({{20, 40}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
