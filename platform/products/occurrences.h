// Navigation below a root product, and objects together with the path that leads to them.
//
// A path of instances leaves out the root: first comes the instance in the root, last the object itself or
// its representation instance or occurrence.
#pragma once

#include <memory>

#include "platform/products/structure.h"
#include "platform/runtime/documents.h"

class VekPathElement;
VEK_HANDLES(VekILinkableObject);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPLMNavRepOccurrence);
VEK_HANDLES(VekIWSPPVS);

// Answered by product references.
class VekIPLMNavReference : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMNavReference)
};
VEK_HANDLES(VekIPLMNavReference);

class VekIPLMNavInstance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMNavInstance)
  // The reference that holds the instance.
  virtual HRESULT GetParentReference(const IID& iid, void** reference) = 0;
  // The reference that it places.
  virtual HRESULT GetReference(const IID& iid, void** reference) = 0;
};
VEK_HANDLES(VekIPLMNavInstance);

class VekIPLMNavRepInstance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMNavRepInstance)
  virtual HRESULT GetParentReference(const IID& iid, void** reference) = 0;
  virtual HRESULT GetReference(const IID& iid, void** reference) = 0;
};
VEK_HANDLES(VekIPLMNavRepInstance);

class VekIPLMNavOccurrence : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMNavOccurrence)
  // The product that it stands for: its instance, for a root its reference.
  virtual HRESULT GetRelatedObject(const IID& iid, void** object) = 0;
  // None for a root.
  virtual HRESULT GetRelatedInstance(VekIPLMNavInstance** instance) = 0;
  virtual HRESULT GetRelatedReference(VekIPLMNavReference** reference) = 0;
  // The occurrences just below, in order.
  virtual HRESULT ListChildren(VekListValVekBaseUnknown_var& children) = 0;
  virtual HRESULT ListRepOccurrences(VekListValVekBaseUnknown_var& occurrences) = 0;
  // The first of them.
  virtual HRESULT GetRepOccurrence(VekIPLMNavRepOccurrence** occurrence, int = 0) = 0;
};

class VekIPLMNavRepOccurrence : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMNavRepOccurrence)
  virtual HRESULT GetRelatedRepInstance(VekIPLMNavRepInstance** instance) = 0;
  // The same, as a product object.
  virtual HRESULT GetRelatedObject(const IID& iid, void** object) = 0;
  virtual HRESULT GetRepReference(const IID& iid, void** reference) = 0;
  virtual HRESULT GetPLMComponent(VekIPLMComponent** component) = 0;
};

// Optional on representation occurrences.
class VekIPLMEditRepOccurrence : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMEditRepOccurrence)
  // True when the occurrence is loaded in a mode of its own, and not its reference.
  virtual bool IsRepOverloaded() = 0;
};
VEK_HANDLES(VekIPLMEditRepOccurrence);

class VekPLMOccurrenceIterator;

// A product or representation occurrence as a value.
class VekPLMOccurrenceWrapper {
 public:
  VekPLMOccurrenceWrapper() = default;
  VekPLMOccurrenceWrapper(VekIPLMNavOccurrence* occurrence);
  // The occurrence at the end of a path below the root; the path may end with a representation. Not valid
  // when the path does not lead through the root's instances.
  VekPLMOccurrenceWrapper(VekIPLMNavOccurrence* root, const VekListValVekIPrdObject_var& path);
  VekPLMOccurrenceWrapper(VekIPLMNavOccurrence* root, const VekListPtrVekIPLMComponent& path);

  bool IsValid() const { return occurrence_.Get(); }
  // Null when not valid.
  VekBaseUnknown_var GetOccurrence() const { return occurrence_; }
  // Of a product occurrence its first representation occurrence.
  HRESULT GetPLMNavRepOccurrenceObject(const IID& iid, void** occurrence) const;
  HRESULT GetRepReference(const IID& iid, void** reference) const;
  // Core type 3 asks for representations, any other for products. Products are listed down to `levels`.
  HRESULT ScanChildren(int levels, int coreType, VekPLMOccurrenceIterator& children) const;
  // The path of the object below that of its root, which may be null.
  HRESULT BuildPathElement(VekPathElement* base, VekPathElement** path) const;

 private:
  friend class VekPLMOccurrenceIterator;
  VekBaseUnknown_var occurrence_;
};

class VekPLMOccurrenceIterator {
 public:
  // E_FAIL, with `child` unchanged, past the end.
  HRESULT Next(VekPLMOccurrenceWrapper& child);

 private:
  friend class VekPLMOccurrenceWrapper;
  VekListValVekBaseUnknown_var occurrences_;
  int position_ = 0;
};

class VekIOccurrenceServices3 : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIOccurrenceServices3)
  // The instances from the root down to the object, itself included.
  virtual HRESULT GetPathOfFirstInstances(VekBaseUnknown* occurrenceOrInstance,
                                          VekListValVekBaseUnknown_var& path) = 0;
  // The root occurrence of the reference.
  virtual HRESULT GetOccurrence(VekIPLMNavReference* reference, VekBaseUnknown* context, int, int,
                                VekIPLMNavOccurrence** occurrence) = 0;
};
VEK_HANDLES(VekIOccurrenceServices3);
// Without reference; lives until the process ends.
VekIOccurrenceServices3* VekGetOccurrenceServices();

// Answered by product references: each keeps one root occurrence.
class VekIDftGenRootOccurrenceMgt : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenRootOccurrenceMgt)
  // Made when there is none.
  virtual HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) = 0;
  // Null gives it up.
  virtual HRESULT SetRootOccurrence(VekIPLMNavOccurrence* occurrence) = 0;
  // Called after a root occurrence was taken or a root was opened.
  virtual HRESULT Prepare() = 0;
};
VEK_HANDLES(VekIDftGenRootOccurrenceMgt);

// Describes one occurrence, whatever object stands for it.
class PLMIOmbVirtualObjectDescriptor : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(PLMIOmbVirtualObjectDescriptor)
  virtual HRESULT GetRootProduct(VekBaseUnknown** root) = 0;
  // With a reference on each component for the caller.
  virtual HRESULT GetPath(VekListPtrVekIPLMComponent& path) = 0;
  // Fails when no representation is designated.
  virtual HRESULT GetRepInstance(VekBaseUnknown** instance) = 0;
  // Same root, path and representation instance.
  virtual bool IsSame(PLMIOmbVirtualObjectDescriptor* other) = 0;
};
VEK_HANDLES(PLMIOmbVirtualObjectDescriptor);

// A component, or an element of its geometry, together with the path of components that leads to it.
class VekOmbObjectInContext : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekOmbObjectInContext)
 public:
  // The path begins with the root product or with an instance in it, and may be empty: then the component is
  // its own context.
  static HRESULT CreateObjectInContext(const VekListPtrVekIPLMComponent& path, VekIPLMComponent* component,
                                       VekOmbObjectInContext** object);
  // A face, plane, body, sketch or 3D-annotation view; the path ends with the component that holds it.
  static HRESULT CreateElementInContext(const VekListPtrVekIPLMComponent& path, VekBaseUnknown* element,
                                        VekOmbObjectInContext** object);

  // Asks what it stands for: the element, the occurrence to which the path leads, or the component alone.
  HRESULT QueryInterface(const IID& iid, void** object);
  HRESULT GetPLMComponent(VekIPLMComponent** component);
  HRESULT GetRootContext(const IID& iid, void** root);
  // E_FAIL when no filter leads to the object.
  HRESULT GetWorkspaceFilter(VekIWSPPVS** filter);
  // The component's occurrence; null without a path.
  VekILinkableObject_var GetOccurrence() const { return occurrence_; }

 private:
  VekIPLMComponent_var component_;
  VekBaseUnknown_var root_, occurrence_, object_;
};
VEK_HANDLES(VekOmbObjectInContext);

// What was picked in 3D: an object in its product context. Answers VekILinkableObject.
class VekIPLOInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLOInfo)
  // 0 when it still designates something.
  virtual HRESULT Check() = 0;
  // A face, plane, body, sketch or 3D-annotation view.
  virtual HRESULT GetObject(VekBaseUnknown** object) = 0;
  virtual HRESULT GetProduct(VekIPrdObject** product) = 0;
  virtual HRESULT GetObjectInContext(VekOmbObjectInContext** object) = 0;
  virtual HRESULT SetOccurrence(VekILinkableObject* occurrence) = 0;
};
VEK_HANDLES(VekIPLOInfo);

class VekIPLOFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLOFactory)
  // The instances from the root down to the product, itself included; none for a root.
  virtual HRESULT GetProductPath(VekBaseUnknown* product, VekListValVekIPrdObject_var& path) = 0;
  // The occurrence at the end of the path, below the root product.
  virtual HRESULT GetLinkableOccurrence(VekIPrdObject* root, const VekListValVekIPrdObject_var& path,
                                        VekILinkableObject** occurrence) = 0;
  virtual HRESULT CreatePLOInfo(VekIPLOInfo** info) = 0;
  // Of what was picked.
  virtual HRESULT CreatePLOInfo(VekOmbObjectInContext* object, VekIPLOInfo** info) = 0;
};
VEK_HANDLES(VekIPLOFactory);
// Without reference; lives until the process ends.
VekIPLOFactory* VekGetPLOFactory();
