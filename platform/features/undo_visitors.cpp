/*
 * Makes the visitors for abort and redo: both getters go through the virtual CreateVisitor, so an
 * extension that overrides it alone serves both, with the synthesis that SetSynthesis stored
 * beforehand and mode 0 or 1.
 */
#include "platform/features/undo_visitors.h"

VEK_EXTENSION(VekRichUndoVisitor, VekStandalone, VekNull)
VEK_ANSWERS(VekRichUndoVisitor, VekIUndoVisitor)
VEK_EXTENSION(VekRichAppUndoExt, VekStandalone, VekNull)
VEK_ANSWERS(VekRichAppUndoExt, VekIRichAppUndo)

HRESULT VekRichAppUndoExt::GetVisitorForAbort(VekIUndoVisitor** visitor, int) {
  return VekIUndoVisitor_var(CreateVisitor(synthesis_, 0)).GiveTo(visitor);
}
HRESULT VekRichAppUndoExt::GetVisitorForRedo(VekIUndoVisitor** visitor, int) {
  return VekIUndoVisitor_var(CreateVisitor(synthesis_, 1)).GiveTo(visitor);
}
VekRichUndoVisitor* VekRichAppUndoExt::CreateVisitor(VekTransSynthesis* synthesis, int undoMode) {
  return new VekRichUndoVisitor(synthesis, GetImpl(0), undoMode);
}
