/*
 * Computes the lines that stand for fillets and adds them to a document as extra solid records.
 * The operator takes its options from Init, makes a processor for each body in AddOperand, runs
 * them in ComputeOperands and then answers by position. FilletLines settles from the view and the
 * request whether and how fillets are drawn, runs one such operator per body and direction of
 * sight, and keeps the answers for bodies that appear again.
 */
#include "preprocessing/fillet_operator.h"

#include <cmath>

#include "interfaces/generated_view.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "startup/switches.h"

// Each body has a processor of its own; results are asked for by its position.
class VekDrwFilletOperator : public VekIDftGenOperator {
  VEK_COMPONENT(VekDrwFilletOperator)
 public:
  // Must come before AddOperand, which hands each processor a copy of the options.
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
  // Positions count from 1. Only the upper bound is tested here, so callers turn away anything
  // below 1 first. The pointer holds until the next AddOperand, which may move the processors.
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
  // The sight is turned into the coordinates of these bodies in a copy, so that options_ stays as
  // it was for the next operands.
  FilletOptions options = options_;
  if (placement && options.sight) options.sight = placement->Inverse() * *options.sight;
  const std::size_t before = processors_.size();
  // Bodies that are null or in no container get no processor, and positions count only the
  // accepted ones: if the second of three is skipped, the third answers at position 2.
  for (VekBody* body : *bodies)
    if (body && body->GetContainer()) processors_.emplace_back(body, options);
  return processors_.size() > before ? S_OK : E_FAIL;
}

// A body without fillets is no failure.
HRESULT VekDrwFilletOperator::ComputeOperands() {
  HRESULT answer = processors_.empty() ? E_FAIL : S_OK;
  // One failure does not stop the others. The answer is then E_FAIL, but results of the remaining
  // bodies can still be asked for.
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
  // The list and the raw pointer in it go to the caller: Draw deletes the list and puts the
  // pointer back into a handle with Receive.
  processor->GetResultBody().GiveTo(&body);
  (*bodies)->Append(body);
  return S_OK;
}

HRESULT VekDrwFilletOperator::GetProjectionInfo(int position, VekListValVekBaseUnknown_var& infos) {
  if (position < 1) return E_INVALIDARG;
  VekDrwFilletBodyProcessor* processor = Find(position);
  if (!processor) return E_FAIL;
  // Appends without clearing, so the caller should pass an empty list if it wants to find the
  // entry at 1.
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
  // Below 5020003 the answer is no, then the view decides up to 5020999. From 5021000 it is yes,
  // from 6000000 no, and from 6210000 yes again.
  constexpr int kAsked = 5020003, kAlways = 5021000, kNeverAgain = 6000000, kAlwaysAgain = 6210000;
  if (version < kAsked || version >= kAlways)
    return version >= kAlwaysAgain || (version >= kAlways && version < kNeverAgain);
  const VekFields feature(FindViewFeature(view));
  constexpr const char* kName = "IsFilletAlgoApplicable";
  // This writes into the view, so the answer stays with it after the switch is turned off.
  if (!feature.Has(kName) && Switch::DRW_OLD_POE_MODE) feature.SetInteger(kName, 1);
  return feature.GetInteger(kName) != 0;
}

FilletLines::FilletLines(const VekIView_var& view, const ViewRequest& request)
    : mode_(request.fillets), version_(request.version), sight_(request.plane.GetNormal()) {
  const bool isAsked = mode_ >= VekFilletSymbolic && mode_ <= VekFilletProjectedOriginalEdges;
  // Views for which GetRCPViewMode succeeds get no fillets, whatever the request says.
  if (!isAsked || SUCCEEDED(VekDftGenToolbox::GetRCPViewMode(view))) mode_ = VekFilletNone;
  if (mode_ == VekFilletNone) return;
  // Stands after the exit above, so the switch changes the kind of fillets but cannot turn them
  // on.
  if (Switch::DRW_FILLET_K1) mode_ = VekFilletProjectedOriginalEdges;
  leavesOutEdgeOn_ = LeavesOutEdgeOn(view, version_);
}

void FilletLines::AddTo(VekDocumentInstance& instance) {
  using Solid = VekDrwSolStruct;
  if (mode_ == VekFilletNone) return;
  // New records go into a copy, since the loop runs over the instance's own list; this also keeps
  // them from being visited themselves.
  SolidRecords solids = instance.GetSolids();
  for (const auto& solid : instance.GetSolids()) {
    if (!solid || !solid->Body ||
        (solid->BodyClass != Solid::kOrdinary && solid->BodyClass != Solid::kTemporary))
      continue;
    // The normal of the view is taken back into the coordinates of the solid, where its body is
    // described.
    const Lines& lines = Find(solid->Body, instance.GetPlacementOf(*solid).Inverse() * sight_);
    // No provenance means that the computation failed or found nothing to draw.
    if (!lines.provenance) continue;
    // The copy keeps the placement and links of the solid, so the lines appear where it stands.
    // The original record stays in the list beside it.
    auto record = std::make_shared<Solid>(*solid);
    record->State = 1;
    record->Body = lines.body;
    record->ProvenanceObject = lines.provenance;
    // The record shares the owner, so the body of the lines stays in the document as long as a
    // record needs it.
    record->Tools.push_back(lines.owner);
    solids.push_back(record);
  }
  instance.SetSolids(std::move(solids));
}

const FilletLines::Lines& FilletLines::Find(const VekBody_var& body, const VekMathDirection& sight) {
  // Rounds to eight decimals, so that noise from the transformations does not make a new key: 0.6
  // and 0.6000000001 both become 60000000.
  auto round = [](double value) { return std::lround(value * 1e8); };
  const auto [known, isNew] =
      known_.try_emplace(Key(body.Get(), round(sight.GetX()), round(sight.GetY()), round(sight.GetZ())));
  // Failures are kept as well, so a body that gives no lines is not tried again for the same
  // sight.
  if (isNew) known->second = Draw(body, sight);
  return known->second;
}

FilletLines::Lines FilletLines::Draw(const VekBody_var& body, const VekMathDirection& sight) const {
  VekIDftGenOperator_var fillets;
  VekCreateFilletOperator(mode_, version_, &sight, fillets.Receive(), leavesOutEdgeOn_);
  VekListPtrVekBody bodies;
  bodies.Append(body);
  VekListPtrVekBody* answer = nullptr;
  VekListValVekBaseUnknown_var infos;
  Lines lines{body, {}, {}, {}};
  // The sight is already in the coordinates of the body, hence no placement. The calls stop at the
  // first that fails, and the lines then go back without provenance.
  if (FAILED(fillets->AddOperand(nullptr, &bodies, nullptr, nullptr, nullptr)) ||
      FAILED(fillets->ComputeOperands()) || FAILED(fillets->GetResults(&answer, nullptr, 1)))
    return lines;
  const std::unique_ptr<VekListPtrVekBody> results(answer);
  *lines.body.Receive() = (*results)[1];
  // Here the tool serves only as an owner: it cuts nothing, but removes the body when its last
  // holder lets go.
  lines.owner = std::make_shared<CuttingTool>(lines.body->GetContainer());
  lines.owner->Own(lines.body);
  // A result without cells has nothing to show, so it gets no provenance and AddTo passes over it.
  if (lines.body->GetNbCells() && SUCCEEDED(fillets->GetProjectionInfo(1, infos)))
    lines.provenance = infos[1];
  return lines;
}
