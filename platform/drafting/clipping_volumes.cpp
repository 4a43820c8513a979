// Any solid body of a part can clip a view.
#include "platform/drafting/operators.h"
#include "platform/geometry/operators.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"

class VekEClippingBody : public VekIDftGen3DClipping3DGeometry {
  VEK_COMPONENT(VekEClippingBody)
 public:
  HRESULT GetBody(VekBody** out) override {
    VekIMechanicalTool_var tool = GetImpl(0);
    VekIShapeFeatureBody_var shape = tool ? tool->GetLastShape() : VekISpecObject_var();
    VekListValVekBody_var bodies;
    if (!shape || FAILED(shape->GetBodies(bodies)) || !bodies.Size()) return E_FAIL;
    VekGeoFactory_var factory = bodies[1]->GetContainer();
    // Whoever clips moves the volume, and removes it when it is done.
    VekCloneManager copier(factory, 100);
    copier.Add(bodies[1]);
    copier.Run();
    VekBody_var copy = copier.ReadImage(bodies[1]);
    return copy ? copy.GiveTo(out) : E_FAIL;
  }
};
VEK_EXTENSION(VekEClippingBody, VekCodeExtension, "MechanicalTool")
VEK_ANSWERS(VekEClippingBody, VekIDftGen3DClipping3DGeometry)
