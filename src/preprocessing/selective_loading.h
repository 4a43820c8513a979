// Which representations must be loaded, and how far, before a view can be generated.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "interfaces/view_links.h"
#include "platform/drafting/generation_context.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"

// How far each representation is loaded now. It is read once, and follows every switch that is asked for.
class RepLoadingModes {
 public:
  using Mode = VekIPrdWorkMode::RepMode;
  // Null when nobody asked for the representation yet.
  Mode* Find(VekBaseUnknown* representation);
  Mode& Record(VekBaseUnknown* representation, Mode mode);

 private:
  struct Entry {
    VekBaseUnknown_var representation;  // keeps the key alive
    Mode mode;
  };
  std::unordered_map<VekBaseUnknown*, Entry> entries_;
};

// One load dependency of a request.
class VekDrwSelectiveLoadingCondition {
 public:
  // Null when the node shows no representation that could be loaded.
  static std::unique_ptr<VekDrwSelectiveLoadingCondition> CreateCondition(
      VekIDftGenUpdateBufferNode* node, VekIDftGenLoadDependency* dependency);

  VekIDftGenUpdateBufferNode* GetBufferNode() const { return node_; }
  VekIDftGenLoadDependency* GetLoadDependency() const { return dependency_; }
  VekIPLMNavRepOccurrence* GetObject() const { return occurrence_; }
  // How far the dependency wants it loaded, whatever the view needs; NotLoaded when it asks for nothing.
  RepLoadingModes::Mode GetRequiredMode() const { return requiredMode_; }
  // How far the representation must be loaded before the condition can be evaluated; NotLoaded when it was,
  // or when there is none.
  RepLoadingModes::Mode GetPendingMode() const { return pendingMode_; }
  // S_FALSE when there is nothing to evaluate.
  HRESULT Evaluate(VekDftGenContext* context);
  RepLoadingModes::Mode GetRepLoadingMode(RepLoadingModes& modes) const;
  // Adds the representation to the engine, which the caller runs. S_FALSE when it is loaded like that
  // already.
  HRESULT SwitchRepLoadingMode(RepLoadingModes::Mode mode, RepLoadingModes& modes,
                               VekIOmiSwitchEngine* engine) const;

  int filterStatus = 0;   // VekDrwFilterStatus
  int filterElement = 0;  // its number in the filter, from 1; 0 when it is not there

 private:
  VekDrwSelectiveLoadingCondition() = default;

  VekIPLMNavRepOccurrence_var occurrence_;
  VekBaseUnknown_var loaded_;  // what is switched: the occurrence, or its reference
  VekIDftGenLoadDependency_var dependency_;
  VekIDftGenUpdateBufferNode_var node_;
  RepLoadingModes::Mode requiredMode_ = VekIPrdWorkMode::NotLoaded;
  RepLoadingModes::Mode pendingMode_ = VekIPrdWorkMode::NotLoaded;
};

// A request that depends on representations.
struct VekDrwSelectiveLoadingItem {
  VekDftGenContext_var context;
  VekIDftGenRequestWithMatrix_var request;
  VekIDftGenUpdateBufferNode_var node;
  std::vector<VekIDftGenRequestWithMatrixInternal_var> below;  // requests that this one led to
  std::vector<std::unique_ptr<VekDrwSelectiveLoadingCondition>> conditions;
  int status = 0;  // VekDrwFilterStatus
};
