#include "host/front_view.h"

#include <algorithm>

#include "host/refusal.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"

void AddBreakout(Drawing& drawing, const VekMathBox2D& corners) {
  DrawnView& view = drawing.GetMainView(kFrontPlace);
  VekListVal<VekMathPoint2D> outline;
  VekMathBox2D opened;
  for (const auto& [x, z] : {std::pair(corners.GetXMin(), corners.GetYMin()),
                             {corners.GetXMax(), corners.GetYMin()},
                             {corners.GetXMax(), corners.GetYMax()},
                             {corners.GetXMin(), corners.GetYMax()}}) {
    outline.Append(Drawing::See(view, x, z));
    opened.AddPoint(outline[outline.Size()]);
  }
  drawing.CheckIsWithin(view, opened, "The breakout");
  VekMathPlane middle = VekIGenerSpec_var(view.view)->GetProjectionPlane();
  middle.SetOrigin(drawing.GetExtent().GetCenter());
  const auto modification = VekGetGenerated<VekIDftGenViewModification>(view.view);
  if (FAILED(modification->AddBreakoutFromPolygon(outline, middle, false)))
    throw Refusal("The front view can't be opened there.");
  view.opened.push_back(opened);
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
  double angle = 0;
  view.view->GetAngle(angle);
  if (std::abs(angle) > 1e-6)
    throw Refusal("A section can only be broken when its line begins in the direction of X.");
  const VekMathPoint2D first = Drawing::See(view, range.from, 0), second = Drawing::See(view, range.to, 0);
  const auto [from, to] = std::minmax({first.GetX(), second.GetX()});
  const VekMathBox2D shown = drawing.GetShown(view);
  VekMathBox2D band;
  band.AddPoint({from, shown.GetYMin()});
  band.AddPoint({to, shown.GetYMax()});
  drawing.CheckIsWithin(view, band, "The break");
  for (const VekMathBox2D& opened : view.opened)
    if (from <= opened.GetXMin() && opened.GetXMax() <= to)
      throw Refusal("The break leaves out all of the breakout. Move one of them, or leave the breakout out.");
  const auto modification = VekGetGenerated<VekIDftGenViewModification>(view.view);
  if (FAILED(modification->AddBreak({from, 0}, {to, 0}, 0, false, true)))
    throw Refusal("The break has to lie within the " + VekIAlias_var(view.view)->GetAlias().ToStdString() +
                  ", and to leave some of it.");
  view.leftOut.push_back(band);
  view.closed = CloseUp(shown, from, to);
  view.half = shown;
  if (from - shown.GetXMin() > shown.GetXMax() - to)
    view.half.SetHigh({from, shown.GetYMax()});
  else
    view.half.SetLow({to, shown.GetYMin()});
}
