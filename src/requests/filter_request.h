// What a workspace filter answers to a view: the product that it selects from or, for views that are
// extracted from it, each thing that it selects.
#pragma once

#include "platform/drafting/generation_requests.h"

class VekPVSGenRequestImpl : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekPVSGenRequestImpl, VekDftGenRequestAdpt)
 public:
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  // Opens what the filter selects, and names the product above it.
  HRESULT GetOpenDependencies(VekDftGenContext* context, VekListPtrVekIPLMComponent& components,
                              VekListPtrVekIPLMComponent& roots) override;
};
