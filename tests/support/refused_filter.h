// Lets one filter of a product fail, as where its query can't be run.
//
// It registers a class: one file of a test program includes it, and some file says VEK_MODULE().
#pragma once

#include "platform/products/filters.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/errors.h"

class RefusedFilter : public VekIDibPLMFilterSpecialization {
  VEK_COMPONENT(RefusedFilter)
 public:
  static inline VekUnicodeString name;  // none while it is empty
  HRESULT GetError(VekIWSPPVS* filter, VekError** error) override {
    if (name.IsEmpty() || VekIAlias_var(filter)->GetAlias() != name) return E_FAIL;
    const VekError_var refusal = new VekError(0);
    refusal->SetInformationOnErrorType(VekErrorFatal);
    return refusal.GiveTo(error);
  }
  HRESULT GetError(VekIWSPPVS*, VekError*, VekError**) override { return E_FAIL; }
};
VEK_EXTENSION(RefusedFilter, VekStandalone)
VEK_ANSWERS(RefusedFilter, VekIDibPLMFilterSpecialization)
VEK_CREATES(RefusedFilter)
