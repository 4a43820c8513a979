// Lines that scripts draw in a view, and how one looks at them.
#pragma once

#include "platform/sketch/sketches.h"
#include "scripting/script_arguments.h"

VEK_HANDLES(VekIView);

// From one side of a line in the plane to the other: to its left, or to its right.
VekMathVector LookAcross(const VekMathVector2D& line, const VekMathPlane& plane, bool toTheLeft);

// The line of a section: its ends are fixed, and that of an offset one keeps its angles. E_FAIL, with what
// was drawn so far, when two points follow on each other that are the same.
HRESULT DrawSectionLine(const VekISketch_var& sketch, const VekListValVekMathPoint2D& points, bool isOffset);

// Whether what lies behind the plane can be seen in the view: no line of sight runs along it. Slanted planes
// will do.
bool LiesAcrossSight(const VekMathPlane& plane, const VekIView_var& view);

// Scripts of old may give a negative one.
bool IsRadius(double radius);
// Three corners at least.
bool IsOutline(const VekListValVekMathPoint2D& points);
// Two corners at least. None for what is no outline: when the first two are the same, it begins nowhere.
std::optional<VekListValVekMathPoint2D> ReadOutline(SAFEARRAY* array);
