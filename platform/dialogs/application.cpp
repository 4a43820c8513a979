/*
 * Keeps track of the current frame and the current editor, and maintains the selection without
 * duplicates. Frames and editors register themselves when made and withdraw when destroyed.
 */
#include "platform/dialogs/application.h"

VEK_EXTENSION(VekSO, VekStandalone)
VEK_EXTENSION(VekCSO, VekStandalone)
VEK_EXTENSION(VekFrmEditor, VekStandalone)
VEK_EXTENSION(VekCmdAccess, VekStandalone)
VEK_EXTENSION(VekCmdStarter, VekStandalone)
VEK_EXTENSION(VekExtIContextualSubMenu, VekStandalone)

static VekApplicationFrame* theFrame = nullptr;
VekApplicationFrame::VekApplicationFrame() {
  theFrame = this;
}
VekApplicationFrame::~VekApplicationFrame() {
  // A newer frame may have taken over; destroying an older one must not unset it.
  if (theFrame == this) theFrame = nullptr;
}
VekApplicationFrame* VekApplicationFrame::GetFrame() {
  return theFrame;
}

static VekFrmEditor* theEditor = nullptr;
VekFrmEditor::VekFrmEditor() : selection_(new VekCSO) {
  theEditor = this;
}
VekFrmEditor::~VekFrmEditor() {
  if (theEditor == this) theEditor = nullptr;
}
VekFrmEditor* VekFrmEditor::GetCurrentEditor() {
  return theEditor;
}

HRESULT VekCSO::AddSO(VekSO* objects, int) {
  if (!objects) return E_INVALIDARG;
  // Objects are compared by their implementation, so two interfaces of one object count once.
  for (int i = 1; i <= objects->GetSize(); ++i)
    if (selected_.insert((*objects)[i]->GetImpl(0)).second) elements_.Append((*objects)[i]);
  return S_OK;
}
void VekCSO::RemoveElement(VekBaseUnknown* element) {
  // What wasn't selected returns here, so that CountRemovals changes only for real removals.
  if (!element || !selected_.erase(element->GetImpl(0))) return;
  VekSO::RemoveElement(element);
  ++removals_;
}
