/*
 * Finds where the two lines of a break run, and how they are drawn. MarkedBreak follows the links
 * from the break's feature to its view and reads both sides in coordinates of the unbroken view.
 * TraceBreakLine turns a side into points there, and ListBreakLinesAt moves those points into the
 * broken view. ReadBreakLooks and GetStampOfBreaks serve callers that keep results: a cheap stamp
 * tells when the looks are worth reading again.
 */
#include "visualisation/marked_break.h"

#include <memory>

#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/tolerances.h"
#include "platform/visualisation/properties.h"
#include "view_spec/operator_services.h"
#include "visualisation/zig_zags.h"

// The points are those of the unbroken view; the caller adds the move of the side. Any line type
// but the zig-zag, and a zig-zag that cannot be computed, gives the straight line between the two
// ends.
std::vector<VekMathPoint2D> TraceBreakLine(const MarkedBreak::Side& side, const VekIView_var& view,
                                           unsigned lineType, double scale) {
  const VekMathPoint2D &from = side.from, &to = side.to;
  float* xy = nullptr;
  int count = 0;
  // On paper. A row of zig-zags would end at the outline of a model as thin as this.
  constexpr double kShort = 38;
  // The length is compared on paper: at scale 0.5 a line of 70 measures 35 and gets a single
  // zig-zag, while one of 80 measures 40 and follows the setting of the view.
  const bool isSingle = from.DistanceTo(to) * scale < kShort ||
                        VekDftGenOperatorServices::IsSingleZigZagEnabled(VekIDrwResult_var(view));
  if (lineType != kZigZagLine ||
      FAILED(VekDftGenOperatorServices::ComputePointsForZigzag(from.GetX(), from.GetY(), to.GetX(), to.GetY(),
                                                               scale, &xy, &count, isSingle)))
    return {from, to};
  const std::unique_ptr<float[]> owned(xy);
  std::vector<VekMathPoint2D> points;
  for (int i = 0; i < count; ++i) points.emplace_back(xy[2 * i], xy[2 * i + 1]);
  return points;
}

// None that are hidden.
static std::vector<VekIDrwBreakViewCallout_var> ListBreakMarks(const VekIView_var& view) {
  // Empty for a null view and for one whose parameters have no break. The marks keep the order of
  // the view's callouts, and none of them is null, which ReadLineType relies on.
  std::vector<VekIDrwBreakViewCallout_var> marks;
  const VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  if (!parameters || !parameters->GetBreakView()) return marks;
  for (const VekIDrwBreakViewCallout_var callout : view->GetCallouts()) {
    // A mark is left out if its visibility mode is zero, if it is hidden, or if its show mode
    // cannot be read.
    int isHidden = 0;
    if (callout && callout->GetVisibilityMode() != 0 &&
        SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(callout, isHidden)) && !isHidden)
      marks.push_back(callout);
  }
  return marks;
}

static unsigned ReadLineType(const VekIDrwBreakViewCallout_var& mark) {
  VekGraphicAttributeSet look;
  VekIVisProperties_var(mark)->GetGraphicAttributSet(look, VekGeomLines, 0);
  return look.GetLineType();
}

std::vector<BreakLook> ReadBreakLooks(const VekIView_var& view) {
  std::vector<BreakLook> looks;
  for (const VekIDrwBreakViewCallout_var& mark : ListBreakMarks(view)) {
    // The mode stays 0 when the mark has no lines to ask. There is one entry for each mark, so
    // comparing two lists also notices a mark that was added or taken away.
    BreakLook& look = looks.emplace_back(ReadLineType(mark));
    if (const VekIDrwBrokenLines_var lines = mark->GetFeature()) lines->GetLinesVisuMode(&look.mode);
  }
  return looks;
}

// Needs a view that is not null. Hidden marks count as well, so the stamp can change while the
// looks stay the same, which costs no more than another reading.
int GetStampOfBreaks(const VekIView_var& view) {
  constexpr unsigned kSpread = 0x9E3779B1;
  unsigned stamp = 0;
  const auto mix = [&](const VekISpecObject_var& feature) {
    // Multiplying before adding makes the order matter: stamps 3 and 5 give another result than 5
    // and 3. The arithmetic is unsigned because it overflows as a rule, and there it wraps around
    // in a defined way. A missing feature adds 0 but still shifts what came before.
    stamp = stamp * kSpread + (feature ? feature->GetUpdateStamp() : 0);
  };
  for (const VekIDrwBreakViewCallout_var mark : view->GetCallouts()) {
    if (!mark) continue;
    mix(mark);
    mix(mark->GetFeature());
  }
  // With no marks the stamp stays 0, and changes of the generated view do not disturb it.
  if (stamp) mix(VekGetGenerated<VekIHlrView>(view));  // it keeps what its style says
  return static_cast<int>(stamp);
}

// The box and the resulting lines are in coordinates of the broken view.
std::vector<std::vector<VekMathPoint2D>> ListBreakLinesAt(const VekMathBox2D& box, const VekIView_var& view) {
  constexpr double kNear = 0.001;
  std::vector<std::vector<VekMathPoint2D>> lines;
  for (const VekIDrwBreakViewCallout_var& mark : ListBreakMarks(view)) {
    const MarkedBreak marked(mark->GetFeature());
    for (const MarkedBreak::Side& side : marked.sides) {
      VekMathBox2D reached(side.from + side.move, side.to + side.move);
      // An upright or level line has a box without width or height; the margin lets it meet a box
      // that just touches it.
      reached.Inflate(kNear);
      if (!marked.IsWhole() || !reached.Intersects(box)) continue;
      std::vector<VekMathPoint2D>& line =
          lines.emplace_back(TraceBreakLine(side, view, ReadLineType(mark), VekGetScaleOnPaper(view)));
      // Moved after tracing, because the trace starts from the unmoved ends. A line at x = 100
      // with a move of -20 ends up at x = 80.
      for (VekMathPoint2D& point : line) point = point + side.move;
    }
  }
  return lines;
}

static void Stretch(MarkedBreak::Side& side, const VekMathBox2D& shown, const VekMathVector2D& direction) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekBoxTolerance);
  // A view that shows nothing, or is flat in one direction, gives no extent to stretch to, and the
  // line stays as drawn. Written as a negated comparison, the test also turns away sizes that are
  // not numbers.
  if (!(shown.GetXMax() - shown.GetXMin() > tolerance) || !(shown.GetYMax() - shown.GetYMin() > tolerance))
    return;
  // When the break moves along x, its lines run across in y. With a shown height from 0 to 100, a
  // line from (50, 10) to (50, 30) becomes one from (50, 0) to (50, 100).
  const bool isLevel = std::abs(direction.GetX() - 1) <= tolerance && std::abs(direction.GetY()) <= tolerance;
  if (isLevel) {
    side.from.SetY(shown.GetYMin());
    side.to.SetY(shown.GetYMax());
  } else {
    side.from.SetX(shown.GetXMin());
    side.to.SetX(shown.GetXMax());
  }
}

// Each return on the way leaves the remaining handles and curves empty, so callers test IsWhole
// before they use the sides.
MarkedBreak::MarkedBreak(const VekISpecObject_var& feature) {
  using Curves = VekListValVekISpecObject_var;
  constexpr int kAcrossTheView = 0;
  const VekISpecObject_var father = feature ? feature->GetFather() : VekISpecObject_var();
  lines = feature;
  breakView = father;
  if (!lines || !breakView) return;
  view = father->GetFather();
  generated = VekGetGenerated<VekIHlrView>(view);

  Curves* elements[2] = {};
  double distances[2] = {};
  int mode = kAcrossTheView;
  if (!generated || FAILED(lines->GetSketchElements(&elements[0], &elements[1]))) return;
  // The results of these two calls are not tested: the starting values stand for no move and for
  // lines across the view.
  lines->GetTranslation(&distances[0], &distances[1]);
  lines->GetLinesVisuMode(&mode);
  const std::unique_ptr<VekDraftingBox2D> shown(generated->GetBox2D());
  for (int i : {0, 1}) {
    // Both lists belong to this constructor. A side without a curve is skipped instead of ending
    // the loop, so the list of the other side is still taken over and freed.
    const std::unique_ptr<Curves> owned(elements[i]);
    Side& side = sides[i];
    // These lists count from 1.
    if (owned && owned->Size()) side.curve = (*owned)[1];
    if (!side.curve) continue;
    double from[2], to[2];
    side.curve->GetEndPoints(from, to);
    side.from = {from[0], from[1]};
    side.to = {to[0], to[1]};
    // The distance is signed along the direction of the break: direction (1, 0) and distance -20
    // give a move of (-20, 0).
    side.move = breakView->GetDirection() * distances[i];
    if (shown && mode == kAcrossTheView) Stretch(side, *shown, breakView->GetDirection());
  }
}
