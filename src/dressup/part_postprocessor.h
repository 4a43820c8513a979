// Dress-up that follows from the faces of a view's bodies.
#pragma once

#include "platform/drafting/views.h"
#include "preprocessing/document_instance.h"

class VekDrwPartPostprocessor {
 public:
  explicit VekDrwPartPostprocessor(const VekIView_var& view) : view_(view) {}
  // Mode 0 axis and center lines, 1 axis lines, 2 center lines, -1 none.
  HRESULT ComputeAxisAndCenterLines(const DocumentInstances&, int mode, bool threads) { return E_NOTIMPL; }
  HRESULT UpdateDimensionStates() { return E_NOTIMPL; }
  HRESULT RunDressUpMediator() { return E_NOTIMPL; }

 private:
  VekIView_var view_;
};
