// Operators that changed since their view was drawn.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekISection);
VEK_HANDLES(VekISpecObject);

// All that may change: the operators of a view, and the lines of its breaks.
VekListValVekISpecObject_var ListChangeable(const VekISpecObject_var& view);
// As numbers: the profile of an operator, its break lines, its box or its volume. They differ where the
// operator does.
VekRawColldouble ReadProfile(const VekISpecObject_var& viewOperator);
// Brings the profile to where the faces stand now that it is tied to. False when there are none.
bool FollowFaces(const VekISpecObject_var& viewOperator);
// New, or its profile, break lines, box or volume are others than when the view was drawn.
bool HasChangedSinceDrawn(const VekISpecObject_var& viewOperator);
// From now on the view shows it as it is.
void KeepAsDrawn(const VekISpecObject_var& viewOperator);
// Whether the cut of a detail is no longer that of the section that it enlarges.
bool AreCutsApart(const VekISection_var& mother, const VekISection_var& section, bool withSight);
