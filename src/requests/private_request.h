// Requests of products and representations, to which other applications may contribute.
#pragma once

#include "platform/drafting/generation_requests.h"

// Merges the requests of all who have something to say on a 3D source: request providers first, then the
// source itself, then the extensions of its reference. A provider may replace the last two.
class VekDftGenRequestPrivateAdpt : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekDftGenRequestPrivateAdpt, VekDftGenRequestAdpt)
 public:
  using Dependencies = VekListValVekIDftGenLoadDependency_var;

  // Fails for a source that the view does not show.
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override;
  // Here a provider may keep the source from being asked.
  HRESULT GetPublicLoadDependencies(const Context& context, const Info& info, const Factory& factory,
                                    Dependencies& dependencies) override;

 protected:
  // What the source itself has to say.
  virtual HRESULT GetGenRequest_internal(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                                         int* count);
  virtual HRESULT GetPublicLoadDependencies_internal(const Context& context, const Info& info,
                                                     const Factory& factory, Dependencies& dependencies);
};

class VekDftGenSRServices {
 public:
  // Whether the generative drafting made the element. The output changes only when it did.
  static HRESULT IsGenerative(VekBaseUnknown* element, unsigned char* generative);
};
