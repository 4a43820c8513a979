// Arrows as plain lines of a view, and the look of what takes the place of a mark.
#pragma once

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekVisPropertiesValues;
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);
VEK_HANDLES(VekIVisProperties);

// What replaces an arrow or a letter looks as this one did, and as its mark: hidden if one of them is, to be
// picked if both are. `takesColor`: that of the mark, where the component has none.
HRESULT MergeCalloutVisProperties(const VekIVisProperties_var& callout,
                                  const VekIVisProperties_var& component, VekVisPropertiesValues& merged,
                                  bool takesColor);

struct PlainArrow {
  VekMathPoint2D tip, tail;
  double headAngle = 0;    // between the line and each side of the head, in degrees
  double headLength = 0;   // see FindHeadLength
  int headType = 0;        // a VekArrowSymbol; any other one has no line
  unsigned color[3] = {};  // of a filled head
  double scale = 1;        // the head is that much smaller
};
// That of an arrow whose line is so long below the head. Views of old versions take it as it is, all others
// take the length of each side.
double FindHeadLength(const VekIView_var& view, double below, double headAngle);
// The elements in the order of their creation; none for an arrow without length.
VekListValVekISpecObject_var CreateArrowGeometry(const VekIView_var& view, const PlainArrow& arrow);

// Colour, line type and width of its lines; show, pick and layer of the whole.
void ApplyLook(VekBaseUnknown* element, VekVisPropertiesValues& look);
