// Marks as lines and arcs, as the parent view shows them: whoever draws them decides what these are made of.
#pragma once

#include "interfaces/callout_profile.h"

class VekDrwProfileCallout;

// Of sections and auxiliary views: thick at the ends and bends of the profile, thin in between. What the
// breaks of the parent view removed is left out.
struct ProfileTrace {
  struct Line {
    VekMathPoint2D from, to;
    bool isCorner;
  };
  std::vector<Line> lines;
  bool showsStart = false, showsEnd = false;  // arrow and letter of that end
};
// Of a profile that has points.
ProfileTrace TraceProfile(VekDrwProfileCallout& callout, const CalloutProfile& profile,
                          const VekIView_var& parent);

// Of details. The frame is closed, with a leader to the letter, or open where the letter stands.
enum DetailMark { kLeaderMark = 1, kArrowheadMark = 2, kOpenMark = 3 };
struct ArcTrace {
  double start = 0, end = 2 * VekPI;
};
// Of an arc or a circle in the frame of a detail, by the visibility mode of its mark.
ArcTrace TraceArc(const DetailFrame& frame, const DetailFrame::Curve& curve, int mode, double scale);
