#include "host/front_view.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "host/refusal.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/sketch/curves.h"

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
  // On raster sheets, too: a grid cannot show what is opened between the cuts.
  if (view.hasSeveralCuts)
    VekGetGenerated<VekIDftGenView>(view.view)->SetGenerativeParametersMode(VekDrwExactMode);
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

// Across the view: how far the lines reach that end there.
static VekMathBox2D FindCut(const VekIHlrView_var& generated, double at) {
  constexpr double kNear = 0.01;
  VekMathBox2D cut;
  for (const VekIDrawItem_var& item : generated->GetDrawItemList()) {
    VekPCurve* const curve = VekDrwIsDrawn(item->GetShowMode()) ? item->GetGeom() : nullptr;
    if (!curve) continue;
    VekCrvLimits limits;
    curve->GetLimits(limits);
    for (const double end : {0.0, 1.0}) {
      VekSurParam point;
      curve->EvalOnSurface(limits.GetParam(end), &point);
      if (std::abs(point.GetU() - at) < kNear) cut.AddPoint({at, point.GetV()});
    }
  }
  return cut;
}

static bool FitBreakLines(VekIDrwBrokenLines& gap, const VekIHlrView_var& generated) {
  constexpr double kSame = 1e-6;
  constexpr int kAsLongAsDrawn = 1;
  double ways[2];  // into the broken view
  VekListValVekISpecObject_var *first = nullptr, *second = nullptr;
  if (FAILED(gap.GetTranslation(&ways[0], &ways[1])) || FAILED(gap.GetSketchElements(&first, &second)))
    return false;
  const std::unique_ptr<VekListValVekISpecObject_var> ownedFirst(first), ownedSecond(second);
  const VekI2DLine_var lines[] = {(*first)[1], (*second)[1]};
  double ends[2][2][2];
  VekMathBox2D cut;
  for (int side : {0, 1}) {
    if (!lines[side] || FAILED(lines[side]->GetEndPoints(ends[side][0], ends[side][1]))) return false;
    cut.AddBox(FindCut(generated, ends[side][0][0] + ways[side]));
  }
  const double low = cut.GetYMin(), high = cut.GetYMax();
  if (cut.IsEmpty() || high - low < kSame) return false;
  const auto [oldLow, oldHigh] = std::minmax(ends[0][0][1], ends[0][1][1]);
  if (std::abs(oldLow - low) < kSame && std::abs(oldHigh - high) < kSame) return false;
  for (int side : {0, 1}) {
    ends[side][0][1] = low;
    ends[side][1][1] = high;
    lines[side]->SetEndPoints(ends[side][0], ends[side][1]);
  }
  gap.SetLinesVisuMode(kAsLongAsDrawn);
  return true;
}

bool FitBreakLines(const DrawnView& view) {
  const VekIDrwBreakView_var broken = VekIGenerSpec_var(view.view)->GetBreakView();
  VekIUnknownList_var breaks;
  unsigned count = 0;
  if (!broken || FAILED(broken->GetBreakLines(0, breaks.Receive())) || !breaks) return false;
  breaks->Count(&count);
  bool areChanged = false;
  for (unsigned i = 0; i < count; ++i) {
    VekIDrwBrokenLines_var gap;
    breaks->Item(i, VekIDrwBrokenLines::ClassId(), gap.ReceiveAny());
    areChanged |= gap && FitBreakLines(*gap, VekGetGenerated<VekIHlrView>(view.view));
  }
  return areChanged;
}
