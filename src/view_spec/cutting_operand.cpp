#include "view_spec/cutting_operand.h"

#include <string>

#include "platform/drafting/views.h"
#include "platform/older_models/older_models.h"
#include "platform/sketch/sketches.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDftGenCuttingOperandAdpt, VekStandalone, VekNull)

static void Say(const std::string& text) {
  if (Trace::GEN_DRW_RSLT.IsActive())
    Trace::GEN_DRW_RSLT.TraPutLN(
        ("VekDftGenCuttingOperandAdpt::Compute /////////////////BOX3D: " + text).c_str());
}

HRESULT VekDftGenCuttingOperandAdpt::Compute() {
  Say("Beginning, nb bodies = " + std::to_string(operands_.size()));
  ForgetResults();
  cuts_.clear();
  computed_ = true;
  HRESULT rc = S_OK;
  if (operands_.empty()) {
    if (!polyBodies_.empty()) rc = ComputePolyhedral();
  } else {
    rc = ComputeExact();
    if (results_.size() != operands_.size()) {  // nobody could tell which result is whose
      results_.clear();
      if (SUCCEEDED(rc)) rc = E_UNEXPECTED;
    }
  }
  Say("End");
  return rc;
}

// ---- What it is to cut ----

static void Add(VekMathBox& all, const VekMathBox& box, const VekMathTransformation& placement) {
  if (box.IsEmpty()) return;
  for (int i = 0; i < 8; ++i) all.AddPoint(placement * box.GetCorner(i));
}

VekMathBox VekDftGenCuttingOperandAdpt::GetBoxOfBodies() const {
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
VekMathBox VekDftGenCuttingOperandAdpt::GetBoxOfPolyBodies() const {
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

// ---- Exact bodies ----

HRESULT VekDftGenCuttingOperandAdpt::ComputeExact() {
  if (!GetOperator()) return E_UNEXPECTED;
  if (IsSwitchedOff()) {
    for (const Operand& operand : operands_) results_.push_back(operand.body);
    return S_FALSE;
  }
  const VekGeoFactory_var factory = GetFactory();
  if (!factory) return E_FAIL;
  HRESULT answer = S_OK;
  shape_ = GetShape(GetBoxOfBodies(), answer);
  if (!shape_) {
    if (answer == S_FALSE) results_.resize(operands_.size());
    return answer;
  }
  BodyCutter cutter;
  for (const Operand& operand : operands_) {
    if (!operand.journal) continue;
    auto solid = std::make_shared<VekDrwSolStruct>();
    solid->Body = operand.body;
    solid->JournalList = *operand.journal;
    const BodyCutter::Record cut = cutter.Cut(solid, factory, transformation_, *shape_, ViewRegion::kInside);
    results_.push_back(cut ? cut->Body : VekBody_var());
    if (!cut) continue;
    *operand.journal = *cut->JournalList;
    VekListPtrVekGeometry walls;
    if (NamesFaces())
      for (const auto& tool : cut->Tools)
        for (const VekDrwFacStruct& wall : tool->GetFaces()) walls.Append(wall.Face);
    AddToolGeometry(walls, *operand.journal);
    cuts_.push_back(cut);
  }
  return S_OK;
}

// ---- Meshes ----

HRESULT VekDftGenCuttingOperandAdpt::ComputePolyhedral() {
  VekISpecObject_var feature = GetOperator();
  if (!feature) return E_UNEXPECTED;
  if (IsSwitchedOff()) {
    polyResults_ = polyBodies_;
    return S_FALSE;
  }
  HRESULT answer = S_OK;
  shape_ = GetShape(GetBoxOfPolyBodies(), answer);
  const VekGeoFactory_var factory = GetDrawingFactory(feature->GetFather());
  if (!shape_ || !factory) return FAILED(answer) ? answer : E_FAIL;
  BodyCutter cutter;
  for (const VekDrwAdvBody_var& body : polyBodies_)
    if (VekDrwAdvBody_var cut = Cut(*body, factory, cutter)) polyResults_.push_back(cut);
  return S_OK;
}

// One that cannot be cut comes back as a holder without mesh: whoever knows its name tells the user.
VekDrwAdvBody_var VekDftGenCuttingOperandAdpt::Cut(VekDrwAdvBody& body, const VekGeoFactory_var& factory,
                                                   BodyCutter& cutter) {
  auto* holder = VekSysDynamicCast<VekDrwPolyBody>(body.GetBody());
  if (!holder || !holder->GetPolyBody()) return nullptr;
  auto solid = std::make_shared<VekDrwSolStruct>();
  solid->PolyBody = holder;
  solid->PolyJournal = VekSysDynamicCast<VekDrwPolyBodyJournal>(body.GetJournal());
  try {
    solid =
        cutter.Cut(solid, factory, transformation_ * *body.GetTransformation(), *shape_, ViewRegion::kInside);
  } catch (const VekErrorPtr<VekDrwCutError>&) {
    solid->PolyBody = new VekDrwPolyBody(nullptr, holder->GetTag());
  }
  if (!solid) return nullptr;
  cuts_.push_back(solid);
  VekDrwAdvBody_var cut = new VekDrwAdvBody(solid->PolyBody, solid->PolyJournal, *body.GetTransformation());
  cut->SetTools(solid->Tools);
  return cut;
}
