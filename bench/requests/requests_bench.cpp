// How long a view asks before it can compute.
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/drafting/generation_requests.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/operators.h"
#include "platform/products/assembly.h"

namespace {

// Adds the results of a request to those of all requests below it, depth first. A request without
// children ends the descent.
int CountBodies(VekDftGenContext* above, VekIDftGenRequestFactory* factory,
                VekIDftGenRequestWithMatrix* request) {
  // Each level works on its own copy, because the next call transforms the context by the request.
  // Without the copy, a sibling would start from the place of the one before it.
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
  // All instances share one product and one part. They stand in rows of 100, one unit apart, so
  // number 250 is at (50, 2).
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(machine, product,
                                    VekMathTransformation(VekMathVector(i % 100, i / 100, 0)));

  VekIDftGenRequestFactory_var factory;
  VekCreateVekIDftGenRequestFactory(factory.Receive());
  // One context serves all iterations, since CountBodies transforms only copies of it.
  VekDftGenContext_var context = new VekDftGenContext;
  VekIDftGenRequestWithMatrix_var request;
  factory->CreateGenRequestWithMatrix(request);
  request->SetGenRequest(machine);
  // The count must equal the number of instances, or a walk that loses bodies would pass for a
  // fast one.
  for (auto _ : state)
    if (CountBodies(context, factory, request) != state.range(0))
      state.SkipWithError("Some bodies are missing.");
}
BENCHMARK(BM_RequestBodies)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// A geometrical set of many curves: built, and asked for each of them.
void BM_RequestElementsOfASet(benchmark::State& state) {
  VekIDftGenRequestFactory_var factory;
  VekCreateVekIDftGenRequestFactory(factory.Receive());
  VekDftGenContext_var context = new VekDftGenContext;
  // The part is new in each iteration, so making the curves and updating count in the time as
  // well. Only the factory and the context are kept.
  for (auto _ : state) {
    ExamplePart part("Curves");
    const VekGeoFactory_var geometry = part.document->GetResultContainer();
    const VekISpecObject_var set = part.factory->CreateGeometricalSet("Set");
    for (int i = 0; i < state.range(0); ++i) {
      VekCrvLimits limits;
      // Line i runs from (0, i, 0) to (50, i, 0), so no two coincide. The limits go on to the edge
      // operator, which needs them along with the curve.
      VekCurve* curve = geometry->CreateLine(VekMathPoint(0, i, 0), VekMathPoint(50, i, 0), &limits);
      VekOwned<VekPGMOperator> edge(VekPGMCreateEdgeOperator(geometry, nullptr, curve, limits));
      // The result exists only after the run, and it is handed to the import while the operator
      // still lives.
      edge->Run();
      part.factory->CreateImport(set, VekBody_var(edge->GetResult()));
    }
    part.Update();
    VekIDftGenRequestWithMatrix_var request;
    factory->CreateGenRequestWithMatrix(request);
    // The request starts at the part itself, without a product above it. One result is expected
    // for each curve.
    request->SetGenRequest(part.part);
    if (CountBodies(context, factory, request) != state.range(0))
      state.SkipWithError("Some elements are missing.");
  }
}
BENCHMARK(BM_RequestElementsOfASet)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
