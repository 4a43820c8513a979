// Updates of views whose bodies are cut, beside the same views uncut.
#include <benchmark/benchmark.h>

#include <cmath>
#include <optional>

#include "host/examples.h"
#include "platform/products/assembly.h"
#include "preprocessing/part_preprocessor.h"
#include "preprocessing/section_tools.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

struct Plate : ExamplePart {
  explicit Plate(int side) : ExamplePart("Plate") {
    ExampleSketch sketch(*this, 0);
    sketch.AddRectangle(0, 0, side * 10, side * 10);
    for (int i = 0; i < side * side; ++i) sketch.AddCircle(i % side * 10 + 5, i / side * 10 + 5, 3);
    factory->CreatePad(sketch, 10);
    Update();
  }
};

// `rows` of equal parts, 25 mm apart.
VekIPrdObject_var Repeat(VekDocument* products, const ExamplePart& part, int rows, int columns) {
  VekIPrdObject_var one = VekProductServices::CreateProduct(products, "Part"),
                    root = VekProductServices::CreateProduct(products, "Product");
  VekProductServices::AddRepresentation(one, part.document);
  for (int i = 0; i < rows * columns; ++i)
    VekProductServices::AddInstance(
        root, one, VekMathTransformation(VekMathVector(i % columns * 25, i / columns * 25, 0)));
  return root;
}

// From the front, whole or cut along a line from left to right.
void UpdateView(benchmark::State& state, const VekIPrdObject_var& root, std::optional<double> cutAt) {
  DrawingFixture drawing;
  const VekIView_var view =
      drawing.AddView(100, 100, "View", VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  if (cutAt) {
    const VekISketch_var line = NewProfile(drawing.document);
    const double start[] = {-100, *cutAt}, end[] = {1e5, *cutAt};
    VekI2DWFFactory_var(line)->CreateLine(start, end);
    VekIGenerSpec_var(view)->CreateSection(line, 0, VekSectionAndBehind, {0, 1, 0},
                                           drawing.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
  }
  const ChangedView shown(view, root);
  for (auto _ : state) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["edges"] = shown.Feature()->GetDrawItemList().Size();
}

void UpdateView(benchmark::State& state, const ExamplePart& part, int rows, int columns,
                std::optional<double> cutAt) {
  const VekDocument_var products = VekProductServices::CreateDocument();
  UpdateView(state, Repeat(products, part, rows, columns), cutAt);
}

// All in one row, or the same number in many of which the cut meets one.
void Bolts(benchmark::State& state, int rows, std::optional<double> cutAt) {
  UpdateView(state, Bolt(), rows, 1000 / rows, cutAt);
}
void PlateWithHoles(benchmark::State& state, std::optional<double> cutAt) {
  UpdateView(state, Plate(static_cast<int>(state.range(0))), 1, 1, cutAt);
}
// Equal assemblies in a row, each cut through a bolt that stays whole.
void WholeBolts(benchmark::State& state) {
  const Assembly assembly;
  const VekIPrdObject_var row = VekProductServices::CreateProduct(assembly.document, "Row");
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(row, assembly.root, VekMathTransformation(VekMathVector(200 * i, 0, 0)));
  VekIPrdObject_var bolt;
  assembly.firstBolt->GetReference(VekIPrdObject::ClassId(), bolt.ReceiveAny());
  VekProductServices::SetAttribute(bolt, "E_DrwUncutInSections", true);
  UpdateView(state, row, 30);
}

// The cut alone.
void CutPlate(benchmark::State& state) {
  const int side = static_cast<int>(state.range(0));
  const Plate plate(side);
  SectionProfile profile;
  profile.plane = VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  profile.sight = {0, 1, 0};
  SectionSegment& line = profile.segments.emplace_back();
  line.start = {-10, 5, 0};
  line.end = {side * 10.0 + 10, 5, 0};
  line.sight = profile.sight;
  auto solid = std::make_shared<VekDrwSolStruct>();
  solid->Body = solid->RetrievedBody = plate.GetBody();
  VekDrwSectionPartTools section(profile, GetBoxOf(*solid), 0);
  for (auto _ : state) {
    VekModelInstance instance(nullptr, nullptr, nullptr);
    instance.SetSolids({solid});
    BodyCutter cutter;
    CutReport report(nullptr);
    ApplyRule(section, instance, solid->Body->GetContainer(), cutter, report);
  }
}

// A section of one row takes at most 1.1 times as long as the whole view, and one of all bolts less than
// twice as long. With four times as many holes a cut takes less than 5 times as long, and so do four times as
// many assemblies. On a busy machine compare the CPU time, which adds up that of all threads.
BENCHMARK_CAPTURE(Bolts, row, 1, std::nullopt)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, row_cut, 1, 0)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, rows, 40, std::nullopt)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->MinTime(1.5)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, rows_of_which_one_is_cut, 40, 0)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->MinTime(1.5)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PlateWithHoles, whole, std::nullopt)
    ->Arg(40)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PlateWithHoles, cut, 5)
    ->Arg(40)
    ->Arg(80)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(WholeBolts)
    ->Arg(75)
    ->Arg(300)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(CutPlate)->Arg(40)->Arg(80)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace

VEK_MODULE()
