// Loops over many small, independent steps.
#pragma once

#include <OSD_Parallel.hxx>

namespace vek::hlr {

// Calls `step(i)` for each i below `count`, in any order and on all cores once there are enough of them to
// pay for it.
template <class Step>
void ForEach(int count, int blockSize, const Step& step) {
  int blocks = (count + blockSize - 1) / blockSize;
  auto block = [&](int number) {
    for (int i = number * blockSize, end = std::min(count, i + blockSize); i < end; ++i) step(i);
  };
  if (blocks < 4)
    for (int number = 0; number < blocks; ++number) block(number);
  else
    OSD_Parallel::For(0, blocks, block);
}

}  // namespace vek::hlr
