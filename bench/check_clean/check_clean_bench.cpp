// A whole drawing is checked with all rules. Ten times as many lines, or changes of lines, must take some ten
// times as long.
#include <benchmark/benchmark.h>

#include "platform/check_clean/check_clean.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"

namespace {

// Times the check of a whole drawing against all listed rules, once with many separate lines and
// once with many recoloured ones. Both benchmarks build their drawing first and hand it to
// CheckAll, which alone holds the timed loop. Each pass starts with a new report, so the counter
// gives the faults of one check and not their sum.
void CheckAll(benchmark::State& state, const DrawingFixture& drawing) {
  std::size_t faults = 0;
  for (auto _ : state) {
    VekCheckReport report;
    report.SetActive(VekListCheckRules());
    VekCheckDocument(drawing.document, report);
    faults = report.GetFaults().size();
  }
  state.counters["faults"] = static_cast<double>(faults);
}

void CheckLines(benchmark::State& state) {
  const DrawingFixture drawing;
  const Bracket bracket;
  const PartInProduct product(bracket);
  const ChangedView shown(drawing.AddView(100, 100, "View"), product.root);
  const VekGeoFactory_var geometry = drawing.document->GetResultContainer();
  const VekIDrwHLREltFactory_var factory = shown.Feature();
  VekPlane* plane = geometry->CreatePlane(VekMathPlane());
  // Line i runs from (i, 0) to (i, 1): parallel lines of length 1 that neither touch nor overlap,
  // however many there are.
  for (int i = 0; i < state.range(0); ++i)
    factory->CreateGenItem(geometry->CreatePLine(VekSurParam(i, 0), VekSurParam(i, 1), plane), nullptr,
                           VekDrwVisible, nullptr);
  CheckAll(state, drawing);
}

// A plate with a row of teeth, in two views: four lines of each tooth are red, changed in turns.
void CheckChanges(benchmark::State& state) {
  const DrawingFixture drawing;
  const ExamplePart part("Comb");
  // A tooth is 10 wide and brings eight changes, four lines in each of two views. For 1000 changes
  // that is a length of 1250 with 125 teeth. Counts that 8 divides keep the end at a whole tooth.
  const double end = 10.0 * state.range(0) / 8;
  std::vector<VekMathPoint2D> corners{{0, 50}};
  for (double x = 0; x < end; x += 10)
    for (const VekMathPoint2D& corner : {VekMathPoint2D(x, 0), {x + 5, 0}, {x + 5, 20}, {x + 10, 20}})
      corners.push_back(corner);
  corners.emplace_back(end, 50);
  part.factory->CreatePad(ExampleSketch(part, 0).AddPolygon(corners), 10);
  part.part->Update();
  const PartInProduct product(part);
  const VekMathPlane plane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const ChangedView left(drawing.AddView(100, 100, "Left", plane), product.root),
      right(drawing.AddView(200, 100, "Right", plane), product.root);
  // Both views show the same product on the same plane, so their lists match and one index,
  // counted from 1, serves both. The loop below relies on it, as it takes its bound from the left
  // view alone.
  const VekListValVekIDrawItem_var lines = left.Feature()->GetDrawItemList(),
                                   others = right.Feature()->GetDrawItemList();
  for (int i = 1; i <= lines.Size(); ++i)
    for (const VekIDrawItem_var& line : {lines[i], others[i]}) ChangedView::Color(line, 255, 0, 0);
  state.counters["changes"] = left.Elements().Size() + right.Elements().Size();
  CheckAll(state, drawing);
}

}  // namespace

BENCHMARK(CheckLines)->Unit(benchmark::kMillisecond)->Arg(10000)->Arg(100000);
BENCHMARK(CheckChanges)->Unit(benchmark::kMillisecond)->Arg(1000)->Arg(10000);
