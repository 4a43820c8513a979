// How long a view asks before it can compute.
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/drafting/generation_requests.h"
#include "platform/products/assembly.h"

namespace {

int CountBodies(VekDftGenContext* above, VekIDftGenRequestFactory* factory,
                VekIDftGenRequestWithMatrix* request) {
  VekDftGenContext_var context = new VekDftGenContext(*above);
  VekDftGenRequestServices::TransformContext(context, request);
  VekListValVekIDftGenResult_var results;
  VekDftGenRequestServices::GetPublicResults(context, factory, request, results);
  VekListValVekIDftGenRequestWithMatrix_var children;
  VekDftGenRequestServices::GetPublicGenRequest(context, factory, request, children);
  int count = results.Size();
  for (const VekIDftGenRequestWithMatrix_var& child : children) count += CountBodies(context, factory, child);
  return count;
}

// From a machine with many bolts down to the exact body of each.
void BM_RequestBodies(benchmark::State& state) {
  Bolt bolt;
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var machine = VekProductServices::CreateProduct(document, "Machine");
  VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Bolt");
  VekProductServices::AddRepresentation(product, bolt.document);
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(machine, product,
                                    VekMathTransformation(VekMathVector(i % 100, i / 100, 0)));

  VekIDftGenRequestFactory_var factory;
  VekCreateVekIDftGenRequestFactory(factory.Receive());
  VekDftGenContext_var context = new VekDftGenContext;
  VekIDftGenRequestWithMatrix_var request;
  factory->CreateGenRequestWithMatrix(request);
  request->SetGenRequest(machine);
  for (auto _ : state)
    if (CountBodies(context, factory, request) != state.range(0))
      state.SkipWithError("Some bodies are missing.");
}
BENCHMARK(BM_RequestBodies)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
