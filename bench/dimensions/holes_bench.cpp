// Dimensions for many holes: making them, and updating a view that has them, take a time that grows with
// their number alone.
#include <benchmark/benchmark.h>

#include "dimensions/dimension_services.h"
#include "dimensions/generation_engine.h"
#include "platform/annotation/constraints.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/features/services.h"
#include "platform/part/naming.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"

namespace {

// Times how dimensions are generated for a drilled plate, at once or step by step, and how a view
// that has them is updated. The kind of holes decides how close they lie and which constraint
// DrilledPlate puts on them; DimensionedSheet then shows that plate in a front view. Two
// benchmarks wrap each pass in an undo step and abort it, so that every pass starts from a sheet
// without dimensions. The other two generate once beforehand and time what repeated work costs.
enum Holes {
  kWithDiameters,
  kWithPlaces,  // their distances from one side
  kCrowded      // with diameters, which hardly find room
};

struct DrilledPlate : ExamplePart {
  DrilledPlate(int holes, Holes kind) : ExamplePart("Plate") {
    // Crowded holes lie 50 in a row, 10 apart; the others 10 in a row, 20 apart. A hundred of them
    // fill a plate of 500 × 20 or of 200 × 200.
    const int inRow = kind == kCrowded ? 50 : 10;
    const double apart = kind == kCrowded ? 10 : 20;
    const bool hasPlaces = kind == kWithPlaces;
    ExampleSketch sketch(*this, 0);
    // At least one row is kept when there are fewer holes than fit in it. The division rounds
    // down, so the number of holes should be a multiple of inRow, or the last ones fall outside
    // the rectangle.
    sketch.AddRectangle(0, 0, inRow * apart, std::max(holes / inRow, 1) * apart);
    for (int i = 0; i < holes; ++i)
      sketch.AddCircle((i % inRow + 0.5) * apart, (i / inRow + 0.5) * apart,
                       kind == kCrowded ? 1 + i % 11 * 0.1 : 3);
    const VekISpecObject_var plate = factory->CreatePad(sketch, 10);
    // The faces asked for below exist only after the part has been updated.
    Update();
    const VekBody_var solid = GetBody();
    VekListPtrVekCell faces;
    solid->GetCells(2, faces);
    // The point lies on the side at x = 0, at half the thickness of 10. For the other kinds it is
    // not needed and stays null.
    const VekBaseUnknown_var side = hasPlaces ? VekPartServices::PickFace(body, {0, 1, 5}) : nullptr;
    // The sides, top and bottom of the plate are planes, so a cylinder can only be the wall of a
    // hole.
    for (VekCell* face : faces)
      if (dynamic_cast<VekCylinder*>(VekFace_var(face)->GetSurface()->GetBasicSurface())) {
        // A constraint is given an object that names the face within the body, not the cell
        // itself.
        const VekBaseUnknown_var hole = VekBRepDecodeCellInBody(face, solid);
        if (hasPlaces)
          VekCreateConstraint(plate, {.first = side, .second = hole});
        else
          VekCreateConstraint(plate, {.type = VekCstCylinder, .first = hole, .isDiameter = true});
      }
  }
};

struct DimensionedSheet : DrawingFixture {
  explicit DimensionedSheet(int holes, Holes kind) : plate(holes, kind), product(plate) {
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(product.root, link.Receive());
    sources->Add(0, link);
    VekIDftGenViewFactory_var(sheet)->CreateFrontView(100, 100, {}, sources, view.Receive(), "", 1, nullptr,
                                                      0);
  }
  void Generate() const { VekIGenDimSheet_var(sheet)->GenerateDimensions(); }
  int Count() const { return VekIView_var(view)->GetDimensions().Size(); }

  // The order counts: product is built from plate, so plate has to be declared, and thus
  // constructed, first.
  DrilledPlate plate;
  PartInProduct product;
  VekIDftView_var view;
};

}  // namespace

static void GenerateDimensions(benchmark::State& state, Holes kind) {
  const DimensionedSheet sheet(static_cast<int>(state.range(0)), kind);
  for (auto _ : state) {
    VekUndoManager::Begin("Generate");
    sheet.Generate();
    state.PauseTiming();
    // Must be read before the abort, which takes the new dimensions away again.
    state.counters["dimensions"] = sheet.Count();
    VekUndoManager::Abort();
    state.ResumeTiming();
  }
}
BENCHMARK_CAPTURE(GenerateDimensions, diameters, kWithDiameters)
    ->Arg(100)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(GenerateDimensions, places, kWithPlaces)
    ->Arg(100)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(GenerateDimensions, crowded, kCrowded)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// As a panel of a host does it. So many steps only, each a little longer than the one before.
static void GenerateSizeBySize(benchmark::State& state) {
  constexpr int kSteps = 100;
  const DimensionedSheet sheet(static_cast<int>(state.range(0)), kCrowded);
  VekListValVekIDftLinkableObject_var places;
  VekListValVekBaseUnknown_var parts;
  // Fills two lists that belong together, counted from 1: the same index has to be used for the
  // part and for its place.
  VekGenDimServices::ComputeSpec({}, sheet.sheet, 1, places, parts);
  const VekIGenDimStorage_var engine = new VekGenDimStorage(sheet.sheet);
  engine->SetAssociatedSpec(parts[1]);
  engine->SetAssociatedRepInstance(places[1]);
  // The engine learns its part and place first and is then initialised. This happens once; the
  // loop only calls Update and takes the steps.
  engine->Initialize();
  engine->InitGenDim();
  engine->SetGenDimSemiAuto(1);
  for (auto _ : state) {
    VekUndoManager::Begin("Generate");
    engine->Update();
    // The loop does not look at finished, so each pass makes exactly 100 calls. The times for 100
    // and 1000 holes therefore compare the cost of equally many steps.
    for (int step = 0, finished = 0; step < kSteps; ++step) engine->NextIteration(finished);
    state.PauseTiming();
    VekUndoManager::Abort();
    state.ResumeTiming();
  }
}
BENCHMARK(GenerateSizeBySize)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

static void GenerateAgain(benchmark::State& state) {
  const DimensionedSheet sheet(static_cast<int>(state.range(0)), kWithDiameters);
  // The first generation is not timed: each call in the loop meets a sheet that already has its
  // dimensions.
  sheet.Generate();
  for (auto _ : state) sheet.Generate();
}
BENCHMARK(GenerateAgain)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

static void UpdateWithDimensions(benchmark::State& state, Holes kind) {
  const DimensionedSheet sheet(static_cast<int>(state.range(0)), kind);
  sheet.Generate();
  // Fetched once, so that looking up the interface is not part of the time.
  const auto update = VekGetGenerated<VekIDftGenViewUpdate>(sheet.view);
  for (auto _ : state) {
    // Marks the view as out of date, as otherwise only the first update would have work to do.
    VekGetGenerated<VekISpecObject>(sheet.view)->SetUpToDate(false);
    update->UpdateView(1);
  }
}
BENCHMARK_CAPTURE(UpdateWithDimensions, diameters, kWithDiameters)
    ->Arg(100)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UpdateWithDimensions, crowded, kCrowded)
    ->Arg(100)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond);
