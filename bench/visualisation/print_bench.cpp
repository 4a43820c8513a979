#include <benchmark/benchmark.h>

#include "platform/images/depth_buffer.h"
#include "platform/visualisation/print.h"
#include "platform/visualisation/representations.h"

static Vek2DBagRep* MakeLines(int count) {
  Vek2DBagRep* view = Vek2DBagRep::CreateRep();
  for (int i = 0; i < count; ++i) {
    const float start[] = {float(i % 400), float(i / 400)}, end[] = {start[0] + 0.7f, start[1] + 0.3f};
    Vek2DLineRep* line = Vek2DLineRep::CreateRep(start, end);
    line->SetLineType(1 + i % 2);
    view->AddChild(line);
  }
  return view;
}

// A sheet with 100,000 lines, from the representations to the text of the file.
static void PrintLinesAsSvg(benchmark::State& state) {
  Vek2DBagRep* view = MakeLines(100000);
  for (auto _ : state) {
    VekSheetPrinter printer({});
    printer.AddView("View", *view, {});
    benchmark::DoNotOptimize(printer.ToSvg());
  }
  view->Destroy();
}
BENCHMARK(PrintLinesAsSvg)->Unit(benchmark::kMillisecond);

// A million small triangles, then a thousand large ones, into 2048 × 2048 cells.
static void DrawTriangles(benchmark::State& state) {
  VekDepthBuffer buffer(2048, 2048);
  const int count = static_cast<int>(state.range(0));
  const double size = state.range(1);
  for (auto _ : state) {
    buffer.Clear();
    for (int i = 0; i < count; ++i) {
      double x = (i * 37) % 2000, y = (i * 91) % 2000;
      buffer.DrawTriangle({x, y, double(i)}, {x + size, y + 1, double(i)}, {x, y + size, double(i)}, 1, i);
    }
  }
  state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(DrawTriangles)->Args({1000000, 3})->Args({1000, 1000})->Unit(benchmark::kMillisecond);
