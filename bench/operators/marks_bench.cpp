// Many marks in one view: making and drawing them takes a time that grows with their number alone, and one
// that changed does not make the others wait.
#include <benchmark/benchmark.h>

#include "platform/drafting/drawing_model.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/visualisation/objects.h"
#include "tests/support/changed_view.h"

namespace {

struct MarkedView {
  // Each so much above the last one, and its right end so much above the left one.
  explicit MarkedView(int marks, double distance = 10, double rise = 0) {
    const VekMathPlane plane;
    VekIDftView_var made;
    VekIDftSheet_var(sheet)->CreateView(100, 100, plane, 1, "Parent", made.Receive());
    parent = made;
    VekIDftSheet_var(sheet)->CreateView(300, 100, plane, 1, "Section", made.Receive());
    for (int i = 0; i < marks; ++i) sections.push_back(MakeSection(made, distance * i, rise));
  }
  VekISection_var MakeSection(const VekIDftView_var& view, double height, double rise) const {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, start[] = {0, height},
                 end[] = {100, height + rise};
    VekISketch_var sketch = VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
    VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    VekISpecObject_var section;
    VekOsmSUHandler("Section").Instanciate(section, document->GetSpecContainer());
    VekIDftGenSpecsOwner_var(view)->AddSpec(section);
    const int plain = 0;
    VekISection_var(section)->Initialize(sketch, &plain, &plain, {0, 1, 0});
    VekISection_var(section)->SetCalloutView(parent);
    return section;
  }
  void MarkAll() const {
    for (const VekISection_var& section : sections) parent->CreateCallout(VekISpecObject_var(section));
  }
  void Draw() const { benchmark::DoNotOptimize(VekI2DGeoVisu_var(parent)->GetRep()); }

  VekDocument_var document = VekCreateDrawing("Marks");
  VekISheet_var sheet = VekGetDrawing(document)->GetSheets()[1];
  VekIView_var parent;
  std::vector<VekISection_var> sections;
};

}  // namespace

static void MakeAndDrawMarks(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    {
      const MarkedView view(static_cast<int>(state.range(0)));
      state.ResumeTiming();
      view.MarkAll();
      view.Draw();
      state.PauseTiming();
    }
    state.ResumeTiming();
  }
}
BENCHMARK(MakeAndDrawMarks)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

static void RedrawAfterOneMarkChanged(benchmark::State& state) {
  const MarkedView view(static_cast<int>(state.range(0)));
  view.MarkAll();
  view.Draw();
  int length = 4;
  for (auto _ : state) {
    VekFields(view.parent->GetCallouts()[1]).SetDouble("CornerLength_double", length = 9 - length);
    view.Draw();
  }
}
BENCHMARK(RedrawAfterOneMarkChanged)->Arg(1000)->Unit(benchmark::kMillisecond);

// Their letters find hardly any room. The second figure says how much the profiles rise.
static void ChangeScaleOfCrowdedMarks(benchmark::State& state) {
  constexpr double kDistance = 0.01;
  const Assembly model;
  for (auto _ : state) {
    state.PauseTiming();
    {
      const MarkedView view(static_cast<int>(state.range(0)), kDistance, static_cast<double>(state.range(1)));
      ChangedView(view.parent).Show(model.root);  // letters look for room only where something is drawn
      view.MarkAll();
      view.Draw();
      const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view.parent);
      state.ResumeTiming();
      makeUp->SetScale(0.5);
      state.PauseTiming();
    }
    state.ResumeTiming();
  }
}
BENCHMARK(ChangeScaleOfCrowdedMarks)
    ->ArgsProduct({{100, 1000, 4000}, {0, 100}})
    ->Unit(benchmark::kMillisecond);

// All operators stand in the same view.
static void AddOperators(benchmark::State& state) {
  for (auto _ : state) {
    const MarkedView view(static_cast<int>(state.range(0)));
    benchmark::DoNotOptimize(view.sections.data());
  }
}
BENCHMARK(AddOperators)->Arg(100)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);
