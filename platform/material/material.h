// Materials, their drafting domain, and what the library adds to it. No material on an object is a normal
// answer.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"
#include "platform/visualisation/graphic_material.h"

VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekOmbObjectInContext);
VEK_HANDLES(VekIMaterialReference);

// ---- Materials ----

// One domain of a material: what an application keeps about it.
class VekIMaterialDomain : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMaterialDomain)
  // The domain's feature of this type ("DrwFeatureMaterial"); E_FAIL when it has none.
  virtual HRESULT GetFeature(const char* type, VekISpecObject** feature) = 0;
};
VEK_HANDLES(VekIMaterialDomain);

class VekIMaterialReference : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMaterialReference)
  // Appends the domains of this type, in order.
  virtual HRESULT GetDomains(const VekUnicodeString& domainType, VekListValVekBaseUnknown_var& domains) = 0;
  // The feature of the first domain that has one of this type.
  virtual HRESULT GetDomainFeature(const char* type, VekISpecObject** feature) = 0;
};

// A material on one object. Its representation (VekI3DGeoVisu) is an empty group that has the graphic
// material and its application; there is none when the object looks as it would without.
class VekIMatNewMaterialInstance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMatNewMaterialInstance)
  virtual HRESULT GetReference(VekIMaterialReference** reference) = 0;
};
VEK_HANDLES(VekIMatNewMaterialInstance);

// A material with one drafting domain. `draftingFeature` answers VekIDrwMaterial; null for a material without
// domain. Without `graphics`, bodies look as they would without material.
VekIMaterialReference_var VekCreateMaterial(VekISpecObject* draftingFeature,
                                            VekGraphicMaterial* graphics = nullptr);

class VekMatAppliedAccess {
 public:
  // Whether any object has a material: to ask for thousands in vain takes long.
  static bool IsInUse();
  // The material applied to the object, or to the part that holds it, as the interface of this name
  // ("VekIMatNewMaterialInstance", "VekIMaterialReference"). E_FAIL when there is none.
  static HRESULT GetMaterialCore(VekOmbObjectInContext* object, const char* interfaceName, void** out);
  // Null takes the material off. Without application, its image comes from all sides.
  static HRESULT SetMaterial(VekBaseUnknown* object, VekIMaterialReference* material,
                             VekMaterialApplication* application = nullptr);
};

class VekMaterialTools {
 public:
  static VekUnicodeString GetDomainDraftingType() { return "Drafting_MaterialDomain"; }
};

// How the cut faces of a material are drawn: one record of name, second text and pattern.
class VekIDrwMaterial : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwMaterial)
  virtual HRESULT GetDraftingInfo(VekUnicodeString& name, VekUnicodeString& text,
                                  VekISpecObject_var& pattern) = 0;
  virtual HRESULT SetDraftingInfo(const VekUnicodeString& name, const VekUnicodeString& text,
                                  const VekISpecObject_var& pattern) = 0;
};
VEK_HANDLES(VekIDrwMaterial);

// ---- The domain of an application: asked of its root feature, of its domain manager and of its features
// ----

class VekIMaterialDomainRelay : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMaterialDomainRelay)
  // `type`: name of the manager's start-up.
  virtual HRESULT FindOrCreateDomainManager(const VekUnicodeString& type) = 0;
  // E_FAIL when the manager is of another type, which is handed out all the same. An empty type fits every
  // manager.
  virtual HRESULT GetDomainManager(const VekUnicodeString& type, VekISpecObject** manager) = 0;
};
VEK_HANDLES(VekIMaterialDomainRelay);

// Called when a representation gets its first material.
class VekISimRepInitialization : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISimRepInitialization)
  virtual HRESULT InitializeReference(VekBaseUnknown* representation) = 0;
  virtual HRESULT InitializeContainer(VekBaseUnknown* container) = 0;
  virtual HRESULT InitializeRoot(VekBaseUnknown* root) = 0;
  virtual void BeforeInitialization(VekBaseUnknown* representation) = 0;
  virtual void AfterInitialization(VekBaseUnknown* representation) = 0;
};
VEK_HANDLES(VekISimRepInitialization);

class VekIMaterialDomainInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMaterialDomainInfo)
  virtual HRESULT LoadDomain() = 0;
  // Late type of the feature on which the domain hangs.
  virtual HRESULT GetRootType(VekUnicodeString& lateType) = 0;
  virtual HRESULT GetCatalogName(VekUnicodeString& name) = 0;
  virtual HRESULT GetClientCatalogName(VekUnicodeString& name) = 0;
  virtual HRESULT AllowsSeveralDomains(int& allowed) = 0;
  virtual int GetIntegrationInfo() = 0;
  virtual int GetIntegrationMode() = 0;
};
VEK_HANDLES(VekIMaterialDomainInfo);

class VekMatDomainInfoAdapter : public VekIMaterialDomainInfo {
  VEK_COMPONENT(VekMatDomainInfoAdapter)
 public:
  HRESULT LoadDomain() override { return S_OK; }
  HRESULT GetRootType(VekUnicodeString& lateType) override { return E_NOTIMPL; }
  HRESULT GetCatalogName(VekUnicodeString& name) override { return E_NOTIMPL; }
  HRESULT GetClientCatalogName(VekUnicodeString& name) override {
    name = "";
    return S_OK;
  }
  HRESULT AllowsSeveralDomains(int& allowed) override {
    allowed = 0;
    return S_OK;
  }
  int GetIntegrationInfo() override { return 0; }
  int GetIntegrationMode() override { return 0; }
};

class VekIMaterialDomainAuthoring : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMaterialDomainAuthoring)
  // Gives the target a copy of the source's domain.
  virtual HRESULT CopyDomain(VekIMaterialReference* source, VekIMaterialReference* target) = 0;
};
VEK_HANDLES(VekIMaterialDomainAuthoring);
class VekMaterialDomainAuthoringAdaptor : public VekIMaterialDomainAuthoring {
  VEK_COMPONENT(VekMaterialDomainAuthoringAdaptor)
 public:
  HRESULT CopyDomain(VekIMaterialReference* source, VekIMaterialReference* target) override {
    return E_NOTIMPL;
  }
};

// Marks a feature as the content of a domain.
class VekIMaterialDomainContent : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMaterialDomainContent)
};
VEK_HANDLES(VekIMaterialDomainContent);
class VekMaterialDomainContentAdaptor : public VekIMaterialDomainContent {
  VEK_COMPONENT(VekMaterialDomainContentAdaptor)
};

class VekIMatDomainCompare : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMatDomainCompare)
  virtual HRESULT Compare(VekBaseUnknown* other, unsigned char& equal) = 0;
};
VEK_HANDLES(VekIMatDomainCompare);
class VekMatDomainCompareAdaptor : public VekIMatDomainCompare {
  VEK_COMPONENT(VekMatDomainCompareAdaptor)
 public:
  HRESULT Compare(VekBaseUnknown* other, unsigned char& equal) override { return E_NOTIMPL; }
};

class VekIMatK2AttributeDump : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMatK2AttributeDump)
  // Appends the attributes.
  virtual HRESULT Dump(VekUnicodeString& text) = 0;
};
VEK_HANDLES(VekIMatK2AttributeDump);
class VekMatK2AttributeDumpAdaptor : public VekIMatK2AttributeDump {
  VEK_COMPONENT(VekMatK2AttributeDumpAdaptor)
 public:
  HRESULT Dump(VekUnicodeString& text) override { return E_NOTIMPL; }
};
