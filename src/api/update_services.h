// What clients ask of a view around its updates: the lock, whether it can be updated at all, who takes part.
#pragma once

#include "platform/drafting/view_programming.h"

class VekEDftGenLockUpdate : public VekIDftGenLockUpdate {
  VEK_COMPONENT(VekEDftGenLockUpdate)
 public:
  HRESULT SetLock(bool locked) override;
  HRESULT IsLocked(bool* locked) override;
};

// (0, 0): the content can be extracted. (2, 1): there is none. (3, …): links are broken, or a filter failed.
class VekEDftExtractableViewInfo : public VekIDftExtractableViewInfo {
  VEK_COMPONENT(VekEDftExtractableViewInfo)
 public:
  HRESULT GetExtractionStatus(VekIDftGenContext* context, int* first, int* second) override;
};

// The keys stay with the view, in the order in which they came.
class VekEDftGenPyrRegister : public VekIDftGenUpdateRegister, public VekIDftGenUpdateRegisterBrowser {
  VEK_COMPONENT(VekEDftGenPyrRegister)
 public:
  // E_INVALIDARG for a key that is registered already.
  HRESULT RegisterApplication(const VekUnicodeString& key) override;
  // Appends them; E_FAIL when there is none.
  HRESULT ListRegisteredKeys(VekListValVekUnicodeString& keys) override;
};
