// PLM components: identity, change stamps, extensions and connections.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIAdpPLMIdentificator);
VEK_HANDLES(VekIPsiRepresentationReference);

// A reference or instance of a product, a representation or a filter. Answers VekIAlias.
class VekIPLMComponent : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMComponent)
  virtual HRESULT GetAdpIdentificator(VekIAdpPLMIdentificator** identificator) = 0;
};
VEK_HANDLES(VekIPLMComponent);

// A component in its data base, loaded or not.
class VekIAdpPLMIdentificator : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAdpPLMIdentificator)
  // The identity itself, the same in every session.
  virtual GUID GetIdentity() = 0;
};

class VekPLMID {
 public:
  VekPLMID() = default;
  explicit VekPLMID(const GUID& identity) : identity_(identity) {}
  static HRESULT GetPLMIDFromAdpIdentificator(VekIAdpPLMIdentificator* identificator, VekPLMID& id);

  bool IsNull() const { return identity_ == GUID(); }
  bool operator==(const VekPLMID&) const = default;
  const GUID& GetIdentity() const { return identity_; }

 private:
  GUID identity_;
};

class VekAdpAccessToolbox {
 public:
  static HRESULT GetAdpIdentificatorFromLoaded(VekBaseUnknown* component,
                                               VekIAdpPLMIdentificator** identificator);
};

class VekPLMComponentInterfacesServices {
 public:
  // All loaded components in the order of their creation, each with a reference for the caller.
  static HRESULT GetPLMComponentsInSession(VekListPtrVekIPLMComponent& components);
};

// Component "VekPLMLinkable".
class VekIPLMLinkable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMLinkable)
  // The component that the object is, or that holds it.
  virtual HRESULT GetPLMComponent(VekBaseUnknown* object, VekIPLMComponent** component) = 0;
};
VEK_HANDLES(VekIPLMLinkable);

// A component to open, with the path that leads to it.
class VekQemNavComplexObj : public VekIPLMComponent {
  VEK_COMPONENT(VekQemNavComplexObj)
 public:
  VekQemNavComplexObj(const VekPLMID& id, const VekListPtrVekIPLMComponent& path);
  HRESULT GetAdpIdentificator(VekIAdpPLMIdentificator** identificator) override;
  // Whatever path leads to it, the same is opened.
  int IsEqual(const VekBaseUnknown* other) const override;
  const VekPLMID& GetId() const { return id_; }
  const VekListValVekIPLMComponent_var& GetPath() const { return path_; }

 private:
  VekPLMID id_;
  VekListValVekIPLMComponent_var path_;
};
VEK_HANDLES(VekQemNavComplexObj);

class VekQemNavPLMServices {
 public:
  static HRESULT CreateSimpleObj(const VekPLMID& id, VekIPLMComponent** object);
  // The component in session; E_FAIL and null when it is not loaded.
  static HRESULT GetCompInTOSFromNavPLMComp(VekIPLMComponent* object, VekIPLMComponent** component);
};

// ---- Stamps ----

// Answered by references, instances and representation references.
class VekIPLMClientCoreSpecializedEntity : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMClientCoreSpecializedEntity)
  // Grows with every change of the component, and only then.
  virtual int GetUpdateStamp() = 0;
};
VEK_HANDLES(VekIPLMClientCoreSpecializedEntity);

class VekPLMClientCoreProtectedServices {
 public:
  static HRESULT GetCompUpdateStampAsInt(VekIPLMClientCoreSpecializedEntity* component, int* stamp);
};

// Optional: the stamp of persistent graphic properties.
class VekIPrdPGPUpdateStamp : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrdPGPUpdateStamp)
  virtual int GetUpdateStamp() = 0;
};
VEK_HANDLES(VekIPrdPGPUpdateStamp);

// A text for traces.
class VekIPLMIdentifierSet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMIdentifierSet)
  virtual HRESULT GetIdentifier(VekUnicodeString& text) = 0;
};
VEK_HANDLES(VekIPLMIdentifierSet);

// ---- Extensions and connections ----

// The PLM extension of a representation: a small store of named values.
class VekDbiPLMExtensionServices {
 public:
  // Success with null: there is none yet.
  static HRESULT GetExtension(VekIPsiRepresentationReference* representation, VekBaseUnknown** extension);
  static HRESULT CreateExtension(VekIPsiRepresentationReference* representation, VekBaseUnknown** extension);
};

class VekDbiPLMExtensionAttrAccess {
 public:
  // For the caller to delete; null when the representation has no extension.
  static VekDbiPLMExtensionAttrAccess* CreatePLMExtensionAttrAccessor(
      VekIPsiRepresentationReference* representation);

  // E_FAIL, with the output unchanged, when there is no value of this name and type.
  HRESULT GetString(const VekUnicodeString& name, VekUnicodeString& value) const;
  HRESULT GetDate(const VekUnicodeString& name, VekTime& value) const;
  HRESULT SetString(const VekUnicodeString& name, const VekUnicodeString& value);
  HRESULT SetDate(const VekUnicodeString& name, const VekTime& value);

 private:
  explicit VekDbiPLMExtensionAttrAccess(VekBaseUnknown* extension) : extension_(extension) {}
  VekBaseUnknown_var extension_;
};

// The PLM extensions of a reference: there are none in this platform.
class VekWMMPExtendable {
 public:
  explicit VekWMMPExtendable(VekBaseUnknown* reference) {}
  HRESULT ListExtensions(VekListValVekBaseUnknown_var& extensions) const { return S_OK; }
};

class VekWMMPConnections {
 public:
  explicit VekWMMPConnections(VekBaseUnknown* reference) : reference_(reference) {}
  // The filters that the reference keeps, of this type or one that derives from it. An empty name stands for
  // any.
  HRESULT ListConnections(VekBaseUnknown* type, const VekUnicodeString& name,
                          VekListValVekBaseUnknown_var& connections) const;

 private:
  VekBaseUnknown_var reference_;
};

// ---- Types ----

// A PLM type by its name. Types are compared by `IsEqual`.
class VekPLMTypeH {
 public:
  explicit VekPLMTypeH(const VekUnicodeString& name, void* repository = nullptr) : name_(name) {}
  HRESULT GetIAdpType(VekBaseUnknown** type) const;

 private:
  VekUnicodeString name_;
};

class VekPLMTypeServices {
 public:
  static HRESULT GetAdpTypeOfComponent(VekIPLMComponent* component, VekBaseUnknown** type);
  static HRESULT GetKweTypeFromAdpType(VekBaseUnknown* type, VekBaseUnknown** knowledgeType);
};

class VekCkeTypeProtectedServices {
 public:
  static HRESULT RetrieveKnowledgeType(const VekUnicodeString& name, VekBaseUnknown** knowledgeType);
};
