// What a scene answers to a view: its product, which the scene then hides, moves and colours.
#include "links/generation_context.h"
#include "links/scene_services.h"
#include "links/update_stamps.h"
#include "platform/drafting/generation_requests.h"
#include "platform/products/components.h"

class VekSceneGenRequestImpl : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekSceneGenRequestImpl, VekDftGenRequestAdpt)
 public:
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override {
    if (!context || !requests || !count) return E_INVALIDARG;
    VekIPrdObject_var product;
    VekDftGenSceneServices::GetSceneRoot(VekIPLMState_var(GetImpl()), product);
    const VekIDftGenRequest_var request = product;
    if (!request) return E_FAIL;
    const VekListValVekIPrdObject_var none;
    *count = 1;
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(request);
    (*requests)->SetAbsolutePathOfInstances(&none);
    return S_OK;
  }
  HRESULT GetOpenDependencies(VekDftGenContext* context, VekListPtrVekIPLMComponent& components,
                              VekListPtrVekIPLMComponent& roots) override {
    if (!context) return E_INVALIDARG;
    VekIPrdObject_var product;
    VekDftGenSceneServices::GetSceneRoot(VekIPLMState_var(GetImpl()), product);
    const VekIPLMComponent_var component = product;
    if (!component) return E_FAIL;
    for (VekListPtrVekIPLMComponent* list : {&components, &roots}) {
      VekIPLMComponent* handedOut = nullptr;
      component.GiveTo(&handedOut);
      list->Append(handedOut);
    }
    return S_OK;
  }
};
VEK_EXTENSION(VekSceneGenRequestImpl, VekCodeExtension, "USM_State")
VEK_ANSWERS(VekSceneGenRequestImpl, VekIDftGenRequest)
VEK_ANSWERS(VekSceneGenRequestImpl, VekIDftPublicGenRequest)

class VekESceneGenUpdateDetection : public VekDftGenUpdateDetectionAdpt {
  VEK_COMPONENT(VekESceneGenUpdateDetection, VekDftGenUpdateDetectionAdpt)
 public:
  HRESULT RetrieveUpdateStamp(int& stamp, int&, VekDftGenContext* context) override {
    const VekIPLMState_var scene = GetImpl();
    VekIPrdObject_var product;
    if (!scene || FAILED(VekDftGenSceneServices::GetSceneRoot(scene, product))) return E_FAIL;
    vekDftGenRepPolicy policy{2};
    int algorithms = 0, version = 0;
    GetRepPolicyFromGenContext(context, policy);
    GetTSAlgoFromGenContext(context, algorithms);
    if (context) context->GetCurrentViewVersion(version);
    stamp = VekDftGenUpdateStampServices::GetGlobalUpdateStamp(product, policy, scene, version, algorithms);
    return S_OK;
  }
};
VEK_EXTENSION(VekESceneGenUpdateDetection, VekCodeExtension, "USM_State")
VEK_ANSWERS(VekESceneGenUpdateDetection, VekIDftGenUpdateDetection)
