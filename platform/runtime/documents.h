// Documents and their containers, and what every object in them answers.
//
// A document holds containers: one of features, one of geometry, others where a service needs them. Each is a
// class of its service that derives from VekContainer and can be made by its class name (VEK_CREATES); the
// document saves and reopens what the container writes and reads.
#pragma once

#include <map>
#include <optional>

#include "platform/runtime/any.h"
#include "platform/runtime/components.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekDocument);
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekContainer);
VEK_HANDLES(VekICompoundContainer);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIPathObjectFactory);

// ---- What documents and containers answer ----

class VekInit : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekInit)
  // The document's first container, without reference; null when it does not answer the interface.
  virtual VekIContainer* GetRootContainer(const char* interfaceName) = 0;
};
VEK_HANDLES(VekInit);

class VekICompoundContainer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICompoundContainer)
  // A container by its class name, without reference; null when there is none.
  virtual VekIContainer* GetContainer(const char* kind) = 0;
};

class VekIContainer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIContainer)
  // Its members that answer the interface, in the order of their creation.
  virtual VekListValVekBaseUnknown_var ListMembersHere(const char* interfaceName) = 0;
  // Takes the object out. Handles on it stay valid; it then answers IsNull.
  virtual HRESULT RemoveObject(VekBaseUnknown* object, int mode = 0) = 0;
};

// Answered by documents and containers.
class VekIContainerOfDocument : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIContainerOfDocument)
  // Holds the exact geometry and answers VekGeoFactory; null when the document has none.
  virtual VekIContainer_var GetResultContainer() = 0;
  // Holds the features.
  virtual VekIContainer_var GetSpecContainer() = 0;
  virtual VekDocument* GetDocument() = 0;
};
VEK_HANDLES(VekIContainerOfDocument);

// Any object that links can point at.
class VekILinkableObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekILinkableObject)
  // Without reference; null when it is in no document. One document, one pointer.
  virtual VekDocument* GetDocument() = 0;
  // Without reference.
  virtual VekIContainer* GetContainer() = 0;
};
VEK_HANDLES(VekILinkableObject);

// Identity of a document that need not be loaded.
class VekIDocId : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDocId)
  // "VekPart" …
  virtual VekUnicodeString GetType() = 0;
  // Equal texts name the same document.
  virtual HRESULT GetIdentifier(VekUnicodeString& identifier) = 0;
};
VEK_HANDLES(VekIDocId);

// ---- Containers ----

// Base of all containers. Its class name is the kind under which the document saves it, and the late type by
// which extensions reach it.
class VekContainer : public VekIContainer, public VekILinkableObject, public VekIContainerOfDocument {
  VEK_COMPONENT(VekContainer)
 public:
  enum Role { Specification, Result, Other };
  virtual Role GetRole() const { return Other; }

  // Everything to be kept, in a form of the container's own.
  virtual std::string Save() = 0;
  // Fills this new container. Whatever the bytes say is to be checked: throw a VekDocumentError when they are
  // damaged. The bytes may be kept and read when first needed.
  virtual void Load(std::string bytes) = 0;
  // Called once all containers of the document are loaded, to find members of the others.
  virtual void AfterLoad() {}

  // What a link keeps of a member: a text that still names it when the document was saved and reopened, or
  // the member rebuilt. Empty for an object that is no member.
  virtual VekUnicodeString GetLinkName(VekBaseUnknown* member) = 0;
  virtual VekBaseUnknown_var FindLinked(const VekUnicodeString& linkName) = 0;

  VekListValVekBaseUnknown_var ListMembersHere(const char* interfaceName) override = 0;
  HRESULT RemoveObject(VekBaseUnknown* object, int mode = 0) override = 0;
  VekIContainer_var GetResultContainer() override;
  VekIContainer_var GetSpecContainer() override;
  VekDocument* GetDocument() override { return document_; }
  VekIContainer* GetContainer() override { return this; }

 private:
  friend class VekDocument;
  VekDocument* document_ = nullptr;
};

// ---- Documents ----

// A document that cannot be opened or saved; GetNLSMessage tells the user why, and what to do.
class VekDocumentError : public VekError {
  VEK_ERROR(VekDocumentError, VekError)
 public:
  // A key of the catalog "VekDocument", with its parameters.
  explicit VekDocumentError(const char* key, std::vector<VekUnicodeString> parameters = {});
};

// A document lives as long as somebody holds it. Its type is its late type: "VekPart", "VekShape" or
// "VekDrawing".
class VekDocument : public VekInit, public VekIContainerOfDocument, public VekICompoundContainer {
  VEK_COMPONENT(VekDocument)
 public:
  // New and without containers.
  explicit VekDocument(const char* type);
  ~VekDocument() override;
  VekUnicodeString GetType() const;

  // The first one added is the root container.
  void AddContainer(const VekContainer_var& container);
  const std::vector<VekContainer_var>& GetContainers() const { return containers_; }

  // Writes the whole document into one file. The old file stays whole until the new one is complete. What it
  // holds or shows must be saved first: parts, then their product, then drawings. Both throw a
  // VekDocumentError.
  void Save(const VekUnicodeString& path);
  // The document itself when it is open already.
  static VekDocument_var Open(const VekUnicodeString& path);
  // Where it was saved or opened last; empty for a new one.
  const VekUnicodeString& GetPath() const { return path_; }

  // The same for as long as the document exists, in every session.
  const VekUnicodeString& GetIdentifier() const { return identifier_; }
  // An open document; null when it is not open. Without reference.
  static VekDocument* FindOpen(const VekUnicodeString& identifier);
  // The document that a link of this one names. Of several copies it is the one that lies as seen from this
  // document, from beside it, or at the path as this document saw it; any that is open when none does. It
  // stays the one wherever it is saved. What is opened stays open as long as this document. Null when it is
  // gone, or closed and not to be opened.
  VekDocument* FindLinkedDocument(const VekUnicodeString& identifier, const VekUnicodeString& path,
                                  bool mayOpen = true);
  // For links that are being loaded. Answers where their target lies now: elsewhere than they say when this
  // document was copied or moved with it.
  VekUnicodeString TakeLink(const VekUnicodeString& identifier, const VekUnicodeString& path);

  // For containers that are being saved: an object that they name is in an open document without a file. This
  // one is not saved then, since nobody would find that object again.
  void NoteLackOfFile(const VekUnicodeString& object) { objectWithoutFile_ = object; }

  // May refuse: E_NOINTERFACE.
  HRESULT GetCompoundContainer(VekICompoundContainer** container);
  VekIContainer* GetContainer(const char* kind) override;
  VekIContainer* GetRootContainer(const char* interfaceName) override;
  VekIContainer_var GetResultContainer() override { return FindRole(VekContainer::Result); }
  VekIContainer_var GetSpecContainer() override { return FindRole(VekContainer::Specification); }
  VekDocument* GetDocument() override { return this; }

 protected:
  VekObjectKind* Kind() const override { return kind_; }

 private:
  VekIContainer_var FindRole(VekContainer::Role role);
  std::string FindLinkedFile(const VekUnicodeString& identifier, const std::string& seen) const;
  void KeepLinksToThis();  // that name its path, when it leaves that

  VekObjectKind* kind_;
  VekUnicodeString identifier_, path_;
  // Its own folders when it was saved, the last one first: the paths in its links were written in one of
  // them.
  std::vector<std::string> folders_;
  std::vector<VekContainer_var> containers_;
  std::vector<VekDocument_var> linked_;
  std::optional<VekUnicodeString> objectWithoutFile_;
  // Where links lead, by the identifier and path in these; empty while nobody asked.
  std::map<std::pair<std::string, std::string>, VekBaseUnknown_WR> targets_;
};

class VekOsmContainerMask {
 public:
  int BitValuated(int bit) const { return bits_ >> bit & 1; }

 private:
  int bits_ = 0;
};
class VekOsmContainerServices {
 public:
  // Nothing records how a container changes: always refuses.
  static HRESULT GetCurrentModificationType(VekIContainer*, VekOsmContainerMask&) { return E_NOTIMPL; }
};

// ---- What objects in documents answer ----

class VekIAlias : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAlias)
  virtual void SetAlias(const VekUnicodeString& alias) = 0;
  // Empty when there is none.
  virtual VekUnicodeString GetAlias() = 0;
};
VEK_HANDLES(VekIAlias);

class VekINavigateObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekINavigateObject)
  // Its names, the display name first; null when it has none. The caller deletes the list.
  virtual VekListValVekUnicodeString* GetIdentificators() = 0;
  // Its components; the caller deletes the list.
  virtual VekListValVekBaseUnknown_var* GetChildren() = 0;
};
VEK_HANDLES(VekINavigateObject);

// What stands below a feature in the tree. Positions count from 1.
class VekIDescendants : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDescendants)
  virtual void Append(VekISpecObject* feature) = 0;
  virtual void Insert(int position, VekISpecObject* feature) = 0;
  virtual void RemovePosition(int position) = 0;
  virtual void RemoveAll() = 0;
  virtual int GetNumberOfDirectChildren() = 0;
  virtual void SetPosition(VekISpecObject* feature, int position) = 0;
  virtual VekISpecObject_var GetElementAt(int position) = 0;
  // 0 for a feature that is no direct child.
  virtual int GetPositionOf(VekISpecObject* feature) = 0;
  // Both append those that answer the interface, in tree order: the direct children, and those of all levels.
  virtual void GetDirectChildren(const char* interfaceName, VekListValVekISpecObject_var& children) = 0;
  virtual void GetAllChildren(const char* interfaceName, VekListValVekISpecObject_var& children) = 0;
};
VEK_HANDLES(VekIDescendants);

class VekDbiProtectedServices {
 public:
  // Appends the descendants of a feature that answer the interface.
  static HRESULT GetAllChildrenLike(VekBaseUnknown* feature, const char* interfaceName,
                                    VekListValVekISpecObject_var& children);
};

// Named properties of an object, kept with undo.
class VekIProperty : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIProperty)
  // E_FAIL when there is none.
  virtual HRESULT GetProperty(const VekUnicodeString& name, CORBAAny& value) = 0;
  // Makes it when it is missing.
  virtual HRESULT SetProperty(const VekUnicodeString& name, const CORBAAny& value) = 0;
  virtual HRESULT ListProperties(VekListValVekUnicodeString& names) = 0;
  virtual HRESULT RemoveProperty(const VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIProperty);

// Properties in memory, for objects that are no features: base of their extensions.
class VekEOmbProperty : public VekIProperty {
  VEK_COMPONENT(VekEOmbProperty)
 public:
  HRESULT GetProperty(const VekUnicodeString& name, CORBAAny& value) override;
  HRESULT SetProperty(const VekUnicodeString& name, const CORBAAny& value) override;
  HRESULT ListProperties(VekListValVekUnicodeString& names) override;
  HRESULT RemoveProperty(const VekUnicodeString& name) override;

 private:
  std::map<VekUnicodeString, CORBAAny> properties_;
};

// The application that made a drawing element or view: one name, reached in two kinds of text.
class VekIOwner : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIOwner)
  virtual HRESULT SetOwnerName(const char16_t* name) = 0;
  virtual HRESULT SetOwnerName(const VekUnicodeString* name) = 0;
  // A new array, which the caller deletes.
  virtual HRESULT GetOwnerName(char16_t** name) = 0;
  virtual HRESULT GetOwnerName(VekUnicodeString* name) = 0;
};
VEK_HANDLES(VekIOwner);

// Selectable sub-elements of a drawing element, and the elements that it is linked to.
class VekITechnoLink : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekITechnoLink)
  // Sub-elements of a profile are named by the number of their segment, in decimal.
  virtual VekBaseUnknown_var GetObjectFromName(const VekUnicodeString& name) = 0;
  // "FirstAxis", "SecondAxis" or "ThreadCircle". Without reference; null when there is none.
  virtual VekBaseUnknown* GetLinkedElement(const VekUnicodeString& name) = 0;
  // The link's own object, without reference.
  virtual VekBaseUnknown* GetObject() = 0;
  virtual VekIPathObjectFactory* GetPathObjectFactory() = 0;
};
VEK_HANDLES(VekITechnoLink);

class VekIPathObjectFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPathObjectFactory)
  // Path object of the listed elements, the leaf first.
  virtual HRESULT CreatePathObject(VekIUnknownList* elements, VekBaseUnknown** path) = 0;
};
