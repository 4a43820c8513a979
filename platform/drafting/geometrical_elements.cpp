// What a part shows as a body of its own: a solid, or an element of a set.
#include "platform/drafting/elements.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/part/requests.h"

class VekPrtGeometricalElement : public VekIGeometricalElement {
  VEK_COMPONENT(VekPrtGeometricalElement)
 public:
  VekBody_var GetBody() override {
    const VekISpecObject_var feature = GetImpl(0);
    VekIMmiDftGenRequestOperator_var bodies;
    VekBody_var body;
    if (VekIMechanicalTool_var(feature) || VekIGSMTool_var(feature->GetFather()))
      if (SUCCEEDED(VekIMmiDftGenRequestOperatorFactory::CreateVekIMmiDftGenRequestOperator(
              feature, bodies.Receive())))
        bodies->GetBodyOfElement(feature, body);
    return body;
  }
};
VEK_EXTENSION(VekPrtGeometricalElement, VekCodeExtension, "MechanicalTool", "ShapeFeature")
VEK_ANSWERS(VekPrtGeometricalElement, VekIGeometricalElement)
