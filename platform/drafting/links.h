// Links from the drawing to 3D objects.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekMathTransformation;
VEK_HANDLES(VekCell);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftPublicGenRequest);
VEK_HANDLES(VekILinkableObject);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPLMNavRepOccurrence);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIPrdRepInstance);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekOmbObjectInContext);

// A 3D object seen from a drawing: root product, path of product instances, representation, element. Each
// part but the root may be missing. `load` other than 0 may load what is not there yet.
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

// Stands between a view and one element of a part.
class VekIDftBRepModeLink : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftBRepModeLink)
  virtual HRESULT GetPointedElement(VekILinkableObject** element) = 0;
  // The object whose requests are used.
  virtual HRESULT GetTarget(VekBaseUnknown** target) = 0;
  // 0: the whole of it.
  virtual int GetIdentifier() = 0;
};
VEK_HANDLES(VekIDftBRepModeLink);

// ---- Connectors: features that tie an element of a view, or a profile, to a cell of a 3D body ----

// What they are. Deleting one never touches the 3D.
class VekIConnector : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIConnector)
};
VEK_HANDLES(VekIConnector);

class VekIDrwConnector : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwConnector)
  // As it is now; fails when it is lost.
  virtual HRESULT GetCell(VekCell_var& cell) = 0;
  // From the body's coordinates into those of its root product; new, for the caller. Null when it stands for
  // itself.
  virtual VekMathTransformation* GetTransformation() = 0;
  virtual VekIDftLinkableObject_var GetLinkedElement() = 0;
  // The 3D element itself.
  virtual HRESULT GetElement(const IID& iid, void** element) = 0;
  // 4: tied to a feature instead of a cell.
  virtual int GetType() = 0;
};
VEK_HANDLES(VekIDrwConnector);

class VekIDrwConnectorFeatureAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwConnectorFeatureAccess)
  virtual VekISpecObject_var GetFeature() = 0;
};
VEK_HANDLES(VekIDrwConnectorFeatureAccess);

// A father that answers it is linked instead of its child.
class VekIConnection : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIConnection)
};
VEK_HANDLES(VekIConnection);
