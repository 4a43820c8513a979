/*
 * Declares the operator body as an extension and journals polyhedral Boolean events.
 */
#include "preprocessing/operator_body.h"

VEK_EXTENSION(VekDrwAdvBody, VekStandalone, VekNull)

void VekDrwPolyBodyJournalObserver::OnCell(VekPolyCell* result, VekPolyCell* operand, VekPolyCell* tool) {
  if (!result) return;
  auto face = [](VekPolyCell* cell) { return cell ? cell->CastToFace() : nullptr; };
  // Cells that are no faces become null; without any face nothing is recorded.
  if (face(result) || face(operand) || face(tool))
    journal_->AddOperation(face(result), face(operand), face(tool));
}
