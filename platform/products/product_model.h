// The product structure in memory. Inside this service only.
//
// A document holds references of products. A reference holds its instances and its representations, an
// instance the reference that it places. Nobody holds his father: whoever asks for one that died gets none.
#pragma once

#include <functional>
#include <map>
#include <unordered_map>

#include "platform/math/transformations.h"
#include "platform/products/components.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "platform/runtime/any.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/properties.h"

VEK_HANDLES(VekPrdComponent);
VEK_HANDLES(VekPrdInstance);
VEK_HANDLES(VekPrdOccurrence);
VEK_HANDLES(VekPrdPlace);
VEK_HANDLES(VekPrdReference);
VEK_HANDLES(VekPrdRepInstance);
VEK_HANDLES(VekPrdRepReference);
class VekPrdContainer;

// What every reference and instance is, of a product or of a representation.
class VekPrdComponent : public VekIPrdObject,
                        public VekIPLMComponent,
                        public VekIPLMClientCoreSpecializedEntity,
                        public VekIPLMIdentifierSet,
                        public VekIPsiPLMProperties,
                        public VekIPLMNavEntity,
                        public VekILinkableObject,
                        public VekIAlias,
                        public VekINavigateObject {
  VEK_COMPONENT(VekPrdComponent)
 public:
  ~VekPrdComponent() override;

  // In its document.
  int GetNumber() const { return number_; }
  // The reference that it stands in; null for references.
  virtual VekPrdReference* GetFather() const { return nullptr; }
  // The same in every session; none once the document is gone.
  GUID GetIdentity() const;
  const std::map<VekUnicodeString, CORBAAny>& GetAttributes() const { return attributes_; }
  // An empty value takes the attribute away.
  void SetAttribute(const VekUnicodeString& name, const CORBAAny& value);
  VekVisPropertiesValues GetLooks() const;
  void SetLooks(const VekVisPropertiesValues& looks);
  // Does it, makes the stamp grow, and notes how to undo both.
  void Change(std::function<void()> redo, std::function<void()> undo);
  // Of all components so far, with those that were undone.
  static unsigned CountChanges();

  bool IsInContext() override { return false; }
  HRESULT GetAdpIdentificator(VekIAdpPLMIdentificator** identificator) override;
  int GetUpdateStamp() override { return stamp_; }
  HRESULT GetIdentifier(VekUnicodeString& text) override;
  HRESULT GetValue(const VekUnicodeString& name, VekIValue** value) override;
  HRESULT GetAttributeValues(const VekUnicodeString& name, VekListValVekUnicodeString& values) override;
  VekDocument* GetDocument() override;
  VekIContainer* GetContainer() override;
  void SetAlias(const VekUnicodeString& alias) override;
  VekUnicodeString GetAlias() override { return name_; }
  VekListValVekUnicodeString* GetIdentificators() override;
  VekListValVekBaseUnknown_var* GetChildren() override { return new VekListValVekBaseUnknown_var; }

 protected:
  VekPrdComponent() = default;
  VekPrdComponent(const char* lateType, VekMetaClass* objectClass, VekPrdContainer* container,
                  const VekUnicodeString& name);
  VekObjectKind* Kind() const override { return kind_; }

 private:
  friend class VekPrdContainer;
  friend class VekPrdReader;
  void RestoreStamp(int stamp);
  VekObjectKind* kind_ = nullptr;
  VekPrdContainer* container_ = nullptr;
  int number_ = 0, stamp_ = 0;
  VekUnicodeString name_;
  std::map<VekUnicodeString, CORBAAny> attributes_;
};

// ---- References ----

class VekPrdReference : public VekPrdComponent,
                        public VekIProduct,
                        public VekIPLMNavReference,
                        public VekIPLMProducts,
                        public VekIPrdWorkMode,
                        public VekIDftGenRootOccurrenceMgt {
  VEK_COMPONENT(VekPrdReference, VekPrdComponent)
 public:
  VekPrdReference(VekPrdContainer* container, const VekUnicodeString& name);
  ~VekPrdReference() override;

  const std::vector<VekPrdInstance_var>& GetInstances() const { return instances_; }
  const std::vector<VekPrdRepInstance_var>& GetRepresentations() const { return representations_; }
  void Add(VekPrdInstance* instance);
  void Add(VekPrdRepInstance* representation);
  // As it was saved: no change.
  void Restore(const VekPrdInstance_var& instance);
  void Restore(const VekPrdRepInstance_var& representation);
  // False when it is not in this reference.
  bool Remove(VekPrdComponent* child);
  // Whether the other reference is this one, or stands anywhere below it.
  bool Contains(const VekPrdReference* other) const;

  bool IsReference() override { return true; }
  HRESULT GetReference(const IID& iid, void** reference) override { return QueryInterface(iid, reference); }
  HRESULT GetFatherProduct(const IID& iid, void** father) override;
  HRESULT GetRootProduct(const IID& iid, void** root) override { return QueryInterface(iid, root); }
  HRESULT ListChildren(const IID& iid, VekListValVekBaseUnknown_var& children) override;
  HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) override;
  HRESULT SetRootOccurrence(VekIPLMNavOccurrence* occurrence) override;
  HRESULT Prepare() override { return S_OK; }
  VekListValVekBaseUnknown_var* GetChildren() override;

 private:
  template <class Child>
  void Insert(std::vector<VekHandle<Child>> VekPrdReference::* children, VekHandle<Child> child);
  template <class Child>
  bool Take(std::vector<VekHandle<Child>> VekPrdReference::* children, VekPrdComponent* child);

  std::vector<VekPrdInstance_var> instances_;
  std::vector<VekPrdRepInstance_var> representations_;
  VekBaseUnknown_WR rootOccurrence_;
};

// The content of a product: a document, which it holds. After the products were opened from a file, that
// document is opened when it is first asked for.
// Named values that go with a representation, to be read without opening its document.
class VekPrdExtension : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekPrdExtension)
 public:
  std::map<VekUnicodeString, VekUnicodeString> texts;
  std::map<VekUnicodeString, VekTime> dates;
};

class VekPrdRepReference : public VekPrdComponent,
                           public VekIPsiRepresentationReference,
                           public PLMIRepReference,
                           public VekIPsiRepresentationLoadMode,
                           public VekIContainerOfDocument {
  VEK_COMPONENT(VekPrdRepReference, VekPrdComponent)
 public:
  VekPrdRepReference(VekPrdContainer* container, const VekUnicodeString& name, VekDocument* content);
  struct SavedContent {
    VekUnicodeString type, identifier, path;
  };
  VekPrdRepReference(VekPrdContainer* container, const VekUnicodeString& name, const SavedContent& content);
  SavedContent GetSavedContent() const;

  VekHandle<VekPrdExtension> extension;  // the PLM extension, once it was made

  bool IsReference() override { return true; }
  HRESULT GetReference(const IID& iid, void** reference) override { return QueryInterface(iid, reference); }
  HRESULT GetFatherProduct(const IID& iid, void** father) override;
  HRESULT GetRootProduct(const IID& iid, void** root) override { return QueryInterface(iid, root); }
  // Grows with every change in the document too.
  int GetUpdateStamp() override;
  HRESULT GetType(VekUnicodeString& type) override;
  bool Is3DRepresentation() override { return saved_.type != "VekDrawing"; }
  bool IsVolatile() override { return false; }
  // The content; null when it is gone.
  VekDocument* GetDocument() override;
  VekIContainer* GetContainer() override { return GetSpecContainer(); }
  VekIContainer_var GetResultContainer() override;
  VekIContainer_var GetSpecContainer() override;

 private:
  VekDocument_var content_;
  SavedContent saved_;  // where to find it while it is not open
};

// ---- Instances ----

class VekPrdInstance : public VekPrdComponent,
                       public VekIProduct,
                       public VekIPrdInstance,
                       public VekIPLMNavInstance,
                       public VekIMovable {
  VEK_COMPONENT(VekPrdInstance, VekPrdComponent)
 public:
  VekPrdInstance(VekPrdContainer* container, const VekUnicodeString& name, VekPrdReference* placed,
                 const VekMathTransformation& position);

  VekPrdReference* GetPlaced() const { return placed_; }
  VekPrdReference* GetFather() const override { return father_; }
  const VekMathTransformation& GetPlacement() const { return position_; }
  void SetPlacement(const VekMathTransformation& position);

  bool IsReference() override { return false; }
  HRESULT GetReference(const IID& iid, void** reference) override {
    return placed_->QueryInterface(iid, reference);
  }
  HRESULT GetFatherProduct(const IID& iid, void** father) override;
  HRESULT GetRootProduct(const IID& iid, void** root) override { return GetFatherProduct(iid, root); }
  HRESULT GetParentReference(const IID& iid, void** reference) override {
    return GetFatherProduct(iid, reference);
  }
  HRESULT GetPosition(VekMathTransformation& position) override;
  HRESULT GetRelativePosition(VekMathTransformation& position, VekBaseUnknown* reference, int, int) override;
  VekListValVekBaseUnknown_var* GetChildren() override { return placed_->GetChildren(); }

 private:
  friend class VekPrdReference;
  VekPrdReference_var placed_;
  VekPrdReference* father_ = nullptr;
  VekMathTransformation position_;
};

class VekPrdRepInstance : public VekPrdComponent, public VekIPrdRepInstance, public VekIPLMNavRepInstance {
  VEK_COMPONENT(VekPrdRepInstance, VekPrdComponent)
 public:
  VekPrdRepInstance(VekPrdContainer* container, const VekUnicodeString& name, VekPrdRepReference* placed);

  VekPrdRepReference* GetPlaced() const { return placed_; }
  VekPrdReference* GetFather() const override { return father_; }

  bool IsReference() override { return false; }
  HRESULT GetReference(const IID& iid, void** reference) override {
    return placed_->QueryInterface(iid, reference);
  }
  HRESULT GetFatherProduct(const IID& iid, void** father) override;
  HRESULT GetRootProduct(const IID& iid, void** root) override { return GetFatherProduct(iid, root); }
  HRESULT GetParentReference(const IID& iid, void** reference) override {
    return GetFatherProduct(iid, reference);
  }

 private:
  friend class VekPrdReference;
  VekPrdRepReference_var placed_;
  VekPrdReference* father_ = nullptr;
};

// ---- Occurrences ----

// What occurrences of products and of representations share. An occurrence holds the one above it, which
// knows it as long as it lives: asked twice, the same object.
class VekPrdPlace : public VekIPrdObject,
                    public VekIMovable,
                    public VekILinkableObject,
                    public VekIAlias,
                    public VekINavigateObject,
                    public VekIPsiPLMProperties,
                    public PLMIOmbVirtualObjectDescriptor {
  VEK_COMPONENT(VekPrdPlace)
 public:
  // The instance that it stands for, the reference for a root.
  VekPrdComponent* GetRelated() const { return related_; }
  VekPrdOccurrence* GetFather() const { return father_; }
  VekPrdOccurrence* GetRoot();
  // From the root down, which is left out.
  std::vector<VekPrdComponent*> ListPath() const;

  // Once an instance of its path was taken out.
  int IsNull() const override;
  bool IsReference() override { return false; }
  bool IsInContext() override { return father_.Get(); }
  HRESULT GetReference(const IID& iid, void** reference) override {
    return related_->GetReference(iid, reference);
  }
  HRESULT GetFatherProduct(const IID& iid, void** father) override;
  HRESULT GetRootProduct(const IID& iid, void** root) override;
  HRESULT GetPosition(VekMathTransformation& position) override;
  HRESULT GetRelativePosition(VekMathTransformation& position, VekBaseUnknown* reference, int, int) override;
  VekDocument* GetDocument() override;
  VekIContainer* GetContainer() override;
  void SetAlias(const VekUnicodeString& alias) override { related_->SetAlias(alias); }
  VekUnicodeString GetAlias() override { return related_->GetAlias(); }
  HRESULT GetValue(const VekUnicodeString& name, VekIValue** value) override {
    return related_->GetValue(name, value);
  }
  VekListValVekUnicodeString* GetIdentificators() override { return related_->GetIdentificators(); }
  VekListValVekBaseUnknown_var* GetChildren() override { return new VekListValVekBaseUnknown_var; }
  HRESULT GetRootProduct(VekBaseUnknown** root) override;
  HRESULT GetPath(VekListPtrVekIPLMComponent& path) override;
  HRESULT GetRepInstance(VekBaseUnknown** instance) override;
  bool IsSame(PLMIOmbVirtualObjectDescriptor* other) override;

 protected:
  VekPrdPlace() = default;
  VekPrdPlace(const char* lateType, VekMetaClass* objectClass, VekPrdOccurrence* father,
              VekPrdComponent* related);
  VekObjectKind* Kind() const override { return kind_; }

 private:
  VekObjectKind* kind_ = nullptr;
  VekPrdOccurrence_var father_;
  VekPrdComponent_var related_;
};

class VekPrdOccurrence : public VekPrdPlace, public VekIProduct, public VekIPLMNavOccurrence {
  VEK_COMPONENT(VekPrdOccurrence, VekPrdPlace)
 public:
  explicit VekPrdOccurrence(VekPrdReference* root);
  VekPrdOccurrence(VekPrdOccurrence* father, VekPrdInstance* instance);

  // The reference whose instances stand below.
  VekPrdReference* GetPlaced() const;
  // The occurrence of one of these instances or representations, by its number or itself; null when it is
  // none of them.
  VekPrdPlace_var FindChild(int number);
  VekPrdPlace_var FindChild(VekPrdComponent* instance);

  HRESULT GetRelatedObject(const IID& iid, void** object) override {
    return GetRelated()->QueryInterface(iid, object);
  }
  HRESULT GetRelatedInstance(VekIPLMNavInstance** instance) override;
  HRESULT GetRelatedReference(VekIPLMNavReference** reference) override;
  HRESULT ListChildren(VekListValVekBaseUnknown_var& children) override;
  HRESULT ListRepOccurrences(VekListValVekBaseUnknown_var& occurrences) override;
  HRESULT GetRepOccurrence(VekIPLMNavRepOccurrence** occurrence, int) override;
  VekListValVekBaseUnknown_var* GetChildren() override;

 private:
  VekPrdPlace_var Place(VekPrdInstance* instance);
  VekPrdPlace_var Place(VekPrdRepInstance* instance);
  template <class Occurrence, class Instance>
  VekPrdPlace_var FindOrMake(Instance* instance);

  // What it is related to, as its class: every way through a product asks for it.
  VekPrdInstance* const instance_ = nullptr;
  VekPrdReference* const root_ = nullptr;
  std::unordered_map<VekPrdComponent*, VekBaseUnknown_WR> children_;
};

class VekPrdRepOccurrence : public VekPrdPlace,
                            public VekIPLMNavRepOccurrence,
                            public PLMIRepresentationLoadMode {
  VEK_COMPONENT(VekPrdRepOccurrence, VekPrdPlace)
 public:
  VekPrdRepOccurrence(VekPrdOccurrence* father, VekPrdRepInstance* instance);

  HRESULT GetRelatedRepInstance(VekIPLMNavRepInstance** instance) override;
  HRESULT GetRelatedObject(const IID& iid, void** object) override {
    return GetRelated()->QueryInterface(iid, object);
  }
  HRESULT GetRepReference(const IID& iid, void** reference) override { return GetReference(iid, reference); }
  HRESULT GetPLMComponent(VekIPLMComponent** component) override;
  HRESULT GetLoadMode(int* mode) override;
};

// ---- Container ----

// The products of a document, by their numbers.
class VekPrdContainer : public VekContainer {
  VEK_COMPONENT(VekPrdContainer, VekContainer)
 public:
  VekPrdContainer();
  ~VekPrdContainer() override;
  // All that live, in the order of their creation.
  static const std::vector<VekPrdContainer*>& ListAll();

  // Holds the reference from now on.
  void Keep(VekPrdReference* reference) { references_.push_back(reference); }
  const std::vector<VekPrdReference_var>& GetReferences() const { return references_; }
  const std::map<int, VekPrdComponent*>& GetComponents() const { return components_; }
  // Null when there is none.
  VekPrdComponent* Find(int number) const;
  // What the identities of its components have in common. Copies of a document that are open at once differ.
  std::uint64_t GetIdentity();

  std::string Save() override;
  void Load(std::string bytes) override;
  VekUnicodeString GetLinkName(VekBaseUnknown* member) override;
  VekBaseUnknown_var FindLinked(const VekUnicodeString& linkName) override;
  VekListValVekBaseUnknown_var ListMembersHere(const char* interfaceName) override;
  HRESULT RemoveObject(VekBaseUnknown* object, int mode) override;

 private:
  friend class VekPrdComponent;
  friend class VekPrdReader;
  std::vector<VekPrdReference_var> references_;
  std::map<int, VekPrdComponent*> components_;  // they leave when they die
  int lastNumber_ = 0;
  std::uint64_t identity_ = 0;  // while nobody asked
};
VEK_HANDLES(VekPrdContainer);

// The component in session; null when it is not loaded.
VekPrdComponent* VekFindPrdComponent(const VekPLMID& id);
// The same, or a filter.
VekIPLMComponent_var VekFindLoadedComponent(const VekPLMID& id);
VekIAdpPLMIdentificator_var VekMakeIdentificator(const GUID& identity);
