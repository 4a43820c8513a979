// Bodies cut by a section, for whoever asks its operator. Views cut theirs in their own update.
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "platform/visualisation/renders.h"
#include "preprocessing/body_cutter.h"
#include "preprocessing/part_instance.h"
#include "preprocessing/section_tools.h"
#include "preprocessing/topological_services.h"
#include "startup/switches.h"

// Cuts a set of bodies by the section it extends. AddOperand replaces whatever was held with new
// bodies and one placement, ComputeOperands turns operands_ into results_ through a cutting rule
// and a BodyCutter, and GetResults lends out what it finds there. They have to be called in that
// order, for GetResults computes nothing itself.
class VekEDftGenSectionOperator : public VekIDftGenOperator {
  VEK_COMPONENT(VekEDftGenSectionOperator)
 public:
  HRESULT RemoveOperands() override;
  // One set of bodies at a time, and no meshes.
  HRESULT AddPolyOperand(VekBaseUnknown*, const VekListPtrVekDrwAdvBody*, const VekMathTransformation*,
                         const VekIContainer_var&) override {
    return E_NOTIMPL;
  }
  HRESULT AddOperand(VekBaseUnknown*, const Bodies* bodies, const Journals* journals,
                     const VekMathTransformation* placement, const VekIContainer_var&) override;
  // Whether something is left of the last body.
  HRESULT ComputeOperands() override;
  HRESULT GetOperands(VekListValVekBaseUnknown_var**) override { return E_NOTIMPL; }
  HRESULT GetPolyResults(VekListPtrVekDrwAdvBody**, int) override { return E_FAIL; }
  // Bodies and journals stay the operator's.
  HRESULT GetResults(Bodies** bodies, Journals** journals, int) override;
  HRESULT GetGeometries(VekListPtrVekGeometry**, int, int) override { return E_NOTIMPL; }
  HRESULT GetOperandIID(IID&) override { return E_NOTIMPL; }
  HRESULT GetProjectionInfo(int, VekListValVekBaseUnknown_var&) override { return E_FAIL; }

 private:
  void Clean();
  std::unique_ptr<CuttingRule> MakeRule(const VekMathBox& model);
  void ShowForDebugging() const;

  // A result can be the very record of its operand, since the cutter gives back a body that the
  // cut does not reach.
  SolidRecords operands_, results_;
  VekMathTransformation placement_;
};
VEK_EXTENSION(VekEDftGenSectionOperator, VekDataExtension, "Section")
VEK_ANSWERS(VekEDftGenSectionOperator, VekIDftGenOperator)

void VekEDftGenSectionOperator::Clean() {
  operands_.clear();
  results_.clear();
  // Without this, an AddOperand that is given no placement would go on with the one of the set
  // before.
  placement_ = {};
}
HRESULT VekEDftGenSectionOperator::RemoveOperands() {
  Clean();
  // The operands are gone either way; the answer only tells whether the extended object is a
  // section.
  return VekISection_var(GetImpl(0)) ? S_OK : E_FAIL;
}

// A null list is refused before anything is cleared, so the earlier operands survive it. An empty
// list, or 3 bodies with 2 journals, is refused after clearing and leaves the operator empty.
HRESULT VekEDftGenSectionOperator::AddOperand(VekBaseUnknown*, const Bodies* bodies, const Journals* journals,
                                              const VekMathTransformation* placement,
                                              const VekIContainer_var&) {
  if (!bodies) return E_INVALIDARG;
  Clean();
  if (!bodies->Size() || (journals && journals->Size() != bodies->Size())) return E_INVALIDARG;
  // The lists count from 1. Null bodies are passed over, so positions in operands_ may differ from
  // those in the caller's list.
  for (int i = 1; i <= bodies->Size(); ++i) {
    if (!(*bodies)[i]) continue;
    auto& operand = operands_.emplace_back(std::make_shared<VekDrwSolStruct>());
    operand->Body = operand->RetrievedBody = (*bodies)[i];
    if (journals && (*journals)[i]) operand->JournalList = *(*journals)[i];
  }
  if (placement) placement_ = *placement;
  return S_OK;
}

// Null when the profile has no length, which ComputeOperands reports as a failure.
std::unique_ptr<CuttingRule> VekEDftGenSectionOperator::MakeRule(const VekMathBox& model) {
  const VekISection_var section = GetImpl(0);
  const int version = ReadGenerationVersion(VekISpecObject_var(section)->GetFather());
  SectionProfile profile = ReadSectionProfile(section);
  if (!HasLength(profile)) return nullptr;
  if (profile.type == VekSectionFacesOnly)
    return std::make_unique<VekDrwSectionCutOperator>(std::move(profile), model, version);
  return std::make_unique<VekSectionPartTools>(std::move(profile), model, version);
}

HRESULT VekEDftGenSectionOperator::ComputeOperands() {
  results_.clear();
  VekMathBox model;
  for (const auto& operand : operands_) {
    const VekMathBox box = GetBoxOf(*operand);
    // All eight corners are needed once the placement turns the box. A unit square turned by 45
    // degrees is about 1.41 wide, but its corners (0,0) and (1,1) alone would give a width of 0.
    for (int i = 0; i < 8 && !box.IsEmpty(); ++i) model.AddPoint(placement_ * box.GetCorner(i));
  }
  const std::unique_ptr<CuttingRule> rule = operands_.empty() ? nullptr : MakeRule(model);
  if (!rule) return E_FAIL;
  VekPartInstance instance(nullptr, nullptr, &placement_);
  instance.SetSolids(operands_);
  BodyCutter cutter;
  HRESULT answer = E_FAIL;
  for (const auto& operand : operands_) {
    // Each body starts as a failure again. If the first of two leaves something and the last
    // nothing, the answer is E_FAIL, though results_ keeps the first.
    answer = E_FAIL;
    for (const CuttingRule::Cut& cut : rule->GetCuts(instance, *operand))
      if (auto result =
              cutter.Cut(operand, operand->Body->GetContainer(), placement_, *cut.shape, cut.stays)) {
        results_.push_back(result);
        answer = S_OK;
      }
  }
  return answer;
}

// The new lists go to the caller, while their entries point into results_ and last no longer than
// it does. With no results the caller's pointers are left untouched.
HRESULT VekEDftGenSectionOperator::GetResults(Bodies** bodies, Journals** journals, int) {
  if (!bodies) return E_INVALIDARG;
  if (!results_.empty()) {
    *bodies = new Bodies;
    if (journals) *journals = new Journals;
    for (const auto& result : results_) {
      // A missing journal becomes an empty one, so that bodies and journals match one to one.
      if (!result->JournalList) result->JournalList.emplace();
      (*bodies)->Append(result->Body);
      if (journals) (*journals)->Append(&*result->JournalList);
    }
  }
  if (Switch::DRW_GEN_VISUAL_DEBUG) ShowForDebugging();
  return results_.empty() ? E_FAIL : S_OK;
}

// A window that shows what came in, in blue, and what went out, in red.
void VekEDftGenSectionOperator::ShowForDebugging() const {
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  auto add = [&](const SolidRecords& records, const char* name, unsigned red, unsigned blue) {
    VekVisPropertiesValues color;
    color.SetColor(red, 0, blue);
    for (const auto& record : records)
      VekCreateHptFromBody(record->Body, *bag, {&placement_, &color, {name}});
  };
  add(operands_, "Input body", 0, 255);
  add(results_, "Result body", 255, 0);
  Vek3DNavigationViewer().ShowBag(bag);
  bag->Destroy();
}
