/*
 * Lets each operator in turn cut the bodies of all instances, so that the next one works on what
 * the last one left. For one operator, Apply hands in the operands of every instance, computes
 * them once, and only then takes the results back instance by instance. The positions noted while
 * handing in lead to the results, so both ends must count in the same order. Cut errors that name
 * a body, and polyhedral results without one, go to a report.
 */
#include "preprocessing/operator_manager.h"

#include "preprocessing/cut_report.h"
#include "preprocessing/cutting_tool.h"
#include "preprocessing/operator_body.h"
#include "startup/traces.h"

namespace {

using Record = std::shared_ptr<VekDrwSolStruct>;

bool IsOperand(const Record& record) {
  return record && !record->Inhibits(VekDftGen3DBox);
}

// Exact bodies of an instance with their journals, and its polyhedral ones.
struct Operands {
  VekListPtrVekBody bodies;
  VekListPtrVekZulJournalList journals;
  std::vector<VekDrwAdvBody_var> polyBodies;
};

// False when a record holds no body at all. Polyhedral bodies bear the position of their record: those that
// nothing is left of are missing from the results.
bool Collect(const SolidRecords& records, Operands& operands) {
  // Counts each record, whatever its kind, because TakeResults counts its tags in the same way.
  // With an exact, an inhibited and a polyhedral record, the last bears position 3.
  unsigned position = 0;
  for (const Record& record : records) {
    ++position;
    // Comes before the operand test, so a record without a body fails the whole call even when the
    // operator would not touch it.
    if (!record || (!record->Body && !(record->PolyBody && record->PolyBody->GetPolyBody()))) return false;
    if (!IsOperand(record)) continue;
    if (record->Body) {
      if (!record->JournalList) record->JournalList.emplace();
      operands.bodies.Append(record->Body);
      operands.journals.Append(&*record->JournalList);
    } else {
      VekDrwPolyBody_var body = new VekDrwPolyBody(record->PolyBody->GetPolyBody(), position);
      operands.polyBodies.emplace_back(
          new VekDrwAdvBody(body, record->PolyJournal, record->Placement.value_or(VekMathTransformation())));
    }
  }
  return true;
}

// An operand holds bodies of one kind: an instance has one for each kind, or none. They count from 1.
struct OperandPositions {
  int exact = 0, polyhedral = 0;
};

// Raises `count` for each operand given, over all instances of one operator. If the first instance
// has both kinds and the second only polyhedral bodies, the positions are 1 and 2, then 0 and 3.
HRESULT GiveOperands(VekIDftGenOperator& viewOperator, const VekDocumentInstance& instance, int& count,
                     OperandPositions& positions) {
  Operands operands;
  if (!Collect(instance.GetSolids(), operands)) return E_FAIL;
  const VekMathTransformation* placement = &instance.GetTransformation();
  if (operands.bodies.Size()) {
    const HRESULT rc =
        viewOperator.AddOperand(nullptr, &operands.bodies, &operands.journals, placement, nullptr);
    if (FAILED(rc)) return rc;
    positions.exact = ++count;
  }
  if (operands.polyBodies.empty()) return S_OK;
  VekListPtrVekDrwAdvBody polyBodies;
  for (const VekDrwAdvBody_var& body : operands.polyBodies) polyBodies.Append(body);
  positions.polyhedral = ++count;
  return viewOperator.AddPolyOperand(nullptr, &polyBodies, placement, nullptr);
}

Record WithBody(const Record& record, VekBody* body, VekZulJournalList* journal) {
  auto cut = std::make_shared<VekDrwSolStruct>(*record);
  cut->Body = body;
  if (!journal) return cut;
  if (cut->JournalList)
    cut->JournalList->InsertJournal(journal);
  else
    cut->JournalList = *journal;
  return cut;
}

// 0 for a null result or one that holds no polyhedral body; positions start at 1, so it matches no
// record.
unsigned TagOf(VekDrwAdvBody* result) {
  auto* body = result ? VekSysDynamicCast<VekDrwPolyBody>(result->GetBody()) : nullptr;
  return body ? body->GetTag() : 0;
}
// Expects a result whose tag has been matched, since its body is used without a test for null.
Record WithPolyBody(const Record& record, const VekDrwAdvBody& result) {
  auto cut = std::make_shared<VekDrwSolStruct>(*record);
  auto* body = VekSysDynamicCast<VekDrwPolyBody>(result.GetBody());
  // The position served only to find the record, whose own tag comes back here.
  cut->PolyBody = new VekDrwPolyBody(body->GetPolyBody(), record->PolyBody->GetTag());
  cut->PolyJournal = VekSysDynamicCast<VekDrwPolyBodyJournal>(result.GetJournal());
  return cut;
}

void AddFace(VekIDftGenOperator& viewOperator, VekDrwFacStruct face, VekDrwSolStruct& cut) {
  face.Maker = FaceMaker::kBox;
  face.Operator = &viewOperator;
  face.Tool = &viewOperator;
  cut.OperatorFaces.push_back(face);
}
// `body`: among those of the operand that are left, from 1.
void AddFaces(VekIDftGenOperator& viewOperator, int operand, int body, VekDrwSolStruct& cut) {
  VekListPtrVekGeometry* answer = nullptr;
  if (FAILED(viewOperator.GetGeometries(&answer, operand, body))) return;
  const std::unique_ptr<VekListPtrVekGeometry> faces(answer);
  for (VekGeometry* face : *faces) {
    VekDrwFacStruct made;
    made.Face = face;
    AddFace(viewOperator, made, cut);
  }
}
void AddPolyFaces(VekIDftGenOperator& viewOperator, const VekDrwAdvBody& result, VekDrwSolStruct& cut) {
  for (const auto& tool : result.GetTools())
    for (const VekDrwFacStruct& face : tool->GetFaces()) AddFace(viewOperator, face, cut);
}

// One result for each body, in their order; an empty one drops its record.
void TakeResults(VekIDftGenOperator& viewOperator, VekDocumentInstance& instance,
                 const OperandPositions& positions, CutReport& report) {
  VekListPtrVekBody* bodies = nullptr;
  VekListPtrVekZulJournalList* journals = nullptr;
  VekListPtrVekDrwAdvBody* polyBodies = nullptr;
  // Without results of a kind, every operand of that kind loses its record below.
  const bool exact = SUCCEEDED(viewOperator.GetResults(&bodies, &journals, positions.exact)) && bodies;
  const bool polyhedral =
      SUCCEEDED(viewOperator.GetPolyResults(&polyBodies, positions.polyhedral)) && polyBodies;
  std::unique_ptr<VekListPtrVekBody> ownedBodies(bodies);
  std::unique_ptr<VekListPtrVekZulJournalList> ownedJournals(journals);
  std::unique_ptr<VekListPtrVekDrwAdvBody> ownedPolyBodies(polyBodies);

  SolidRecords results;
  int k = 0, left = 0, nextPoly = 1;
  unsigned tag = 0;
  for (const Record& record : instance.GetSolids()) {
    ++tag;
    if (!IsOperand(record)) {
      if (record) results.push_back(record);
    } else if (record->Body) {
      // `k` counts the exact operands, also those with an empty result, while `left` counts only
      // the survivors that GetGeometries goes by. Of three bodies with the second cut away, the
      // third has k = 3 and left = 2.
      if (!exact || ++k > bodies->Size() || !(*bodies)[k]) continue;
      results.push_back(
          WithBody(record, (*bodies)[k], journals && k <= journals->Size() ? (*journals)[k] : nullptr));
      AddFaces(viewOperator, positions.exact, ++left, *results.back());
    } else if (polyhedral && nextPoly <= polyBodies->Size() && TagOf((*polyBodies)[nextPoly]) == tag) {
      // Moves on only when a tag matches, so the results must come in the order of the records.
      // With tags 1 and 3, record 2 is dropped and the second result waits for record 3.
      const VekDrwAdvBody& result = *(*polyBodies)[nextPoly++];
      results.push_back(WithPolyBody(record, result));
      AddPolyFaces(viewOperator, result, *results.back());
      if (results.back()->PolyBody->GetPolyBody()) continue;
      report.Add(instance, *record, {record->PolyBody, &viewOperator, nullptr}, &viewOperator);
      results.pop_back();
    }
  }
  // Comes after the loop because the records are built from these elements; the smart pointers
  // above free only the lists.
  if (exact) {
    for (VekBody* body : *bodies)
      if (body) body->Release();
    if (journals)
      for (VekZulJournalList* journal : *journals) delete journal;
  }
  if (polyhedral)
    for (VekDrwAdvBody* body : *polyBodies)
      if (body) body->Release();
  // Must be last, since the loop and the report refer to records of the old list.
  instance.SetSolids(std::move(results));
}

// Operators know bodies, but not their names.
HRESULT Compute(VekIDftGenOperator& viewOperator, const DocumentInstances& instances, CutReport& report) {
  try {
    return viewOperator.ComputeOperands();
  } catch (const VekErrorPtr<VekDrwCutError>& error) {
    // Looks up which record holds the body that the error names. Other kinds of exception pass
    // through.
    for (const auto& instance : instances)
      for (const Record& record : instance->GetSolids())
        if (record && record->Body && record->Body == error->cut.body)
          report.Add(*instance, *record, error->cut, &viewOperator);
    return E_FAIL;
  }
}

}  // namespace

HRESULT VekDrw3DOperatorMgr::Apply(const VekListValVekISpecObject_var& operators,
                                   const DocumentInstances& instances) {
  Trace::GEN_DRW_RSLT.TraPutLN(VekUnicodeString("VekDrw3DOperatorMgr::Apply BOX3D: nb operators = ") +
                               VekUnicodeString().BuildFromNum(operators.Size()));
  if (instances.empty()) return S_OK;
  for (const VekISpecObject_var& feature : operators) {
    VekIDftGenOperator_var viewOperator = feature;
    if (!viewOperator) return E_NOINTERFACE;
    // Operands left from an earlier run would shift the positions, which start again at 1 here.
    viewOperator->RemoveOperands();
    int count = 0;
    std::vector<OperandPositions> positions(instances.size());
    for (std::size_t i = 0; i < instances.size(); ++i) {
      const HRESULT answer = GiveOperands(*viewOperator, *instances[i], count, positions[i]);
      if (FAILED(answer)) return answer;
    }
    CutReport report(feature->GetFather());
    // On failure this operator replaces no records, but what earlier operators cut stays cut.
    if (HRESULT answer = Compute(*viewOperator, instances, report); FAILED(answer)) return answer;
    for (std::size_t i = 0; i < instances.size(); ++i)
      TakeResults(*viewOperator, *instances[i], positions[i], report);
  }
  return S_OK;
}

// Passes over features that are no operators, where Apply would stop with E_NOINTERFACE.
HRESULT VekDrw3DOperatorMgr::ResetOperators(const VekListValVekISpecObject_var& operators) {
  for (const VekISpecObject_var& feature : operators)
    if (VekIDftGenOperator_var viewOperator = feature) viewOperator->RemoveOperands();
  return S_OK;
}
