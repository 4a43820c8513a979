// Keeps the errors and warnings of a view's last update in the drawing.
#pragma once

#include "interfaces/view_feature.h"

VEK_HANDLES(VekISpecObject);

class VekEDftViewErrorsMngImpl : public VekIDftViewErrorsMng {
  VEK_COMPONENT(VekEDftViewErrorsMngImpl)
 public:
  HRESULT SetErrorAttributes(VekDrwViewError* error) override;
  HRESULT SetErrors(const VekListPtrVekDrwViewUpdateError& errors) override;
  HRESULT SetErrorOverflow(int count) override;
  HRESULT GetErrors(VekListPtrVekDrwViewError& errors, int& overflow) override;
  VekDrwViewError* GetErrorFromAttributes() override;
  HRESULT RemoveErrors() override;

 private:
  // Whether the error that was last written in the older form may be shown. It is not kept in the drawing,
  // and holds for the next reading alone.
  bool display_ = true;
};
