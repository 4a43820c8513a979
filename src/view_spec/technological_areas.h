// Areas with a treatment of their own, which notes of a part describe and views hatch.
#pragma once

#include "platform/drafting/generation_requests.h"

// There are no such notes yet: every part is refused.
class VekEDftGenHatchAreaReq : public VekDftGenRequestAdpt {
 public:
  // E_FAIL when the object has no technological areas to give.
  HRESULT SetPart(VekBaseUnknown* part) { return E_FAIL; }
};
