// Elements that 3D sources published for a view, among all others that stand there.
#pragma once

#include "platform/drafting/views.h"

// Removes one with what the view remembers of it, unless that has recorded what the user did: its source may
// ask.
void RemovePublished(const VekIView_var& view, VekBaseUnknown* element);

// Whether its source publishes it once, and not with each update.
bool LivesAsLongAsItsSource(const VekIView_var& view, VekBaseUnknown* element);

// Published axis and center lines take the place of those that the view drew there by itself. Only those
// count that changed after this stamp of the view.
void ReplaceOwnLines(const VekIView_var& view, int stamp);
