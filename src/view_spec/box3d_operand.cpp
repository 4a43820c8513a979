// Cuts bodies by the 3D box of their view, and remembers which faces the box made.
#include <string>

#include "interfaces/view_operators.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/older_models/older_models.h"
#include "platform/sketch/sketches.h"
#include "preprocessing/body_cutter.h"
#include "preprocessing/cutting_prism.h"
#include "startup/traces.h"
#include "view_spec/operand.h"

namespace {

void Say(const std::string& text) {
  if (Trace::GEN_DRW_RSLT.IsActive())
    Trace::GEN_DRW_RSLT.TraPutLN(
        ("VekDftGenBox3DOperandAdpt::Compute /////////////////BOX3D: " + text).c_str());
}

void Add(VekMathBox& all, const VekMathBox& box, const VekMathTransformation& placement) {
  if (box.IsEmpty()) return;
  for (int i = 0; i < 8; ++i) all.AddPoint(placement * box.GetCorner(i));
}

}  // namespace

class VekDftGenBox3DOperandAdpt : public VekDftGenOperandAdpt {
  VEK_COMPONENT(VekDftGenBox3DOperandAdpt, VekDftGenOperandAdpt)
 public:
  HRESULT Compute() override;

 private:
  HRESULT ComputeExact(VekIDftGenBox3D& box);
  HRESULT ComputePolyhedral(VekIDftGenBox3D& box);
  bool IsSwitchedOff(VekIDftGenBox3D& box);
  VekMathBox BoxOfBodies() const;
  VekMathBox BoxOfPolyBodies() const;
  // Null, with S_FALSE, when nothing is there to fit the box to.
  std::unique_ptr<CuttingPrism> GetCuboid(VekIDftGenBox3D& box, const VekMathBox& bodies,
                                          HRESULT& answer) const;
  VekDrwAdvBody_var Cut(VekDrwAdvBody& body, const VekGeoFactory_var& factory, const CuttingShape& cuboid,
                        BodyCutter& cutter);

  std::vector<BodyCutter::Record> cuts_;  // the tools that made the results live with them
};
VEK_EXTENSION(VekDftGenBox3DOperandAdpt, VekStandalone, VekNull)

class VekDftGenBox3DOperandExt : public VekDftGenBox3DOperandAdpt {
  VEK_COMPONENT(VekDftGenBox3DOperandExt, VekDftGenBox3DOperandAdpt)
};
VEK_EXTENSION(VekDftGenBox3DOperandExt, VekDataExtension, "VekDftGenOperandImpl")
VEK_ANSWERS(VekDftGenBox3DOperandExt, VekIDftGenBox3DOperand)

HRESULT VekDftGenBox3DOperandAdpt::Compute() {
  Say("Beginning, nb bodies = " + std::to_string(operands_.size()));
  ForgetResults();
  cuts_.clear();
  computed_ = true;
  VekIDftGenBox3D_var box = GetOperator();
  HRESULT rc = S_OK;
  if (operands_.empty()) {
    if (box && !polyBodies_.empty()) rc = ComputePolyhedral(*box);
  } else {
    if (box) rc = ComputeExact(*box);
    if (results_.size() != operands_.size()) {  // nobody could tell which result is whose
      results_.clear();
      rc = E_UNEXPECTED;
    }
  }
  Say("End");
  return rc;
}

bool VekDftGenBox3DOperandAdpt::IsSwitchedOff(VekIDftGenBox3D& box) {
  int type = 0, mode = 0;
  box.GetClippingTypeAndMode(type, mode);
  return !IsComputationEnabled() || mode == 1;
}

// ---- The cuboid ----

VekMathBox VekDftGenBox3DOperandAdpt::BoxOfBodies() const {
  VekMathBox all;
  for (const Operand& operand : operands_) {
    if (!operand.body) continue;
    VekMathTransformation placement;
    if (VekIK1ElementThroughDitto_var ditto = operand.body) ditto->GetTransformation(placement);
    VekMathBox box;
    operand.body->GetBoundingBox(box);
    Add(all, box, transformation_ * placement);
  }
  return all;
}
VekMathBox VekDftGenBox3DOperandAdpt::BoxOfPolyBodies() const {
  VekMathBox all;
  for (const VekDrwAdvBody_var& body : polyBodies_) {
    VekIPolyBodyHolder_var holder = body->GetBody();
    VekMathBox box;
    if (holder && holder->GetPolyBody() &&
        SUCCEEDED(VekPolyGetBoundingBox(holder->GetPolyBody(), nullptr, box)))
      Add(all, box, transformation_ * *body->GetTransformation());
  }
  return all;
}

std::unique_ptr<CuttingPrism> VekDftGenBox3DOperandAdpt::GetCuboid(VekIDftGenBox3D& box,
                                                                   const VekMathBox& bodies,
                                                                   HRESULT& answer) const {
  int type = 0, mode = 0;
  box.GetClippingTypeAndMode(type, mode);
  VekMathPoint corner, alongI, alongJ, alongK;
  if (type == 1 || type == 2) {
    VekIDftInternalGenBox3D_var fitted = VekBaseUnknown_var(box.GetImpl(0));
    VekMathBox around = bodies;
    answer = S_FALSE;
    if (!fitted || around.IsEmpty()) return nullptr;
    answer = fitted->FitCuboidToBox(corner, alongI, alongJ, alongK, around);
  } else {
    answer = box.GetCuboidPoints(&corner, &alongI, &alongJ, &alongK, 0);
  }
  if (FAILED(answer)) return nullptr;
  const VekMathVector i = alongI - corner, j = alongJ - corner, height = alongK - corner;
  auto cuboid =
      std::make_unique<CuttingPrism>(std::vector{corner, corner + i, corner + i + j, corner + j}, height);
  VekDrwFacStruct wall;
  wall.Kind = kFaceOfBox;
  for (int side = 0; side < 4; ++side) cuboid->SetSide(side, wall);
  cuboid->SetLimits({VekMathPlane(corner, i, j), wall}, {VekMathPlane(corner + height, i, j), wall});
  return cuboid;
}

// ---- Exact bodies ----

HRESULT VekDftGenBox3DOperandAdpt::ComputeExact(VekIDftGenBox3D& box) {
  if (IsSwitchedOff(box)) {
    for (const Operand& operand : operands_) results_.push_back(operand.body);
    return S_FALSE;
  }
  const VekGeoFactory_var factory = GetFactory();
  if (!factory) return E_FAIL;
  HRESULT answer = S_OK;
  const std::unique_ptr<CuttingPrism> cuboid = GetCuboid(box, BoxOfBodies(), answer);
  if (!cuboid) {
    if (answer == S_FALSE) results_.resize(operands_.size());
    return answer;
  }
  BodyCutter cutter;
  for (const Operand& operand : operands_) {
    if (!operand.journal) continue;
    auto solid = std::make_shared<VekDrwSolStruct>();
    solid->Body = operand.body;
    solid->JournalList = *operand.journal;
    const BodyCutter::Record cut = cutter.Cut(solid, factory, transformation_, *cuboid, ViewRegion::kInside);
    results_.push_back(cut ? cut->Body : VekBody_var());
    if (!cut) continue;
    *operand.journal = *cut->JournalList;
    VekListPtrVekGeometry walls;
    for (const auto& tool : cut->Tools)
      for (const VekDrwFacStruct& wall : tool->GetFaces()) walls.Append(wall.Face);
    AddToolGeometry(walls, *operand.journal);
    cuts_.push_back(cut);
  }
  return S_OK;
}

// ---- Polyhedral bodies ----

HRESULT VekDftGenBox3DOperandAdpt::ComputePolyhedral(VekIDftGenBox3D& box) {
  if (IsSwitchedOff(box)) {
    polyResults_ = polyBodies_;
    return S_FALSE;
  }
  HRESULT answer = S_OK;
  const std::unique_ptr<CuttingPrism> cuboid = GetCuboid(box, BoxOfPolyBodies(), answer);
  VekISpecObject_var feature = GetOperator();
  const VekGeoFactory_var factory = GetDrawingFactory(feature ? feature->GetFather() : VekISpecObject_var());
  if (!cuboid || !factory) return FAILED(answer) ? answer : E_FAIL;
  BodyCutter cutter;
  for (const VekDrwAdvBody_var& body : polyBodies_)
    if (VekDrwAdvBody_var cut = Cut(*body, factory, *cuboid, cutter)) polyResults_.push_back(cut);
  return S_OK;
}

// One that cannot be cut comes back as a holder without mesh: whoever knows its name tells the user.
VekDrwAdvBody_var VekDftGenBox3DOperandAdpt::Cut(VekDrwAdvBody& body, const VekGeoFactory_var& factory,
                                                 const CuttingShape& cuboid, BodyCutter& cutter) {
  auto* holder = VekSysDynamicCast<VekDrwPolyBody>(body.GetBody());
  if (!holder || !holder->GetPolyBody()) return nullptr;
  auto solid = std::make_shared<VekDrwSolStruct>();
  solid->PolyBody = holder;
  solid->PolyJournal = VekSysDynamicCast<VekDrwPolyBodyJournal>(body.GetJournal());
  try {
    solid =
        cutter.Cut(solid, factory, transformation_ * *body.GetTransformation(), cuboid, ViewRegion::kInside);
  } catch (const VekErrorPtr<VekDrwCutError>&) {
    solid->PolyBody = new VekDrwPolyBody(nullptr, holder->GetTag());
  }
  if (!solid) return nullptr;
  cuts_.push_back(solid);
  VekDrwAdvBody_var cut = new VekDrwAdvBody(solid->PolyBody, solid->PolyJournal, *body.GetTransformation());
  cut->SetTools(solid->Tools);
  return cut;
}
