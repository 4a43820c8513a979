#include "preprocessing/selective_loading.h"

#include "links/data_toolbox.h"
#include "platform/drafting/links.h"
#include "platform/runtime/errors.h"

RepLoadingModes::Mode* RepLoadingModes::Find(VekBaseUnknown* representation) {
  auto found = entries_.find(representation->GetImpl(0));
  return found == entries_.end() ? nullptr : &found->second.mode;
}

RepLoadingModes::Mode& RepLoadingModes::Record(VekBaseUnknown* representation, Mode mode) {
  return entries_.insert_or_assign(representation->GetImpl(0), Entry{representation, mode})
      .first->second.mode;
}

// A representation is loaded through its reference, unless its occurrence is loaded in a mode of its own.
static VekBaseUnknown_var FindLoadedObject(const VekIPLMNavRepOccurrence_var& occurrence) {
  VekIPLMEditRepOccurrence_var own = occurrence;
  if (own && own->IsRepOverloaded()) return occurrence;
  VekIPrdObject_var reference;
  occurrence->GetRepReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
  return reference;
}

// Load dependencies count the modes one higher: 4 is everything. All else asks for nothing.
static RepLoadingModes::Mode ModeOfDependency(int counted) {
  if (counted < 2 || counted > 4) return VekIPrdWorkMode::NotLoaded;
  return static_cast<RepLoadingModes::Mode>(counted - 1);
}

std::unique_ptr<VekDrwSelectiveLoadingCondition> VekDrwSelectiveLoadingCondition::CreateCondition(
    VekIDftGenUpdateBufferNode* node, VekIDftGenLoadDependency* dependency) {
  if (!node || !dependency) return nullptr;
  std::unique_ptr<VekDrwSelectiveLoadingCondition> condition(new VekDrwSelectiveLoadingCondition);
  VekBaseUnknown_var object;
  node->GetLinkableObject(object);
  VekIDftLinkableObject_var link = object;
  condition->occurrence_ = link ? link->GetRepOccurrence(0) : VekIPLMNavRepOccurrence_var();
  if (!condition->occurrence_) dependency->GetRepOccurrence(condition->occurrence_.Receive());
  if (!condition->occurrence_) {
    VekSysLogAbend("VekDrwSelectiveLoadingItem : Impossible to find the rep occurrence to load.");
    return nullptr;
  }
  condition->loaded_ = FindLoadedObject(condition->occurrence_);
  if (!condition->loaded_) return nullptr;
  condition->dependency_ = dependency;
  condition->node_ = node;

  int evaluationMode = 0, mode = 0;
  VekDftGenLoadCondition function = nullptr;
  if (VekIDftGenLoadDependencyInternal_var details = dependency)
    details->GetConditionalLoadingMode(evaluationMode, function, mode);
  condition->requiredMode_ = ModeOfDependency(mode);
  if (function && (evaluationMode == 2 || evaluationMode == 3))
    condition->pendingMode_ = ModeOfDependency(evaluationMode);
  else if (function)
    VekSysLogAbend(
        "VekDrwSelectiveLoadingItem : Unexpected loading mode required to evaluate the condition of a load "
        "dependency.");
  return condition;
}

HRESULT VekDrwSelectiveLoadingCondition::Evaluate(VekDftGenContext* context) {
  if (!context) return E_INVALIDARG;
  if (!pendingMode_) return S_FALSE;
  VekIDftGenLoadDependencyInternal_var details = dependency_;
  int evaluationMode = 0, mode = 0;
  VekDftGenLoadCondition function = nullptr;
  if (!details || FAILED(details->GetConditionalLoadingMode(evaluationMode, function, mode)) || !function)
    return E_FAIL;
  if (!function(context, context, details)) requiredMode_ = ModeOfDependency(evaluationMode);
  pendingMode_ = VekIPrdWorkMode::NotLoaded;
  return S_OK;
}

RepLoadingModes::Mode VekDrwSelectiveLoadingCondition::GetRepLoadingMode(RepLoadingModes& modes) const {
  if (const auto* known = modes.Find(loaded_)) return *known;
  RepLoadingModes::Mode mode = VekIPrdWorkMode::NotLoaded;
  VekDrwGenDataToolBox::GetRepLoadingMode(occurrence_, mode);
  return modes.Record(loaded_, mode);
}

HRESULT VekDrwSelectiveLoadingCondition::SwitchRepLoadingMode(RepLoadingModes::Mode mode,
                                                              RepLoadingModes& modes,
                                                              VekIOmiSwitchEngine* engine) const {
  if (!engine) return E_INVALIDARG;
  RepLoadingModes::Mode* known = modes.Find(loaded_);
  if (!known) return E_FAIL;
  if (*known == mode) return S_FALSE;
  *known = mode;
  VekDrwGenDataToolBox::SwitchRepLoadingMode(VekIPrdObject_var(loaded_), engine, nullptr);
  return S_OK;
}
