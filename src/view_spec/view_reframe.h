// For commands that reframe a view: which others depend on it.
#pragma once

#include "platform/drafting/callouts.h"
#include "platform/drafting/views.h"

class VekDrwViewReframeToolbox {
 public:
  virtual ~VekDrwViewReframeToolbox() = default;

  // Appends the quick details made from the view, on all sheets of its drawing; E_FAIL when there are none.
  static HRESULT GetLinkedQuickDetailViews(VekIView* view, VekListValVekISpecObject_var& details);
  // The view that the callout marks.
  static HRESULT GetResultingView(VekIDrwCallout_var callout, VekIView** view);
};
