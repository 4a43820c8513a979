// All that says how a view is generated from its model is known by one interface.
#include "platform/drafting/operators.h"

class VekEDftGenSpecs : public VekIDftGenSpecs {
  VEK_COMPONENT(VekEDftGenSpecs)
};
VEK_EXTENSION(VekEDftGenSpecs, VekDataExtension, "Projection", "Section", "Detail", "QuickDetail",
              "BrokenLines", "DrwBreakOut", "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekEDftGenSpecs, VekIDftGenSpecs)
