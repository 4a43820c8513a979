/*
 * Turns the marks of sections, auxiliary views and details into plain lines and angles.
 * TraceProfile decodes the visibility mode into a style and a corner length, places the ends, and
 * walks the profile from start to end. For each segment, TraceSegment takes what the breaks of the
 * parent view leave, and TracePiece splits it into thick corners and a thin middle; all of them
 * append to one ProfileTrace. TraceArc works apart from this, on one curve of a detail frame at a
 * time. Nothing is kept between calls.
 */
#include "visualisation/mark_trace.h"

#include <cmath>
#include <cstdlib>

#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"

namespace {

// The mode without its sign and its sizes.
enum Style { kWhole = 1, kCornersOnly = 2, kStartOnly = 3, kEndOnly = 4 };

// How the lines are traced, which can differ from the style that decides on the arrows. The length
// is in units of the view, zero for no corners.
struct TracedCorners {
  int style;
  double length;
};

// One that is seen, with corners at its ends.
void TracePiece(ProfileTrace& trace, int style, const VekMathPoint2D& from, const VekMathPoint2D& to,
                double startCorner, double endCorner) {
  // Corners that would overlap become one thick line. In a piece of length 10, corners of 6 and 6
  // make it thick throughout, while corners of 4 and 4 leave a thin middle from 4 to 6.
  if (startCorner + endCorner > from.DistanceTo(to)) {
    trace.lines.push_back({from, to, true});
    return;
  }
  const VekMathDirection2D along = to - from;
  const VekMathPoint2D first = from + along * startCorner, last = to - along * endCorner;
  if (startCorner > 0) trace.lines.push_back({from, first, true});
  if (style == kWhole) trace.lines.push_back({first, last, false});
  if (endCorner > 0) trace.lines.push_back({last, to, true});
}

VekSegmentInBreaks TraceSegment(ProfileTrace& trace, const TracedCorners& corners, const VekIView_var& parent,
                                const VekMathPoint2D& from, const VekMathPoint2D& to, bool isLast) {
  const VekSegmentInBreaks seen = VekClipSegmentInBrokenView(parent, from, to);
  // Measured on the whole segment, before the breaks cut it, so that all its pieces look alike.
  // With corners of 6, a segment of 10 is short (12 > 10), and each piece that is seen is thick.
  const bool isShort = 2 * corners.length > from.DistanceTo(to);
  // An end that a break removed gets no corner. With kEndOnly, a corner stands at the end of the
  // last segment alone, not at the bends before it.
  const bool hasStart = seen.startKept && corners.style != kEndOnly;
  const bool hasEnd = seen.endKept && corners.style != kStartOnly && (corners.style != kEndOnly || isLast);
  for (std::size_t i = 0; i < seen.pieces.size(); ++i) {
    // Corners belong to the ends of the segment and not to the cuts: of two pieces, the first can
    // have a corner at its start and the second at its end.
    const auto& [start, end] = seen.pieces[i];
    if (isShort)
      trace.lines.push_back({start, end, true});
    else
      TracePiece(trace, corners.style, start, end, i == 0 && hasStart ? corners.length : 0,
                 i + 1 == seen.pieces.size() && hasEnd ? corners.length : 0);
  }
  return seen;
}

}  // namespace

ProfileTrace TraceProfile(VekDrwProfileCallout& callout, const CalloutProfile& profile,
                          const VekIView_var& parent) {
  // The mode packs three things: its sign says edited, the bits of 0xF0 say that sizes are on
  // paper, and the rest is the Style. So 0x12 is kCornersOnly with sizes on paper, where a corner
  // of 10 at scale 0.5 becomes 20 in the view.
  constexpr int kSizesOnPaper = 0xF0, kCentered = 50;
  const bool isOfSection = VekIDrwSectionCallout_var(&callout);
  const int mode = callout.GetVisibilityMode();
  int style = std::abs(mode) & ~kSizesOnPaper;
  if (!isOfSection && style == kEndOnly) style = kCornersOnly;

  TracedCorners corners{style, callout.GetCornerLength()};
  if (std::abs(mode) & kSizesOnPaper) corners.length /= profile.scale;
  const bool isEdited = mode < 0, endsAtDepth = VekFields(callout.GetFeature()).IsSet("SectionDepth");
  // An edited section is thin throughout, and an edited mark of another kind has no lines at all,
  // as its corners have no length. The variable style keeps its value, since it still decides
  // which arrows are shown.
  if (isEdited)
    corners = {isOfSection ? kWhole : kCornersOnly, 0};
  else if (isOfSection && endsAtDepth)
    corners.length = 0;

  std::vector<VekMathPoint2D> points = profile.points;
  // Moves both ends outwards by half a corner, so that a corner of 10 reaches 5 to each side of
  // the original end. This needs two points at least, and works on a copy, so the profile stays
  // unchanged.
  if (callout.GetArrowPosition() == kCentered) {
    const VekMathDirection2D first = points[1] - points[0], last = points.back() - points[points.size() - 2];
    points.front() = points.front() - first * (corners.length / 2);
    points.back() = points.back() + last * (corners.length / 2);
  }

  ProfileTrace trace;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const bool isLast = i + 1 == points.size();
    const VekSegmentInBreaks seen = TraceSegment(trace, corners, parent, points[i - 1], points[i], isLast);
    if (i == 1) trace.showsStart = seen.startKept && style != kEndOnly;
    if (isLast) trace.showsEnd = seen.endKept && style != kStartOnly;
    // The other segments have nothing to show then, and showsEnd keeps its false.
    if (corners.style == kStartOnly) break;
  }
  return trace;
}

// ---- Details ----

// A single circle leaves room for the letter at its upper right.
static ArcTrace OpenCircle(double radius, double scale) {
  constexpr double kDegree = VekPI / 180, kLetter = 3.1, kSmall = 30 * kDegree;
  const double letter = kLetter / scale;
  // The angle whose chord is as long as the letter: a radius equal to the letter gives 60 degrees,
  // hence an arc from 115 to -25 degrees with its gap around 45. Smaller circles take a fixed 30
  // degrees, which also keeps the argument of asin at one half or below.
  const double half = radius < letter ? kSmall : 2 * std::asin(letter / (2 * radius));
  return {55 * kDegree + half, 35 * kDegree - half};
}

// In a frame of several curves each keeps its own ends, whatever the mode. Seen from behind, the
// sense of rotation is reversed, so start and end change places. A single circle is closed for a
// leader mark and open otherwise.
ArcTrace TraceArc(const DetailFrame& frame, const DetailFrame::Curve& curve, int mode, double scale) {
  if (frame.curves.size() > 1) {
    const double start = VekMathVector2D(1, 0).GetAngleTo(curve.start - curve.center),
                 end = VekMathVector2D(1, 0).GetAngleTo(curve.end - curve.center);
    return frame.isSeenFromBehind ? ArcTrace{end, start} : ArcTrace{start, end};
  }
  return mode == kLeaderMark ? ArcTrace() : OpenCircle(curve.radius, scale);
}
