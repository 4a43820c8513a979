// Several workspace filters as one source of a view.
#pragma once

#include "platform/drafting/generation_requests.h"

class VekDftGenMultiPVSMgr : public VekDftGenRequestAdpt, public VekIDftGenUpdateDetection {
  VEK_COMPONENT(VekDftGenMultiPVSMgr, VekDftGenRequestAdpt)
 public:
  // The list holds filters only.
  explicit VekDftGenMultiPVSMgr(const VekListValVekBaseUnknown_var& filters) : filters_(filters) {}

  // The product that the first one selects from: all of them select from the same.
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  // Opens what any of them selects, and names that product. S_FALSE when something could not be opened.
  HRESULT GetOpenDependencies(VekDftGenContext* context, VekListPtrVekIPLMComponent& components,
                              VekListPtrVekIPLMComponent& roots) override;
  // Without `second` and context.
  HRESULT RetrieveUpdateStamp(int& stamp, int& second, VekDftGenContext* context) override;

 private:
  VekListValVekBaseUnknown_var filters_;
};
