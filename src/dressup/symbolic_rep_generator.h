// Brings into a view what its 3D sources want drawn in a form of their own.
#pragma once

#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"

class VekDrwSRGenerator {
 public:
  VekDrwSRGenerator(const VekListValVekIDftLinkableObject_var&, VekIDftGenView*, VekDftGenContext*) {}
  HRESULT AddSR(VekIUnknownList*) { return E_NOTIMPL; }
  // `failures`: how many representations could not be made.
  HRESULT ComputeSR(const VekListValVekIDftGenRequestWithMatrix_var&, int* failures) { return E_NOTIMPL; }
};
