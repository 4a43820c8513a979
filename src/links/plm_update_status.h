// Whether the views of a drawing are up to date, kept with the product that holds it: readers need not open
// the drawing.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/values.h"

VEK_HANDLES(VekIPsiRepresentationReference);

enum VekDftGenUpdateStatus : int {
  VekDftStatusUnknown = 0,
  VekDftStatusUpToDate = 1,
  VekDftStatusNotUpToDate = 2
};

class VekDftGenPLMUpdateStatusServices {
 public:
  // E_FAIL, with both outputs unchanged, when none was written. A text that names no status leaves the
  // caller's.
  static HRESULT RetrievePLMUpdateStatus(VekIPsiRepresentationReference* drawing,
                                         VekDftGenUpdateStatus& status, VekTime& computed);
  static HRESULT WritePLMUpdateStatus(VekIPsiRepresentationReference* drawing, VekDftGenUpdateStatus status,
                                      VekTime computed);
};
