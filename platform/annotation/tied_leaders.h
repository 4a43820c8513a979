// Leaders whose tip lies on a generated edge, and goes with it. Inside this service only.
#pragma once

#include "platform/runtime/components.h"

VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);

namespace vek {

// The tip comes to lie on the edge, where that is nearest to it.
HRESULT TieLeader(const VekIView_var& view, const VekISpecObject_var& leader, const VekIDrawItem_var& edge);
void UntieLeader(const VekISpecObject_var& leader);
bool HasTie(const VekISpecObject_var& leader);
// Whether the last update found the edge. One that is gone may come back.
bool IsTiedToEdge(const VekISpecObject_var& leader);

// At the end of an update: brings the texts of the view to where their edges are now.
void FollowEdges(const VekIView_var& view);

}  // namespace vek
