// Brings a view back in step with the one that it was taken from, when that one turned without it.
#pragma once

#include <optional>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/math/transformations.h"

enum VekDrwMonitorSynchroCheck : int {
  VekSynchroNotDiagnosed = 0,
  VekSynchroNothingToCompare = 2,  // it was taken from no view
  VekSynchroOutOfStep = 3,
  VekSynchroInStep = 4,
  VekSynchroTiedTo3D = 5,  // follows the model instead
  VekSynchroNoRule = 6     // nothing says how these two views belong together
};

class VekDrwMonitorSynchro : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwMonitorSynchro)
 public:
  // Comes first; may be called again, for another view.
  HRESULT InitData(const VekIView_var& view);
  // S_FALSE when the two cannot be compared.
  HRESULT Diagnose(VekDrwMonitorSynchroCheck& check);
  // S_OK when something changed, S_FALSE when all was in step.
  HRESULT SynchronizeSupportPlanesWithRef(VekDrwMonitorSynchroCheck& check);
  // The same for the profile that bounds the view, alone.
  HRESULT SynchronizeClippingOperator();
  // Computes the view again. S_FALSE when nothing changed.
  HRESULT AfterSynchroUpdate();
  // From the coordinates of a plane, and off it, into space.
  static VekMathTransformation ComputeViewToSpaceMatrix(const VekMathPlane& plane);

 private:
  // Of a detail of a section, the cut belongs to its reference view.
  bool HasOwnSection() const;
  HRESULT DiagnoseSection(const VekMathPlane& reference, VekDrwMonitorSynchroCheck& check);
  HRESULT DiagnoseProjection(const VekMathPlane& reference, VekDrwMonitorSynchroCheck& check);
  std::optional<VekMathPlane> FindExpectedPlane(VekIGenerSpec& reference) const;
  HRESULT DiagnosePlane(VekIGenerSpec& reference, VekDrwMonitorSynchroCheck& check);
  HRESULT FollowWithProfile(const VekISpecObject_var& viewOperator, const VekMathPlane& reference);
  HRESULT FollowWithPlane(const VekMathPlane& plane);
  HRESULT FollowSectionOf(VekIGenerSpec& reference);
  void CopySection(const VekISection_var& mother);
  void RedrawCallout();

  VekIView_var view_, reference_;
  VekIDetail_var detail_;
  VekIProjection_var projection_;
  VekISection_var section_;
  bool needsUpdate_ = false, endedCalloutEdition_ = false;
};
