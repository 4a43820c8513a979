// The 3D clipping of a view: a closed volume of the model, outside of which nothing is drawn.
#pragma once

#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "view_spec/clipping_volume.h"
#include "view_spec/operand.h"

class VekEDftGen3DClipping : public VekDftGenOperatorAdpt,
                             public VekIDftGen3DClipping,
                             public VekIDftExternalLinkForOpen {
  VEK_COMPONENT(VekEDftGen3DClipping, VekDftGenOperatorAdpt)
 public:
  HRESULT RemoveOperands() override;
  HRESULT ComputeClipTool(const VekIContainer_var& target, const VekMathTransformation* transformation,
                          VekBody** tool, VekZulJournalList* journal) override;
  HRESULT SetClippingObject(VekBaseUnknown* object) override;
  HRESULT GetClippingObject(VekIDftLinkableObject_var& object) override;
  HRESULT SetClippingType(int type) override;
  HRESULT GetClippingType(int& type) override;
  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override;

  // Read once for all operands.
  std::shared_ptr<const ClippingVolume> GetVolume(HRESULT& answer);

 private:
  const IID& GetOperandInterfaceID() override { return VekIDftGen3DClippingOperand::ClassId(); }
  Operand AskForOperand(VekBaseUnknown* object) override {
    const VekIDftGen3DClippingOperand_var operand = object;
    VekIDftGenBox3DOperand* base = operand;
    return base;
  }
  VekFields Fields() { return VekFields(GetImpl(0)); }
  // Where the volume comes from, and the way from there into the space of the view. Null when nowhere.
  VekBaseUnknown_var FindGeometry(VekMathTransformation& placement);

  std::shared_ptr<const ClippingVolume> volume_;
};
