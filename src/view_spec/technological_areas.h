// Areas with a treatment of their own, which notes of a part describe and views hatch.
#pragma once

#include "platform/drafting/generation_requests.h"
#include "platform/features/feature.h"

// The way from a part to its notes: each answers for the area that it describes.
class VekEDftGenHatchAreaReq : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekEDftGenHatchAreaReq, VekDftGenRequestAdpt)
 public:
  // Once, before anything else. E_FAIL for what is no part.
  HRESULT SetPart(VekBaseUnknown* part);
  // One request for each note. E_FAIL when the view wants none, or there are none. A context that asks for
  // representations only gets S_OK, and nothing is written.
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;

 private:
  VekISpecObject_var part_;
};
