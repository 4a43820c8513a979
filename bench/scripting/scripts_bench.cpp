// Scripts that draw a lot: ten times the work takes about ten times as long.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <fstream>

#include "platform/drafting/generation_context.h"
#include "platform/drafting/letter_room.h"
#include "platform/products/assembly.h"
#include "platform/python/python.h"
#include "platform/runtime/system.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

namespace {

// Writes the script once, with the count as its first line, and runs it in every iteration. A
// problem reported by the script marks the benchmark as failed.
void Run(benchmark::State& state, const VekIPrdObject_var& model, const char* lines) {
  const std::string path = VekGetTempDirectory().ToStdString() + "scripts_bench.py";
  // The unnamed stream closes at the end of this statement, so the file is complete before Python
  // opens it.
  std::ofstream(path) << "count = " << state.range(0) << "\n" << lines;
  for (auto _ : state) {
    // A fresh drawing keeps the views of earlier iterations from adding to the work. What is
    // declared after it ends before it does.
    const DrawingFixture drawing;
    const VekLettersWait wait;
    const VekUnicodeString problem = VekRunPython(
        path.c_str(),
        {{"sheet", drawing.sheet}, {"model", model}, {"properties", new VekDftGenViewProperties}});
    if (!problem.IsEmpty()) state.SkipWithError(problem.ConvertToChar());
  }
  std::remove(path.c_str());
}

void Details(benchmark::State& state) {
  const Bracket bracket;
  const PartInProduct model(bracket);
  // The front view is made once per run and shared by all details, so its part in the time shrinks
  // as the count grows.
  Run(state, model.root, R"(
front = sheet.MakeFrontView(100, 100, [model], [1, 0, 0, 0, 0, 1], "", True, properties)
for i in range(count):
  sheet.MakeCircularDetailView(i, 0, 72, 20, 12, front, "", False, properties)
)");
}
BENCHMARK(Details)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// A view gets them one by one, and a walk comes to each.
void Links(benchmark::State& state) {
  const Bracket bracket;
  const PartInProduct part(bracket);
  const VekIPrdObject_var root = VekProductServices::CreateProduct(part.document, "Many");
  for (int i = 0; i < state.range(0); ++i)
    VekProductServices::AddInstance(root, part.root, VekMathTransformation(VekMathVector(0, 0, i)));
  // Links the view already has are removed first, so that only the added ones are walked. Items
  // count from 1, hence i + 1. The first link is fetched before the loop, so 1000 links take 999
  // further steps. If each step searched from the start, ten times the links would take about a
  // hundred times as long.
  Run(state, root, R"(
links = sheet.MakeFrontView(100, 100, [model], [1, 0, 0, 0, 0, 1], "", False, properties).GetViewLinks()
first = model.GetItem(1)
links.RemoveAllLinks()
for i in range(count):
  links.AddLink(model.GetItem(i + 1))
link, walked = links.GetFirstLink(), 1
while walked < count:
  link, walked = links.GetNextLink(), walked + 1
)");
}
BENCHMARK(Links)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
