// What the view's style, the user and the product ask of one body.
#pragma once

#include "loading/retrieved_view.h"

struct BodyOptions {
  bool notProjected = false, uncutInSections = false, hiddenLines = false, hiddenLinesSet = false;
};

// Needs a view. What nobody says anything about stays as it is. Without a place, the user changed nothing.
void ReadBodyOptions(const RetrievedView& view, VekBaseUnknown* object, VekIDftLinkableObject* place,
                     BodyOptions& options);
