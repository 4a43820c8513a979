// Axis lines, center lines and threads that the user changed wait while the view doesn't show what they stand
// for: a break, a detail or a hidden part took it away.
#pragma once

#include <vector>

#include "platform/drafting/dress_up.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/views.h"

// How it looks, how far it reaches or where it points.
bool IsChangedByUser(VekBaseUnknown* mark);

// Takes a mark of the view's own out of it. It waits when the user changed it and the model still has its
// face, and is deleted otherwise.
void DismissMark(const VekIView_var& view, const VekIDrwDressUp_var& mark);

// Those that wait stand in the view again, as if the last update had left them there. Not those whose file is
// missing: nobody could tell whether the view shows them. Published lines wait for their source.
void RecallMarks(const VekIView_var& view);

// The same for an axis or center line that a 3D source published, or for none. Other elements are never out
// of sight.
void DismissPublishedLine(const VekIView_var& view, const VekIDrwDressUp_var& line);
void RecallPublishedLine(const VekBaseUnknown_var& element);
std::vector<VekIDrwDressUp_var> ListPublishedOutOfSight(const VekIView_var& view);

// Before an update, which removes all that was published for one update only: lines that the user changed
// wait for their source, and are taken over when it publishes them again.
void DismissTemporaryLines(const VekIView_var& view, VekIDftGenSRMgr& symbols);
