// The mark of the breaks in a view. It has no letters: its lines stand where the view is broken.
#include "operators/callout.h"

class VekDrwBreakViewCallout : public VekDrwCallout, public VekIDrwBreakViewCallout {
  VEK_COMPONENT(VekDrwBreakViewCallout, VekDrwCallout)
};
VEK_EXTENSION(VekDrwBreakViewCallout, VekDataExtension, "DrwBreakCallout")
VEK_ANSWERS(VekDrwBreakViewCallout, VekIDrwBreakViewCallout)
VEK_ANSWERS(VekDrwBreakViewCallout, VekIDrwCallout)
VEK_ANSWERS(VekDrwBreakViewCallout, VekISpecObject)
VEK_ANSWERS(VekDrwBreakViewCallout, LifeCycleObject)
