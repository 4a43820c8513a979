// Computes the 2D content of a drawing view.
#pragma once

#include "interfaces/view_feature.h"
#include "platform/drafting/generation_spec.h"

// A drawing view computes nothing: it hands on to its generation feature.
class VekDrwResult : public VekIDrwResult {
  VEK_COMPONENT(VekDrwResult)
 public:
  VekDrwResult();
  ~VekDrwResult() override;
  VekBaseUnknown_var Build() override { return nullptr; }
  VekISpecObject_var GetViewFeature() override;
  bool HasGeneratedResult() override;
  HRESULT UpdateViewDimensions() override;
};

// Of the generation feature.
class VekDrwViewResult : public VekDrwResult, public VekIDrwPrintedPictures {
  VEK_COMPONENT(VekDrwViewResult, VekDrwResult)
 public:
  // An object when the computation ran, also when there was nothing to compute; null when it could not start.
  // Failures are thrown.
  VekBaseUnknown_var Build() override;
  VekISpecObject_var GetViewFeature() override { return GetImpl(0); }
  bool HasGeneratedResult() override;
  HRESULT UpdateViewDimensions() override;
  Vek2DRep* BuildPictures() override;
};
