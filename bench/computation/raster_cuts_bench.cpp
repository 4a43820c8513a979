// A raster view of many bolts, as it is, cut in slices, and a detail of it; and a breakout that opens all of
// them, beside the exact one.
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/drafting/dress_up.h"
#include "platform/products/assembly.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"
#include "view_result/quick_detail.h"

namespace {

// Times how views are updated when they are cut: sections through rows of bolts or through one
// bracket, and a breakout over plates full of bolts. Each of these prepares its products, adds the
// cut to the view, wraps the view in a ChangedView and leaves the timed loop to KeepUpdating.
// RasterDetail goes another way: it shows a plain mother view once and then runs only the
// processor that takes the detail out of it.
const VekMathPlane kFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

// Both steps are timed. The mark has to be set again in each pass, since the update before has
// brought the feature up to date.
void KeepUpdating(const ChangedView& shown, benchmark::State& state) {
  for (auto _ : state) {
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
}
// The profile belongs to a second view, made here for it alone. kFront is spanned by x and z, so
// the direction (0, 1, 0) is square to the plane of the view.
void CutAlong(VekISketch* line, const VekIView_var& view, const DrawingFixture& drawing) {
  view->GetGenerSpec()->CreateSection(line, 0, 0, {0, 1, 0}, drawing.AddView(0, 0, "Top"), 0, nullptr,
                                      nullptr);
}

// A hundred in a row, 25 mm apart, seen from the front.
struct Machine : DrawingFixture {
  explicit Machine(int bolts) {
    root = VekProductServices::CreateProduct(products, "Machine");
    const VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bolt");
    VekProductServices::AddRepresentation(product, bolt.document);
    // A thousand bolts make ten rows, at y from 0 to 225, which hide one another when seen from
    // the front.
    for (int i = 0; i < bolts; ++i)
      VekProductServices::AddInstance(root, product,
                                      VekMathTransformation(VekMathVector(i % 100 * 25, i / 100 * 25, 0)));
  }
  // Axis and center lines are switched off, so that the raster drawing itself is what gets timed.
  VekIView_var AddRasterView() const {
    const VekIView_var view = AddView(100, 100, "View", kFront);
    for (const char* type : {VekIDrwAxisLine::ClassName(), VekIDrwCenterLine::ClassName()})
      view->GetGenerSpec()->SetExtractionMode(type, false);
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    return view;
  }
  // Members are initialised before the constructor body runs, which already uses bolt and
  // products; root is filled there.
  const Bolt bolt;
  const VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var root;
};

// Cut along the axes of rows that lie one behind the other.
void RasterSection(benchmark::State& state) {
  const Machine machine(1000);
  const int slices = static_cast<int>(state.range(0));
  const VekIView_var view = machine.AddRasterView();
  const VekISketch_var line = NewProfile(machine.document);
  double from[] = {-20, 0}, to[2];
  // A stepped profile of n slices has n cuts along x and n - 1 steps between them. For 5 slices
  // that is 9 lines: to (487.5, 0), up to (487.5, 25), on to (987.5, 25), and so on until (2487.5,
  // 100). For 0 slices the loop does not run.
  for (int i = 0; i < 2 * slices - 1; ++i) {
    // Bolts stand at multiples of 25, and taking off 12.5 puts each step halfway between two of
    // them: 487.5 lies between 475 and 500.
    to[0] = i % 2 ? from[0] : 2500.0 * (i / 2 + 1) / slices - 12.5;
    to[1] = i % 2 ? from[1] + 25 : from[1];
    VekI2DWFFactory_var(line)->CreateLine(from, to);
    // The end of one line becomes the start of the next, which keeps the profile connected.
    std::copy_n(to, 2, from);
  }
  // With no slices the view stays uncut and gives the time to compare the others with.
  if (slices) CutAlong(line, view, machine);
  const ChangedView shown(view, machine.root);
  KeepUpdating(shown, state);
  state.counters["lines"] = shown.Feature()->GetDrawItemList().Size();
}
BENCHMARK(RasterSection)->Arg(0)->Arg(1)->Arg(5)->Unit(benchmark::kMillisecond);

// Of one small part: what the image costs alone.
void SmallSection(benchmark::State& state, int mode) {
  const Bracket bracket;
  const PartInProduct part(bracket);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
  view->GetGenerSpec()->SetGenerationMode(mode);
  const VekISketch_var line = NewProfile(drawing.document);
  const double from[] = {-20, 30}, to[] = {120, 30};
  VekI2DWFFactory_var(line)->CreateLine(from, to);
  CutAlong(line, view, drawing);
  const ChangedView shown(view, part.root);
  KeepUpdating(shown, state);
}
BENCHMARK_CAPTURE(SmallSection, exact, VekDrwExactMode)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SmallSection, raster, VekDrwApproximateMode)->Unit(benchmark::kMillisecond);

// A spot of the plain view, cut out of the lines that it has drawn.
void RasterDetail(benchmark::State& state) {
  const Machine machine(1000);
  const VekIView_var mother = machine.AddRasterView();
  // Has to come before the loop: the detail is taken from what the mother has drawn, and nothing
  // in the loop updates the mother.
  const ChangedView whole(mother, machine.root);
  VekIDftView_var detail;
  VekIDftGenViewFactory_var(machine.sheet)
      ->CreateDetailViewFromCircle(100, 100, 1, {1000, -10}, 100, VekIDftView_var(mother), detail.Receive(),
                                   "", 0, nullptr, 0);
  // Read once, so that the loop times the processor and not the reading of the request.
  const ViewRequest request = ReadViewRequest(VekIView_var(detail));
  for (auto _ : state) {
    // Each pass needs a new processor, which the handle releases at its end. Computing and storing
    // are timed together.
    const VekHandle<VekDrwQuickDetailProcessor> processor =
        new VekDrwQuickDetailProcessor(mother, VekIView_var(detail), request);
    if (FAILED(processor->Compute())) state.SkipWithError("nothing was drawn");
    processor->StoreResult();
  }
}
BENCHMARK(RasterDetail)->Unit(benchmark::kMillisecond);

// Square plates side by side, each with a hundred bolts in its holes, opened from above down to their middle.
void Breakout(benchmark::State& state, int mode) {
  constexpr int kSide = 10;
  constexpr double kPitch = 25;
  const Bolt bolt;
  ExamplePart plate("Plate");
  ExampleSketch sketch(plate, 0);
  sketch.AddRectangle(0, 0, kSide * kPitch, kSide * kPitch);
  // Holes sit in the middle of squares of 25: i = 23 is column 3 in row 2, so its center is (87.5,
  // 62.5).
  for (int i = 0; i < kSide * kSide; ++i)
    sketch.AddCircle((i % kSide + 0.5) * kPitch, (i / kSide + 0.5) * kPitch, 3.5);
  // The negative length lets the plate reach from 0 down to -10, so that the -5 given to the
  // breakout below is its middle.
  plate.factory->CreatePad(sketch, -10);
  plate.Update();
  const VekDocument_var products = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Machine"),
                          plates = VekProductServices::CreateProduct(products, "Plate"),
                          bolts = VekProductServices::CreateProduct(products, "Bolt");
  VekProductServices::AddRepresentation(plates, plate.document);
  VekProductServices::AddRepresentation(bolts, bolt.document);
  const int side = static_cast<int>(state.range(0));
  // Takes columns and rows in units of the pitch. They are doubles, because bolts stand at half
  // steps and plates at whole ones.
  auto at = [](double column, double row) {
    return VekMathTransformation(VekMathVector(column * kPitch, row * kPitch, 0));
  };
  for (int i = 0; i < side * side; ++i)
    VekProductServices::AddInstance(root, plates, at(i % side * kSide, i / side * kSide));
  // Bolts are counted across all plates, not plate by plate, and still meet the holes. With side 5
  // there are 50 in a row: i = 123 gives column 23 in row 2, so (587.5, 62.5), which is the hole
  // at (87.5, 62.5) of the plate that starts at x = 500.
  for (int i = 0; i < side * side * kSide * kSide; ++i)
    VekProductServices::AddInstance(root, bolts, at(i % (side * kSide) + 0.5, i / (side * kSide) + 0.5));
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "Top");
  view->GetGenerSpec()->SetGenerationMode(mode);
  const double end = (side * kSide - 1) * kPitch;
  AddBreakout(view, NewRectangle(drawing.document, -5, -5, end, end), -5, 10);
  const ChangedView shown(view, root);
  KeepUpdating(shown, state);
  state.counters["lines"] = shown.Feature()->GetDrawItemList().Size();
}
// The argument is the number of plates along one side: 5 gives 25 plates with 2500 bolts, 10 gives
// 100 plates with 10,000.
BENCHMARK_CAPTURE(Breakout, exact, VekDrwExactMode)->Arg(5)->Arg(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Breakout, raster, VekDrwApproximateMode)->Arg(5)->Arg(10)->Unit(benchmark::kMillisecond);

}  // namespace
