/*
 * Holds what one loading demand consists of, and hands it back through getters that refuse an
 * unsuitable output. Setters that refuse their input do so before they write, so the earlier value
 * stays. The two setters of loading modes write the same three fields, and the later call wins.
 * The representation is a plain pointer, and toDestroy_ travels with it to say whether DestroyRep
 * may destroy it.
 */
#include "requests/load_dependency.h"

#include "platform/products/loading.h"
#include "requests/generation_results.h"
#include "requests/held_values.h"

VEK_EXTENSION(VekDftGenLoadDependencyImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenLoadDependencyImpl, VekIDftGenLoadDependency)
VEK_ANSWERS(VekDftGenLoadDependencyImpl, VekIDftGenLoadDependencyInternal)

HRESULT VekDftGenLoadDependencyImpl::SetRepOccurrence(VekBaseUnknown* occurrence) {
  VekIPLMNavRepOccurrence_var representation = occurrence;
  if (!representation) return E_INVALIDARG;
  occurrence_ = representation;
  return S_OK;
}
HRESULT VekDftGenLoadDependencyImpl::GetRepOccurrence(VekIPLMNavRepOccurrence** occurrence) {
  return held::GiveIntoNull(occurrence_, occurrence);
}

HRESULT VekDftGenLoadDependencyImpl::SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) {
  // The list counts from 1, so a path of three instances is tested at position 3. The size is
  // tested first, since an empty path has no last entry.
  if (!path || !path->Size() || !VekIPLMNavRepInstance_var((*path)[path->Size()])) return E_INVALIDARG;
  path_ = *path;
  return S_OK;
}
HRESULT VekDftGenLoadDependencyImpl::GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) {
  // The caller gets a new list made by held::Give, and has to delete it.
  return held::GiveIntoNull(path_, path);
}

// ---- Loading modes ----

HRESULT VekDftGenLoadDependencyImpl::SetLoadingMode(int mode) {
  if (mode == VekIPrdWorkMode::VisualisationMode || mode == VekIPrdWorkMode::GeometryMode)
    return E_INVALIDARG;
  loadingMode_ = mode;
  // Clears what SetConditionalLoadingMode left; otherwise an old condition would be reported
  // together with the new mode.
  evaluationMode_ = 0;
  condition_ = nullptr;
  return S_OK;
}
HRESULT VekDftGenLoadDependencyImpl::GetLoadingMode(int& mode) {
  mode = loadingMode_;
  return S_OK;
}

HRESULT VekDftGenLoadDependencyImpl::SetConditionalLoadingMode(int evaluationMode,
                                                               VekDftGenLoadCondition condition,
                                                               int loadingMode) {
  bool canEvaluate =
      evaluationMode == VekIPrdWorkMode::GeometryMode || evaluationMode == VekIPrdWorkMode::EditionMode;
  // The evaluation has to be cheaper than what it decides on: from mode 2 a loading mode of 3 is
  // accepted, from mode 3 it is refused.
  if (!condition || !canEvaluate || evaluationMode >= loadingMode) return E_INVALIDARG;
  evaluationMode_ = evaluationMode;
  condition_ = condition;
  loadingMode_ = loadingMode;
  return S_OK;
}
HRESULT VekDftGenLoadDependencyImpl::GetConditionalLoadingMode(int& evaluationMode,
                                                               VekDftGenLoadCondition& condition,
                                                               int& loadingMode) {
  evaluationMode = evaluationMode_;
  condition = condition_;
  loadingMode = loadingMode_;
  return S_OK;
}

// ---- Representation ----

HRESULT VekDftGenLoadDependencyImpl::SetRep(VekRep* rep, bool toDestroy) {
  if (!rep) return E_INVALIDARG;
  // Giving the same pointer again must not destroy it; then just the flag changes.
  if (rep != rep_) DestroyRep();
  rep_ = rep;
  toDestroy_ = toDestroy;
  return S_OK;
}

HRESULT VekDftGenLoadDependencyImpl::GetRep(VekRep** rep, bool& toDestroy) {
  if (!rep || *rep) return E_INVALIDARG;
  if (!rep_) return E_FAIL;
  *rep = rep_;
  toDestroy = toDestroy_;
  return S_OK;
}

HRESULT VekDftGenLoadDependencyImpl::DestroyRep() {
  // After a first call rep_ is null, so a second one fails here and destroys nothing.
  if (!rep_) return E_FAIL;
  if (toDestroy_) DestroyUnusedRep(*rep_);
  rep_ = nullptr;
  toDestroy_ = false;
  return S_OK;
}

HRESULT VekDftGenLoadDependencyImpl::SetRelativeTransformation(const VekMathTransformation* placement) {
  // A null placement removes the stored one, and the getter then answers E_FAIL.
  return held::Keep(placement, placement_);
}
HRESULT VekDftGenLoadDependencyImpl::GetRelativeTransformation(VekMathTransformation** placement) {
  return held::GiveIntoNull(placement_, placement);
}

// ---- Filters ----

HRESULT VekDftGenLoadDependencyImpl::SetFilterCriterionActivation(VekDftGenFilterCriterion criterion,
                                                                  bool active) {
  criteria_.SetFilterCriterionActivation(criterion, active);
  return S_OK;
}
HRESULT VekDftGenLoadDependencyImpl::GetFilterCriterionActivation(VekDftGenFilterCriterion criterion,
                                                                  bool& active) {
  active = criteria_.GetFilterCriterionActivation(criterion);
  return S_OK;
}
