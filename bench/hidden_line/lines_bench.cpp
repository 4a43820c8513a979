// Hidden lines of large bodies, beside what the geometry kernel needs for them.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <HLRAlgo_Projector.hxx>
#include <HLRBRep_Algo.hxx>
#include <chrono>
#include <cmath>

#include "platform/hidden_line/engine.h"
#include "tests/hidden_line/bodies.h"

namespace {

using vek::hlr::Engine;

// Blocks that malloc maps straight from the system are counted in hblkhd and not in uordblks, so
// both are added to see large arrays too. A megabyte is 1e6 bytes here.
double Megabytes() {
  return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6;
}

// Runs the kernel once, outside the benchmark's own loop, so its time stays out of the reported
// one and reaches the output through counters alone.
void ComputeWithKernel(const bodies::Shapes& shapes, const TestView& view, benchmark::State& state) {
  double before = Megabytes();
  auto start = std::chrono::steady_clock::now();
  Handle(HLRBRep_Algo) algorithm = new HLRBRep_Algo;
  for (const TopoDS_Shape& shape : shapes) algorithm->Add(shape);
  algorithm->Projector(HLRAlgo_Projector(view.Axes()));
  algorithm->Update();
  algorithm->Hide();
  state.counters["kernel_ms"] =
      std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  // Read while the handle still holds the algorithm, so that its data is counted.
  state.counters["kernel_MB"] = Megabytes() - before;
}

// The engine's time alone.
void Measure(const bodies::Shapes& shapes, const TestView& view, benchmark::State& state) {
  auto toVec = [](const gp_Dir& d) { return vek::hlr::Vec{d.X(), d.Y(), d.Z()}; };
  double before = Megabytes(), held = 0;
  for (auto _ : state) {
    // A new engine for each pass: adding the shapes and destroying the engine are timed as well.
    // The memory is read while it is alive, and the counter shows the last pass.
    Engine engine;
    for (const TopoDS_Shape& shape : shapes) engine.Add(shape);
    engine.SetView({}, toVec(view.Axes().XDirection()), toVec(view.Axes().YDirection()));
    benchmark::DoNotOptimize(engine.Compute().stretches.size());
    held = Megabytes() - before;
  }
  state.counters["MB"] = held;
}

// The clock around Measure spans all passes, hence the division: 200 ms over 4 passes are 50 ms
// each, and a kernel_ms of 500 then gives times_faster = 10. ComputeWithKernel must run before the
// last line, which reads its counter.
void Compare(const bodies::Shapes& shapes, const TestView& view, benchmark::State& state) {
  auto start = std::chrono::steady_clock::now();
  Measure(shapes, view, state);
  std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  ComputeWithKernel(shapes, view, state);
  state.counters["times_faster"] = state.counters["kernel_ms"] / (time.count() / state.iterations());
}

void Box(benchmark::State& state) {
  Compare({bodies::Cuboid(10, 20, 30)}, kIsometric, state);
}
void RoundedBox(benchmark::State& state) {
  Compare({bodies::Filleted(bodies::Cuboid(30, 20, 10), 3)}, kIsometric, state);
}
void Plate(benchmark::State& state, const TestView& view) {
  // The root of the argument goes to the plate: 400 becomes 20. What is no square is rounded down,
  // 1000 to 31.
  Compare({bodies::Plate(static_cast<int>(std::sqrt(state.range(0))))}, view, state);
}
void Bolts(benchmark::State& state, const TestView& view) {
  TopoDS_Shape bolt = bodies::Bolt();
  bodies::Shapes bolts;
  // Rows of 32 at a pitch of 25: bolt 40 stands at x = 200, y = 25.
  for (int i = 0; i < state.range(0); ++i) bolts.push_back(bodies::Moved(bolt, i % 32 * 25, i / 32 * 25, 0));
  Compare(bolts, view, state);
}

// Tubes in a shell, which hides all of them.
void HeatExchanger(benchmark::State& state) {
  const int inARow = static_cast<int>(std::sqrt(state.range(0)));
  const TopoDS_Shape tube = bodies::Cylinder(gp_Ax2(), 4, 1000);
  // For 100 tubes, 10 in a row, the centres run from -50 to 40 both ways. The farthest tube
  // reaches 70.7 + 4 = 74.7 from the axis, inside the radius of 80, and the shell is 50 longer at
  // either end.
  bodies::Shapes shapes = {bodies::Cylinder(gp_Ax2({0, 0, -50}, {0, 0, 1}), 8 * inARow, 1100)};
  for (int i = 0; i < inARow * inARow; ++i)
    shapes.push_back(bodies::Moved(tube, 10 * (i % inARow - inARow / 2), 10 * (i / inARow - inARow / 2), 0));
  Compare(shapes, kIsometric, state);
}
// No two are equal, and all stand on one floor: from the side their lower edges run along one line. The
// kernel would need many minutes.
void BlocksInARow(benchmark::State& state) {
  bodies::Shapes blocks;
  for (int i = 0; i < state.range(0); ++i) {
    // Both remainders repeat together after 23 * 19 = 437 blocks. There 0.01 * i keeps the heights
    // apart: block 0 is 15 high, block 437 is 19.37.
    const TopoDS_Shape block = bodies::Cuboid(20, 20 + i * 7 % 23, 15 + i * 5 % 19 + 0.01 * i);
    // Begins below the floor and ends above the highest block, so that the cut goes right through.
    // Among 1000 blocks the radius stays just under 8, which fits in the width of 20.
    const TopoDS_Shape hole = bodies::Cylinder(gp_Ax2({10, 10, -1}, {0, 0, 1}), 3 + 0.005 * i, 100);
    blocks.push_back(bodies::Moved(bodies::Cut(block, hole), 30 * i, 0, 0));
  }
  Measure(blocks, kSide, state);
}
// Different rings whose surfaces are splines: each is cut into many patches.
void SplineRings(benchmark::State& state) {
  bodies::Shapes rings;
  for (int i = 0; i < state.range(0); ++i) {
    const TopoDS_Shape ring = BRepPrimAPI_MakeTorus(100 + 0.1 * i, 30).Shape();
    rings.push_back(bodies::Moved(BRepBuilderAPI_NurbsConvert(ring, true).Shape(), 0, 0, 70 * i));
  }
  Measure(rings, kIsometric, state);
}
// Turn lies on turn.
void Coils(benchmark::State& state) {
  Compare({bodies::Spring(static_cast<double>(state.range(0)))}, kTop, state);
}

// So it does here, but for what its edges are off their face.
void Thread(benchmark::State& state) {
  Measure({bodies::Thread(static_cast<int>(state.range(0)))}, kTop, state);
}

// Wall time decides how many passes are run, while the CPU time sums up all threads of the
// process: work spread over threads shows as more CPU time than real time.
void InMilliseconds(benchmark::internal::Benchmark* benchmark) {
  benchmark->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
}
BENCHMARK(Box)->Apply(InMilliseconds);
BENCHMARK(RoundedBox)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(Plate, isometric, kIsometric)->Arg(100)->Arg(400)->Arg(1600)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(Plate, top, kTop)->Arg(100)->Arg(400)->Arg(1600)->Apply(InMilliseconds);
// The kernel needs many minutes for more of these.
BENCHMARK_CAPTURE(Plate, front, kFront)->Arg(100)->Arg(400)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(Bolts, isometric, kIsometric)->Arg(250)->Arg(1000)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(Bolts, front, kFront)->Arg(250)->Arg(1000)->Apply(InMilliseconds);
BENCHMARK(HeatExchanger)->Arg(100)->Arg(400)->Apply(InMilliseconds);
BENCHMARK(BlocksInARow)->Arg(100)->Arg(300)->Arg(1000)->Apply(InMilliseconds);
BENCHMARK(SplineRings)->Arg(20)->Arg(80)->Apply(InMilliseconds);
BENCHMARK(Coils)->Arg(5)->Arg(20)->Apply(InMilliseconds);
BENCHMARK(Thread)->Arg(10)->Arg(40)->Apply(InMilliseconds);

}  // namespace
