// Takes back a line that was made already.
#pragma once

#include "platform/drafting/generated_items.h"

// Out of its view, which tells nobody: for the user it was never there.
void RemoveItem(const VekIDrawItem_var& item);
