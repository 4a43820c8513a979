// Quick details, broken views and views clipped by a volume, beside the views that they are made from.
#include <benchmark/benchmark.h>

#include <functional>

#include "host/examples.h"
#include "platform/drafting/operators.h"
#include "platform/products/assembly.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"
#include "view_spec/point_projection.h"

namespace {

// 400 holes, 10 mm apart.
struct Plate : ExamplePart {
  static constexpr int kSide = 20;
  Plate() : ExamplePart("Plate") {
    ExampleSketch sketch(*this, 0);
    sketch.AddRectangle(0, 0, kSide * 10, kSide * 10);
    // Index i gives column i % 20 and row i / 20: hole 21 is centred at (15, 15). With a radius of
    // 3 there are 4 mm between neighbours and 2 mm to the edge of the plate.
    for (int i = 0; i < kSide * kSide; ++i) sketch.AddCircle(i % kSide * 10 + 5, i / kSide * 10 + 5, 3);
    factory->CreatePad(sketch, 10);
    Update();
  }
};

void Update(benchmark::State& state, const ChangedView& shown) {
  for (auto _ : state) {
    // Marked as out of date in every pass, so that each update has the same work to do as the
    // first.
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  }
  state.counters["edges"] = shown.Feature()->GetDrawItemList().Size();
}

// Sixteen of them side by side: 6,400 holes.
struct PlateOnSheet {
  // Each member is built from those above it: the product from the plate, the floor from the
  // product, the shown view from the view and the floor. Reordering them would use members that do
  // not exist yet.
  Plate plate;
  PartInProduct one{plate};
  VekIPrdObject_var root = Tile(one);
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "Top");
  ChangedView shown{view, root};

  // Static, because it runs while the sheet is still being constructed; it uses nothing but the
  // product passed in. The plates are 200 mm wide and 200 mm apart, so they touch and cover 800 by
  // 800 mm; number 5 starts at (200, 200).
  static VekIPrdObject_var Tile(const PartInProduct& one) {
    VekIPrdObject_var floor = VekProductServices::CreateProduct(one.document, "Floor");
    for (int i = 0; i < 16; ++i)
      VekProductServices::AddInstance(floor, one.root,
                                      VekMathTransformation(VekMathVector(i % 4 * 200, i / 4 * 200, 0)));
    return floor;
  }
};

void PlainView(benchmark::State& state) {
  const PlateOnSheet sheet;
  Update(state, sheet.shown);
}
BENCHMARK(PlainView)->Unit(benchmark::kMillisecond);

void QuickDetail(benchmark::State& state) {
  const PlateOnSheet sheet;
  const VekIView_var detail = sheet.drawing.AddView(300, 100, "Detail");
  const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  const VekISketch_var profile =
      VekISketchFactory_var(sheet.drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  // In the coordinates of the plates the border runs between the holes and cuts none: near x = 101
  // they end at 98 and begin again at 102. Inside lie 8 by 5 holes, 40 of the 6,400.
  const double corners[][2] = {{101, 101}, {181, 101}, {181, 151}, {101, 151}};
  // The remainder closes the outline: the fourth line leads from corner 3 back to corner 0.
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[(i + 1) % 4]);
  VekIGenerSpec_var(detail)->CreateClipping(profile, sheet.view, 1);
  Update(state, ChangedView(detail, sheet.root));
}
BENCHMARK(QuickDetail)->Unit(benchmark::kMillisecond);

// However many breakouts the view has.
void FindPoint(benchmark::State& state) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "Top");
  // The rectangles are 4 wide and begin 5 apart, so they never overlap: the second reaches from 5
  // to 9. The run without any is the one to compare with.
  for (int i = 0; i < state.range(0); ++i)
    AddBreakout(view, NewRectangle(drawing.document, 5 * i, 0, 5 * i + 4, 4), 5, 10);
  for (auto _ : state) benchmark::DoNotOptimize(ProjectPoint({1, 2, 3}, view, 0));
}
BENCHMARK(FindPoint)->Arg(0)->Arg(100);

void BrokenView(benchmark::State& state) {
  const PlateOnSheet sheet;
  const VekIDftGenViewModification_var change = sheet.shown.Feature();
  // Each break spans 20 of every 40 mm, the first from 12 to 32 and the last from 772 to 792,
  // which is still within the 800 mm of the floor.
  for (int i = 0; i < 20; ++i) change->AddBreak({40.0 * i + 12, 0}, {40.0 * i + 32, 0}, 0, false, true);
  Update(state, sheet.shown);
}
BENCHMARK(BrokenView)->Unit(benchmark::kMillisecond);

// 1,000 bolts in a row; the faces of the volume touch ten of them.
void Bolts(benchmark::State& state, bool isClipped) {
  const Bolt bolt;
  const PartInProduct one(bolt);
  const VekIPrdObject_var row = VekProductServices::CreateProduct(one.document, "Row");
  for (int i = 0; i < 1000; ++i)
    VekProductServices::AddInstance(row, one.root,
                                    VekMathTransformation(VekMathVector(i / 10 * 25, i % 10 * 25, 0)));
  ExamplePart volume("Volume");
  // Bolts stand in 100 columns of ten. The face at x = 1250 goes through the axes of column 50,
  // bolts 500 to 509; the 500 before them lie inside the outline and the others beyond it.
  volume.factory->CreatePad(ExampleSketch(volume, -100).AddRectangle(-50, -50, 1250, 500), 200);
  volume.Update();
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "Top");
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(volume.body), link.Receive());
  // The volume is built in both cases, so the two runs differ in nothing but this clipping.
  if (isClipped) VekIGenerSpec_var(view)->Set3DClippingElement(link);
  Update(state, ChangedView(view, row));
}
BENCHMARK_CAPTURE(Bolts, whole, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bolts, clipped, true)->Unit(benchmark::kMillisecond);

}  // namespace

VEK_MODULE()
