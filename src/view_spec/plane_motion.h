// How views turn when the plane of one of them changes, and which others turn along.
#pragma once

#include <functional>
#include <vector>

#include "platform/drafting/views.h"
#include "platform/math/transformations.h"

// Whether a view can lie in it: its numbers are some, and its directions at right angles.
bool IsSound(const VekMathPlane& plane);

// Whether both give the same picture, up to its place.
bool LookAlike(const VekMathPlane& a, const VekMathPlane& b);

// Carries one plane onto the other: directions onto directions, and origin onto origin.
VekMathTransformation ComputePlaneMotion(const VekMathPlane& from, const VekMathPlane& to);

// Turns the view's plane, and with it what its operators keep in space, so that the next update finds all in
// step. A profile that is tied to the 3D stays with it. The view keeps its place on the sheet, and its origin
// lies where its axis system says, or else in that of the model. Others have to be told: see below.
HRESULT MoveView(const VekIView_var& view, const VekMathTransformation& motion);

// The views that follow when this one turns: those taken from it, those positioned on it or it on them, and
// so on. Each comes once, nearest first, the view itself never.
std::vector<VekIView_var> ListDependentViews(const VekIView_var& view);
// Calls `visit` for each of them, in the same order.
using ViewVisitor = std::function<void(const VekIView_var&)>;
void VisitDependentViews(const VekIView_var& view, const ViewVisitor& visit);

// The one that this view was taken from: its section, projection or detail is marked there. Null for others.
VekIView_var FindParentView(VekIGenerSpec& parameters);

// Puts the view into this plane, whose origin becomes its own. What was taken from it, or shows another side
// beside it, turns along; what only stands in line with it does not. All of them are out of date then.
void TurnWithDependents(const VekIView_var& view, const VekMathPlane& plane);
// The next update takes the view and all that follow it for changed.
void MarkWithDependents(const VekIView_var& view);

// ---- Steps of it

// Moves one view; it is out of date then.
void TurnView(const VekIView_var& view, const VekMathTransformation& motion);
// The origin of the view and of its dependents. Without an axis system, none is made for that of the model.
void MoveOrigin(const VekIView_var& view, const VekMathPoint& origin,
                const std::vector<VekIView_var>& dependents);
