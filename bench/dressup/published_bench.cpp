// Axis lines that a 3D source publishes, drawn and then taken over by the next update: which should not take
// longer, and twice as many twice as long. What stands for one 3D object is found as fast among many.
#include <benchmark/benchmark.h>

#include <chrono>

#include "tests/dressup/shown_part.h"
#include "tests/dressup/symbol_source.h"
#include "tests/support/products.h"

// Times two things about symbols that stand for 3D objects: how an update takes over axis lines
// published before, and how fast a table finds the symbol of one object. PublishAxisLines
// registers a source whose callback makes the same lines at each request, draws them in a new view
// and times the second update. FindSymbolsOfOne fills the table of a view by hand, with one symbol
// for each target, and then looks up one target at a time.
VEK_MODULE()

static void PublishAxisLines(benchmark::State& state) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  // The callback refers to bracket and state, so the source must not outlive them. Declared after
  // both, it is destroyed first.
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    for (int i = 0; i < state.range(0); ++i) {
      const auto axis =
          request.Make<VekIDftGenAxisLineWithProvSR>(&VekIDftGenSRFactory::CreateAxisLineWithProvSR);
      // No two lines share a place: i = 250 starts at (50, 2, -5).
      const VekMathLine line(VekMathPoint(i % 100, i / 100, -5), VekMathVector(0, 0, 40));
      axis->SetAxis(&line, nullptr, nullptr);
      // All lines are tied to the same boss, so one 3D object has as many symbols as the argument
      // says.
      axis->SetElement(bracket.boss);
      request.Publish(axis, bracket.boss, VekDftGenSRType::kPermanent);
    }
    return S_OK;
  });
  using Clock = std::chrono::steady_clock;
  auto seconds = [](Clock::duration time) { return std::chrono::duration<double>(time).count(); };
  double first = 0;
  for (auto _ : state) {
    // Two spans are measured: from start to drawn for the first drawing, and from drawn on for the
    // second update. Only the second is reported as the time of the benchmark; the first is summed
    // up and averaged in a counter.
    const Clock::time_point start = Clock::now();
    const ShownPart shown(product.root, FromTheFront());
    const Clock::time_point drawn = Clock::now();
    shown.Update();
    // The clock is read while shown still exists, so taking down the view does not count.
    state.SetIterationTime(seconds(Clock::now() - drawn));
    first += seconds(drawn - start);
  }
  state.counters["first update"] = benchmark::Counter(first, benchmark::Counter::kAvgIterations);
}
BENCHMARK(PublishAxisLines)->Arg(1000)->Arg(10000)->UseManualTime()->Unit(benchmark::kMillisecond);

// The name must be the one that the handler below is given to make its targets.
VEK_FEATURE_TYPES(symbol_targets, {.name = "BenchSymbolTarget"})

static void FindSymbolsOfOne(benchmark::State& state) {
  const DrawingFixture drawing;
  const ExamplePart part("Part");
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const VekIDftGenSymbolicRepresentationTable_var table = GenerationOf(view);
  VekIDftGenRequestFactory_var factory;
  VekCreateVekIDftGenRequestFactory(factory.Receive());
  std::vector<VekISpecObject_var> targets(state.range(0));
  for (VekISpecObject_var& target : targets) {
    VekOsmSUHandler("BenchSymbolTarget").Instanciate(target, part.document->GetSpecContainer());
    VekIDftGenSymbolicRepresentationSpecification_var specification;
    VekIDftGenSymbolicRepresentation_var symbol;
    factory->CreateGenSRSpecification(specification);
    specification->SetKind(VekDftGenSRType::kPermanent);
    specification->SetReference(target);
    specification->SetObject2D(VekI2DWFFactory_var(view)->CreatePoint(0, 0));
    table->AddSymbolicRepresentation(specification, symbol.Receive());
  }
  std::size_t i = 0;
  auto findNext = [&] {
    VekListValVekIDftGenSymbolicRepresentation_var found;
    // 7919 is prime and divides neither 100 nor 100,000, so the steps visit every target before
    // one comes again. With 100 targets they go 19, 38, 57 and so on, never to a neighbor.
    table->GetSymbolicRepresentations(targets[i = (i + 7919) % targets.size()], found);
    if (found.Size() != 1) state.SkipWithError("not found");
  };
  findNext();  // the first one after an update looks at all of them
  for (auto _ : state) findNext();
}
BENCHMARK(FindSymbolsOfOne)->Arg(100)->Arg(100000);
