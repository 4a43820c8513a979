/*
 * Holds the bodies that a view operator works on and hands out what became of them. The operator
 * finds or makes an operand for each set of bodies, has it filled, ties it to itself and keeps it;
 * ComputeOperands then has them compute in that order, and results are asked for by the position
 * of the operand. An operand refers back to its operator weakly, as the operator already holds it.
 * Filling an operand drops its earlier results, so it has to be computed again before they are
 * read.
 */
#include "view_spec/operand.h"

#include "platform/older_models/older_models.h"
#include "preprocessing/software_configuration.h"

VEK_EXTENSION(VekDftGenOperandImpl, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenOperandAdpt, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenOperatorAdpt, VekStandalone, VekNull)

// ---- Operand: what goes in ----

HRESULT VekDftGenOperandAdpt::SetOperator(VekBaseUnknown* viewOperator) {
  if (!viewOperator) return E_INVALIDARG;
  operator_ = VekBaseUnknown_WR(viewOperator);
  return GetOperator() ? S_OK : E_NOINTERFACE;
}

// Both kinds of body go, so an operand holds polyhedral bodies or the others, not a mixture. The
// container stays, since the setters have put the new one in before they call this.
void VekDftGenOperandAdpt::Clean() {
  operands_.clear();
  polyBodies_.clear();
  ForgetResults();
}
void VekDftGenOperandAdpt::ForgetResults() {
  results_.clear();
  polyResults_.clear();
  toolGeometries_.clear();
}

HRESULT VekDftGenOperandAdpt::SetPolyBodies(const VekListPtrVekDrwAdvBody* bodies,
                                            const VekMathTransformation* transformation,
                                            const VekIContainer_var& container) {
  if (!bodies) return E_FAIL;
  if (container) container_ = container;
  // An empty list is refused before Clean, so the earlier bodies and results stay; the container
  // has been replaced by then if one was given.
  if (!bodies->Size()) return E_FAIL;
  Clean();
  transformation_ = transformation ? *transformation : VekMathTransformation();
  for (VekDrwAdvBody* body : *bodies)
    if (body && body->HasBody()) polyBodies_.emplace_back(body);
  return S_OK;
}

HRESULT VekDftGenOperandAdpt::SetBodies(const Bodies* bodies, const Journals* journals,
                                        const VekMathTransformation* transformation,
                                        const VekIContainer_var& container) {
  if (!bodies || !journals) return E_FAIL;
  if (container) container_ = container;
  // Two empty lists pass, unlike in SetPolyBodies, and leave the operand cleared.
  if (bodies->Size() != journals->Size()) return E_FAIL;
  Clean();
  transformation_ = transformation ? *transformation : VekMathTransformation();
  VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  for (int i = 1; i <= bodies->Size(); ++i) {
    VekBody* body = (*bodies)[i];
    VekZulJournalList* known = (*journals)[i];
    std::unique_ptr<VekZulJournalList> journal;
    if (body) journal.reset(known ? known->Duplicate() : new VekZulJournalList(configuration.get()));
    // A null body keeps its place, with a null journal: entry 3 of the list is operands_[2]
    // whatever came before. A journal that was given is copied, so the caller's stays its own.
    operands_.push_back({body, std::move(journal)});
  }
  return S_OK;
}

VekGeoFactory_var VekDftGenOperandAdpt::GetFactory() const {
  VekBody_var first = operands_.empty() ? VekBody_var() : operands_.front().body;
  // The first body speaks for all; if it is null there is no factory, even when later ones are
  // there.
  if (VekIK1ElementThroughDitto_var(first)) return container_;
  return first ? first->GetContainer() : nullptr;
}

// ---- Operand: what comes out ----

HRESULT VekDftGenOperandAdpt::GetPolyResults(VekListPtrVekDrwAdvBody** bodies) {
  if (!bodies) return E_FAIL;
  *bodies = new VekListPtrVekDrwAdvBody;
  for (const VekDrwAdvBody_var& result : polyResults_) {
    VekDrwAdvBody* body = nullptr;
    result.GiveTo(&body);
    (*bodies)->Append(body);
  }
  return S_OK;
}

HRESULT VekDftGenOperandAdpt::GetResults(Bodies** bodies, Journals** journals) {
  if (!bodies || !journals) return E_FAIL;
  *bodies = new Bodies;
  *journals = new Journals;
  for (const VekBody_var& result : results_) {
    VekBody* body = nullptr;
    // A null result is passed on as a null entry, so that the bodies stay in step with the
    // journals, which follow the operands.
    if (result) result.GiveTo(&body);
    (*bodies)->Append(body);
  }
  for (const Operand& operand : operands_)
    (*journals)->Append(operand.journal ? operand.journal->Duplicate() : nullptr);
  return S_OK;
}

void VekDftGenOperandAdpt::AddToolGeometry(const VekListPtrVekGeometry& toolFaces,
                                           const VekZulJournalList& journal) {
  VekListPtrVekGeometry images;
  for (VekGeometry* face : toolFaces) journal.FindLasts(face, images);
  // Kept even when nothing was found, so the index in GetGeometries counts the calls of this
  // method.
  toolGeometries_.push_back(images);
}

HRESULT VekDftGenOperandAdpt::GetGeometries(VekListPtrVekGeometry** geometries, int index) {
  if (!geometries) return E_FAIL;
  *geometries = nullptr;
  const int count = static_cast<int>(toolGeometries_.size());
  // With three entries, index 2 takes toolGeometries_[1], 0 gathers all three, and 4 or -1 fails.
  // Before computing nothing is refused: an index out of range gives an empty list and S_OK.
  if (computed_ && (index < 0 || index > count || !count)) return E_FAIL;
  auto* found = *geometries = new VekListPtrVekGeometry;
  for (int i = 1; i <= count; ++i)
    if (index == 0 || index == i) found->Append(toolGeometries_[i - 1]);
  return S_OK;
}

HRESULT VekDftGenOperandAdpt::GetAuxiliaryOutput(VekBaseUnknown** output) {
  if (!output) return E_INVALIDARG;
  *output = nullptr;
  return S_OK;
}

// ---- Operator ----

HRESULT VekDftGenOperatorAdpt::RemoveOperands() {
  operands_.clear();
  return S_OK;
}

// Null comes back when neither object answers for an operand of this operator's kind; the callers
// turn that into E_NOINTERFACE.
VekIDftGenBox3DOperand_var VekDftGenOperatorAdpt::FindOrMake(VekBaseUnknown* known) {
  if (Operand operand = known ? AskForOperand(known) : Operand()) return operand;
  const VekBaseUnknown_var carrier = new VekDftGenOperandImpl;
  return AskForOperand(carrier);
}

HRESULT VekDftGenOperatorAdpt::Add(const Operand& operand, HRESULT filled) {
  // `filled` is what the setter returned. An operand that refused its bodies is neither tied to
  // the operator nor kept.
  if (FAILED(filled)) return filled;
  HRESULT rc = operand->SetOperator(GetImpl(0));
  if (SUCCEEDED(rc)) operands_.push_back(operand);
  return rc;
}
HRESULT VekDftGenOperatorAdpt::AddPolyOperand(VekBaseUnknown* known, const VekListPtrVekDrwAdvBody* bodies,
                                              const VekMathTransformation* transformation,
                                              const VekIContainer_var& container) {
  if (!bodies) return E_INVALIDARG;
  Operand operand = FindOrMake(known);
  return operand ? Add(operand, operand->SetPolyBodies(bodies, transformation, container)) : E_NOINTERFACE;
}
HRESULT VekDftGenOperatorAdpt::AddOperand(VekBaseUnknown* known, const Bodies* bodies,
                                          const Journals* journals,
                                          const VekMathTransformation* transformation,
                                          const VekIContainer_var& container) {
  if (!bodies) return E_INVALIDARG;
  Operand operand = FindOrMake(known);
  return operand ? Add(operand, operand->SetBodies(bodies, journals, transformation, container))
                 : E_NOINTERFACE;
}

HRESULT VekDftGenOperatorAdpt::ComputeOperands() {
  HRESULT rc = S_OK;
  // The first failure stops the rest: operands before it keep their results, those after it are
  // not computed.
  for (const Operand& operand : operands_)
    if (rc = operand->Compute(); FAILED(rc)) break;
  return rc;
}

HRESULT VekDftGenOperatorAdpt::GetOperands(VekListValVekBaseUnknown_var** operands) {
  if (!operands) return E_INVALIDARG;
  *operands = new VekListValVekBaseUnknown_var;
  for (const Operand& operand : operands_) (*operands)->Append(operand);
  return S_OK;
}
HRESULT VekDftGenOperatorAdpt::Find(int position, Operand& operand) {
  // Positions count from 1: with two operands, 1 and 2 are found and 0 and 3 refused.
  if (position < 1 || position > static_cast<int>(operands_.size())) return E_INVALIDARG;
  operand = operands_[position - 1];
  return S_OK;
}
HRESULT VekDftGenOperatorAdpt::GetPolyResults(VekListPtrVekDrwAdvBody** bodies, int position) {
  Operand operand;
  if (!bodies) return E_FAIL;
  HRESULT rc = Find(position, operand);
  return FAILED(rc) ? rc : operand->GetPolyResults(bodies);
}
HRESULT VekDftGenOperatorAdpt::GetResults(Bodies** bodies, Journals** journals, int position) {
  Operand operand;
  if (!bodies || !journals) return E_FAIL;
  HRESULT rc = Find(position, operand);
  return FAILED(rc) ? rc : operand->GetResults(bodies, journals);
}
HRESULT VekDftGenOperatorAdpt::GetGeometries(VekListPtrVekGeometry** geometries, int position,
                                             int geometryIndex) {
  Operand operand;
  if (!geometries) return E_FAIL;
  HRESULT rc = Find(position, operand);
  return FAILED(rc) ? rc : operand->GetGeometries(geometries, geometryIndex);
}
HRESULT VekDftGenOperatorAdpt::GetOperandIID(IID& iid) {
  iid = GetOperandInterfaceID();
  return S_OK;
}
