// Cuts bodies by the 3D clipping of their view, and remembers which faces the volume made.
#include "interfaces/view_request.h"
#include "platform/drafting/views.h"
#include "view_spec/clipping3d.h"
#include "view_spec/cutting_operand.h"

class VekDftGen3DClippingOperandAdpt : public VekDftGenCuttingOperandAdpt {
  VEK_COMPONENT(VekDftGen3DClippingOperandAdpt, VekDftGenCuttingOperandAdpt)
 protected:
  std::shared_ptr<const CuttingShape> GetShape(const VekMathBox&, HRESULT& answer) override {
    const VekIDftGen3DClipping_var clipping = GetOperator();
    auto* feature = VekSysDynamicCast<VekEDftGen3DClipping>(clipping ? clipping->GetImpl(1) : nullptr);
    answer = E_UNEXPECTED;
    return feature ? feature->GetVolume(answer) : nullptr;
  }
  bool NamesFaces() override {
    constexpr int kLastWithout = 6424000;
    return ReadGenerationVersion(VekISpecObject_var(GetOperator())->GetFather()) > kLastWithout;
  }
};
VEK_EXTENSION(VekDftGen3DClippingOperandAdpt, VekStandalone, VekNull)

class VekDftGen3DClippingOperandExt : public VekDftGen3DClippingOperandAdpt,
                                      public virtual VekIDftGen3DClippingOperand {
  VEK_COMPONENT(VekDftGen3DClippingOperandExt, VekDftGen3DClippingOperandAdpt)
};
VEK_EXTENSION(VekDftGen3DClippingOperandExt, VekDataExtension, "VekDftGenOperandImpl")
VEK_ANSWERS(VekDftGen3DClippingOperandExt, VekIDftGen3DClippingOperand)
