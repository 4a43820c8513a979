// A view as text, sorted and rounded: the same on each run and machine.
#pragma once

#include <string>

#include "platform/runtime/components.h"

VEK_HANDLES(VekIView);

// Where the view's origin lies on the sheet, and where it looks. Then each edge as "visible line 0,0 100,0 of
// Pad.1, Pocket.1; width 2": how it is shown, the ends of its curve with the middle of a bent one, and the
// features that made the faces it comes from. Areas stand among them as "area 950.5 in 0,0 100,10 with 1 hole
// of Bracket.1; Normal at 45". Then axis lines, center lines and threads, the extent, and the errors.
std::string Dump(const VekIView_var& view);

// Only the second part: "axis 72,12 72,25", "center 10,10 3.3", "thread 72,30 5".
std::string DumpDressUp(const VekIView_var& view);
