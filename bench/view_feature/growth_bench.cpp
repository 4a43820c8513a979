// Twice as many edges or placements must take twice as long, in any order.
#include <benchmark/benchmark.h>

#include <random>

#include "platform/drafting/linked_sketches.h"
#include "platform/features/services.h"
#include "platform/features/undo.h"
#include "tests/support/copied_views.h"
#include "tests/support/generated.h"

namespace {

// All edges come from one body, so that each of its lists is as long as the view's.
struct FullView : DrawingFixture {
  Assembly assembly;
  VekIHlrView_var generation = GenerationOf(AddView(100, 100, "Front"));
  std::vector<VekIDrawItem_var> items;

  explicit FullView(int edges) {
    const ShownBody bracket = Show(assembly.bracketPart, assembly.root, assembly.bracket);
    while (static_cast<int>(items.size()) < edges)
      for (const VekIDrawItem_var& item : Generate(generation, bracket)) items.push_back(item);
    items.resize(edges);
    VekListPtrVekEdge cells;
    bracket.body->GetCells(1, cells);
    VekListPtrVekGeometry one = {cells[1]};
    generation->SearchListDrawItem(&one, nullptr);  // from now on all provenance tables are kept
    std::unique_ptr<VekListValVekIDrawItem_var>(generation->SearchListDrawItemFromFeature(bracket.feature));
  }
};

enum Order { kForwards, kBackwards, kShuffled };
void Arrange(std::vector<VekIDrawItem_var>& items, Order order) {
  if (order == kBackwards) std::reverse(items.begin(), items.end());
  if (order == kShuffled) std::shuffle(items.begin(), items.end(), std::mt19937(1));
}

template <class Action>
void ForEachEdge(benchmark::State& state, Order order, Action action) {
  for (auto _ : state) {
    state.PauseTiming();
    auto view = std::make_unique<FullView>(static_cast<int>(state.range(0)));
    Arrange(view->items, order);
    state.ResumeTiming();
    for (const VekIDrawItem_var& item : view->items) action(*view, item);
    state.PauseTiming();
    view.reset();
    state.ResumeTiming();
  }
  state.counters["per edge"] = benchmark::Counter(
      state.range(0), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

}  // namespace

static void DeleteEdges(benchmark::State& state, Order order) {
  ForEachEdge(state, order, [](FullView& view, const VekIDrawItem_var& item) {
    VekISpecObject_var(view.generation)->Remove(item);
  });
}
static void IsolateEdges(benchmark::State& state) {
  ForEachEdge(state, kForwards,
              [](FullView&, const VekIDrawItem_var& item) { VekIIsolate_var(item)->Isolate(nullptr); });
}

// Into another view of the drawing, or into another drawing: all edges alone, or the view with them.
enum Copied { kEdgesAlone, kWholeView };
static void PasteEdges(benchmark::State& state, Copied copied, bool isElsewhere) {
  for (auto _ : state) {
    state.PauseTiming();
    auto view = std::make_unique<FullView>(static_cast<int>(state.range(0)));
    const DrawingFixture elsewhere;
    const DrawingFixture& other = isElsewhere ? elsewhere : *view;
    VekISpecObject_var into = other.sheet;
    CopiedFeatures originals{VekISpecObject_var(view->generation)->GetFather()};
    if (copied == kEdgesAlone) {
      into = other.AddView(200, 100, "Second");
      originals.assign(view->items.begin(), view->items.end());
    }
    state.ResumeTiming();
    PasteInto(into, CopyOut(originals));
    state.PauseTiming();
    view.reset();
    state.ResumeTiming();
  }
}

// Undo included.
static void IsolateView(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto view = std::make_unique<FullView>(static_cast<int>(state.range(0)));
    view->items.clear();
    state.ResumeTiming();
    VekUndoManager::Begin("Isolate");
    VekIIsolate_var(view->generation)->Isolate(nullptr);
    VekUndoManager::Commit();
    VekUndoManager::Undo();
    state.PauseTiming();
    view.reset();
    state.ResumeTiming();
  }
}
static void CopyViewWithLink(benchmark::State& state) {
  FullView view(static_cast<int>(state.range(0)));
  const VekIView_var target = view.AddView(100, 300, "Sketch");
  for (auto _ : state) {
    const VekIDrwSubSketchWithLink_var sketch =
        VekCopyViewWithLink(VekISpecObject_var(view.generation)->GetFather(), target);
    sketch->Synchronize();
  }
}

// Parts in a grid: many coordinates are the same.
static void AddPlacements(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto drawing = std::make_unique<DrawingFixture>();
    VekIHlrView_var generation = GenerationOf(drawing->AddView(100, 100, "Front"));
    state.ResumeTiming();
    for (int i = 0; i < state.range(0); ++i) {
      VekMathTransformation place(VekMathVector(i % 100 * 10, i / 100 * 10, 0));
      generation->AddTransfo(place);
    }
    state.PauseTiming();
    drawing.reset();
    state.ResumeTiming();
  }
}

// Details of one view, each marked in it.
static void AddMarks(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto drawing = std::make_unique<DrawingFixture>();
    VekIView_var parent = drawing->AddView(100, 100, "Parent"), view = drawing->AddView(100, 100, "Detail");
    std::vector<VekISpecObject_var> details(state.range(0));
    for (VekISpecObject_var& detail : details) {
      VekOsmSUHandler("Detail").Instanciate(detail, drawing->document->GetSpecContainer());
      VekIDftGenSpecsOwner_var(view)->AddSpec(detail);
    }
    state.ResumeTiming();
    for (const VekISpecObject_var& detail : details) parent->CreateCallout(detail);
    state.PauseTiming();
    details.clear();
    drawing.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(AddMarks)->Unit(benchmark::kMillisecond)->Arg(1000)->Arg(2000)->Arg(4000)->Iterations(1);

BENCHMARK(IsolateView)->Unit(benchmark::kMillisecond)->Arg(1'000)->Arg(10'000)->Iterations(1);
BENCHMARK(CopyViewWithLink)->Unit(benchmark::kMillisecond)->Arg(1'000)->Arg(10'000)->Iterations(1);

#define SIZES ->Unit(benchmark::kMillisecond)->Arg(10'000)->Arg(20'000)->Arg(40'000)->Iterations(1)
BENCHMARK_CAPTURE(DeleteEdges, forwards, kForwards) SIZES;
BENCHMARK_CAPTURE(DeleteEdges, backwards, kBackwards) SIZES;
BENCHMARK_CAPTURE(DeleteEdges, shuffled, kShuffled) SIZES;
BENCHMARK(IsolateEdges) SIZES;
#define TENFOLD ->Unit(benchmark::kMillisecond)->Arg(1'000)->Arg(10'000)->Iterations(1)
BENCHMARK_CAPTURE(PasteEdges, edges, kEdgesAlone, false) TENFOLD;
BENCHMARK_CAPTURE(PasteEdges, edges_elsewhere, kEdgesAlone, true) TENFOLD;
BENCHMARK_CAPTURE(PasteEdges, view, kWholeView, false) TENFOLD;
BENCHMARK_CAPTURE(PasteEdges, view_elsewhere, kWholeView, true) TENFOLD;
BENCHMARK(AddPlacements) SIZES;
