// A view of 20,000 edges, some of which the user changed: what it costs to compute it, and to find the
// changed edges again.
#include <benchmark/benchmark.h>

#include "interfaces/mapping.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"

static constexpr int kRows = 27, kColumns = 27;

namespace {

struct LargeView : DrawingFixture {
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var content = VekProductServices::AddRepresentation(product, bracket.document);
  VekIPrdObject_var root = MakeRoot();
  ChangedView shown{AddView(100, 100, "View", ChangedView::Plane()), root};

  VekIPrdObject_var MakeRoot() {
    VekIPrdObject_var made = VekProductServices::CreateProduct(products, "Field");
    for (int i = 0; i < kRows * kColumns; ++i)
      VekProductServices::AddInstance(
          made, product, VekMathTransformation(VekMathVector(i % kColumns * 120, i / kColumns * 100, 0)),
          ("Bracket." + std::to_string(i)).c_str());
    return made;
  }
  void Change(int count) {
    ChangedView::Items items = shown.Feature()->GetDrawItemList();
    for (int i = 0; i < count; ++i) ChangedView::Color(items[1 + i * (items.Size() / count)], 255, 0, 0);
  }
};

LargeView& TheView() {
  static LargeView view;
  return view;
}

}  // namespace

static void ComputeView(benchmark::State& state) {
  LargeView& view = TheView();
  for (auto _ : state) {
    state.PauseTiming();
    VekFields(view.bracket.hole)
        .SetDouble("Diameter", VekFields(view.bracket.hole).GetDouble("Diameter") + 0.1);
    view.bracket.Update();
    state.ResumeTiming();
    view.shown.Update();
  }
  state.counters["edges"] = view.shown.Feature()->GetDrawItemList().Size();
}
BENCHMARK(ComputeView)->Unit(benchmark::kMillisecond)->Iterations(2);

// With every table made anew, as after an update.
static void MapChanges(benchmark::State& state) {
  LargeView& view = TheView();
  view.Change(static_cast<int>(state.range(0)));
  VekIGenItemMappingTable_var table = VekFields(view.shown.Feature()).GetFeature("GMETable");
  for (auto _ : state) {
    state.PauseTiming();
    view.shown.Feature()->RemovePrivateData();
    view.shown.Feature()->GetDrawItemList();
    table->Init(1);
    state.ResumeTiming();
    table->UpdateGraphicProperties(0);
    table->InternalUpdate(0);
  }
  state.counters["elements"] = view.shown.Elements().Size();
}
BENCHMARK(MapChanges)->Unit(benchmark::kMillisecond)->Arg(1)->Arg(100)->Arg(1000);

// The user selects many edges at once, and gives them a colour.
static void RecordChanges(benchmark::State& state) {
  LargeView& view = TheView();
  const int count = static_cast<int>(state.range(0));
  for (auto _ : state) {
    state.PauseTiming();
    VekFields(VekFields(view.shown.Feature()).GetFeature("GMETable")).Unset("ListOfGME");
    state.ResumeTiming();
    view.Change(count);
  }
  state.counters["per change"] =
      benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(RecordChanges)->Unit(benchmark::kMillisecond)->Arg(100)->Arg(5000);
