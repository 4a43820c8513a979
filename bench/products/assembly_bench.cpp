/*
 * Times how long it takes to build an assembly of many instances, to walk its occurrences, and to
 * build or rebuild a single part. The parts of the bolts are made once, before the timed loops,
 * and Place puts instances of them into a fresh document at each call. Building therefore counts
 * the document, its products and its instances, while the walk places them once beforehand and
 * counts the reading alone.
 */
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/products/occurrences.h"

namespace {

struct Bolts {
  explicit Bolts(int kinds) {
    for (int i = 0; i < kinds; ++i) parts.push_back(VekPartServices::CreatePart("Bolt"));
  }
  VekDocument_var Place(int count) const {
    VekDocument_var document = VekProductServices::CreateDocument();
    VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Machine");
    std::vector<VekIPrdObject_var> products;
    for (const VekDocument_var& part : parts) {
      products.push_back(VekProductServices::CreateProduct(document, "Bolt"));
      VekProductServices::AddRepresentation(products.back(), part);
    }
    // Instances take the products in turn and stand in rows of 100: of 20 kinds, instance 250 gets
    // product 10 and stands at (50, 2). There must be at least one kind, or the remainder divides
    // by zero.
    for (int i = 0; i < count; ++i)
      VekProductServices::AddInstance(root, products[i % products.size()],
                                      VekMathTransformation(VekMathVector(i % 100, i / 100, 0)));
    return document;
  }
  std::vector<VekDocument_var> parts;
};

void BM_BuildAssembly(benchmark::State& state) {
  Bolts bolts(20);
  for (auto _ : state) benchmark::DoNotOptimize(bolts.Place(static_cast<int>(state.range(0))));
}
BENCHMARK(BM_BuildAssembly)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// What a view does first: it asks for every occurrence with its place and its part.
void BM_WalkOccurrences(benchmark::State& state) {
  Bolts bolts(20);
  VekDocument_var document = bolts.Place(static_cast<int>(state.range(0)));
  VekIPrdObject_var root = VekProductServices::GetRoot(document);
  for (auto _ : state) {
    VekIPLMNavOccurrence_var top;
    VekIDftGenRootOccurrenceMgt_var(root)->GetRootOccurrence(top.Receive());
    VekListValVekBaseUnknown_var children;
    top->ListChildren(children);
    // One level is enough, since Place hangs every instance directly below the root.
    for (const VekBaseUnknown_var& child : children) {
      VekMathTransformation position;
      VekIMovable_var(child)->GetPosition(position);
      VekIPLMNavRepOccurrence_var representation;
      VekIPLMNavOccurrence_var(child)->GetRepOccurrence(representation.Receive());
      benchmark::DoNotOptimize(representation);
    }
  }
}
BENCHMARK(BM_WalkOccurrences)->Arg(10000)->Unit(benchmark::kMillisecond);

void BM_BuildBracket(benchmark::State& state) {
  for (auto _ : state) Bracket();
}
BENCHMARK(BM_BuildBracket)->Unit(benchmark::kMillisecond);

void BM_RebuildAfterChange(benchmark::State& state) {
  Bracket bracket;
  double diameter = 6;
  for (auto _ : state) {
    // The diameter alternates between 5 and 6, so each update finds a value that differs from the
    // last one set here.
    bracket.hole->GetAttribute("Diameter")->SetDouble(diameter = 11 - diameter);
    bracket.Update();
  }
}
BENCHMARK(BM_RebuildAfterChange)->Unit(benchmark::kMillisecond);

}  // namespace
