// What the area-fill engine prints of its work, for whoever looks for a fault in it.
#pragma once

#include <iostream>

#include "platform/runtime/components.h"

// Levels: 0 prints nothing, higher ones more.
struct AreaTraces {
  int replay = 0;  // the calls, as code that repeats them
  int result = 0, steps = 0, checks = 0, in3D = 0, split = 0, dumps = 0, errors = 0;

  template <class... Texts>
  static void Print(bool isWanted, const Texts&... texts) {
    if (isWanted) (std::cout << ... << texts) << std::endl;
  }

  // Around a step.
  void Enter(const char* step) const { Print(steps > 0, "=====> ", step); }
  HRESULT Leave(const char* step, HRESULT answer = S_OK) const {
    Print(steps > 0, "<===== ", step, "   hr ", answer);
    return answer;
  }
};
