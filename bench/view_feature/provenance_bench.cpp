// 100,000 generated edges: entered in a view with all that they come from, and found again.
#include <benchmark/benchmark.h>

#include "tests/support/generated.h"

static constexpr int kEdges = 100'000;

namespace {

struct LargeView : DrawingFixture {
  Assembly assembly;
  VekIHlrView_var generation = GenerationOf(AddView(100, 100, "Front"));
  ShownBody bracket = Show(assembly.bracketPart, assembly.root, assembly.bracket);
  VekListPtrVekEdge edges;
  std::vector<VekListValVekBaseUnknown_var> faces;  // of each edge
  VekMathTransformation placement;

  LargeView() {
    bracket.body->GetCells(1, edges);
    for (VekEdge* edge : edges) {
      VekListPtrVekCell around;
      bracket.body->GetNeighbours(edge, 2, around);
      VekListValVekBaseUnknown_var own;
      for (VekCell* face : around) own.Append(face);
      faces.push_back(own);
    }
    bracket.representation->GetTransformation(placement);
  }

  void Register(int count) {
    VekIDrwHLREltFactory_var factory = generation;
    for (int i = 0; i < count; ++i) {
      int edge = i % edges.Size() + 1;
      VekIDrawItem_var item = factory->CreateGenItem(nullptr, nullptr, 'v', nullptr);
      item->SetRepInstance(bracket.representation);
      item->SetTransfo(generation->AddTransfo(placement));
      item->Set3DFeature(bracket.representation);
      item->SetPersistentProvBody(bracket.body);
      item->AddPersistentProvFaces(faces[edge - 1]);
      item->AddPersistentProvEdges({VekBaseUnknown_var(edges[edge])});
    }
  }
};

}  // namespace

static void RegisterEdges(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto view = std::make_unique<LargeView>();
    state.ResumeTiming();
    view->Register(kEdges);
    state.PauseTiming();
    view.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(RegisterEdges)->Unit(benchmark::kMillisecond);

static void FillTables(benchmark::State& state) {
  LargeView view;
  view.Register(kEdges);
  VekListPtrVekGeometry cells = {view.edges[1]};
  for (auto _ : state) {
    view.generation->RemovePrivateData();
    benchmark::DoNotOptimize(view.generation->SearchListDrawItem(&cells, nullptr).Size());
  }
}
BENCHMARK(FillTables)->Unit(benchmark::kMillisecond);

// The time for one 3D edge must not grow with the view: the items of one edge do.
static void FindEdges(benchmark::State& state) {
  LargeView view;
  view.Register(static_cast<int>(state.range(0)));
  VekListPtrVekGeometry cells = {view.edges[1]};
  int found = view.generation->SearchListDrawItem(&cells, nullptr).Size();
  for (auto _ : state) benchmark::DoNotOptimize(view.generation->SearchListDrawItem(&cells, nullptr).Size());
  state.counters["ns per item found"] =
      benchmark::Counter(found, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(FindEdges)->Arg(1000)->Arg(kEdges);
