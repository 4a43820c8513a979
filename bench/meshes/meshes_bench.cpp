// Views of meshes beside the same views of exact parts. The counter "ratio" compares both in one run:
// machines differ less in it than in times.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <chrono>
#include <cmath>
#include <ctime>

#include "tests/support/changed_view.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"

VEK_MODULE()

namespace {

template <class Act>
double Measure(Act act) {
  const auto start = std::chrono::steady_clock::now();
  act();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Many instances of one product, in rows.
struct Field : DrawingFixture {
  Field(VekDocument* products, const VekIPrdObject_var& product, int count) {
    const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Field");
    for (int i = 0; i < count; ++i)
      VekProductServices::AddInstance(root, product,
                                      VekMathTransformation(VekMathVector(i % 40 * 120, i / 40 * 100, 0)),
                                      ("Part." + std::to_string(i)).c_str());
    const VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
    shown = std::make_unique<ChangedView>(view);
    const std::clock_t before = std::clock();
    firstUpdate = Measure([&] { shown->Show(root); });
    firstWork = double(std::clock() - before) / CLOCKS_PER_SEC;
  }
  double Update() const {
    VekISpecObject_var(shown->Feature())->SetUpToDate(false);
    return Measure([&] { shown->Update(); });
  }
  std::unique_ptr<ChangedView> shown;
  double firstUpdate = 0, firstWork = 0;  // the second one counts processor time
};

// The same part, exact and as a mesh.
struct Both {
  explicit Both(int count)
      : exact(part.document, part.root, count), mesh(scan.products, scan.product, count) {}
  Bracket bracket;
  PartInProduct part{bracket};
  MeshDocument scan{bracket.GetBody()};
  Field exact, mesh;
};

// Below 2.
void Instances(benchmark::State& state) {
  for (auto _ : state) {
    const Both both(static_cast<int>(state.range(0)));
    state.counters["ratio"] = both.mesh.Update() / both.exact.Update();
    state.counters["first ratio"] = both.mesh.firstUpdate / both.exact.firstUpdate;
    state.counters["edges"] = both.exact.shown->Feature()->GetDrawItemList().Size();
    state.counters["mesh lines"] = both.mesh.shown->Feature()->GetDrawItemList().Size();
  }
}

// Recorded, and found again by the next update. Below 2.
void Colors(benchmark::State& state) {
  const auto color = [&](const Field& field) {
    const ChangedView::Items items = field.shown->Feature()->GetDrawItemList();
    const double recorded = Measure([&] {
      for (int i = 1; i <= std::min<int>(items.Size(), state.range(0)); ++i)
        ChangedView::Color(items[i], 255, 0, 0);
    });
    return recorded + field.Update();
  };
  for (auto _ : state) {
    const Both both(static_cast<int>(state.range(0)) / 25);
    const double mesh = color(both.mesh), exact = color(both.exact);
    state.counters["ratio"] = mesh / exact;
    state.counters["mesh"] = mesh;
    state.counters["red"] = both.mesh.shown->Red().Size();
  }
}

// Below 0.1 of an update.
void EndPoints(benchmark::State& state) {
  for (auto _ : state) {
    const Both both(static_cast<int>(state.range(0)));
    for (const auto& [name, field] : {std::pair("exact", &both.exact), {"mesh", &both.mesh}}) {
      const double read = Measure([&field = *field] {
        double start[2], end[2];
        for (const VekIDrawItem_var& item : field.shown->Feature()->GetDrawItemList())
          if (IDMCurve2D_var curve = item) curve->GetEndPoints(start, end);
      });
      state.counters[std::string("ratio ") + name] = read / field->Update();
    }
  }
}

// Hills: ten times the triangles must take less than 12 times as long.
VekFaceMesh MakeHills(int triangles) {
  VekFaceMesh mesh;
  const int side = static_cast<int>(std::sqrt(triangles / 2));
  for (int i = 0; i <= side; ++i)
    for (int j = 0; j <= side; ++j) {
      const double x = 100.0 * i / side, y = 100.0 * j / side;
      for (double value : {x, y, 5 * std::sin(x / 5) * std::sin(y / 5)})
        mesh.vertices.push_back(static_cast<float>(value));
      if (i == side || j == side) continue;
      const int a = 3 * (i * (side + 1) + j), b = a + 3 * (side + 1);
      for (int corner : {a, b, b + 3, a, b + 3, a + 3}) mesh.triangles.push_back(corner);
    }
  return mesh;
}
void Triangles(benchmark::State& state) {
  struct Times {
    double update = 1e9, work = 1e9;
  };
  // The best of some, since what else the machine does only adds to a time.
  const auto update = [](int triangles) {
    Times best;
    MeshDocument::triangles = MakeHills(triangles);
    for (int i = 0; i < 4; ++i) {
      const MeshDocument scan(nullptr);
      VekI3DGeoVisu_var(scan.mesh)->GetRep();  // opening the file is no part of the view
      malloc_trim(0);  // or the small one alone would find the memory of the last one ready
      const Field field(scan.products, scan.product, 1);
      best = {std::min(best.update, field.firstUpdate), std::min(best.work, field.firstWork)};
    }
    return best;
  };
  for (auto _ : state) {
    const Times small = update(200000), large = update(2000000);
    state.counters["ratio"] = large.update / small.update;
    state.counters["ratio of work"] = large.work / small.work;  // the same on a busy machine
    state.counters["large"] = large.update;
  }
  MeshDocument::triangles = {};
}

}  // namespace

BENCHMARK(Instances)->Arg(1000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Colors)->Arg(10000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(EndPoints)->Arg(200)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Triangles)->Iterations(1)->Unit(benchmark::kMillisecond);
