// Whole updates of views, from the model to the edges that are drawn.
//
// `engine_ms` is what the hidden lines alone take for the same bodies and views.
#include <benchmark/benchmark.h>

#include <chrono>

#include "host/examples.h"
#include "platform/drafting/dress_up.h"
#include "platform/geometry/kernel.h"
#include "platform/hidden_line/engine.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

// Times updates of one or of four views of a product and sets the time of the hidden line engine
// alone beside them. A benchmark builds a part, places it in a Product and passes that to
// UpdateViews with the first and last index into these planes. UpdateViews makes the views,
// updates them all in each timed pass, and afterwards calls MeasureEngine once for each plane,
// outside the timed loop.
const VekMathPlane kPlanes[] = {{VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)},
                                {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)},
                                {VekMathPoint(), VekMathVector(0, -1, 0), VekMathVector(0, 0, 1)},
                                {VekMathPoint(), VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2)}};
// The slanted plane has to stay last: the range from 0 to this index stands for all four views.
constexpr int kIsometric = 3;

struct Plate : ExamplePart {
  explicit Plate(int holes) : ExamplePart("Plate") {
    // Rounded down to a whole side, so the count should be a square: 1600 gives 40 by 40 holes,
    // but 1000 would give 31 by 31, which is 961.
    const int side = static_cast<int>(std::sqrt(holes));
    ExampleSketch sketch(*this, 0);
    sketch.AddRectangle(0, 0, side * 10, side * 10);
    for (int i = 0; i < side * side; ++i) sketch.AddCircle(i % side * 10 + 5, i / side * 10 + 5, 3);
    factory->CreatePad(sketch, 10);
    Update();
  }
};

struct Product {
  // Keeps a reference to the part, which must therefore outlive the product. The document and the
  // root already exist when the body runs, since their initializers come first, in the order of
  // declaration.
  Product(const ExamplePart& part, int count) : part(part) {
    VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Part");
    VekProductServices::AddRepresentation(product, part.document);
    for (int i = 0; i < count; ++i) {
      // Rows of 32, so number 33 stands at (25, 25). The placements are kept because MeasureEngine
      // has to put its bodies at the same places.
      placements.emplace_back(i % 32 * 25, i / 32 * 25, 0);
      VekProductServices::AddInstance(root, product, VekMathTransformation(placements.back()));
    }
  }
  const ExamplePart& part;
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Product");
  std::vector<VekMathVector> placements;
};

double MeasureEngine(const Product& product, const VekMathPlane& plane) {
  auto toVec = [](const VekMathVector& v) { return vek::hlr::Vec{v.GetX(), v.GetY(), v.GetZ()}; };
  // The clock also covers creating the engine and adding the moved bodies, not just the
  // computation.
  const auto start = std::chrono::steady_clock::now();
  vek::hlr::Engine engine;
  for (const VekMathVector& place : product.placements) {
    gp_Trsf move;
    move.SetTranslation(gp_Vec(place.GetX(), place.GetY(), place.GetZ()));
    engine.Add(product.part.GetBody()->InKernel()->Moved(move));
  }
  // The normal crossed with the first direction gives the second one: for the first plane, (0, -1,
  // 0) ^ (1, 0, 0) = (0, 0, 1).
  engine.SetView({}, toVec(plane.GetFirstDirection()), toVec(plane.GetNormal() ^ plane.GetFirstDirection()));
  benchmark::DoNotOptimize(engine.Compute().stretches.size());
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void UpdateViews(benchmark::State& state, const Product& product, int first, int last) {
  DrawingFixture drawing;
  std::vector<std::unique_ptr<ChangedView>> views;
  for (int i = first; i <= last; ++i) {
    VekIView_var view = drawing.AddView(100, 100, "View", kPlanes[i]);
    // Axis and centre lines are switched on for the three straight views and off for the slanted
    // one.
    for (const char* type : {VekIDrwAxisLine::ClassName(), VekIDrwCenterLine::ClassName()})
      VekIGenerSpec_var(view)->SetExtractionMode(type, i != kIsometric);
    views.emplace_back(new ChangedView(view, product.root));
  }
  int edges = 0;
  for (auto _ : state) {
    // Starts again in every pass, so that the counter holds the edges of one update of all views.
    edges = 0;
    for (const auto& view : views) {
      VekISpecObject_var(view->Feature())->SetUpToDate(false);
      view->Update();
      edges += view->Feature()->GetDrawItemList().Size();
    }
  }
  double engine = 0;
  for (int i = first; i <= last; ++i) engine += MeasureEngine(product, kPlanes[i]);
  state.counters["edges"] = edges;
  state.counters["engine_ms"] = engine;
}

void PlateFromOneSide(benchmark::State& state) {
  const Plate plate(static_cast<int>(state.range(0)));
  UpdateViews(state, Product(plate, 1), kIsometric, kIsometric);
}
void PlateInFourViews(benchmark::State& state) {
  const Plate plate(static_cast<int>(state.range(0)));
  UpdateViews(state, Product(plate, 1), 0, kIsometric);
}
void BoltsInFourViews(benchmark::State& state) {
  const Bolt bolt;
  UpdateViews(state, Product(bolt, static_cast<int>(state.range(0))), 0, kIsometric);
}
// Wall time, which is also what MeasureEngine takes, so the result can be set beside `engine_ms`.
BENCHMARK(PlateFromOneSide)->Arg(100)->Arg(400)->Arg(1600)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(PlateInFourViews)->Arg(1600)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(BoltsInFourViews)->Arg(1000)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
