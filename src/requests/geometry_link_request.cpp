// A link that stands between a view and a part of which only the geometry is loaded. It generates nothing:
// what it leads to does.
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/links.h"
#include "platform/geometry/objects.h"
#include "platform/runtime/documents.h"

// Keeps no state: each call looks up the target again through FindBehind and passes its arguments
// on unchanged. When there is no target that answers requests, the call returns E_FAIL and leaves
// the caller's outputs untouched.
class VekDftGenRequestBRepModeImpl : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekDftGenRequestBRepModeImpl, VekDftGenRequestAdpt)
 public:
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override {
    const VekIDftGenRequest_var behind = FindBehind(context);
    return behind ? behind->GetGenRequest(context, requests, count) : E_FAIL;
  }
  HRESULT GetResults(VekDftGenContext* context, VekDftGenResult** results, int* count) override {
    const VekIDftGenRequest_var behind = FindBehind(context);
    return behind ? behind->GetResults(context, results, count) : E_FAIL;
  }
  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override {
    const VekIDftGenRequest_var behind = FindBehind(context);
    return behind ? behind->GetLightResults(context, results, count) : E_FAIL;
  }
  HRESULT GetTemporaryGeometry(VekDftGenContext* context, VekDftGenResult** results, int* count) override {
    const VekIDftGenRequest_var behind = FindBehind(context);
    return behind ? behind->GetTemporaryGeometry(context, results, count) : E_FAIL;
  }
  HRESULT ReleaseTmpGeomety() override {
    // There is no context to tell the element to, which FindBehind allows. The link is followed
    // anew, so the release goes to whatever it points to now.
    const VekIDftGenRequest_var behind = FindBehind(nullptr);
    return behind ? behind->ReleaseTmpGeomety() : E_FAIL;
  }
  HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID& iid,
                         VekIUnknownList** representations) override {
    const VekIDftGenRequest_var behind = FindBehind(context);
    if (!behind) return E_FAIL;
    try {
      // Has to stay a named local in front of the call: it lives until the call is over and is
      // destroyed even when the call throws.
      ZulTkCompatCtx compatibility;
      return behind->GetSymbolicRep(context, factory, iid, representations);
    } catch (const VekErrorPtr<VekError>&) {
      // Only errors of this kind become a result code; other exceptions go on to the caller.
      return E_FAIL;
    }
  }

 private:
  // Tells the context which element the link points to.
  VekIDftGenRequest_var FindBehind(VekDftGenContext* context) {
    const VekIDftBRepModeLink_var link = GetImpl();
    VekILinkableObject_var element;
    VekBaseUnknown_var target;
    // Both the element and the target are needed. A link that knows its target but no element
    // counts as leading nowhere.
    if (!link || FAILED(link->GetPointedElement(element.Receive())) || !element ||
        FAILED(link->GetTarget(target.Receive())))
      return nullptr;
    const VekIDftGenRequest_var request = target;
    // Done last, so the context stays unchanged when the target answers no requests. It still
    // comes before the forwarded call, which can then read the element from the context.
    if (request && context) context->SetLastShapeFeature(element);
    return request;
  }
};
VEK_EXTENSION(VekDftGenRequestBRepModeImpl, VekCodeExtension, "VekDftBRepModeLinkImpl")
VEK_ANSWERS(VekDftGenRequestBRepModeImpl, VekIDftGenRequest)
VEK_ANSWERS(VekDftGenRequestBRepModeImpl, VekIDftPublicGenRequest)
