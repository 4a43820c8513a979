#include "requests/request_with_matrix.h"

#include "platform/drafting/generation_spec.h"
#include "platform/products/occurrences.h"
#include "platform/styles/style_services.h"
#include "requests/applicative_infos.h"
#include "requests/held_values.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDftGenRequestWithMatrixImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenRequestWithMatrixImpl, VekIDftGenRequestWithMatrix)
VEK_ANSWERS(VekDftGenRequestWithMatrixImpl, VekIDftGenRequestWithMatrixInternal)

HRESULT VekDftGenRequestWithMatrixImpl::SetGenRequest(const VekBaseUnknown_var& object) {
  object_ = object;
  return S_OK;
}
HRESULT VekDftGenRequestWithMatrixImpl::GetGenRequest(VekBaseUnknown_var& object) {
  if (!object_) return E_FAIL;
  object = object_;
  return S_OK;
}

HRESULT VekDftGenRequestWithMatrixImpl::SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) {
  return held::Keep(path, path_);
}
HRESULT VekDftGenRequestWithMatrixImpl::GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) {
  return held::Give(path_, path);
}
HRESULT VekDftGenRequestWithMatrixImpl::SetTransfo(const VekMathTransformation* placement) {
  return held::Keep(placement, placement_);
}
HRESULT VekDftGenRequestWithMatrixImpl::GetTransfo(VekMathTransformation** placement) {
  return held::Give(placement_, placement);
}

HRESULT VekDftGenRequestWithMatrixImpl::GetApplicativeInfoContainer(
    VekIDftGenApplicativeInfoContainer** container, bool create) {
  return GiveApplicativeInfos(infos_, container, create);
}

// ---- Style ----

HRESULT VekDftGenRequestWithMatrixImpl::GetGVSOverload(VekIDftGenGVSOverload** overload) {
  return held::Give(VekIDftGenGVSOverload_var(overload_), overload);
}

HRESULT VekDftGenRequestWithMatrixImpl::AddGVSAttributeDescriptions(
    const VekListValVekIDftGenGVSAttributeDescription& descriptions) {
  if (!descriptions.Size()) return S_OK;
  if (!overload_) overload_ = new VekDftGenGVSOverloadGenRequest;
  return overload_->AppendAttributeDescriptions(descriptions);
}

HRESULT VekDftGenRequestWithMatrixImpl::ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal* parent,
                                                             VekBaseUnknown* view) {
  if (!Switch::DRW_GVS_SPEC_FEATURE_UNCUT_HL_UNUSE || styleValues_) return S_OK;
  styleValues_.emplace();
  if (parent)
    *styleValues_ = {parent->GetUseWhenProjected(), parent->GetCutInSection(), parent->GetHiddenLines()};
  AskStyle(view);
  return S_OK;
}

void VekDftGenRequestWithMatrixImpl::AskStyle(VekBaseUnknown* view) {
  bool usesStyle = false;
  VekIDftGenParamAccess_var ofObject = object_, ofView = view;
  if (!ofObject || !ofView || FAILED(VekDftGVSToolbox::GetUseGVSSetting(view, usesStyle)) || !usesStyle)
    return;

  VekUnicodeString style;
  VekIHlrView_var named = view;
  if (!named || FAILED(named->GetGPSName(&style))) style = "DefaultGenerativeStyle.xml";
  ofView->DefineAccess(style, nullptr);
  VekIDftGenView_var generative = view;
  if (!generative || FAILED(ofObject->SetViewForGVSAccess(generative))) return;

  auto reads = [&](const char* name, int wanted) {
    int value = -1;
    return SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(ofView, ofObject, name, value)) && value == wanted;
  };
  if (reads("UseWhenProjected", 0)) styleValues_->useWhenProjected = 0;
  if (reads("CutInSection", 0)) styleValues_->cutInSection = 0;
  if (reads("HiddenLines", 1)) styleValues_->hiddenLines = 1;
}

// ---- Comparison ----

// What an element of a path stands for: one object for an instance and all its occurrences.
static VekBaseUnknown_var KeyOf(const VekIPrdObject_var& element) {
  if (VekIPLMNavOccurrence_var occurrence = element) {
    VekIPLMNavInstance_var instance;
    occurrence->GetRelatedInstance(instance.Receive());
    return instance;
  }
  if (VekIPLMNavInstance_var instance = element) return instance;
  if (VekIPLMNavRepOccurrence_var occurrence = element) {
    VekIPLMNavRepInstance_var instance;
    occurrence->GetRelatedRepInstance(instance.Receive());
    return instance;
  }
  return VekIPLMNavRepInstance_var(element);
}

bool VekDftGenRequestWithMatrixImpl::IsSameRequest(VekIDftGenRequestWithMatrix* other) {
  if (!other) return false;
  VekBaseUnknown_var otherObject;
  other->GetGenRequest(otherObject);
  if (otherObject != object_) return false;

  VekListValVekIPrdObject_var* received = nullptr;
  other->GetAbsolutePathOfInstances(&received);
  std::unique_ptr<VekListValVekIPrdObject_var> otherPath(received);
  if (!path_ || !otherPath) return !path_ && !otherPath;
  if (path_->Size() != otherPath->Size()) return false;
  // From the end, where paths differ first.
  for (int i = path_->Size(); i > 0; --i)
    if (KeyOf((*path_)[i]) != KeyOf((*otherPath)[i])) return false;
  return true;
}

unsigned VekDftGenRequestWithMatrixImpl::GetHashKey() {
  unsigned hash = object_ ? VekSimpleHashIt(object_->GetImpl()) : 0;
  if (path_)
    for (const VekIPrdObject_var& element : *path_)
      if (VekBaseUnknown_var key = KeyOf(element)) hash += VekSimpleHashIt(key->GetImpl());
  return hash;
}
