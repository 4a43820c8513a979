// Says which representation a view needs loaded, how far, and under which condition.
#pragma once

#include <optional>

#include "links/filter_criteria_list.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/math/transformations.h"
#include "platform/products/occurrences.h"

class VekDftGenLoadDependencyImpl : public VekIDftGenLoadDependencyInternal {
  VEK_COMPONENT(VekDftGenLoadDependencyImpl)
 public:
  HRESULT SetRepOccurrence(VekBaseUnknown* occurrence) override;
  HRESULT GetRepOccurrence(VekIPLMNavRepOccurrence** occurrence) override;
  // A path that ends with a representation instance.
  HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) override;
  HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) override;
  // Without condition; modes 1 and 2 are refused.
  HRESULT SetLoadingMode(int mode) override;
  HRESULT GetLoadingMode(int& mode) override;
  HRESULT SetRep(VekRep* rep, bool toDestroy) override;
  HRESULT GetRep(VekRep** rep, bool& toDestroy) override;
  HRESULT DestroyRep() override;
  HRESULT SetRelativeTransformation(const VekMathTransformation* placement) override;
  HRESULT GetRelativeTransformation(VekMathTransformation** placement) override;
  HRESULT SetFilterCriterionActivation(VekDftGenFilterCriterion criterion, bool active) override;
  HRESULT GetFilterCriterionActivation(VekDftGenFilterCriterion criterion, bool& active) override;
  // The condition is evaluated in mode 2 or 3, and decides whether the higher loading mode is needed.
  HRESULT SetConditionalLoadingMode(int evaluationMode, VekDftGenLoadCondition condition,
                                    int loadingMode) override;
  HRESULT GetConditionalLoadingMode(int& evaluationMode, VekDftGenLoadCondition& condition,
                                    int& loadingMode) override;

 private:
  VekIPLMNavRepOccurrence_var occurrence_;
  std::optional<VekListValVekIPrdObject_var> path_;
  std::optional<VekMathTransformation> placement_;
  int loadingMode_ = 0, evaluationMode_ = 0;
  VekDftGenLoadCondition condition_ = nullptr;
  VekRep* rep_ = nullptr;  // not counted
  bool toDestroy_ = false;
  VekDftGenFilterCriteriaList criteria_;
};
