// Where the views of a model stand on its sheet, and at which scale.
#pragma once

#include <array>

#include "platform/math/basics.h"

enum DrawnView { kFrontView, kTopView, kLeftView, kIsometricView, kDrawnViews };

// In first-angle projection: the view from above stands below the front view, the one from the left on its
// right.
class SheetLayout {
 public:
  static const VekMathPlane& GetPlane(DrawnView view);

  // The largest standard scale at which all views fit on the sheet, beside the title block.
  SheetLayout(const VekMathBox& model, double sheetWidth, double sheetHeight);
  double GetScale() const { return scale_; }
  // Of the middle of the view, in millimetres on the sheet.
  VekMathPoint2D GetPosition(DrawnView view) const { return positions_[view]; }

 private:
  double scale_;
  std::array<VekMathPoint2D, kDrawnViews> positions_;
};
