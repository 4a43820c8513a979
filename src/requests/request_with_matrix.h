// One object to generate, in its place.
#pragma once

#include <optional>

#include "platform/drafting/generation_protocol.h"
#include "platform/math/transformations.h"
#include "platform/products/structure.h"
#include "requests/style_overloads.h"

class VekDftGenRequestWithMatrixImpl : public VekIDftGenRequestWithMatrixInternal {
  VEK_COMPONENT(VekDftGenRequestWithMatrixImpl)
 public:
  HRESULT SetGenRequest(const VekBaseUnknown_var& object) override;
  HRESULT GetGenRequest(VekBaseUnknown_var& object) override;
  HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) override;
  HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) override;
  HRESULT SetTransfo(const VekMathTransformation* placement) override;
  HRESULT GetTransfo(VekMathTransformation** placement) override;
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container, bool create) override;
  HRESULT GetGVSOverload(VekIDftGenGVSOverload** overload) override;

  void SetExcluded() override { excluded_ = true; }
  bool IsExcluded() override { return excluded_; }
  // Once a request, and only while the switch DRW_GVS_SPEC_FEATURE_UNCUT_HL_UNUSE is on: takes the parent's
  // values, and lets the style of the view decide anew for this object.
  HRESULT ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal* parent, VekBaseUnknown* view) override;
  int GetUseWhenProjected() override { return styleValues_ ? styleValues_->useWhenProjected : -1; }
  int GetCutInSection() override { return styleValues_ ? styleValues_->cutInSection : -1; }
  int GetHiddenLines() override { return styleValues_ ? styleValues_->hiddenLines : -1; }
  bool IsSameRequest(VekIDftGenRequestWithMatrix* other) override;
  // Equal for requests that are the same.
  unsigned GetHashKey() override;
  void SetLinkOnTool() override { linkOnTool_ = true; }
  bool IsLinkOnTool() override { return linkOnTool_; }
  HRESULT AddGVSAttributeDescriptions(
      const VekListValVekIDftGenGVSAttributeDescription& descriptions) override;

 private:
  struct StyleValues {
    int useWhenProjected = -1, cutInSection = -1, hiddenLines = -1;
  };
  void AskStyle(VekBaseUnknown* view);

  VekBaseUnknown_var object_;
  std::optional<VekMathTransformation> placement_;
  std::optional<VekListValVekIPrdObject_var> path_;
  VekIDftGenApplicativeInfoContainer_var infos_;
  VekDftGenGVSOverloadGenRequest_var overload_;
  std::optional<StyleValues> styleValues_;
  bool excluded_ = false, linkOnTool_ = false;
};
