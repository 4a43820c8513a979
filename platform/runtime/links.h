// Relations of stored objects to PLM components, and the opening of components.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekILinkableObject);

// ---- Relations ----

class VekOmbCuteUniversalLink {
 public:
  // A link to a PLM filter, to be kept in an external-link attribute.
  static HRESULT Create(VekILinkableObject* object, VekBaseUnknown** link);
};

class VekComponentId {
 public:
  explicit VekComponentId(VekBaseUnknown* component) : component_(component) {}
  // Empty when the component has none.
  VekUnicodeString GetAlias() const;
  VekBaseUnknown* GetComponent() const { return component_; }

 private:
  VekBaseUnknown_var component_;
};
using VekListPtrVekComponentId = VekListPtr<VekComponentId>;

// One link of a relation.
class VekOmbLinkProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekOmbLinkProperties)
  // Property 10 is the object that holds the link; null for any other. Without reference.
  virtual VekBaseUnknown* GetProperty(int property) = 0;
  // Cuts the link.
  virtual HRESULT Isolate() = 0;
};
VEK_HANDLES(VekOmbLinkProperties);

// A relation groups the links that lead to one component.
class VekOmbRelation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekOmbRelation)
  // "DFT_ViewDefinition" or "DFT_Result".
  virtual VekUnicodeString GetName() = 0;
  virtual VekListValVekOmbLinkProperties ListLinks() = 0;
  // Lives as long as the relation; null when the component is not known.
  virtual VekComponentId* GetTargetComponentId() = 0;
  // 0 when the link leads to a loaded component.
  virtual int GetResolutionStatus(VekOmbLinkProperties* link) = 0;
};
VEK_HANDLES(VekOmbRelation);

// Answered by features that keep links, and by representations for the links kept in them.
class VekIOmbRelations : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIOmbRelations)
  virtual VekListValVekOmbRelation ListRelations() = 0;
};
VEK_HANDLES(VekIOmbRelations);

class VekOmbLinksAndRelationsDescriptor {
 public:
  explicit VekOmbLinksAndRelationsDescriptor(VekBaseUnknown* feature) : relations_(feature) {}
  void SetMinimalMode() {}
  VekListValVekOmbRelation ListRelations() const {
    return relations_ ? relations_->ListRelations() : VekListValVekOmbRelation();
  }

 private:
  VekIOmbRelations_var relations_;
};

class VekAdpRestrictedELRAccess {
 public:
  explicit VekAdpRestrictedELRAccess(VekBaseUnknown* monitor = nullptr) {}
  // What relations know of their components is always at hand.
  HRESULT EnsureELRInformationAvailability(const VekListPtrVekComponentId& components, int) { return S_OK; }
};

// ---- Rerouting ----

// The paths of components that the relations of a drawing go through, to walk and to edit.
class VekOmbRelationSpecifications : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekOmbRelationSpecifications)
  // To the first one, then to the next; false at the end.
  virtual bool Next() = 0;
  // Of the present one, from the root down. Without references.
  virtual VekListPtrVekIPLMComponent GetPath() = 0;
  // The view whose features lead there. Without reference.
  virtual VekBaseUnknown* GetView() = 0;
  virtual void SetNewPath(const VekListPtrVekIPLMComponent& path) = 0;
  // Gives each edited relation its new path: S_FALSE when there was nothing to do.
  virtual HRESULT Apply() = 0;
};
VEK_HANDLES(VekOmbRelationSpecifications);

// Answered by the representation of a drawing.
class VekIOmbRelationalContent : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIOmbRelationalContent)
  virtual HRESULT GetRelationSpecifications(VekOmbRelationSpecifications** specifications) = 0;
};
VEK_HANDLES(VekIOmbRelationalContent);

class VekOmbRelationalBrowseServices {
 public:
  static HRESULT GetRelationSnapshotSpecifications(VekBaseUnknown* representation, void* filter,
                                                   VekOmbRelationSpecifications** specifications);
};
class VekOmbRelationalEditServices {
 public:
  // Applies the edited paths; S_FALSE when nothing was done.
  static HRESULT RerouteForDrafting(VekOmbRelationSpecifications* specifications);
};

// ---- Opening ----

class VekVUDNavOpenParameters {
 public:
  // 0x4000000 opens no editor.
  explicit VekVUDNavOpenParameters(int mode = 0x4805020) : mode_(mode) {}
  HRESULT GetMode(int* mode) const {
    if (!mode) return E_INVALIDARG;
    *mode = mode_;
    return S_OK;
  }
  void SetMode(int mode) { mode_ = mode; }

 private:
  int mode_;
};

class VekIPLMOpen : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMOpen)
  // The loaded objects, in the order of the components.
  virtual HRESULT Open(const VekListPtrVekIPLMComponent& components,
                       const VekVUDNavOpenParameters& parameters, int, int,
                       VekListValVekBaseUnknown_var& loaded) = 0;
  virtual HRESULT OpenEditors(VekBaseUnknown* roots, VekListValVekBaseUnknown_var& editors) = 0;
};
VEK_HANDLES(VekIPLMOpen);
