// Loops over many small, independent steps.
#pragma once

#include <OSD_Parallel.hxx>
#include <algorithm>
#include <exception>
#include <mutex>

namespace vek::hlr {

// Calls `step(i)` for each i below `count`, in any order and on all cores once there are enough of them to
// pay for it. Of several failures the first one by number comes out.
template <class Step>
void ForEach(int count, int blockSize, const Step& step) {
  int blocks = (count + blockSize - 1) / blockSize;
  std::exception_ptr failure;
  int failed = blocks;
  std::mutex mutex;
  auto block = [&](int number) {
    try {
      for (int i = number * blockSize, end = std::min(count, i + blockSize); i < end; ++i) step(i);
    } catch (...) {
      std::lock_guard lock(mutex);
      if (number >= failed) return;
      failed = number;
      failure = std::current_exception();
    }
  };
  if (blocks < 4)
    for (int number = 0; number < blocks; ++number) block(number);
  else
    OSD_Parallel::For(0, blocks, block);
  if (failure) std::rethrow_exception(failure);
}

}  // namespace vek::hlr
