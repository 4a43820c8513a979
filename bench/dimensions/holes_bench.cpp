// Dimensions for many holes: making them, and updating a view that has them, take a time that grows with
// their number alone.
#include <benchmark/benchmark.h>

#include "platform/annotation/constraints.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/features/services.h"
#include "platform/part/naming.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"

namespace {

// Rows of ten, each hole with its diameter.
struct DrilledPlate : ExamplePart {
  explicit DrilledPlate(int holes) : ExamplePart("Plate") {
    constexpr double kApart = 20, kRadius = 3;
    ExampleSketch sketch(*this, 0);
    sketch.AddRectangle(0, 0, 10 * kApart, holes / 10 * kApart);
    for (int i = 0; i < holes; ++i)
      sketch.AddCircle((i % 10 + 0.5) * kApart, (i / 10 + 0.5) * kApart, kRadius);
    const VekISpecObject_var plate = factory->CreatePad(sketch, 10);
    Update();
    const VekBody_var solid = GetBody();
    VekListPtrVekCell faces;
    solid->GetCells(2, faces);
    for (VekCell* face : faces)
      if (dynamic_cast<VekCylinder*>(VekFace_var(face)->GetSurface()->GetBasicSurface()))
        VekCreateConstraint(
            plate,
            {.type = VekCstCylinder, .first = VekBRepDecodeCellInBody(face, solid), .isDiameter = true});
  }
};

struct DimensionedSheet : DrawingFixture {
  explicit DimensionedSheet(int holes) : plate(holes), product(plate) {
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(product.root, link.Receive());
    sources->Add(0, link);
    VekIDftGenViewFactory_var(sheet)->CreateFrontView(100, 100, {}, sources, view.Receive(), "", 1, nullptr,
                                                      0);
  }
  void Generate() const { VekIGenDimSheet_var(sheet)->GenerateDimensions(); }
  int Count() const { return VekIView_var(view)->GetDimensions().Size(); }

  DrilledPlate plate;
  PartInProduct product;
  VekIDftView_var view;
};

}  // namespace

static void GenerateDimensions(benchmark::State& state) {
  const DimensionedSheet sheet(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    VekUndoManager::Begin("Generate");
    sheet.Generate();
    state.PauseTiming();
    state.counters["dimensions"] = sheet.Count();
    VekUndoManager::Abort();
    state.ResumeTiming();
  }
}
BENCHMARK(GenerateDimensions)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

static void GenerateAgain(benchmark::State& state) {
  const DimensionedSheet sheet(static_cast<int>(state.range(0)));
  sheet.Generate();
  for (auto _ : state) sheet.Generate();
}
BENCHMARK(GenerateAgain)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

static void UpdateWithDimensions(benchmark::State& state) {
  const DimensionedSheet sheet(static_cast<int>(state.range(0)));
  sheet.Generate();
  const auto update = FrontViewFixture::Get<VekIDftGenViewUpdate>(sheet.view);
  for (auto _ : state) {
    FrontViewFixture::Get<VekISpecObject>(sheet.view)->SetUpToDate(false);
    update->UpdateView(1);
  }
}
BENCHMARK(UpdateWithDimensions)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
