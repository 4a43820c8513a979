// Lines that stand for fillets: they end a little before the edges that they run into, and go with their
// face.
#pragma once

#include "computation/body_record.h"
#include "platform/drafting/generated_items.h"

VEK_HANDLES(VekIHlrView);

// Cuts back the item of such a line, and names what it comes from. False when nothing of it is to be seen: it
// must go then. `edge`: the one that it was made for. `feature`: has the items of all other bodies, among
// which those of the fillet's face are looked for.
bool FinishFilletLine(const VekDrwHLRBodyRecord& record, VekEdge* edge, const VekIDrawItem_var& item,
                      VekIHlrView* feature);
