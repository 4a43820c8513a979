#include "host/front_view.h"

#include "host/refusal.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"

// Where the view shows this X and Z of the model.
static VekMathPoint2D See(const DrawnView& view, double x, double z) {
  double u = 0, v = 0;
  VekIGenerSpec_var(view.view)->GetProjectionPlane().Project({x, 0, z}, u, v);
  return {u, v};
}

void AddBreakout(Drawing& drawing, const VekMathBox2D& corners) {
  const DrawnView& view = drawing.GetMainView(kFrontPlace);
  const VekMathPoint2D low = See(view, corners.GetXMin(), corners.GetYMin()),
                       high = See(view, corners.GetXMax(), corners.GetYMax());
  VekMathBox2D opened;
  opened.AddPoint(low);
  opened.AddPoint(high);
  drawing.CheckIsWithin(view, opened, "The breakout");
  const VekListVal<VekMathPoint2D> outline = {
      low, {high.GetX(), low.GetY()}, high, {low.GetX(), high.GetY()}};
  VekMathPlane middle = VekIGenerSpec_var(view.view)->GetProjectionPlane();
  middle.SetOrigin(drawing.GetExtent().GetCenter());
  if (FAILED(view.Get<VekIDftGenViewModification>()->AddBreakoutFromPolygon(outline, middle, false)))
    throw Refusal("The front view can't be opened there.");
}
