// What a product answers to a view: the requests of its representations and of the products below it, and
// when it changed last.
#pragma once

#include "requests/private_request.h"

class VekProductGenRequestImpl : public VekDftGenRequestPrivateAdpt {
  VEK_COMPONENT(VekProductGenRequestImpl, VekDftGenRequestPrivateAdpt)
 public:
  // What must be opened before the product can be generated, and the root above it.
  HRESULT GetOpenDependencies(VekDftGenContext* context, VekListPtrVekIPLMComponent& components,
                              VekListPtrVekIPLMComponent& roots) override;

 protected:
  // Representations first, at the place of the product; then the products below, each at its own.
  HRESULT GetGenRequest_internal(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                                 int* count) override;
};

class VekEProductGenUpdateDetection : public VekDftGenUpdateDetectionAdpt {
  VEK_COMPONENT(VekEProductGenUpdateDetection, VekDftGenUpdateDetectionAdpt)
 public:
  // `second` stays as it is. The context may be null.
  HRESULT RetrieveUpdateStamp(int& stamp, int& second, VekDftGenContext* context) override;
};
