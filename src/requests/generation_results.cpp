/*
 * Registers the kinds of result, reduces 3D properties to what drawings use, and looks after the
 * representation of a light result. SetRep and GetRep pass a bare pointer; DestroyRep forgets it,
 * and destroys it only when SetRepToDestroy asked for that beforehand.
 */
#include "requests/generation_results.h"

#include "visualisation/zig_zags.h"

VEK_EXTENSION(VekDftGenResultImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenResultImpl, VekIDftGenResult)
VEK_ANSWERS(VekDftGenResultImpl, VekIDftGenResultInternal)
VEK_EXTENSION(VekDftGenHybridResultImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenHybridResultImpl, VekIDftGenHybridResult)
VEK_ANSWERS(VekDftGenHybridResultImpl, VekIDftGenHybridResultInternal)
VEK_EXTENSION(VekDftGenLightResultImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenLightResultImpl, VekIDftGenLightResult)
VEK_ANSWERS(VekDftGenLightResultImpl, VekIDftGenLightResultInternal)

VekVisPropertiesValues KeepDrawnProperties(const VekVisPropertiesValues& properties) {
  VekVisPropertiesValues drawn = properties;
  unsigned lineType = 0;
  // A line type is converted only when one can be read, so none is added to properties that have
  // none.
  if (SUCCEEDED(drawn.GetLineType(lineType))) drawn.SetLineType(GetLineTypeOfStyle(lineType));
  drawn.ResetOpacity();
  drawn.ResetInheritance();
  drawn.ResetShowAttr();
  drawn.ResetShow();
  drawn.ResetPickAttr();
  drawn.ResetPick();
  drawn.ResetLowInt();
  drawn.ResetRenderingStyle();
  return drawn;
}

HRESULT VekDftGenLightResultImpl::SetRep(VekRep* rep) {
  rep_ = rep;
  return S_OK;
}

HRESULT VekDftGenLightResultImpl::GetRep(VekRep** rep) {
  if (!rep) return E_INVALIDARG;
  if (!rep_) return E_FAIL;
  *rep = rep_;
  return S_OK;
}

HRESULT VekDftGenLightResultImpl::SetRepToDestroy(bool toDestroy) {
  toDestroy_ = toDestroy;
  return S_OK;
}

HRESULT VekDftGenLightResultImpl::GetRepToDestroy(bool& toDestroy) {
  toDestroy = toDestroy_;
  return S_OK;
}

HRESULT VekDftGenLightResultImpl::DestroyRep() {
  if (!rep_) return E_FAIL;
  if (toDestroy_) DestroyUnusedRep(*rep_);
  // Forgotten in both cases, so a second call returns E_FAIL instead of destroying twice.
  rep_ = nullptr;
  return S_OK;
}

// The new bag becomes a parent of the representation, and destroying the bag takes along a child
// that has no other parent.
void DestroyUnusedRep(VekRep& rep) {
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  bag->AddChild(rep);
  bag->Destroy();
}
