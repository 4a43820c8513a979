// Reading STEP files, beside the bare kernel doing the same. The clock counts: another process does the
// reading.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "bench/products/bare_kernel.h"
#include "platform/products/assembly.h"
#include "platform/runtime/documents.h"

namespace {

using Writer = void (*)(const std::string& path, int size);

// Files that are too large to be kept.
std::string Write(Writer writer, int size) {
  // Every written benchmark uses this one path and overwrites the file of the one before, so a
  // file must be read before the next is written.
  std::string path = std::filesystem::temp_directory_path() / "measured.step";
  writer(path, size);
  return path;
}

void BM_ReadStep(benchmark::State& state, const char* example) {
  const std::string path = std::string(EXAMPLES) + "/" + example + ".step";
  // The path is put together before the loop, so only the reading is timed.
  for (auto _ : state) benchmark::DoNotOptimize(VekReadStep(path));
}
void BM_BareKernel(benchmark::State& state, const char* example) {
  const std::string path = std::string(EXAMPLES) + "/" + example + ".step";
  for (auto _ : state) ReadWithBareKernel(path);
}

void BM_ReadWritten(benchmark::State& state, Writer writer) {
  // Writing stays outside the loop and is not timed. The bare kernel's counterpart writes again
  // with the same writer and size, so both read the same shapes.
  const std::string path = Write(writer, static_cast<int>(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(VekReadStep(path));
}
void BM_BareKernelWritten(benchmark::State& state, Writer writer) {
  const std::string path = Write(writer, static_cast<int>(state.range(0)));
  for (auto _ : state) ReadWithBareKernel(path);
}

}  // namespace

// The expression stays open at its end, so that sizes can follow with Arg. Processor time of this
// process would miss what the reading process does.
#define MEASURE(...) BENCHMARK_CAPTURE(__VA_ARGS__)->UseRealTime()->Unit(benchmark::kMillisecond)
MEASURE(BM_ReadStep, assembly, "assembly");
MEASURE(BM_BareKernel, assembly, "assembly");
MEASURE(BM_ReadStep, knob, "knob");
MEASURE(BM_BareKernel, knob, "knob");
// Twice as many holes in a row are four times as many in all: 1600, then 6400.
MEASURE(BM_ReadWritten, plate, WritePlateOfHoles)->Arg(40)->Arg(80);
MEASURE(BM_BareKernelWritten, plate, WritePlateOfHoles)->Arg(40)->Arg(80);
// With 64 holes in each plate these are 6400 again, now spread over 100 shapes.
MEASURE(BM_ReadWritten, plates, WriteDifferentPlates)->Arg(100);
MEASURE(BM_BareKernelWritten, plates, WriteDifferentPlates)->Arg(100);
MEASURE(BM_ReadWritten, instances, WriteInstances)->Arg(1000)->Arg(5000);
