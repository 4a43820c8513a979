// What a representation of a product answers to a view.
#pragma once

#include "requests/private_request.h"

// A part document leads to its part, a model document to its model. Any other document gives the polyhedral
// bodies of its graphic representation, or that representation itself.
class VekRepInstGenRequestImpl : public VekDftGenRequestPrivateAdpt {
  VEK_COMPONENT(VekRepInstGenRequestImpl, VekDftGenRequestPrivateAdpt)
 public:
  HRESULT GetPublicHybridResults(const Context& context, const Info& info, const Factory& factory,
                                 VekListValVekIDftGenHybridResult_var& results) override;
  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override;

 protected:
  HRESULT GetGenRequest_internal(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                                 int* count) override;
  // Of an occurrence: it must be loaded.
  HRESULT GetPublicLoadDependencies_internal(const Context& context, const Info& info, const Factory& factory,
                                             Dependencies& dependencies) override;

 private:
  // The object that holds the representation's content; null when it has none.
  VekBaseUnknown_var GetContent();
  bool IsRefused(VekDftGenContext* context);
};
