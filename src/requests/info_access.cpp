/*
 * Keeps, for an object that a view update made in 2D, the containers given for its request and its
 * result, and a third one of its own. Both keeping the given ones and creating the own one depend
 * on the view being updated, which is read from the ancestors of the object. Each setter resets
 * first, so own_ must be filled after SetGenerationInfo, not before.
 */
#include "requests/info_access.h"

#include "platform/drafting/generation_spec.h"
#include "platform/features/feature.h"
#include "requests/applicative_infos.h"
#include "requests/held_values.h"

VEK_EXTENSION(VekDftGenGeomInfoAccessExt, VekDataExtension, "VekEarlyGenItem", "VekEarlyGenPoint")
VEK_ANSWERS(VekDftGenGeomInfoAccessExt, VekIDftGenGeomInfoAccess)
VEK_ANSWERS(VekDftGenGeomInfoAccessExt, VekIDftGenGeomInfoAccessInternal)
VEK_EXTENSION(VekDftGenSRInfoAccessExt, VekDataExtension, "DrwSRMappingElement")
VEK_ANSWERS(VekDftGenSRInfoAccessExt, VekIDftGenSymbolicRepresentationInfoAccess)
VEK_ANSWERS(VekDftGenSRInfoAccessExt, VekIDftGenSymbolicRepresentationInfoAccessInternal)

// Whether the view so many levels above a feature is being updated.
static bool IsViewUpdating(VekBaseUnknown* feature, int levels) {
  // With levels at 2 this steps to the father and then to its father. A chain that ends early
  // leaves null, and the answer is false.
  VekISpecObject_var above = feature;
  for (; above && levels > 0; --levels) above = above->GetFather();
  VekIHlrView_var view = above;
  return view && view->Updating();
}

using Infos = VekIDftGenApplicativeInfoContainer;

// ---- Edges and points: just below the view ----

HRESULT VekDftGenGeomInfoAccessExt::GetRequestApplicativeInfo(Infos** container) {
  return held::GiveIntoNull(request_, container);
}
HRESULT VekDftGenGeomInfoAccessExt::GetResultApplicativeInfo(Infos** container) {
  return held::GiveIntoNull(result_, container);
}
HRESULT VekDftGenGeomInfoAccessExt::GetApplicativeInfoContainer(Infos** container, bool create) {
  if (!container || *container) return E_INVALIDARG;
  // Outside an update create is passed on as false, whatever the caller asked for.
  return GiveApplicativeInfos(own_, container, create && IsViewUpdating(GetImpl(), 1));
}

HRESULT VekDftGenGeomInfoAccessExt::SetGenerationInfo(Infos* request, Infos* result) {
  // Comes before the test, so that a refused call leaves null members and not the pair of an
  // earlier update.
  ResetGenerationInfo();
  if (!IsViewUpdating(GetImpl(), 1)) return E_FAIL;
  request_ = request;
  result_ = result;
  return S_OK;
}
HRESULT VekDftGenGeomInfoAccessExt::ResetGenerationInfo() {
  request_ = result_ = own_ = nullptr;
  return S_OK;
}

// ---- Mapping elements of symbolic representations: in a table below the view ----

HRESULT VekDftGenSRInfoAccessExt::GetRequestApplicativeInfo(Infos** container) {
  return held::GiveIntoNull(request_, container);
}
HRESULT VekDftGenSRInfoAccessExt::GetApplicativeInfoContainer(Infos** container, unsigned char create) {
  if (!container || *container) return E_INVALIDARG;
  return GiveApplicativeInfos(own_, container, create && IsViewUpdating(GetImpl(), 2));
}

HRESULT VekDftGenSRInfoAccessExt::SetGenerationInfo(Infos* request) {
  ResetGenerationInfo();
  // Two levels, because the table stands between the element and the view.
  if (!IsViewUpdating(GetImpl(), 2)) return E_FAIL;
  request_ = request;
  return S_OK;
}
HRESULT VekDftGenSRInfoAccessExt::ResetGenerationInfo() {
  request_ = own_ = nullptr;
  return S_OK;
}
