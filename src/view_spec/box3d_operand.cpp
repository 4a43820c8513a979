// Cuts bodies by the 3D box of their view, and remembers which faces the box made.
#include "platform/sketch/sketches.h"
#include "preprocessing/cutting_prism.h"
#include "view_spec/cutting_operand.h"
#include "view_spec/operator_services.h"

class VekDftGenBox3DOperandAdpt : public VekDftGenCuttingOperandAdpt {
  VEK_COMPONENT(VekDftGenBox3DOperandAdpt, VekDftGenCuttingOperandAdpt)
 protected:
  bool IsSwitchedOff() override;
  std::shared_ptr<const CuttingShape> GetShape(const VekMathBox& bodies, HRESULT& answer) override;
};
VEK_EXTENSION(VekDftGenBox3DOperandAdpt, VekStandalone, VekNull)

class VekDftGenBox3DOperandExt : public VekDftGenBox3DOperandAdpt {
  VEK_COMPONENT(VekDftGenBox3DOperandExt, VekDftGenBox3DOperandAdpt)
};
VEK_EXTENSION(VekDftGenBox3DOperandExt, VekDataExtension, "VekDftGenOperandImpl")
VEK_ANSWERS(VekDftGenBox3DOperandExt, VekIDftGenBox3DOperand)

bool VekDftGenBox3DOperandAdpt::IsSwitchedOff() {
  int type = 0, mode = 0;
  if (VekIDftGenBox3D_var box = GetOperator()) box->GetClippingTypeAndMode(type, mode);
  // Without a box as operator the mode stays 0, and only the computation setting decides.
  return !IsComputationEnabled() || mode == 1;
}

std::shared_ptr<const CuttingShape> VekDftGenBox3DOperandAdpt::GetShape(const VekMathBox& bodies,
                                                                        HRESULT& answer) {
  VekMathPoint corner, ends[3];
  answer = VekDftGenOperatorServices::GetCuboid(GetOperator(), bodies, corner, ends);
  // S_FALSE gives no shape either; the caller learns from the answer which case it was.
  if (answer != S_OK) return nullptr;
  const VekMathVector i = ends[0] - corner, j = ends[1] - corner, height = ends[2] - corner;
  // The base points go round in order, so that each neighbouring pair forms an edge; the four
  // edges match the four sides marked below.
  auto cuboid =
      std::make_shared<CuttingPrism>(std::vector{corner, corner + i, corner + i + j, corner + j}, height);
  VekDrwFacStruct wall;
  wall.Maker = FaceMaker::kBox;
  for (int side = 0; side < 4; ++side) cuboid->SetSide(side, wall);
  // The two ends carry the same mark as the sides, so all six faces can be told as made by the
  // box. The upper plane is the base plane moved by the height, which may run against i ^ j.
  cuboid->SetLimits({VekMathPlane(corner, i, j), wall}, {VekMathPlane(corner + height, i, j), wall});
  return cuboid;
}
