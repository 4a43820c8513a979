// Operators and marks are put into the hands of their view, also when they are pasted.
#include "platform/drafting/adapters.h"
#include "platform/drafting/elements.h"

// Callouts differ from the operators below only in the owner interface they name; the adapter does
// the rest. A new kind of callout must be added to the list of the extension to be covered.
class VekEDftGenCalloutAggrObject : public VekEDftAggrObjectAdapter {
  VEK_COMPONENT(VekEDftGenCalloutAggrObject, VekEDftAggrObjectAdapter)
 protected:
  IID GetOwnerIID() override { return VekIDftGenCalloutOwner::ClassId(); }
};
VEK_EXTENSION(VekEDftGenCalloutAggrObject, VekDataExtension, "DrwSectionCallout", "DrwProjectionCallout",
              "DrwDetailCallout")
VEK_ANSWERS(VekEDftGenCalloutAggrObject, VekIDftAggregatedObject)

class VekEDftGenSpecsAggrObject : public VekEDftAggrObjectAdapter {
  VEK_COMPONENT(VekEDftGenSpecsAggrObject, VekEDftAggrObjectAdapter)
 protected:
  // This is the interface by which operators name their owner. It must differ from that of the
  // callouts, which have an owner interface of their own.
  IID GetOwnerIID() override { return VekIDftGenSpecsOwner::ClassId(); }
};
VEK_EXTENSION(VekEDftGenSpecsAggrObject, VekDataExtension, "Projection", "Section", "Detail", "QuickDetail",
              "BrokenLines", "DrwBreakOut", "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekEDftGenSpecsAggrObject, VekIDftAggregatedObject)
