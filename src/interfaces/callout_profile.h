// Where another view was taken, as its parent view shows it: marks are drawn along it.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"

VEK_HANDLES(VekI2DCurve);
VEK_HANDLES(VekICkeParm);
class VekIDrwMarkupArrow;
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);

// Of sections and auxiliary views. The arrows of their marks point the way of sight.
struct CalloutProfile {
  // In the parent view's coordinates, in the order of the sketch, and as if the view had no breaks. None when
  // the operator is of another kind, or its profile has no line.
  std::vector<VekMathPoint2D> points;
  VekMathDirection2D sight;
  // Of the parent view on paper: what keeps its size there is divided by it.
  double scale = 1;
};
CalloutProfile ReadCalloutProfile(VekBaseUnknown* viewOperator, const VekIView_var& parent);

// Where the arrows stand, of a profile that has points.
struct ProfileEnd {
  VekMathPoint2D point, next;
  VekMathDirection2D sight;  // at a right angle to its segment, on the same side at both ends
};
struct ProfileEnds {
  explicit ProfileEnds(const CalloutProfile& profile);
  ProfileEnd start, end;
};

// What a detail enlarges, in the parent view's coordinates and as if it had no breaks.
struct DetailFrame {
  struct Curve {
    VekI2DCurve_var element;
    VekMathPoint2D start, end;
    VekMathPoint2D center;  // of an arc or a circle
    double radius = 0;      // 0 for a line
  };
  std::vector<Curve> curves;            // none without operator or profile
  std::vector<VekMathPoint2D> outline;  // points on it, eight of each curve
  VekMathPoint2D upperRight;            // the one where letter or leader stands when the mark is new
  bool isSeenFromBehind = false;        // its arcs run clockwise then
  VekMathPoint2D GetMiddle() const;
  // What the letter follows in a broken view.
  VekMathPoint2D GetReference() const;
};
DetailFrame ReadDetailFrame(VekBaseUnknown* viewOperator, const VekIView_var& parent);

// The parameter that holds the letter of the operator's view; null when there is none.
VekICkeParm_var FindIdentifier(const VekISpecObject_var& viewOperator);

// The end of an arrow that lies on the profile: its tip, when it is attached, else its start.
VekMathPoint2D FindEndOnProfile(VekIDrwMarkupArrow& arrow, bool isAttached);
// Its line as it is drawn, at that scale of its sizes.
struct ArrowLine {
  VekMathPoint2D tip, tail;
};
ArrowLine FindArrowLine(VekIDrwMarkupArrow& arrow, bool isAttached, double scale);
// That end stays where it is.
void SetArrowLength(VekIDrwMarkupArrow& arrow, double length, bool isAttached);
