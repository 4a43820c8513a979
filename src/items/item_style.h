// What a view's style says of its generated items.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/styles/styles.h"

// The view that holds the item; null when there is none.
VekIView_var VekGetViewOfItem(VekBaseUnknown* item);
// The style that the item's view follows; null when it follows none.
VekIDftGenParamAccess_var VekGetStyleOfItem(const VekIView_var& view, VekBaseUnknown* item);
// True when the style says "Yes"; `read` becomes true when it says anything.
bool VekStyleSaysYes(const VekIDftGenParamAccess_var& style, const char* name, bool& read);
// The symbol in which the view shows 3D points: 0 stands for that of the 3D point itself. `ofStyle` is the
// number that the style names. Fails for a view without generation parameters.
HRESULT VekFindPointSymbol(VekBaseUnknown* item, int& symbol, int& ofStyle);
