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
  CuttingPrism prism_;
};
