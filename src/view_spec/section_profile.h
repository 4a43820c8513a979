// Profiles of sections, drawn from points or from the plane in which the cut lies.
#pragma once

#include "platform/math/transformations.h"
#include "platform/sketch/sketches.h"

// Lines through the points, tied to each other end by end. Neighbours that coincide count as one point.
HRESULT DrawProfilePolyline(const VekISketch_var& sketch, const VekListValVekMathPoint2D& points,
                            bool closed);

// Whether a section can run along the lines of the sketch. Only an aligned one may turn otherwise than at
// right angles: whatever lies behind a slanting line would be drawn too short. The user is told so.
HRESULT CheckSectionProfile(VekISketch* sketch, bool isAligned);

// The profile of a section along a plane, as another plane sees it: two points on their intersection, or all
// given points. `section` is the plane in which the cut is seen, `direction` the one in which one looks at
// it.
struct AnnotationSection {
  VekListValVekMathPoint2D profile;
  VekMathVector direction;
  VekMathPlane section;
};
HRESULT ComputeAnnotationSection(const VekMathPlane& annotation, const VekMathPlane& view,
                                 const VekListVal<VekMathPoint>* points, AnnotationSection& out);
