#include "host/front_view.h"

#include <algorithm>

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

// The origin of the view stays where it is, and the rest closes up to it.
static VekMathBox2D CloseUp(const VekMathBox2D& shown, double from, double to) {
  const double left = std::clamp(0.0, from, to) - from, right = to - from - left;
  VekMathBox2D closed;
  closed.AddPoint({shown.GetXMin() + left, shown.GetYMin()});
  closed.AddPoint({shown.GetXMax() - right, shown.GetYMax()});
  return closed;
}

void AddBreak(Drawing& drawing, const Range& range) {
  DrawnView& view = drawing.GetMainView(kFrontPlace);
  const VekMathPoint2D first = See(view, range.from, 0), second = See(view, range.to, 0);
  const auto [from, to] = std::minmax({first.GetX(), second.GetX()});
  const VekMathBox2D shown = drawing.GetShown(view);
  VekMathBox2D band;
  band.AddPoint({from, shown.GetYMin()});
  band.AddPoint({to, shown.GetYMax()});
  drawing.CheckIsWithin(view, band, "The break");
  if (FAILED(view.Get<VekIDftGenViewModification>()->AddBreak({from, 0}, {to, 0}, 0, false, true)))
    throw Refusal("The break has to lie within the " + VekIAlias_var(view.view)->GetAlias().ToStdString() +
                  ", and to leave some of it.");
  view.closed = CloseUp(shown, from, to);
  view.half = shown;
  if (from - shown.GetXMin() > shown.GetXMax() - to)
    view.half.SetHigh({from, shown.GetYMax()});
  else
    view.half.SetLow({to, shown.GetYMin()});
}
