// The engines that remove hidden lines, and which of them serves which view.
#pragma once

#include "platform/geometry/objects.h"
#include "platform/hidden_line/exact.h"

VEK_HANDLES(VekIHlrView);

// One engine of either kind.
class VekDrwHLRMediator : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwHLRMediator)
 public:
  // Mode 0: the classic engine; 1 and 2: the advanced one, without and with clash detection.
  // DRW_AdvancedHLRMotor overrides the mode.
  VekDrwHLRMediator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int mode,
                    VekIHlrView* view);
  int GetMode() const { return mode_; }

  // The number of the body in the engine; 0 when it is refused.
  int AddBody(VekBaseUnknown* body, const VekMathTransformation* placement, VekHLRComputerFlag flag,
              int option);
  void AddViewWithProjection(const VekMathPlane& projectionPlane, VekPlane* plane);
  void Compute();
  // Stays the engine's; null before Compute.
  VekHLRResultBrowser* GetResult();
  void ReleaseResult();
  // Forgets the bodies too.
  void Reset();

  // These concern the classic engine only …
  void SetExactMode();
  void SetPolyhedricMode();
  void SetOutputHiddenLines();
  // … and these the advanced engine, whose bodies show what is hidden of them.
  void SkipHidden(int body);
  void SetAutoHideComputationMode(bool on);

 private:
  void SetOcclusion(VekIHlrView* view);

  int mode_;
  std::unique_ptr<VekHLRComputer> classic_;
  VekOwned<VekAdvancedExactHLR> advanced_;
};
VEK_HANDLES(VekDrwHLRMediator);

// Engines shared by the views of a drawing.
class VekDrwHLRBuffer {
 public:
  // A negative mode: the view's usual one. A classic engine serves many views, an advanced one a single view.
  static VekDrwHLRMediator_var GetHLRMotorForView(VekIHlrView* view, int mode = -1);
  // An engine for one pass, which nobody else uses.
  static VekDrwHLRMediator_var GetSpecificHLRMotorForView(VekIHlrView* view,
                                                          VekSoftwareConfiguration* configuration,
                                                          int mode = -1);
  // Lets go of every engine that only this view uses.
  static void ReleaseHLRMotorForView(VekIHlrView* view);
  // 2 when the view looks for clashes, else 1; 0 when it has no parameters.
  static int GetDefaultMode(VekBaseUnknown* viewFeature);
};
