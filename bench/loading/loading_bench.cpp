// Fetching what a view shows: 20 parts, placed again and again.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "host/examples.h"
#include "links/generation_context.h"
#include "loading/data_retriever.h"
#include "loading/view_preview.h"
#include "platform/drafting/generation_spec.h"
#include "platform/products/assembly.h"
#include "tests/support/drawings.h"

namespace {

// Each of the parts has a product of its own, and all are placed under one root. The view's single
// positive link is that root, so one link brings in all instances. Links and context are set up
// once and used by all passes.
struct Machine : DrawingFixture {
  explicit Machine(int instances) {
    constexpr int kParts = 20;
    std::vector<VekIPrdObject_var> products;
    for (int i = 0; i < kParts; ++i) {
      // The vector holds pointers, so the reference stays good when the vector grows. Widths of 10
      // to 29 make the shapes differ.
      ExamplePart& part = *parts.emplace_back(new ExamplePart("Part"));
      part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 10 + i, 5), 5);
      part.Update();
      products.push_back(VekProductServices::CreateProduct(document3D, "Part"));
      VekProductServices::AddRepresentation(products.back(), part.document);
    }
    // Rows of 100, with steps of 40 in x and 10 in y, wider than the largest rectangle of 29 by 5:
    // instance 250 is moved to (2000, 20, 0).
    for (int i = 0; i < instances; ++i)
      VekProductServices::AddInstance(root, products[i % kParts],
                                      VekMathTransformation(VekMathVector(i % 100 * 40, i / 100 * 10, 0)));
    const auto feature = VekGetGenerated<VekIHlrView>(view);
    feature->GetViewLinks(links.Receive());
    links->AddPositiveLink(root);
    NewGenContext(view, context.Receive(), nullptr, true);
    context->AddProjectionPlane(VekMathPlane());
  }

  std::vector<std::unique_ptr<ExamplePart>> parts;
  VekDocument_var document3D = VekProductServices::CreateDocument();
  // Made from document3D, so it has to be declared after it.
  VekIPrdObject_var root = VekProductServices::CreateProduct(document3D, "Machine");
  VekIView_var view = AddView(100, 100, "View");
  VekIDftGenViewLinks_var links;
  VekDftGenContext_var context;
};

void BM_Retrieval(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  Machine machine(count);
  std::size_t bytes = 0, found = 0;
  for (auto _ : state) {
    const std::size_t before = mallinfo2().uordblks;
    VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(machine.links, *machine.context);
    if (FAILED(retriever->RetrieveData())) state.SkipWithError("nothing was retrieved");
    DocumentInstances instances = retriever->TakePartInstances();
    found = instances.size();
    // Measured while the retriever and the instances taken from it both still exist. The counters
    // show the last pass.
    bytes = mallinfo2().uordblks - before;
  }
  state.counters["instances"] = static_cast<double>(found);
  state.counters["bytes_an_instance"] = static_cast<double>(bytes) / count;
}
BENCHMARK(BM_Retrieval)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// The same as a quick preview: each part is meshed once.
void BM_Preview(benchmark::State& state) {
  Machine machine(static_cast<int>(state.range(0)));
  machine.context->AddDescription("ForceQuickPreview");
  for (auto _ : state) {
    // New in each pass, so that nothing it holds is carried into the next.
    ViewPreview preview;
    if (FAILED(preview.Compute(machine.links, *machine.context))) state.SkipWithError("nothing is shown");
  }
}
BENCHMARK(BM_Preview)->Arg(1000)->Arg(2000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
