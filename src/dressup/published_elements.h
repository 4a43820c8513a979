// Elements that 3D sources published for a view, among all others that stand there.
#pragma once

#include "platform/drafting/views.h"

// The element stays, and the view remembers no more whose it is. False, and nothing is forgotten, when it has
// recorded what the user did to the element: the source may ask for that.
bool ForgetPublished(const VekIView_var& view, VekBaseUnknown* element);

// The end of the update doesn't remove the element, although nobody published it again.
void KeepPublished(const VekIView_var& view, VekBaseUnknown* element);

// With what the view remembers of it, if it may forget that.
void RemovePublished(const VekIView_var& view, VekBaseUnknown* element);

// Whether the end of the update leaves it there: its source publishes it once, or has said that it still
// wants it.
bool IsKeptBySource(const VekIView_var& view, VekBaseUnknown* element);

// Published axis and center lines take the place of those that the view drew there by itself. Only those
// count that changed after this stamp of the view.
void ReplaceOwnLines(const VekIView_var& view, int stamp);
