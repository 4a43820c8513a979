// Links from the drawing to 3D objects.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekMathTransformation;
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftPublicGenRequest);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPLMNavRepOccurrence);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIPrdRepInstance);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekOmbObjectInContext);

// A 3D object seen from a drawing: root product, path of product instances, representation, element. Each part but
// the root may be missing. `load` other than 0 may load what is not there yet.
class VekIDftLinkableObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftLinkableObject)
  // The most precise part: the element, else the representation, else the product.
  virtual VekBaseUnknown_var GetLinkedObject(int load) = 0;
  virtual HRESULT GetLinkedObject(int load, const IID& iid, void** object) = 0;
  virtual int GetType() = 0;
  // The innermost product.
  virtual VekIProduct_var GetProduct(int load = 0) = 0;
  virtual VekIPrdObject_var GetRootProduct() = 0;
  virtual HRESULT GetPathOfInstances(VekListValVekIPrdObject_var& path) = 0;
  virtual HRESULT GetComponentsOfPath(VekListPtrVekIPLMComponent& components) = 0;
  // S_OK when both designate the same object through the same path, E_FAIL when not.
  virtual HRESULT Compare(VekIDftLinkableObject* other) = 0;
  // The last object of the link, as an identity: nothing is loaded.
  virtual VekBaseUnknown_var GetTarget() = 0;
  virtual VekIPrdRepInstance_var GetRepInstance(int load = 0) = 0;
  virtual VekIPLMNavRepOccurrence_var GetRepOccurrence(int load = 0) = 0;
  virtual VekIPLMNavRepOccurrence_var GetRepOccurrence(const VekBaseUnknown_var& rootOccurrence) = 0;
  virtual VekIPLMNavOccurrence_var GetProductOccurrence(const VekBaseUnknown_var& rootOccurrence) = 0;
  // The designated occurrence: one pointer each. Without reference.
  virtual VekOmbObjectInContext* GetObjectInContext() = 0;
  virtual HRESULT GetObjectInContext(const IID& iid, void** object) = 0;
  // The placement below the root product.
  virtual HRESULT GetTransformation(VekMathTransformation& transformation) = 0;
  // Of the representation, else of the product.
  virtual VekIPLMNavOccurrence_var GetOccurrence(int load = 0) = 0;
  virtual VekBaseUnknown_var GetReference() = 0;
  virtual VekIPLMComponent* GetPLMComponent() = 0;
  virtual VekIDftPublicGenRequest_var GetPublicRequest() = 0;
  // Something is designated.
  virtual bool IsValid() = 0;
  virtual bool IsRootPositioned() = 0;
};
