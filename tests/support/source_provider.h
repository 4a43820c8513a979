// Lets views show one 3D source in place of the products that name its discipline.
#pragma once

#include "platform/drafting/generation_requests.h"

template <class Source>
class SourceProvider : public VekIDftGenRequestProvider {
 public:
  HRESULT GetGenRequest(VekBaseUnknown*, VekDftGenContext*, VekDftGenRequestWithMatrix** requests, int* count,
                        bool* overload) override {
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(Source::source);
    *count = 1;
    *overload = true;
    return S_OK;
  }
};
