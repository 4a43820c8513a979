#include "preprocessing/fillet_operator.h"

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "preprocessing/cutting_tool.h"
#include "startup/switches.h"

// Each body has a processor of its own; results are asked for by its position.
class VekDrwFilletOperator : public VekIDftGenOperator {
  VEK_COMPONENT(VekDrwFilletOperator)
 public:
  void Init(const FilletOptions& options) {
    options_ = options;
    processors_.clear();
  }

  HRESULT RemoveOperands() override { return S_OK; }  // an operator works for one set of bodies
  HRESULT AddPolyOperand(VekBaseUnknown*, const VekListPtrVekDrwAdvBody*, const VekMathTransformation*,
                         const VekIContainer_var&) override {
    return E_NOTIMPL;
  }
  HRESULT AddOperand(VekBaseUnknown*, const Bodies* bodies, const Journals*,
                     const VekMathTransformation* placement, const VekIContainer_var&) override;
  HRESULT ComputeOperands() override;
  HRESULT GetOperands(VekListValVekBaseUnknown_var**) override { return E_NOTIMPL; }
  HRESULT GetPolyResults(VekListPtrVekDrwAdvBody**, int) override { return E_FAIL; }
  HRESULT GetResults(Bodies** bodies, Journals** journals, int position) override;
  HRESULT GetGeometries(VekListPtrVekGeometry**, int, int) override { return E_NOTIMPL; }
  HRESULT GetOperandIID(IID&) override { return E_NOTIMPL; }
  HRESULT GetProjectionInfo(int position, VekListValVekBaseUnknown_var& infos) override;

 private:
  VekDrwFilletBodyProcessor* Find(int position) {
    return position <= static_cast<int>(processors_.size()) ? &processors_[position - 1] : nullptr;
  }
  FilletOptions options_;
  std::vector<VekDrwFilletBodyProcessor> processors_;
};
VEK_EXTENSION(VekDrwFilletOperator, VekStandalone, VekNull)

HRESULT VekDrwFilletOperator::AddOperand(VekBaseUnknown*, const Bodies* bodies, const Journals*,
                                         const VekMathTransformation* placement, const VekIContainer_var&) {
  if (!bodies) return E_INVALIDARG;
  FilletOptions options = options_;
  if (placement && options.sight) options.sight = placement->Inverse() * *options.sight;
  const std::size_t before = processors_.size();
  for (VekBody* body : *bodies)
    if (body && body->GetContainer()) processors_.emplace_back(body, options);
  return processors_.size() > before ? S_OK : E_FAIL;
}

// A body without fillets is no failure.
HRESULT VekDrwFilletOperator::ComputeOperands() {
  HRESULT answer = processors_.empty() ? E_FAIL : S_OK;
  for (VekDrwFilletBodyProcessor& processor : processors_)
    if (FAILED(processor.Run())) answer = E_FAIL;
  return answer;
}

HRESULT VekDrwFilletOperator::GetResults(Bodies** bodies, Journals**, int position) {
  if (!bodies || position < 1) return E_INVALIDARG;
  VekDrwFilletBodyProcessor* processor = Find(position);
  if (!processor || !processor->GetResultBody()) return E_FAIL;
  *bodies = new Bodies;
  VekBody* body = nullptr;
  processor->GetResultBody().GiveTo(&body);
  (*bodies)->Append(body);
  return S_OK;
}

HRESULT VekDrwFilletOperator::GetProjectionInfo(int position, VekListValVekBaseUnknown_var& infos) {
  if (position < 1) return E_INVALIDARG;
  VekDrwFilletBodyProcessor* processor = Find(position);
  if (!processor) return E_FAIL;
  infos.Append(VekBaseUnknown_var(processor->GetProjectionInfo()));
  return S_OK;
}

HRESULT VekCreateFilletOperator(int mode, int version, const VekMathDirection* sight,
                                VekIDftGenOperator** made, bool leavesOutEdgeOn) {
  if (!made) return E_INVALIDARG;
  VekHandle<VekDrwFilletOperator> fillets = new VekDrwFilletOperator;
  FilletOptions options{mode, version, {}, leavesOutEdgeOn};
  if (sight) options.sight = *sight;
  fillets->Init(options);
  return VekIDftGenOperator_var(fillets).GiveTo(made);
}

// ---- In a view ----

// In some versions the view says it itself, once for all.
static bool LeavesOutEdgeOn(const VekIView_var& view, int version) {
  constexpr int kAsked = 5020003, kAlways = 5021000, kNeverAgain = 6000000, kAlwaysAgain = 6210000;
  if (version < kAsked || version >= kAlways)
    return version >= kAlwaysAgain || (version >= kAlways && version < kNeverAgain);
  VekIDrwResult_var result = view;
  const VekFields feature(result ? result->GetViewFeature() : VekISpecObject_var());
  constexpr const char* kName = "IsFilletAlgoApplicable";
  if (!feature.Has(kName) && Switch::DRW_OLD_POE_MODE) feature.SetInteger(kName, 1);
  return feature.GetInteger(kName) != 0;
}

void AddFilletLines(const VekIView_var& view, const ViewRequest& request, VekDocumentInstance& instance) {
  const bool isAsked =
      request.fillets >= VekFilletSymbolic && request.fillets <= VekFilletProjectedOriginalEdges;
  if (!isAsked || SUCCEEDED(VekDftGenToolbox::GetRCPViewMode(view))) return;
  const int mode = Switch::DRW_FILLET_K1 ? VekFilletProjectedOriginalEdges : request.fillets;
  const VekMathDirection sight = request.plane.GetNormal();
  const bool leavesOutEdgeOn = LeavesOutEdgeOn(view, request.version);
  SolidRecords solids = instance.GetSolids();
  for (const auto& solid : instance.GetSolids()) {
    using Solid = VekDrwSolStruct;
    if (!solid || !solid->Body ||
        (solid->BodyClass != Solid::kOrdinary && solid->BodyClass != Solid::kTemporary))
      continue;
    VekIDftGenOperator_var fillets;
    VekCreateFilletOperator(mode, request.version, &sight, fillets.Receive(), leavesOutEdgeOn);
    VekListPtrVekBody bodies;
    bodies.Append(solid->Body);
    const VekMathTransformation placement = instance.GetPlacementOf(*solid);
    VekListPtrVekBody* answer = nullptr;
    VekListValVekBaseUnknown_var infos;
    if (FAILED(fillets->AddOperand(nullptr, &bodies, nullptr, &placement, nullptr)) ||
        FAILED(fillets->ComputeOperands()) || FAILED(fillets->GetResults(&answer, nullptr, 1)))
      continue;
    const std::unique_ptr<VekListPtrVekBody> results(answer);
    VekBody_var lines;
    *lines.Receive() = (*results)[1];
    const auto owner = std::make_shared<CuttingTool>(lines->GetContainer());
    owner->Own(lines);
    if (!lines->GetNbCells() || FAILED(fillets->GetProjectionInfo(1, infos))) continue;
    auto record = std::make_shared<Solid>(*solid);
    record->State = 1;
    record->Body = lines;
    record->ProvenanceObject = infos[1];
    record->Tools.push_back(owner);
    solids.push_back(record);
  }
  instance.SetSolids(std::move(solids));
}
