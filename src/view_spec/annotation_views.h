// Views made from 3D-annotation views and 2D layouts.
#pragma once

#include "platform/drafting/views.h"
#include "platform/runtime/documents.h"

class VekDftGenModelerTPSToolBox {
 public:
  static bool IsViewTPS(const VekIView_var& view) {
    VekIOwner_var owner = view;
    VekUnicodeString name;
    return owner && SUCCEEDED(owner->GetOwnerName(&name)) &&
           (name == "ViewFromTPSView" || name == "ViewFrom2DLView");
  }
  // Following the source of such a view is not there yet.
  static HRESULT TPSAction(const VekIView_var& view, int duringUpdate) { return E_NOTIMPL; }
};
