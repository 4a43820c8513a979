// Views in which the user changed many edges: what it costs to record the changes, and to find the changed
// edges again after an update. Twice as many edges must take twice as long.
#include <benchmark/benchmark.h>

#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"

namespace {

// Brackets in a field, with hidden lines and threads: some 57 edges each.
struct Field : DrawingFixture {
  explicit Field(int brackets) : root(MakeRoot(brackets)) {}
  VekIPrdObject_var MakeRoot(int brackets) const {
    VekIPrdObject_var made = VekProductServices::CreateProduct(products, "Field");
    for (int i = 0; i < brackets; ++i)
      VekProductServices::AddInstance(made, product,
                                      VekMathTransformation(VekMathVector(i % 20 * 120, i / 20 * 100, 0)),
                                      ("Bracket." + std::to_string(i)).c_str());
    return made;
  }
  void ChangeModel() {
    VekFields(bracket.hole).SetDouble("Diameter", VekFields(bracket.hole).GetDouble("Diameter") + 0.1);
    bracket.Update();
  }

  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var content = VekProductServices::AddRepresentation(product, bracket.document);
  VekIPrdObject_var root;
  ChangedView shown{AddView(100, 100, "View", ChangedView::Plane()), root, true};
};

using Change = void (*)(Field&, const VekIDrawItem_var&);
void Color(Field&, const VekIDrawItem_var& item) {
  ChangedView::Color(item, 255, 0, 0);
}
void Delete(Field& field, const VekIDrawItem_var& item) {
  field.shown.Delete(item);
}
void ChangeHalf(Field& field, Change change) {
  ChangedView::Items items = field.shown.Feature()->GetDrawItemList();
  for (int i = 1; i <= items.Size(); i += 2) change(field, items[i]);
}

void Record(benchmark::State& state, Change change) {
  for (auto _ : state) {
    state.PauseTiming();
    auto field = std::make_unique<Field>(static_cast<int>(state.range(0)));
    state.ResumeTiming();
    ChangeHalf(*field, change);
    state.PauseTiming();
    state.counters["elements"] = field->shown.Elements().Size();
    field.reset();
    state.ResumeTiming();
  }
}

// An update of the changed model.
void Update(benchmark::State& state, Change change) {
  Field field(static_cast<int>(state.range(0)));
  ChangeHalf(field, change);
  for (auto _ : state) {
    state.PauseTiming();
    field.ChangeModel();
    state.ResumeTiming();
    field.shown.Update();
  }
}

}  // namespace

#define SIZES ->Unit(benchmark::kMillisecond)->Arg(100)->Arg(200)->Arg(400)->Iterations(1)
BENCHMARK_CAPTURE(Record, colors, Color) SIZES;
BENCHMARK_CAPTURE(Record, deletions, Delete) SIZES;
BENCHMARK_CAPTURE(Update, nothing, [](Field&, const VekIDrawItem_var&) {}) SIZES;
BENCHMARK_CAPTURE(Update, colors, Color) SIZES;
BENCHMARK_CAPTURE(Update, deletions, Delete) SIZES;
