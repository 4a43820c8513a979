// The specification tree, and the ties of callouts to what is displayed.
#pragma once

#include "platform/runtime/components.h"

// A tree is drawn by an editor only: without one there is nothing to redraw, which is a success.
class VekDfuSpecsTreeToolbox {
 public:
  static HRESULT RedrawSpecsTreeFromObjectToLeaf(VekBaseUnknown* object) { return S_OK; }
  static HRESULT RedrawSpecsTreeItem(VekBaseUnknown* object, int = 0) { return S_OK; }
};
using VekDbiSpecsTreeToolbox = VekDfuSpecsTreeToolbox;

// Connects the model events of a callout anew, after it was pasted.
HRESULT VekDoVisuConnections(VekBaseUnknown* callout);
