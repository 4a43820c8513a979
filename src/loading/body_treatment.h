// How operators and hidden lines treat a body. The user's changes come first, then what the product says,
// then the result of the request, then the style.
#pragma once

#include "loading/retrieved_view.h"
#include "platform/drafting/generation_protocol.h"

struct BodyModes {
  int uncutInSections = 0;  // 0 cut, 1 or 2 not
  bool skipsBreakouts = false, skipsScrewNut = false;
  int hiddenLines = VekDrwNoHiddenLines;  // VekDrwHiddenLines
};

// What the result of a request says. Pictures say nothing.
struct ResultModes {
  VekDftGenCutModeForSection cut = VekDftCutAsRequested;
  VekDftGenHiddenLineMode hiddenLines = VekDftHiddenLinesAsView;
};

// Without a request, which brings the style, as the place alone says.
BodyModes FindBodyModes(const RetrievedView& view, VekIDftGenUpdateBufferNode& place,
                        VekIDftGenRequestWithMatrix* request = nullptr, const ResultModes& ofResult = {});
// The flags of its record, a VekDrwSolStruct.
unsigned FlagsOfModes(const BodyModes& modes, VekIDftGenUpdateBufferNode& place);
bool IsInBackground(VekIDftGenUpdateBufferNode& place);
