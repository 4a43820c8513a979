#include "visualisation/marked_break.h"

#include <memory>

#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/tolerances.h"

static void Stretch(MarkedBreak::Side& side, const VekMathBox2D& shown, const VekMathVector2D& direction) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 6);
  if (!(shown.GetXMax() - shown.GetXMin() > tolerance) || !(shown.GetYMax() - shown.GetYMin() > tolerance))
    return;
  const bool isLevel = std::abs(direction.GetX() - 1) <= tolerance && std::abs(direction.GetY()) <= tolerance;
  if (isLevel) {
    side.from.SetY(shown.GetYMin());
    side.to.SetY(shown.GetYMax());
  } else {
    side.from.SetX(shown.GetXMin());
    side.to.SetX(shown.GetXMax());
  }
}

MarkedBreak::MarkedBreak(const VekISpecObject_var& feature) {
  using Curves = VekListValVekISpecObject_var;
  constexpr int kAcrossTheView = 0;
  const VekISpecObject_var father = feature ? feature->GetFather() : VekISpecObject_var();
  lines = feature;
  breakView = father;
  if (!lines || !breakView) return;
  view = father->GetFather();
  if (view) VekIDftView_var(view)->GetGenView(VekIHlrView::ClassId(), generated.ReceiveAny());

  Curves* elements[2] = {};
  double distances[2] = {};
  int mode = kAcrossTheView;
  if (!generated || FAILED(lines->GetSketchElements(&elements[0], &elements[1]))) return;
  lines->GetTranslation(&distances[0], &distances[1]);
  lines->GetLinesVisuMode(&mode);
  const std::unique_ptr<VekDraftingBox2D> shown(generated->GetBox2D());
  for (int i : {0, 1}) {
    const std::unique_ptr<Curves> owned(elements[i]);
    Side& side = sides[i];
    if (owned && owned->Size()) side.curve = (*owned)[1];
    if (!side.curve) continue;
    double from[2], to[2];
    side.curve->GetEndPoints(from, to);
    side.from = {from[0], from[1]};
    side.to = {to[0], to[1]};
    side.move = breakView->GetDirection() * distances[i];
    if (shown && mode == kAcrossTheView) Stretch(side, *shown, breakView->GetDirection());
  }
}
