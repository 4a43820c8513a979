// What details and breakouts cut: a detail keeps what lies in its profile, a breakout takes it away.
#pragma once

#include "preprocessing/cutting_prism.h"
#include "preprocessing/cutting_rule.h"

class VekDetailPartTools : public CuttingRule {
 public:
  // `version`: of the view's algorithms.
  VekDetailPartTools(const DetailRequest& detail, int version);
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 private:
  CuttingPrism prism_;  // through the whole model
};

class VekBreakoutPartTools : public CuttingRule {
 public:
  // How deep it goes depends on what the view shows.
  VekBreakoutPartTools(const BreakoutRequest& breakout, const VekIView_var& view, int version);
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 private:
  // Where it is opened as a whole, or cut along its middle: elsewhere it could come out of the material that
  // still hides it.
  void StepForward(const VekDocumentInstance& instance, const VekDrwSolStruct& solid, Cut& cut) const;

  CuttingPrism prism_;
  const ViewRegion region_;
  VekMathPlane depth_;
  VekMathDirection sight_;
};
