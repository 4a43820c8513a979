// The two lines of a break, as a broken view shows them.
#pragma once

#include <vector>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/sketch/curves.h"

// Handles are empty, and curves missing, where a link is.
struct MarkedBreak {
  explicit MarkedBreak(const VekISpecObject_var& breakLines);
  bool IsWhole() const { return view && generated && sides[0].curve && sides[1].curve; }

  struct Side {
    VekI2DCurve_var curve;  // the first one of its line
    // In the view as it is without breaks: across all that it shows, or as it was drawn.
    VekMathPoint2D from, to;
    VekMathVector2D move;  // into the broken view
  };
  VekIDrwBrokenLines_var lines;
  VekIDrwBreakView_var breakView;
  VekIView_var view;
  VekIHlrView_var generated;
  Side sides[2];
};

// The line of one side, as it is drawn at that scale on paper.
std::vector<VekMathPoint2D> TraceBreakLine(const MarkedBreak::Side& side, const VekIView_var& view,
                                           unsigned lineType, double scale);

// What tells, beside the last update of the view, how the lines of its breaks run. Areas end at them.
struct BreakLook {
  unsigned lineType = 0;
  int mode = 0;  // across the view, or as they were drawn
  bool operator==(const BreakLook&) const = default;
};
// Of all that are shown. Whoever asks often reads them again when their stamp has changed.
std::vector<BreakLook> ReadBreakLooks(const VekIView_var& view);
int GetStampOfBreaks(const VekIView_var& view);

// The lines at which what lies in the box was broken off, as they are drawn there.
std::vector<std::vector<VekMathPoint2D>> ListBreakLinesAt(const VekMathBox2D& box, const VekIView_var& view);
