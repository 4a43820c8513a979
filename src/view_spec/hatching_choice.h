// Which pattern the next cut part of a view gets.
#pragma once

#include "platform/drafting/views.h"

class VekDftGenPatternsToolbox {
 public:
  // Whether the standard of the view wants cut faces to show their material. False without view or standard.
  static unsigned char GetMaterialModeInUsedStandard(VekIView_var view);
  // Another answer with each call: all angles of the standard with its first pattern, then with the next one.
  // In degrees. The pattern is empty when the standard names none; the view may be null. Always 0.
  static HRESULT GetNextPatternToUse(VekIView_var view, VekUnicodeString& pattern, double& angle);
};
