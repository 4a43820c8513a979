// The axis system of a view: where in space the origin of its plane lies.
#pragma once

#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/math/basics.h"

// Whether the link leads to a 3D axis system, or to what cannot be looked at now.
bool MayLeadToAxes(VekIDftLinkableObject& link);
// The operators of the view follow it from now on.
HRESULT GiveAxisSystem(const VekISpecObject_var& view, const VekISpecObject_var& axisSystem);
// Types the origin in, which follows no 3D axis system any more. A view without axis system gets a new one;
// null when it can have none.
VekISpecObject_var SetAxisSystemOrigin(const VekIView_var& view, const VekMathPoint& origin);
