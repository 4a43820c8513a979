// What an update of a view changes around it until it ends: the view's style is read once, the update monitor
// watches, and loading 3D documents may make another sheet or view the current one.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"

struct VekDftProbeToken;

class UpdateBracket {
 public:
  // The view first follows the annotation or layout view that it is made from: an error of that passes on.
  void Begin(const VekIHlrView_var& feature);
  void End(const VekIHlrView_var& feature);

 private:
  VekDftProbeToken* probe_ = nullptr;
  VekISheet_var sheet_;
  VekIView_var currentView_;
};
