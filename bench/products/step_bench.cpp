// Reading STEP files, beside the bare kernel doing the same.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "bench/products/bare_kernel.h"
#include "platform/products/assembly.h"
#include "platform/runtime/documents.h"

namespace {

std::string PathOf(const std::string& name) {
  if (name != "plate") return std::string(EXAMPLES) + "/" + name + ".step";
  // A plate of 40 × 40 holes, too large to be kept.
  static const std::string path = [] {
    std::string path = std::filesystem::temp_directory_path() / "plate_of_holes.step";
    WritePlateOfHoles(path, 40);
    return path;
  }();
  return path;
}

void BM_ReadStep(benchmark::State& state, const char* name) {
  std::string path = PathOf(name);
  for (auto _ : state) benchmark::DoNotOptimize(VekReadStep(path));
}

void BM_BareKernel(benchmark::State& state, const char* name) {
  std::string path = PathOf(name);
  for (auto _ : state) ReadWithBareKernel(path);
}

}  // namespace

#define COMPARE(name)                                                         \
  BENCHMARK_CAPTURE(BM_ReadStep, name, #name)->Unit(benchmark::kMillisecond); \
  BENCHMARK_CAPTURE(BM_BareKernel, name, #name)->Unit(benchmark::kMillisecond);
COMPARE(assembly)
COMPARE(knob)
COMPARE(plate)
