// Hidden-line engines shared by the views of one computation.
#pragma once

class VekHlrView;

class VekDrwHLRBuffer {
 public:
  // No engine is kept for a view yet.
  static void ReleaseHLRMotorForView(VekHlrView* view) {}
};
